// Pairs of numbers, looked up either way: a key has one value, a value may have several keys.
//
//   id_map* map = id_map_create(nullptr);
//   id_map_add(map, 5, 50);
//   id_map_find_key(map, 5, nullptr);  // 50
//   id_map_free(&map);
//
// The pairs lie in falling order of key. After pairs are added, the next question for a key brings them into it and
// leaves one pair of each key, so indexes are good until then. BTK_NO_ID is no key and no value.
//
// Functions with a status answer 0, or what btkBaseStatus has for the failure (memory/base_status.h).
#pragma once

#include <cstdint>

#include "toolkit/memory/memmgr.h"

inline constexpr uint32_t BTK_NO_ID = 0xFFFFFFFF;

struct id_map;

id_map* id_map_create(id_map** variable);  // which may be null
bool id_map_free(id_map** variable);
int32_t id_map_count(const id_map* map);  // 0 for null
int32_t id_map_copy(const id_map* map, id_map** copy);
int32_t id_map_invert(const id_map* map, id_map** inverse);
int32_t id_map_compose(id_map* map, id_map* next);  // values become those that `next` has for them

// ---- Pairs

void id_map_add(id_map* map, uint32_t key, uint32_t value);
int32_t id_map_add_xars(id_map* map, const int32_t* keys, const int32_t* values);
int32_t id_map_add_hars(id_map* map, btkHar keys, btkHar values);

// BTK_NO_ID when there is none. `index` may be null, and gets -1 then, or their number where a value was wanted.
uint32_t id_map_find_key(id_map* map, uint32_t key, int32_t* index);            // the value
uint32_t id_map_find_value(const id_map* map, uint32_t value, int32_t* index);  // the key
int32_t id_map_get_value(id_map* map, uint32_t key, uint32_t* value);
int32_t id_map_get_key(const id_map* map, uint32_t value, uint32_t* key);
int32_t id_map_remove_key(id_map* map, uint32_t key);

int32_t id_map_get_pair(const id_map* map, int32_t index, uint32_t* key, uint32_t* value);
int32_t id_map_set_pair(id_map* map, int32_t index, uint32_t key, uint32_t value);
int32_t id_map_remove_pair(id_map* map, int32_t index);

// ---- As arrays, in rising order of key. Those that don't exist are made, and either may be null

int32_t id_map_to_int_xars(id_map* map, btkXar keys, btkXar values);
int32_t id_map_to_int_hars(id_map* map, btkHar keys, btkHar values);
int32_t id_map_keys_to_har(id_map* map, btkHar keys);
int32_t id_map_values_to_har(id_map* map, btkHar values);

// ---- Order

void id_map_sort(id_map* map);
void id_map_unique(id_map* map);                   // of neighbours with one key, the first stays
int id_map_compare(const void* a, const void* b);  // of two pairs: the larger key comes first
