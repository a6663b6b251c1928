// Names of model files in buffers, with families: M8<BOLT>.prt is the instance M8 of the generic model BOLT.
//
// A name without special characters (versioned_name.h) is a name alone. Status numbers and buffers are those of
// versioned_name.h; parts that aren't wanted are null. Versions are texts, "" for none.
#pragma once

#include "toolkit/files/names/versioned_name.h"

// ---- Taking apart. The first one takes names below 81 characters, those with an x below 180

int32_t parse_filename_buffer(const char16_t* name, char16_t* folder, char16_t* file, char16_t* ext,
                              char16_t* version);
int32_t parse_filename_xbuffer(const char16_t* name, char16_t* folder, char16_t* file,
                               char16_t* ext, char16_t* version);
bool parse_filename_buffer_ok(const char16_t* name, char16_t* folder, char16_t* file, char16_t* ext,
                              char16_t* version);  // always true

// Instance and generic name have to be shorter than their limits; the others are for 260 characters.
int32_t generic_parse_filename_buffer(const char16_t* name, char16_t* folder, int32_t folderLimit,
                                      char16_t* instance, int32_t instanceLimit, char16_t* generic,
                                      int32_t genericLimit, char16_t* ext, int32_t extLimit,
                                      char16_t* version);
int32_t parse_family_filename_buffer(const char16_t* name, char16_t* folder, char16_t* instance,
                                     char16_t* generic, char16_t* ext, char16_t* version);
int32_t parse_family_filename_xbuffer(const char16_t* name, char16_t* folder, char16_t* instance,
                                      char16_t* generic, char16_t* ext, char16_t* version);

// Names of models are below 32 characters, extensions below 4, and only some types have families.
int32_t parse_model_name(const char16_t* name, char16_t* folder, char16_t* instance,
                         char16_t* generic, char16_t* ext, int32_t* version);
// The instance, or the model without one.
int32_t model_name_from_file_name(const char16_t* name, char16_t* model);

// The texts are good until the thread's next call; null where there is nothing.
int32_t parse_filename(const char16_t* name, const char16_t** folder, const char16_t** file,
                       const char16_t** ext, const char16_t** version);
// Here the brackets may stand anywhere in the last name. The second wants them to be the first ones of the path.
int32_t parse_family_name(const char16_t* name, const char16_t** folder, const char16_t** instance,
                          const char16_t** generic, const char16_t** ext, const char16_t** version);
int32_t parse_family_name_first(const char16_t* name, const char16_t** folder,
                                const char16_t** instance, const char16_t** generic,
                                const char16_t** ext, const char16_t** version);

// ---- Names without a folder

int32_t split_family_name(const char16_t* name, char16_t* generic, char16_t* instance);
int32_t split_family_name_a(const char* name, char* generic, char* instance);
bool name_has_family(const char16_t* name);

// ---- Putting together

// An instance that is called like its generic model is that model.
int32_t build_family_name(const char16_t* folder, const char16_t* instance, const char16_t* generic,
                          const char16_t* ext, const char16_t* version, char16_t* name);
int32_t build_family_model_name(const char16_t* instance, const char16_t* generic, char16_t* name);
int32_t build_family_name_for_type(const char16_t* instance, const char16_t* generic, int32_t type,
                                   char16_t* name);

// The file that has the generic model of an instance.
int32_t generic_model_file_name(const char16_t* name, char16_t* file);
int32_t generic_model_file_xname(const char16_t* name, char16_t* file);
