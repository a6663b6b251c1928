// Determines where the files of a job are placed and how they refer to one another. All other code
// asks these functions:
//
//   std::string path = dvfFileOutputPath(file, "frame_2", "ol");
//   std::string name = dvfFileOutputReference(file, DVF_FOLDER_VIEWER, "frame", DVF_FOLDER_VIEWER,
//                                             "frame_2.ol");
#pragma once

#include <cstdint>
#include <string>

struct dvfFile;
struct dvfSource;

// The use of a file. A recipe can give each use its own folder ("outPathAddMockup").
enum dvfOutputFolder : int32_t {
  DVF_FOLDER_VIEWER,    // "olfiles": structure files, their shapes, drawings and states
  DVF_FOLDER_SCENE,     // "vdifiles"
  DVF_FOLDER_GEOMETRY,  // "geometry": shapes of scenes
  DVF_FOLDER_MATERIAL,  // "material": appearances of scenes
  DVF_FOLDER_TEXTURE,   // "texture"
  DVF_FOLDER_LISTING,   // "qavconnect": listings with their shapes
};

// Returns the full name of a file that belongs to the structure file. `name` may contain folders. A
// null `name` gives the folder, with a '/' at its end.
std::string dvfFileOutputPath(const dvfFile* file, const char* name, const char* extension,
                              dvfOutputFolder folder = DVF_FOLDER_VIEWER);

// Returns the text by which the file `by` in the folder `from` refers to another file of the same
// structure file. The ending ".???" stands for the extension of the viewer's shape files.
std::string dvfFileOutputReference(const dvfFile* file, dvfOutputFolder from, const char* by,
                                   dvfOutputFolder to, const char* name);

// Returns the text by which the structure file, scene or listing in the folder `from` refers to
// that of another model, without an extension.
std::string dvfFileLinkReference(const dvfFile* file, dvfOutputFolder from, const dvfSource* model);

// ---- Inside the library

// The place of one structure file and of all files that belong to it. An empty text means that
// there is none.
struct dvfOutputPlace {
  std::string directory;         // output folder of the job
  std::string subDirectory;      // in `directory`, or in its folder for each use
  std::string name;              // without extension; may contain folders
  std::string packageDirectory;  // where the package with all these files is created
  bool isSorted = false;         // each use has its own folder
  bool isRepository = false;     // `subDirectory` is a version in a repository
};

dvfOutputPlace dvfOutputPlaceOf(const dvfFile* file);
void dvfOutputPlaceSet(dvfFile* file, const dvfOutputPlace& place);

// Returns whether the place is a new folder of its own, so that no earlier result can be there.
// This is true for packages and for versions in a repository.
bool dvfOutputPlaceIsOwnFolder(const dvfOutputPlace& place);

std::string dvfOutputPlacePath(const dvfOutputPlace& place, dvfOutputFolder folder,
                               const char* name, const char* extension);
