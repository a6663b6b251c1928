// Tells which characters are allowed in names of models and files.
//
// ASCII letters, digits, '_' and '-' are always allowed. Other characters are allowed if `extended`
// is set and if changing their case and back doesn't change them.
#pragma once

#include <cstdint>

bool is_valid_wc(char16_t unit, bool extended);
// Returns true if a character is allowed in names. These are ASCII letters, digits, '_' and '-'.
// `extended` also allows most characters other than ASCII. If the host application allows some
// ASCII punctuation in the names of loaded models (BTK_SESSION_NAMES_ALL in session_names.h),
// `extended` allows that, too, unless `withoutPunctuation` is set.
bool is_valid_wc_low(char16_t unit, bool extended, bool withoutPunctuation);

// Returns true if a character is allowed in names. Characters other than ASCII are allowed if the
// settings say so (ext_name_chars in rules.h).
bool is_name_wchar(char16_t unit);
// Returns true for ASCII letters, digits, '_' and '-'. If `letters` is set, also returns true for
// all letters and digits of other scripts, and for all characters from U+0080 on.
bool is_name_wchar_letters(char16_t unit, bool letters);
bool is_ascii_name_char(int character);

// Sets whether is_valid_wc and similar functions print a message when they refuse a character that
// isn't ASCII.
int32_t wc_check_set_verbose(int32_t on);  // returns the previous value
int32_t wc_check_verbose();

// Returns true if the text consists of digits, with or without a sign before them. Also returns
// true for an empty text and for one that is only a sign.
bool wtext_is_integer(const char16_t* text);
