// Helpers for files that are given by name or record: checks, deleting, sizes as text. For names
// alone see versioned_name.h.
#pragma once

#include <cstdint>
#include <cstdio>

struct pfa;

// Whether the file exists. For version 1, a file without a version number counts, too; the record
// then gets version 0.
bool pfa_exists_or_unversioned(pfa* file);
// Whether a file exists that isn't a folder. A name without extension matches files with any
// extension.
bool file_exists_not_dir(const char* name);
// Opens a file for reading; `found` gets its name. Fails for names of 260 characters or more.
FILE* try_open_for_read(const char16_t* name, char16_t* found);

// Whether the file's folder has room for another copy of the file. If not, `size` gets the file's
// size, or 0 if that is unknown.
bool file_fits_in_dir(pfa* file, int64_t* size);

// Deletes the file with exactly this name, or else one whose name differs in case. A name without a
// version means the newest version, unless `isExact`. Returns 0, or the status of the failure.
int32_t delete_file_w(const char16_t* name, bool toLowerCase, bool isExact);
int32_t delete_file_exact_quiet(const char16_t* name);  // always returns 0
int32_t delete_file_exact(const char16_t* name);
int32_t delete_file_latest(const char16_t* name);

void size_text(uint64_t size, char* text);  // such as "12 Kbytes"
// Writes a description of the operating system, of at most 64 characters with the terminating zero.
// Returns its length with that zero.
int32_t system_signature_w(char16_t* text);

// ---- A pointer variable that owns a block allocated with malloc, or is null

void** heap_ptr_init(void** variable);
void** heap_ptr_init_with(void** variable, void* block);
void heap_ptr_release(void** variable);
void heap_ptr_release2(void** variable);
void* heap_ptr_get(void* const* variable);
bool heap_ptr_equals(void* const* variable, const void* block);
