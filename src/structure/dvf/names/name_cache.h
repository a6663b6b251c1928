// Inside the library: what the naming operations share and remember for one structure file.
#pragma once

#include <string>
#include <unordered_map>
#include <unordered_set>

#include "structure/dvf/names/safe_name.h"

struct dvfFile;

struct dvfNameCache {
  // Where source files were found; "" for those that weren't. A search can go through whole trees
  // of folders, and an assembly asks for each of its components.
  std::unordered_map<std::string, std::string> foundSources;

  std::unordered_set<std::string> used;                 // names given out, with their extensions
  std::unordered_map<std::string, int32_t> lastNumber;  // by name: of the last "_2", "_3" ...
};

dvfNameCache* dvfNameCacheGet(dvfFile* file);

// The structure file that gives the names: that of the outermost command when `file` is nested.
dvfFile* dvfNamingFile(dvfFile* file);
