/*
 * Builds, copies, resizes, sorts and releases arrays that carry a header with their count, element
 * size and growth, and tables made of several such arrays. Callers pass the address of their array
 * variable, because a block may move when it grows, and functions store the new address there.
 * Many functions treat elements as pointers that the array owns: they make the copies before they
 * touch the array, and free them again if it can't take them. Elements are released before the
 * count shrinks, since afterwards they can't be reached.
 */
#include "toolkit/containers/arrays.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "toolkit/containers/pointer_arrays.h"
#include "toolkit/memory/array.h"
#include "toolkit/memory/base_status.h"
#include "toolkit/report/errors.h"
#include "toolkit/text/convert.h"
#include "toolkit/text/copies.h"

namespace {

std::span<void*> pointersOf(const void* array) {
  return xar_elements(static_cast<void**>(const_cast<void*>(array)));
}

// The index has 64 bits, so the offset is computed in 64 bits too. The array must not be null,
// because its header is read.
char* elementOf(const void* array, int64_t index) {
  return static_cast<char*>(const_cast<void*>(array)) + index * xar_header(array)->size;
}

// Adds in 64 bits, so a large `first` and `count` can't overflow. In an array of 4 elements, the
// range 4, 0 is valid and the range 4, 1 isn't.
bool hasRange(btkXar xar, int32_t first, int32_t count) {
  return first >= 0 && count >= 0 && int64_t{first} + count <= xar_count(xar);
}

void freeBlock(void* variable) { freemem_and_null(static_cast<void**>(variable)); }

// The function gets the address of the local parameter, so if it sets the variable to null, the
// element in the array keeps its old value. Callers therefore remove the elements afterwards.
void release(void* block, btkReleaseBlock* function) {
  if (block) function(&block);
}

// Returns copies of the texts, each made with copy(text). Callers copy the texts before they change
// their array, because the texts may belong to that array.
template <class Text, class Copy>
std::vector<void*> copiesOf(const Text* const* texts, int32_t count, const Copy& copy) {
  // A negative count is treated as 0. Null texts stay null and keep their place.
  std::vector<void*> copies(std::max(count, 0));
  std::transform(texts, texts + copies.size(), copies.begin(),
                 [&](const Text* text) { return text ? copy(text) : nullptr; });
  return copies;
}

// Replaces all texts of the array. The old ones are freed last, because `texts` may point to them
// and because they must survive if the array can't grow.
template <class Text, class Copy>
void setTexts(const Text* const* texts, int32_t count, btkXar xar, const Copy& copy) {
  const std::vector<void*> copies = copiesOf(texts, count, copy);
  const std::span<void*> before = pointersOf(xar.get());
  // `before` only refers to the array's block, which the resizing may move or shorten, so the old
  // pointers are saved here.
  const std::vector<void*> old(before.begin(), before.end());
  if (!xar.get())
    xar_alloc_or_resize(xar, 0, sizeof(void*), 2);  // the process ends if there are too many
  void* made = xar.get() ? xar_alloc_or_resize(xar, copies.size(), sizeof(void*), 2) : nullptr;
  if (made && !copies.empty()) memcpy(made, copies.data(), copies.size() * sizeof(void*));
  // If the array couldn't grow, the old texts are kept and the copies are freed.
  for (void* text : made ? old : copies) freemem(text);
}

// The array takes over the copies when they are appended. If that fails, they still belong to this
// function and are freed.
template <class Text, class Copy>
void appendTexts(const Text* const* texts, int32_t count, btkXar xar, const Copy& copy) {
  const std::vector<void*> copies = copiesOf(texts, count, copy);
  if (copies.empty()) return;
  if (xar_alloc_or_append(xar, copies.size(), sizeof(void*), 1, copies.data())) return;
  for (void* text : copies) freemem(text);
}

}  // namespace

// ---- Copies

void int_array_to_xar(const int32_t* values, int32_t count, btkXar xar, int32_t* copied) {
  // Only the variable is cleared. An array that it held isn't freed here, so the caller must have
  // released it or kept its address elsewhere.
  xar.set(nullptr);
  if (count > 0) array_to_xar(values, count, sizeof(int32_t), 1, xar);
  // A count of 0 or less is reported back as it is, otherwise the count that the new array really
  // has.
  if (copied) *copied = count > 0 ? xar_count(xar) : count;
}

// Stores the new array in `xar` even if it is null, and doesn't free the array that was there.
void* array_to_xar(const void* base, int32_t count, int32_t size, int32_t growth, btkXar xar) {
  void* made = xar_alloc(count, size, growth);
  if (made && count > 0) memcpy(made, base, size_t(count) * size);
  xar.set(made);
  return made;
}

// Reuses the array in `to` and resizes it to the count of the source. If the element sizes differ,
// it returns before `to` is changed.
void* xar_copy_into(btkXar from, int32_t size, int32_t growth, btkXar to) {
  const void* source = from.get();
  const int32_t count = xar_count(from);
  if (source && xar_header(source)->size != size) {
    dbg_err_crash("xar_copy_into", "inconsistent size: %d != %d", xar_header(source)->size, size);
    return nullptr;
  }
  void* copy = xar_alloc_or_resize(to, count, size, growth);
  // When both variables hold the same block, there is nothing to copy, and memcpy must not be
  // given overlapping memory.
  if (copy && count > 0 && copy != source) memcpy(copy, source, size_t(count) * size);
  return copy;
}

// Clearing `to` first makes xar_copy_into allocate a new block instead of resizing the old one,
// which isn't freed.
void* xar_copy_new(btkXar from, int32_t size, int32_t growth, btkXar to) {
  const void* source = from.get();  // `to` may be the same variable
  to.set(nullptr);
  return xar_copy_into(&source, size, growth, to);
}

// First copies the bytes of all elements, then lets `copy` replace in each new element what it
// must not share with the source. The loop counts the new array, so it does nothing if there is
// none.
void* xar_copy_deep(btkXar from, int32_t size, int32_t growth, btkXar to, btkCopyRecord* copy) {
  const void* source = from.get();
  void* made = xar_copy_new(&source, size, growth, to);
  for (int32_t i = 0, count = xar_count(&made); i < count; i++) {
    copy(elementOf(source, i), elementOf(made, i));
  }
  return made;
}

// Returns the count of the whole array, including the elements it had before the call.
int32_t xar_concat_all(const void* arrays, btkXar xar) {
  for (const void* array : pointersOf(arrays)) xar_concat(xar, array);
  return xar_count(xar);
}

// Copies in runs, each of which ends with the range or with the current inner array. If the inner
// arrays hold 100 elements, a range of 4 from 98 takes 2 elements from the first array and 2 from
// the second. The table must have at least one inner array, which gives the element size.
void* har_range_to_xar(btkHar har, int32_t first, int32_t count, int32_t reserve) {
  if (!har.get() || count < 0 || (count == 0 && reserve == 0)) return nullptr;
  const auto* arrays = static_cast<void**>(har.get());
  const int32_t size = xar_header(arrays[0])->size;
  if (count > xar_max_count(size)) return nullptr;
  void* result = xar_alloc(0, size, reserve ? reserve : count);
  while (result && count > 0) {
    int32_t outer = 0, inner = 0;
    const void* from = har_access(har, first, &outer, &inner);
    // A range that goes beyond the table isn't an error: the result just has fewer elements.
    if (!from) break;
    const int32_t run = std::min(count, xar_header(arrays[outer])->count - inner);
    if (!xar_append(&result, run, from)) {
      xar_free(&result);
      return nullptr;
    }
    first += run;
    count -= run;
  }
  return result;
}

// ---- Elements that the array owns

void* xar_dup_ptr_elements(const void* array, btkCopyBlock* copy) {
  void* result = xar_cpy(&array, nullptr);
  for (void*& element : pointersOf(result)) {
    if (element) element = copy(element);
  }
  return result;
}

// All blocks must have at least `size` bytes, because that many are read from each.
void* xar_copy_blocks(const void* array, int32_t size) {
  void* result = xar_cpy(&array, nullptr);
  for (void*& element : pointersOf(result)) {
    if (!element) continue;
    void* copy = getmem(size);
    element = copy ? memcpy(copy, element, size) : nullptr;
  }
  return result;
}

// Copies three levels: the outer array, each inner array, and the blocks that the inner arrays
// point to.
void* xar_copy_xars(const void* arrays, btkCopyBlock* copy) {
  void* result = xar_cpy(&arrays, nullptr);
  for (void*& element : pointersOf(result)) element = xar_dup_ptr_elements(element, copy);
  return result;
}

void xar_append_copies(btkXar xar, int32_t count, void* const* blocks, btkCopyBlock* copy) {
  xar_insert_copies(xar, xar_count(xar), count, blocks, copy);
}

// Returns `count`, or 0 if the array couldn't take the copies, which are then freed.
int32_t xar_insert_copies(btkXar xar, int32_t at, int32_t count, void* const* blocks,
                          btkCopyBlock* copy) {
  const std::vector<void*> copies = copiesOf<void>(
      blocks, count, [copy](const void* block) { return copy(const_cast<void*>(block)); });
  if (copies.empty() || xar_insert(xar, at, copies.size(), copies.data())) return count;
  for (void* block : copies) freemem(block);
  return 0;
}

// On success the blocks belong to `xar`, so only the temporary array around them is freed. The
// difference of the counts tells whether they were taken over.
int32_t xar_concat_copies(btkXar xar, const void* array, btkCopyBlock* copy) {
  void* copies = xar_dup_ptr_elements(array, copy);
  const int32_t before = xar_count(xar);
  xar_concat(xar, copies);
  const int32_t added = xar_count(xar) - before;
  if (added == 0) xar_clear_ptrs(&copies);  // the array couldn't grow
  xar_free(&copies);
  return added;
}

// Leaves an empty array that can be filled again; xar_free_ptrs_with also frees the array itself.
void xar_clear_ptrs_with(btkXar xar, btkReleaseBlock* function) {
  for (void* element : pointersOf(xar.get())) release(element, function);
  xar_resize(xar, 0);
}

void xar_free_ptrs_with(btkXar xar, btkReleaseBlock* function) {
  xar_clear_ptrs_with(xar, function);
  xar_free(xar);
}

void xar_remove_ptrs_with(btkXar xar, int32_t first, int32_t count, btkReleaseBlock* function) {
  if (hasRange(xar, first, count)) {
    // The range is checked first, because a span beyond the array would be undefined behaviour.
    for (void* element : pointersOf(xar.get()).subspan(first, count)) release(element, function);
  }
  xar_remove(xar, first, count);  // ends the process if there are no such elements
}

void xar_clear_ptrs(btkXar xar) { xar_clear_ptrs_with(xar, freeBlock); }
void xar_free_ptrs(btkXar xar) { xar_free_ptrs_with(xar, freeBlock); }
void xar_remove_ptrs(btkXar xar, int32_t first, int32_t count) {
  xar_remove_ptrs_with(xar, first, count, freeBlock);
}

void xar_free_ptr_arrays(btkXar xar, btkReleaseBlock* function) {
  // The loop variable is a reference, so its address is that of the element in the outer array and
  // serves as the variable of the inner array.
  for (void*& array : pointersOf(xar.get())) xar_free_ptrs_with(&array, function);
  xar_free(xar);
}

int32_t xar_free_ptrs_each(btkXar xar) {
  xar_free_ptrs(xar);
  return 0;
}
int32_t xar_free_blocks(btkXar xar) { return xar_free_ptrs_each(xar); }
void xar_free_ptr_arrays_plain(btkXar xar) { xar_free_ptr_arrays(xar, freeBlock); }
void xar_free_ptr_arrays_alt(btkXar xar) { xar_free_ptr_arrays_plain(xar); }

// `reset` runs while the block still exists, so it can release what the block refers to.
void free_with_reset(btkVariable variable, btkResetBlock* reset) {
  void* block = variable.get();
  if (!block) return;
  if (reset) reset(block);
  freemem_and_null(variable);
}

// Treats elements in three ways: those beyond the new count are reset and freed, those that stay
// are reset, and new ones are made with `create`. Going from 3 elements to 1 frees the elements 1
// and 2 and resets element 0; going on to 2 resets element 0 again and creates element 1.
void xar_ptr_alloc_or_resize(btkXar xar, int32_t count, int32_t growth, btkCopyBlock* create,
                             btkResetBlock* reset) {
  if (!xar || count < 0) {
    dbg_err_crash("xar_ptr_alloc_or_resize", "bad parameter: p_xar");
    return;
  }
  const int32_t before = xar_count(xar);
  // The surplus elements must be freed before the resizing, which drops their pointers.
  for (int32_t i = count; i < before; i++) {
    void* element = pointersOf(xar.get())[i];
    if (element && reset) reset(element);
    freemem(element);
  }
  // If the resizing returns null, the span is empty and the loop below does nothing.
  const std::span<void*> elements =
      pointersOf(xar_alloc_or_resize(xar, count, sizeof(void*), growth));
  for (size_t i = 0; i < elements.size(); i++) {
    const bool isNew = i >= static_cast<size_t>(before);
    // There is no block to copy, so `create` is called with null and must accept that.
    if (isNew && create) elements[i] = create(nullptr);
    if (!isNew && reset && elements[i]) reset(elements[i]);
  }
}

// ---- Texts

int32_t xar_append_str(btkXar xar, const char16_t* text, int32_t copy) {
  if (!xar || !text) return 0;
  char16_t* const own = copy == 1 ? wstr_dup(text) : nullptr;
  const void* element = copy == 1 ? own : text;
  if (!xar_alloc_or_append(xar, 1, sizeof(element), 1, &element)) freemem(own);
  return 0;
}

// For an empty array the last index is -1, which the range function takes as a range of 0 texts.
void xar_copy_wstrs(btkXar from, btkXar to, int32_t growth) {
  xar_copy_wstr_range(from, to, growth, 0, xar_count(from) - 1);
}

// `last` is included in the range. With 4 texts, the range 2 to 3 gives 2 texts, while 2 to 4 has
// a count of 3, and 2 + 3 > 4 leaves `to` null.
void xar_copy_wstr_range(btkXar from, btkXar to, int32_t growth, int32_t first, int32_t last) {
  // The source is looked up before `to` is cleared, so both may be the same variable. The old
  // array isn't freed.
  const std::span<void*> source = pointersOf(from.get());
  to.set(nullptr);
  const int64_t count = int64_t{last} - first + 1;
  if (first < 0 || count < 0 || first + count > static_cast<int64_t>(source.size())) return;
  void** made = static_cast<void**>(xar_alloc(count, sizeof(void*), growth));
  for (int64_t i = 0; made && i < count; i++) {
    made[i] = wstr_dup(static_cast<const char16_t*>(source[first + i]));
  }
  to.set(made);
}

void strs_to_wstr_xar(const char* const* texts, int32_t count, btkXar xar) {
  appendTexts(texts, count, xar, str_to_wstr_dup);
}
void wstrs_to_str_xar(const char16_t* const* texts, int32_t count, btkXar xar) {
  appendTexts(texts, count, xar, wstr_to_str_dup);
}
void xar_set_strs(const char* const* texts, int32_t count, btkXar xar) {
  setTexts(texts, count, xar, str_dup);
}
void xar_set_strs_from_xar(const char* const* array, btkXar xar) {
  // The parameter is a local copy of the array's address, so its own address can serve as the
  // array variable that xar_count expects.
  xar_set_strs(array, xar_count(&array), xar);
}
void xar_set_wstrs(const char16_t* const* texts, int32_t count, btkXar xar) {
  setTexts(texts, count, xar, wstr_dup);
}

// Shrinking frees the texts at the end. Growing only adds elements and makes no texts for them.
void resize_string_xarray(btkXar xar, int32_t count) {
  if (!xar || count < 0) {
    dbg_err_crash("resize_string_xarray", "invalid call");
    return;
  }
  const int32_t before = xar_count(xar);
  if (count < before) {
    xar_remove_ptrs(xar, count, before - count);
  } else if (count > before) {
    xar_alloc_or_resize(xar, count, sizeof(void*), 1);
  }
}

// ---- Order

int32_t xar_compact_ptrs(btkXar xar) {
  const std::span<void*> elements = pointersOf(xar.get());
  const auto end = std::remove(elements.begin(), elements.end(), nullptr);
  xar_resize(xar, end - elements.begin());
  return end - elements.begin();
}

// Compares addresses, and only those of neighbours: p, p, q becomes p, q, but p, q, p stays. The
// dropped pointers aren't freed, because the same block is still in the array.
int32_t xar_unique_ptrs(btkXar xar) {
  const std::span<void*> elements = pointersOf(xar.get());
  for (size_t i = 1; i < elements.size(); i++) {
    if (elements[i - 1] == elements[i]) elements[i - 1] = nullptr;
  }
  return xar_compact_ptrs(xar);
}

int32_t xar_sort_unique_ptrs(btkXar xar, btkCompare* compare) {
  ptr_array_sort(xar_count(xar), compare, xar.get());
  return xar_unique_ptrs(xar);
}

// Keeps the last of each run of neighbours that compare as equal. The others are collected in
// `dropped`, each block once, so the caller can release them; blocks that are still in the array
// aren't listed. Without `dropped`, they are just removed.
int32_t xar_unique_ptrs_eq(btkXar xar, btkXar dropped, btkCompare* compare) {
  const std::span<void*> elements = pointersOf(xar.get());
  void** others = nullptr;
  for (size_t i = 1; i < elements.size(); i++) {
    void*& element = elements[i - 1];
    if (compare(element, elements[i]) != 0) continue;
    const std::span<void*> known = xar_elements(others);
    const bool isKnown = std::find(known.begin(), known.end(), element) != known.end();
    if (dropped && element != elements[i] && !isKnown) xar_append(&others, element);
    element = nullptr;
  }
  const int32_t left = xar_compact_ptrs(xar);
  if (!dropped) return left;
  // Of the equal elements a, b, a, the last one is left, so `a` isn't dropped after all.
  ptr_xar_subtract(&others, static_cast<void**>(xar.get()));
  // The caller gets null instead of an empty array, so there is nothing to free if nothing was
  // dropped.
  if (xar_count(&others) == 0) xar_free(&others);
  dropped.set(others);
  return left;
}

int32_t xar_sort_unique_ptrs_eq(btkXar xar, btkXar dropped, btkCompare* compare) {
  ptr_array_sort(xar_count(xar), compare, xar.get());
  return xar_unique_ptrs_eq(xar, dropped, compare);
}

// Shifts the elements between both places by one. Moving 0 to 2 in 1, 2, 3, 4 rotates the first
// three elements to the left and gives 2, 3, 1, 4; moving 3 to 1 rotates the last three to the
// right and gives 1, 4, 2, 3.
int32_t xar_move(btkXar xar, int32_t from, int32_t to) {
  if (!hasRange(xar, from, 1) || !hasRange(xar, to, 1)) {
    return static_cast<int32_t>(btkBaseStatus::E_INVALID_INPUT);
  }
  char* const first = elementOf(xar.get(), std::min(from, to));
  char* const end = elementOf(xar.get(), std::max(from, to) + 1);
  const int32_t size = xar_header(xar.get())->size;
  // This rotates bytes, but the middle is a whole element away from one end, so elements stay
  // intact.
  std::rotate(first, from < to ? first + size : end - size, end);
  return 0;
}

void xar_swap(void* array, int32_t a, int32_t b) {
  if (!hasRange(&array, a, 1) || !hasRange(&array, b, 1)) {
    dbg_err_crash("xar_swap", "Invalid request");
    return;
  }
  char* const element = elementOf(array, a);
  // swap_ranges needs ranges that don't overlap, so an element isn't swapped with itself.
  if (a != b) std::swap_ranges(element, element + xar_header(array)->size, elementOf(array, b));
}

int32_t xar_sort(btkXar xar, btkCompare* compare) {
  const int32_t count = xar_count(xar);
  // The header is read only if there are elements, because a null array has none.
  if (count > 0) sort_array(count, compare, xar.get(), xar_header(xar.get())->size);
  return count;
}

namespace {

// Calls use(element, i) for each element of a table, which consists of several arrays. `i` counts
// through all arrays, and `element` is the address of the element.
template <class Use>
void forEachOf(btkHar har, const Use& use) {
  size_t i = 0;
  for (const void* array : pointersOf(har.get())) {
    for (int32_t each = 0, count = xar_count(&array); each < count; each++) {
      use(elementOf(array, each), i++);
    }
  }
}

}  // namespace

// Sorts the addresses of the elements, so `compare` gets pointers into the table. The elements are
// then gathered in a separate buffer, because writing them back directly would overwrite some that
// are still to be copied.
void har_sort(btkHar har, btkCompare* compare) {
  if (har_count(har) == 0) return;
  const size_t size = xar_header(*static_cast<void**>(har.get()))->size;
  std::vector<void*> order(har_count(har));
  forEachOf(har, [&](char* element, size_t i) { order[i] = element; });
  ptr_array_sort(order.size(), compare, order.data());
  std::vector<char> sorted(order.size() * size);
  for (size_t i = 0; i < order.size(); i++) memcpy(&sorted[i * size], order[i], size);
  forEachOf(har, [&](char* element, size_t i) { memcpy(element, &sorted[i * size], size); });
}

// Here the elements are pointers themselves, and `compare` gets their values. `order` holds these
// values and not addresses in the table, so they can be written back without another buffer.
void har_sort_ptrs(btkHar har, btkCompare* compare) {
  std::vector<void*> order(har_count(har));
  forEachOf(har, [&](char* element, size_t i) { order[i] = *reinterpret_cast<void**>(element); });
  ptr_array_sort(order.size(), compare, order.data());
  forEachOf(har, [&](char* element, size_t i) { *reinterpret_cast<void**>(element) = order[i]; });
}

void har_sort_ptrs_mt(btkHar har, btkCompare* compare) { har_sort_ptrs(har, compare); }

// Keeps the first of equal neighbours: 5, 5, 7, 5 becomes 5, 7, 5. The table must be sorted if
// each value is to be left once.
void har_unique_values(btkHar har) {
  std::vector<void*> kept;
  forEachOf(har, [&](char* element, size_t) {
    void* value = *reinterpret_cast<void**>(element);
    if (kept.empty() || kept.back() != value) kept.push_back(value);
  });
  if (kept.empty()) return;
  // Resized before the values are written, so that the loop visits as many elements as there are
  // in `kept`.
  har_resize(har, kept.size());
  forEachOf(har, [&](char* element, size_t i) { *reinterpret_cast<void**>(element) = kept[i]; });
}

// ---- Records that own something

namespace {

void releaseRecords(btkXar xar, int32_t first, int32_t count, btkReleaseRecord* function) {
  for (int32_t i = first; function && i < first + count; i++) function(elementOf(xar.get(), i));
}

}  // namespace

// Unlike xar_alloc_or_resize, this keeps no old records: all are released, and the array then has
// `count` new ones. A wrong size is noticed before anything is released.
void xar_str_alloc_or_resize(btkXar xar, int32_t count, int32_t size, int32_t growth,
                             btkReleaseRecord* function) {
  if (!xar) {
    dbg_err_crash("xar_str_alloc_or_resize", "bad parameter: xar");
    return;
  }
  const int32_t before = xar.get() ? xar_header(xar.get())->size : size;
  if (before != size) {
    dbg_err_crash("xar_str_alloc_or_resize",
                  "inconsistent size: old (%d) != request (%d) - SERIOUS ERROR.", before, size);
    return;
  }
  releaseRecords(xar, 0, xar_count(xar), function);
  // With a count of 0, the resizing has no records to preserve. Otherwise the array would keep
  // pointers that were just released.
  xar_resize(xar, 0);
  xar_alloc_or_resize(xar, count, size, growth);
}

void xar_str_free(btkXar xar, btkReleaseRecord* function) {
  if (!xar) {
    dbg_err_crash("xar_str_free", "bad parameter: xar");
    return;
  }
  releaseRecords(xar, 0, xar_count(xar), function);
  xar_free(xar);
}

// A null array is accepted without an error, whatever the range is.
void xar_str_delete(btkXar xar, int32_t index, int32_t count, btkReleaseRecord* function) {
  if (!xar) {
    dbg_err_crash("xar_str_delete", "bad parameter: xar");
  } else if (xar.get() && !hasRange(xar, index, count)) {
    dbg_err_crash("xar_str_delete", "bad parameters: idx or n_elems");
  } else if (xar.get()) {
    releaseRecords(xar, index, count, function);
    xar_remove(xar, index, count);
  }
}

// Source and target must be different arrays, because the target's records are released before the
// copying starts. If the source is null, the target keeps its records.
void* xar_str_copy(btkXar from, btkXar to, btkReleaseRecord* function, btkCopyRecord* copy) {
  if (!from || !to || (from.get() && from.get() == to.get())) {
    dbg_err_crash("xar_str_copy", "bad parameters");
    return nullptr;
  }
  const void* source = from.get();
  if (!source) return nullptr;
  const btkXarHeader* header = xar_header(source);
  return array_to_xar_str_copy(source, to, header->count, header->size, header->growth, function,
                               copy);
}

// `copy` has to fill each new record completely, since the bytes of the source aren't copied
// beforehand. Without `copy`, the new records stay as they were allocated.
void* array_to_xar_str_copy(const void* base, btkXar to, int32_t count, int32_t size,
                            int32_t growth, btkReleaseRecord* function, btkCopyRecord* copy) {
  const bool isSame = to && base && base == to.get();
  if (!to || isSame || (count >= 1 && !base) || count < 0 || size < 1 || growth < 0) {
    dbg_err_crash("array_to_xar_str_copy", "bad parameters");
    return nullptr;
  }
  if (!base) return nullptr;
  xar_str_alloc_or_resize(to, count, size, growth, function);
  void* result = to.get();
  // The resizing may have failed after the old records were released. Without this check, the loop
  // would write beyond the end of the array.
  if (!result || xar_header(result)->size != size || xar_count(to) != count) return nullptr;
  for (int32_t i = 0; copy && i < count; i++) {
    copy(static_cast<const char*>(base) + int64_t{i} * size, elementOf(result, i));
  }
  return result;
}

// Fills `to`, or a new block if `to` is null, which then belongs to the caller. If `from` is null,
// nothing is copied and the block is returned as it is.
void* str_alloc_or_copy(const void* from, void* to, int32_t size) {
  constexpr int32_t kLargest = 20480;
  if (size > kLargest) {
    dbg_err_crash("str_alloc_or_copy", "too big structure");
    return nullptr;
  }
  if (from && from == to) {
    dbg_err_crash("str_alloc_or_copy", "bad parametres: p_str_from or p_str_to");
    return nullptr;
  }
  if (!to) to = getmem(size);
  return to && from ? memcpy(to, from, size) : to;
}

// ---- Functions by number

btkFunctionEntry* functab_to_xar(const btkFunctionEntry* table) {
  btkFunctionEntry* result = nullptr;
  // The entry without a function is appended too before the loop ends, so the copy is a complete
  // table that functab_find can search.
  for (const btkFunctionEntry* entry = table; entry;
       entry = entry->function ? entry + 1 : nullptr) {
    xar_append(&result, *entry);
  }
  return result;
}

// The first entry without a function ends the table, whatever its key is.
void (*functab_find(const btkFunctionEntry* table, int32_t key))() {
  for (const btkFunctionEntry* entry = table; entry && entry->function; entry++) {
    if (entry->key == key) return entry->function;
  }
  return nullptr;
}

// Expects the entry for a key at the index of that key, so the table must have more than `key`
// entries. If another key is there, it reports this and searches from the start. This search ends
// at the key -1 and not at an entry without a function, so such a table needs that key at its end.
void (*get_func_from_functab(const btkFunctionEntry* table, int32_t key))() {
  if (!table) return nullptr;
  if (key >= 0 && table[key].key == key) return table[key].function;
  dbg_err_crash("get_func_from_functab", "functable[key].key != key:  fix the fucntable.");
  for (const btkFunctionEntry* entry = table; entry->key != -1; entry++) {
    if (entry->key == key) return entry->function;
  }
  return nullptr;
}
