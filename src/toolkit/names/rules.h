// Rules for valid names of models and files, and their largest lengths.
//
// A name may contain the characters that characters.h allows and those that a program has added. It
// must not begin with '-' or a blank. While there are added characters, a name may end with a text
// in angle brackets: bolt<m8>.
//
// Change the settings only when the program starts, because the added characters aren't protected
// by a lock.
#pragma once

#include <cstdint>

// ---- Names

// Returns how many characters at the start of the name are valid. If this is the length of the
// name, the whole name is valid. `extended` allows characters other than ASCII.
int32_t name_valid_length(const char16_t* name, bool extended);
// Returns how many characters at the start of the name are valid. The current setting decides
// whether characters other than ASCII are allowed (ext_name_chars).
int32_t name_valid_length_cur(const char16_t* name);
bool name_has_invalid_char(const char16_t* name, bool extended);
bool name_has_invalid_char_cur(const char16_t* name);
// Returns true if a name contains an invalid character or has 1040 bytes or more. `extended` allows
// characters other than ASCII. Returns false for null.
bool name_has_invalid_char_a_flag(const char* name, bool extended);
bool name_has_invalid_char_a(const char* name);
bool name_char_ok_a(char character);

// Returns true if a name begins with '-' or contains an ASCII character other than letters, digits,
// '_' and '-'. Allows all characters that aren't ASCII. Returns false for null and for an empty
// name.
bool name_has_bad_char(const char16_t* name);
bool name_has_bad_char_opt(const char16_t* name, bool refusesLeadingHyphen, bool allowsBlank);
// Returns true if a name contains an ASCII character other than letters, digits, '_', '-' and white
// space. Unlike name_has_bad_char, allows a '-' at the start.
bool name_has_bad_char_ws(const char16_t* name);

// ---- Characters that a program adds, at most 31
//
// By default, names of models and files may contain letters, digits, '_' and '-'. A program can
// allow further characters. add_name_chars_default and add_name_chars_set return 1 if there were
// added characters before, otherwise 0.

using btkNameCharacters = char16_t[32];

int32_t add_name_chars_default();  // adds *?$
// Allows the given characters in names, in place of those that were added before. `before` may be
// null; it receives the previous ones. Returns 1 if characters had been added before, otherwise 0.
int32_t add_name_chars_set(const char16_t* characters, btkNameCharacters* before);
int32_t add_name_chars_clear();  // returns 0
bool name_char_is_additional(char16_t unit);

// ---- Extended characters
//
// "Extended" characters are mainly those other than ASCII. Names of models and files may contain
// them only if two switches are on: one is set by set_ext_name_chars, the other by
// set_ext_name_chars_allowed. Both functions return the previous value.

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

// Stores any number that the program wants to keep, and returns the previous one. It has no effect
// on names.
int32_t set_name_aux_value(int32_t value);
int32_t name_aux_value();
