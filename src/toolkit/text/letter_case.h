// Converts texts to lower or upper case by the rules of the current language, as unicode/case_map.h
// does.
//
// The layer "i18n" (text/i18n_layer.h), which is part of the toolkit, does the work. Without it
// each character becomes exactly one, and in narrow text only ASCII letters are changed. Escape
// runs, which stand for characters that an encoding lacks (unicode/escape_run.h), are unchanged.
//
// Parameters and results are those of unicode/utf_text.h, but invalid text isn't an error.
#pragma once

#include "toolkit/text/i18n_layer.h"
#include "toolkit/unicode/utf_text.h"

btkTextToBuffer<char, char> btk_mbs_lower, btk_mbs_upper;
btkTextToBlock<char, char> btk_mbs_lower_alloc, btk_mbs_upper_alloc;
btkTextToBuffer<char16_t, char16_t> btk_wcs_lower, btk_wcs_upper;
btkTextToBlock<char16_t, char16_t> btk_wcs_lower_alloc, btk_wcs_upper_alloc;

// Inside the library: makes the functions above use those in `layer` from now on, which know the
// rules of each language. If `layer` is null, each letter is converted by itself, without such
// rules.
void btk_casemap_install(const btkI18nLayer* layer);
