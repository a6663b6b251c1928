// Inside the library: the names that a structure file has given out, and the source files it has
// found.
#pragma once

#include <string>
#include <unordered_map>
#include <unordered_set>

#include "structure/dvf/names/safe_name.h"

struct dvfFile;

struct dvfPictureName {
  std::string outputName;
  bool isWritten = false;
};

struct dvfNameCache {
  // Full names of the source files that were searched for, "" for those that weren't found. They
  // are kept because a search can go through whole trees of folders, and an assembly asks for each
  // of its components.
  std::unordered_map<std::string, std::string> foundSources;

  std::unordered_set<std::string> used;  // names given out, with their extensions
  std::unordered_map<std::string, dvfPictureName> pictures;  // output files of textures, by source
  // The last number that was appended to each name to make it unique, such as 3 for "frame_3".
  std::unordered_map<std::string, int32_t> lastNumber;
};

dvfNameCache* dvfNameCacheGet(dvfFile* file);

// Names of output files get numbers to make them unique. Returns the structure file that has the
// numbers and names which `file` must not use again. That is usually `file` itself. But if `file`
// will be merged into another structure file of the job, it is that other one.
dvfFile* dvfNamingFile(dvfFile* file);
