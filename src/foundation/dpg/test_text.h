// For tests: texts that the library returns and the caller has to free.
#pragma once

#include <string>

#include "foundation/dpg/memory.h"

// Frees `text`, which a function of the library has returned, and returns a copy; "(null)" for
// null.
inline std::string taken(char* text) {
  const dpgOwned<char> owned(text);
  return text ? text : "(null)";
}
