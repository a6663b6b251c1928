// A map from pointers to pointers, for callers that need plain functions. The map owns neither keys
// nor values. `release` may be null; it is called for each pair that is removed, but not for those
// that btk_map_set replaces. Only programs outside the repository use this header.
//
// Results are those of core/status.h unless a function says otherwise. If the map is null, they are
// BTK_E_INVALID_HANDLE.
#pragma once

#include "toolkit/containers/map.h"
#include "toolkit/containers/sort.h"
#include "toolkit/core/status.h"

// The order of the keys in a map. `compare` gets the addresses of two keys, not the keys
// themselves.
struct btkKeyOrder {
  btkCompare* compare;
  int operator()(void* const& a, void* const& b) const { return compare(&a, &b); }
};
using btkPointerMap = btkMap<void*, void*, btkKeyOrder>;

btkStatus btk_map_create(btkCompare* compare, btkPointerMap::Release release, btkPointerMap** map);
btkStatus btk_map_destroy(btkPointerMap** map);
btkStatus btk_map_set(btkPointerMap* map, void* key, void* value);
btkStatus btk_map_clear(btkPointerMap* map);
btkStatus btk_map_remove(btkPointerMap* map, void* key);

// The functions below that take a key return BTK_E_OK if the map contains it, otherwise
// BTK_E_NOT_FOUND.
btkStatus btk_map_contains(const btkPointerMap* map, void* key);
btkStatus btk_map_get(btkPointerMap* map, void* key, void** value);
// Finds the index of a key. If the key doesn't exist, `index` becomes -1.
btkStatus btk_map_index(const btkPointerMap* map, void* key, int32_t* index);
btkStatus btk_map_key_at(const btkPointerMap* map, int32_t index, void** key);
btkStatus btk_map_value_at(btkPointerMap* map, int32_t index, void** value);
int32_t btk_map_count(const btkPointerMap* map);  // -1 if the map is null

// ---- Comparisons for keys: pointers, texts (by their code units) and numbers

btkCompare btk_compare_ptr, btk_compare_str, btk_compare_wstr, btk_compare_int, btk_compare_wchar;
