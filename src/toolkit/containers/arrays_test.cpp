/*
 * Checks the array functions on small arrays whose expected contents are written out, and on
 * tables large enough to need several inner arrays. Helpers turn arrays into vectors, so that
 * contents can be compared at once. Most tests reuse their arrays from step to step, so a later
 * expectation depends on the calls before it. Each test also frees what it made, through the
 * functions under test where the elements are owned.
 */
#include "toolkit/containers/arrays.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "toolkit/containers/test_arrays.h"
#include "toolkit/memory/array.h"
#include "toolkit/text/copies.h"

namespace {

// Makes an array that owns its texts; "" stands for null. The leak checker notices texts that
// aren't released.
char** textsOf(const std::vector<std::string>& texts) {
  char** array = arrayOf<char*>({});
  for (const std::string& text : texts) {
    xar_append(&array, text.empty() ? nullptr : str_dup(text.c_str()));
  }
  return array;
}

// The reverse of textsOf. A null element and an empty text both become "", so the two can't be
// told apart in the result.
std::vector<std::string> stringsOf(char** array) {
  std::vector<std::string> texts;
  for (const char* text : xar_elements(array)) texts.push_back(text ? text : "");
  return texts;
}

void* copyText(void* text) { return str_dup(static_cast<char*>(text)); }

using Strings = std::vector<std::string>;

TEST(Arrays, AreCopied) {
  int* from = arrayOf<int>({1, 2, 3});
  int* to = nullptr;
  xar_copy_into(&from, sizeof(int), 1, &to);
  EXPECT_EQ(valuesOf(to), (std::vector{1, 2, 3}));
  // The 2 is the number of elements to take away, so one of the three is left.
  xar_shrink(&from, 2);
  xar_copy_into(&from, sizeof(int), 1, &to);
  EXPECT_EQ(valuesOf(to), (std::vector{1}));
  xar_copy_into(&from, 8, 1, &to);  // elements of another size
  EXPECT_EQ(valuesOf(to), (std::vector{1}));

  int* const first = from;
  xar_copy_new(&from, sizeof(int), 1, &from);
  EXPECT_NE(from, first);
  // xar_copy_new replaced the address in `from` without freeing the old array, so it is freed
  // through this variable.
  int* rest = first;
  xar_free(&rest);

  // `from` and `to` have one element each and the null array adds none, which makes 2. The outer
  // array now owns both, and xar_free_nested frees them with it.
  int** arrays = arrayOf<int*>({from, nullptr, to});
  EXPECT_EQ(xar_concat_all(arrays, &rest), 2);
  xar_free_nested(&arrays);
  xar_free(&rest);

  int32_t count = 0;
  int_array_to_xar(nullptr, 0, &rest, &count);
  EXPECT_EQ(rest, nullptr);
  const int32_t values[] = {4, 5};
  int_array_to_xar(values, 2, &rest, &count);
  EXPECT_EQ(valuesOf(rest), (std::vector{4, 5}));
  EXPECT_EQ(count, 2);
  xar_free(&rest);
}

TEST(Arrays, TakeARangeOfATable) {
  // One inner array holds at most this many elements, so 10 more make the table use a second one.
  const int full = xar_max_count(sizeof(int));
  int** table = static_cast<int**>(har_alloc(sizeof(int), 100));
  std::vector<int> values(full + 10);
  for (int i = 0; i < full + 10; i++) values[i] = i;
  har_append(&table, values.size(), values.data());
  // The first range crosses the border between the two inner arrays, and the last one starts right
  // behind the end of the table.
  const struct {
    int first, count, reserve;
    std::vector<int> result;
  } cases[] = {{full - 2, 4, 0, {full - 2, full - 1, full, full + 1}},
               {full + 8, 5, 1, {full + 8, full + 9}},  // there are only two more elements
               {full + 10, 1, 0, {}}};
  for (const auto& c : cases) {
    int* range = static_cast<int*>(har_range_to_xar(&table, c.first, c.count, c.reserve));
    EXPECT_EQ(valuesOf(range), c.result);
    xar_free(&range);
  }
  EXPECT_EQ(har_range_to_xar(&table, 0, 0, 0), nullptr);
  // A single array can't hold one element more than `full`, so the request is refused as a whole.
  EXPECT_EQ(har_range_to_xar(&table, 0, full + 1, 0), nullptr);
  har_free(&table);
}

TEST(OwnedElements, AreCopiedAndReleased) {
  char** texts = textsOf({"a", "", "b"});
  char** copy = static_cast<char**>(xar_dup_ptr_elements(texts, copyText));
  xar_append_copies(&copy, 2, reinterpret_cast<void**>(texts), copyText);
  // Inserts a copy of its own element.
  xar_insert_copies(&copy, 1, 1, reinterpret_cast<void**>(copy), copyText);
  EXPECT_EQ(xar_concat_copies(&copy, texts, copyText), 3);
  // The first copy gives a, "", b. Appending two adds a, "", the insertion puts another a at index
  // 1, and the concatenation adds a, "", b, which makes 9 elements.
  EXPECT_EQ(stringsOf(copy), (Strings{"a", "a", "", "b", "a", "", "a", "", "b"}));
  // Removes the indexes 1 to 6, so that the elements 0, 7 and 8 are left.
  xar_remove_ptrs(&copy, 1, 6);
  EXPECT_EQ(stringsOf(copy), (Strings{"a", "", "b"}));

  // Two bytes are enough for a text of one letter and its final zero.
  char** blocks = static_cast<char**>(xar_copy_blocks(texts, 2));
  EXPECT_EQ(stringsOf(blocks), stringsOf(texts));
  // From here on `arrays` owns the three arrays and their texts, and one call at the end frees
  // them all.
  char*** arrays = arrayOf<char**>({texts, copy, blocks});
  char*** deep = static_cast<char***>(xar_copy_xars(arrays, copyText));
  EXPECT_EQ(stringsOf(deep[2]), stringsOf(texts));
  const auto release = [](void* variable) { freemem_and_null(static_cast<void**>(variable)); };
  xar_free_ptr_arrays(&arrays, release);
  xar_free_ptr_arrays(&deep, release);
}

TEST(OwnedElements, AreNewOrReset) {
  char** texts = nullptr;
  const auto create = [](void*) { return getmem(8); };
  // The text takes 6 bytes with its final zero, which fits in the 8 bytes of each block.
  const auto reset = [](void* block) { strcpy(static_cast<char*>(block), "reset"); };
  xar_ptr_alloc_or_resize(&texts, 3, 1, create, reset);
  EXPECT_EQ(xar_count(&texts), 3);
  xar_ptr_alloc_or_resize(&texts, 1, 1, create, reset);
  xar_ptr_alloc_or_resize(&texts, 2, 1, create, reset);
  // Element 0 stayed through both later calls and was reset, while element 1 was freed by the
  // second call and created anew by the third.
  EXPECT_EQ(stringsOf(texts), (Strings{"reset", ""}));
  xar_free_ptrs(&texts);
}

TEST(TextArrays, TakeTextsOfTheirOwn) {
  char** texts = nullptr;
  const char* const source[] = {"one", nullptr, "three"};
  xar_set_strs(source, 3, &texts);
  EXPECT_EQ(stringsOf(texts), (Strings{"one", "", "three"}));
  xar_set_strs(texts + 1, 2, &texts);  // its own last elements
  EXPECT_EQ(stringsOf(texts), (Strings{"", "three"}));
  resize_string_xarray(&texts, 1);
  resize_string_xarray(&texts, 2);
  // The shorter array lost "three", and growing it again gives a null element, not the old text.
  EXPECT_EQ(stringsOf(texts), (Strings{"", ""}));
  xar_free_ptrs(&texts);

  char16_t** wide = nullptr;
  strs_to_wstr_xar(source, 3, &wide);
  xar_append_str(&wide, u"four", 1);
  char16_t** copy = nullptr;
  xar_copy_wstrs(&wide, &copy, 1);
  xar_free_ptrs(&wide);
  // `wide` is filled anew with the texts 2 and 3 of the copy, "three" and "four".
  xar_copy_wstr_range(&copy, &wide, 1, 2, 3);
  wstrs_to_str_xar(wide, 2, &texts);
  EXPECT_EQ(stringsOf(texts), (Strings{"three", "four"}));
  xar_free_ptrs(&texts);
  xar_free_ptrs(&wide);
  xar_copy_wstr_range(&copy, &wide, 1, 2, 4);  // there is no text 4
  EXPECT_EQ(wide, nullptr);
  xar_free_ptrs(&copy);
}

// The difference can't overflow, because the values in these tests lie between 0 and 99999.
int compareInts(const void* a, const void* b) {
  return *static_cast<const int*>(a) - *static_cast<const int*>(b);
}

TEST(Order, MovesOneElement) {
  // The last case asks for index 4, one beyond the end, and must return the error status and leave
  // the order alone.
  const struct {
    int from, to, status;
    std::vector<int> result;
  } cases[] = {{0, 2, 0, {2, 3, 1, 4}},
               {3, 1, 0, {1, 4, 2, 3}},
               {2, 2, 0, {1, 2, 3, 4}},
               {0, 4, 92, {1, 2, 3, 4}}};
  for (const auto& c : cases) {
    int* array = arrayOf<int>({1, 2, 3, 4});
    EXPECT_EQ(xar_move(&array, c.from, c.to), c.status);
    EXPECT_EQ(valuesOf(array), c.result);
    xar_swap(array, 0, 3);
    // There is no element 4, so this call must change nothing, and only the swap before it shows
    // in the result.
    xar_swap(array, 0, 4);
    std::vector<int> swapped = c.result;
    std::swap(swapped[0], swapped[3]);
    EXPECT_EQ(valuesOf(array), swapped);
    xar_free(&array);
  }
}

TEST(Order, DropsEqualNeighbours) {
  int values[] = {1, 1, 2, 3};
  // values[0] and values[1] are equal but have different addresses, and values[0] is in the array
  // twice. This tells equal values from equal pointers.
  int** array = arrayOf<int*>({&values[3], &values[0], nullptr, &values[1], &values[0]});
  EXPECT_EQ(xar_compact_ptrs(&array), 4);
  int** dropped = nullptr;
  EXPECT_EQ(xar_sort_unique_ptrs_eq(&array, &dropped, compareInts), 2);
  EXPECT_EQ(*array[0], 1);
  EXPECT_EQ(array[1], &values[3]);
  EXPECT_EQ(xar_count(&dropped), 1);  // values 0, 1 and 0 again were equal
  // Whichever of the two addresses the sorting puts last stays in the array, so the test only
  // requires that the other one was dropped.
  EXPECT_NE(dropped[0], array[0]);
  // The same address is now at the end twice, and xar_unique_ptrs must merge it.
  xar_append(&array, &values[3]);
  EXPECT_EQ(xar_unique_ptrs(&array), 2);
  xar_free(&array);
  xar_free(&dropped);
}

// Compares with std::sort, for a table of three arrays.
TEST(Order, SortsTables) {
  const int full = xar_max_count(sizeof(int*));
  std::mt19937 random(1);
  // Fills two inner arrays completely and puts 5 elements in a third.
  std::vector<int> values(2 * full + 5);
  for (int& value : values) value = random() % 100000;
  int** numbers = static_cast<int**>(har_alloc(sizeof(int), 100));
  int*** pointers = static_cast<int***>(har_alloc(sizeof(int*), 100));
  har_append(&numbers, values.size(), values.data());
  for (int& value : values) {
    int* address = &value;
    har_append(&pointers, 1, &address);
  }
  har_sort(&numbers, compareInts);
  har_sort_ptrs(&pointers, compareInts);
  std::vector<int> sorted = values;
  std::sort(sorted.begin(), sorted.end());
  for (size_t i = 0; i < sorted.size(); i++) {
    ASSERT_EQ(*static_cast<int*>(har_access(&numbers, i, nullptr, nullptr)), sorted[i]);
    // Compares the values behind the pointers, because equal values may come in either order.
    ASSERT_EQ(**static_cast<int**>(har_access(&pointers, i, nullptr, nullptr)), sorted[i]);
  }
  // Repeats the last pointer. All other addresses differ even where their values are equal, so
  // just this one must go.
  har_append(&pointers, 1, har_access(&pointers, har_count(&pointers) - 1, nullptr, nullptr));
  har_unique_values(&pointers);
  EXPECT_EQ(har_count(&pointers), static_cast<int>(values.size()));
  har_free(&numbers);
  har_free(&pointers);
}

// ---- Records

struct Record {
  // Belongs to the record: releaseRecord frees it, and copyRecord makes a new one.
  char* name;
  int number;
};

void releaseRecord(void* record) { freemem(static_cast<Record*>(record)->name); }
// Overwrites the target without freeing its name, so the target must be a new or released record.
void copyRecord(const void* from, void* to) {
  const auto* source = static_cast<const Record*>(from);
  *static_cast<Record*>(to) = {str_dup(source->name), source->number};
}

TEST(Records, OwnWhatTheyReferTo) {
  Record* records = nullptr;
  xar_str_alloc_or_resize(&records, 3, sizeof(Record), 1, releaseRecord);
  for (int i = 0; i < 3; i++) records[i] = {str_dup("name"), i};
  Record* copy = nullptr;
  EXPECT_EQ(xar_str_copy(&records, &copy, releaseRecord, copyRecord), copy);
  // The target now has records of its own, which must be released before they are replaced.
  xar_str_copy(&records, &copy, releaseRecord, copyRecord);
  EXPECT_EQ(xar_str_copy(&records, &records, releaseRecord, copyRecord), nullptr);
  xar_str_delete(&copy, 0, 2, releaseRecord);
  xar_str_delete(&copy, 0, 2, releaseRecord);  // fails, because only one record is left
  ASSERT_EQ(xar_count(&copy), 1);
  EXPECT_STREQ(copy[0].name, "name");
  // The records 0 and 1 were deleted, so the one with number 2 moved to the front.
  EXPECT_EQ(copy[0].number, 2);

  // Fails, because the records have another size.
  xar_str_alloc_or_resize(&copy, 5, 24, 1, releaseRecord);
  EXPECT_EQ(xar_count(&copy), 1);
  xar_str_alloc_or_resize(&copy, 2, sizeof(Record), 1, releaseRecord);
  // Even the record that was there before is new, because the function doesn't keep old contents.
  EXPECT_EQ(copy[0].name, nullptr);
  xar_str_free(&copy, releaseRecord);
  xar_str_free(&records, releaseRecord);

  // One byte more than the largest size that str_alloc_or_copy accepts.
  char block[20481] = "text";
  void* made = str_alloc_or_copy(block, nullptr, 20480);
  EXPECT_STREQ(static_cast<char*>(made), "text");
  EXPECT_EQ(str_alloc_or_copy(nullptr, nullptr, 20481), nullptr);
  EXPECT_EQ(str_alloc_or_copy(made, made, 8), nullptr);
  freemem(made);
}

TEST(Records, AreNotCopiedIntoAnArrayThatCannotGrow) {
  // These are 600000 * 8 = 4800000 bytes.
  const std::vector<double> many(600000, 1.5);  // more bytes than an array may have with the limit
  double* array = arrayOf<double>({2.5});
  memmgr_set_xar_limit(1);
  const auto copy = [](const void* from, void* to) { memcpy(to, from, sizeof(double)); };
  EXPECT_EQ(array_to_xar_str_copy(many.data(), &array, many.size(), 8, 1, nullptr, copy), nullptr);
  // The limit isn't tied to this array, so it is set back before other tests run.
  memmgr_set_xar_limit(0);
  // The old element is gone although the copying failed, because the target is emptied first.
  EXPECT_EQ(xar_count(&array), 0);
  xar_free(&array);
}

void first() {}
void second() {}
void third() {}

TEST(Functions, AreFoundByNumber) {
  const btkFunctionEntry good[] = {{0, first}, {1, second}, {2, third}, {0, nullptr}};
  // The key 7 at index 1 breaks the rule that keys equal indexes, and the entry without a function
  // stands before the key 1.
  const btkFunctionEntry bad[] = {{0, first}, {7, second}, {2, nullptr}, {1, third}, {-1, nullptr}};
  EXPECT_EQ(get_func_from_functab(good, 1), second);
  EXPECT_EQ(get_func_from_functab(bad, 1), third);
  EXPECT_EQ(get_func_from_functab(nullptr, 1), nullptr);
  EXPECT_EQ(functab_find(bad, 7), second);
  // The search stops at the entry {2, nullptr} and doesn't reach the key 1, which
  // get_func_from_functab found above.
  EXPECT_EQ(functab_find(bad, 1), nullptr);
  btkFunctionEntry* copy = functab_to_xar(good);
  // Three functions and the entry that ends the table.
  EXPECT_EQ(xar_count(&copy), 4);
  EXPECT_EQ(functab_find(copy, 2), third);
  xar_free(&copy);
}

}  // namespace
