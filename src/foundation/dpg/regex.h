// Regular expressions in which groups, alternatives and counts are written with backslashes: \( \|
// \) \{ \}. Also lists of wildcard patterns for file names.
//
// A search finds the leftmost match, and the longest one at that place. The time grows with the
// length of the text times that of the expression, unless there are back-references (\1).
#pragma once

#include <bitset>
#include <cstdint>
#include <string>
#include <vector>

enum meRegexFlag : uint32_t {
  ME_REGEX_IGNORE_CASE = 0x1,
  ME_REGEX_COMPILED = 0x2,
  ME_REGEX_ANCHORED = 0x8,  // matches only at position 0
};

struct meRegexGroup {
  int32_t start;
  int32_t end;
};

// One step of a compiled expression. `first` and `second` depend on the operation, see
// regex_steps.h.
struct meRegexStep {
  int32_t operation;
  int32_t first;
  int32_t second;
};

struct meRegex {
  std::string pattern;
  uint32_t flags = 0;
  int32_t groupCount = 0;
  // The positions of the last match and its groups. Entry 0 is the whole match. Entry k is the last
  // text that group k matched, counted from the start of the whole match, or -1 when the group
  // wasn't used.
  std::vector<meRegexGroup> groups;

  std::vector<meRegexStep> steps;
  std::vector<std::bitset<256>> byteSets;
  bool hasReferences = false;
};

enum meRegexError : int {
  ME_REGEX_OK = 0,
  ME_REGEX_ENDS_IN_ESCAPE = 2,
  ME_REGEX_OPEN_BRACKET = 3,
  ME_REGEX_OPEN_GROUP = 4,
  ME_REGEX_BAD_RANGE = 5,
  ME_REGEX_BAD_HEX = 7,
  ME_REGEX_NO_GROUP_TO_CLOSE = 8,
  ME_REGEX_BAD_INTERVAL = 9,
  ME_REGEX_BAD_REFERENCE = 10,
  ME_REGEX_TOO_LARGE = 12,
};

// Compiles a pattern into `expression`. Returns ME_REGEX_OK or another meRegexError. Does nothing
// when `expression` already holds the same pattern. `flags` may be ME_REGEX_IGNORE_CASE.
int meRegexComp(meRegex* expression, const char* pattern, uint32_t flags);

enum meRegexSearch : uint32_t {
  ME_REGEX_BACKWARD = 0x1,      // from startMax down to startMin
  ME_REGEX_BUFFER_START = 0x2,  // \` can match at the start of the text
  ME_REGEX_BUFFER_END = 0x4,    // \' can match at the end of the text
  ME_REGEX_WHOLE = 0x8,         // the match must be the whole text
};

// Searches the first `length` bytes of `text` for a match that begins at one of the positions
// startMin to startMax, counted from 0. `search` is 0 or has flags ME_REGEX_... Returns 1 when
// there is one, else 0.
int meRegexExec(meRegex* expression, const char* text, int length, int startMin, int startMax,
                uint32_t search);
void meRegexFree(meRegex* expression);  // the record can be used again with meRegexComp

// Compiles a list of wildcard patterns such as "*.prt, part?.asm", which `separators` divide. The
// caller releases the result with dpgRegexFree. Returns null for a null text, or after reporting an
// error.
meRegex* RegexFromStr(const char* text, const char* separators, bool ignoreCase);

int dpgRegexMatch(meRegex* expression, const char* text);  // 1 if all of `text` matches, else 0
void dpgRegexFree(meRegex** expression);                   // also sets the pointer to null
