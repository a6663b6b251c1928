/*
 * Holds btkUBreakIter in its three text forms against the breaks that ICU finds in the same UTF-16
 * text. Tables translate each expected UTF-16 offset to UTF-8 and UTF-32. A second test covers the
 * edge cases of setting texts, opening and closing.
 */
#include "toolkit/text/break_iterator.h"

#include <gtest/gtest.h>
#include <unicode/ustring.h>

#include "platform/plat/text.h"

namespace {

// Returns all boundaries that ICU's own iterator finds in UTF-16 text.
std::vector<int32_t> expectedBreaks(btkBreakKind kind, const char* locale,
                                    const std::u16string& text) {
  UErrorCode error = U_ZERO_ERROR;
  UBreakIterator* breaks =
      ubrk_open(static_cast<UBreakIteratorType>(kind), locale, text.data(), text.size(), &error);
  std::vector<int32_t> result;
  // The start of the text isn't among the results, because ubrk_next moves on from 0 first; -1
  // ends the loop.
  for (int32_t at = ubrk_next(breaks); at >= 0; at = ubrk_next(breaks)) result.push_back(at);
  ubrk_close(breaks);
  return result;
}

}  // namespace

TEST(BreakIterator, AllFormsBreakWhereIcuDoes) {
  // The offsets of the three forms drift apart: the flag begins at 7 in each, but ends at 15 in
  // UTF-8, 11 in UTF-16 and 9 in UTF-32.
  const std::u16string text =
      u"A flag \U0001F1E9\U0001F1EA, e\u0301a. Linear \U0001000A\U0001000B is old!  "
      u"\u65E5\u672C\u8A9E\u306E\u6587\u7AE0\u3002";
  std::u32string text32;
  // The offsets in UTF-8 and UTF-32 for each offset in UTF-16.
  std::vector<int32_t> offsets8(text.size() + 1), offsets32(text.size() + 1);
  std::string text8;
  for (size_t at = 0; at < text.size();) {
    UChar32 character;
    // Offsets inside a surrogate pair keep the 0, so a break reported there would fail the
    // comparison.
    offsets8[at] = text8.size();
    offsets32[at] = text32.size();
    const size_t start = at;
    U16_NEXT(text.data(), at, text.size(), character);
    text8 += plat::ToUtf8(text.substr(start, at - start));
    text32 += character;
  }
  offsets8[text.size()] = text8.size();
  offsets32[text.size()] = text32.size();

  for (int32_t language : {1, 2, 12}) {  // English, Japanese, Greek
    for (const auto kind :
         {BTK_BREAK_CHARACTER, BTK_BREAK_WORD, BTK_BREAK_LINE, BTK_BREAK_SENTENCE}) {
      SCOPED_TRACE(testing::Message() << "language " << language << ", kind " << kind);
      btkUBreakIter in8(language, kind), in16(language, kind), in32(language, kind);
      ASSERT_EQ(in8.SetText(1, text8.c_str(), -1), 0);
      ASSERT_EQ(in16.SetText(2, text.c_str(), text.size()), 0);
      ASSERT_EQ(in32.SetText(4, text32.c_str(), -1), 0);
      int32_t before = 0;
      for (int32_t at : expectedBreaks(kind, language == 2 ? "ja_JP" : "en_US", text)) {
        ASSERT_EQ(in8.Next(), offsets8[at]);
        ASSERT_EQ(in16.Next(), at);
        ASSERT_EQ(in32.Next(), offsets32[at]);
        // Preceding and Following move the iterator. Going back to `before` and then forward to
        // `at` leaves it where the next round's Next() must start.
        ASSERT_EQ(in32.Preceding(offsets32[at]), offsets32[before]);
        ASSERT_EQ(in32.Following(offsets32[before]), offsets32[at]);
        before = at;
      }
      EXPECT_EQ(in8.Next(), -1);
      EXPECT_EQ(in32.Next(), -1);
      // Both offsets are taken as one behind the end, where no boundary follows and the end itself
      // is the nearest one before.
      EXPECT_EQ(in32.Following(text32.size() + 5), -1);
      EXPECT_EQ(in32.Preceding(text32.size() + 5), static_cast<int32_t>(text32.size()));
    }
  }
}

TEST(BreakIterator, TextsOfEachForm) {
  btkUBreakIter* words = nullptr;
  // Language 25 is out of range, so the iterator uses the locale of language 0.
  ASSERT_EQ(btk_break_iter_open(&words, 25, BTK_BREAK_WORD), 0);
  EXPECT_EQ(words->SetText(4, nullptr, 7), 0);
  EXPECT_EQ(btk_break_iter_next(words), -1);
  EXPECT_EQ(btk_break_iter_set_text_u16(words, u"ab cd"), 0);
  EXPECT_EQ(words->SetText(3, "x", 1), BTK_E_UNSUPPORTED);
  EXPECT_EQ(btk_break_iter_following(words, 2), 3);  // the previous text is still set
  EXPECT_EQ(btk_break_iter_set_text_u8(words, "\u00E4b cd"), 0);
  // Offsets count bytes here: the first letter takes two, so the word ends at 3.
  EXPECT_EQ(btk_break_iter_next(words), 3);
  EXPECT_EQ(btk_break_iter_close(&words), 1);
  EXPECT_EQ(btk_break_iter_close(&words), 0);
  EXPECT_EQ(btk_break_iter_open(nullptr, 0, BTK_BREAK_WORD), BTK_E_INVALID_ARG);
}
