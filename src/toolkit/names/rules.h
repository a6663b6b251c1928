// Rules for valid names, and their largest lengths.
//
// A name may contain the characters that characters.h allows and those that a program has added. It
// must not begin with '-' or a blank. While there are added characters, a name may end with a group
// in angle brackets: bolt<m8>.
//
// Change the settings only when the program starts, because the added characters aren't protected
// by a lock.
#pragma once

#include <cstdint>

// ---- Names

// Returns the length of the valid part at the start of the name.
int32_t name_valid_length(const char16_t* name, bool extended);
// Does the same as name_valid_length, with the current setting for extended characters.
int32_t name_valid_length_cur(const char16_t* name);
bool name_has_invalid_char(const char16_t* name, bool extended);
bool name_has_invalid_char_cur(const char16_t* name);
// The following functions return false for null, and true for names of 1040 bytes or more.
bool name_has_invalid_char_a_flag(const char* name, bool extended);
bool name_has_invalid_char_a(const char* name);
bool name_char_ok_a(char character);

// A simpler rule, which refuses ASCII characters only. Null and an empty name are valid.
bool name_has_bad_char(const char16_t* name);
bool name_has_bad_char_opt(const char16_t* name, bool refusesLeadingHyphen, bool allowsBlank);
// Does the same as name_has_bad_char, but allows white space and a leading '-'.
bool name_has_bad_char_ws(const char16_t* name);

// ---- Characters that a program adds, at most 31
//
// The functions add_name_chars_default and _set return whether characters had been added before.

using btkNameCharacters = char16_t[32];

int32_t add_name_chars_default();  // adds *?$
// Replaces the added characters. `before` may be null; it receives the previous ones.
int32_t add_name_chars_set(const char16_t* characters, btkNameCharacters* before);
int32_t add_name_chars_clear();  // returns 0
bool name_char_is_additional(char16_t unit);

// ---- Extended characters
//
// Extended characters are allowed in names if both switches are on. The set functions return the
// previous value.

int32_t set_ext_name_chars(int32_t on);
int32_t set_ext_name_chars_allowed(int32_t on);
int32_t ext_name_chars_allowed();  // returns the second switch
bool ext_name_chars();             // true if both switches are on

// ---- Lengths

int32_t set_long_model_name_mode(int32_t on);
int32_t long_model_name_mode();
int32_t max_model_name_len();  // 32 or 81
int32_t set_long_text_name_mode(int32_t on);
int32_t long_text_name_mode();
int32_t max_text_name_len();  // 81 or 180

// A value that programs can store here. It has no effect.
int32_t set_name_aux_value(int32_t value);
int32_t name_aux_value();
