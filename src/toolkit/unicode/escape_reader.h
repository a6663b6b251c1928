// Inside the library: reads text piece by piece if its encoding is stateful, which means that the
// meaning of a byte depends on earlier ones. In such text, escapes (escape.h) can be recognised
// only after the conversion to UTF-16.
#pragma once

#include <cstdint>

#include "toolkit/unicode/codec.h"

class btkEscapeReader {
 public:
  // Converts a piece of text to UTF-16, and replaces the escapes in it by the characters for which
  // they stand. `isLast` says that no more text follows. Returns U_BUFFER_OVERFLOW_ERROR if the
  // target is full, and the next call writes the rest. `offsets` is described at btkCodec::convert
  // (codec.h).
  UErrorCode convert(btkCodec<char16_t, char>* codec, char16_t** to, char16_t* toEnd,
                     const char** from, const char* end, bool isLast, int32_t* offsets);
  int32_t pending() const { return end_ - start_; }
  void reset() { start_ = end_ = ready_ = 0; }

 private:
  static constexpr int kRoom = 512;

  bool findItem(bool isOver);
  UErrorCode refill(btkCodec<char16_t, char>* codec, const char** from, const char* end,
                    bool isLast, const char* origin);

  char16_t units_[kRoom];
  int32_t offsets_[kRoom];
  int start_ = 0, end_ = 0;
  int ready_ = 0;  // number of units at `start_` that can be delivered
};
