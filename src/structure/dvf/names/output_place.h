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

// Kinds of output files. A recipe can ask for a separate folder for each kind ("outPathAddMockup").
enum dvfOutputFolder : int32_t {
  DVF_FOLDER_VIEWER,    // "olfiles": structure files, their shapes, drawings and states
  DVF_FOLDER_SCENE,     // "vdifiles"
  DVF_FOLDER_GEOMETRY,  // "geometry": shapes of scenes
  DVF_FOLDER_MATERIAL,  // "material": appearances of scenes
  DVF_FOLDER_TEXTURE,   // "texture"
  DVF_FOLDER_LISTING,   // "qavconnect": listings with their shapes
};

// All assembly listings have this name, without extension.
constexpr char DVF_LISTING_NAME[] = "_ps";

// Returns the full name of an output file that belongs to the structure file. `folder` is the kind
// of the file, since each kind can have a folder of its own, such as "texture". `name` may contain
// further folders. If it is null, returns only the folder for this kind, with a '/' at its end.
std::string dvfFileOutputPath(const dvfFile* file, const char* name, const char* extension,
                              dvfOutputFolder folder = DVF_FOLDER_VIEWER);

// Returns the relative path by which one output file refers to another that belongs to the same
// structure file. `by` is the name of the first, in the folder for `from`. `name` is that of the
// second, in the folder for `to`. If it ends with ".???", that stands for the extension of the
// viewer's shape files.
std::string dvfFileOutputReference(const dvfFile* file, dvfOutputFolder from, const char* by,
                                   dvfOutputFolder to, const char* name);

// Returns the relative path, without extension, by which the structure file of an assembly refers
// to the structure file of the component `model`. `from` says whether these two files are for the
// viewer, for scenes or for listings.
std::string dvfFileLinkReference(const dvfFile* file, dvfOutputFolder from, const dvfSource* model);

// ---- Inside the library

// Says where a structure file and the files that belong to it are written. An empty text means
// "none".
struct dvfOutputPlace {
  std::string directory;         // output folder of the job
  std::string subDirectory;      // in `directory`, or in its folder for each use
  std::string name;              // without extension; may contain folders
  std::string packageDirectory;  // where the package with all these files is created
  bool isSorted = false;         // each use has its own folder
  bool isRepository = false;     // `subDirectory` is a version in a repository
  // In a package, each listing lies in a folder called `name`, since all listings are called "_ps".
  bool hasListingFolder = false;
};

dvfOutputPlace dvfOutputPlaceOf(const dvfFile* file);
void dvfOutputPlaceSet(dvfFile* file, const dvfOutputPlace& place);

// Returns whether the files go to a new folder that contains nothing else, so that there can't be
// an earlier result. This is true for packages (single files with all outputs) and for versions in
// a repository (a folder that keeps all versions of a result).
bool dvfOutputPlaceIsOwnFolder(const dvfOutputPlace& place);

std::string dvfOutputPlacePath(const dvfOutputPlace& place, dvfOutputFolder folder,
                               const char* name, const char* extension);
