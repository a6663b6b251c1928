/*
 * Checks UChar32CharIterator in two ways. Random operations run on it and on ICU's UTF-16 iterator
 * over the same six characters, and after each one the results and the indices must agree. Fixed
 * steps then cover what this comparison leaves out: a character above U+FFFF, copies and a null
 * text.
 */
#include "toolkit/unicode/char_iterator.h"

#include <gtest/gtest.h>
#include <unicode/uchriter.h>

#include <random>

// Compares with ICU's own iterator over UTF-16 text without surrogates, where both count alike.
TEST(CharIterator, MovesLikeIcus) {
  // U+FFFF has the same value as DONE, so this text also shows that a real character with that
  // value doesn't end the iteration.
  const char32_t text[] = U"a\u00E9\u20AC\uFFFFbc";
  const char16_t text16[] = u"a\u00E9\u20AC\uFFFFbc";
  std::mt19937 random(1);
  for (int round = 0; round < 200; round++) {
    // Both lie in 0..6. If `begin` is 4, for example, `end` is 4, 5 or 6, so empty ranges are
    // tried too.
    const int32_t begin = random() % 7, end = begin + random() % (7 - begin);
    UChar32CharIterator ours(text, -1, begin, end, begin);
    icu::UCharCharacterIterator theirs(text16, 6, begin, end, begin);
    const auto both = [&](auto call) { return call(&theirs) == call(&ours); };
    using Iterator = icu::CharacterIterator;
    for (int step = 0; step < 50; step++) {
      // Ranges from -4 to 9, so positions before and behind the text are requested as well.
      const int32_t number = static_cast<int32_t>(random() % 14) - 4;
      const auto origin = static_cast<Iterator::EOrigin>(random() % 3);
      const int operation = random() % 13;
      SCOPED_TRACE(testing::Message()
                   << operation << " with " << number << " in " << begin << ".." << end);
      ASSERT_TRUE(both([&](Iterator* it) -> int32_t {
        switch (operation) {
          case 0:
            return it->first32();
          case 1:
            return it->first32PostInc();
          case 2:
            return it->last32();
          case 3:
            return it->setIndex32(number);
          case 4:
            return it->next32();
          case 5:
            return it->next32PostInc();
          case 6:
            return it->previous32();
          case 7:
            return it->move32(number, origin);
          case 8:
            return it->hasNext();
          case 9:
            return it->hasPrevious();
          case 10:
            return it->next();
          case 11:
            return it->previous();
          default:
            return it->current();
        }
      }));
      ASSERT_TRUE(both([](Iterator* it) { return it->getIndex(); }));
    }
  }
}

TEST(CharIterator, TextsAndCopies) {
  const char32_t text[] = U"a\U0001F600";
  UChar32CharIterator iterator(text, -1);
  EXPECT_EQ(iterator.last32(), 0x1F600);
  EXPECT_EQ(iterator.current(), 0xF600);
  const std::unique_ptr<UChar32CharIterator> copy(iterator.clone());
  EXPECT_TRUE(iterator == *copy);
  copy->first();
  EXPECT_FALSE(iterator == *copy);
  // A null text is empty whatever length comes with it, so the end must be 0 and not 5.
  iterator.setText(nullptr, 5);
  EXPECT_EQ(iterator.first32(), icu::CharacterIterator::DONE);
  EXPECT_EQ(iterator.endIndex(), 0);
}
