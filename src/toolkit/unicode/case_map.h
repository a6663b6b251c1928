// Texts in small letters or capitals, by the rules of the session's language.
//
// A character may become several: "ß" is "SS" in capitals. The simple forms (`isSimple` isn't 0) put one for one,
// whatever the language, and take the i with and without its dot (U+0130, U+0131) for one letter. Escape runs
// (escape_run.h) and what isn't Unicode stay as they are.
//
// Buffers and new texts as in utf_text.h. 368 can't happen. The simple forms of UTF-16 may write over their source.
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
