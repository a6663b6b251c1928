#include "toolkit/network/form_encoding.h"

#include <cstring>
#include <string>

#include "toolkit/network/escape.h"

bool btkCGIEncode(const char* text, btkString& encoded) {
  if (!text) return false;
  std::string result;
  for (; *text; text++) {
    char escape[BTK_ESCAPE_LENGTH];
    *text == ' ' ? result += '+' : result.append(escape, btk_escape(*text, escape));
  }
  encoded = result.c_str();
  return true;
}

bool btkCGIDecode(const char* text, btkString& decoded) {
  if (!text) return false;
  std::string result;
  while (*text) {
    char byte;
    int count;
    const bool isBlank = *text == '+';
    text += btk_unescape(text, &byte, &count);
    result += isBlank ? ' ' : byte;
  }
  decoded = result.c_str();
  return true;
}

int64_t btkCGIDecodeW(const char16_t* text, const char16_t* end, char* buffer, size_t size) {
  const std::u16string source = end ? std::u16string(text, end) : text;
  std::string result;
  for (const char16_t* next = source.c_str(); *next;) {
    char bytes[4];
    int count;
    const bool isBlank = *next == '+';
    next += btk_unescape(next, bytes, &count);
    if (count == 0) return -1;
    if (buffer && size >= 2 && result.size() + count >= size) break;
    isBlank ? result += ' ' : result.append(bytes, count);
  }
  if (buffer && size >= 2) memcpy(buffer, result.c_str(), result.size() + 1);
  return static_cast<int64_t>(result.size());
}
