// Inside the library: writes keywords and values in binary or text form. Some keywords exist only
// in the text form, and some values have no keyword in the binary form.
#pragma once

#include <span>
#include <string>

#include "writers/ol4/tokens.h"

namespace ol4 {

class Output {
 public:
  explicit Output(bool isText) : isText_(isText) {}

  bool isText() const { return isText_; }
  const std::string& content() const { return content_; }

  void put(Token token, char after = '\n');
  void putInText(Token token, char after = '\0');    // writes nothing in the binary form
  void putValue(Token token, int32_t value);         // writes only the value in the binary form
  void putSized(Token token, size_t size);           // starts a list of `size` elements
  void putNumbers(std::span<const double> numbers);  // in one line, in single precision
  void putNumbers(std::initializer_list<double> numbers) {
    putNumbers(std::span(numbers.begin(), numbers.size()));
  }
  void putIntegers(std::initializer_list<int32_t> numbers);
  void putText(const std::string& text);

  // Writes an empty text in a binary file. It stands after keywords where readers expect a text.
  void putNoText() {
    if (!isText_) putBytes(0);
  }
  void putByte(uint8_t byte) { content_ += static_cast<char>(byte); }

  // Removes everything that was written after the first `size` bytes.
  void cut(size_t size) { content_.resize(size); }

 private:
  void putBytes(uint32_t value);

  const bool isText_;
  std::string content_;
};

}  // namespace ol4
