// Small questions about files that are named by a text or a record. Names: versioned_name.h.
#pragma once

#include <cstdint>
#include <cstdio>

struct pfa;

// Version 1 stands for a file without a version, too: then the record has version 0 afterwards.
bool pfa_exists_or_unversioned(pfa* file);
// Also with any extension, when the name has none.
bool file_exists_not_dir(const char* name);
// `found` gets the name of an open file, which has less than 260 characters.
FILE* try_open_for_read(const char16_t* name, char16_t* found);

// Whether there is room for it where it is. If not, `size` tells how much it takes; 0 when nobody knows.
bool file_fits_in_dir(pfa* file, int64_t* size);

// The file that is spelt so, else one in another case. A name without a version means the newest one, unless it
// `isExact`. 0, or the status of the deletion.
int32_t delete_file_w(const char16_t* name, bool toLowerCase, bool isExact);
int32_t delete_file_exact_quiet(const char16_t* name);  // 0
int32_t delete_file_exact(const char16_t* name);
int32_t delete_file_latest(const char16_t* name);

void size_text(uint64_t size, char* text);  // "12 Kbytes"
// What the system is, in at most 64 units with the 0; answers their number.
int32_t system_signature_w(char16_t* text);

// ---- A variable that owns a block of malloc, or null

void** heap_ptr_init(void** variable);
void** heap_ptr_init_with(void** variable, void* block);
void heap_ptr_release(void** variable);
void heap_ptr_release2(void** variable);
void* heap_ptr_get(void* const* variable);
bool heap_ptr_equals(void* const* variable, const void* block);
