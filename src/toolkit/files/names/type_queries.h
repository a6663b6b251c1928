// Properties of object types: extension, icon, name rules, file patterns, and the program that
// writes such files.
//
// Each function reads the row that search_by_type returns.
#pragma once

#include "toolkit/files/object_type.h"

bool obj_type_exists(int32_t type);
const char* obj_type_ext(int32_t type);
const char* obj_type_desc(int32_t type);
int32_t obj_type_class_code(int32_t type);
int32_t obj_type_namelist_id(int32_t type);
int32_t obj_type_alt_code(int32_t type);
// Null when the type has no icon; with `isGeneral`, the general icon instead.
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

bool obj_type_get_ext(int32_t type, char16_t* buffer);  // false for an unknown type
const char16_t* obj_type_wext(int32_t type);            // valid until the thread's next call

// ---- Rules for names. Names of less than 32 characters are always short enough; longer ones must
// be shorter than the type's limit

int32_t obj_type_name_len_limit(int32_t type);
// True for the host's models while they may have long names (names/rules.h)
bool obj_type_long_name_mode(int32_t type);
bool obj_type_free_names(int32_t type);  // whether names may contain any character
bool obj_type_keeps_case(int32_t type);
bool obj_type_allows_instance_names(int32_t type);

bool obj_type_takes_length(int32_t type, int32_t length);

// ---- Patterns such as "*.prt*". Return 0 and an empty text for a type without extension

// With `isShared`, leaves out the last letter of an extension that another type owns.
int32_t obj_type_pattern(int32_t type, char* buffer, bool isShared);
// Same as obj_type_pattern, but for manufacturing models the pattern includes assemblies:
// "*.asm*,*.mfg*".
int32_t obj_type_filter_pattern(int32_t type, char* buffer, bool isShared);
// `size` is that of the buffer, 1 to 260; returns 0 for others. For a type without extension the
// pattern is "/|/", which matches no name.
int32_t obj_type_wpattern(int32_t type, char16_t* buffer, int32_t size);
int32_t obj_type_filter_wpattern(int32_t type, char16_t* buffer, int32_t size);
// Returns a pattern for several types, such as "*{.PRT,.ASM}*", which is valid until the thread's
// next call. Empty if it would have more than 259 characters.
const char* obj_types_glob(const int32_t* types, int32_t count);

// ---- Models of other programs. The lists belong to the library; the functions return their
// lengths, or -1 for null

int32_t foreign_model_types(const int32_t** types);
int32_t foreign_part_types(const int32_t** types);
int32_t foreign_assembly_types(const int32_t** types);
bool is_foreign_model_type(int32_t type);
bool obj_type_is_foreign_model(int32_t type);  // same as is_foreign_model_type
bool is_foreign_part_type(int32_t type);
bool is_foreign_assembly_type(int32_t type);
// Returns OBJ_TYPE_ASSEMBLY or OBJ_TYPE_PART, or -10 if the type is no model or may be either.
int32_t foreign_model_host_type(int32_t type);

bool is_author5_model_type(int32_t type);
bool is_author6_model_type(int32_t type);
bool is_author7_model_type(int32_t type);
bool is_author8_model_type(int32_t type);
bool is_author11_model_type(int32_t type);

// ---- Authors: the programs that write files, numbered 0 to 15

int32_t obj_type_author(int32_t type);
bool obj_type_has_author3(int32_t type);
// Returns the author. `stamp` gets "900000001" or an empty text, depending on the author, and may
// be null.
int32_t obj_type_author_stamp(int32_t type, char* stamp);

int32_t string_to_author(const char* word);  // 0 for an unknown word
const char* author_to_string(int32_t author);

// Finds the type of a file, since several programs use the same extensions. `typeWord` (such as
// "prt", "drw", "Assembly") and `subtype` describe the file further and may be null.
// OBJ_TYPE_NO_SUCH_EXT for an unknown extension.
int32_t author_and_ext_to_type(const char* author, const char* ext, const char* typeWord,
                               const char* subtype);
