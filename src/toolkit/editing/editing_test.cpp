/*
 * Tests the other editing helpers: searching, escaping, trimming, bounded copies and formatted
 * copies. The expected values also pin down the edge cases in which similar functions differ, such
 * as their answers for an empty pattern or a missing match. Functions that return new blocks are
 * wrapped in `taken`, so that a comparison doesn't leak. Functions that work in place get a
 * writable copy.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "toolkit/editing/bounded.h"
#include "toolkit/editing/escape.h"
#include "toolkit/editing/formatted_copies.h"
#include "toolkit/editing/search.h"
#include "toolkit/editing/trim.h"
#include "toolkit/memory/array.h"

namespace {

// Copies a new text into a string and frees it.
template <class Unit>
std::basic_string<Unit> taken(Unit* block) {
  // The copy must be made before the block is freed. The block may not be null, because a string
  // can't be built from that.
  const std::basic_string<Unit> text = block;
  freemem(block);
  return text;
}

TEST(Search, AnswersIndexes) {
  EXPECT_EQ(search::wstr_index(u"abc", u"bc"), 1);
  // The wide search uses -2 for no match and -1 for an empty pattern, unlike the narrow one, which
  // uses -1 and 0. Callers can't share one check for both.
  EXPECT_EQ(search::wstr_index(u"abc", u"x"), -2);
  EXPECT_EQ(search::wstr_index(u"abc", u""), -1);
  // With an empty text, even the empty pattern isn't found.
  EXPECT_EQ(str_index("", ""), -1);
  EXPECT_EQ(str_index("abc", ""), 0);
  EXPECT_EQ(str_index("abc", "cd"), -1);
  EXPECT_EQ(str_index_nocase("HeLLo", "ll"), 2);
  EXPECT_EQ(str_index_nocase("abc", ""), 0);
  EXPECT_EQ(str_index_nocase("abc", "abcd"), -1);
  // The "c" that ends the first text begins the second. A common end, as in "abc" and "xbc",
  // doesn't count.
  EXPECT_TRUE(wstr_overlaps(u"abc", u"cde"));
  EXPECT_TRUE(wstr_overlaps(u"abc", u""));
  EXPECT_FALSE(wstr_overlaps(u"abc", u"xbc"));
  EXPECT_FALSE(wstr_overlaps(u"", u""));
}

TEST(Search, ArraysMayHaveGaps) {
  // A null entry must be skipped, but it still counts as an index: "Green" stays at 2.
  const char16_t* const wide[] = {u"red", nullptr, u"Green"};
  EXPECT_EQ(wstr_array_find(wide, 3, u"green", false), 2);
  EXPECT_EQ(wstr_array_find(wide, 3, u"green", true), -1);
  // The only match is at index 0, before the start of the range.
  EXPECT_EQ(wstr_array_find_range(wide, 2, 1, u"red", true), -1);
  EXPECT_EQ(wstr_array_find_substr(wide, 3, 0, u"RE", false), 0);
  EXPECT_EQ(wstr_array_find_substr(wide, 3, 1, u"RE", false), 2);
  EXPECT_EQ(wstr_array_find_substr(wide, 3, 0, u"RE", true), -1);
  // A negative start finds nothing, although the text occurs at index 0.
  EXPECT_EQ(wstr_array_find_substr(wide, 3, -1, u"RE", false), -1);

  const char* const first[] = {"a", nullptr, "k", "a", "K"};
  const char* const second[] = {"k", "v", "x", "v", "V"};
  // Both arrays must match at the same index. At 2 the first has "k" but the second has "x", so
  // the answer is 4, where "K" and "V" match if case is ignored.
  EXPECT_EQ(str_pair_find(first, "k", second, "v", 5, false), 4);
  EXPECT_EQ(str_pair_find(first, "k", second, "v", 5, true), -1);
  EXPECT_EQ(str_array_find(first, 5, "K", false), 2);
  EXPECT_EQ(str_array_index(first, 5, "K"), 4);

  const char* texts[] = {"b", nullptr, "a"};
  // str_ptr_compare takes the addresses of the entries, not the texts themselves, and puts null
  // first.
  std::sort(std::begin(texts), std::end(texts),
            [](const char*& a, const char*& b) { return str_ptr_compare(&a, &b, nullptr) < 0; });
  EXPECT_EQ(texts[0], nullptr);
  EXPECT_STREQ(texts[1], "a");

  const char16_t** empty = static_cast<const char16_t**>(xar_alloc(0, 8, 1));
  EXPECT_TRUE(wstr_xarray_equal(nullptr, nullptr));
  // An array without entries isn't equal to a missing one.
  EXPECT_FALSE(wstr_xarray_equal(nullptr, empty));
  xar_free(&empty);
}

TEST(Escape, ComesBack) {
  EXPECT_EQ(taken(str_escape_char("a b_c", ' ', '_', '\\')), "a_b\\_c");
  EXPECT_EQ(taken(str_escape_char("a_b", '_', ' ', '\\')), "a b");
  // An escape character at the end has nothing to protect and is dropped.
  EXPECT_EQ(taken(str_unescape_char("a_b\\", '_', ' ', '\\')), "a b");
  for (const char16_t* text : {u"a b_c", u"\\ _", u"__\\", u""}) {
    char16_t* escaped = wstr_escape_char(text, ' ', '_', '\\');
    EXPECT_EQ(taken(wstr_unescape_char(escaped, '_', ' ', '\\')), text);
    freemem(escaped);
  }
  EXPECT_EQ(taken(wstr_replace_char(u"a.b.", '.', '/')), u"a/b/");
  // The same letters stand before, within and after the run, to show that only those between 1 and
  // 2 change. The "x" has no replacement and stays.
  char16_t run[] = u"tub \x01tu bx\x02tub ";
  wstr_escape_markers(run);
  EXPECT_EQ(std::u16string(run), u"tub \x01\"!~lx\x02tub ");
}

TEST(Trim, InPlace) {
  const auto trimmed = [](auto trim, const char16_t* text) {
    std::u16string copy = text;
    trim(copy.data());
    // Building the result from c_str() ends it at the new zero; `copy` itself still has its old
    // size.
    return std::u16string(copy.c_str());
  };
  // A carriage return is removed at the start but stops the trimming at the end.
  EXPECT_EQ(trimmed(wstr_trim, u" \r\u3000a b\r \t\n"), u"a b\r");
  EXPECT_EQ(trimmed(wstr_trim_cr_end, u"a \r\r"), u"a ");
  EXPECT_EQ(trimmed(wstr_trim_space_end, u"   "), u"");
  EXPECT_EQ(trimmed(wstr_cut_last_newline, u"a\nb\nc"), u"a\nb");
  EXPECT_EQ(trimmed(wstr_dot_tail, u"abcde"), u"ab...");
  // A text shorter than three characters gets only as many dots as it has characters.
  EXPECT_EQ(trimmed(wstr_dot_tail, u"a"), u".");
  char16_t both[] = u" a ";
  // The start moves, so the result is the returned pointer and not `both`.
  EXPECT_EQ(std::u16string(wstr_trim_space_both(both)), u"a");
  char line[] = " \n a b \nc";
  // Line breaks before the text are skipped; the first one after it ends the line.
  EXPECT_STREQ(str_trim_line(line), "a b");

  EXPECT_TRUE(wstr_is_blank(nullptr) && wstr_is_blank(u" \t"));
  EXPECT_FALSE(wstr_is_blank(u"\n"));
  const char spaces[] = "  a";
  EXPECT_TRUE(str_range_is_space(spaces, spaces + 1));
  // The end of the range is included: position 2 is the "a".
  EXPECT_FALSE(str_range_is_space(spaces, spaces + 2));
  EXPECT_TRUE(str_range_is_space(spaces + 3, spaces + 9));
}

TEST(Trim, PadsAndDropsCharacters) {
  char text[6] = "abc";
  // Three characters and the zero don't fit into 3. A size of 6 leaves five characters, hence two
  // blanks.
  EXPECT_FALSE(str_pad_right(text, 3));
  EXPECT_TRUE(str_pad_right(text, 6));
  EXPECT_STREQ(text, "abc  ");

  // Removes the first character of each match, and matches may overlap: "aa" occurs in "aaa" at 0
  // and 1, so one "a" is left.
  const struct {
    const char *text, *pattern, *expected;
  } cases[] = {
      {"a,b,,c", ",", "abc"}, {"xabab", "ab", "xbb"}, {"aaa", "aa", "a"}, {"abc", "", "abc"}};
  for (const auto& c : cases) {
    std::string copy = c.text;
    str_remove_pattern_heads(copy.data(), c.pattern);
    EXPECT_STREQ(copy.c_str(), c.expected);
  }
  char printable[10];
  // Seven bytes go in, and the returned end shows that five are kept.
  EXPECT_EQ(str_keep_printable("a\x01 \u00FC\x7F\n", printable), printable + 5);
}

TEST(Bounded, NeverWritesBehindTheEnd) {
  char narrow[5] = "....";
  EXPECT_STREQ(safe_strncpy(narrow, "abc", 0), "....");
  // Four characters and the zero fill the 5 bytes.
  EXPECT_STREQ(safe_strncpy(narrow, "abcdef", 5), "abcd");
  EXPECT_STREQ(safe_strncpy(narrow, "a", 5), "a");

  char16_t wide[9] = u"abc";
  // 3 + 4 characters and the zero need exactly 8.
  EXPECT_FALSE(wstr_cat_bounded(wide, u"defg", 8));
  EXPECT_EQ(std::u16string(wide), u"abcdefg");
  EXPECT_TRUE(wstr_cat_bounded(wide, u"xyz", 3));  // the text is longer than that already
  EXPECT_EQ(std::u16string(wide), u"abcdefg");
  // Shortens the text to "abc" again. With room 6, two more characters fit.
  wide[3] = 0;
  EXPECT_TRUE(wstr_cat_bounded(wide, u"defg", 6));
  EXPECT_EQ(std::u16string(wide), u"abcde");

  EXPECT_FALSE(wstr_copy_bounded(u"abc", 4, wide));
  EXPECT_TRUE(wstr_copy_bounded(u"abcd", 4, wide));
  // A text that doesn't fit leaves an empty one, not its first part.
  EXPECT_EQ(wide[0], 0);
  // The accented letter has two bytes in UTF-8, so this text needs 6 with its zero, and the next
  // one 5.
  EXPECT_TRUE(wstr_to_str_bounded(u"abc\u00E9", 5, narrow));
  EXPECT_FALSE(wstr_to_str_bounded(u"ab\u00E9", 5, narrow));
  EXPECT_STREQ(narrow, "ab\u00E9");
  EXPECT_FALSE(str_to_wstr_bounded("ab\u00E9", 4, wide));
  // Without any room, the copy is reported as not fitting.
  EXPECT_TRUE(str_to_wstr_bounded("ab\u00E9", 0, wide));
}

TEST(FormattedCopies, HaveAnyLength) {
  const std::string longText(20000, 'x');
  EXPECT_EQ(taken(str_printf_dup("%d%s", 1, longText.c_str())), "1" + longText);
  // The narrow argument is UTF-8, and its two bytes become one 16-bit unit.
  EXPECT_EQ(taken(wstr_printf_dup("%s", "\u00E9")), u"\u00E9");
  char text[10] = "a";
  EXPECT_STREQ(str_printf_cat(text, "%d", 12), "a12");
  EXPECT_EQ(wstr_to_str_dup_nonempty(u""), nullptr);
}

}  // namespace
