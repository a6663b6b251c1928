// Inside the library: a macro for the body of functions whose last parameters are "format, ...".
#pragma once

#include <cstdarg>

// Makes the list of the variable arguments and returns the result of `call`, an expression that
// uses the list under the name `arguments`.
#define BTK_WITH_ARGUMENTS(call) \
  va_list arguments;             \
  va_start(arguments, format);   \
  const auto result = call;      \
  va_end(arguments);             \
  return result;
