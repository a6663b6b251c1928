// What an object type says of its files: their names, icons and patterns, and the system that they come from.
//
// Each reads the row that search_by_type answers.
#pragma once

#include "toolkit/files/object_type.h"

bool obj_type_exists(int32_t type);
const char* obj_type_ext(int32_t type);
const char* obj_type_desc(int32_t type);
int32_t obj_type_class_code(int32_t type);
int32_t obj_type_namelist_id(int32_t type);
int32_t obj_type_alt_code(int32_t type);
// Null when the row has none, or with `isGeneral` the one for all such files.
const char* obj_type_icon(int32_t type, bool isGeneral);

bool obj_type_has_flag(int32_t type, objTypeFlag flag);
inline bool obj_type_is_foreign(int32_t type) { return obj_type_has_flag(type, OBJ_TYPE_FOREIGN); }
inline bool obj_type_not_by_ext(int32_t type) {
  return obj_type_has_flag(type, OBJ_TYPE_NOT_BY_EXT);
}
inline bool obj_type_flag_08(int32_t type) { return obj_type_has_flag(type, OBJ_TYPE_FLAG_08); }
inline bool obj_type_flag_40(int32_t type) { return obj_type_has_flag(type, OBJ_TYPE_FLAG_40); }
inline bool obj_type_flag_80(int32_t type) { return obj_type_has_flag(type, OBJ_TYPE_FLAG_80); }
inline bool obj_type_flag_100(int32_t type) { return obj_type_has_flag(type, OBJ_TYPE_FLAG_100); }

bool obj_type_get_ext(int32_t type, char16_t* buffer);  // false without a row
const char16_t* obj_type_wext(int32_t type);            // until the thread's next call

// ---- Rules for names. Those of 32 characters or more have to be shorter than the limit

int32_t obj_type_name_len_limit(int32_t type);
bool obj_type_long_name_mode(int32_t type);  // a model while those have long names (names/rules.h)
bool obj_type_free_names(int32_t type);      // any character
bool obj_type_keeps_case(int32_t type);
bool obj_type_allows_instance_names(int32_t type);

bool obj_type_takes_length(int32_t type, int32_t length);

// ---- Patterns: "*.prt*". 0, and an empty text, without an extension

// With `isShared` the last letter is left out where another type owns the extension.
int32_t obj_type_pattern(int32_t type, char* buffer, bool isShared);
// Those of manufacturing models show assemblies, too: "*.asm*,*.mfg*".
int32_t obj_type_filter_pattern(int32_t type, char* buffer, bool isShared);
// At most 260 units; "/|/", which no name matches, without an extension. 0 for another size.
int32_t obj_type_wpattern(int32_t type, char16_t* buffer, int32_t size);
int32_t obj_type_filter_wpattern(int32_t type, char16_t* buffer, int32_t size);
// "*{.PRT,.ASM}*", until the thread's next call. Empty when it has more than 259 characters.
const char* obj_types_glob(const int32_t* types, int32_t count);

// ---- Models of other systems. The lists' lengths, or -1 for null

int32_t foreign_model_types(const int32_t** types);
int32_t foreign_part_types(const int32_t** types);
int32_t foreign_assembly_types(const int32_t** types);
bool is_foreign_model_type(int32_t type);
bool obj_type_is_foreign_model(int32_t type);  // the same
bool is_foreign_part_type(int32_t type);
bool is_foreign_assembly_type(int32_t type);
// OBJ_TYPE_ASSEMBLY or OBJ_TYPE_PART; -10 when it may be either, or is no model.
int32_t foreign_model_host_type(int32_t type);

bool is_author5_model_type(int32_t type);
bool is_author6_model_type(int32_t type);
bool is_author7_model_type(int32_t type);
bool is_author8_model_type(int32_t type);
bool is_author11_model_type(int32_t type);

// ---- Authors: the systems that made a file, 0 to 15

int32_t obj_type_author(int32_t type);
bool obj_type_has_author3(int32_t type);
// The author. `stamp`, which may be null, gets "900000001" or an empty text.
int32_t obj_type_author_stamp(int32_t type, char* stamp);

int32_t string_to_author(const char* word);  // 0 for an unknown one
const char* author_to_string(int32_t author);

// Several systems use the same extensions. `typeWord` ("prt", "drw", "Assembly" ...) and `subtype` say more, or are
// null. OBJ_TYPE_NO_SUCH_EXT for an unknown extension.
int32_t author_and_ext_to_type(const char* author, const char* ext, const char* typeWord,
                               const char* subtype);
