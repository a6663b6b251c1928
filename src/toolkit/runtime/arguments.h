// Inside the library: for functions that end with "format, ...".
#pragma once

#include <cstdarg>

// The whole body: `call` gets the rest as `arguments`.
#define BTK_WITH_ARGUMENTS(call) \
  va_list arguments;             \
  va_start(arguments, format);   \
  const auto result = call;      \
  va_end(arguments);             \
  return result;
