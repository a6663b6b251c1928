// Names, places and file types of host models.
//
// Functions that return int: 0, or -1 after a report. Texts are UTF-8.
#pragma once

#include <cstdint>
#include <string>

#include "host/interface/zem.h"

// "name.ext" as the host writes it; "" when it can't say.
std::string dtarnModelNameExtGet(ZemMdl model);
// The same in lower case.
int dtarnModelFileNameGet(ZemMdl model, std::string* fileName);

struct dtarnModelPath {
  std::string directory;  // ends with a separator
  std::string name;
  std::string extension;
  int32_t version;
};
int dtarnModelPathGet(ZemMdl model, dtarnModelPath* path);

// The file and workspace that a model came from; of a family instance, its generic's. `isOwn` is
// false for an instance. `workspace` stays as it is when the host's place makes no sense. Outs may
// be null.
int dtarnObjectGetInfo(ZemMdl model, std::string* fileName, std::string* workspace, bool* isOwn);

// The "." of a version number at the end, as in "plate.prt.12"; null without one.
const char* dtarnStringGetTrailingNumber(const char* text);
std::string dtarnNameWithoutVersion(const std::string& fileName);

// A model's file name in lower case, as the output has it. Where another file bears that name, both
// keep their spelling: PLATE.prt beside plate.prt. `directory` ends with a separator or is empty.
std::string dtarnFileNameLowered(const std::string& directory, const std::string& name);

// File types, by extension in any case: -1 when unknown.
int32_t dtarnFileTypeFromExt(const char* extension);
int32_t dtarnFileTypeFromWext(const char16_t* extension);
const char* dtarnFileTypeName(int32_t fileType);  // "prt"; "UNKNOWN"
int32_t dtarnModelFileTypeGet(ZemMdl model);      // -1 when the host can't say

// Narrow text in the host's wide form, which takes upper or lower case as given.
std::u16string dtarnWide(const char* text);
std::string dtarnNarrow(const char16_t* text);

std::string dtarnUppered(std::string text);  // as dpgLowered
