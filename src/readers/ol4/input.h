// Inside the library: reads the values of a stream. After an attempt to read beyond its end, values
// are 0 and isGood() is false. A count is checked against the remaining bytes before anything is
// created.
#pragma once

#include <bit>
#include <cstdint>
#include <string_view>
#include <vector>

namespace ol4 {

class Input {
 public:
  Input(std::string_view bytes, bool isBigEndian) : bytes_(bytes), isBigEndian_(isBigEndian) {}

  bool isGood() const { return isGood_; }
  void refuse() { isGood_ = false; }
  bool atEnd() const { return at_ == bytes_.size(); }
  size_t position() const { return at_; }

  uint8_t byte() { return hasRoom(1, 1) ? static_cast<uint8_t>(bytes_[at_++]) : 0; }
  bool startsWith(std::string_view next) const { return bytes_.substr(at_).starts_with(next); }

  uint32_t word() {
    if (!hasRoom(1, 4)) return 0;
    uint32_t value = 0;
    for (int i = 0; i < 4; i++) {
      const int shift = 8 * (isBigEndian_ ? 3 - i : i);
      value |= uint32_t{static_cast<uint8_t>(bytes_[at_++])} << shift;
    }
    return value;
  }

  void skip(uint64_t count) {
    if (hasRoom(count, 1)) at_ += count;
  }

  std::string_view text() {
    const uint32_t length = word();
    if (!hasRoom(length, 1)) return {};
    at_ += length;
    return bytes_.substr(at_ - length, length);
  }

  // Reads `count` numbers. Returns an empty list when fewer are left.
  std::vector<double> numbers(uint64_t count) {
    std::vector<double> numbers;
    if (!hasRoom(count, 4)) return numbers;
    numbers.reserve(count);
    for (uint64_t i = 0; i < count; i++) numbers.push_back(std::bit_cast<float>(word()));
    return numbers;
  }

 private:
  bool hasRoom(uint64_t count, size_t width) {
    if (isGood_ && count <= (bytes_.size() - at_) / width) return true;
    return isGood_ = false;
  }

  std::string_view bytes_;
  size_t at_ = 0;
  bool isBigEndian_;
  bool isGood_ = true;
};

}  // namespace ol4
