// Lets ICU's services read UTF-32 text through its CharacterIterator. Indices count characters.
// Only programs outside the repository use this header.
//
// Don't use this with ICU's break iterators, which count UTF-16 units;
// text/break_iterator.h is for them.
#pragma once

#include <unicode/chariter.h>

#include <cstdint>

// Iterates over the characters of a UTF-32 text. The text isn't copied. If `length` is negative,
// the text ends at its terminating zero. A null text counts as empty.
class UChar32CharIterator : public icu::CharacterIterator {
 public:
  UChar32CharIterator() = default;
  UChar32CharIterator(const char32_t* text, int32_t length);
  UChar32CharIterator(const char32_t* text, int32_t length, int32_t position);
  UChar32CharIterator(const char32_t* text, int32_t length, int32_t begin, int32_t end,
                      int32_t position);

  void setText(const char32_t* text, int32_t length);

  UClassID getDynamicClassID() const override;
  bool operator==(const icu::ForwardCharacterIterator& other) const override;
  int32_t hashCode() const override { return 0; }
  UChar32CharIterator* clone() const override;
  void getText(icu::UnicodeString&) override {}

  // The functions below whose names contain 32 return the character at the new position, or DONE if
  // there is no character.
  UChar32 first32() override;
  UChar32 first32PostInc() override;
  UChar32 last32() override;
  UChar32 setIndex32(int32_t position) override;
  UChar32 current32() const override;
  UChar32 next32() override;
  UChar32 next32PostInc() override;
  UChar32 previous32() override;
  int32_t move32(int32_t delta, EOrigin origin) override;
  UBool hasNext() override { return pos < end; }
  UBool hasPrevious() override { return pos > begin; }

  // The functions below do the same as those with 32 in their names, but return only the lower 16
  // bits of the character.
  char16_t first() override { return static_cast<char16_t>(first32()); }
  char16_t firstPostInc() override { return static_cast<char16_t>(first32PostInc()); }
  char16_t last() override { return static_cast<char16_t>(last32()); }
  char16_t setIndex(int32_t position) override {
    return static_cast<char16_t>(setIndex32(position));
  }
  char16_t current() const override { return static_cast<char16_t>(current32()); }
  char16_t next() override { return static_cast<char16_t>(next32()); }
  char16_t nextPostInc() override { return static_cast<char16_t>(next32PostInc()); }
  char16_t previous() override { return static_cast<char16_t>(previous32()); }
  int32_t move(int32_t delta, EOrigin origin) override { return move32(delta, origin); }

 private:
  const char32_t* text_ = nullptr;
};
