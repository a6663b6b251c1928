// Inside the generator: pieces of C++ code.
#pragma once

#include <string_view>

#include "neutral/schema/ndgen/schema.h"

// Returns `format` with each "$" replaced by the next text.
template <class... Texts>
std::string fill(std::string_view format, const Texts&... texts) {
  std::string result;
  const std::string_view list[] = {texts..., ""};
  const std::string_view* next = list;
  for (const char c : format) {
    if (c == '$') {
      result += *next++;
    } else {
      result += c;
    }
  }
  return result;
}

// Returns the C++ type that stands for a type of the schema in type descriptions and as the element
// of a collection, such as "xint" or "ND_Style_L01".
std::string described(const Schema& schema, const std::string& type);
// Returns the C++ type with which a value is passed to functions, such as "xint" or
// "xrchandle<ND_Style_L01>".
std::string passed(const Schema& schema, const std::string& type);
// Returns the initial value of a field, such as " = xintNil", or an empty text when it needs none.
std::string unset(const Attribute& attribute);

// Base of the classes that write C++ code. The text grows line by line.
class CodeWriter {
 protected:
  template <class... Texts>
  void put(std::string_view format, const Texts&... texts) {
    out_ += fill(format, texts...);
  }

  std::string out_;
};
