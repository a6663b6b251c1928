// Tells which characters are allowed in names of models and files.
//
// ASCII letters, digits, '_' and '-' are always allowed. Other characters are allowed if `extended`
// is set and if changing their case and back doesn't change them.
#pragma once

#include <cstdint>

bool is_valid_wc(char16_t unit, bool extended);
// Does the same as is_valid_wc, but also allows some ASCII punctuation if the session distinguishes
// names by more than their case.
bool is_valid_wc_low(char16_t unit, bool extended, bool withoutPunctuation);

// Allows extended characters if the settings do (rules.h).
bool is_name_wchar(char16_t unit);
// If `letters` is set, all letters, digits and characters from U+0080 on are allowed.
bool is_name_wchar_letters(char16_t unit, bool letters);
bool is_ascii_name_char(int character);

// Sets whether a message is printed when a character beyond ASCII is refused.
int32_t wc_check_set_verbose(int32_t on);  // returns the previous value
int32_t wc_check_verbose();

// True for an optional sign followed by digits. The sign alone and an empty text are accepted, too.
bool wtext_is_integer(const char16_t* text);
