// Inside the library: texts of 16-bit units that are changed in place, at known lengths.
#pragma once

#include <cstdint>

// Puts source[from, to) in the place of `deleted` units of the target at `at`. A length of -1 is measured,
// `to` -1 is the source's end. False, and nothing changed, when the result doesn't fit into `room` units with its
// 0, or a position lies beyond its text. The source may be a piece of the target.
bool wstr_splice(const char16_t* source, int32_t from, int32_t to, int32_t sourceLength,
                 char16_t* target, int32_t at, int32_t deleted, int32_t* targetLength,
                 int32_t room);

// Appends at `fill`, into 260 units.
bool wstr_append_counted(const char16_t* source, char16_t* target, int32_t* fill);

void wstr_lower_range(char16_t* text, int32_t from, int32_t to);

int32_t wstr_rfind_unit(const char16_t* text, int32_t from, int32_t to, char16_t unit);  // or -1

// Within the first `bound` units of the text.
const char16_t* wstr_find_bounded(const char16_t* text, const char16_t* needle, int32_t bound);

// For freemem.
char* pfa_str_printf(const char* format, ...);
