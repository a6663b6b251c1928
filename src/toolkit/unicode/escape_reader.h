// Inside the library: reads encodings in which the same bytes mean different things, piece by piece. There, escapes
// are found in the wide text.
#pragma once

#include <cstdint>

#include "toolkit/unicode/codec.h"

class btkEscapeReader {
 public:
  // As the codec's own.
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
  int ready_ = 0;  // units that go as they are
};
