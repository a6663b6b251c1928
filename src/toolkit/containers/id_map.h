// A map between numbers that can be searched in both directions. A key has one value; several keys
// may have the same value. Only programs outside the repository use this header.
//
//   id_map* map = id_map_create(nullptr);
//   id_map_add(map, 5, 50);
//   id_map_find_key(map, 5, nullptr);  // 50
//   id_map_free(&map);
//
// The pairs are sorted by key, the largest first. After pairs were added, the next search for a key
// sorts them again and removes repeated keys, so indexes are valid only until then. BTK_NO_ID can
// be neither a key nor a value.
//
// Functions with a status return 0 on success, or else a number of btkBaseStatus
// (memory/base_status.h).
#pragma once

#include <cstdint>

#include "toolkit/memory/memmgr.h"

inline constexpr uint32_t BTK_NO_ID = 0xFFFFFFFF;

struct id_map;

id_map* id_map_create(id_map** variable);  // `variable` may be null
bool id_map_free(id_map** variable);
int32_t id_map_count(const id_map* map);  // 0 if `map` is null
int32_t id_map_copy(const id_map* map, id_map** copy);
int32_t id_map_invert(const id_map* map, id_map** inverse);
// Replaces each value `v` in `map` by the value that `next` has for the key `v`. Returns 0, or an
// error status if `next` lacks one of these keys.
int32_t id_map_compose(id_map* map, id_map* next);

// ---- Pairs

void id_map_add(id_map* map, uint32_t key, uint32_t value);
int32_t id_map_add_xars(id_map* map, const int32_t* keys, const int32_t* values);
int32_t id_map_add_hars(id_map* map, btkHar keys, btkHar values);

// The following functions return BTK_NO_ID if nothing is found. `index` may be null; if nothing is
// found, it becomes -1 for id_map_find_key and the number of pairs for id_map_find_value.
uint32_t id_map_find_key(id_map* map, uint32_t key, int32_t* index);            // returns the value
uint32_t id_map_find_value(const id_map* map, uint32_t value, int32_t* index);  // returns the key
int32_t id_map_get_value(id_map* map, uint32_t key, uint32_t* value);
int32_t id_map_get_key(const id_map* map, uint32_t value, uint32_t* key);
int32_t id_map_remove_key(id_map* map, uint32_t key);

int32_t id_map_get_pair(const id_map* map, int32_t index, uint32_t* key, uint32_t* value);
int32_t id_map_set_pair(id_map* map, int32_t index, uint32_t key, uint32_t value);
int32_t id_map_remove_pair(id_map* map, int32_t index);

// ---- As arrays, sorted by key, the smallest first
//
// The functions below write the keys, the values or both into arrays or tables, which are created
// if they don't exist. Functions that write both accept null for `keys` or `values`.

int32_t id_map_to_int_xars(id_map* map, btkXar keys, btkXar values);
int32_t id_map_to_int_hars(id_map* map, btkHar keys, btkHar values);
int32_t id_map_keys_to_har(id_map* map, btkHar keys);
int32_t id_map_values_to_har(id_map* map, btkHar values);

// ---- Order

void id_map_sort(id_map* map);
void id_map_unique(id_map* map);  // removes pairs whose key is that of the previous pair
int id_map_compare(const void* a, const void* b);  // compares two pairs; the larger key comes first
