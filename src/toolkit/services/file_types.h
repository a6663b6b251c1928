// File types for the user's desktop, which are stored in the registry, and reading and writing
// single values there.
//
// Model files end with their version: bolt.prt.1, bolt.prt.2. To let a double click open them, each
// version number is registered as an extension of the same file class. Registered types are never
// removed.
#pragma once

#include <cstdint>

#include "platform/win/registry.h"

// Registers all extensions up to this version that don't exist yet. Returns the last one
// registered, or 0 when nothing was done. Does nothing until the host has stored the command and
// the icon for the file class. A version that is registered already returns at once, so this can be
// called for every file.
int32_t register_versioned_file_types(int32_t version);

// Keep at most 259 bytes of the text. Always return 259.
int32_t set_open_verb_text(const char* text);
int32_t set_app_user_model_id(const char* id);

enum btkContentTypeStatus : int32_t {
  BTK_CONTENT_TYPE_DONE = 0,
  BTK_CONTENT_TYPE_BAD_ARGUMENT = 100,  // or a text is too long; nothing was written
  BTK_CONTENT_TYPE_NOT_WRITTEN = 355,   // what was written before the failure remains
};

// Registers a content type such as "model/step", and the program that opens its files. `extensions`
// are zero-terminated and have no dot. Existing entries aren't changed. `icon` may be null.
btkContentTypeStatus register_content_type(const char* contentType, const char* program,
                                           const char* description, const char* fileClass,
                                           const char* icon, const char (*extensions)[4],
                                           int32_t count);

// ---- Registry values. The functions return 1 on success, else 0

int32_t reg_read_dword(win::RegistryKey root, const char* key, const char* name, uint32_t* value);
int32_t reg_write_dword(win::RegistryKey root, const char* key, const char* name, uint32_t value);
// Reads a text that isn't empty. On failure `text` is empty.
int32_t reg_read_string(win::RegistryKey root, const char* key, const char* name, uint32_t room,
                        char* text);
int32_t reg_write_string(win::RegistryKey root, const char* key, const char* name, uint32_t length,
                         const char* text);
