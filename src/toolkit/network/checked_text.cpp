/*
 * Compares the full length of a text with the room for it, to tell whether it fits.
 */
#include "toolkit/network/checked_text.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>

int32_t btk_strcpy_checked(const char* source, int32_t size, char* destination) {
  if (size <= 0) return 1;
  const size_t length = strlen(source);
  // The terminating zero needs a byte, too: five letters fit into size 6, but not into 5.
  const bool fits = length < static_cast<size_t>(size);
  if (fits) memcpy(destination, source, length);
  destination[fits ? length : 0] = 0;
  return !fits;
}

int32_t btk_snprintf_1k(char* destination, int32_t count, const char* format, ...) {
  constexpr int32_t kRoom = 1024;
  // Count 5 needs a buffer of 6 bytes; a negative count becomes 0 and still needs one.
  const int32_t most = std::clamp(count, 0, kRoom - 1);
  *destination = 0;
  va_list arguments;
  va_start(arguments, format);
  const int32_t length = vsnprintf(destination, most + 1, format, arguments);
  va_end(arguments);
  return length <= most ? length : -1;
}
