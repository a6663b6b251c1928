// Inside the library: reading the entries of a folder that match a filter.
#pragma once

#include <string>
#include <vector>

#include "toolkit/files/listing.h"

struct pfaDirPatterns {
  struct Pattern {
    std::u16string text;
    // True if the pattern has the extension of a known object type, such as "*.prt". It then
    // matches only files of that type, no plain files.
    bool isOfKnownType;
  };
  std::vector<Pattern> patterns;  // an empty list accepts every name
  bool newestOnly;
  int32_t version;
};

struct pfaFilterContext {
  const pfaDirPatterns* filter;  // null accepts every name
  int32_t flags;
  bool isDir;  // whether the entry accepted last is a folder
};

int32_t pfa_dir_filter_callback(pfa* dir, const char16_t* name, int32_t isDir, void* context,
                                pfa* entry);

// Reads the next entry of `dir` that passes the filter into the file record `entry`. Returns a
// pfaStatus. If there is such an entry, but its name is too long for a record, `fits` becomes
// false.
int32_t pfaReadEntry(pfa* dir, pfa* entry, pfaFilterContext* context, bool* fits);
