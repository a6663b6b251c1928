// Names, folders and file types of the host's models.
//
// Functions with an `int` status return 0 on success and -1 after they have reported an error. All
// texts are UTF-8.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

// Returns a model's name with its extension, as the host spells it, or "" if the host can't tell.
std::string dtarnModelNameExtGet(ZemMdl model);
// Stores a model's name with its extension in lower case.
int dtarnModelFileNameGet(ZemMdl model, std::string* fileName);

struct dtarnModelPath {
  std::string directory;  // ends with a separator
  std::string name;
  std::string extension;
  int32_t version;
};
int dtarnModelPathGet(ZemMdl model, dtarnModelPath* path);

// Finds the file and the workspace from which a model was loaded. For an instance of a family table
// these are the file and workspace of its generic model, and `isOwn` is set to false. `workspace`
// is unchanged if the host's information is invalid. Each output may be null.
int dtarnObjectGetInfo(ZemMdl model, std::string* fileName, std::string* workspace, bool* isOwn);

// Returns a pointer to the "." before a version number at the end, as in "plate.prt.12", or null if
// there is none.
const char* dtarnStringGetTrailingNumber(const char* text);
std::string dtarnNameWithoutVersion(const std::string& fileName);

// Returns whether the file of a model has a version number, and the same model has a newer file,
// which the host loads instead.
bool dtarnFileIsOlderVersion(const std::string& path);

// Returns a model's file name in lower case, as the output uses it. If there are files whose names
// differ only in case, such as PLATE.prt and plate.prt, both keep their spelling. `directory` must
// end with a separator or be empty.
std::string dtarnFileNameLowered(const std::string& directory, const std::string& name);

// Return the file type for an extension, ignoring case, or -1 if it is unknown.
int32_t dtarnFileTypeFromExt(const char* extension);
int32_t dtarnFileTypeFromWext(const char16_t* extension);
const char* dtarnFileTypeName(int32_t fileType);  // such as "prt"; "UNKNOWN" for other types
int32_t dtarnModelFileTypeGet(ZemMdl model);      // -1 if the host can't tell

// Convert between UTF-8 and the host's UTF-16. Null is converted to an empty text.
std::u16string dtarnWide(const char* text);
std::string dtarnNarrow(const char16_t* text);

// Converts to upper case, like dpgLowered to lower case.
std::string dtarnUppered(std::string text);
