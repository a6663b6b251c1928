// Helpers for files that are given by name or record: checks, deleting, sizes as text. For names
// alone see versioned_name.h.
#pragma once

#include <cstdint>
#include <cstdio>

struct pfa;

// Returns whether the file exists. If the file record has version 1, a file without a version
// number is accepted instead; the record then gets version 0.
bool pfa_exists_or_unversioned(pfa* file);
// Returns whether there is a file of this name that isn't a folder. If the name has no extension,
// files with any extension match.
bool file_exists_not_dir(const char* name);
// Opens the file `name` for reading, and copies the name to `found`. Returns null if the file can't
// be opened, or if the name has 260 characters or more.
FILE* try_open_for_read(const char16_t* name, char16_t* found);

// Returns whether another copy of the file would fit on its disk. If not, `size` gets the file's
// size, or 0 if that is unknown.
bool file_fits_in_dir(pfa* file, int64_t* size);

// Deletes the file with exactly this name, or else one whose name differs in case. A name without a
// version means the newest version, unless `isExact`. Returns 0, or the status of the failure.
// `toLowerCase` says that a name which isn't found as it is written is converted to lower case.
int32_t delete_file_w(const char16_t* name, bool toLowerCase, bool isExact);
int32_t delete_file_exact_quiet(const char16_t* name);  // always returns 0
int32_t delete_file_exact(const char16_t* name);
int32_t delete_file_latest(const char16_t* name);

void size_text(uint64_t size, char* text);  // such as "12 Kbytes"
// Writes a description of the operating system into `text`. It has at most 64 characters, with the
// terminating zero. Returns its length with that zero.
int32_t system_signature_w(char16_t* text);

// ---- A pointer variable that owns a block allocated with malloc, or is null

void** heap_ptr_init(void** variable);
void** heap_ptr_init_with(void** variable, void* block);
void heap_ptr_release(void** variable);
void heap_ptr_release2(void** variable);
void* heap_ptr_get(void* const* variable);
bool heap_ptr_equals(void* const* variable, const void* block);
