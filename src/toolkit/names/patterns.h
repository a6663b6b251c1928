// Patterns for names, as users write them: "*.prt", "bolt_?".
//
// The whole name has to match, in its own case. '*' is any run, also an empty one, '?' one character. The time grows
// with the length of the name times that of the pattern, whatever the pattern is.
//
// Which argument comes first differs from function to function.
#pragma once

#include <cstdint>
#include <string_view>

// ---- '*' and '?'

bool simple_glob_match(const char* text, const char* pattern);
bool str_wildcard_match(const char* text, const char* pattern);  // null matches and is matched
bool wstr_wildcard_match(const char16_t* text, const char16_t* pattern);

enum btkStarFlag : uint32_t { BTK_STAR_ANY_CASE = 1 };
bool wglob_match_star(const char16_t* pattern, const char16_t* text, uint32_t flags);  // only '*'

// ---- Also sets and alternatives
//
//   [a-cx]  [!a-c]   one character that is in the set, or isn't
//   {ab,c}           the first text that fits, and no other is tried; nothing in there is special
//   \*               the next character as it is
//
// A pattern without the end of its set, its alternatives or its '\' matches nothing. With `hidesPeriod`, '*' and '?'
// aren't a '.' at the name's start. Sets of narrow text hold bytes, and those above 127 come before all others.

bool zem_glob_match(const char* pattern, const char* text, bool hidesPeriod);
bool zem_glob_match_w(const char16_t* pattern, const char16_t* text, bool hidesPeriod);
bool zem_glob_match_after_star(const char* rest, const char* text);  // as if '*' stood before it
bool zem_glob_match_after_star_w(const char16_t* rest, const char16_t* text);

// ---- Whether a text is a pattern

bool str_has_wildcard(const char* text);  // '*' or '?'; null has none
bool str_has_wild_chars(const char* text);
const char* str_find_wildcard(const char* text);  // the first '*', else the first '?', else null
const char16_t* wstr_find_wildcard(const char16_t* text);
bool str_is_all_stars(const char* text, int32_t unused);  // so is an empty text, but not null
bool wstr_has_pattern_chars(const char16_t* text);        // '*', '?', '[' or '{' without a '\'

// ---- New names from old ones: "*.txt" and "*.bak" make notes.bak of notes.txt
//
// Each star of `to` stands for what that of `from` matched; both have as many. False when the name doesn't match.

bool wildcard_map_name(const char16_t* from, const char16_t* to, const char16_t* name,
                       char16_t** result);  // a new array with its end, for xar_free; may be null
bool wildcard_rename(const char16_t* from, const char16_t* to, const char16_t* name,
                     char16_t* destination);

struct btkStars {
  static constexpr uint32_t kRoom = 128;
  char16_t text[kRoom];
  uint32_t count;
  uint32_t positions[kRoom];
};
// Their number. A pattern that is too long for the record has none there.
uint32_t wildcard_star_positions(const char16_t* pattern, btkStars* stars);
