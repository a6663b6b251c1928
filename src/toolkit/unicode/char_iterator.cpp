/*
 * Lets ICU walk through UTF-32 text. One unit is one character, so positions are plain array
 * indexes and no step has to look for surrogate pairs. The iterator stores only the pointer, so
 * the text must outlive it and its clones. The methods move `pos` within `begin` and `end`; at
 * `end` there is no character and reading gives DONE.
 */
#include "toolkit/unicode/char_iterator.h"

#include <algorithm>

#include "toolkit/unicode/strings.h"

namespace {

// A null text counts as empty whatever length is given. A negative length means that the text ends
// with a zero.
int32_t lengthOf(const char32_t* text, int32_t length) {
  if (!text) return 0;
  return length < 0 ? static_cast<int32_t>(u32_strnlen(text, INT32_MAX)) : length;
}

}  // namespace

// The base class is initialized before `text_`, so the length must come from the parameter.
UChar32CharIterator::UChar32CharIterator(const char32_t* text, int32_t length)
    : CharacterIterator(lengthOf(text, length)), text_(text) {}
UChar32CharIterator::UChar32CharIterator(const char32_t* text, int32_t length, int32_t position)
    : CharacterIterator(lengthOf(text, length), position), text_(text) {}
UChar32CharIterator::UChar32CharIterator(const char32_t* text, int32_t length, int32_t begin,
                                         int32_t end, int32_t position)
    : CharacterIterator(lengthOf(text, length), begin, end, position), text_(text) {}

// Also drops any narrower range set before: the iterator then covers the whole new text, from its
// start.
void UChar32CharIterator::setText(const char32_t* text, int32_t length) {
  text_ = text;
  textLength = end = lengthOf(text, length);
  pos = begin = 0;
}

UClassID UChar32CharIterator::getDynamicClassID() const {
  // The address serves as the class ID, so the value doesn't matter.
  static char id;
  return &id;
}

bool UChar32CharIterator::operator==(const icu::ForwardCharacterIterator& other) const {
  if (this == &other) return true;
  const auto* that = dynamic_cast<const UChar32CharIterator*>(&other);
  // Compares the pointers, not the characters: iterators over two equal copies of a text are
  // different.
  return that && text_ == that->text_ && textLength == that->textLength && pos == that->pos &&
         begin == that->begin && end == that->end;
}

UChar32CharIterator* UChar32CharIterator::clone() const { return new UChar32CharIterator(*this); }

UChar32 UChar32CharIterator::current32() const {
  // DONE is 0xFFFF, so a U+FFFF in the text looks like the end; `hasNext` can tell them apart.
  return pos >= begin && pos < end ? static_cast<UChar32>(text_[pos]) : DONE;
}
UChar32 UChar32CharIterator::setIndex32(int32_t position) {
  pos = std::clamp(position, begin, end);
  return current32();
}
UChar32 UChar32CharIterator::first32() { return setIndex32(begin); }
// In an empty range, `end - 1` would lie before `begin`.
UChar32 UChar32CharIterator::last32() { return setIndex32(std::max(begin, end - 1)); }

// Moves first, then reads. At the start of "ab" this returns b, while next32PostInc returns a;
// both leave the position at 1.
UChar32 UChar32CharIterator::next32() { return setIndex32(pos < end ? pos + 1 : end); }
UChar32 UChar32CharIterator::next32PostInc() {
  const UChar32 character = current32();
  if (pos < end) pos++;
  return character;
}
UChar32 UChar32CharIterator::first32PostInc() {
  pos = begin;
  return next32PostInc();
}
UChar32 UChar32CharIterator::previous32() {
  // At `begin` the position stays, though the result is DONE.
  return pos > begin ? setIndex32(pos - 1) : UChar32{DONE};
}

int32_t UChar32CharIterator::move32(int32_t delta, EOrigin origin) {
  const int32_t from = origin == kStart ? begin : origin == kEnd ? end : pos;
  // The sum is computed in 64 bits because a large `delta` could overflow 32. With a range from 2
  // to 10 and position 5, a delta of -7 gives -2, which becomes 2.
  pos = static_cast<int32_t>(std::clamp<int64_t>(int64_t{from} + delta, begin, end));
  return pos;
}
