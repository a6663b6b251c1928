/*
 * Keeps pairs in one array whose front is sorted by falling key, while new pairs wait unsorted at
 * the end. Searching for a key first sorts the waiting pairs in and then halves the range;
 * searching for a value walks through the array as it stands and sorts nothing. Functions that
 * change pairs must therefore keep the count `sorted` true, as binary search and insertion rely on
 * it. The exports sort as well, then read the array backwards so that the smallest key comes
 * first.
 */
#include "toolkit/containers/id_map.h"

#include <algorithm>
#include <vector>

#include "toolkit/memory/array.h"
#include "toolkit/memory/base_status.h"
#include "toolkit/report/errors.h"

namespace {

struct Pair {
  uint32_t key, value;
};

constexpr int32_t kGrowth = 16;

int32_t status(btkBaseStatus value) { return static_cast<int32_t>(value); }

bool comesFirst(const Pair& a, const Pair& b) { return a.key > b.key; }

}  // namespace

struct id_map {
  std::vector<Pair> pairs;
  size_t sorted = 0;  // number of pairs at the front that are sorted and have different keys

  bool has(int32_t index) const { return index >= 0 && size_t(index) < pairs.size(); }
};

namespace {

// Writes the keys or the values of all pairs into a table (a list of several arrays), in the order
// of the keys. `side` selects whether keys or values are written.
void fillHar(const id_map& map, btkHar table, uint32_t Pair::*side) {
  // A null table means that the caller doesn't want this side, as in id_map_keys_to_har.
  if (!table) return;
  if (!table.get()) table.set(har_alloc(sizeof(int32_t), kGrowth));
  if (!table.get()) return;
  har_resize(table, id_map_count(&map));
  if (har_count(table) != id_map_count(&map)) return;  // there was no memory, which was reported
  for (size_t i = 0; i < map.pairs.size(); i++) {
    auto* element =
        static_cast<uint32_t*>(har_access(table, static_cast<int32_t>(i), nullptr, nullptr));
    *element = map.pairs.rbegin()[i].*side;
  }
}

// Pairs with the keys 5 and 2 are stored in that order and written as 2, 5. Numbers above the
// range of int32_t keep their bits.
void fillXar(const id_map& map, btkXar array, uint32_t Pair::*side) {
  if (!array) return;
  if (!xar_alloc_or_resize(array, id_map_count(&map), sizeof(int32_t), kGrowth)) return;
  std::transform(map.pairs.rbegin(), map.pairs.rend(), static_cast<uint32_t*>(array.get()),
                 [&](const Pair& pair) { return pair.*side; });
}

}  // namespace

id_map* id_map_create(id_map** variable) {
  auto* map = new id_map;
  if (variable) *variable = map;
  return map;
}

bool id_map_free(id_map** variable) {
  if (!variable || !*variable) return false;
  delete *variable;
  *variable = nullptr;
  return true;
}

int32_t id_map_count(const id_map* map) {
  return map ? static_cast<int32_t>(map->pairs.size()) : 0;
}

// The copy also takes over the waiting pairs and the count `sorted`, so it can be used without
// sorting again.
int32_t id_map_copy(const id_map* map, id_map** copy) {
  *copy = new id_map(*map);
  return 0;
}

// Pairs are added in their stored order. If several keys share a value, the first one stored wins:
// from 5 -> 50 and 2 -> 50 the inverse keeps 50 -> 5. `map` isn't sorted here, so waiting pairs
// with repeated keys are inverted too.
int32_t id_map_invert(const id_map* map, id_map** inverse) {
  id_map* result = id_map_create(nullptr);
  for (const Pair& pair : map->pairs) id_map_add(result, pair.value, pair.key);
  *inverse = result;
  return 0;
}

int32_t id_map_compose(id_map* map, id_map* next) {
  if (map == next) {  // every value has to be looked up in the map as it was
    // The copy also keeps the lookups from sorting the very array that the loop below walks
    // through.
    id_map before = *map;
    return id_map_compose(map, &before);
  }
  bool isComplete = true;
  for (Pair& pair : map->pairs) {
    // A missing key leaves the pair's value unchanged, and the loop goes on, so after an error the
    // map is partly replaced.
    isComplete &= id_map_get_value(next, pair.value, &pair.value) == 0;
  }
  return isComplete ? 0 : status(btkBaseStatus::E_ERROR);
}

// Nothing is compared here. A repeated key counts as a pair of its own until the next sort, which
// keeps the earlier pair and drops this one.
void id_map_add(id_map* map, uint32_t key, uint32_t value) { map->pairs.push_back({key, value}); }

int32_t id_map_add_xars(id_map* map, const int32_t* keys, const int32_t* values) {
  const int32_t count = xar_count(&keys);
  // The counts are compared before the first pair is added, so a conflict leaves the map as it
  // was.
  if (!map || xar_count(&values) != count) return status(btkBaseStatus::E_DATA_CONFLICT);
  for (int32_t i = 0; i < count; i++) id_map_add(map, keys[i], values[i]);
  return 0;
}

int32_t id_map_add_hars(id_map* map, btkHar keys, btkHar values) {
  const int32_t count = har_count(keys);
  if (!map || har_count(values) != count) return status(btkBaseStatus::E_DATA_CONFLICT);
  for (int32_t i = 0; i < count; i++) {
    id_map_add(map, *static_cast<uint32_t*>(har_access(keys, i, nullptr, nullptr)),
               *static_cast<uint32_t*>(har_access(values, i, nullptr, nullptr)));
  }
  return 0;
}

uint32_t id_map_find_key(id_map* map, uint32_t key, int32_t* index) {
  id_map_sort(map);
  const auto& pairs = map->pairs;
  // Finds the first pair whose key isn't larger than the wanted one. With the keys 9, 5, 2, a
  // search for 6 stops at 5, so the key must still be compared.
  const auto found = std::lower_bound(pairs.begin(), pairs.end(), Pair{key, 0}, comesFirst);
  const bool isThere = found != pairs.end() && found->key == key;
  if (index) *index = isThere ? static_cast<int32_t>(found - pairs.begin()) : -1;
  return isThere ? found->value : BTK_NO_ID;
}

// Takes time in proportion to the number of pairs. If several keys have the value, the first pair
// in the array wins, which is the one with the largest key once the map is sorted.
uint32_t id_map_find_value(const id_map* map, uint32_t value, int32_t* index) {
  const auto& pairs = map->pairs;
  const auto found = std::find_if(pairs.begin(), pairs.end(),
                                  [&](const Pair& pair) { return pair.value == value; });
  if (index) *index = static_cast<int32_t>(found - pairs.begin());
  return found != pairs.end() ? found->key : BTK_NO_ID;
}

int32_t id_map_get_value(id_map* map, uint32_t key, uint32_t* value) {
  int32_t index;
  const uint32_t found = id_map_find_key(map, key, &index);
  if (index < 0) return status(btkBaseStatus::E_NOT_FOUND);
  *value = found;
  return 0;
}

int32_t id_map_get_key(const id_map* map, uint32_t value, uint32_t* key) {
  int32_t index;
  const uint32_t found = id_map_find_value(map, value, &index);
  // A failed search yields the number of pairs as index, which has() rejects.
  if (!map->has(index)) return status(btkBaseStatus::E_NOT_FOUND);
  *key = found;
  return 0;
}

int32_t id_map_remove_key(id_map* map, uint32_t key) {
  int32_t index;
  id_map_find_key(map, key, &index);
  // The search has just sorted the map, so its index fits the array. If the key is missing, the
  // index is -1 and the removal returns E_ERROR.
  return id_map_remove_pair(map, index);
}

int32_t id_map_get_pair(const id_map* map, int32_t index, uint32_t* key, uint32_t* value) {
  const bool isThere = map && map->has(index);
  const Pair pair = isThere ? map->pairs[index] : Pair{BTK_NO_ID, BTK_NO_ID};
  *key = pair.key;
  *value = pair.value;
  return isThere ? 0 : status(btkBaseStatus::E_ERROR);
}

int32_t id_map_set_pair(id_map* map, int32_t index, uint32_t key, uint32_t value) {
  if (!map || !map->has(index)) return status(btkBaseStatus::E_ERROR);
  map->pairs[index] = {key, value};
  // The new key may break the order from `index` on. If 5 pairs were sorted and pair 2 is
  // replaced, only the first 2 still count as sorted, and the next sort places the rest again.
  map->sorted = std::min<size_t>(map->sorted, index);
  return 0;
}

int32_t id_map_remove_pair(id_map* map, int32_t index) {
  if (!map || !map->has(index)) return status(btkBaseStatus::E_ERROR);
  map->pairs.erase(map->pairs.begin() + index);
  // Without this, the count would take in the first waiting pair, which has slid into the sorted
  // part.
  if (static_cast<size_t>(index) < map->sorted) map->sorted--;
  return 0;
}

int32_t id_map_to_int_xars(id_map* map, btkXar keys, btkXar values) {
  // Sorting comes first because it drops repeated keys, which would otherwise count towards the
  // limit.
  id_map_sort(map);
  if (id_map_count(map) > xar_max_count(sizeof(int32_t))) {
    dbg_err_crash("id_map_to_int_xars", "huge array is to long to be stored in an xarray");
    return status(btkBaseStatus::E_DATA_CONFLICT);
  }
  fillXar(*map, keys, &Pair::key);
  fillXar(*map, values, &Pair::value);
  return 0;
}

int32_t id_map_to_int_hars(id_map* map, btkHar keys, btkHar values) {
  id_map_sort(map);
  fillHar(*map, keys, &Pair::key);
  fillHar(*map, values, &Pair::value);
  return 0;
}
int32_t id_map_keys_to_har(id_map* map, btkHar keys) {
  return id_map_to_int_hars(map, keys, nullptr);
}
int32_t id_map_values_to_har(id_map* map, btkHar values) {
  return id_map_to_int_hars(map, nullptr, values);
}

// Pairs that were added lately are at the end of the array, unsorted. This function moves the first
// of them to its place among the sorted pairs.
static void placeNext(id_map* map) {
  std::vector<Pair>& pairs = map->pairs;
  const auto next = pairs.begin() + static_cast<ptrdiff_t>(map->sorted);
  // With the sorted keys 9, 5, 2 and the new key 6, `place` is at 5; then 5 and 2 move back by one
  // and 6 fills the gap.
  const auto place = std::lower_bound(pairs.begin(), next, *next, comesFirst);
  // If the new key is the smallest, `place` is `next` itself. Without the test for that, the pair
  // would be taken for its own duplicate and erased.
  if (next->key == BTK_NO_ID || (place != next && place->key == next->key)) {
    pairs.erase(next);
    return;
  }
  // The copy is needed because the shift overwrites the pair at `next`.
  const Pair pair = *next;
  std::move_backward(place, next, next + 1);
  *place = pair;
  map->sorted++;
}

void id_map_sort(id_map* map) {
  if (!map) return;
  // Up to this number of new pairs are inserted one by one, which is faster than sorting all pairs
  // if adding and searching alternate.
  constexpr size_t kFew = 8;
  if (map->pairs.size() - map->sorted > kFew) {
    // The sort must be stable so that, of pairs with the same key, the one added first stays in
    // front and survives id_map_unique, just as it does in placeNext.
    std::stable_sort(map->pairs.begin(), map->pairs.end(), comesFirst);
    id_map_unique(map);
    // id_map_unique can only lower this count, so it is raised here to cover the pairs just
    // sorted.
    map->sorted = map->pairs.size();
  }
  while (map->sorted < map->pairs.size()) placeNext(map);
}

// Only neighbours are compared, so repeated keys that lie apart remain unless the pairs were
// sorted before.
void id_map_unique(id_map* map) {
  std::vector<Pair> kept;
  // Starting with BTK_NO_ID also drops pairs with this key at the front, where sorting puts them.
  uint32_t last = BTK_NO_ID;
  for (const Pair& pair : map->pairs) {
    if (pair.key != last) kept.push_back(pair);
    last = pair.key;
  }
  map->pairs.swap(kept);
  map->sorted = std::min(map->sorted, map->pairs.size());
}

int id_map_compare(const void* a, const void* b) {
  const auto& first = *static_cast<const Pair*>(a);
  const auto& second = *static_cast<const Pair*>(b);
  // Gives -1, 0 or 1. For the keys 5 and 2 it is 0 - 1 = -1, so 5 comes first. Subtracting the
  // keys themselves could wrap around.
  return comesFirst(second, first) - comesFirst(first, second);
}
