// Splitting and joining the names of model files with families: M8<BOLT>.prt is the instance M8 of
// the generic model BOLT.
//
// A name without special characters (versioned_name.h) is never split. Statuses and buffers are
// those of versioned_name.h; pass null for parts that aren't needed. Versions are texts, "" for
// none.
#pragma once

#include "toolkit/files/names/versioned_name.h"

// ---- Splitting names

// The functions below split the name of a model's file into its parts. parse_filename_buffer
// accepts names of up to 80 characters, functions with "xbuffer" up to 179. They return a
// btkNameStatus.
int32_t parse_filename_buffer(const char16_t* name, char16_t* folder, char16_t* file, char16_t* ext,
                              char16_t* version);
int32_t parse_filename_xbuffer(const char16_t* name, char16_t* folder, char16_t* file,
                               char16_t* ext, char16_t* version);
bool parse_filename_buffer_ok(const char16_t* name, char16_t* folder, char16_t* file, char16_t* ext,
                              char16_t* version);  // always returns true

// Splits the name of a model's file, such as M8<BOLT>.prt, where M8 is the instance and BOLT the
// generic model. These two names have to be shorter than the limits passed with them. The buffers
// for the other parts need room for 260 characters. Returns a btkNameStatus.
int32_t generic_parse_filename_buffer(const char16_t* name, char16_t* folder, int32_t folderLimit,
                                      char16_t* instance, int32_t instanceLimit, char16_t* generic,
                                      int32_t genericLimit, char16_t* ext, int32_t extLimit,
                                      char16_t* version);
int32_t parse_family_filename_buffer(const char16_t* name, char16_t* folder, char16_t* instance,
                                     char16_t* generic, char16_t* ext, char16_t* version);
int32_t parse_family_filename_xbuffer(const char16_t* name, char16_t* folder, char16_t* instance,
                                      char16_t* generic, char16_t* ext, char16_t* version);

// Splits the name of a model's file, such as M8<BOLT>.prt, where M8 is the instance (a variant) of
// the generic model BOLT. Fails for names of more than 31 characters and extensions of more than 3.
// Only some types of models can have such variants. Returns a btkNameStatus.
int32_t parse_model_name(const char16_t* name, char16_t* folder, char16_t* instance,
                         char16_t* generic, char16_t* ext, int32_t* version);
// Gets the name of a model from that of its file. For M8<BOLT>.prt, a variant of the model BOLT,
// this is M8. Returns a btkNameStatus.
int32_t model_name_from_file_name(const char16_t* name, char16_t* model);

// Splits a file name into its folder, name, extension and version. The returned texts are valid
// until the thread's next call, and null for parts that are missing. Returns a btkNameStatus.
int32_t parse_filename(const char16_t* name, const char16_t** folder, const char16_t** file,
                       const char16_t** ext, const char16_t** version);
// The two functions below split a name such as M8<BOLT>.prt, where M8 is the instance, a variant of
// the generic model BOLT. For parse_family_name, the brackets may be anywhere in the last name.
// parse_family_name_first uses the first brackets in the whole path, even if they belong to a
// folder. They return a btkNameStatus.
int32_t parse_family_name(const char16_t* name, const char16_t** folder, const char16_t** instance,
                          const char16_t** generic, const char16_t** ext, const char16_t** version);
int32_t parse_family_name_first(const char16_t* name, const char16_t** folder,
                                const char16_t** instance, const char16_t** generic,
                                const char16_t** ext, const char16_t** version);

// ---- Names without a folder

int32_t split_family_name(const char16_t* name, char16_t* generic, char16_t* instance);
int32_t split_family_name_a(const char* name, char* generic, char* instance);
bool name_has_family(const char16_t* name);

// ---- Joining names

// The three functions below make a name such as M8<BOLT>. M8 is the instance, a variant of the
// generic model BOLT. If both have the same name, the result is just that name.
int32_t build_family_name(const char16_t* folder, const char16_t* instance, const char16_t* generic,
                          const char16_t* ext, const char16_t* version, char16_t* name);
int32_t build_family_model_name(const char16_t* instance, const char16_t* generic, char16_t* name);
int32_t build_family_name_for_type(const char16_t* instance, const char16_t* generic, int32_t type,
                                   char16_t* name);

// Gets the name of the file that contains a variant of a model: for M8<BOLT>.prt this is BOLT.prt.
// Returns a btkNameStatus.
int32_t generic_model_file_name(const char16_t* name, char16_t* file);
int32_t generic_model_file_xname(const char16_t* name, char16_t* file);
