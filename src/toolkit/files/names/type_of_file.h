// The object type of a record, which has to agree with its name. Changing the name to fit a type: pfa_put_obj_type in
// files/names.h.
#pragma once

#include "toolkit/files/names.h"

int32_t pfa_get_obj_type(const pfa* file);  // OBJ_TYPE_ALL without a valid record

// PFA_E_ERROR, and nothing changed, when the types have different extensions.
int32_t pfa_put_obj_type_keep_ext(pfa* file, int32_t type);

int32_t pfa_put_name_a(pfa* file, const char* name);
int32_t pfa_put_ext_a(pfa* file, const char* ext);
inline bool pfa_has_name(const pfa* file) { return pfa_has_part(file, PFA_PART_NAME); }
inline bool pfa_has_ext(const pfa* file) { return pfa_has_part(file, PFA_PART_EXT); }
inline int32_t pfa_name_len(const pfa* file) { return pfa_part_len(file, PFA_PART_NAME); }

// ---- New records, or null

// The name gets the type's extension, unless it has it or that of another type. OBJ_TYPE_ALL and OBJ_TYPE_PLAIN stand
// for what its own extension says.
pfa* pfa_alloc_wfile_of_type(const char16_t* name, int32_t type);
pfa* pfa_alloc_parsed_via_narrow(const char16_t* name);  // also null for an empty one

// ---- What kind of its type it is, as locations tell it without a look into the file

int32_t pfa_put_subclass(pfa* file, int32_t subclass);  // also of the instance that goes with it
bool pfa_has_subclass(pfa* file);
int32_t pfa_get_file_subclass_quickly(pfa* file, int32_t* subclass);

// ---- Flags that are kept for callers. The setters answer what was before, the last one all flags

inline bool pfa_flag_1000(const pfa* file) { return pfa_has_flag(file, PFA_FLAG_1000); }
inline bool pfa_flag_80000(const pfa* file) { return pfa_has_flag(file, PFA_FLAG_80000); }
inline bool pfa_flag_100000(const pfa* file) { return pfa_has_flag(file, PFA_FLAG_100000); }
bool pfa_set_flag_1000(pfa* file, bool on);
bool pfa_set_flag_20000(pfa* file, bool on);
bool pfa_set_flag_80000(pfa* file, bool on);
uint32_t pfa_set_flag_100000(pfa* file, bool on);

// ---- Whether files of 2 GB are too large, for all locations or for those that control tags

bool get_limit_filesize_to_2GB_in_PFA();
bool get_limit_filesize_to_2GB_in_QTV();
