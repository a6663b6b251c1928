// Inside the library: regular expressions in recipes (foundation/dpg/regex.h).
#pragma once

#include <cstdint>

struct drcpFile;

struct drcpMatch {
  int32_t begin;
  int32_t end;
};

// The leftmost match of `pattern` that begins at `from` or later. False without one, also for a
// pattern that can't be used; the job is told of the first such pattern.
bool drcpPatternFind(drcpFile* recipe, const char* pattern, const char* text, int32_t from,
                     drcpMatch* match);
