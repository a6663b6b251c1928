// Inside the library: changing UTF-16 texts in place.
#pragma once

#include <cstdint>

// Replaces a piece of the text `target` by a piece of `source`. In the target, that is `deleted`
// characters from position `at` on; in the source, it is the text between the positions `from` and
// `to`. A `sourceLength` of -1 means that the source is zero-terminated, a `to` of -1 means its
// end. `targetLength` is the length of the target, and is updated.
//
// Returns false and changes nothing if the result with its terminating zero needs more than `room`
// characters, or if a position lies outside of its text. The source may be a part of the target.
bool wstr_splice(const char16_t* source, int32_t from, int32_t to, int32_t sourceLength,
                 char16_t* target, int32_t at, int32_t deleted, int32_t* targetLength,
                 int32_t room);

// Appends `source` to `target`, a buffer for 260 characters with a text of length `fill`. Returns
// false if it doesn't fit.
bool wstr_append_counted(const char16_t* source, char16_t* target, int32_t* fill);

void wstr_lower_range(char16_t* text, int32_t from, int32_t to);

// Returns the last position of the character `unit` between `from` and `to`, or -1 if it isn't
// there.
int32_t wstr_rfind_unit(const char16_t* text, int32_t from, int32_t to, char16_t unit);

// Finds `needle` in the first `bound` characters of a text. Returns null if it isn't there.
const char16_t* wstr_find_bounded(const char16_t* text, const char16_t* needle, int32_t bound);

// Formats a text like printf, into new memory that the caller frees with freemem.
char* pfa_str_printf(const char* format, ...);
