// Environment blocks: copies of an environment that can be changed and passed to a child process
// (spawn.h). Only programs outside the repository call these functions.
//
// A block is an array of NAME=value texts, sorted by name, with a null pointer at its end, so it
// can be used wherever such an array is expected. Every change creates a new block; these functions
// therefore take the address of the caller's variable.
//
// Upper and lower case don't matter for names. If two names differ only in case, such as http_proxy
// and HTTP_PROXY, the one with exactly the requested name is used. Names can't contain '='.
#pragma once

#include <cstddef>
#include <cstdint>

#include "toolkit/core/status.h"

using btkEnvBlock = const char* const*;
using btkEnvBlockW = const char16_t* const*;

// ---- Creating blocks. Null when out of memory

// Returns a copy of `source`, or of this process's environment if that is null.
btkEnvBlock btk_envblk_create(btkEnvBlock source);
btkEnvBlockW btk_envblk_create_w(btkEnvBlockW source);
btkEnvBlock btk_envblk_from_wide(btkEnvBlockW texts);  // accepts any array of texts
btkEnvBlockW btk_envblk_to_wide(btkEnvBlock texts);
btkEnvBlock btk_envblk_empty();
btkEnvBlockW btk_envblk_empty_w();
void btk_envblk_free(const void* block);  // accepts narrow and wide blocks

// ---- Reading

size_t btk_envblk_count(const void* block);  // accepts narrow and wide blocks

// Returns all variables as one text: each NAME=value ends with a zero, and another zero follows at
// the end. This is the form in which the system expects an environment.
const char* btk_envblk_text(btkEnvBlock block);
const char16_t* btk_envblk_text_w(btkEnvBlockW block);

// Returns whether the variable exists. `index` gets its position in the block, or the position
// where it would be inserted.
bool btk_envblk_search(const char* name, btkEnvBlock block, size_t* index);
bool btk_envblk_search_w(const char16_t* name, btkEnvBlockW block, size_t* index);

// Returns the value of a variable, or null if it isn't set. The value belongs to the block.
const char* btk_envblk_get(const char* name, btkEnvBlock block);
const char16_t* btk_envblk_get_w(const char16_t* name, btkEnvBlockW block);

int btk_envblk_compare(const char* a, const char* b);  // the order in which entries are sorted
int btk_envblk_compare_w(const char16_t* a, const char16_t* b);

// ---- Changing blocks. After a failure the block is unchanged

// Sets a variable. Returns the new block, or null on failure. If the new value isn't longer than
// the old one, the name keeps its old upper and lower case.
btkEnvBlock btk_envblk_set(const char* name, const char* value, btkEnvBlock* block);
btkEnvBlockW btk_envblk_set_w(const char16_t* name, const char16_t* value, btkEnvBlockW* block);

// Removes a variable. Returns true even if the variable wasn't set, and false only on failure.
bool btk_envblk_unset(const char* name, btkEnvBlock* block);
bool btk_envblk_unset_w(const char16_t* name, btkEnvBlockW* block);

// Copies a variable from `source`, or from the environment of this process if that is null. If the
// variable isn't set there, changes nothing and returns true. Returns false only on failure.
bool btk_envblk_copy_var(const char* name, btkEnvBlock* block, btkEnvBlock source);
bool btk_envblk_copy_var_w(const char16_t* name, btkEnvBlockW* block, btkEnvBlockW source);

// ---- Lists of paths in a variable, separated by ';'

// The functions below add a path to a variable that holds a list of paths, search it there or
// remove it. Two paths are equal if they mean the same file: C:/a/./b equals C:\a\b. If a text
// isn't a valid path, it isn't added, and the result is BTK_E_INVALID_ARG.
btkStatus btk_envblk_list_append(const char* name, const char* path, btkEnvBlock* block);
btkStatus btk_envblk_list_append_w(const char16_t* name, const char16_t* path, btkEnvBlockW* block);
btkStatus btk_envblk_list_prepend(const char* name, const char* path, btkEnvBlock* block);
btkStatus btk_envblk_list_prepend_w(const char16_t* name, const char16_t* path,
                                    btkEnvBlockW* block);
// Searches the variable `name`, which holds a list of paths, for `path`. Returns BTK_E_OK if the
// list contains the path, and BTK_E_NOT_FOUND if it doesn't.
btkStatus btk_envblk_list_contains(const char* name, const char* path, btkEnvBlock block);
btkStatus btk_envblk_list_contains_w(const char16_t* name, const char16_t* path,
                                     btkEnvBlockW block);
btkStatus btk_envblk_list_remove(const char* name, const char* path, btkEnvBlock* block);
btkStatus btk_envblk_list_remove_w(const char16_t* name, const char16_t* path, btkEnvBlockW* block);

// ---- Changes that are stored in a record and applied later

enum btkEnvOperation : uint32_t {
  BTK_ENV_SET = 1,
  BTK_ENV_UNSET = 2,
  BTK_ENV_APPEND = 3,
  BTK_ENV_PREPEND = 4,
  BTK_ENV_REMOVE = 5,  // removes a path from a list
  BTK_ENV_COPY = 6,    // copies the variable from the environment of this process
};
enum btkEnvEditFlag : uint32_t {
  BTK_ENV_OWNS_TEXTS = 1,
  BTK_ENV_IF_SET = 2,
  BTK_ENV_IF_NOT_SET = 4,
  BTK_ENV_ONCE = 8,  // does nothing if the list contains the path
};
struct btkEnvEdit {
  uint32_t operation;
  uint32_t flags;
  char16_t* name;
  char16_t* value;
};
void btk_envblk_edit_init(btkEnvEdit* edit, uint32_t operation);
void btk_envblk_edit_init_default(btkEnvEdit* edit);  // BTK_ENV_UNSET
void btk_envblk_edit_release(btkEnvEdit* edit);

// Makes the change that `edit` describes to an environment block. If `value` isn't null, it is used
// instead of edit->value.
btkStatus btk_envblk_edit_apply(const btkEnvEdit* edit, btkEnvBlock* block, const char* value);
btkStatus btk_envblk_edit_apply_w(const btkEnvEdit* edit, btkEnvBlockW* block,
                                  const char16_t* value);
