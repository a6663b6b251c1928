// The encoding of narrow text, and its conversion to and from 16-bit text.
#pragma once

#include <cstddef>

#include "toolkit/core/status.h"
#include "toolkit/runtime/text_slots.h"

// Returns true when 8-bit text is always UTF-8. Otherwise it has the system's encoding, which is
// usually UTF-8, too. The result is true unless the environment variable BTK_UNICODE_DISABLED is
// set when this library is loaded, or btk_unicode_disable was called.
bool btk_unicode_mode();
void btk_unicode_disable();  // can't be undone

// Converts 8-bit text to 16-bit text. The 8-bit text is UTF-8, or has the system's encoding while
// btk_unicode_mode returns false. The arguments and results of this and the following conversions
// are described in unicode/utf_text.h.
inline constexpr const auto& btk_mbs_to_wcs = btk_cur_mbs_to_wcs;
inline constexpr const auto& btk_mbs_to_wcs_alloc = btk_cur_mbs_to_wcs_alloc;
inline constexpr const auto& btk_wcs_to_mbs = btk_cur_wcs_to_mbs;
inline constexpr const auto& btk_wcs_to_mbs_alloc = btk_cur_wcs_to_mbs_alloc;

// Copies at most `most` code units of `source`. Free the copy with btk_dealloc. The copy of null is
// null. If `copy` is null, only `length` is set. When memory is short, the copy is an empty text.
btkStatus wstr_dup_n(char16_t** copy, size_t* length, const char16_t* source, size_t most);

void btkStartTextMode();  // inside the library
