// Narrow text of the toolkit and 16-bit text: which encoding the first has, and the way from one to the other.
#pragma once

#include <cstddef>

#include "toolkit/core/status.h"
#include "toolkit/runtime/text_slots.h"

// Whether narrow text is UTF-8 by definition, else it is what the system uses (UTF-8, too, as a rule). A module
// starts with it unless BTK_UNICODE_DISABLED is set.
bool btk_unicode_mode();
void btk_unicode_disable();  // for good

// What they take and answer: unicode/utf_text.h.
inline constexpr const auto& btk_mbs_to_wcs = btk_cur_mbs_to_wcs;
inline constexpr const auto& btk_mbs_to_wcs_alloc = btk_cur_mbs_to_wcs_alloc;
inline constexpr const auto& btk_wcs_to_mbs = btk_cur_wcs_to_mbs;
inline constexpr const auto& btk_wcs_to_mbs_alloc = btk_cur_wcs_to_mbs_alloc;

// At most the first `most` units, as a new text for btk_dealloc; null for null. Without `copy` only the length.
// When memory is out, the copy is empty.
btkStatus wstr_dup_n(char16_t** copy, size_t* length, const char16_t* source, size_t most);

void btkStartTextMode();  // inside the library
