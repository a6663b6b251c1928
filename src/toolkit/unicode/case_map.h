// Converts texts to lower or upper case by the rules of the current language.
//
// One character may become several: "ß" becomes "SS". With `isSimple` set, each character becomes
// exactly one, the same in every language, and U+0130 (I with a dot) is the upper case of U+0131 (i
// without a dot). Escape runs, which stand for characters that an encoding lacks (escape_run.h),
// and invalid text are unchanged.
//
// Parameters and results are those of utf_text.h, but invalid text isn't an error. With `isSimple`
// set, UTF-16 text may be converted in place.
#pragma once

#include "toolkit/unicode/utf_text.h"

template <class Unit>
using btkCaseToBuffer = btkStatus(Unit* to, size_t room, size_t* length, const Unit* from,
                                  int64_t count, int32_t isSimple);
template <class Unit>
using btkCaseToBlock = btkStatus(Unit** to, size_t* length, const Unit* from, int64_t count,
                                 int32_t isSimple);

#define BTK_CASE(form, Unit)                                                      \
  btkTextToBuffer<Unit, Unit> ustr_lower_##form##_buf, ustr_upper_##form##_buf;   \
  btkTextToBlock<Unit, Unit> ustr_lower_##form##_new, ustr_upper_##form##_new;    \
  btkCaseToBuffer<Unit> ustr_lower_##form##_buf_opt, ustr_upper_##form##_buf_opt; \
  btkCaseToBlock<Unit> ustr_lower_##form##_new_opt, ustr_upper_##form##_new_opt;
BTK_CASE(u8, char)
BTK_CASE(u16, char16_t)
BTK_CASE(u32, char32_t)
#undef BTK_CASE
