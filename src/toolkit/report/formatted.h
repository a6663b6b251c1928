// Inside the library: formatted text as a std::string. Unlike str_vprintf_alloc, this doesn't use
// the thread's buffers.
#pragma once

#include <cstdarg>
#include <cstddef>
#include <optional>
#include <string>

// Formats a text. Returns nothing when `format` is null or invalid.
std::optional<std::string> btkFormatted(const char* format, va_list arguments);

// Declares the variable `text` with the formatted text. Use this macro in functions whose
// parameters end with "format, ...".
#define BTK_FORMATTED(text)                                                \
  va_list arguments;                                                       \
  va_start(arguments, format);                                             \
  const std::optional<std::string> text = btkFormatted(format, arguments); \
  va_end(arguments)

// Cuts a text to at most `bytes` bytes, without cutting a character in half.
void btkCut(std::string* text, size_t bytes);
