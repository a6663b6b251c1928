/*
 * Tests sorted sets that live in growing arrays, or in tables made of several such arrays. Long
 * random runs are compared with std::set and the standard set algorithms, while small fixed inputs
 * pin down return values, positions and the treatment of equal elements. Input goes in through
 * arrayOf, results come back as vectors through valuesOf, and the tests free their arrays
 * themselves. The last test lowers the size limit of arrays so that growing fails, and checks that
 * the old contents survive.
 */
#include "toolkit/containers/sorted_sets.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "toolkit/containers/arrays.h"
#include "toolkit/containers/test_arrays.h"
#include "toolkit/memory/array.h"

namespace {

using Ints = std::vector<int>;

// The third parameter is the context that the toolkit's functions hand through. It isn't used
// here, so the tests pass null for it.
int compareInts(const void* a, const void* b, void*) {
  return *static_cast<const int*>(a) - *static_cast<const int*>(b);
}

// Random changes of the sets and of a std::set must have the same result. The table has several
// arrays.
TEST(NumberSets, AreSets) {
  // The fixed seed gives the same sequence in each run, so a failure can be repeated.
  std::mt19937 random(1);
  int* ints = nullptr;
  uint64_t* large = nullptr;
  int** table = static_cast<int**>(har_alloc(sizeof(int), 100));
  std::set<int> model;
  for (int step = 0; step < 5000; step++) {
    // Gives -150 to 149. The range is small compared with the 5000 steps, so values are often
    // added again or removed again.
    const int value = static_cast<int>(random() % 300) - 150;
    // Negative values wrap: -1 becomes 2^64 - 1. They therefore sort behind the positive ones in
    // the unsigned set.
    const uint64_t unsignedValue = static_cast<int64_t>(value);
    // Taken before the change, because adding and removing both report whether the value was there
    // beforehand. Adding a value twice returns 0, then 1; removing it twice returns 1, then 0.
    const int isThere = model.count(value);
    ASSERT_EQ(int_set_contains(ints, value), isThere);
    ASSERT_EQ(u64_set_contains(&large, unsignedValue), isThere);
    ASSERT_EQ(int_har_set_find(&table, value), isThere);
    if (random() % 2) {
      ASSERT_EQ(int_set_add(&ints, value), isThere);
      ASSERT_EQ(u64_set_add(&large, unsignedValue), isThere);
      ASSERT_EQ(int_har_set_insert(&table, value), isThere);
      model.insert(value);
    } else {
      ASSERT_EQ(int_set_remove(&ints, value), isThere);
      ASSERT_EQ(u64_set_remove(&large, unsignedValue), isThere);
      ASSERT_EQ(int_har_set_remove(&table, value), isThere);
      model.erase(value);
    }
    ASSERT_EQ(valuesOf(ints), Ints(model.begin(), model.end()));
  }
  // The wrapped negative values give this set another order than the model's, so only its order
  // and its count are checked.
  EXPECT_TRUE(std::is_sorted(large, large + xar_count(&large)));
  EXPECT_EQ(xar_count(&large), static_cast<int>(model.size()));
  EXPECT_EQ(valuesOf(table[0]), Ints(model.begin(), model.end()));
  xar_free(&ints);
  xar_free(&large);
  har_free(&table);
}

TEST(NumberSets, LieInSeveralArrays) {
  // The number of elements that one array of the table can hold. Three more make the table
  // continue in a second array.
  const int full = xar_max_count(sizeof(uint64_t));
  uint64_t** table = static_cast<uint64_t**>(har_alloc(sizeof(uint64_t), 100));
  std::vector<uint64_t> values(full + 3);
  // Position i holds the odd number 2i + 1. So the even number 2i is missing at first, and belongs
  // exactly at position i.
  for (size_t i = 0; i < values.size(); i++) values[i] = 2 * i + 1;
  har_append(&table, values.size(), values.data());
  for (const int i : {0, 1, full - 1, full, full + 2}) {
    // The index counts through all arrays of the table: i = full is the first element of the
    // second array.
    EXPECT_EQ(u64_har_set_index(&table, 2 * i + 1), i);
    EXPECT_EQ(u64_har_set_index(&table, 2 * i), -1);
  }
  // From the end, so that the positions don't change.
  for (const int i : {full + 3, full + 1, full, 0}) {
    // All i odd numbers below 2i lie in front of it, which makes i its position. For i = full + 3
    // that is the end of the table.
    EXPECT_EQ(u64_har_set_insert(&table, 2 * i), i);
    // Adding the same number again only reports that it is there. The count below proves that
    // nothing was added: full + 3 numbers at first, and four insertions.
    EXPECT_EQ(u64_har_set_add(&table, 2 * i), 1);
  }
  EXPECT_EQ(har_count(&table), full + 7);
  EXPECT_EQ(u64_har_set_remove(&table, 2 * full), 1);
  EXPECT_EQ(u64_har_set_contains(&table, 2 * full), 0);
  EXPECT_EQ(u64_har_set_contains(&table, 2 * full + 1), 1);
  har_free(&table);
}

TEST(NumberSets, TellTheirPlaces) {
  const int full = xar_max_count(sizeof(int));
  int** table = static_cast<int**>(har_alloc(sizeof(int), 100));
  Ints values(full + 3);
  for (size_t i = 0; i < values.size(); i++) values[i] = 2 * i;
  har_append(&table, values.size(), values.data());
  // Runs one operation and packs its return value, the index and the place into one vector, so
  // that a single comparison checks them all. The two output variables start without values; the
  // operation has to fill them even if it finds nothing.
  const auto place = [&](auto* operation, int value) {
    int32_t index;
    btkHarPlace found;
    const int isThere = operation(&table, value, &index, &found);
    return Ints{isThere, index, found.arrays, found.count, found.outer, found.inner};
  };
  // The number 2 * full + 2 has index full + 1. The first array takes up full positions, which
  // leaves position 1 in the second of two arrays, and that one has 3 elements.
  EXPECT_EQ(place(int_har_set_find_at, 2 * full + 2), Ints({1, full + 1, 2, 3, 1, 1}));
  // The count includes the new element: 3 before, 4 now. The leading 0 says that the number wasn't
  // there.
  EXPECT_EQ(place(int_har_set_insert_at, 2 * full + 3), Ints({0, full + 2, 2, 4, 1, 2}));
  // Here the count is the one from before the removal, still 4.
  EXPECT_EQ(place(int_har_set_remove_at, 2 * full + 3), Ints({1, full + 2, 2, 4, 1, 2}));
  // The number is gone now, so the index and all parts of the place are -1.
  EXPECT_EQ(place(int_har_set_remove_at, 2 * full + 3), Ints({0, -1, -1, -1, -1, -1}));
  har_free(&table);
}

// Compares with the algorithms of the standard library.
TEST(NumberSets, HaveThingsInCommon) {
  std::mt19937 random(2);
  for (int round = 0; round < 200; round++) {
    std::set<int> some, others;
    for (int i = 0; i < 10; i++) {
      some.insert(random() % 30);
      // In rounds 0, 3, 6 and so on the second set stays empty, which covers that edge case.
      if (round % 3) others.insert(random() % 30);
    }
    Ints both, all, onlySome, onlyOthers;
    std::ranges::set_intersection(some, others, std::back_inserter(both));
    std::ranges::set_union(some, others, std::back_inserter(all));
    std::ranges::set_difference(some, others, std::back_inserter(onlySome));
    std::ranges::set_difference(others, some, std::back_inserter(onlyOthers));

    int* a = arrayOf(Ints(some.begin(), some.end()));
    int* b = arrayOf(Ints(others.begin(), others.end()));
    int* result = nullptr;
    int_set_intersection(a, b, &result);
    EXPECT_EQ(valuesOf(result), both);
    EXPECT_EQ(int_sets_intersect(a, b), !both.empty());
    EXPECT_EQ(int_array_is_subset(a, b), onlySome.empty());
    // The result array still holds the intersection. The union has to replace it.
    int_set_union(a, b, &result);
    EXPECT_EQ(valuesOf(result), all);
    // The union without b leaves what only a has. Inserting b afterwards restores the union.
    int_set_subtract(&result, b);
    EXPECT_EQ(valuesOf(result), onlySome);
    insert_sorted_int_set(&result, b);
    EXPECT_EQ(valuesOf(result), all);
    // Changes both inputs, so it has to come after everything that reads a and b.
    int_sets_remove_common(&a, &b);
    EXPECT_EQ(valuesOf(a), onlySome);
    EXPECT_EQ(valuesOf(b), onlyOthers);
    for (int** array : {&a, &b, &result}) xar_free(array);
  }
}

TEST(NumberSets, ComeFromAnyNumbers) {
  // The two functions differ in their treatment of -1: int_array_make_set drops it,
  // int_array_unique keeps it. Other negative numbers stay in both. The last case has numbers so
  // far apart that their difference doesn't fit into an int.
  const struct {
    Ints values, set, unique;
  } cases[] = {{{3, -1, 3, -5, 0}, {-5, 0, 3}, {-5, -1, 0, 3}},
               {{-1}, {}, {-1}},
               {{5, 5, 2}, {2, 5}, {2, 5}},
               {{INT32_MAX, INT32_MIN}, {INT32_MIN, INT32_MAX}, {INT32_MIN, INT32_MAX}}};
  for (const auto& c : cases) {
    int* set = arrayOf(c.values);
    int* unique = arrayOf(c.values);
    // Returns how many elements remain, whereas int_array_unique returns how many it removed. The
    // first case gives 3 and 5 - 4 = 1.
    EXPECT_EQ(int_array_make_set(&set), static_cast<int>(c.set.size()));
    EXPECT_EQ(int_array_unique(&unique), static_cast<int>(c.values.size() - c.unique.size()));
    EXPECT_EQ(valuesOf(set), c.set);
    EXPECT_EQ(valuesOf(unique), c.unique);
    xar_free(&set);
    xar_free(&unique);
  }
  int* array = arrayOf<int>({3, 1, 3});
  int* gone = arrayOf<int>({3, 4});
  // An entry of the second array takes out one match at most: one 3 goes, the other stays, and 4
  // matches nothing. So the 2 isn't the number of removed elements, which is 1.
  EXPECT_EQ(int_array_remove_values(&array, gone), 2);
  EXPECT_EQ(valuesOf(array), (Ints{1, 3}));
  xar_free(&array);
  xar_free(&gone);
}

TEST(NumberSets, KeepEqualOnesWhenAsked) {
  int* set = arrayOf<int>({1, 5, 9});
  int index = 0;
  EXPECT_EQ(int_set_insert(&set, 5, 1, &index), 1);
  EXPECT_EQ(index, 1);
  // Both calls return 1, yet the array grows by only one element, from three to four. The return
  // value says that a 5 was there, not whether another one was added.
  EXPECT_EQ(int_set_insert(&set, 5, 0, nullptr), 1);
  EXPECT_EQ(valuesOf(set), (Ints{1, 5, 5, 9}));
  xar_free(&set);
}

TEST(DoubleSets, KeepTheirDistance) {
  double* set = nullptr;
  EXPECT_EQ(double_set_insert_eps(1, &set), 1);
  EXPECT_EQ(double_set_insert_eps(1 + 1e-10, &set), 0);
  EXPECT_EQ(double_set_insert_eps(2, &set), 1);
  EXPECT_EQ(double_set_insert(0.5, &set, 0.1), 1);
  const double values[] = {1, 1.05, 1.3, 1.35, 2.05, 3};
  // New values are compared with the set's own elements, not with each other. So 1, 1.05 and 2.05
  // are dropped as too close to 1 and 2, while 1.3 and 1.35 both enter. The result is the new
  // count, 3 + 3.
  EXPECT_EQ(double_set_merge(&set, values, 6, 0.1), 6);
  EXPECT_EQ(valuesOf(set), (std::vector{0.5, 1.0, 1.3, 1.35, 2.0, 3.0}));
  xar_free(&set);
  // Without elements in the set nothing is too close, so 1 and 1.05 both enter.
  EXPECT_EQ(double_set_merge(&set, values, 2, 0.1), 2);
  xar_free(&set);
}

TEST(TextSets, IgnoreCase) {
  const char16_t** set = nullptr;
  for (const char16_t* text : {u"c", u"b", u"a"}) wstr_set_insert(&set, text, 0, 0);
  EXPECT_EQ(wstr_set_insert(&set, u"B", 0, 0), 1);
  EXPECT_EQ(wstr_set_insert(&set, u"B", 1, 0), 1);
  int index = 0;
  // The set now has four texts: a, two that are equal except for case, and c. The search gives the
  // first of the equal ones.
  EXPECT_EQ(wstr_set_find(set, u"b", &index), 1);
  EXPECT_EQ(index, 1);
  // For a missing text the index is where it would belong: behind both equal ones and before c.
  EXPECT_EQ(wstr_set_find(set, u"bb", &index), 0);
  EXPECT_EQ(index, 3);
  EXPECT_EQ(wstr_set_remove(&set, u"A"), 1);
  // Breaks the order on purpose, so that the sorting has something to repair.
  std::swap(set[0], set[2]);
  wstr_set_sort(&set);
  EXPECT_EQ(std::u16string(set[2]), u"c");
  xar_free(&set);
}

// ---- Elements of any kind

TEST(SortedArrays, FindInsertAndSubtract) {
  int* array = nullptr;
  const auto order = [](const void* a, const void* b) { return compareInts(a, b, nullptr); };
  for (const int value : {4, 2, 1, 3, 2}) {
    // Returns 1 if the value was already there, which happens only with the second 2. The count is
    // 4 then, whether it is read before or after the call.
    EXPECT_EQ(xar_sorted_insert_fixed(&array, &value, sizeof(int), order),
              value == 2 && xar_count(&array) == 4);
  }
  EXPECT_EQ(valuesOf(array), (Ints{1, 2, 3, 4}));
  const int key = 3;
  int index = 0;
  // Unlike xar_sorted_insert_fixed, this returns 0 for a value that is already there. The index
  // still tells its position.
  EXPECT_EQ(xar_sorted_insert(&array, compareInts, &key, nullptr, 0, &index), 0);
  EXPECT_EQ(index, 2);
  // The index is relative to the start: 3 lies at position 2, and 2 - 1 = 1.
  EXPECT_EQ(xar_sorted_find_w_start(&array, compareInts, &key, nullptr, 1, &index), 1);
  EXPECT_EQ(index, 1);
  EXPECT_EQ(xar_sorted_find_w_start(&array, compareInts, &key, nullptr, 4, &index), 0);

  // Static, because the callback below must not capture anything if it is to become a plain
  // function pointer. It keeps its value between runs of the test, hence the reset.
  static int destroyed;
  destroyed = 0;
  int* gone = arrayOf<int>({2, 4, 5});
  // Returns the number of elements left. The callback gets the removed 2 and 4, which add up to 6;
  // the 5 isn't in the array and isn't counted.
  EXPECT_EQ(subtract_arrays(&array, gone, compareInts, nullptr,
                            [](void* element) { destroyed += *static_cast<int*>(element); }),
            2);
  EXPECT_EQ(valuesOf(array), (Ints{1, 3}));
  EXPECT_EQ(destroyed, 6);
  xar_free(&array);
  xar_free(&gone);
}

TEST(SortedArrays, Compare) {
  int* a = arrayOf<int>({1, 2});
  int* b = arrayOf<int>({1, 3});
  int* longer = arrayOf<int>({0, 0, 0});
  EXPECT_EQ(xar_compare(nullptr, nullptr, nullptr, nullptr), 0);
  EXPECT_LT(xar_compare(nullptr, a, nullptr, nullptr), 0);
  EXPECT_LT(xar_compare(a, b, compareInts, nullptr), 0);
  EXPECT_GT(xar_compare(b, a, nullptr, nullptr), 0);
  // The count decides before the elements do: three zeros come after {1, 2}.
  EXPECT_GT(xar_compare(longer, a, compareInts, nullptr), 0);
  EXPECT_EQ(xar_compare(a, a, compareInts, nullptr), 0);
  for (int** array : {&a, &b, &longer}) xar_free(array);
}

TEST(Merges, TakeEqualOnesFromTheFirst) {
  int* a = arrayOf<int>({1, 3});
  int* b = arrayOf<int>({2, 3, 5});
  const int** addresses = nullptr;
  int* marks = nullptr;
  EXPECT_EQ(merge_sorted_xarrays_ctx(a, b, compareInts, nullptr, &addresses, &marks), 4);
  EXPECT_EQ(valuesOf(addresses), (std::vector<const int*>{&a[0], &b[0], &a[1], &b[2]}));
  // The marks tell the origin: -1 for only the first array, 1 for only the second, 0 for both.
  EXPECT_EQ(valuesOf(marks), (Ints{-1, 1, 0, 1}));
  int* merged = nullptr;
  merge_sorted_xarray_values(a, b, compareInts, nullptr, &merged, nullptr);
  EXPECT_EQ(valuesOf(merged), (Ints{1, 2, 3, 5}));
  // Changes a, so the addresses of its elements had to be checked before.
  EXPECT_EQ(xar_sorted_union(&a, b, compareInts), 4);
  EXPECT_EQ(valuesOf(a), valuesOf(merged));
  int* none = nullptr;
  // A null array doesn't take over the elements of b.
  EXPECT_EQ(xar_sorted_union(&none, b, compareInts), 0);

  void** pointers = nullptr;
  EXPECT_EQ(merge_sorted_xarrays(addresses, nullptr, nullptr, &pointers), 4);
  // This function treats the elements as pointers and passes on the pointers themselves, not the
  // addresses of the places that hold them.
  EXPECT_EQ(pointers[1], addresses[1]);

  int** tableA = static_cast<int**>(har_alloc(sizeof(int), 1));
  int** tableB = static_cast<int**>(har_alloc(sizeof(int), 1));
  har_append(&tableA, xar_count(&a), a);
  har_append(&tableB, xar_count(&b), b);
  int** tableMerged = nullptr;
  int** tableMarks = nullptr;
  void*** tableAddresses = nullptr;
  EXPECT_EQ(
      merge_sorted_harray_values(&tableA, &tableB, compareInts, nullptr, &tableMerged, &tableMarks),
      4);
  EXPECT_EQ(valuesOf(tableMerged[0]), valuesOf(merged));
  // Since the union, a holds all of b's numbers. Only 1 is missing in b.
  EXPECT_EQ(valuesOf(tableMarks[0]), (Ints{-1, 0, 0, 0}));
  merge_sorted_harrays(&tableA, &tableB, compareInts, nullptr, &tableAddresses, nullptr);
  // The 5 is in both tables, and the address is the one in the first.
  EXPECT_EQ(tableAddresses[0][3], &tableA[0][3]);
  int_har_set_subtract(&tableA, &tableB);
  EXPECT_EQ(valuesOf(tableA[0]), (Ints{1}));
  for (int*** table : {&tableA, &tableB, &tableMerged, &tableMarks}) har_free(table);
  har_free(&tableAddresses);
  for (int** array : {&a, &b, &marks, &merged}) xar_free(array);
  xar_free(&addresses);
  xar_free(&pointers);
}

TEST(SortedSets, AnArrayWithItself) {
  int* a = arrayOf(Ints{1, 2, 2, 5});
  // The new element lies in the array that has to grow and shift for it, so its value must survive
  // that. The 1 permits a second 5.
  EXPECT_EQ(xar_sorted_insert(&a, compareInts, &a[3], nullptr, 1, nullptr), 1);
  EXPECT_EQ(valuesOf(a), (Ints{1, 2, 2, 5, 5}));
  EXPECT_EQ(int_array_remove_values(&a, a), 5);
  EXPECT_EQ(xar_count(&a), 0);
  xar_free(&a);
  a = arrayOf(Ints{1, 2, 2, 5});
  EXPECT_EQ(subtract_arrays(&a, a, compareInts, nullptr, nullptr), 0);
  EXPECT_EQ(xar_count(&a), 0);
  xar_free(&a);
}

// ---- Arrays that can't grow

// While this object exists, an array can have at most 4,095,992 bytes.
struct Limit {
  Limit() { memmgr_set_xar_limit(1); }
  // Also runs when a failed ASSERT leaves the test early, so that the limit can't affect later
  // tests.
  ~Limit() { memmgr_set_xar_limit(0); }
};

// Returns 600,000 numbers. One such array fits within the limit, two together don't.
Ints everySecond(int first) {
  // One array takes 2,400,000 bytes, two together 4,800,000. Starting at 0 and at 1 gives even and
  // odd numbers, which have nothing in common, so a union needs the full size of both.
  Ints values(600000);
  for (size_t i = 0; i < values.size(); i++) values[i] = first + 2 * static_cast<int>(i);
  return values;
}

TEST(FullArrays, KeepWhatTheyHold) {
  const Limit limit;
  const Ints before = everySecond(0);
  int *set = arrayOf(before), *other = arrayOf(everySecond(1));
  insert_sorted_int_set(&set, other);
  EXPECT_EQ(valuesOf(set), before);
  // Returns the count of the unchanged array.
  EXPECT_EQ(xar_sorted_union(&set, other, compareInts), 600000);
  EXPECT_EQ(valuesOf(set), before);
  int* marks = arrayOf<int>({7});
  const void** addresses = nullptr;
  // A failed merge returns 0 and leaves the earlier content of the marks alone.
  EXPECT_EQ(merge_sorted_xarrays_ctx(set, other, compareInts, nullptr, &addresses, &marks), 0);
  EXPECT_EQ(valuesOf(marks), Ints({7}));
  xar_free(&marks);
  xar_free(&addresses);

  // Fills the array up to the limit. The largest int keeps it sorted, and leaves no room for even
  // one more element.
  while (xar_append(&set, INT32_MAX)) {}
  const int value = -7;
  int32_t index = 0;
  EXPECT_EQ(int_set_insert(&set, value, 1, &index), 0);
  EXPECT_EQ(index, -1);
  EXPECT_EQ(xar_sorted_insert(&set, compareInts, &value, nullptr, 0, &index), 0);
  EXPECT_EQ(int_set_contains(set, value), 0);

  std::vector<double> own(300000), others(300000);
  // The numbers are 0.5 apart, more than the distance of 0.1. So none may be dropped, and 600,000
  // doubles would be needed, which is too much.
  for (size_t i = 0; i < own.size(); i++) others[i] = (own[i] = i) + 0.5;
  double* numbers = arrayOf(own);
  EXPECT_EQ(double_set_merge(&numbers, others.data(), others.size(), 0.1), 300000);
  EXPECT_EQ(valuesOf(numbers), own);

  const char* const old = "old";
  const std::vector<const char*> texts(600000, "new");
  char** array = nullptr;
  xar_set_strs(&old, 1, &array);
  // These pointers alone exceed the limit. The old content must not be given up before the new one
  // has its memory.
  xar_set_strs(texts.data(), texts.size(), &array);
  // Stops here on failure, because the next line reads the first element.
  ASSERT_EQ(xar_count(&array), 1);
  EXPECT_STREQ(array[0], "old");
  xar_free_ptrs(&array);
  xar_free(&set);
  xar_free(&other);
  xar_free(&numbers);
}

}  // namespace
