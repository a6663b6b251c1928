// Inside the generator: pieces of C++ code.
#pragma once

#include <string_view>

#include "neutral/schema/ndgen/schema.h"

// `format` with the texts in the place of its dollars.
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

// What descriptors are made for, and what a collection is of: "xint", "ND_Style_L01".
std::string described(const Schema& schema, const std::string& type);
// How a value is passed: "xint", "xrchandle<ND_Style_L01>".
std::string passed(const Schema& schema, const std::string& type);
// " = xintNil" and the like behind a field that needs it.
std::string unset(const Attribute& attribute);

// A text that grows line by line.
class CodeWriter {
 protected:
  template <class... Texts>
  void put(std::string_view format, const Texts&... texts) {
    out_ += fill(format, texts...);
  }

  std::string out_;
};
