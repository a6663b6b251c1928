#include "toolkit/text/wide.h"

size_t wstrlen(const char16_t* text) {
  size_t length = 0;
  while (text[length] != 0) length++;
  return length;
}

int wstrcmp(const char16_t* a, const char16_t* b) {
  while (*a != 0 && *a == *b) a++, b++;
  return *a - *b;
}

int wstrncmp(const char16_t* a, const char16_t* b, size_t count) {
  for (; count > 0; a++, b++, count--) {
    if (*a != *b) return *a - *b;
    if (*a == 0) break;
  }
  return 0;
}

char16_t* wstrcpy(char16_t* destination, const char16_t* source) {
  char16_t* to = destination;
  while ((*to++ = *source++) != 0) {}
  return destination;
}

char16_t* wstrncpy(char16_t* destination, const char16_t* source, size_t count) {
  for (size_t i = 0; i < count; i++) {
    destination[i] = *source;
    if (*source != 0) source++;
  }
  return destination;
}

char16_t* wstrcat(char16_t* destination, const char16_t* source) {
  wstrcpy(destination + wstrlen(destination), source);
  return destination;
}

char16_t* wstrncat(char16_t* destination, const char16_t* source, size_t count) {
  char16_t* to = destination + wstrlen(destination);
  for (; count > 0 && *source != 0; count--) *to++ = *source++;
  *to = 0;
  return destination;
}
