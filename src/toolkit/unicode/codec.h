// Inside the library: text between a narrow encoding and UTF-16, in pieces of any size.
//
//   btkCodec<char16_t, char> codec(BTK_ENC_SJIS, tou_cb_stop, nullptr, true);
//   UErrorCode error = codec.convert(&to, toEnd, &from, end, true);
//
// It stands before a converter of ICU and does what that can't: ASCII stays itself, escape runs and escapes are
// carried over, Euro signs are read. What a piece or the end of the target cuts waits here for the next call.
// Most text never gets to the converter.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <type_traits>

#include "toolkit/unicode/callbacks.h"
#include "toolkit/unicode/converters.h"
#include "toolkit/unicode/escape.h"

// A private character that ICU writes as the public U+2116, which is no way back.
inline constexpr char16_t BTK_PRIVATE_NUMERO = 0xF86F;

template <class To, class From>
class btkCodec {
 public:
  using Callback =
      std::conditional_t<sizeof(From) == 1, UConverterToUCallback, UConverterFromUCallback>;

  // `callback`: see callbacks.h; `context` has to outlive the codec. `hasEscapes`: reading turns them into their
  // characters, and writing makes one of what would be read as something else. `changes`: what reading makes of
  // ICU's characters.
  btkCodec(int32_t encoding, Callback callback, const void* context, bool hasEscapes,
           const btkUnitChange* changes = nullptr);

  // The first text that needs the converter opens it, too.
  UErrorCode open();

  // U_BUFFER_OVERFLOW_ERROR: more waits for the next call. `isLast`: no more text follows. `offsets` has an
  // entry for each unit written: which one of this call's it came from, or -1.
  UErrorCode convert(To** to, To* toEnd, const From** from, const From* end, bool isLast,
                     int32_t* offsets = nullptr);

  // The beginning of a text that doesn't fit: whole characters, escapes and runs. Returns behind it.
  To* fit(To* to, To* toEnd, const From* from, const From* end);

  int32_t pending() const;  // units that were read and wait
  void reset();

 private:
  static constexpr int kHeld = 84;             // more than any escape or run
  static constexpr ptrdiff_t kMost = 1 << 25;  // that ICU takes at once
  static constexpr int kGrowth = 16;           // bytes that a unit becomes at most, as an escape

  using Number = std::make_unsigned_t<From>;
  static constexpr int kBlock = 16 / sizeof(From);  // units that are looked at together

  // Which units are copied, and which need a closer look first: they may begin an item, or ICU changes them.
  struct Kinds {
    Number last;  // that is copied
    Number euro, currency;
    bool isExchanged;  // ICU's table exchanges 0x1A, 0x1C and 0x7F, as old terminals did
    bool isMoved;      // it has other codes than Windows, which `changes` ask for (callbacks.h)
    const btkUnitChange* changes = nullptr;  // what would be read as something else

    // All that are special up to `last`, which is all that copying has to ask.
    template <class Units>
    auto isSpecialByte(Units units) const;
    template <class Units>
    auto isSpecial(Units units) const;
    bool hasSpecial(const From* block) const;
    bool hasOther(const From* block) const;  // for the converter
    bool isPlain(const From* block) const;
    bool isPlainUnit(From unit) const;
  };

  const From* stretchEnd(const From* at, const From* end) const;
  const From* readItem(const From* at, const From* end, bool* isCut);

  UErrorCode step(To** to, To* toEnd, const From** from, const From* end, bool isLast);
  UErrorCode convertHeld(To** to, To* toEnd, const From** from, const From* end, bool isLast);
  UErrorCode convertStretch(To** to, To* toEnd, const From** from, const From* end, bool isLast);
  UErrorCode callConverter(To** to, To* toEnd, const From** from, const From* end, bool isLast);
  UErrorCode copyPlain(To** to, To* toEnd, const From** from, const From* end);
  UErrorCode deliver(To** to, To* toEnd);
  int32_t converterPending() const;
  int64_t offsetOf(const From* at) const { return at - origin_ - skipped_; }
  void noteOffsets(ptrdiff_t count, int64_t first);

  const int32_t encoding_;
  const Callback callback_;
  const void* const context_;
  std::optional<btkConverter> converter_;
  const btkUnitChange* const changes_;
  const bool hasEscapes_;
  bool isStateful_;  // bytes below 0x80 may belong to other characters
  bool isWhole_;     // the converter sees all of the text
  Kinds kinds_;
  bool isOpen_ = false;     // the converter may have the beginning of a character
  bool isFull_ = false;     // it has output that waits,
  bool isEnding_ = false;   // and has seen the end of its text
  bool isCareful_ = false;  // the text won't fit: no step beyond a character that may be the last

  From held_[kHeld];  // what may become an escape or a run
  int heldCount_ = 0;
  To ready_[32];  // an item that the target had no room for
  int readyAt_ = 0, readyEnd_ = 0;

  int32_t* offsets_ = nullptr;
  const From* origin_ = nullptr;  // offsets count from here,
  int64_t skipped_ = 0;           // less this
  int64_t readyOffset_ = 0;
};
