// Functions that take a file name and do a whole job: reading a file, making temporary files,
// listing names.
//
// The caller owns returned records (pfa_dispose) and arrays (xar_free).
#pragma once

#include "toolkit/files/listing.h"

// ---- Reading a whole file

// Reads a file into a growing array of bytes, which is created when `bytes` points to null. Text
// gets a terminating zero, which counts in the length. PFA_E_NO_SPACE: the file is too large for an
// array. `length` and `encoding` may be null.
int32_t pfa_read_whole_xar(pfa* file, const char* mode, int32_t choice, char** bytes,
                           int32_t* length, int32_t* encoding);
int32_t pfa_read_whole_name(const char* name, const char* mode, int32_t choice, char** bytes,
                            int32_t* length, int32_t* encoding);
int32_t pfa_read_whole_wname(const char16_t* name, const char* mode, int32_t choice, char** bytes,
                             int32_t* length, int32_t* encoding);

// Reads a file into a block that the caller frees with freemem; see pfa_read_whole_block in
// stream_tools.h.
int32_t pfa_read_whole_block_name(const char* name, const char* mode, int32_t choice, char** block,
                                  int32_t* length, int32_t* encoding);
int32_t pfa_read_whole_block_wname(const char16_t* name, const char* mode, int32_t choice,
                                   char** block, int32_t* length, int32_t* encoding);

// ---- Lists of names

// pfa_scandir with the patterns of pfa_make_dir_filter.
int32_t pfa_scandir_filtered(pfa* dir, int32_t flags, const char16_t* patterns, int32_t* count,
                             pfa*** entries, bool newestOnly);
// Adds the names in a folder to an array, as new texts. `pieces` (pfaPieces) selects the pieces of
// each name. Returns how many were added.
int32_t pfa_list_dir_names_low(const char16_t* dir, const char16_t* patterns, int32_t pieces,
                               int32_t flags, char16_t*** names, bool newestOnly);
// Adds the names of files, only the newest version of each.
int32_t pfa_list_dir_names(const char16_t* dir, const char16_t* patterns, int32_t pieces,
                           char16_t*** names);

// ---- Temporary files. Only the user who creates one can read it

// Gives the record an unused name with the extension of the type. The name lies in the record's
// folder, or beside its file, if that is writable, else in the folder for temporary files. No file
// is created.
int32_t pfa_set_temp_name(pfa* file, int32_t type);

// Creates and opens the file; PFA_E_EXIST when it exists already.
int32_t pfa_create_exclusive(pfa* file, const char* mode);
// Creates and opens a temporary file; null on failure. Its contents are stored unencrypted, unless
// `mayBeEnciphered` is true.
pfa* pfa_create_temp_file(int32_t type, const char* mode, bool mayBeEnciphered);

// Gives a remote file a temporary local name, and copies the file there when `copies` is true.
// Returns false, with a null `copy`, when the file is local already.
bool pfa_local_temp_copy(pfa* file, pfa** copy, int32_t type, bool copies);
bool pfa_local_temp_copy_auto(pfa* file, pfa** copy, int32_t type);
// Copies the temporary file back to its place and deletes it. When copying back fails, the
// temporary file and its record are kept.
bool pfa_local_temp_finish(pfa* file, pfa** copy, bool isDropped);

// ---- Records and names made from others

pfa* pfa_dup_parent(pfa* file);

// Makes a record for a file that lies beside `file` and belongs to it. `type` -1 means the type
// that the extension of `name` tells.
pfa* pfa_make_related(pfa* file, const char* name, int32_t type, uint32_t hintFlags);

int32_t pfa_set_content_hints_name(pfa* file, const char16_t* model, uint32_t kind, uint32_t flags);
int32_t pfa_set_hints_then_delete(const char16_t* name, const char16_t* model, uint32_t kind);
int32_t pfa_name_from_content_hints(pfa* file);

int32_t pfa_full_wname_of(const char16_t* name, pfaText& full);  // null or "" is the current folder
// `folded` may be the same buffer as `name`
int32_t pfa_fold_wname(const char16_t* name, pfaText& folded);
bool pfa_name_is_relative(const char16_t* name);
