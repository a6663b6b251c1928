#include "toolkit/unicode/escape_reader.h"

#include <algorithm>

#include "toolkit/unicode/escape.h"
#include "toolkit/unicode/escape_run.h"

UErrorCode btkEscapeReader::convert(btkCodec<char16_t, char>* codec, char16_t** to, char16_t* toEnd,
                                    const char** from, const char* end, bool isLast,
                                    int32_t* offsets) {
  const char* const origin = *from;
  std::fill(offsets_ + start_, offsets_ + end_, -1);
  UErrorCode error = U_BUFFER_OVERFLOW_ERROR;  // the codec may still have output
  for (;;) {
    const bool hasMore = error == U_BUFFER_OVERFLOW_ERROR;
    while (start_ < end_ && (ready_ > 0 || findItem(!hasMore && isLast))) {
      if (*to == toEnd) return U_BUFFER_OVERFLOW_ERROR;
      *(*to)++ = units_[start_];
      if (offsets) *offsets++ = offsets_[start_];
      start_++;
      ready_--;
    }
    if (!hasMore) return error;
    error = refill(codec, from, end, isLast, origin);
  }
}

UErrorCode btkEscapeReader::refill(btkCodec<char16_t, char>* codec, const char** from,
                                   const char* end, bool isLast, const char* origin) {
  std::copy(offsets_ + start_, offsets_ + end_, offsets_);
  char16_t* at = std::copy(units_ + start_, units_ + end_, units_);
  int32_t* const added = offsets_ + (at - units_);
  const auto before = static_cast<int32_t>(*from - origin);
  const UErrorCode error = codec->convert(&at, units_ + kRoom, from, end, isLast, added);
  start_ = 0;
  end_ = static_cast<int>(at - units_);
  std::for_each(added, offsets_ + end_, [&](int32_t& offset) {
    if (offset >= 0) offset += before;
  });
  return error;
}

// Determines how many of the next code units can be delivered together: an escape run, the
// characters of an escape, or a single unit. Returns false if more text is needed to decide that.
// `isOver` says that there is no more text.
bool btkEscapeReader::findItem(bool isOver) {
  const char16_t *const at = units_ + start_, *const end = units_ + end_;
  char16_t units[BTK_ESCAPE_UNITS];
  int count;
  bool isCut = false;
  ready_ = 1;
  if (const char16_t* next = escape_run_check_u16(at, end)) {
    ready_ = static_cast<int>(next - at);
  } else if (*at == BTK_RUN_START) {
    isCut = escape_run_may_follow(at, end);
  } else if (const char16_t* next = escape_decode(at, end, units, &count, &isCut)) {
    const int32_t offset = offsets_[start_];
    start_ = static_cast<int>(next - units_) - count;
    std::copy_n(units, count, units_ + start_);
    std::fill_n(offsets_ + start_, count, offset);
    ready_ = count;
  }
  if (isCut && !isOver) ready_ = 0;
  return ready_ > 0;
}
