// For tests: texts that the library hands over.
#pragma once

#include <string>

#include "foundation/dpg/memory.h"

// The text, which is freed; "(null)" for null.
inline std::string taken(char* text) {
  const dpgOwned<char> owned(text);
  return text ? text : "(null)";
}
