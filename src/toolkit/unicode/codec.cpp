#include "toolkit/unicode/codec.h"

#include <algorithm>
#include <cassert>
#include <cstring>
#include <type_traits>

#include "toolkit/unicode/escape_run.h"
#include "toolkit/unicode/utf_inline.h"

namespace {

constexpr char16_t kEuroUnit = 0x20AC;

const char* runEnd(const char* at, const char* end) { return escape_run_check_bytes(at, end); }
const char16_t* runEnd(const char16_t* at, const char16_t* end) {
  return escape_run_check_u16(at, end);
}

template <class Unit>
auto numberOf(Unit unit) {
  return static_cast<std::make_unsigned_t<Unit>>(unit);
}

// Loads 16 bytes of text into a vector, which the processor compares in one step. ICU is so fast
// that checking each code unit separately would take longer than converting it.
template <class Unit>
auto load(const Unit* at) {
  using Number = std::make_unsigned_t<Unit>;
  Number __attribute__((vector_size(16))) block;
  memcpy(&block, at, sizeof block);
  return block;
}
template <class To, class Block>
void storeAs(To* to, Block block) {
  constexpr size_t kCount = sizeof block / sizeof block[0];
  typedef std::make_unsigned_t<To> Result __attribute__((vector_size(kCount * sizeof(To))));
  const Result result = __builtin_convertvector(block, Result);
  memcpy(to, &result, sizeof result);
}
template <class Block>
bool isAny(Block found) {
  uint64_t halves[2];
  memcpy(halves, &found, sizeof halves);
  return halves[0] | halves[1];
}

void callIcu(UConverter* converter, char16_t** to, char16_t* toEnd, const char** from,
             const char* end, int32_t* offsets, bool isLast, UErrorCode* error) {
  ucnv_toUnicode(converter, to, toEnd, from, end, offsets, isLast, error);
}
void callIcu(UConverter* converter, char** to, char* toEnd, const char16_t** from,
             const char16_t* end, int32_t* offsets, bool isLast, UErrorCode* error) {
  ucnv_fromUnicode(converter, to, toEnd, from, end, offsets, isLast, error);
}

}  // namespace

template <class To, class From>
btkCodec<To, From>::btkCodec(int32_t encoding, Callback callback, const void* context,
                             bool hasEscapes, const btkUnitChange* changes)
    : encoding_(encoding),
      callback_(callback),
      context_(context),
      changes_(changes),
      hasEscapes_(hasEscapes) {
  const btkEncodingRow& row = *btk_encoding_row(encoding);
  isStateful_ = row.is_stateful;
  isWhole_ = row.is_unicode || (isStateful_ && (sizeof(From) == 1 || !hasEscapes));
  kinds_.last = isStateful_ ? 0 : encoding == BTK_ENC_LATIN1 ? 0xFF : 0x7F;
  if (sizeof(From) == 2 && hasEscapes) kinds_.changes = changes;
  // `kinds_` lists the code units that need special treatment. If the encoding has no byte for the
  // Euro sign, put BTK_RUN_START in its place, which needs special treatment in any case.
  kinds_.euro = row.euro_byte ? row.euro_byte : BTK_RUN_START;
  kinds_.isExchanged = encoding == BTK_ENC_SJIS || encoding == BTK_ENC_CP874;
  kinds_.isMoved = sizeof(From) == 2 && changes && encoding == BTK_ENC_EUC_JP_OLD;
  kinds_.currency = row.currency_byte ? row.currency_byte : BTK_RUN_START;
}

template <class To, class From>
UErrorCode btkCodec<To, From>::open() {
  if (converter_) return converter_->error;
  converter_.emplace(encoding_);
  if (!*converter_) return converter_->error;
  UErrorCode ignored = U_ZERO_ERROR;
  if constexpr (sizeof(From) == 1) {
    ucnv_setToUCallBack(*converter_, callback_, context_, nullptr, nullptr, &ignored);
  } else {
    ucnv_setFromUCallBack(*converter_, callback_, context_, nullptr, nullptr, &ignored);
  }
  return U_ZERO_ERROR;
}

template <class To, class From>
void btkCodec<To, From>::reset() {
  if (converter_ && *converter_) ucnv_reset(*converter_);
  isOpen_ = isFull_ = false;
  heldCount_ = readyAt_ = readyEnd_ = 0;
}

template <class To, class From>
int32_t btkCodec<To, From>::converterPending() const {
  if (!converter_ || !*converter_) return 0;
  UErrorCode error = U_ZERO_ERROR;
  return sizeof(From) == 1 ? ucnv_toUCountPending(*converter_, &error)
                           : ucnv_fromUCountPending(*converter_, &error);
}

template <class To, class From>
int32_t btkCodec<To, From>::pending() const {
  return heldCount_ + readyEnd_ - readyAt_ + converterPending();
}

// ---- Items that the converter doesn't see

// Tells whether a code unit is special: it may begin a notation for a character that the encoding
// lacks, or ICU would convert it wrongly. `units` may also be a vector of several units; the result
// is then a vector with an answer for each. This function checks bytes only; isSpecial also checks
// the larger units of UTF-16.
template <class To, class From>
template <class Units>
auto btkCodec<To, From>::Kinds::isSpecialByte(Units units) const {
  const auto is = [&](int special) { return units == static_cast<Number>(special); };
  auto found = is(BTK_RUN_START) | is('=') | is(euro) | is(currency);
  if (isExchanged) found |= is(0x1A) | is(0x1C) | is(0x7F);
  return found;
}

template <class To, class From>
template <class Units>
auto btkCodec<To, From>::Kinds::isSpecial(Units units) const {
  const auto is = [&](int special) { return units == static_cast<Number>(special); };
  auto found = isSpecialByte(units);
  if constexpr (sizeof(From) == 2) {
    found |= is(BTK_PRIVATE_NUMERO);
    if (isMoved) {
      found |= is(0x2116) | is(0x2121) | is(0x3231) | is(0xFF5E);
      found |= (units >= Number{0x2160}) & (units <= Number{0x2169});
    }
  }
  for (auto* change = sizeof(From) == 2 ? changes : nullptr; change && change->icu; change++) {
    found |= is(change->icu);
  }
  return found;
}

template <class To, class From>
bool btkCodec<To, From>::Kinds::hasSpecial(const From* block) const {
  return isAny(isSpecial(load(block)));
}

template <class To, class From>
bool btkCodec<To, From>::Kinds::hasOther(const From* block) const {
  return isAny(load(block) > last);
}

template <class To, class From>
bool btkCodec<To, From>::Kinds::isPlain(const From* block) const {
  const auto units = load(block);
  return !isAny(isSpecialByte(units) | (units > last));
}

template <class To, class From>
bool btkCodec<To, From>::Kinds::isPlainUnit(From unit) const {
  return numberOf(unit) <= last && !isSpecialByte(numberOf(unit));
}

// Reads something that ICU's converter can't handle into `ready_`: a notation for characters that
// the encoding lacks (escape.h, escape_run.h), or a single special character. Returns the position
// behind it, or null if there is none at `at`. `isCut` becomes true if the text ends too early to
// decide that.
template <class To, class From>
const From* btkCodec<To, From>::readItem(const From* at, const From* end, bool* isCut) {
  *isCut = false;
  readyAt_ = readyEnd_ = 0;
  if (*at == BTK_RUN_START && !isStateful_) {
    if (const From* next = runEnd(at, end)) {
      for (; at < next; at++) ready_[readyEnd_++] = static_cast<To>(numberOf(*at));
      return next;
    }
    *isCut = escape_run_may_follow(at, end);
  }
  if constexpr (sizeof(From) == 1) {
    if (*at == BTK_RUN_START) return nullptr;
    if (numberOf(*at) == kinds_.euro || numberOf(*at) == kinds_.currency) {
      ready_[readyEnd_++] = kEuroUnit;
      return at + 1;
    }
    if (!hasEscapes_ || *at != '=') return nullptr;
    int count;
    const From* next = escape_decode(at, end, ready_, &count, isCut);
    if (next) readyEnd_ = count;
    return next;
  } else {
    if (kinds_.isMoved && *at >= 0x80) {
      char code[2];
      if (eucjp_write_as_windows(*at, code)) {
        readyEnd_ = static_cast<int>(std::copy_n(code, 2, ready_) - ready_);
        return at + 1;
      }
    }
    // Some characters would be read back as something else. The rest of this function writes them
    // as escapes such as "=%%%...%=" (escape.h), if escapes are in use.
    if (!hasEscapes_ || *isCut) return nullptr;
    if (*at == '=') {
      const ptrdiff_t length = std::min<ptrdiff_t>(end - at, 4);
      if (!std::equal(at, at + length, "=%%%")) return nullptr;
      *isCut = length < 4;
      if (*isCut) return nullptr;
    } else if (*at < 0x80 && *at != BTK_RUN_START) {
      return nullptr;
    }
    readyEnd_ = escape_encode(ready_, at, 1) - ready_;
    return at + 1;
  }
}

// ---- Steps

// Converts the text at `from` up to the next character that needs special treatment, or that
// character itself. If this succeeds without moving `from`, more text is needed to decide what
// begins there.
template <class To, class From>
UErrorCode btkCodec<To, From>::step(To** to, To* toEnd, const From** from, const From* end,
                                    bool isLast) {
  const From* const at = *from;
  if (isWhole_) return convertStretch(to, toEnd, from, end, isLast);
  // Tells whether `at` may be inside a character. That is so if an earlier call has read the
  // character's first bytes, or if bytes below 0x80 aren't always ASCII characters in this
  // encoding.
  bool isInside = isOpen_ && (isStateful_ || converterPending() > 0);
  if (kinds_.isSpecial(numberOf(*at))) {
    if (isInside) {
      const UErrorCode error = callConverter(to, toEnd, from, at, true);
      if (U_FAILURE(error)) return error;
      isInside = false;
    }
    bool isCut;
    if (const From* next = readItem(at, end, &isCut)) {
      readyOffset_ = offsetOf(at);
      *from = next;
      return deliver(to, toEnd);
    }
    if (isCut && !isLast) return U_ZERO_ERROR;
  } else if (end - at >= kBlock && kinds_.hasOther(at)) {
    // The next block contains text that can't be copied, so ICU has to convert it. It may begin
    // with a few units that could be copied, but that isn't worth a separate step.
    return convertStretch(to, toEnd, from, end, isLast);
  }
  return numberOf(*at) <= kinds_.last && !isInside ? copyPlain(to, toEnd, from, end)
                                                   : convertStretch(to, toEnd, from, end, isLast);
}

template <class To, class From>
UErrorCode btkCodec<To, From>::deliver(To** to, To* toEnd) {
  const ptrdiff_t count = std::min<ptrdiff_t>(readyEnd_ - readyAt_, toEnd - *to);
  *to = std::copy_n(ready_ + readyAt_, count, *to);
  noteOffsets(count, readyOffset_ + readyAt_);
  readyAt_ += static_cast<int>(count);
  if (readyAt_ < readyEnd_) return U_BUFFER_OVERFLOW_ERROR;
  readyAt_ = readyEnd_ = 0;
  return U_ZERO_ERROR;
}

// Copies text that needs no conversion. The caller has checked the first code unit; copying stops
// at the first unit that needs the converter.
template <class To, class From>
UErrorCode btkCodec<To, From>::copyPlain(To** to, To* toEnd, const From** from, const From* end) {
  const From* in = *from;
  const From* const stop = in + std::min<ptrdiff_t>(end - in, toEnd - *to);
  if (in == stop) return U_BUFFER_OVERFLOW_ERROR;
  To* out = *to;
  const Kinds kinds = kinds_;  // the compiler knows that writing to `to` can't change a copy
  const auto copyUnit = [&] { *out++ = static_cast<To>(numberOf(*in++)); };
  const auto copyBlock = [&] {
    storeAs<To>(out, load(in));
    in += kBlock;
    out += kBlock;
  };
  copyUnit();
  while (stop - in >= kBlock && kinds.isPlain(in)) copyBlock();
  if (stop - *from > kBlock && in > stop - kBlock && kinds.isPlain(stop - kBlock)) {
    // Fewer units are left than a block has. Copy the block that ends at `stop` in one step,
    // although some of its units were already copied.
    out -= in - (stop - kBlock);
    in = stop - kBlock;
    copyBlock();
  }
  while (in < stop && kinds.isPlainUnit(*in)) copyUnit();
  noteOffsets(out - *to, offsetOf(*from));
  *from = in;
  *to = out;
  return U_ZERO_ERROR;
}

// Returns the end of the text that the converter should get next. That is the next special unit, or
// the start of a long part that can simply be copied. Copying is only worth it for a long part,
// because ICU must be called once more after it. The first unit of that part is included, because
// it may be the second byte of a character.
template <class To, class From>
const From* btkCodec<To, From>::stretchEnd(const From* at, const From* end) const {
  const Kinds kinds = kinds_;
  const From* const start = at++;
  const From* plain = at;
  for (; end - at >= kBlock && !kinds.hasSpecial(at); at += kBlock) {
    if (kinds.hasOther(at)) {
      plain = at + kBlock;
    } else if (at - plain >= 64) {
      return plain + 1;
    }
  }
  if (end - start > kBlock && at > end - kBlock && !kinds.hasSpecial(end - kBlock)) return end;
  return std::find_if(at, end, [&](From unit) { return kinds.isSpecial(numberOf(unit)); });
}

template <class To, class From>
UErrorCode btkCodec<To, From>::convertStretch(To** to, To* toEnd, const From** from,
                                              const From* end, bool isLast) {
  // Looks no farther than the target has room, or each call would search the whole text again.
  const ptrdiff_t room = isCareful_ ? (toEnd - *to) / kGrowth : toEnd - *to;
  const ptrdiff_t most = std::clamp<ptrdiff_t>(room, 1, kMost);
  const From* const limit = end - *from > most ? *from + most : end;
  const From* const stop = isWhole_ ? limit : stretchEnd(*from, limit);
  const bool isEnd = !isCareful_ && (stop == end ? isLast : stop < limit);
  UErrorCode error = callConverter(to, toEnd, from, stop, isEnd);
  while (isCareful_ && U_SUCCESS(error) && *from < end && converterPending() > 0) {
    error = callConverter(to, toEnd, from, *from + 1, false);
  }
  return error;
}

template <class To, class From>
UErrorCode btkCodec<To, From>::callConverter(To** to, To* toEnd, const From** from, const From* end,
                                             bool isLast) {
  To* const start = *to;
  UErrorCode error = open();
  if (U_FAILURE(error)) return error;
  To* const limit = start + std::min(toEnd - start, kMost * kGrowth);
  // ICU's offsets are wrong while it holds the beginning of a character from an earlier call. So it
  // gets single units until it holds none.
  while (offsets_ && U_SUCCESS(error) && *from < end && converterPending() > 0) {
    To* const at = *to;
    callIcu(*converter_, to, limit, from, *from + 1, nullptr, isLast && *from + 1 == end, &error);
    offsets_ = std::fill_n(offsets_, *to - at, -1);
  }
  To* const rest = *to;
  const int64_t first = offsetOf(*from);
  if (U_SUCCESS(error)) callIcu(*converter_, to, limit, from, end, offsets_, isLast, &error);
  isFull_ = error == U_BUFFER_OVERFLOW_ERROR;
  isEnding_ = isLast && *from == end;
  isOpen_ = isFull_ || !isLast;
  if constexpr (sizeof(To) == 2) {
    for (const btkUnitChange* change = changes_; change && change->icu; change++) {
      std::replace(start, *to, change->icu, change->text);
    }
  }
  for (ptrdiff_t i = 0; offsets_ && i < *to - rest; i++, offsets_++) {
    *offsets_ = *offsets_ < 0 ? -1 : static_cast<int32_t>(std::max<int64_t>(-1, first + *offsets_));
  }
  return U_FAILURE(error) ? error : U_ZERO_ERROR;
}

template <class To, class From>
void btkCodec<To, From>::noteOffsets(ptrdiff_t count, int64_t first) {
  for (ptrdiff_t i = 0; offsets_ && i < count; i++) {
    *offsets_++ = static_cast<int32_t>(std::max<int64_t>(-1, first + i));
  }
}

// ---- Whole pieces

template <class To, class From>
UErrorCode btkCodec<To, From>::convert(To** to, To* toEnd, const From** from, const From* end,
                                       bool isLast, int32_t* offsets) {
  offsets_ = offsets;
  origin_ = *from;
  skipped_ = 0;
  readyOffset_ = -kHeld;
  UErrorCode error = isFull_ ? callConverter(to, toEnd, from, *from, isEnding_) : U_ZERO_ERROR;
  if (U_SUCCESS(error)) error = deliver(to, toEnd);
  while (U_SUCCESS(error) && heldCount_ > 0 && (*from < end || isLast)) {
    error = convertHeld(to, toEnd, from, end, isLast);
  }
  while (U_SUCCESS(error) && *from < end) {
    const From* const at = *from;
    error = step(to, toEnd, from, end, isLast);
    if (U_FAILURE(error) || *from > at) continue;
    assert(end - at < kHeld);
    heldCount_ = static_cast<int>(std::copy(at, end, held_) - held_);
    *from = end;
  }
  if (U_SUCCESS(error) && isLast && isOpen_) error = callConverter(to, toEnd, from, *from, true);
  return error;
}

// Converts the last units of the text that an earlier call got. They were kept in `held_`, because
// it wasn't clear yet what they mean. Adds enough of the new text to decide that.
template <class To, class From>
UErrorCode btkCodec<To, From>::convertHeld(To** to, To* toEnd, const From** from, const From* end,
                                           bool isLast) {
  From joined[2 * kHeld];
  const ptrdiff_t more = std::min<ptrdiff_t>(kHeld, end - *from);
  const From* const joinedEnd = std::copy_n(*from, more, std::copy_n(held_, heldCount_, joined));
  const From* const start = origin_;
  skipped_ = heldCount_ - (*from - start);
  origin_ = joined;
  const From* at = joined;
  const UErrorCode error = step(to, toEnd, &at, joinedEnd, isLast && *from + more == end);
  origin_ = start;
  skipped_ = 0;

  const int read = static_cast<int>(at - joined);
  if (read == 0 && U_SUCCESS(error)) {  // still undecided
    heldCount_ = static_cast<int>(std::copy(at, joinedEnd, held_) - held_);
    *from += more;
  } else if (read < heldCount_) {
    std::copy(held_ + read, held_ + heldCount_, held_);
    heldCount_ -= read;
  } else {
    *from += read - heldCount_;
    heldCount_ = 0;
  }
  return error;
}

template <class To, class From>
To* btkCodec<To, From>::fit(To* to, To* toEnd, const From* from, const From* end) {
  reset();
  isCareful_ = true;
  while (from < end) {
    To* const start = to;
    if (U_SUCCESS(step(&to, toEnd, &from, end, true))) continue;
    // An escape run is a sequence of units that stands for a character which the encoding lacks. A
    // run that doesn't fit is shortened, if at least one unit remains between its start unit and
    // its end unit.
    const bool isRun = readyAt_ < readyEnd_ && ready_[0] == BTK_RUN_START;
    if (!isRun || to - start < 3) return start;
    to[-1] = BTK_RUN_END;
    return to;
  }
  return to;
}

template class btkCodec<char16_t, char>;
template class btkCodec<char, char16_t>;
