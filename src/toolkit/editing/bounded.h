// Copies that never write behind their destination. `room` is its size in units, with the 0.
#pragma once

#include <cstddef>
#include <cstdint>

// ---- As much as fits. They answer the destination; without room nothing is written

char* safe_strncpy(char* destination, const char* source, size_t room);
char16_t* safe_wcsncpy(char16_t* destination, const char16_t* source, size_t room);
char16_t* safe_wcsncat(char16_t* destination, const char16_t* source, size_t room);
bool wstr_cat_bounded(char16_t* destination, const char16_t* source,
                      size_t room);  // whether it was cut

// ---- All or nothing: true, and an empty destination, for a text that doesn't fit

bool wstr_copy_bounded(const char16_t* source, size_t room, char16_t* destination);
bool wstr_to_str_bounded(const char16_t* source, size_t room, char* destination);
bool str_to_wstr_bounded(const char* source, size_t room, char16_t* destination);

// ---- One text behind the other, without a 0: the position moves. They answer the one before

char* str_append_at(char** position, const char* source);
char16_t* wstr_append_at(char16_t** position, const char16_t* source);
