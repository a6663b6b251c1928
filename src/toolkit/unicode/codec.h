// Inside the library: converts text between a narrow encoding and UTF-16, in pieces of any size.
//
//   btkCodec<char16_t, char> codec(BTK_ENC_SJIS, tou_cb_stop, nullptr, true);
//   UErrorCode error = codec.convert(&to, toEnd, &from, end, true);
//
// The codec handles what ICU's converter can't. It copies ASCII text unchanged, and reads Euro
// signs. It also handles two notations for characters that an encoding lacks: escape runs
// (escape_run.h) and escapes (escape.h).
//
// If the end of a piece or of the target cuts a character, the rest is kept for the next call. Only
// text that isn't ASCII reaches the converter.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <type_traits>

#include "toolkit/unicode/callbacks.h"
#include "toolkit/unicode/converters.h"
#include "toolkit/unicode/escape.h"

// A private character that ICU converts to the same code as U+2116. Reading this code gives U+2116,
// so the private character must be escaped.
inline constexpr char16_t BTK_PRIVATE_NUMERO = 0xF86F;

template <class To, class From>
class btkCodec {
 public:
  using Callback =
      std::conditional_t<sizeof(From) == 1, UConverterToUCallback, UConverterFromUCallback>;

  // Makes a codec, which converts text from an encoding to UTF-16 or back. `callback` is one of
  // callbacks.h, and its `context` must exist as long as the codec. With `hasEscapes`, texts such
  // as "=%%%...%=" (escape.h) are converted to the characters for which they stand when text is
  // read. When text is written, characters that would be read back as something else become such
  // escapes. `changes` lists characters that ICU reads differently than this library.
  btkCodec(int32_t encoding, Callback callback, const void* context, bool hasEscapes,
           const btkUnitChange* changes = nullptr);

  // Opens ICU's converter, unless it is open. convert() does this when it first needs the
  // converter.
  UErrorCode open();

  // Converts a piece of text; `isLast` says that no more text follows. Returns
  // U_BUFFER_OVERFLOW_ERROR if the target is full, and the next call writes the rest. `offsets` may
  // be null. For each written unit it receives the index of the unit in `from` that it was made of,
  // or -1 if that was in an earlier piece.
  UErrorCode convert(To** to, To* toEnd, const From** from, const From* end, bool isLast,
                     int32_t* offsets = nullptr);

  // Writes as much of a text as fits. Cuts neither a character nor one of the notations for
  // characters that the encoding lacks (escape.h, escape_run.h). Returns the end of what was
  // written.
  To* fit(To* to, To* toEnd, const From* from, const From* end);

  int32_t pending() const;  // number of units that were read but not converted yet
  void reset();

 private:
  static constexpr int kHeld = 84;             // longer than any escape or run
  static constexpr ptrdiff_t kMost = 1 << 25;  // number of units that ICU gets at once
  static constexpr int kGrowth = 16;  // the most bytes that a unit can become, as an escape

  using Number = std::make_unsigned_t<From>;
  static constexpr int kBlock = 16 / sizeof(From);  // number of units that are compared in one step

  // Tells which code units can be copied, and which are special. Special units may begin a notation
  // for a character that the encoding lacks (escape.h, escape_run.h), or ICU would convert them
  // wrongly.
  struct Kinds {
    Number last;  // the last unit that can be copied
    Number euro, currency;
    bool isExchanged;  // ICU's table exchanges 0x1A, 0x1C and 0x7F
    bool isMoved;      // ICU's codes for some characters differ from those of Windows
    const btkUnitChange* changes = nullptr;  // characters that would be read back as others

    // Tells whether code units need special treatment: they may begin a notation for a character
    // that the encoding lacks, or ICU would convert them wrongly. isSpecial finds all such units.
    // isSpecialByte is quicker, but finds only those up to `last`. That is enough for text that is
    // copied, since no unit above `last` is copied.
    template <class Units>
    auto isSpecialByte(Units units) const;
    template <class Units>
    auto isSpecial(Units units) const;
    bool hasSpecial(const From* block) const;
    bool hasOther(const From* block) const;  // true if there are units for the converter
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
  bool isWhole_;     // all text goes through the converter
  Kinds kinds_;
  bool isOpen_ = false;    // the converter may hold the beginning of a character
  bool isFull_ = false;    // the converter has more output
  bool isEnding_ = false;  // the converter has been told that its text has ended
  // Set by fit() when a text doesn't fit into the target. ICU's converter then gets the text in
  // small parts, each of which surely fits into the rest of the target.
  bool isCareful_ = false;

  From held_[kHeld];  // text that may become an escape or a run once more text follows
  int heldCount_ = 0;
  To ready_[32];  // converted item that didn't fit into the target completely
  int readyAt_ = 0, readyEnd_ = 0;

  int32_t* offsets_ = nullptr;
  // For each written unit, `offsets_` receives the position of the unit from which it was made.
  // Positions are counted from the start of the text that the caller has passed to convert().
  // `origin_` is the address from which they are computed. If the text there begins with `skipped_`
  // units from an earlier call, these aren't counted.
  const From* origin_ = nullptr;
  int64_t skipped_ = 0;
  int64_t readyOffset_ = 0;
};
