// What takes one call with a name: reading a whole file, temporary files, lists of names.
//
// Records and arrays that are answered are the caller's: pfa_dispose, xar_free.
#pragma once

#include "toolkit/files/listing.h"

// ---- Reading a whole file

// Into a growing array of bytes, made when there is none. Text has a 0 behind it, which counts. PFA_E_NO_SPACE: there is
// more than an array holds. `length` and `encoding` may be null.
int32_t pfa_read_whole_xar(pfa* file, const char* mode, int32_t choice, char** bytes,
                           int32_t* length, int32_t* encoding);
int32_t pfa_read_whole_name(const char* name, const char* mode, int32_t choice, char** bytes,
                            int32_t* length, int32_t* encoding);
int32_t pfa_read_whole_wname(const char16_t* name, const char* mode, int32_t choice, char** bytes,
                             int32_t* length, int32_t* encoding);

// Into a block, for freemem: stream_tools.h.
int32_t pfa_read_whole_block_name(const char* name, const char* mode, int32_t choice, char** block,
                                  int32_t* length, int32_t* encoding);
int32_t pfa_read_whole_block_wname(const char16_t* name, const char* mode, int32_t choice,
                                   char** block, int32_t* length, int32_t* encoding);

// ---- Lists of names

// Filters are those of pfa_make_dir_filter, with the flags of pfa_scandir.
int32_t pfa_scandir_filtered(pfa* dir, int32_t flags, const char16_t* patterns, int32_t* count,
                             pfa*** entries, bool newestOnly);
// Adds those pieces of each name, as new texts. How many there were.
int32_t pfa_list_dir_names_low(const char16_t* dir, const char16_t* patterns, int32_t pieces,
                               int32_t flags, char16_t*** names, bool newestOnly);
int32_t pfa_list_dir_names(const char16_t* dir, const char16_t* patterns, int32_t pieces,
                           char16_t*** names);  // files, the newest version of each

// ---- Temporary files, which only their user can read

// A name that nothing has, with the extension of the type: in the record's folder or beside its file if that can be,
// else where temporary files are. The file isn't made.
int32_t pfa_set_temp_name(pfa* file, int32_t type);

int32_t pfa_create_exclusive(pfa* file, const char* mode);  // open; PFA_E_EXIST when it is there
// Open, or null. Its bytes lie on the disk as they are written, unless it may be enciphered.
pfa* pfa_create_temp_file(int32_t type, const char* mode, bool mayBeEnciphered);

// A local copy of a file that lies elsewhere. False, and null, for a local one.
bool pfa_local_temp_copy(pfa* file, pfa** copy, int32_t type, bool copies);
bool pfa_local_temp_copy_auto(pfa* file, pfa** copy, int32_t type);
// Brings it back and removes it. When it can't be brought back it stays, and so does the record.
bool pfa_local_temp_finish(pfa* file, pfa** copy, bool isDropped);

// ---- Records and names from others

pfa* pfa_dup_parent(pfa* file);

// Another file beside this one that belongs to it. `type` -1: as its extension says.
pfa* pfa_make_related(pfa* file, const char* name, int32_t type, uint32_t hintFlags);

int32_t pfa_set_content_hints_name(pfa* file, const char16_t* model, uint32_t kind, uint32_t flags);
int32_t pfa_set_hints_then_delete(const char16_t* name, const char16_t* model, uint32_t kind);
int32_t pfa_name_from_content_hints(pfa* file);

int32_t pfa_full_wname_of(const char16_t* name, pfaText& full);  // null or "": the current folder
int32_t pfa_fold_wname(const char16_t* name, pfaText& folded);   // `folded` may be `name`
bool pfa_name_is_relative(const char16_t* name);
