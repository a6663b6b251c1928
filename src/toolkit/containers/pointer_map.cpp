/*
 * Offers btkPointerMap through plain functions that return a status. They check the handle first,
 * then the output pointer and the index, so the map is only touched with valid arguments. A map
 * starts with btk_map_create, which needs a comparison such as those at the end, and ends with
 * btk_map_destroy.
 */
#include "toolkit/containers/pointer_map.h"

#include <new>
#include <utility>

namespace {

bool hasIndex(const btkPointerMap* map, int32_t index) {
  // The sign is checked first because the cast would turn -1 into a huge number. An empty map has
  // no valid index.
  return index >= 0 && static_cast<uint32_t>(index) < map->Count();
}

template <class T>
int compareAt(const void* a, const void* b) {
  // The arguments are addresses of the values, so for strings they point to a char pointer. Any
  // result is reduced to its sign: 7 gives 1 - 0 = 1 and -3 gives 0 - 1 = -1.
  const int order = btkOrder()(*static_cast<const T*>(a), *static_cast<const T*>(b));
  return (order > 0) - (order < 0);
}

}  // namespace

btkStatus btk_map_create(btkCompare* compare, btkPointerMap::Release release, btkPointerMap** map) {
  if (!map || !compare) return BTK_E_INVALID_POINTER;
  *map = new (std::nothrow) btkPointerMap(release, {compare});
  // The nothrow form returns null when memory for the object is lacking, so the caller's handle is
  // then null.
  return *map ? BTK_E_OK : BTK_E_NO_MEMORY;
}

btkStatus btk_map_destroy(btkPointerMap** map) {
  if (!map || !*map) return BTK_E_INVALID_HANDLE;
  (*map)->RemoveAll();
  // The handle becomes null, so destroying it again gives BTK_E_INVALID_HANDLE instead of a second
  // delete.
  delete std::exchange(*map, nullptr);
  return BTK_E_OK;
}

btkStatus btk_map_set(btkPointerMap* map, void* key, void* value) {
  if (!map) return BTK_E_INVALID_HANDLE;
  map->Set(key, value);
  return BTK_E_OK;
}

btkStatus btk_map_clear(btkPointerMap* map) {
  if (!map) return BTK_E_INVALID_HANDLE;
  map->RemoveAll();
  return BTK_E_OK;
}

btkStatus btk_map_remove(btkPointerMap* map, void* key) {
  if (!map) return BTK_E_INVALID_HANDLE;
  return map->Remove(key) ? BTK_E_OK : BTK_E_NOT_FOUND;
}

btkStatus btk_map_contains(const btkPointerMap* map, void* key) {
  if (!map) return BTK_E_INVALID_HANDLE;
  return map->Contains(key) ? BTK_E_OK : BTK_E_NOT_FOUND;
}

btkStatus btk_map_get(btkPointerMap* map, void* key, void** value) {
  if (!map) return BTK_E_INVALID_HANDLE;
  if (!value) return BTK_E_INVALID_POINTER;
  // Find returns the address of the value, so a stored null still counts as found. If the key is
  // missing, the output keeps its old content.
  void** const found = map->Find(key);
  if (!found) return BTK_E_NOT_FOUND;
  *value = *found;
  return BTK_E_OK;
}

btkStatus btk_map_index(const btkPointerMap* map, void* key, int32_t* index) {
  if (!map) return BTK_E_INVALID_HANDLE;
  if (!index) return BTK_E_INVALID_POINTER;
  *index = map->IndexOf(key);
  // Unlike btk_map_get, this also writes the output when the key is missing: it becomes negative.
  return *index < 0 ? BTK_E_NOT_FOUND : BTK_E_OK;
}

btkStatus btk_map_key_at(const btkPointerMap* map, int32_t index, void** key) {
  if (!map) return BTK_E_INVALID_HANDLE;
  if (!key) return BTK_E_INVALID_POINTER;
  if (!hasIndex(map, index)) return BTK_E_INVALID_ARG;
  *key = map->KeyAt(index);
  return BTK_E_OK;
}

btkStatus btk_map_value_at(btkPointerMap* map, int32_t index, void** value) {
  if (!map) return BTK_E_INVALID_HANDLE;
  if (!value) return BTK_E_INVALID_POINTER;
  if (!hasIndex(map, index)) return BTK_E_INVALID_ARG;
  *value = map->ValueAt(index);
  return BTK_E_OK;
}

int32_t btk_map_count(const btkPointerMap* map) {
  // A null map gives -1, which differs from the 0 of an empty one.
  return map ? static_cast<int32_t>(map->Count()) : -1;
}

// ---- Comparisons

int btk_compare_ptr(const void* a, const void* b) { return compareAt<uintptr_t>(a, b); }
int btk_compare_str(const void* a, const void* b) { return compareAt<const char*>(a, b); }
int btk_compare_wstr(const void* a, const void* b) { return compareAt<const char16_t*>(a, b); }
int btk_compare_int(const void* a, const void* b) { return compareAt<int32_t>(a, b); }
int btk_compare_wchar(const void* a, const void* b) { return compareAt<char16_t>(a, b); }
