/*
 * Keeps sets in sorted growing arrays and in tables that consist of several such arrays, for
 * numbers, texts and elements of any kind. Single elements are usually found by binary search and
 * then inserted or removed at that place, so the data has to be sorted by the same order
 * beforehand. Operations on whole sets, such as a union, collect their result in a vector before
 * they write it, so the result may replace an input. Merges first gather addresses that point into
 * the inputs, and copy the elements or hand out the addresses afterwards.
 */
#include "toolkit/containers/sorted_sets.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "toolkit/memory/array.h"
#include "toolkit/memory/report.h"
#include "toolkit/report/errors.h"
#include "toolkit/text/copies.h"
#include "toolkit/text/wide.h"

namespace {

using Ints = std::vector<int32_t>;

// The span only refers to the memory of the array. Take a new one after a change that may move or
// resize the array.
template <class T>
std::span<T> valuesOf(btkXar set) {
  return xar_elements(static_cast<T*>(set.get()));
}

// Replaces the contents of an array by `values` and returns its new length. `growth` is the number
// of elements by which it grows when it is full. Returns 0 if there is no room; the array is then
// unchanged.
template <class T>
int32_t assign(btkXar xar, const std::vector<T>& values, int32_t growth) {
  // A missing array is created empty, so that the real length is requested from an array that
  // exists and a failure shows as null below.
  if (!xar.get())
    xar_alloc_or_resize(xar, 0, sizeof(T), growth);  // the process ends if there are too many
  void* made = xar.get() ? xar_alloc_or_resize(xar, values.size(), sizeof(T), growth) : nullptr;
  // An empty vector may have a null address, which memcpy must not get. The result 0 therefore
  // means either no values or no room.
  if (!made || values.empty()) return 0;
  memcpy(made, values.data(), values.size() * sizeof(T));
  return values.size();
}

// Sets `index` to the first place whose value isn't less than `value`, which is also where it can
// be inserted. In {2, 5, 5}, searching 5 gives index 1 and the result 1; searching 3 gives index 1
// and the result 0.
template <class T>
int32_t find(std::span<T> values, std::remove_const_t<T> value, int32_t* index) {
  const auto place = std::lower_bound(values.begin(), values.end(), value);
  if (index) *index = place - values.begin();
  return place != values.end() && *place == value;
}

// Returns whether the value existed before, not whether it was inserted. `index` receives the
// place of the old or new element, or -1 if inserting failed. If duplicates are allowed, the new
// element goes before the equal ones.
template <class T>
int32_t insert(btkXar set, T value, bool isUnique, int32_t* index) {
  int32_t place = 0;
  const int32_t isThere = find(valuesOf<T>(set), value, &place);
  if (!isThere || !isUnique) {
    // Asks for no further elements; the call is there so that a missing array exists before the
    // insertion.
    xar_alloc_or_extend(set, 0, sizeof(T), 2);
    if (!set.get() || !xar_insert(set, place, 1, &value)) place = -1;
  }
  if (index) *index = place;
  return isThere;
}

// Removes only the first of several equal values: {3, 3} becomes {3}.
template <class T>
int32_t remove(btkXar set, T value) {
  int32_t place = 0;
  const int32_t isThere = find(valuesOf<T>(set), value, &place);
  if (isThere) xar_remove(set, place, 1);
  return isThere;
}

}  // namespace

// ---- Numbers

int32_t int_set_insert(btkXar set, int32_t value, int32_t unique, int32_t* index) {
  return insert(set, value, unique, index);
}
int32_t int_set_add(btkXar set, int32_t value) { return insert(set, value, true, nullptr); }
int32_t int_set_remove(btkXar set, int32_t value) { return remove(set, value); }
int32_t int_set_find(const int32_t* array, int32_t value, int32_t* index) {
  return find(xar_elements(array), value, index);
}
int32_t int_set_contains(const int32_t* array, int32_t value) {
  return int_set_find(array, value, nullptr);
}

// Both inputs must be sorted. A value that is repeated is kept as often as in the input that has
// more of it: {1, 1, 2} and {1, 3} give {1, 1, 2, 3}.
void int_set_union(const int32_t* a, const int32_t* b, btkXar result) {
  Ints values;
  std::ranges::set_union(xar_elements(a), xar_elements(b), std::back_inserter(values));
  assign(result, values, 2);
}

// Keeps a repeated value as often as in the input that has fewer of it: {1, 1, 2} and {1, 2, 2}
// give {1, 2}.
void int_set_intersection(const int32_t* a, const int32_t* b, btkXar result) {
  Ints values;
  std::ranges::set_intersection(xar_elements(a), xar_elements(b), std::back_inserter(values));
  assign(result, values, 4);
}

// Only `b` has to be sorted, since `a` is read from start to end and each value is looked up in
// `b`.
int32_t int_sets_intersect(const int32_t* a, const int32_t* b) {
  const std::span<const int32_t> first = xar_elements(a);
  return std::ranges::any_of(first, [b](int32_t value) { return int_set_contains(b, value); });
}

// Both differences are computed before either array changes. From {1, 2, 3} and {2, 3, 4} come {1}
// and {4}; if the first array were replaced earlier, the second would still keep 2 and 3.
void int_sets_remove_common(btkXar a, btkXar b) {
  Ints onlyA, onlyB;
  std::ranges::set_difference(valuesOf<int32_t>(a), valuesOf<int32_t>(b),
                              std::back_inserter(onlyA));
  std::ranges::set_difference(valuesOf<int32_t>(b), valuesOf<int32_t>(a),
                              std::back_inserter(onlyB));
  // assign would create a missing array, so it is called only for arrays that exist.
  if (a.get()) assign(a, onlyA, 2);
  if (b.get()) assign(b, onlyB, 2);
}

// Moves the values to keep to the front, in their order, and cuts off the rest. A value found in
// `array` loses all its copies: {1, 1, 2} minus {1} gives {2}. Only `array` has to be sorted.
void int_set_subtract(btkXar set, const int32_t* array) {
  const auto values = valuesOf<int32_t>(set);
  const auto gone = std::ranges::remove_if(
      values, [array](int32_t value) { return int_set_contains(array, value); });
  xar_resize(set, values.size() - gone.size());
}

void insert_sorted_int_set(btkXar set, const int32_t* array) {
  if (!set) {
    dbg_err_crash("insert_sorted_int_set", "invalid input!");
    return;
  }
  // The set is input and result at once. That works because int_set_union finishes reading before
  // it writes.
  int_set_union(static_cast<const int32_t*>(set.get()), array, set);
}

// Returns the index of the value whether it is new or not, or -1 if it couldn't be inserted.
int32_t u64_set_insert(btkXar set, uint64_t value) {
  int32_t index = 0;
  insert(set, value, true, &index);
  return index;
}
int32_t u64_set_add(btkXar set, uint64_t value) { return insert(set, value, true, nullptr); }
int32_t u64_set_remove(btkXar set, uint64_t value) { return remove(set, value); }
int32_t u64_set_contains(btkXar set, uint64_t value) {
  return find(valuesOf<uint64_t>(set), value, nullptr);
}
int32_t u64_set_index(btkXar set, uint64_t value) {
  int32_t index = 0;
  return find(valuesOf<uint64_t>(set), value, &index) ? index : -1;
}

// Finds the first element that isn't clearly below `value`. With {1, 2} and a tolerance of 0.1,
// 1.95 stops at 2 and counts as present, because 1.9 <= 1.95. 1.5 also stops at 2, but 1.9 is
// greater, so it is inserted before 2. Returns 1 only if the value was inserted.
int32_t double_set_insert(double value, btkXar set, double tolerance) {
  // Must come before the span is taken, because the call may create or move the array.
  xar_alloc_or_extend(set, 0, sizeof(double), 2);
  const auto values = valuesOf<double>(set);
  const auto place =
      std::ranges::find_if(values, [=](double each) { return each + tolerance > value; });
  if (place != values.end() && *place - tolerance <= value) return 0;
  return set.get() && xar_insert(set, place - values.begin(), 1, &value);
}

int32_t double_set_insert_eps(double value, btkXar set) {
  return double_set_insert(value, set, 1e-9);
}

// Adds sorted `values` to the set; elements of the set win over new values within the tolerance.
// With {1, 2}, the new values 0.5, 1.05, 3 and a tolerance of 0.1, 0.5 is taken, 1.05 is dropped
// as equal to 1, and 3 is appended at the end: {0.5, 1, 2, 3}. Returns the new length of the set.
int32_t double_set_merge(btkXar set, const double* values, int32_t count, double tolerance) {
  std::vector<double> merged;
  int32_t next = 0;
  for (const double value : valuesOf<double>(set)) {
    for (; next < count && values[next] <= value + tolerance; next++) {
      if (value > values[next] + tolerance) merged.push_back(values[next]);
    }
    merged.push_back(value);
  }
  // For a negative `count`, `next` is still 0, and the maximum makes the appended range empty.
  merged.insert(merged.end(), values + next, values + std::max(count, next));
  assign(set, merged, 2);
  return xar_count(set);
}

// ---- Numbers in any order

int32_t int_array_find(int32_t value, const int32_t* array) {
  const auto values = xar_elements(array);
  const auto place = std::ranges::find(values, value);
  return place == values.end() ? -1 : place - values.begin();
}

int32_t int_array_contains(int32_t value, const int32_t* array) {
  return int_array_find(value, array) != -1;
}

// The lengths are compared first, so {1, 1} isn't a subset of {1}, although its values are found
// there. Apart from that, repetitions don't count: {1, 1} is a subset of {1, 2}.
int32_t int_array_is_subset(const int32_t* a, const int32_t* b) {
  const auto values = xar_elements(a);
  return values.size() <= xar_elements(b).size() &&
         std::ranges::all_of(values, [b](int32_t value) { return int_array_contains(value, b); });
}

int32_t int_array_fill(int32_t* array, int32_t value) {
  const auto values = xar_elements(array);
  std::ranges::fill(values, value);
  return values.size();
}

// Each value of `array` removes at most one equal element, the first: {1, 1, 2} without {1} is {1,
// 2}. The result is the number of values in `array`, not of those removed.
int32_t int_array_remove_values(btkXar xar, const int32_t* array) {
  const auto elements = xar_elements(array);
  const Ints values(elements.begin(), elements.end());  // `array` may be the array that is changed
  for (const int32_t value : values) {
    const int32_t place = int_array_find(value, static_cast<const int32_t*>(xar.get()));
    if (place >= 0) xar_remove(xar, place, 1);
  }
  return values.size();
}

void int_array_sort(int32_t* array) { std::ranges::sort(xar_elements(array)); }

// Drops the value -1, then sorts and removes duplicates: {3, -1, 3, 1} becomes {1, 3}, and the
// result is 2.
int32_t int_array_make_set(btkXar xar) {
  const auto values = valuesOf<int32_t>(xar);
  const auto invalid = std::ranges::remove(values, -1);
  // Has to come before int_array_unique, which takes the length from the array and would otherwise
  // sort the leftover values at the end too.
  xar_resize(xar, values.size() - invalid.size());
  int_array_unique(xar);
  return xar_count(xar);
}

int32_t int_array_sort_unique(btkXar xar) {
  int_array_unique(xar);
  return 0;
}

// Sorting comes first because std::ranges::unique only drops equal neighbours. Returns the number
// of removed values: 1 for {3, 1, 3}.
int32_t int_array_unique(btkXar xar) {
  const auto values = valuesOf<int32_t>(xar);
  std::ranges::sort(values);
  const auto gone = std::ranges::unique(values);
  xar_resize(xar, values.size() - gone.size());
  return gone.size();
}

// ---- Texts

namespace {

using Text = const char16_t*;

// Texts are equal if wstr_casecmp returns 0 for them, and the array must be sorted by that same
// function. Unlike in find, `index` must not be null.
int32_t findText(std::span<const Text> texts, Text key, int32_t* index) {
  const auto place =
      std::ranges::lower_bound(texts, key, [](Text a, Text b) { return wstr_casecmp(a, b) < 0; });
  *index = place - texts.begin();
  return place != texts.end() && wstr_casecmp(*place, key) == 0;
}

}  // namespace

int32_t wstr_set_find(const void* array, const char16_t* key, int32_t* index) {
  int32_t place = 0;
  const int32_t isThere = findText(xar_elements(static_cast<const Text*>(array)), key, &place);
  if (index) *index = place;
  return isThere;
}
int32_t wstr_set_find_first(const void* array, const char16_t* key, int32_t* index) {
  return wstr_set_find(array, key, index);
}

// Returns the index of the text, or -1 if it couldn't be stored. If `copy` is 1, the array gets
// its own copy; otherwise it keeps the pointer of the caller, whose text must then live as long as
// the entry. If an equal text exists and duplicates aren't wanted, nothing is copied.
int32_t wstr_set_insert(btkXar set, const char16_t* key, int32_t duplicates, int32_t copy) {
  int32_t place = 0;
  if (findText(valuesOf<Text>(set), key, &place) && !duplicates) return place;
  char16_t* const own = copy == 1 ? wstr_dup(key) : nullptr;
  const Text added = copy == 1 ? own : key;
  xar_alloc_or_extend(set, 0, sizeof(Text), 5);
  if (added && set.get() && xar_insert(set, place, 1, &added)) return place;
  // The array didn't take the copy, so nobody else would release it.
  freemem(own);
  return -1;
}

// Takes out only the pointer. The text isn't freed here, not even one that wstr_set_insert copied.
int32_t wstr_set_remove(btkXar set, const char16_t* key) {
  int32_t place = 0;
  const int32_t isThere = findText(valuesOf<Text>(set), key, &place);
  if (isThere) xar_remove(set, place, 1);
  return isThere;
}

// Texts that compare equal keep their order.
void wstr_set_sort(btkXar set) {
  std::ranges::stable_sort(valuesOf<Text>(set),
                           [](Text a, Text b) { return wstr_casecmp(a, b) < 0; });
}

// ---- Elements of any kind

namespace {

int32_t sizeOf(const void* array) { return xar_header(array)->size; }

// The 64-bit index keeps the product from overflowing: element 100,000 of size 50,000 begins at
// byte 5,000,000,000.
const char* elementOf(const void* array, int64_t index) {
  return static_cast<const char*>(array) + index * sizeOf(array);
}

// Lets a comparison without a context serve where one with a context is expected: the function
// itself travels as the context. Callers therefore have to pass a btkCompare there.
int compareWithout(const void* a, const void* b, void* compare) {
  return reinterpret_cast<btkCompare*>(compare)(a, b);
}
// Stands in for a missing comparison, so the first element that the search looks at counts as
// found.
int alwaysEqual(const void*, const void*, void*) { return 0; }

}  // namespace

// Searches only from `start` on, and `index` counts from there too: with `start` = 3, an index of
// 2 means position 5 in the array. A start of 0 is also allowed for an empty array.
int32_t xar_sorted_find_w_start(btkXar xar, btkCompareWith* compare, const void* key, void* context,
                                int32_t start, int32_t* index) {
  if (index) *index = 0;
  const int32_t count = xar_count(xar);
  if (start != 0 && (start < 0 || start >= count)) {
    dbg_err_crash("xar_sorted_find_w_start", "invalid start index!");
    return 0;
  }
  if (count == 0) return 0;
  const void* array = xar.get();
  return binary_search_array_ctx(count - start, compare ? compare : alwaysEqual, sizeOf(array), key,
                                 elementOf(array, start), index, context);
}

int32_t xar_sorted_lookup(btkXar xar, btkCompareWith* compare, const void* key, void* context,
                          int32_t* index) {
  return xar_sorted_find_w_start(xar, compare, key, context, 0, index);
}

// Returns 1 only if the element was inserted. If the result is 0, `index` tells why: it is the
// place of the equal element, or -1 if inserting failed.
int32_t xar_sorted_insert(btkXar xar, btkCompareWith* compare, const void* element, void* context,
                          int32_t duplicates, int32_t* index) {
  int32_t place = 0;
  const int32_t isThere = xar_sorted_lookup(xar, compare, element, context, &place);
  if (index) *index = place;
  if (isThere && !duplicates) return 0;
  const auto* bytes = static_cast<const char*>(element);
  std::vector<char> copy;  // needed if `element` is part of the array, because inserting moves it
  if (xar.get() && element) copy.assign(bytes, bytes + sizeOf(xar.get()));
  if (xar_insert(xar, place, 1, copy.empty() ? element : copy.data())) return 1;
  if (index) *index = -1;
  return 0;
}

// Returns whether the element was there before, so 0 for a new one, the opposite of
// xar_sorted_insert. `size` is needed to create a missing array.
int32_t xar_sorted_insert_fixed(btkXar xar, const void* element, int32_t size,
                                btkCompare* compare) {
  xar_alloc_or_extend(xar, 0, size, 2);
  auto* const order = reinterpret_cast<void*>(compare);
  const int32_t isThere = xar_sorted_lookup(xar, compareWithout, element, order, nullptr);
  if (!isThere) xar_sorted_insert(xar, compareWithout, element, order, 0, nullptr);
  return isThere;
}

// Both arrays must be sorted by `compare`. {1, 3, 5, 7} without {3, 7}: 3 is found at 1 and
// removed, which leaves {1, 5, 7}; the search for 7 starts at 1, finds it at 2 and leaves {1, 5}.
// Returns the number of elements that remain.
int32_t subtract_arrays(btkXar xar, const void* array, btkCompareWith* compare, void* context,
                        void (*destroy)(void* element)) {
  if (!xar.get() || !array) dbg_err_crash("subtract_arrays", "Invalid Input");
  // An array subtracted from itself becomes empty. The loop below couldn't do this, since it would
  // remove elements from the array that it is reading.
  if (xar.get() && xar.get() == array) {
    for (int32_t i = 0; destroy && i < xar_count(xar); i++) {
      destroy(const_cast<char*>(elementOf(array, i)));
    }
    xar_resize(xar, 0);
    return 0;
  }
  int32_t at = 0;
  for (int32_t i = 0, count = xar_count(&array); i < count && at < xar_count(xar); i++) {
    int32_t further = 0;
    const int32_t isThere =
        xar_sorted_find_w_start(xar, compare, elementOf(array, i), context, at, &further);
    // `further` counts from `at`. Later elements of `array` can't come before this position, so
    // the next search begins here.
    at += further;
    if (!isThere) continue;
    // Gets the element of the shrinking array, not its equal in `array`, and has to run while the
    // element is still in place.
    if (destroy) destroy(const_cast<char*>(elementOf(xar.get(), at)));
    xar_remove(xar, at, 1);
  }
  return xar_count(xar);
}

int32_t subtract_arrays_simple(btkXar xar, const void* array, btkCompare* compare) {
  return subtract_arrays(xar, array, compareWithout, reinterpret_cast<void*>(compare), nullptr);
}

int32_t xar_compare_plain(const void* a, const void* b) {
  return xar_compare(a, b, nullptr, nullptr);
}

// Element size decides first, then the number of elements, and only then the contents. So {9}
// comes before {1, 2} if the elements have the same size.
int32_t xar_compare(const void* a, const void* b, btkCompareWith* compare, void* context) {
  if (!a || !b) return check_pointers(a, b, nullptr);
  const int32_t count = xar_count(&a);
  if (const int32_t bySize = sizeOf(a) - sizeOf(b)) return bySize;
  if (const int32_t byCount = compare_int(count, xar_count(&b))) return byCount;
  // Compares bytes, which needn't follow the order of numbers: where the lowest byte is stored
  // first, 256 comes before 1.
  if (!compare) return memcmp(a, b, size_t(count) * sizeOf(a));
  for (int32_t i = 0; i < count; i++) {
    if (const int order = compare(elementOf(a, i), elementOf(b, i), context)) return order;
  }
  return 0;
}

// ---- Merges

namespace {

using Elements = std::vector<const void*>;

// The result of a merge, without copies: `elements` points into the inputs, which must stay
// unchanged while it is used. The mark with the same index is negative for an element only in the
// first input, positive for one only in the second, and 0 for one in both.
struct Merged {
  Elements elements;
  std::vector<int32_t> marks;
  int32_t size;  // size of an element
};

void addElements(const void* array, Elements* elements) {
  for (int32_t i = 0, count = xar_count(&array); i < count; i++) {
    elements->push_back(elementOf(array, i));
  }
}

// Elements of different sizes can't be merged, so that is fatal. If neither array exists, the size
// of a pointer is used.
int32_t commonSize(const char* name, const void* a, const void* b) {
  constexpr int32_t kNone = sizeof(void*);
  if (a && b && sizeOf(a) != sizeOf(b)) memmgr_fatal_error(name, "unequal size");
  return a ? sizeOf(a) : b ? sizeOf(b) : kNone;
}

// Takes the smaller front element each time; of two equal ones, it takes that of `a` and steps
// over both. {1, 3} and {1, 2} give 1, 2, 3 with the marks 0, 1, -1. When one list is used up, the
// fixed marks -1 and 1 replace the comparison, which then has nothing to compare.
Merged merge(const Elements& a, const Elements& b, int32_t size, btkCompareWith* compare,
             void* context) {
  Merged merged = {{}, {}, size};
  for (size_t i = 0, j = 0; i < a.size() || j < b.size();) {
    const int mark = j == b.size() ? -1 : i == a.size() ? 1 : compare(a[i], b[j], context);
    merged.marks.push_back(mark);
    merged.elements.push_back(mark > 0 ? b[j] : a[i]);
    if (mark <= 0) i++;
    if (mark >= 0) j++;
  }
  return merged;
}

Merged mergeArrays(const void* a, const void* b, btkCompareWith* compare, void* context) {
  Elements ofA, ofB;
  addElements(a, &ofA);
  addElements(b, &ofB);
  return merge(ofA, ofB, commonSize("merge_sorted_xarrays", a, b), compare, context);
}

const void* firstArray(btkHar har) {
  return har.get() ? *static_cast<const void* const*>(har.get()) : nullptr;
}

// Strings the arrays of each table together, so that merge sees two plain lists. The order must
// therefore also hold from one array to the next.
Merged mergeTables(btkHar a, btkHar b, btkCompareWith* compare, void* context) {
  Elements ofA, ofB;
  for (const void* array : valuesOf<const void*>(a)) addElements(array, &ofA);
  for (const void* array : valuesOf<const void*>(b)) addElements(array, &ofB);
  const int32_t size = commonSize("merge_sorted_harrays", firstArray(a), firstArray(b));
  return merge(ofA, ofB, size, compare, context);
}

// Resizes a table, which consists of several arrays, to `count` elements. Then calls copy(to,
// first, n) for each array, to fill it: `to` is the address of the array, `n` its length, and
// `first` the number of elements in the arrays before it. Returns false if there isn't enough
// memory.
template <class Copy>
bool fillTable(btkHar har, int32_t count, const Copy& copy) {
  if (!har.get()) return false;
  har_resize(har, count);
  // The count is the only sign of whether resizing succeeded.
  if (har_count(har) != count) return false;
  int32_t first = 0;
  for (void* array : valuesOf<void*>(har)) {
    const int32_t part = xar_count(&array);
    copy(static_cast<char*>(array), first, part);
    first += part;
  }
  return true;
}

// Replaces the contents of a table, which consists of several arrays, by `values`. Returns false if
// there isn't enough memory. If `har` is null, does nothing and returns true.
template <class T>
bool assignTable(btkHar har, const std::vector<T>& values) {
  if (!har) return true;
  if (!har.get()) har.set(har_alloc(sizeof(T), 16));
  // An array may be empty, and then there is no element whose address could be taken.
  return fillTable(har, values.size(), [&](char* to, int32_t first, int32_t count) {
    if (count > 0) memcpy(to, &values[first], count * sizeof(T));
  });
}

// Copies `count` elements of the result of a merge to the address `to`, beginning with the element
// number `first`.
void copyElements(const Merged& merged, char* to, int32_t first, int32_t count) {
  for (int32_t i = first; i < first + count; i++, to += merged.size) {
    memcpy(to, merged.elements[i], merged.size);
  }
}

}  // namespace

// Stores the elements themselves as pointers, not their addresses. Elements smaller than a pointer
// fill its first bytes and leave the others zero; of larger ones, only the first bytes are taken.
int32_t merge_sorted_xarrays(const void* a, const void* b, btkCompare* compare, btkXar pointers) {
  const Merged merged = mergeArrays(a, b, compareWithout, reinterpret_cast<void*>(compare));
  std::vector<void*> values(merged.elements.size());
  const size_t bytes = std::min<size_t>(merged.size, sizeof(void*));
  for (size_t i = 0; i < values.size(); i++) memcpy(&values[i], merged.elements[i], bytes);
  return assign(pointers, values, 2);
}

// The addresses point into `a` and `b` and are valid only while those arrays stay where they are.
// If the marks are wanted but can't be stored, the result is 0.
int32_t merge_sorted_xarrays_ctx(const void* a, const void* b, btkCompareWith* compare,
                                 void* context, btkXar addresses, btkXar marks) {
  const Merged merged = mergeArrays(a, b, compare, context);
  const int32_t count = assign(addresses, merged.elements, 2);
  return marks ? std::min(count, assign(marks, merged.marks, 1)) : count;
}

// Copies the merged elements into a new array. `result` is set at the very end and its former
// array isn't freed, so a caller that passes the variable of an input has to keep the old address.
int32_t merge_sorted_xarray_values(const void* a, const void* b, btkCompareWith* compare,
                                   void* context, btkXar result, btkXar marks) {
  const Merged merged = mergeArrays(a, b, compare, context);
  const int32_t count = merged.elements.size();
  void* made = xar_alloc(0, merged.size, 1);
  if (made) xar_resize(&made, count);
  // If the array didn't get its full length or the marks couldn't be stored, the new array is
  // given up.
  if (made && (xar_count(&made) != count || (marks && assign(marks, merged.marks, 1) != count))) {
    xar_free(&made);
  }
  if (made) copyElements(merged, static_cast<char*>(made), 0, count);
  result.set(made);
  return xar_count(&made);
}

// Elements of `xar` win over equal ones of `array`. Nothing changes if the first array is missing
// or the second is empty. The old array is freed only after its replacement is complete, so it
// survives a failed merge. Afterwards, former addresses of elements are invalid.
int32_t xar_sorted_union(btkXar xar, const void* array, btkCompareWith* compare) {
  void* before = xar.get();
  void* merged = nullptr;
  if (before && xar_count(&array) > 0) {
    merge_sorted_xarray_values(before, array, compare, nullptr, &merged, nullptr);
  }
  if (merged) {
    xar.set(merged);
    xar_free(&before);
  }
  return xar_count(xar);
}

int32_t merge_sorted_harrays(btkHar a, btkHar b, btkCompareWith* compare, void* context,
                             btkHar addresses, btkHar marks) {
  const Merged merged = mergeTables(a, b, compare, context);
  // assignTable accepts a null table, so the caller may leave out the marks or the addresses.
  const bool isStored = assignTable(addresses, merged.elements) && assignTable(marks, merged.marks);
  return isStored ? merged.marks.size() : 0;
}

int32_t merge_sorted_harray_values(btkHar a, btkHar b, btkCompareWith* compare, void* context,
                                   btkHar result, btkHar marks) {
  const Merged merged = mergeTables(a, b, compare, context);
  void** made = static_cast<void**>(har_alloc(merged.size, 16));
  const bool isStored = fillTable(&made, merged.elements.size(),
                                  [&](char* to, int32_t first, int32_t count) {
                                    copyElements(merged, to, first, count);
                                  }) &&
                        assignTable(marks, merged.marks);
  // Without complete marks, the elements aren't delivered either.
  if (!isStored) har_free(&made);
  result.set(made);
  return har_count(result);
}

// ---- Tables of arrays

int32_t har_binary_search(btkCompareWith* compare, const void* key, btkHar har, int32_t* index,
                          int32_t* outer, int32_t* inner) {
  // Walks back from the last array to the first one whose front element isn't greater than the
  // key, and searches only there. If the key is less than everything, the first array is used. The
  // comparison gets null as its context.
  const auto arrays = valuesOf<const void*>(har);
  int32_t in = 0, at = 0, isThere = 0;
  if (har_count(har) > 0) {
    in = arrays.size() - 1;
    while (in > 0 && compare(key, arrays[in], nullptr) < 0) in--;
    isThere = binary_search_array_ctx(xar_count(&arrays[in]), compare, sizeOf(arrays[in]), key,
                                      arrays[in], &at, nullptr);
  }
  // Assumes that the arrays before the chosen one are as long as the first: with 16 elements each,
  // array 2 and position 3 give 35. For `in` = 0, arrays[0] isn't read, since the table may be
  // empty.
  if (index) *index = in > 0 ? in * xar_count(&arrays[0]) + at : at;
  if (outer) *outer = in;
  if (inner) *inner = at;
  return isThere;
}

int32_t har_find_index(btkCompareWith* compare, const void* key, btkHar har, int32_t* outer,
                       int32_t* inner) {
  int32_t index = 0;
  return har_binary_search(compare, key, har, &index, outer, inner) ? index : -1;
}

namespace {

// Avoids a subtraction, which could overflow or, for unsigned types, never be negative.
template <class T>
int compareValues(const void* a, const void* b, void*) {
  const T x = *static_cast<const T*>(a), y = *static_cast<const T*>(b);
  return (x > y) - (x < y);
}

template <class T>
int32_t findInTable(btkHar set, T value, int32_t* index) {
  return har_binary_search(compareValues<T>, &value, set, index, nullptr, nullptr);
}

// `index` must not be null, because it carries the place from the search to the insertion. Returns
// whether the value was there before, so 0 also if inserting failed; `index` is then -1.
template <class T>
int32_t insertIntoTable(btkHar set, T value, int32_t* index) {
  const int32_t isThere = findInTable(set, value, index);
  if (isThere) return 1;
  // A count that stays the same afterwards shows that the insertion failed.
  const int32_t before = har_count(set);
  har_insert(set, *index, &value);
  if (har_count(set) == before) *index = -1;
  return 0;
}

template <class T>
int32_t removeFromTable(btkHar set, T value) {
  int32_t index = 0;
  const int32_t isThere = findInTable(set, value, &index);
  if (isThere) har_remove(set, index, 1);
  return isThere;
}

}  // namespace

int32_t int_har_set_find(btkHar set, int32_t value) { return findInTable(set, value, nullptr); }
int32_t int_har_set_insert(btkHar set, int32_t value) {
  int32_t index = 0;
  return insertIntoTable(set, value, &index);
}
int32_t int_har_set_remove(btkHar set, int32_t value) { return removeFromTable(set, value); }

// For a missing value, `index` and the four numbers of `place` become -1; the place for an
// insertion isn't told. Otherwise `place` gets the number of arrays, the length of the array with
// the value, the number of that array and the position in it.
int32_t int_har_set_find_at(btkHar set, int32_t value, int32_t* index, btkHarPlace* place) {
  int32_t at = 0, outer = 0, inner = 0;
  const int32_t isThere =
      har_binary_search(compareValues<int32_t>, &value, set, &at, &outer, &inner);
  if (index) *index = isThere ? at : -1;
  if (place) *place = {-1, -1, -1, -1};
  if (place && isThere) {
    const auto arrays = valuesOf<int32_t*>(set);
    *place = {static_cast<int32_t>(arrays.size()), xar_count(&arrays[outer]), outer, inner};
  }
  return isThere;
}
// Searches again after inserting, so index and place describe the changed table.
int32_t int_har_set_insert_at(btkHar set, int32_t value, int32_t* index, btkHarPlace* place) {
  const int32_t wasThere = int_har_set_insert(set, value);
  int_har_set_find_at(set, value, index, place);
  return wasThere;
}
// The search comes first, since the value can't be found once it is removed. Index and place thus
// describe the table before the change.
int32_t int_har_set_remove_at(btkHar set, int32_t value, int32_t* index, btkHarPlace* place) {
  int_har_set_find_at(set, value, index, place);
  return int_har_set_remove(set, value);
}

// The remaining values are collected before the table is refilled, because refilling overwrites
// the arrays that are being read.
void int_har_set_subtract(btkHar set, btkHar other) {
  Ints left;
  for (const int32_t* array : valuesOf<const int32_t*>(set)) {
    std::ranges::copy_if(xar_elements(array), std::back_inserter(left),
                         [other](int32_t value) { return !int_har_set_find(other, value); });
  }
  if (set.get()) assignTable(set, left);
}

int32_t u64_har_set_insert(btkHar set, uint64_t value) {
  int32_t index = 0;
  insertIntoTable(set, value, &index);
  return index;
}
int32_t u64_har_set_add(btkHar set, uint64_t value) {
  int32_t index = 0;
  return insertIntoTable(set, value, &index);
}
int32_t u64_har_set_remove(btkHar set, uint64_t value) { return removeFromTable(set, value); }
int32_t u64_har_set_contains(btkHar set, uint64_t value) {
  return findInTable(set, value, nullptr);
}
int32_t u64_har_set_index(btkHar set, uint64_t value) {
  int32_t index = 0;
  return findInTable(set, value, &index) ? index : -1;
}

// ---- Functions that combine several others

int32_t int_har_set_op(btkHar set, int32_t value, int32_t mode, int32_t* index,
                       btkHarPlace* place) {
  // 1 inserts, any negative number removes, and everything else, such as 0 or 2, only searches. In
  // each case the result tells whether the value was there before.
  const auto operation = mode == 1  ? int_har_set_insert_at
                         : mode < 0 ? int_har_set_remove_at
                                    : int_har_set_find_at;
  return operation(set, value, index, place);
}

int32_t u64_set_op(btkVariable set, uint64_t value, int32_t insert, int32_t isTable,
                   int32_t* found) {
  int32_t index = 0, isThere = 0;
  if (isTable) {
    void** table = static_cast<void**>(set.get());
    isThere = insert ? insertIntoTable(&table, value, &index) : findInTable(&table, value, &index);
    // Inserting may create or move the table, so its address goes back into the variable of the
    // caller.
    set.set(table);
  } else {
    // The parameter `insert` hides the function of that name, hence the `::`.
    isThere =
        insert ? ::insert(set, value, true, &index) : find(valuesOf<uint64_t>(set), value, &index);
  }
  if (found) *found = isThere;
  // After a mere search, `index` holds the place for an insertion, which must not pass for a hit.
  // After a failed insertion it is already -1.
  return isThere || insert ? index : -1;
}
