// Tests of arrays that belong to their callers: with a count, of bits, of numbers, of pointers, and
// sorted ones.
#include <gtest/gtest.h>

#include <cstdlib>
#include <numeric>
#include <set>
#include <vector>

#include "toolkit/containers/bit_array.h"
#include "toolkit/containers/counted_array.h"
#include "toolkit/containers/int_arrays.h"
#include "toolkit/containers/pointer_arrays.h"
#include "toolkit/containers/sorted_array.h"
#include "toolkit/memory/array.h"
#include "toolkit/test_child.h"

namespace {

using Numbers = std::vector<int32_t>;

// The address is passed because appending may move the array. The caller owns the result and has
// to free it, for example with taken.
int32_t* arrayOf(const Numbers& numbers) {
  int32_t* array = static_cast<int32_t*>(xar_alloc(0, sizeof(int32_t), 4));
  for (const int32_t number : numbers) xar_append(&array, number);
  return array;
}

// Copies the elements and frees the array, so the caller's pointer must not be used afterwards.
Numbers taken(int32_t* array) {
  const auto elements = xar_elements(array);
  const Numbers numbers(elements.begin(), elements.end());
  xar_free(&array);
  return numbers;
}

TEST(CountedArray, InsertsAndDeletes) {
  int32_t values[6] = {1, 2, 3, -1, -1, -1};
  int32_t count = 3;
  // Without data the new elements are zeroed. The sixth value stays -1 because only five are in
  // use; the caller must provide enough room, as the function knows just the count.
  EXPECT_EQ(arr_insert(values, 4, &count, 3, 2, nullptr), values + 3);
  EXPECT_EQ(count, 5);
  EXPECT_EQ(Numbers(values, values + 6), Numbers({1, 2, 3, 0, 0, -1}));
  const int32_t added = 9;
  arr_insert(values, 4, &count, 0, 1, &added);
  EXPECT_EQ(Numbers(values, values + 6), Numbers({9, 1, 2, 3, 0, 0}));

  int32_t saved[2];
  // Removes 1 and 2 from {9, 1, 2, 3, 0, 0} and copies them to saved before the rest moves up.
  EXPECT_EQ(arr_delete(values, 4, &count, 1, 2, saved), values + 1);
  EXPECT_EQ(saved[1], 2);
  EXPECT_EQ(count, 4);
  EXPECT_EQ(Numbers(values, values + 4), Numbers({9, 3, 0, 0}));
  // The source is {9, 3}. Opening the gap at index 1 moves the 3 to index 3, and the insertion
  // must still copy the 3 and not what lies in its old place.
  arr_insert(values, 4, &count, 1, 2, values);  // the second of them is moved by the insertion
  EXPECT_EQ(Numbers(values, values + 6), Numbers({9, 9, 3, 3, 0, 0}));
}

void deleteTooMany() {
  int32_t values[3] = {};
  int32_t count = 3;
  // Two elements from index 2 would end at 4, past the count of 3.
  arr_delete(values, 4, &count, 2, 2, nullptr);
}
void insertFromItself() {
  int32_t values[4] = {};
  int32_t count = 3;
  // Here the source starts behind the insertion index, which is refused, while a source that
  // starts before it is accepted above.
  arr_insert(values, 4, &count, 1, 1, values + 2);
}
// The prefix DISABLED_ keeps these two out of a normal run, which they would end. The next test
// starts them by name in a child process and reads its output.
TEST(CountedArray, DISABLED_deleteTooMany) { deleteTooMany(); }
TEST(CountedArray, DISABLED_insertFromItself) { insertFromItself(); }
TEST(CountedArray, WrongCallsEndTheProcess) {
  const ChildResult deleted = runChild("CountedArray.DISABLED_deleteTooMany");
  EXPECT_NE(deleted.output.find("arr_delete:  wrong call."), std::string::npos) << deleted.output;
  EXPECT_NE(deleted.status, 0);
  const ChildResult inserted = runChild("CountedArray.DISABLED_insertFromItself");
  EXPECT_NE(inserted.output.find("arr_insert:  bad data pointer."), std::string::npos);
}

TEST(CountedArray, SwapsMemory) {
  std::vector<uint8_t> a(2500, 1), b(2500, 2);
  // The last byte differs from the others, so a swap that misses the end is noticed.
  a[2499] = 7;
  const auto formerA = a, formerB = b;
  swap_memory(a.data(), b.data(), 2500);
  EXPECT_EQ(a, formerB);
  EXPECT_EQ(b, formerA);
}

TEST(BitArray, HoldsSetsOfNumbers) {
  uint32_t words[2] = {}, others[2] = {};
  // The list ends with -1. Bits 1 and 5 give 0x22, then 99 is outside the 64 bits and ends the
  // call before 7 is set.
  EXPECT_FALSE(bit_array_set_list(words, 2, 1, 5, 99, 7, -1));
  EXPECT_EQ(words[0], 0x22u);  // stopped at the bit that doesn't exist
  EXPECT_FALSE(bit_array_test(words, 1, 32));
  EXPECT_FALSE(bit_array_test(words, 1, -1));
  EXPECT_FALSE(bit_array_test_and_set(words, 2, 63));
  EXPECT_TRUE(bit_array_test_and_set(words, 2, 63));
  EXPECT_EQ(words[1], 0x80000000u);
  // Unlike in bit_array_set_list, a number out of range is skipped here and 5 is still found.
  EXPECT_TRUE(bit_array_any_of(words, 2, 0, 99, 5, -1));
  EXPECT_FALSE(bit_array_any_of(words, 2, 0, 2, -1));

  // The words hold 1, 5 and 63, the others 5 and 6. They share 5, but 6 is missing until the
  // union; removing the others then leaves 1 and 63.
  bit_array_set_list(others, 2, 5, 6, -1);
  EXPECT_TRUE(bit_array_intersects(words, others, 2));
  EXPECT_FALSE(bit_array_contains(words, others, 2));
  EXPECT_TRUE(bit_array_or(words, others, 2));
  EXPECT_TRUE(bit_array_contains(words, others, 2));
  bit_array_and_not(words, others, 2);
  EXPECT_FALSE(bit_array_intersects(words, others, 2));
  EXPECT_TRUE(bit_array_test_and_clear(words, 2, 1));
  EXPECT_TRUE(bit_array_clear_list(words, 2, 63, -1));
  EXPECT_FALSE(bit_array_any(words, 2));
  bit_array_fill(words, 2);
  bit_array_and(words, others, 2);
  EXPECT_TRUE(bit_array_equal(words, others, 2));
  EXPECT_FALSE(bit_array_copy(words, nullptr, 2));
  EXPECT_EQ(bit_array_words(0), 0);
  EXPECT_EQ(bit_array_words(32), 1);
  EXPECT_EQ(bit_array_words(33), 2);
}

TEST(BitFlags, CountFromOne) {
  // Flag n is bit n - 1, so flags 1, 4 and 32 give 0x80000009. Flag 33 doesn't exist and changes
  // nothing.
  uint32_t word = 0;
  bit_flag_set(&word, 1);
  bit_flag_set(&word, 32);
  bit_flag_toggle(&word, 4);
  bit_flag_set(&word, 33);
  EXPECT_EQ(word, 0x80000009u);
  // Keeping 32 flags must change nothing. It is an edge case because shifting a 32-bit value by 32
  // is undefined in C++.
  bit_flags_keep_low(&word, 32);
  EXPECT_TRUE(bit_flag_test(word, 32));
  bit_flags_keep_low(&word, 3);
  EXPECT_EQ(word, 1u);
  bit_flags_keep_low(&word, 0);
  EXPECT_EQ(word, 0u);
}

TEST(IntArrays, AreSets) {
  // Negative numbers are dropped along with duplicates, but 0 is kept.
  const std::pair<Numbers, Numbers> cases[] = {
      {{3, -1, 3, 0, -5}, {0, 3}}, {{-2}, {}}, {{1, 2}, {1, 2}}, {{}, {}}};
  for (const auto& [numbers, expected] : cases) {
    int32_t* array = arrayOf(numbers);
    int_xar_sort_unique(&array);
    EXPECT_EQ(taken(array), expected);
  }
  int32_t* a = arrayOf({3, 1});
  int32_t* b = arrayOf({1, 4, 4});
  // The union has the three elements 1, 3 and 4, so index 2 is valid below and 3 isn't. It must
  // come before a is stored in arrays, since it may move a.
  int_xar_union(&a, b);
  EXPECT_TRUE(int_xar_contains(&a, 4));
  int32_t** arrays = static_cast<int32_t**>(xar_alloc(0, 8, 1));
  xar_append(&arrays, a);
  xar_append(&arrays, b);
  int32_t outer = -1;
  // Both arrays contain 4. The first one wins, and the result is the index within it.
  EXPECT_EQ(int_xars_find(arrays, 4, &outer), 2);
  EXPECT_EQ(outer, 0);
  EXPECT_EQ(int_xars_find_equal(arrays, b), 1);
  EXPECT_EQ(check_xar_access(&a, 2), 0);
  for (const int32_t index : {-1, 3}) EXPECT_EQ(check_xar_access(&a, index), 26);
  // This frees a and b too, so they must not be freed again.
  xar_of_xars_free(&arrays);
  EXPECT_EQ(check_xar_access(&arrays, 0), 26);
}

TEST(IntArrays, DifferInOrder) {
  int32_t* a = arrayOf({1, 2, 3});
  int32_t* b = arrayOf({2, 4, 3});
  int32_t *onlyA, *onlyB;
  // The limits of -1 select whole arrays. Only 1, at index 0 of a, and 4, at index 1 of b, have no
  // partner. The output for b comes before the one for a.
  EXPECT_EQ(int_xar_diff_indexes(a, b, -1, -1, &onlyB, &onlyA), 2);
  EXPECT_EQ(taken(onlyA), Numbers({0}));
  EXPECT_EQ(taken(onlyB), Numbers({1}));
  // Only the first two elements of a take part, so the 3 in b has no partner either. With the 1 in
  // a, that makes three differences.
  EXPECT_EQ(int_xar_diff(a, b, 2, 3, &onlyB, nullptr), 3);
  EXPECT_EQ(taken(onlyB), Numbers({4, 3}));
  EXPECT_EQ(int_xar_diff(nullptr, nullptr, -1, -1, nullptr, nullptr), 0);
  xar_free(&a);
  xar_free(&b);
}

TEST(PointerArrays, DoNotOwnThem) {
  int x, y, z;
  void** array = nullptr;
  for (void* pointer : {&x, &y, &x}) ptr_xar_add_unique(pointer, &array);
  EXPECT_EQ(xar_count(&array), 2);
  EXPECT_EQ(ptr_xar_find(&x, array), 1);
  EXPECT_EQ(ptr_xar_find(&z, array), 0);
  EXPECT_EQ(ptr_xar_remove(&z, &array), 4);
  void** other = nullptr;
  ptr_xar_add_unique(&x, &other);
  EXPECT_EQ(ptr_xar_subtract(&array, other), 1);
  EXPECT_EQ(array[0], &y);
  // Clearing keeps the element and sets it to null, so the array still has a length of 1 but no
  // set pointer.
  EXPECT_EQ(ptr_xar_clear(array), 1);
  EXPECT_EQ(ptr_xar_count_set(array), 0);
  EXPECT_EQ(ptr_xar_first_set(array), -1);
  EXPECT_EQ(ptr_xar_first_set(other), 0);
  xar_free_if_set(&array);
  // The first call left a null pointer, so this one does nothing.
  xar_free_if_set(&array);
  xar_free(&other);
}

TEST(PointerArrays, TablesCountAcrossTheirArrays) {
  // A visitor is a plain function, so the lambdas can't capture anything. They can use a static
  // variable, which is reset below because it outlives a run of the test.
  static int visits;
  int values[3];
  void*** table = static_cast<void***>(har_alloc(sizeof(void*), 4));
  for (int& value : values) {
    void* pointer = &value;
    har_append(&table, 1, &pointer);
  }
  int32_t outer, inner;
  EXPECT_TRUE(ptr_har_find(table, &values[2], &outer, &inner));
  EXPECT_EQ(inner, 2);
  EXPECT_TRUE(ptr_har_remove(&table, &values[1]));
  EXPECT_FALSE(ptr_har_remove(&table, &values[1]));
  EXPECT_FALSE(ptr_har_find(table, &values[1], &outer, &inner));
  EXPECT_EQ(inner, -1);
  visits = 0;
  ptr_har_clear_with(&table, [](void*) { visits++; });
  EXPECT_EQ(har_count(&table), 0);
  ptr_har_free_with(&table, [](void*) { visits++; });
  // Clearing visits the two pointers that are left, and freeing the emptied table visits none.
  EXPECT_EQ(visits, 2);
}

TEST(SortedArray, IsASet) {
  int32_t* array = nullptr;
  const int32_t first = 1;
  EXPECT_EQ(sorted_xar_index(&array, &first, compare_int_ptr), -1);
  array = arrayOf({});
  std::set<int32_t> expected;
  for (int32_t i = 0; i < 500; i++) {
    // The numbers repeat after 101 steps. As 101 isn't a multiple of 3, a number added in one pass
    // may be removed in another, so both calls meet present and absent numbers.
    const int32_t number = i * 37 % 101;
    if (i % 3 == 0) {
      EXPECT_EQ(sorted_xar_remove(&array, &number, compare_int_ptr), expected.erase(number) == 1);
    } else {
      // The result is true if the number was already there, the opposite of what std::set reports.
      EXPECT_EQ(sorted_xar_add(&array, &number, compare_int_ptr), !expected.insert(number).second);
      EXPECT_TRUE(sorted_xar_contains(&array, &number, compare_int_ptr));
    }
  }
  EXPECT_EQ(taken(array), Numbers(expected.begin(), expected.end()));
}

}  // namespace

TEST(Flags, AreComparedAsSigned) {
  EXPECT_EQ(flags_any(3, 1), 1);
  // The common bits include the sign bit, so the value is negative and doesn't count as greater
  // than 0.
  EXPECT_EQ(flags_any(0x80000001, 0x80000001), 0);
  EXPECT_EQ(flags_all(0, 8), 1);
  // The first argument holds the required flags: 3 needs two bits, and 1 has just one of them.
  // Without required flags the result is 1.
  EXPECT_EQ(flags_all(3, 1), 0);
  uint32_t word = 6;
  // The result is the former word: 6 is returned while clearing the bits of 3 leaves 4.
  EXPECT_EQ(flags_set(&word, 3, 0), 6u);
  EXPECT_EQ(flags_set(&word, 1, 1), 4u);
  EXPECT_EQ(word, 5u);
  // Bits count from one here, so 0 can mean that no bit is set.
  EXPECT_EQ(lowest_bit_index(0), 0);
  EXPECT_EQ(lowest_bit_index(8), 4);
  EXPECT_EQ(lowest_bit_index(0x80000000), 32);
}
