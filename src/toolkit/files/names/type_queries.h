// Properties of object types: extension, icon, name rules, file patterns, and the program that
// writes such files.
//
// Each function looks the type up in the table of all types (search_by_type).
#pragma once

#include "toolkit/files/object_type.h"

bool obj_type_exists(int32_t type);
const char* obj_type_ext(int32_t type);
const char* obj_type_desc(int32_t type);
int32_t obj_type_class_code(int32_t type);
int32_t obj_type_namelist_id(int32_t type);
int32_t obj_type_alt_code(int32_t type);
// Returns the name of the type's icon. If the type has none, returns the general icon with
// `isGeneral`, else null.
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

// ---- Rules for names

// Returns a limit for the length of names of files of this type. A name with more than 31
// characters must be shorter than this limit; shorter names are always allowed.
int32_t obj_type_name_len_limit(int32_t type);
// Returns true if `type` is a type of model files of the host program, and long names are switched
// on for these (names/rules.h).
bool obj_type_long_name_mode(int32_t type);
bool obj_type_free_names(int32_t type);  // whether names may contain any character
bool obj_type_keeps_case(int32_t type);
bool obj_type_allows_instance_names(int32_t type);

bool obj_type_takes_length(int32_t type, int32_t length);

// ---- Patterns such as "*.prt*". Return 0 and an empty text for a type without extension

// Writes a pattern that matches the names of all files of a type, such as "*.prt*". Some types have
// the same extension as another type, which owns it. With `isShared`, the pattern for such a type
// lacks the last letter of the extension, as in "*.pr*". Returns 1, or 0 if the type has no
// pattern.
int32_t obj_type_pattern(int32_t type, char* buffer, bool isShared);
// Writes a pattern that matches the names of all files of a type, such as "*.prt*". For
// manufacturing models the pattern includes assemblies: "*.asm*,*.mfg*". Some types have the same
// extension as another type, which owns it. With `isShared`, the pattern for such a type lacks the
// last letter of the extension, as in "*.pr*". Returns 1, or 0 if the type has no pattern.
int32_t obj_type_filter_pattern(int32_t type, char* buffer, bool isShared);
// Writes a pattern that matches the names of all files of a type, and returns 1. `size` is the size
// of the buffer, from 1 to 260; for any other size returns 0. For a type without extension the
// pattern is "/|/", which matches no name.
int32_t obj_type_wpattern(int32_t type, char16_t* buffer, int32_t size);
int32_t obj_type_filter_wpattern(int32_t type, char16_t* buffer, int32_t size);
// Returns a pattern for several types, such as "*{.PRT,.ASM}*", which is valid until the thread's
// next call. Empty if it would have more than 259 characters.
const char* obj_types_glob(const int32_t* types, int32_t count);

// ---- Models of other programs

// The three functions below list the object types of models, parts and assemblies that other
// programs write. `types` becomes the list, which belongs to the toolkit. They return its length,
// or -1 if `types` is null.
int32_t foreign_model_types(const int32_t** types);
int32_t foreign_part_types(const int32_t** types);
int32_t foreign_assembly_types(const int32_t** types);
bool is_foreign_model_type(int32_t type);
bool obj_type_is_foreign_model(int32_t type);  // same as is_foreign_model_type
bool is_foreign_part_type(int32_t type);
bool is_foreign_assembly_type(int32_t type);
// Returns which type of the host program's models a model of another program corresponds to:
// OBJ_TYPE_ASSEMBLY or OBJ_TYPE_PART. Returns -10 if the type is no model or may be either.
int32_t foreign_model_host_type(int32_t type);

bool is_author5_model_type(int32_t type);
bool is_author6_model_type(int32_t type);
bool is_author7_model_type(int32_t type);
bool is_author8_model_type(int32_t type);
bool is_author11_model_type(int32_t type);

// ---- Authors: the programs that write files, numbered 0 to 15

int32_t obj_type_author(int32_t type);
bool obj_type_has_author3(int32_t type);
// Returns the number of the program that writes files of this type. `stamp` may be null; it gets
// the text "900000001" for some of these programs and an empty text for the others, and needs room
// for 10 bytes.
int32_t obj_type_author_stamp(int32_t type, char* stamp);

int32_t string_to_author(const char* word);  // 0 for an unknown word
const char* author_to_string(int32_t author);

// Finds the object type of a file by the program that wrote it and its extension, since several
// programs use the same extensions. `typeWord` (such as "prt", "drw", "Assembly") and `subtype`
// describe the file further and may be null. Returns OBJ_TYPE_NO_SUCH_EXT for an unknown extension.
int32_t author_and_ext_to_type(const char* author, const char* ext, const char* typeWord,
                               const char* subtype);
