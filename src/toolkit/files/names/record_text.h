// Inside the library: changing UTF-16 texts in place.
#pragma once

#include <cstdint>

// Replaces `deleted` characters of the target, from position `at` on, by source[from, to). A
// `sourceLength` of -1 means that the source is zero-terminated, a `to` of -1 its end. Returns
// false and changes nothing if the result with its terminating zero needs more than `room`
// characters, or if a position lies outside of its text. The source may be a part of the target.
bool wstr_splice(const char16_t* source, int32_t from, int32_t to, int32_t sourceLength,
                 char16_t* target, int32_t at, int32_t deleted, int32_t* targetLength,
                 int32_t room);

// Appends to a text of length `fill` in a buffer for 260 characters.
bool wstr_append_counted(const char16_t* source, char16_t* target, int32_t* fill);

void wstr_lower_range(char16_t* text, int32_t from, int32_t to);

// Returns the position, or -1.
int32_t wstr_rfind_unit(const char16_t* text, int32_t from, int32_t to, char16_t unit);

// Searches only the first `bound` characters of the text.
const char16_t* wstr_find_bounded(const char16_t* text, const char16_t* needle, int32_t bound);

// Formats a new text, which the caller frees with freemem.
char* pfa_str_printf(const char* format, ...);
