// Small letters and capitals by the rules of the session's language, as in unicode/case_map.h. Escape runs
// (unicode/escape_run.h) stay as they are.
//
// The layer "i18n" does the work, which the toolkit brings along. Without it one character becomes one, in narrow text
// those of ASCII only.
//
// Buffers and new texts as in unicode/utf_text.h. 368 can't happen.
#pragma once

#include "toolkit/core/i18n_layer.h"
#include "toolkit/unicode/utf_text.h"

btkTextToBuffer<char, char> btk_mbs_lower, btk_mbs_upper;
btkTextToBlock<char, char> btk_mbs_lower_alloc, btk_mbs_upper_alloc;
btkTextToBuffer<char16_t, char16_t> btk_wcs_lower, btk_wcs_upper;
btkTextToBlock<char16_t, char16_t> btk_wcs_lower_alloc, btk_wcs_upper_alloc;

// Inside the library: the layer's functions do the work from now on; with null, those that need no layer.
void btk_casemap_install(const btkI18nLayer* layer);
