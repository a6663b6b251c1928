// The table of object types as a whole: searching it, registering types, changing them.
//
// Registration and changes are for start-up: look-ups take no lock. What a type's texts pointed to before a change
// stays good.
#pragma once

#include "toolkit/files/object_type.h"

// ---- Searching. OBJ_TYPE_ALL when there is none

bool obj_type_ext_known(const char16_t* ext);
int32_t obj_type_from_class_code(int32_t code);
int32_t obj_type_from_desc(const char* desc);  // in any case
bool obj_type_is_registered(int32_t type);     // by add_obj_type
int32_t obj_type_primary(int32_t type);        // who owns its extension

// Their number. Each type with an extension, and OBJ_TYPE_ALL; the list, which may be null, is for freemem.
int32_t list_obj_types(int32_t** types);
// An array for xar_free of the types of other systems. The first one stands for any of them.
int32_t obj_type_foreign_list(int32_t** types);

// ---- Changing

// The new type's number, or -1 (reported): a text is missing, or the extension is in use.
int32_t add_obj_type(const char16_t* ext, const char16_t* desc, bool isForeign);
// `desc` may be null. A type that never had an extension isn't found by its new one. Always 0.
int32_t set_obj_type_ext(int32_t type, const char* ext, const char* desc, bool keepsFlag);
bool obj_type_set_foreign(int32_t type, bool isForeign);  // whether that was a change

// From now on the types that the host doesn't list take any name of up to 260 characters in its own case.
void obj_types_relax_names();
bool non_tarn_names_relaxed();

// ---- Checks, which report each difference and answer 1

using obj_type_expected = int32_t(int32_t type);
int32_t obj_type_verify_namelist_ids(obj_type_expected* expected);
int32_t obj_type_verify_alt_types(obj_type_expected* expected);

// Answers how often the visitor didn't answer 0.
using obj_type_icon_visitor = int32_t(int32_t type, const char* icon, const char* desc,
                                      void* argument);
int32_t obj_types_for_each_icon(obj_type_icon_visitor* visitor, void* argument);
