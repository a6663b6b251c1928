// Inside the library: the three targets of a text conversion, which are a buffer, a new text, or
// only the length. When a buffer is full, also shortens escape runs, which stand for characters
// that an encoding lacks (escape_run.h).
#pragma once

#include <cstring>
#include <type_traits>

#include "toolkit/core/status.h"
#include "toolkit/unicode/escape_run.h"
#include "toolkit/unicode/utf_inline.h"
#include "toolkit/unicode/utf_text.h"

namespace utf {

inline btkStatus statusOf(btkUtfResult result) {
  switch (result) {
    case BTK_UTF_DONE:
      return BTK_E_OK;
    case BTK_UTF_FULL:
      return BTK_E_BUFFER_OVERFLOW;
    case BTK_UTF_NO_MEMORY:
      return BTK_E_NO_MEMORY;
    case BTK_UTF_ILLEGAL:
      return BTK_E_INVALID_CHAR_SEQUENCE;
  }
  return BTK_E_ERROR;
}

// Returns the position of the terminating zero, or the end of the first `count` code units if there
// is none before that. A negative count means no limit.
inline const char* endOf(const char* text, size_t count) {
  return text + (count > PTRDIFF_MAX ? strlen(text) : strnlen(text, count));
}
template <class Unit>
const Unit* endOf(const Unit* text, size_t count) {
  for (; count >= 8; text += 8, count -= 8) {  // faster than checking both conditions for each unit
    for (int i = 0; i < 8; i++) {
      if (!text[i]) return text + i;
    }
  }
  while (count > 0 && *text) text++, count--;
  return text;
}

inline const char* runAt(const char* at, const char* end, bool byteRuns) {
  return byteRuns ? escape_run_check_bytes(at, end) : escape_run_check_utf8(at, end);
}
inline const char16_t* runAt(const char16_t* at, const char16_t* end, bool) {
  return escape_run_check_u16(at, end);
}
inline const char32_t* runAt(const char32_t* at, const char32_t* end, bool) {
  return escape_run_check_u32(at, end);
}

// ---- Targets. `convert` converts a stretch of text, `put` adds units that mustn't be separated

template <class To>
struct Buffer {
  To* at;
  To* const end;
  const int spare;  // number of units that stay unused

  template <class From>
  btkUtfResult convert(const From** from, const From* stop) {
    return toFixed(&at, end, from, stop, spare);
  }
  btkUtfResult put(const To* units, size_t count) {
    if (end - at - spare < static_cast<ptrdiff_t>(count)) return BTK_UTF_FULL;
    at = std::copy_n(units, count, at);
    return BTK_UTF_DONE;
  }
};

template <class To>
struct Measure {
  int64_t length = 0;

  template <class From>
  btkUtfResult convert(const From** from, const From* stop) {
    return count<To>(&length, from, stop);
  }
  btkUtfResult put(const To*, size_t count) {
    length += count;
    return BTK_UTF_DONE;
  }
};

template <class To>
struct Chunks {
  btkChunkBuf<To> text;

  template <class From>
  btkUtfResult convert(const From** from, const From* stop) {
    return toChunks(&text, from, stop);
  }
  btkUtfResult put(const To* units, size_t count) {
    return text.Append(units, count) ? BTK_UTF_DONE : BTK_UTF_NO_MEMORY;
  }
};

// Converts a text that may contain escape runs, which stand for characters that an encoding lacks
// (escape_run.h). Calls convert(target, &from, stop) for each part between the runs, which has to
// convert the text up to `stop`. The runs themselves are copied unit by unit.
template <class To, class Target, class From, class Convert>
btkUtfResult aroundRuns(Target* target, const From** from, const From* end, bool byteRuns,
                        Convert convert) {
  while (*from < end) {
    const From* run = *from;
    const From* runEnd = nullptr;
    for (; run < end; run++) {
      if (*run == BTK_RUN_START && (runEnd = runAt(run, end, byteRuns))) break;
    }
    btkUtfResult result = convert(target, from, run);
    while (result == BTK_UTF_DONE && runEnd && *from < runEnd) {
      const To unit = static_cast<To>(static_cast<std::make_unsigned_t<From>>(**from));
      result = target->put(&unit, 1);
      if (result == BTK_UTF_DONE) ++*from;
    }
    if (result != BTK_UTF_DONE) return result;
  }
  return BTK_UTF_DONE;
}

// Converts a text to a new one, which the caller frees with btk_dealloc. The new text is null if
// `from` is null. `convert` is called as convert(target, &from, end) and does the conversion.
template <class To, class From, class Convert>
btkStatus toNewText(To** to, size_t* length, const From* from, int64_t count, Convert convert) {
  if (!from) {
    *to = nullptr;
    if (length) *length = 0;
    return BTK_E_OK;
  }
  Chunks<To> chunks;
  const btkUtfResult result = convert(&chunks, &from, endOf(from, count));
  bool isComplete;
  *to = chunks.text.Finish(length, &isComplete);
  return isComplete ? statusOf(result) : BTK_E_NO_MEMORY;
}

// Called when the buffer is full and `from` is within an escape run, which stands for a character
// that an encoding lacks (escape_run.h). Makes a shorter run of the part that was written, with
// room for a terminating zero. If nothing would be left in the run, removes it. If `isWhole` is
// set, always removes it, and moves `from` back to the start of the run.
template <class To, class From>
void cutRun(Buffer<To>* buffer, const From* begin, const From** from, const From* end,
            bool byteRuns, bool isWhole) {
  constexpr int kMost = 2 * BTK_RUN_UNITS + 2;
  const From* start = *from;
  const From* const first = start - begin > kMost ? start - kMost : begin;
  do {
    if (start == first) return;
  } while (*--start != BTK_RUN_START);
  const From* runEnd = runAt(start, end, byteRuns);
  if (!runEnd || runEnd < *from || (runEnd == *from && buffer->at < buffer->end)) return;

  To* runStart = buffer->at;
  do runStart--;
  while (*runStart != BTK_RUN_START);
  To* at = buffer->at;
  while (buffer->end - at < 2 && at > runStart) {
    at--;
    if constexpr (sizeof(To) == 1) {
      if (!byteRuns && isContinuation(*at)) at--;
    }
  }
  if (isWhole) {
    *from = start;
    buffer->at = runStart;
  } else if (at - runStart < 2) {
    buffer->at = runStart;
  } else {
    *at = BTK_RUN_END;
    buffer->at = at + 1;
  }
}

// Converts a text into a buffer. If `to` is null, only measures the length of the result. `flags`
// are btkTextFlags, which for instance leave out the terminating zero. `convert` is called as
// convert(target, &from, end) and does the conversion.
template <class To, class From, class Convert>
btkStatus toBuffer(To* to, size_t room, size_t* length, const From* from, int64_t count,
                   uint32_t flags, bool byteRuns, const Convert& convert) {
  size_t unused;
  if (!length) length = &unused;
  *length = 0;
  const bool hasZero = !(flags & BTK_TEXT_NO_TERMINATOR);
  const From* const end = from ? endOf(from, count) : nullptr;
  if (to && room == 0) return from == end ? BTK_E_OK : BTK_E_INVALID_ARG;
  btkUtfResult result = BTK_UTF_DONE;
  if (to) {
    constexpr size_t kMost = 12;  // the most units that a character can become, as an escape
    const From* const begin = from;
    room = std::min<size_t>(room, kMost * (end - from) + 1);  // `room` may be as large as SIZE_MAX
    Buffer<To> buffer{to, to + room, hasZero};
    result = convert(&buffer, &from, end);
    if (result == BTK_UTF_FULL) {
      cutRun(&buffer, begin, &from, end, byteRuns, flags & BTK_TEXT_WHOLE_LENGTH);
    }
    if (hasZero) *buffer.at = 0;
    *length = buffer.at - to;
  }
  if (!to || (result == BTK_UTF_FULL && flags & BTK_TEXT_WHOLE_LENGTH)) {
    Measure<To> rest;
    const btkUtfResult measured = convert(&rest, &from, end);
    *length += rest.length;
    if (measured != BTK_UTF_DONE) result = measured;
  }
  return statusOf(result);
}

}  // namespace utf
