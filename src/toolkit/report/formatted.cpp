#include "toolkit/report/formatted.h"

#include "toolkit/runtime/print.h"
#include "toolkit/unicode/utf_inline.h"

std::optional<std::string> btkFormatted(const char* format, va_list arguments) {
  if (!format) return {};
  va_list again;
  va_copy(again, arguments);
  const int length = btk_vsnprintf(nullptr, 0, format, again);
  va_end(again);
  if (length < 0) return {};
  std::string text(length, 0);
  btk_vsnprintf(text.data(), text.size() + 1, format, arguments);
  return text;
}

void btkCut(std::string* text, size_t bytes) {
  if (text->size() <= bytes) return;
  while (bytes > 0 && utf::isContinuation((*text)[bytes])) bytes--;
  text->resize(bytes);
}
