// Small letters and capitals as names are compared by: one character for one, and in narrow text ASCII letters only.
// Escape runs (unicode/escape_run.h) stay as they are. For texts that people read: unicode/case_map.h.
//
// Buffers and new texts as in unicode/utf_text.h. 368 can't happen.
#pragma once

#include "toolkit/core/i18n_layer.h"
#include "toolkit/unicode/utf_text.h"

btkTextToBuffer<char, char> btk_mbs_lower, btk_mbs_upper;
btkTextToBlock<char, char> btk_mbs_lower_alloc, btk_mbs_upper_alloc;
btkTextToBuffer<char16_t, char16_t> btk_wcs_lower, btk_wcs_upper;
btkTextToBlock<char16_t, char16_t> btk_wcs_lower_alloc, btk_wcs_upper_alloc;

// Inside the library: the functions of the layer "i18n" take the place of these, the first time that it is there; null
// brings them back.
void btk_casemap_install(const btkI18nLayer* layer);
