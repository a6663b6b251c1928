// Inside the library: the body of functions whose parameters end with "format, ...".
#pragma once

#include <cstdarg>

// Calls `call`, which finds the variable arguments in `arguments`, and returns its result.
#define BTK_WITH_ARGUMENTS(call) \
  va_list arguments;             \
  va_start(arguments, format);   \
  const auto result = call;      \
  va_end(arguments);             \
  return result;
