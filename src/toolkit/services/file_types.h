// Types of files as the user's desktop knows them, in the registry's classes, and single values of any key.
//
// Model files end in their version: bolt.prt.1, bolt.prt.2. So that a double click opens them, each version's
// number becomes an extension of one class. Nothing is ever taken out.
#pragma once

#include <cstdint>

#include "platform/win/registry.h"

// Extensions up to this version, as far as they aren't there: the last one it came to, 0 when nothing was
// done. They wait until the host has stored the command and the icon of the class. A version that is there costs
// nothing, so that it can be asked for each file.
int32_t register_versioned_file_types(int32_t version);

// At most 259 bytes, which is also the answer.
int32_t set_open_verb_text(const char* text);
int32_t set_app_user_model_id(const char* id);

enum btkContentTypeStatus : int32_t {
  BTK_CONTENT_TYPE_DONE = 0,
  BTK_CONTENT_TYPE_BAD_ARGUMENT = 100,  // also a text that is too long; nothing was written
  BTK_CONTENT_TYPE_NOT_WRITTEN = 355,   // what was written before stays
};

// A type such as "model/step", whose files a program opens. Extensions come without their dot, with their end.
// What is there already stays as it is. The icon may be null.
btkContentTypeStatus register_content_type(const char* contentType, const char* program,
                                           const char* description, const char* fileClass,
                                           const char* icon, const char (*extensions)[4],
                                           int32_t count);

// ---- Values: 1 for success, else 0

int32_t reg_read_dword(win::RegistryKey root, const char* key, const char* name, uint32_t* value);
int32_t reg_write_dword(win::RegistryKey root, const char* key, const char* name, uint32_t value);
// A text that isn't empty. Else the buffer is.
int32_t reg_read_string(win::RegistryKey root, const char* key, const char* name, uint32_t room,
                        char* text);
int32_t reg_write_string(win::RegistryKey root, const char* key, const char* name, uint32_t length,
                         const char* text);
