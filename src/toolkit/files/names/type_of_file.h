// The object type of a record, which has to match its name. To change the name so that it fits a
// type, use pfa_put_obj_type in files/names.h.
#pragma once

#include "toolkit/files/names.h"

int32_t pfa_get_obj_type(const pfa* file);  // OBJ_TYPE_ALL for an invalid record

// Changes the type, but not the name. Fails with PFA_E_ERROR if the two types have different
// extensions.
int32_t pfa_put_obj_type_keep_ext(pfa* file, int32_t type);

int32_t pfa_put_name_a(pfa* file, const char* name);
int32_t pfa_put_ext_a(pfa* file, const char* ext);
inline bool pfa_has_name(const pfa* file) { return pfa_has_part(file, PFA_PART_NAME); }
inline bool pfa_has_ext(const pfa* file) { return pfa_has_part(file, PFA_PART_EXT); }
inline int32_t pfa_name_len(const pfa* file) { return pfa_part_len(file, PFA_PART_NAME); }

// ---- Creating records. Null on failure

// Adds the type's extension to the name, unless the name has it or the extension of another type.
// With OBJ_TYPE_ALL or OBJ_TYPE_PLAIN, the name's own extension decides the type.
pfa* pfa_alloc_wfile_of_type(const char16_t* name, int32_t type);
pfa* pfa_alloc_parsed_via_narrow(const char16_t* name);  // also null for an empty name

// ---- Subclass: a number that divides files of one type further. Locations find it without opening
// the file

// Also sets the number for the attached record of an instance.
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
