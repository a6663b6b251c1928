// The table of all object types: searching it, registering new types, changing types.
//
// Register and change types only while the program starts, because look-ups take no lock. Texts of
// a type remain valid after a change.
#pragma once

#include "toolkit/files/object_type.h"

// ---- Searching. The functions return OBJ_TYPE_ALL when nothing is found

bool obj_type_ext_known(const char16_t* ext);
int32_t obj_type_from_class_code(int32_t code);
int32_t obj_type_from_desc(const char* desc);  // ignores case
bool obj_type_is_registered(int32_t type);     // whether add_obj_type has registered the type
int32_t obj_type_primary(int32_t type);        // the type that owns this type's extension

// Lists all types that have an extension, and OBJ_TYPE_ALL. Returns their number. `types` may be
// null; the caller frees it with freemem.
int32_t list_obj_types(int32_t** types);
// Lists the types of other programs in an array for xar_free. The first element stands for any of
// them.
int32_t obj_type_foreign_list(int32_t** types);

// ---- Changing

// Registers a type and returns its number. Returns -1 after reporting an error when a text is
// missing or the extension is in use.
int32_t add_obj_type(const char16_t* ext, const char16_t* desc, bool isForeign);
// Changes extension and description of a type; `desc` may be null. A type that had no extension
// before can't be found by its new one. Always returns 0.
int32_t set_obj_type_ext(int32_t type, const char* ext, const char* desc, bool keepsFlag);
bool obj_type_set_foreign(int32_t type, bool isForeign);  // returns whether that was a change

// After this call, files of all types that aren't the host's may have names of up to 260 characters
// in any case.
void obj_types_relax_names();
bool non_tarn_names_relaxed();

// ---- Checks. They report each difference and return 1

using obj_type_expected = int32_t(int32_t type);
int32_t obj_type_verify_namelist_ids(obj_type_expected* expected);
int32_t obj_type_verify_alt_types(obj_type_expected* expected);

using obj_type_icon_visitor = int32_t(int32_t type, const char* icon, const char* desc,
                                      void* argument);
// Calls `visitor` for each type with an icon. Returns how often it returned a value other than 0.
int32_t obj_types_for_each_icon(obj_type_icon_visitor* visitor, void* argument);
