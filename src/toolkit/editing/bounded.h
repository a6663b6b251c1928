// Copies texts without ever writing beyond their destination. `room` is the size of the destination
// in characters (bytes or 16-bit units), including the terminating zero.
#pragma once

#include <cstddef>
#include <cstdint>

// ---- Copy as much as fits, and return the destination. If `room` is 0, nothing is written

char* safe_strncpy(char* destination, const char* source, size_t room);
char16_t* safe_wcsncpy(char16_t* destination, const char16_t* source, size_t room);
char16_t* safe_wcsncat(char16_t* destination, const char16_t* source, size_t room);
// Appends as much of a text as fits. `room` is the size of the destination in characters, with the
// terminating zero. Returns true if the text was cut.
bool wstr_cat_bounded(char16_t* destination, const char16_t* source, size_t room);

// ---- Copy the whole text. If it doesn't fit, these return true and the destination is empty

bool wstr_copy_bounded(const char16_t* source, size_t room, char16_t* destination);
bool wstr_to_str_bounded(const char16_t* source, size_t room, char* destination);
bool str_to_wstr_bounded(const char* source, size_t room, char16_t* destination);

// ---- Copy a text without its terminating zero and move `position` to its end
//
// The functions below copy a text to the address `*position`, which then becomes the end of the
// copy. They return the start of the copy.

char* str_append_at(char** position, const char* source);
char16_t* wstr_append_at(char16_t** position, const char16_t* source);
