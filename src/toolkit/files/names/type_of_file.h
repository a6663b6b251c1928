// The object type of a record, which has to match its name. To change the name so that it fits a
// type, use pfa_put_obj_type in files/names.h.
#pragma once

#include "toolkit/files/names.h"

int32_t pfa_get_obj_type(const pfa* file);  // OBJ_TYPE_ALL for an invalid record

// Changes the object type of a file record, but not its name. Fails with PFA_E_ERROR if files of
// the two types have different extensions.
int32_t pfa_put_obj_type_keep_ext(pfa* file, int32_t type);

int32_t pfa_put_name_a(pfa* file, const char* name);
int32_t pfa_put_ext_a(pfa* file, const char* ext);
inline bool pfa_has_name(const pfa* file) { return pfa_has_part(file, PFA_PART_NAME); }
inline bool pfa_has_ext(const pfa* file) { return pfa_has_part(file, PFA_PART_EXT); }
inline int32_t pfa_name_len(const pfa* file) { return pfa_part_len(file, PFA_PART_NAME); }

// ---- Creating records. Null on failure

// Creates a file record for a file of the given type. The type's extension is added to `name`,
// unless the name ends with it or with the extension of another type. With OBJ_TYPE_ALL or
// OBJ_TYPE_PLAIN, the name's own extension decides the type.
pfa* pfa_alloc_wfile_of_type(const char16_t* name, int32_t type);
pfa* pfa_alloc_parsed_via_narrow(const char16_t* name);  // also null for an empty name

// ---- Subclass: a number that divides files of one type further, known without opening them

// Stores a number in the file record of a file that says more about its type than the object type
// does (the subclass). If the record of a variant of the model is attached to `file`, that record
// gets the number, too. Returns a pfaStatus.
int32_t pfa_put_subclass(pfa* file, int32_t subclass);
bool pfa_has_subclass(pfa* file);
int32_t pfa_get_file_subclass_quickly(pfa* file, int32_t* subclass);

// ---- Flags for callers. The setters return the previous value, pfa_set_flag_100000 all flags

inline bool pfa_flag_1000(const pfa* file) { return pfa_has_flag(file, PFA_FLAG_1000); }
inline bool pfa_flag_80000(const pfa* file) { return pfa_has_flag(file, PFA_FLAG_80000); }
inline bool pfa_flag_100000(const pfa* file) { return pfa_has_flag(file, PFA_FLAG_100000); }
bool pfa_set_flag_1000(pfa* file, bool on);
bool pfa_set_flag_20000(pfa* file, bool on);
bool pfa_set_flag_80000(pfa* file, bool on);
uint32_t pfa_set_flag_100000(pfa* file, bool on);

// ---- Whether files of 2 GB or more are refused: in all locations, or in those that control tags

bool get_limit_filesize_to_2GB_in_PFA();
bool get_limit_filesize_to_2GB_in_QTV();
