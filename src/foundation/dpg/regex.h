// Regular expressions with the operators of a text editor, \( \| \) \{ \}, and lists of simple
// wildcard patterns made of them.
//
// A search finds the leftmost place that matches and takes the longest match there. Its time grows
// with the length of text times expression; only back-references (\1) can take longer.
#pragma once

#include <bitset>
#include <cstdint>
#include <string>
#include <vector>

enum meRegexFlag : uint32_t {
  ME_REGEX_IGNORE_CASE = 0x1,
  ME_REGEX_COMPILED = 0x2,
  ME_REGEX_ANCHORED = 0x8,  // matches at position 0 only
};

struct meRegexGroup {
  int32_t start;
  int32_t end;
};

// One step of a compiled expression; `first` is tried before `second`.
struct meRegexStep {
  int32_t operation;
  int32_t first;
  int32_t second;
};

struct meRegex {
  std::string pattern;
  uint32_t flags = 0;
  int32_t groupCount = 0;
  // After a match. Entry 0 is the whole match; entry k is the last capture of group k, counted from
  // the start of the match, -1 when it took no part.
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

// Costs nothing when `expression` holds the same pattern already. `flags`: ME_REGEX_IGNORE_CASE.
int meRegexComp(meRegex* expression, const char* pattern, uint32_t flags);

enum meRegexSearch : uint32_t {
  ME_REGEX_BACKWARD = 0x1,      // from startMax down to startMin
  ME_REGEX_BUFFER_START = 0x2,  // \` can match at the start of the text
  ME_REGEX_BUFFER_END = 0x4,    // \' can match at its end
  ME_REGEX_WHOLE = 0x8,         // the match must be the whole text
};

// 1 when a match starts from startMin to startMax, both included, else 0.
int meRegexExec(meRegex* expression, const char* text, int length, int startMin, int startMax,
                uint32_t search);
void meRegexFree(meRegex* expression);  // it can be compiled again

// "*.prt, part?.asm" with the separators "," matches what one of the items matches. Null for a null
// text or when the expression can't be compiled (reported).
meRegex* RegexFromStr(const char* text, const char* separators, bool ignoreCase);

int dpgRegexMatch(meRegex* expression, const char* text);  // whole text: 1, 0; -1 for null
void dpgRegexFree(meRegex** expression);                   // sets it to null
