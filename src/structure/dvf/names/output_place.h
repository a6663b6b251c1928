// Where the files of a job come to lie, and how they name one another. Nobody else works that out:
//
//   std::string path = dvfFileOutputPath(file, "frame_2", "ol");
//   std::string name = dvfFileOutputReference(file, DVF_FOLDER_VIEWER, "frame", DVF_FOLDER_VIEWER,
//                                             "frame_2.ol");
#pragma once

#include <cstdint>
#include <string>

struct dvfFile;
struct dvfSource;

// What a file is for. A recipe can give each use a folder of its own ("outPathAddMockup").
enum dvfOutputFolder : int32_t {
  DVF_FOLDER_VIEWER,    // "olfiles": structure files, their shapes, drawings and states
  DVF_FOLDER_SCENE,     // "vdifiles"
  DVF_FOLDER_GEOMETRY,  // "geometry": shapes of scenes
  DVF_FOLDER_MATERIAL,  // "material": appearances of scenes
  DVF_FOLDER_TEXTURE,   // "texture"
  DVF_FOLDER_LISTING,   // "qavconnect": listings with their shapes
};

// The full name of a file that belongs to the structure file. `name` may bring folders of its own;
// null gives the folder, with a '/' at its end.
std::string dvfFileOutputPath(const dvfFile* file, const char* name, const char* extension,
                              dvfOutputFolder folder = DVF_FOLDER_VIEWER);

// What the file `by` in the folder `from` writes to name another one that belongs to the same structure
// file. The ending ".???" stands for the viewer's kind of shape file.
std::string dvfFileOutputReference(const dvfFile* file, dvfOutputFolder from, const char* by,
                                   dvfOutputFolder to, const char* name);

// What the structure file, scene or listing in the folder `from` writes to name that of another model,
// without an extension.
std::string dvfFileLinkReference(const dvfFile* file, dvfOutputFolder from, const dvfSource* model);

// ---- Inside the library

// Where one structure file lies, with all that belongs to it. Texts that are empty are absent.
struct dvfOutputPlace {
  std::string directory;         // of the job
  std::string subDirectory;      // below that and its sorted folders
  std::string name;              // without extension; may bring folders
  std::string packageDirectory;  // takes the package into which all of it goes
  bool isSorted = false;         // each use has a folder
  bool isRepository = false;     // `subDirectory` is a version in it
};

dvfOutputPlace dvfOutputPlaceOf(const dvfFile* file);
void dvfOutputPlaceSet(dvfFile* file, const dvfOutputPlace& place);

// Whether no earlier result can be there: each package and each version in a repository has a folder.
bool dvfOutputPlaceIsOwnFolder(const dvfOutputPlace& place);

std::string dvfOutputPlacePath(const dvfOutputPlace& place, dvfOutputFolder folder,
                               const char* name, const char* extension);
