// Environment blocks: a copy of an environment that is changed and handed to a child (spawn.h).
//
// A block is its array of NAME=value texts, sorted by name, with a null behind the last: it serves wherever such an
// array is expected. A change makes a new block, so those functions take the address of the caller's variable.
//
// Names match without regard to case. Where two differ in nothing else, as http_proxy and HTTP_PROXY, the one that is
// spelt like the name asked for is taken. No name holds a '='.
#pragma once

#include <cstddef>
#include <cstdint>

#include "toolkit/core/status.h"

using btkEnvBlock = const char* const*;
using btkEnvBlockW = const char16_t* const*;

// ---- Making. Null when there is no memory

btkEnvBlock btk_envblk_create(
    btkEnvBlock source);  // a copy; null copies the environment of this process
btkEnvBlockW btk_envblk_create_w(btkEnvBlockW source);
btkEnvBlock btk_envblk_from_wide(btkEnvBlockW texts);  // any array of texts
btkEnvBlockW btk_envblk_to_wide(btkEnvBlock texts);
btkEnvBlock btk_envblk_empty();
btkEnvBlockW btk_envblk_empty_w();
void btk_envblk_free(const void* block);  // of either width

// ---- Reading

size_t btk_envblk_count(const void* block);  // of either width

// All texts, each with its end, then another end: what the system takes for an environment.
const char* btk_envblk_text(btkEnvBlock block);
const char16_t* btk_envblk_text_w(btkEnvBlockW block);

// Stores the variable's index, or where it would be.
bool btk_envblk_search(const char* name, btkEnvBlock block, size_t* index);
bool btk_envblk_search_w(const char16_t* name, btkEnvBlockW block, size_t* index);

// Null when it isn't set. The value is the block's.
const char* btk_envblk_get(const char* name, btkEnvBlock block);
const char16_t* btk_envblk_get_w(const char16_t* name, btkEnvBlockW block);

int btk_envblk_compare(const char* a, const char* b);  // the order of the entries
int btk_envblk_compare_w(const char16_t* a, const char16_t* b);

// ---- Changing. After a failure the block is as it was

// The new block, or null. A value that is no longer than the old one leaves the name's spelling.
btkEnvBlock btk_envblk_set(const char* name, const char* value, btkEnvBlock* block);
btkEnvBlockW btk_envblk_set_w(const char16_t* name, const char16_t* value, btkEnvBlockW* block);

// Also true when it wasn't set.
bool btk_envblk_unset(const char* name, btkEnvBlock* block);
bool btk_envblk_unset_w(const char16_t* name, btkEnvBlockW* block);

// From `source`, or the environment of this process. A variable that isn't set there changes nothing.
bool btk_envblk_copy_var(const char* name, btkEnvBlock* block, btkEnvBlock source);
bool btk_envblk_copy_var_w(const char16_t* name, btkEnvBlockW* block, btkEnvBlockW source);

// ---- Lists of paths, with ';' between them. Paths are equal when their plain forms are: C:/a/./b is C:\a\b.
// BTK_E_INVALID_ARG, with the list as it was, for a text that can't be added because it is no path.

btkStatus btk_envblk_list_append(const char* name, const char* path, btkEnvBlock* block);
btkStatus btk_envblk_list_append_w(const char16_t* name, const char16_t* path, btkEnvBlockW* block);
btkStatus btk_envblk_list_prepend(const char* name, const char* path, btkEnvBlock* block);
btkStatus btk_envblk_list_prepend_w(const char16_t* name, const char16_t* path,
                                    btkEnvBlockW* block);
btkStatus btk_envblk_list_contains(const char* name, const char* path, btkEnvBlock block);  // or 43
btkStatus btk_envblk_list_contains_w(const char16_t* name, const char16_t* path,
                                     btkEnvBlockW block);
btkStatus btk_envblk_list_remove(const char* name, const char* path, btkEnvBlock* block);
btkStatus btk_envblk_list_remove_w(const char16_t* name, const char16_t* path, btkEnvBlockW* block);

// ---- A change as data

enum btkEnvOperation : uint32_t {
  BTK_ENV_SET = 1,
  BTK_ENV_UNSET = 2,
  BTK_ENV_APPEND = 3,
  BTK_ENV_PREPEND = 4,
  BTK_ENV_REMOVE = 5,  // a path of a list
  BTK_ENV_COPY = 6,    // from the environment of this process
};
enum btkEnvEditFlag : uint32_t {
  BTK_ENV_OWNS_TEXTS = 1,
  BTK_ENV_IF_SET = 2,
  BTK_ENV_IF_NOT_SET = 4,
  BTK_ENV_ONCE = 8,  // a list that has the path stays as it is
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

// `value` takes the place of the record's, unless it is null.
btkStatus btk_envblk_edit_apply(const btkEnvEdit* edit, btkEnvBlock* block, const char* value);
btkStatus btk_envblk_edit_apply_w(const btkEnvEdit* edit, btkEnvBlockW* block,
                                  const char16_t* value);
