// File types for the user's desktop, which are stored in the registry, and reading and writing
// single values there.
//
// Model files end with their version: bolt.prt.1, bolt.prt.2. To let a double click open them, each
// version number is registered as an extension of the same file class. Registered types are never
// removed.
#pragma once

#include <cstdint>

#include "platform/win/registry.h"

// Model files end with a version number, as in "bolt.prt.3". Registers the numbers up to `version`
// as file extensions, except those that exist already, so that a double click opens such files.
// Returns the last one registered, or 0 when nothing was done. This function can be called for
// every file, since it returns at once if the version is registered already.
//
// Nothing is registered until the host application has stored the command that opens model files,
// and their icon.
int32_t register_versioned_file_types(int32_t version);

// Sets the text that the desktop's menu shows for opening a model file. set_app_user_model_id sets
// the name by which the desktop groups the program's windows. At most 259 bytes of a text are
// stored, and the result is always 259.
int32_t set_open_verb_text(const char* text);
int32_t set_app_user_model_id(const char* id);

enum btkContentTypeStatus : int32_t {
  BTK_CONTENT_TYPE_DONE = 0,
  BTK_CONTENT_TYPE_BAD_ARGUMENT = 100,  // or a text is too long; nothing was written
  BTK_CONTENT_TYPE_NOT_WRITTEN = 355,   // what was written before the failure remains
};

// Registers a content type such as "model/step", and the program that opens its files. `program` is
// the path of that program. `fileClass` is the registry's name for this type of file, and
// `description` the text that users see for it. `extensions` are `count` file extensions without a
// dot, each with a terminating zero. Existing entries aren't changed. `icon` may be null.
btkContentTypeStatus register_content_type(const char* contentType, const char* program,
                                           const char* description, const char* fileClass,
                                           const char* icon, const char (*extensions)[4],
                                           int32_t count);

// ---- Registry values. The functions return 1 on success, else 0

int32_t reg_read_dword(win::RegistryKey root, const char* key, const char* name, uint32_t* value);
int32_t reg_write_dword(win::RegistryKey root, const char* key, const char* name, uint32_t value);
// Reads a text from the registry into the buffer `text`, which has `room` bytes, and returns 1. On
// failure, or if the text is empty, returns 0 and `text` is empty.
int32_t reg_read_string(win::RegistryKey root, const char* key, const char* name, uint32_t room,
                        char* text);
int32_t reg_write_string(win::RegistryKey root, const char* key, const char* name, uint32_t length,
                         const char* text);
