/*
 * Compares the map with std::map over thousands of random steps, then checks conversion,
 * inversion, composition and the size limit on small or extreme cases. The last test covers data
 * attached to objects and what happens to it when an object is copied or freed. The expected
 * numbers 4, 25 and 100 are the statuses for a missing key, unequal array lengths and other
 * errors.
 */
#include "toolkit/containers/id_map.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <vector>

#include "toolkit/containers/attached_data.h"
#include "toolkit/memory/array.h"

namespace {

using Numbers = std::vector<int32_t>;

// Frees the array after copying it. The caller's own variable isn't reset and must not be used
// afterwards.
Numbers taken(int32_t* array) {
  const auto elements = xar_elements(array);
  const Numbers numbers(elements.begin(), elements.end());
  xar_free(&array);
  return numbers;
}

TEST(IdMap, AnswersAsAMap) {
  // A fixed seed makes each run take the same steps.
  std::mt19937 random(1);
  std::map<uint32_t, uint32_t> expected;
  id_map* map = id_map_create(nullptr);
  for (int i = 0; i < 3000; i++) {
    // The largest key is 299 * 14000000 = 4186000000, which fits into 32 unsigned bits but not
    // into int32_t, so a signed comparison would fail here.
    const uint32_t key = random() % 300 * 14000000;  // some keys are far apart
    if (random() % 3 == 0) {
      EXPECT_EQ(id_map_remove_key(map, key), expected.erase(key) ? 0 : 100);
    } else if (expected.try_emplace(key, i).second) {
      id_map_add(map, key, i);
    }
    uint32_t value = 0;
    const auto found = expected.find(key);
    // This search also sorts, so at most one pair is waiting at a time and the insertion of single
    // pairs is tested.
    ASSERT_EQ(id_map_get_value(map, key, &value), found == expected.end() ? 4 : 0);
    if (found != expected.end()) { ASSERT_EQ(value, found->second); }
  }
  EXPECT_EQ(id_map_count(map), static_cast<int32_t>(expected.size()));

  int32_t** keys = nullptr;
  id_map_keys_to_har(map, &keys);
  int32_t index = 0;
  for (const auto& [key, value] : expected) {
    // Both sides run from the smallest key to the largest.
    EXPECT_EQ(*static_cast<uint32_t*>(har_access(&keys, index++, nullptr, nullptr)), key);
  }
  har_free(&keys);
  EXPECT_TRUE(id_map_free(&map));
  EXPECT_FALSE(id_map_free(&map));
}

TEST(IdMap, BecomesArraysAndBack) {
  id_map* map = id_map_create(nullptr);
  id_map_add(map, 5, 50);
  id_map_add(map, 2, 20);
  id_map_add(map, 5, 51);
  id_map_add(map, BTK_NO_ID, 1);
  int32_t *keys = nullptr, *values = nullptr;
  // Sorting drops the second pair with key 5 and the one with BTK_NO_ID, which leaves 2 -> 20 and
  // 5 -> 50.
  EXPECT_EQ(id_map_to_int_xars(map, &keys, &values), 0);
  EXPECT_EQ(Numbers(keys, keys + xar_count(&keys)), Numbers({2, 5}));

  id_map *copy, *inverse;
  id_map_copy(map, &copy);
  // Adds the pairs that the copy already has; they vanish again in the sort below.
  EXPECT_EQ(id_map_add_xars(copy, keys, values), 0);
  EXPECT_EQ(id_map_add_xars(copy, keys, nullptr), 25);
  id_map_sort(copy);
  EXPECT_EQ(id_map_count(copy), 2);

  id_map_invert(map, &inverse);
  EXPECT_EQ(id_map_find_key(inverse, 20, nullptr), 2u);
  // Each value leads back to its key: 5 -> 50 -> 5 and 2 -> 20 -> 2.
  EXPECT_EQ(id_map_compose(copy, inverse), 0);
  EXPECT_EQ(id_map_find_key(copy, 5, nullptr), 5u);
  // The copy now has only the keys 2 and 5, so neither 50 nor 20 is found and `map` keeps its
  // values.
  EXPECT_EQ(id_map_compose(map, copy), 100);
  EXPECT_EQ(id_map_find_key(map, 2, nullptr), 20u);

  uint32_t key, value;
  EXPECT_EQ(id_map_get_pair(map, 1, &key, &value), 0);
  EXPECT_EQ(key, 2u);
  EXPECT_EQ(id_map_get_pair(map, 2, &key, &value), 100);
  EXPECT_EQ(key, BTK_NO_ID);
  // Replaces 5 -> 50, the first pair, by 1 -> 77. The order is now broken, but searching for a
  // value doesn't need it.
  EXPECT_EQ(id_map_set_pair(map, 0, 1, 77), 0);
  EXPECT_EQ(id_map_get_key(map, 77, &key), 0);
  EXPECT_EQ(id_map_get_key(map, 78, &key), 4);
  EXPECT_EQ(id_map_remove_pair(map, 5), 100);

  taken(keys);
  taken(values);
  for (id_map* each : {map, copy, inverse}) id_map_free(&each);
}

TEST(IdMap, IsComposedWithItself) {
  id_map* map = id_map_create(nullptr);
  // With 20 pairs, more than the 8 that are inserted singly, the first search sorts the whole
  // array.
  for (uint32_t i = 0; i < 20; i++) id_map_add(map, i, (i + 1) % 20);
  EXPECT_EQ(id_map_compose(map, map), 0);
  for (uint32_t i = 0; i < 20; i++) EXPECT_EQ(id_map_find_key(map, i, nullptr), (i + 2) % 20);
  id_map_free(&map);
}

TEST(IdMap, IsTooLargeForAnArray) {
  id_map* map = id_map_create(nullptr);
  // Adds 1023997 pairs, too many for one growing array; the export must then leave `keys` alone.
  for (uint32_t i = 0; i <= 1023996; i++) id_map_add(map, i, i);
  int32_t* keys = nullptr;
  EXPECT_EQ(id_map_to_int_xars(map, &keys, nullptr), 25);
  EXPECT_EQ(keys, nullptr);
  id_map_free(&map);
}

// ---- Attached data

std::vector<int> released;

TEST(AttachedData, GoesWithCopies) {
  // The callbacks capture nothing, so they record their calls in a variable outside the test.
  released.clear();
  int32_t plain = -1, copied = -1, fixedUp = -1;
  const auto release = [](void* data) { released.push_back(*static_cast<int*>(data)); };
  EXPECT_EQ(cbdata_register_type(release, nullptr, nullptr, nullptr), 0);
  cbdata_register_type_locked(release, nullptr, nullptr, &plain);
  cbdata_register_type_locked(
      release, [](void* data, void** copy) { *copy = data; }, nullptr, &copied);
  const int32_t before = copied;
  // A second registration with the same variable is refused and leaves the number in it unchanged.
  EXPECT_EQ(cbdata_register_type_locked(nullptr, nullptr, nullptr, &copied), 1);
  EXPECT_EQ(copied, before);

  int one = 1, two = 2, three = 3;
  btkAttached *object = nullptr, *copy = nullptr;
  EXPECT_EQ(cbdata_slot_get(&object, plain, false), nullptr);
  *cbdata_slot_get(&object, plain, true) = &one;
  // The only attached data has no copy function, so no copy is created.
  cbdata_copy_all(&object, &copy, nullptr);
  EXPECT_EQ(copy, nullptr);

  cbdata_register_type(
      nullptr, nullptr, [](void*, void** data, void* context) { *data = context; }, &fixedUp);
  *cbdata_slot_get(&object, copied, true) = &two;
  *cbdata_slot_get(&object, fixedUp, true) = nullptr;
  // `copied` passes on the same address, while `fixedUp` gets its data from the context, here
  // `three`.
  cbdata_copy_all(&object, &copy, &three);
  EXPECT_EQ(cbdata_find(copy, plain), -1);
  EXPECT_EQ(*cbdata_slot_get(&copy, copied, false), &two);
  EXPECT_EQ(*cbdata_slot_get(&copy, fixedUp, false), &three);

  cbdata_remove(&object, plain);
  cbdata_free_all(&object);
  cbdata_free_all(&copy);
  // Removing `plain` releases 1. Then 2 is released twice, since the object and its copy hold the
  // same address.
  EXPECT_EQ(released, std::vector<int>({1, 2, 2}));
}

}  // namespace
