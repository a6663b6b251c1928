// Growing arrays of texts: "str" ones are narrow, "wstr" ones of 16-bit units.
//
//   char** names = nullptr;             // no array yet
//   str_xar_insert(&names, -1, "bolt");  // -1: behind the last
//   str_xar_free(&names);
//
// An array owns its texts. Searches take the array itself, where null is an empty one.
#pragma once

#include <cstdint>

#include "toolkit/files/handle_stream.h"
#include "toolkit/files/pfa.h"

void str_xar_free(char*** texts);  // with the texts
void wstr_xar_free(char16_t*** texts);

char** str_xar_dup(const char* const* texts);
char16_t** wstr_xar_dup(const char16_t* const* texts);
void str_xar_insert(char*** texts, int32_t index, const char* text);
void wstr_xar_insert(char16_t*** texts, int32_t index, const char16_t* text);
int32_t str_xar_find(const char* const* texts, const char* key);  // or -1
int32_t wstr_xar_find(const char16_t* const* texts, const char16_t* key);

// ---- Sorted arrays. `index`, which may be null, gets where the text is or belongs

void str_xar_sort(char** texts);
void wstr_xar_sort(char16_t** texts);
void wstr_xar_sort_nocase(char16_t** texts);
bool str_xar_search(const char* const* texts, const char* key, int32_t* index);
bool wstr_xar_search(const char16_t* const* texts, const char16_t* key, int32_t* index);
bool str_xar_add_unique(char*** texts, const char* text);  // false: it was there
bool wstr_xar_add_unique(char16_t*** texts, const char16_t* text);
bool wstr_xar_add_unique_at(char16_t*** texts, const char16_t* text, int32_t* index);

// ---- From and to other texts

char** str_xar_from_words(const char* text);  // between white space
char16_t** wstr_xar_from_words(const char* text);
// In place of what `wide` holds. The number of texts.
int32_t str_xar_to_wstr_xar(const char* const* texts, char16_t*** wide);
// From text `first` on, as many as fit with a separator behind each. `last` may be null; false: there are more.
bool str_xar_join(const char* const* texts, int32_t first, const char* separator, int32_t room,
                  char* output, int32_t* last);
// "1, 2, 3", cut with ", ..." to fit 177 units. False for no number.
bool int_xar_to_text_w(char16_t* output, const int32_t* numbers);

// ---- "0::bolt", a line for each. Without a stream, for messages

void str_xar_print(const char* const* texts);
void wstr_xar_print(const char16_t* const* texts, pfa* stream);
void wstr_xar_print_msg(const char16_t* const* texts);

// ---- The lines of a file

int32_t str_xar_write_lines(PF_File_Ptr* stream, const char* const* texts);  // a pfuStatus
int32_t wstr_xar_write_lines(PF_File_Ptr* stream, const char16_t* const* texts);
// Null after a failure, and for a line of 9,999 bytes or more.
char** str_xar_read_lines(PF_File_Ptr* stream);
char16_t** wstr_xar_read_lines(PF_File_Ptr* stream);

// ---- Callbacks for arrays (memory/array.h, containers/arrays.h)

void* str_copy_cb(void* text);
void* wstr_copy_cb(void* text);
int32_t wstr_compare_cb(const void* a, const void* b);
int32_t wstr_ptr_casecmp(const void* a, const void* b);  // of the texts that two pointers lead to
