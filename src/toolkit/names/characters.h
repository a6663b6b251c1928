// Which characters may stand in the name of a model or file.
//
// ASCII letters, digits, '_' and '-' always may. Others count as long as `extended` is set, and only when a name keeps
// them whatever case it is written in.
#pragma once

#include <cstdint>

bool is_valid_wc(char16_t unit, bool extended);
// Some ASCII punctuation is allowed, too, in sessions that tell names apart by more than their case.
bool is_valid_wc_low(char16_t unit, bool extended, bool withoutPunctuation);

// With extended characters unless they are switched off (rules.h).
bool is_name_wchar(char16_t unit);
// With `letters` everything from U+0080 on is allowed, whatever its case does.
bool is_name_wchar_letters(char16_t unit, bool letters);
bool is_ascii_name_char(int character);

// Whether refusals of characters beyond ASCII are reported.
int32_t wc_check_set_verbose(int32_t on);  // the value before
int32_t wc_check_verbose();

// An optional sign and digits, or nothing at all.
bool wtext_is_integer(const char16_t* text);
