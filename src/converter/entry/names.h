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
// Stores a model's name with its extension, in lower case, in `fileName`. Returns 0 on success, -1
// after it has reported an error.
int dtarnModelFileNameGet(ZemMdl model, std::string* fileName);

struct dtarnModelPath {
  std::string directory;  // ends with a separator
  std::string name;
  std::string extension;
  int32_t version;
};
int dtarnModelPathGet(ZemMdl model, dtarnModelPath* path);

// Finds the file and the workspace from which a model was loaded. A variant from a family table has
// no file of its own: for it, gives those of the generic model with the table, and sets `isOwn` to
// false. `workspace` is unchanged if the host's information is invalid. Each output may be null.
// Returns 0 on success, -1 after it has reported an error.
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

// dtarnFileTypeFromExt and dtarnFileTypeFromWext return the file type (ZEM_MDL_...) for an
// extension such as "prt", in upper or lower case. They return -1 if it is unknown.
int32_t dtarnFileTypeFromExt(const char* extension);
int32_t dtarnFileTypeFromWext(const char16_t* extension);
const char* dtarnFileTypeName(int32_t fileType);  // such as "prt"; "UNKNOWN" for other types
int32_t dtarnModelFileTypeGet(ZemMdl model);      // -1 if the host can't tell

// dtarnWide converts UTF-8 to the host's UTF-16, and dtarnNarrow converts it back. For null they
// return an empty text.
std::u16string dtarnWide(const char* text);
std::string dtarnNarrow(const char16_t* text);

// Converts a text to upper case. dpgLowered converts to lower case.
std::string dtarnUppered(std::string text);
