// Inside the library: regular expressions in recipes (foundation/dpg/regex.h).
#pragma once

#include <cstdint>

struct drcpFile;

struct drcpMatch {
  int32_t begin;
  int32_t end;
};

// Finds the leftmost match of the regular expression `pattern` in `text` that begins at `from` or
// later. Returns false when there is none, or when the pattern is invalid; the first invalid
// pattern of a job gives a warning.
bool drcpPatternFind(drcpFile* recipe, const char* pattern, const char* text, int32_t from,
                     drcpMatch* match);
