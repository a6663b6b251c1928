/*
 * Wraps the C allocation functions so that null comes back just for an empty request, such as size
 * 0 or a null text. When libc can't allocate, control goes to fail, which doesn't return, so the
 * code after each check can use the block as it is.
 */
#include "foundation/dpg/memory.h"

#include <cstring>
#include <new>
#include <string>

#include "foundation/dpg/error.h"

namespace {

// Reports a failed allocation and throws std::bad_alloc, so the job fails (guard.h).
template <class... Values>
[[noreturn]] void fail(const char* format, Values... values) {
  dpgError(1001, 1, format, values...);
  throw std::bad_alloc();
}

}  // namespace

void* dpgMalloc(size_t size) {
  if (size == 0) return nullptr;
  void* block = malloc(size);
  if (!block) fail("Malloc failure allocating %zu bytes - Enough memory?\n", size);
  return block;
}

void* dpgCalloc(size_t count, size_t size) {
  if (count == 0 && size == 0) return nullptr;
  void* block = calloc(count, size);
  if (!block) fail("Calloc failure allocating %zu bytes - Enough memory?\n", count * size);
  return block;
}

void* dpgRealloc(void* block, size_t size) {
  // For size 0, realloc in glibc frees the block and returns null, which the check below would
  // take for a failure.
  if (size == 0) {
    free(block);
    return nullptr;
  }
  void* resized = realloc(block, size);
  // When this throws, the old block is still allocated and remains the caller's.
  if (!resized) fail("Realloc failure allocating %zu bytes - Enough memory?\n", size);
  return resized;
}

char* dpgStrdup(const char* text) {
  if (!text) return nullptr;
  char* copy = strdup(text);
  if (!copy) fail("Strdup failure - Enough memory?\n");
  return copy;
}

void dpgReplaceText(char** field, const char* text) {
  // The copy comes first: if it throws, the field still owns its old text. A null text leaves the
  // field null.
  char* copy = dpgStrdup(text);
  free(*field);
  *field = copy;
}

char16_t* dpgWcsdup(const char16_t* text) {
  if (!text) return nullptr;
  // Three characters need (3 + 1) * 2 = 8 bytes, with the terminating zero.
  const size_t bytes = (std::char_traits<char16_t>::length(text) + 1) * sizeof(char16_t);
  void* copy = malloc(bytes);
  if (!copy) fail("_wcsdup failure - Enough memory?\n");
  return static_cast<char16_t*>(memcpy(copy, text, bytes));
}
