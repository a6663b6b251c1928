// Functions that take a file name and do a whole job: reading a file, making temporary files,
// listing names.
//
// The caller owns returned records (pfa_dispose) and arrays (xar_free).
#pragma once

#include "toolkit/files/listing.h"

// ---- Reading a whole file

// Reads a file into a growing array of bytes, which is created when `bytes` points to null. `mode`
// is that of fopen, and `choice` says which version is read (pfaVersionChoice). Text gets a
// terminating zero, which counts in the length. `length` and `encoding` may be null. Returns a
// pfaStatus; PFA_E_NO_SPACE means that the file is too large for an array.
int32_t pfa_read_whole_xar(pfa* file, const char* mode, int32_t choice, char** bytes,
                           int32_t* length, int32_t* encoding);
int32_t pfa_read_whole_name(const char* name, const char* mode, int32_t choice, char** bytes,
                            int32_t* length, int32_t* encoding);
int32_t pfa_read_whole_wname(const char16_t* name, const char* mode, int32_t choice, char** bytes,
                             int32_t* length, int32_t* encoding);

// Reads a file into a block that the caller frees with freemem. `mode` is that of fopen, and
// `choice` says which version is read (pfaVersionChoice). Text gets a terminating zero, which
// counts in the length. `length` and `encoding` may be null. Returns a pfaStatus.
int32_t pfa_read_whole_block_name(const char* name, const char* mode, int32_t choice, char** block,
                                  int32_t* length, int32_t* encoding);
int32_t pfa_read_whole_block_wname(const char16_t* name, const char* mode, int32_t choice,
                                   char** block, int32_t* length, int32_t* encoding);

// ---- Lists of names. Patterns such as "*.prt" don't find all files: see pfa_make_dir_filter

// Lists the files in a folder whose names match `patterns`, such as "*.prt,*.asm". `entries`
// becomes an array of file records, and `count` their number. With `newestOnly`, only the newest
// version of each file is listed. See pfa_scandir for `flags` and for how to free the records.
// Returns a pfaStatus.
int32_t pfa_scandir_filtered(pfa* dir, int32_t flags, const char16_t* patterns, int32_t* count,
                             pfa*** entries, bool newestOnly);
// Adds the names in a folder that match `patterns` to the array `names`, as new texts, and returns
// how many were added. `flags` are those of pfa_scandir. `pieces` (pfaPieces) selects which pieces
// of each name are written, such as name and extension. With `newestOnly`, only the newest version
// of each file is listed.
int32_t pfa_list_dir_names_low(const char16_t* dir, const char16_t* patterns, int32_t pieces,
                               int32_t flags, char16_t*** names, bool newestOnly);
// Adds the names of the files in a folder that match `patterns` to the array `names`, but only the
// newest version of each. `pieces` (pfaPieces) selects which pieces of each name are written, such
// as name and extension. Returns how many were added.
int32_t pfa_list_dir_names(const char16_t* dir, const char16_t* patterns, int32_t pieces,
                           char16_t*** names);

// ---- Temporary files. Only the user who creates one can read it

// Gives the file record an unused name with the extension of `type`, but creates no file. The name
// lies in the folder that the record names, or beside the file that it names. If that folder can't
// be written, the name lies in the folder for temporary files. Returns a pfaStatus.
int32_t pfa_set_temp_name(pfa* file, int32_t type);

// Creates a new file and opens it with `mode`, which is that of fopen. Returns a pfaStatus, which
// is PFA_E_EXIST when the file exists already.
int32_t pfa_create_exclusive(pfa* file, const char* mode);
// Creates a temporary file with the extension of the object type `type`, and opens it with `mode`,
// which is that of fopen. Returns null on failure. The contents are stored unencrypted, unless
// `mayBeEnciphered` is true.
pfa* pfa_create_temp_file(int32_t type, const char* mode, bool mayBeEnciphered);

// For a file on another computer: makes a file record, `copy`, with a temporary name on the local
// disk and the extension of the object type `type`. With `copies`, also copies the file there.
// Returns false, with a null `copy`, when the file is local already or on failure.
bool pfa_local_temp_copy(pfa* file, pfa** copy, int32_t type, bool copies);
bool pfa_local_temp_copy_auto(pfa* file, pfa** copy, int32_t type);
// Ends the use of a copy that pfa_local_temp_copy made: copies it back to the remote file, unless
// `isDropped` is true, and deletes it. Returns true on success. When copying back fails, the copy
// and its file record are kept.
bool pfa_local_temp_finish(pfa* file, pfa** copy, bool isDropped);

// ---- Records and names made from others

pfa* pfa_dup_parent(pfa* file);

// Makes a file record for a file that lies in the same folder as the model file `file` and belongs
// to it. If `type` is -1, the extension of `name` tells the type. `hintFlags` is stored in the
// record (pfaContentHints::flags). Returns null on failure.
pfa* pfa_make_related(pfa* file, const char* name, int32_t type, uint32_t hintFlags);

int32_t pfa_set_content_hints_name(pfa* file, const char16_t* model, uint32_t kind, uint32_t flags);
int32_t pfa_set_hints_then_delete(const char16_t* name, const char16_t* model, uint32_t kind);
int32_t pfa_name_from_content_hints(pfa* file);

int32_t pfa_full_wname_of(const char16_t* name, pfaText& full);  // null or "" is the current folder
// Writes the whole name of a file with its last part in lower case. `folded` may be the same buffer
// as `name`. Returns a pfaStatus.
int32_t pfa_fold_wname(const char16_t* name, pfaText& folded);
bool pfa_name_is_relative(const char16_t* name);
