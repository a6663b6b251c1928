// Inside the library: formatted text that leaves nothing behind in its thread, as str_vprintf_alloc does.
#pragma once

#include <cstdarg>
#include <cstddef>
#include <optional>
#include <string>

// None for no format, or one that can't be printed.
std::optional<std::string> btkFormatted(const char* format, va_list arguments);

// Declares `text`, the same of a function that ends with "format, ...".
#define BTK_FORMATTED(text)                                                \
  va_list arguments;                                                       \
  va_start(arguments, format);                                             \
  const std::optional<std::string> text = btkFormatted(format, arguments); \
  va_end(arguments)

// To so many bytes, and whole characters.
void btkCut(std::string* text, size_t bytes);
