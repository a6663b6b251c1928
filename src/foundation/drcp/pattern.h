// Regular expressions in recipes (foundation/dpg/regex.h).
#pragma once

#include <cstdint>

struct drcpFile;

struct drcpMatch {
  int32_t begin;
  int32_t end;
};

// The leftmost match of `pattern` that begins at `from` or later: 1, 0 for none, -1 for a pattern
// that can't be used. The job is told of the first such pattern.
int drcpPatternFind(drcpFile* recipe, const char* pattern, const char* text, int32_t from,
                    drcpMatch* match);
