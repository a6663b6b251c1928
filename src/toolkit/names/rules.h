// What makes a valid name, and how long it may be.
//
// A name holds the characters of characters.h and those that a program adds, and begins with neither '-' nor a blank.
// While characters are added, one group may end it: bolt<m8>.
//
// The settings are for start-up: the added characters have no lock.
#pragma once

#include <cstdint>

// ---- Names

int32_t name_valid_length(const char16_t* name, bool extended);  // of what is valid at its start
int32_t name_valid_length_cur(const char16_t* name);             // as the settings say
bool name_has_invalid_char(const char16_t* name, bool extended);
bool name_has_invalid_char_cur(const char16_t* name);
// Null has none, a name of 1040 bytes or more has.
bool name_has_invalid_char_a_flag(const char* name, bool extended);
bool name_has_invalid_char_a(const char* name);
bool name_char_ok_a(char character);

// A plainer rule, for which only ASCII can be wrong. Null and an empty name are all right.
bool name_has_bad_char(const char16_t* name);
bool name_has_bad_char_opt(const char16_t* name, bool refusesLeadingHyphen, bool allowsBlank);
bool name_has_bad_char_ws(const char16_t* name);  // white space is allowed, and a leading '-'

// ---- Characters that a program adds, at most 31. The answers tell whether there were any

using btkNameCharacters = char16_t[32];

int32_t add_name_chars_default();                                                   // *?$
int32_t add_name_chars_set(const char16_t* characters, btkNameCharacters* before);  // or null
int32_t add_name_chars_clear();                                                     // 0
bool name_char_is_additional(char16_t unit);

// ---- Extended characters: on as long as both switches are. Setters answer the value before

int32_t set_ext_name_chars(int32_t on);
int32_t set_ext_name_chars_allowed(int32_t on);
int32_t ext_name_chars_allowed();  // the second switch
bool ext_name_chars();             // both

// ---- Lengths

int32_t set_long_model_name_mode(int32_t on);
int32_t long_model_name_mode();
int32_t max_model_name_len();  // 32 or 81
int32_t set_long_text_name_mode(int32_t on);
int32_t long_text_name_mode();
int32_t max_text_name_len();  // 81 or 180

// A value that is kept for programs.
int32_t set_name_aux_value(int32_t value);
int32_t name_aux_value();
