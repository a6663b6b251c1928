// Matches names with patterns that users write, such as "*.prt" and "bolt_?".
//
// The whole name has to match, with regard to case. '*' stands for any number of characters, even
// none, and '?' for one character. For every pattern, the time is at most proportional to the
// length of the name times that of the pattern.
//
// Note that the order of the arguments differs between the functions.
#pragma once

#include <cstdint>
#include <string_view>

// ---- Patterns with '*' and '?'

bool simple_glob_match(const char* text, const char* pattern);
bool str_wildcard_match(const char* text, const char* pattern);  // true if either is null
bool wstr_wildcard_match(const char16_t* text, const char16_t* pattern);

enum btkStarFlag : uint32_t { BTK_STAR_ANY_CASE = 1 };
// Returns true if the text matches a pattern in which only '*' is special. `flags` are btkStarFlag.
bool wglob_match_star(const char16_t* pattern, const char16_t* text, uint32_t flags);

// ---- Patterns that also have sets and alternatives
//
//   [a-cx]  [!a-c]   one character that is in the set, or isn't
//   {ab,c}           one of the texts; only the first one that fits is tried
//   \*               the next character without its special meaning
//
// Within alternatives no character is special. A pattern with an incomplete set, alternative or
// escape matches nothing. If `hidesPeriod` is set, '*' and '?' don't match a '.' at the start of
// the name. Sets in narrow text contain bytes, which are compared as signed numbers, so those above
// 127 come first.

bool zem_glob_match(const char* pattern, const char* text, bool hidesPeriod);
bool zem_glob_match_w(const char16_t* pattern, const char16_t* text, bool hidesPeriod);
// Returns true if the text matches a pattern that consists of '*' and `rest`.
bool zem_glob_match_after_star(const char* rest, const char* text);
bool zem_glob_match_after_star_w(const char16_t* rest, const char16_t* text);

// ---- Checking whether a text is a pattern

bool str_has_wildcard(const char* text);  // true if there is a '*' or '?'; false for null
bool str_has_wild_chars(const char* text);
// Returns the first '*' in a text. If there is none, returns the first '?', or null.
const char* str_find_wildcard(const char* text);
const char16_t* wstr_find_wildcard(const char16_t* text);
// Returns true if the text consists only of stars or is empty. Returns false for null.
bool str_is_all_stars(const char* text, int32_t unused);
// Returns true if the text contains '*', '?', '[' or '{', unless a '\' precedes it.
bool wstr_has_pattern_chars(const char16_t* text);

// ---- Renaming by patterns: with "*.txt" and "*.bak", notes.txt becomes notes.bak
//
// The functions below match `name` with the pattern `from`. The new name is the pattern `to`, in
// which each star is replaced by what the same star in `from` matched. Both patterns must have the
// same number of stars. The result is false if the name doesn't match.

// Makes the new name but renames nothing. `result` may be null; otherwise it becomes a new array
// with a terminating zero, which the caller frees with xar_free.
bool wildcard_map_name(const char16_t* from, const char16_t* to, const char16_t* name,
                       char16_t** result);
bool wildcard_rename(const char16_t* from, const char16_t* to, const char16_t* name,
                     char16_t* destination);

struct btkStars {
  static constexpr uint32_t kRoom = 128;
  char16_t text[kRoom];
  uint32_t count;
  uint32_t positions[kRoom];
};
// Copies a pattern to `stars`, stores the positions of its stars there and returns their number. If
// the pattern is too long, `stars` becomes empty.
uint32_t wildcard_star_positions(const char16_t* pattern, btkStars* stars);
