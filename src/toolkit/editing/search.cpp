/*
 * Most searches in arrays go through `findFrom`, which tests indexes in ascending order with a
 * condition from the caller, so the first match wins. The conditions treat null entries as no
 * match. Searches within one text use the standard library, with checks before them where an empty
 * text or part needs another result. The comparisons at the end give an order instead of an index,
 * and `wstr_xarray_equal` builds on one of them. Nothing here changes the texts or arrays it is
 * given.
 */
#include "toolkit/editing/search.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "toolkit/containers/sort.h"
#include "toolkit/memory/array.h"
#include "toolkit/runtime/text_slots.h"
#include "toolkit/text/wide.h"

namespace {

// `end` is exclusive, and an empty or reversed range gives -1 without a call of `isWanted`.
template <class IsWanted>
int32_t findFrom(int32_t first, int32_t end, IsWanted isWanted) {
  for (int32_t i = first; i < end; i++) {
    if (isWanted(i)) return i;
  }
  return -1;
}

// A null text is never the same as another, not even as a second null, so a search for a null key
// finds nothing.
bool isSame(const char* a, const char* b, bool exact) {
  return a && b && (exact ? strcmp(a, b) : btk_stricmp(a, b)) == 0;
}

// Only a to z change, so bytes above 127 must match exactly.
char upperByte(char byte) { return 'a' <= byte && byte <= 'z' ? byte - 32 : byte; }

// The copy provides a buffer of the right length for the result, and the source stays unchanged.
std::u16string upper(const char16_t* text) {
  std::u16string result = text;
  btk_wcsupr(text, result.data());
  return result;
}

}  // namespace

int32_t str_index(const char* text, const char* part) {
  // strstr would find an empty part at 0 even in an empty text, so that case is caught first.
  const char* found = *text ? strstr(text, part) : nullptr;
  return found ? static_cast<int32_t>(found - text) : -1;
}

int32_t str_index_nocase(const char* text, const char* part) {
  const std::string_view all(text), wanted(part);
  if (all.empty()) return -1;
  const auto found = std::search(all.begin(), all.end(), wanted.begin(), wanted.end(),
                                 [](char a, char b) { return upperByte(a) == upperByte(b); });
  return found == all.end() && !wanted.empty() ? -1 : static_cast<int32_t>(found - all.begin());
}

bool wstr_overlaps(const char16_t* text, const char16_t* part) {
  const std::u16string_view all(text), wanted(part);
  // Near the end, substr returns less than the length of `part`, and this remainder only has to be
  // its beginning. For "wheel" and "eleven" the loop succeeds at index 3, where "el" is left. An
  // empty part is found in any text that isn't empty.
  for (size_t at = 0; at < all.size(); at++) {
    if (wanted.starts_with(all.substr(at, wanted.size()))) return true;
  }
  return false;
}

int32_t search::wstr_index(const char16_t* text, const char16_t* part) {
  // find would return 0 for an empty part, so this must come first.
  if (!*part) return -1;
  const size_t found = std::u16string_view(text).find(part);
  return found == std::u16string_view::npos ? -2 : static_cast<int32_t>(found);
}

int32_t str_array_index(const char* const* texts, int32_t count, const char* key) {
  return str_array_find(texts, count, key, true);
}

int32_t str_array_find(const char* const* texts, int32_t count, const char* key, bool exact) {
  return findFrom(0, count, [&](int32_t i) { return isSame(texts[i], key, exact); });
}

int32_t wstr_array_find(const char16_t* const* texts, int32_t count, const char16_t* key,
                        bool exact) {
  // The range includes its last index, so a count of 0 becomes 0 to -1, which is empty.
  return wstr_array_find_range(texts, 0, count - 1, key, exact);
}

// `first` isn't checked and must not be negative.
int32_t wstr_array_find_range(const char16_t* const* texts, int32_t first, int32_t last,
                              const char16_t* key, bool exact) {
  if (!key) return -1;
  return findFrom(first, last + 1, [&](int32_t i) {
    return texts[i] && (exact ? wstrcmp(texts[i], key) : wstr_casecmp(texts[i], key)) == 0;
  });
}

int32_t wstr_array_find_substr(const char16_t* const* texts, int32_t count, int32_t start,
                               const char16_t* key, bool exact) {
  if (start < 0 || !key) return -1;
  // The key is converted once, before the loop, but each text is converted when its turn comes. An
  // empty key matches the first text from `start` on that isn't null.
  const std::u16string wanted = exact ? key : upper(key);
  return findFrom(start, count, [&](int32_t i) {
    return texts[i] && (exact ? texts[i] : upper(texts[i])).find(wanted) != wanted.npos;
  });
}

int32_t str_pair_find(const char* const* texts, const char* key, const char* const* otherTexts,
                      const char* otherKey, int32_t count, bool exact) {
  // Both keys must match at the same index; matches at different indexes don't count.
  return findFrom(0, count, [&](int32_t i) {
    return isSame(texts[i], key, exact) && isSame(otherTexts[i], otherKey, exact);
  });
}

int wstr_array_compare_n(const char16_t* const* a, const char16_t* const* b, int32_t count) {
  for (int32_t i = 0; i < count; i++) {
    if (const int order = wstrcmp(a[i], b[i])) return order;
  }
  return 0;
}

bool wstr_xarray_equal(const char16_t* const* a, const char16_t* const* b) {
  if (!a || !b) return a == b;
  const int32_t count = xar_count(&a);
  // The counts are compared first, so that the comparison of texts can't run past the end of the
  // shorter array.
  return xar_count(&b) == count && wstr_array_compare_n(a, b, count) == 0;
}

// The arguments are addresses of array entries, so null can occur at two levels: the address
// itself and the text stored there. check_pointers decides the order at both.
int str_ptr_compare(const void* a, const void* b, void* context) {
  if (!a || !b) return check_pointers(a, b, context);
  const char* textA = *static_cast<const char* const*>(a);
  const char* textB = *static_cast<const char* const*>(b);
  return textA && textB ? strcmp(textA, textB) : check_pointers(textA, textB, context);
}
