// Inside the library: the names that a structure file has given out, and the source files it has
// found.
#pragma once

#include <string>
#include <unordered_map>
#include <unordered_set>

#include "structure/dvf/names/safe_name.h"

struct dvfFile;

struct dvfNameCache {
  // Full names of the source files that were searched for, "" for those that weren't found. They
  // are kept because a search can go through whole trees of folders, and an assembly asks for each
  // of its components.
  std::unordered_map<std::string, std::string> foundSources;

  std::unordered_set<std::string> used;  // names given out, with their extensions
  // Last number that was appended to each name, as in "_2" and "_3".
  std::unordered_map<std::string, int32_t> lastNumber;
};

dvfNameCache* dvfNameCacheGet(dvfFile* file);

// Returns the structure file whose counters and cache are used for new names: that of the outermost
// request if `file` is nested, else `file` itself.
dvfFile* dvfNamingFile(dvfFile* file);
