// Inside the library: keywords and values in either form. Some keywords stand in the text form only, and
// some values have no keyword in the binary one.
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
  void putInText(Token token, char after = '\0');    // nothing in the binary form
  void putValue(Token token, int32_t value);         // the value alone in the binary form
  void putSized(Token token, size_t size);           // a list of so many
  void putNumbers(std::span<const double> numbers);  // on a line, in single precision
  void putNumbers(std::initializer_list<double> numbers) {
    putNumbers(std::span(numbers.begin(), numbers.size()));
  }
  void putIntegers(std::initializer_list<int32_t> numbers);
  void putText(const std::string& text);

  // After keywords that other programs gave a text.
  void putNoText() {
    if (!isText_) putBytes(0);
  }
  void putByte(uint8_t byte) { content_ += static_cast<char>(byte); }

  // Takes back what came after the first `size` bytes.
  void cut(size_t size) { content_.resize(size); }

 private:
  void putBytes(uint32_t value);

  const bool isText_;
  std::string content_;
};

}  // namespace ol4
