/*
 * Looks up an element by binary search and, if asked, inserts it at the place where the search
 * ended, which keeps the array sorted. The other functions build on this one search and differ
 * only in what they report or remove, so they need an array sorted by the same comparison.
 */
#include "toolkit/containers/sorted_array.h"

int32_t sorted_xar_search(btkXar xar, const void* element, btkCompare* compare, bool inserts,
                          bool* found) {
  if (found) *found = false;
  if (!xar.get()) return -1;
  int32_t size, count, most, index;
  xar_params(xar, &size, nullptr, &count, &most);
  const bool isThere = binary_search_array(count, compare, size, element, xar.get(), &index);
  if (found) *found = isThere;
  if (isThere) return index;
  if (!inserts) return -1;
  // An equal element has been returned by now, so a full array matters only for new ones.
  if (count >= most) return BTK_ARRAY_FULL;
  return xar_insert(xar, index, 1, element) ? index : -1;
}

int32_t sorted_xar_insert(btkXar xar, const void* element, btkCompare* compare) {
  return sorted_xar_search(xar, element, compare, true, nullptr);
}

bool sorted_xar_add(btkXar xar, const void* element, btkCompare* compare) {
  // Needs no initial value, since sorted_xar_search sets it before it returns.
  bool wasThere;
  sorted_xar_search(xar, element, compare, true, &wasThere);
  return wasThere;
}

int32_t sorted_xar_index(btkXar xar, const void* element, btkCompare* compare) {
  return sorted_xar_search(xar, element, compare, false, nullptr);
}

bool sorted_xar_contains(btkXar xar, const void* element, btkCompare* compare) {
  return sorted_xar_index(xar, element, compare) >= 0;
}

bool sorted_xar_remove(btkXar xar, const void* element, btkCompare* compare) {
  const int32_t index = sorted_xar_index(xar, element, compare);
  if (index >= 0) xar_remove(xar, index, 1);
  return index >= 0;
}
