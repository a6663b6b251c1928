// The encoding of narrow text, and its conversion to and from 16-bit text.
#pragma once

#include <cstddef>

#include "toolkit/core/status.h"
#include "toolkit/runtime/text_slots.h"

// True when narrow text is UTF-8 by definition. Otherwise it has the system's encoding, which is
// usually UTF-8, too. The mode is on unless BTK_UNICODE_DISABLED is set when the module starts.
bool btk_unicode_mode();
void btk_unicode_disable();  // can't be undone

// The arguments and results are described in unicode/utf_text.h.
inline constexpr const auto& btk_mbs_to_wcs = btk_cur_mbs_to_wcs;
inline constexpr const auto& btk_mbs_to_wcs_alloc = btk_cur_mbs_to_wcs_alloc;
inline constexpr const auto& btk_wcs_to_mbs = btk_cur_wcs_to_mbs;
inline constexpr const auto& btk_wcs_to_mbs_alloc = btk_cur_wcs_to_mbs_alloc;

// Copies at most `most` units of `source`; btk_dealloc frees the copy. The copy of null is null.
// With a null `copy`, only `length` is set. When memory is short, the copy is an empty text.
btkStatus wstr_dup_n(char16_t** copy, size_t* length, const char16_t* source, size_t most);

void btkStartTextMode();  // inside the library
