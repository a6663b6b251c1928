// Inside the library: which entries of a folder somebody wants, and how they are read.
#pragma once

#include <string>
#include <vector>

#include "toolkit/files/listing.h"

struct pfaDirPatterns {
  struct Pattern {
    std::u16string text;
    bool isOfKnownType;  // a plain file doesn't match, whatever it is called
  };
  std::vector<Pattern> patterns;  // none take every name
  bool newestOnly;
  int32_t version;
};

struct pfaFilterContext {
  const pfaDirPatterns* filter;  // null takes every name
  int32_t flags;
  bool isDir;  // the entry that was kept last
};

int32_t pfa_dir_filter_callback(pfa* dir, const char16_t* name, int32_t isDir, void* context,
                                pfa* entry);

// The next entry that passes, complete. `fits` is false when it is there, but too long for a record.
int32_t pfaReadEntry(pfa* dir, pfa* entry, pfaFilterContext* context, bool* fits);
