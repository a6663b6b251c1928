/*
 * Checks the sorts, binary searches, comparisons and array rotations of sort.h, partly against the
 * standard library and partly against results written out by hand. Elements that remember their
 * first position show where equal ones went, so a stable sort can be held to one exact order and
 * the other sorts to the exact steps of their algorithm. The std::mt19937 generators have fixed
 * seeds, so their input is the same in each run. Further tests pass empty lists, inconsistent
 * orders, and counts and sizes that must be refused.
 */
#include "toolkit/containers/sort.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>
#include <vector>

namespace {

// `place` is the position before sorting. The comparison of whole parts includes it, so two parts
// with equal keys that changed places make a test fail.
struct Part {
  int key, place;
  bool operator==(const Part&) const = default;
};

int byKey(const void* a, const void* b, void*) {
  return compare_int(static_cast<const Part*>(a)->key, static_cast<const Part*>(b)->key);
}

// Makes parts of which many have equal keys.
std::vector<Part> randomParts(int count, std::mt19937* random) {
  // The keys go from 0 to `count`, so -1 and `count` + 1 never occur. The tests use such keys as
  // missing ones.
  std::vector<Part> parts(count);
  for (int i = 0; i < count; i++) parts[i] = {static_cast<int>((*random)() % (count + 1)), i};
  return parts;
}

std::vector<Part> stablySorted(std::vector<Part> parts) {
  std::stable_sort(parts.begin(), parts.end(),
                   [](const Part& a, const Part& b) { return a.key < b.key; });
  return parts;
}

}  // namespace

TEST(Sort, KeepsEqualElementsInTheirOrderWhenAsked) {
  std::mt19937 random(5);
  for (int count : {0, 1, 2, 8, 9, 10, 100, 5000}) {
    std::vector<Part> parts = randomParts(count, &random);
    const std::vector<Part> expected = stablySorted(parts);
    std::vector<Part*> pointers;
    for (Part& part : parts) pointers.push_back(&part);
    // The pointers are sorted first, because they point into `parts`. Once the array itself is
    // sorted, they lead to other elements.
    sort_ptr_values_stable(count, byKey, pointers.data());
    for (int i = 0; i < count; i++) ASSERT_EQ(*pointers[i], expected[i]);
    sort_array_stable(count, byKey, parts.data(), sizeof(Part));
    ASSERT_EQ(parts, expected);
  }
}

// The other sorts may change the order of equal elements, but always in the same way, given by the
// steps of the algorithm.
TEST(Sort, PutsEqualElementsWhereTheStepsLead) {
  const std::vector<int> keys = {2, 0, 1, 2, 1, 0, 2, 2, 1, 0, 0, 1, 2, 1, 1, 0, 2, 0, 1, 2};
  std::vector<Part> parts;
  for (int key : keys) parts.push_back({key, static_cast<int>(parts.size())});
  sort_array_ctx(parts.size(), byKey, parts.data(), sizeof(Part), nullptr);
  std::vector<int> places;
  for (const Part& part : parts) places.push_back(part.place);
  // The keys 0 stood at 1, 5, 9, 10, 15 and 17. A stable sort would keep them in that order, but
  // here 17 comes first.
  EXPECT_EQ(places,
            (std::vector{17, 15, 10, 9, 5, 1, 14, 13, 11, 2, 8, 18, 4, 0, 16, 19, 12, 3, 7, 6}));

  // With a gap of 2, positions 0 and 2 are exchanged, then 2 and 4; the gap 1 does the rest.
  std::vector<int> values = {1, 1, 0, 1, 0};
  std::vector<int> order(values.size());
  // The values become 0 1 1 1 0, then 0 1 0 1 1 and last 0 0 1 1 1. The indices go along from 0 1
  // 2 3 4 to 2 1 0 3 4, then 2 1 4 3 0 and last 2 4 1 3 0.
  sort_int_array_with_index(values.data(), values.size(), order.data());
  EXPECT_THAT(values, testing::ElementsAre(0, 0, 1, 1, 1));
  EXPECT_THAT(order, testing::ElementsAre(2, 4, 1, 3, 0));
}

// Small and large values in turn. Shell's sort would need 300 million steps for them, so the other
// algorithm takes over, which keeps the order of equal values.
TEST(Sort, PlacesValuesThatAlternate) {
  constexpr int kCount = 50000;
  std::vector<int> values(kCount), order(kCount);
  // Gives 0, 50000, 1, 50001 and so on up to 24999, 74999, so no value occurs twice.
  for (int i = 0; i < kCount; i++) values[i] = (i % 2 ? kCount : 0) + i / 2;
  const std::vector<int> before = values;
  sort_int_array_with_index(values.data(), kCount, order.data());
  EXPECT_TRUE(std::is_sorted(values.begin(), values.end()));
  for (int i = 0; i < kCount; i++) ASSERT_EQ(before[order[i]], values[i]);
}

// Two sorted lists, one after the other. Insertion sort would need 100 million comparisons.
TEST(Sort, NeedsFewComparisonsForValuesThatRiseAndFall) {
  std::vector<int> values(20000);
  for (int i = 0; i < 20000; i++) values[i] = std::min(i, 20000 - i);
  int comparisons = 0;
  const auto compare = [](const void* a, const void* b, void* counter) {
    ++*static_cast<int*>(counter);
    return compare_int_ptr(a, b);
  };
  sort_array_ctx(values.size(), compare, values.data(), sizeof(int), &comparisons);
  EXPECT_TRUE(std::is_sorted(values.begin(), values.end()));
  // 20000 times log2(20000) is about 286,000. The limit leaves ten times as much, but is far below
  // quadratic effort.
  EXPECT_LT(comparisons, 3000000);
}

TEST(Sort, ReachesElementsThroughAFunction) {
  // Both arrays are static because a lambda without captures, which can serve as a plain function,
  // can't reach ordinary local variables. The sort moves the pointers in `slots`, not the numbers.
  static int values[] = {3, 1, 2};
  static void* slots[] = {&values[0], &values[1], &values[2]};
  sort_by_accessor(3, compare_int_ptr, [](int32_t index) { return &slots[index]; });
  EXPECT_THAT(slots, testing::ElementsAre(&values[1], &values[2], &values[0]));
}

TEST(Sort, TellsWhereElementsCameFrom) {
  std::mt19937 random(6);
  std::vector<Part> parts = randomParts(300, &random);
  const std::vector<Part> expected = stablySorted(parts);
  const auto compare = [](const void* a, const void* b) { return byKey(a, b, nullptr); };
  std::vector<void*> pointers;
  for (Part& part : parts) pointers.push_back(&part);

  void** addresses = nullptr;
  // This call leaves `pointers` unchanged and makes a new array, which has to be freed. So
  // pointers[i] is still &parts[i], and the index found below is valid for `parts` too.
  sort_ptrs_to_elements(pointers.size(), compare, pointers.data(), &addresses);
  ASSERT_EQ(xar_count(&addresses), 300);
  EXPECT_EQ(pointers[7], &parts[7]);
  const int32_t found = bsearch_ptr_to_index(300, compare, &parts[7], pointers.data(), addresses);
  ASSERT_GE(found, 0);
  EXPECT_EQ(parts[found].key, parts[7].key);
  const Part missing = {-1, 0};
  EXPECT_EQ(bsearch_ptr_to_index(300, compare, &missing, pointers.data(), addresses), -1);
  xar_free(&addresses);

  int32_t* order = nullptr;
  // Here the pointers themselves are sorted, and order[i] is the old index of the pointer that is
  // now at i.
  sort_ptrs_with_index(pointers.size(), compare, pointers.data(), &order);
  for (int i = 0; i < 300; i++) {
    ASSERT_EQ(static_cast<Part*>(pointers[i])->key, expected[i].key);
    ASSERT_EQ(pointers[i], &parts[order[i]]);
  }
  xar_free(&order);
}

// Inconsistent comparisons: with a tolerance, "equal" isn't transitive; NaN equals nothing; one of
// the comparisons ignores its arguments.
TEST(Sort, SurvivesOrdersThatAreNone) {
  std::mt19937 random(5);
  double tolerance = 0.3;
  btkCompareWith* const orders[] = {
      compare_double_tol,
      [](const void*, const void*, void*) { return -1; },
      [](const void*, const void*, void*) { return static_cast<int>(rand() % 3) - 1; },
  };
  for (int round = 0; round < 2000; round++) {
    std::vector<double> values(random() % 80);
    // About one value in nine is NaN. The others lie between -1 and 0.998, close enough for the
    // tolerance of 0.3 to call many of them equal.
    for (double& value : values) value = random() % 9 ? random() % 1000 / 500.0 - 1 : NAN;
    if (!values.empty()) values[0] = -0.0;
    std::vector<double> sorted = values;
    sort_array_ctx(values.size(), orders[round % 3], sorted.data(), sizeof(double), &tolerance);
    sort_double_array(values.size(), values.data());
    // NaN has to come after the numbers. The last check compares only the numbers, because NaN
    // isn't equal to itself.
    const auto numbers =
        std::partition_point(values.begin(), values.end(), [](double x) { return !std::isnan(x); });
    ASSERT_TRUE(std::is_sorted(values.begin(), numbers));
    ASSERT_TRUE(std::all_of(numbers, values.end(), [](double x) { return std::isnan(x); }));
    sort_double_array(sorted.size(), sorted.data());  // no value may get lost
    ASSERT_TRUE(std::equal(values.begin(), numbers, sorted.begin()));
  }
}

TEST(Sort, RefusesWhatDoesntFit) {
  int values[] = {3, 1, 2};
  void* twice[] = {&values[1], &values[1], &values[0]};
  ORDER_ARRAY(3, values, twice, sizeof(int));
  void* between[] = {&values[1], reinterpret_cast<char*>(values) + 1, &values[0]};
  ORDER_ARRAY(3, values, between, sizeof(int));
  const auto compare = [](const void* a, const void* b) { return compare_int_ptr(a, b); };
  sort_array(-1, compare, values, sizeof(int));
  sort_array(3, compare, values, 0);
  sort_array(3, compare, values, -4);
  EXPECT_THAT(values, testing::ElementsAre(3, 1, 2));

  void* order[] = {&values[1], &values[2], &values[0]};
  ORDER_ARRAY(3, values, order, sizeof(int));
  EXPECT_THAT(values, testing::ElementsAre(1, 2, 3));
  // This pointer was &values[0], the address of 3. It now names the new position of 3.
  EXPECT_EQ(order[2], &values[2]);
}

TEST(Search, FindsElementsAndTheirPlaces) {
  std::mt19937 random(7);
  for (int count : {0, 1, 2, 9, 100, 5000}) {
    const std::vector<Part> parts = stablySorted(randomParts(count, &random));
    for (int key = -1; key < count + 2; key += 1 + count / 50) {
      const Part wanted = {key, 0};
      int32_t index = -1;
      const auto [low, high] =
          std::equal_range(parts.begin(), parts.end(), wanted,
                           [](const Part& a, const Part& b) { return a.key < b.key; });
      const bool isFound = binary_search_array_ctx(count, byKey, sizeof(Part), &wanted,
                                                   parts.data(), &index, nullptr);
      ASSERT_EQ(isFound, low != high);
      // If the key is missing, `low` equals `high`, so the two limits allow only the place where
      // the key would be inserted.
      ASSERT_GE(index, low - parts.begin());
      ASSERT_LE(index, isFound ? high - parts.begin() - 1 : high - parts.begin());
    }
  }
  const int32_t equal[] = {4, 4, 4, 4};  // the first one that the search compares
  EXPECT_EQ(bsearch_int_array(4, equal, 4), 1);
  // Read as a signed number, UINT64_MAX would be -1 and come before 1.
  const uint64_t large[] = {1, UINT64_MAX};
  EXPECT_EQ(bsearch_u64_array(large, 2, UINT64_MAX), 1);
}

TEST(Search, WorksWithinTolerances) {
  const double values[] = {0, 1, 2};
  int32_t index = -1;
  // With 0 as the tolerance, a distance of 5e-10 still counts as equal, but 0.01 doesn't.
  EXPECT_EQ(bsearch_double_tol(3, values, 1 + 5e-10, 0, &index), 1);
  EXPECT_EQ(index, 1);
  EXPECT_EQ(bsearch_double_tol(3, values, 1.01, 0, &index), 0);
  EXPECT_EQ(index, 2);
  EXPECT_EQ(bsearch_double_tol(3, values, NAN, 0, nullptr), 0);

  const struct {
    double x;
    int32_t interval;
  } intervals[] = {{-0.5, -1}, {0, 0}, {0.5, 0}, {1.5, 1}, {2.5, 2}};
  for (const auto& [x, interval] : intervals) {
    EXPECT_EQ(find_interval_double(3, values, x), interval) << x;
  }
  EXPECT_EQ(find_interval_double(0, values, 1), -1);

  double points[][3] = {{1, 1, 0}, {0, 5, 0}, {1, 0, 9}};
  sort_triples_tol(3, points, nullptr, 0.1);
  const double key[] = {1.05, 0.95, 0.01};
  // The sorted triples are {0, 5, 0}, {1, 0, 9} and {1, 1, 0}. The key is at most 0.05 away from
  // the last one, which 0.1 allows and 0.01 doesn't.
  EXPECT_EQ(bsearch_triples_tol(3, points, key, 0.1, &index), 1);
  EXPECT_EQ(index, 2);
  EXPECT_EQ(bsearch_triples_tol(3, points, key, 0.01, &index), 0);
}

TEST(Compare, KeepsTheOrderOfNumbersFarApart) {
  const int32_t least = INT32_MIN, most = INT32_MAX;
  // The difference of these numbers doesn't fit into 32 bits, so the comparison can't just
  // subtract.
  EXPECT_LT(compare_int_ptr(&least, &most), 0);
  EXPECT_LT(compare_u64(1, UINT64_MAX), 0);
  const double x = 0, y = 1e-9;
  double tolerance = 1e-9;
  EXPECT_EQ(compare_double_eps(&x, &y), 0);
  // A difference that reaches the given tolerance no longer counts as equal here.
  EXPECT_LT(compare_double_tol(&x, &y, &tolerance), 0);

  const int32_t a[] = {1, 2, 3}, b[] = {1, 3};
  EXPECT_LT(compare_int_arrays(a, 3, b, 2), 0);
  EXPECT_GT(compare_int_arrays(a, 3, a, 2), 0);
  EXPECT_TRUE(is_proper_prefix_int(a, 2, a, 3));
  EXPECT_FALSE(is_proper_prefix_int(a, 3, a, 3));
  // Bytes count as signed: 0xFF is -1 and comes before 'a', unlike with memcmp.
  EXPECT_LT(compare_bytes("\xFF", "a", 1), 0);
}

TEST(Memory, IsTurned) {
  for (int first = 0; first < 5; first++) {
    std::string text = "abcde";
    std::string expected = text.substr(first) + text.substr(0, first);
    // Turns to the left: with `first` = 2, abcde becomes cdeab. Turning by 0 also succeeds, but
    // turning by the whole length or a negative number is refused below.
    EXPECT_EQ(rotate_array(text.data(), 1, first, 5), 1);
    EXPECT_EQ(text, expected);
    reverse_array(text.data(), 5, 1);
    std::reverse(expected.begin(), expected.end());
    EXPECT_EQ(text, expected);
  }
  char text[] = "ab";
  EXPECT_EQ(rotate_array(text, 1, 2, 2), 0);
  EXPECT_EQ(rotate_array(text, 1, -1, 2), 0);
  EXPECT_STREQ(text, "ab");
}
