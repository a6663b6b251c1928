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

// Lists all types that have an extension, and OBJ_TYPE_ALL. Returns their number. `types` becomes a
// new array, which the caller frees with freemem; it may be null if only the number is needed.
int32_t list_obj_types(int32_t** types);
// Lists the object types of other programs' files in a new array, which the caller frees with
// xar_free, and returns its length. The first element is 826, which means a model of any other
// program.
int32_t obj_type_foreign_list(int32_t** types);

// ---- Changing

// Registers an object type, with its extension and its description, and returns its number.
// `isForeign` says that such files belong to another program than the host program. Returns -1
// after reporting an error when a text is missing or another type uses the extension.
int32_t add_obj_type(const char16_t* ext, const char16_t* desc, bool isForeign);
// Changes the extension and the description of a type. If `desc` is null, the description stays as
// it is. If the type had no extension before, files with the new extension still aren't recognised
// as files of this type.
//
// A new description also sets the type's flag OBJ_TYPE_FLAG_80, or clears it with `clearsFlag`. The
// toolkit doesn't use this flag, but callers can read it with obj_type_flag_80. Always returns 0.
int32_t set_obj_type_ext(int32_t type, const char* ext, const char* desc, bool clearsFlag);
bool obj_type_set_foreign(int32_t type, bool isForeign);  // returns whether that was a change

// Allows long names: after this call, files of other programs than the host program may have names
// of up to 260 characters, in upper and lower case.
void obj_types_relax_names();
bool non_tarn_names_relaxed();

// ---- Checks. They report each difference and return 1

using obj_type_expected = int32_t(int32_t type);
int32_t obj_type_verify_namelist_ids(obj_type_expected* expected);
int32_t obj_type_verify_alt_types(obj_type_expected* expected);

using obj_type_icon_visitor = int32_t(int32_t type, const char* icon, const char* desc,
                                      void* argument);
// Calls `visitor` for each type that has an icon. Returns how many of these calls returned a value
// other than 0.
int32_t obj_types_for_each_icon(obj_type_icon_visitor* visitor, void* argument);
