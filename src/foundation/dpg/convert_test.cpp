/*
 * Covers the language and character-set settings as well as the conversions, mostly with tables of
 * inputs and expected results. The settings, the installed sets and the result buffers belong to
 * the process and outlast a test, so tests that depend on them set up what they need first.
 * Expected texts in UTF-8 are written as plain characters, and those in other sets as bytes.
 */
#include "foundation/dpg/convert.h"

#include <gtest/gtest.h>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"

namespace {

// The number of this set in the library's list, for which charset.h is not used to supply a name
// here.
constexpr int kCp932 = 23;

// For Chinese, the script outweighs the region: zh_HK gives 9, but zh_Hans_HK gives 8. "bel" and
// "be_BY" differ, so a name of three letters must not be cut to two. Unknown names give 0, while
// "C" gives the same language as English.
TEST(dpgCharSet, LanguageFromLocale) {
  const struct {
    const char* locale;
    int language;
  } cases[] = {
      {"de_DE", 21},
      {"de_DE.UTF-8", 21},
      {"ja_JP", 29},
      {"zh_TW", 9},
      {"zh_CN.UTF-8", 8},
      {"zh_HK.UTF-8", 9},
      {"zh_MO", 9},
      {"zh_Hant", 9},
      {"zh_Hans_HK", 8},
      {"Chinese_Hong Kong.950", 9},
      {"Chinese_Taiwan", 9},
      {"Chinese_China.936", 8},
      {"German_Germany.1252", 21},
      {"English_United States.1252", 14},
      {"bel", 13},
      {"be_BY", 6},
      {"C", 14},
      {"C.UTF-8", 14},
      {"x", 0},
      {"xx", 0},
      {"", 0},
  };
  for (const auto& c : cases) EXPECT_EQ(dpgLanguageFromLocale(c.locale), c.language) << c.locale;
}

TEST(dpgCharSet, Install) {
  // A known set must not take up a place, or "own-0" would not get number 36 below.
  dpgCharSetInstall("iso-8859-1");  // the name of a known set in lower case
  for (int i = 0; i < 10; i++) dpgCharSetInstall(("own-" + std::to_string(i)).c_str());
  EXPECT_STREQ(dpgCharSetGetName(36), "own-0");
  EXPECT_STREQ(dpgCharSetGetName(45), "own-9");
  dpgErrorClearLast();
  // The name is already there apart from its case, so this succeeds although all ten places are
  // taken. Only a new name then causes error 1034.
  dpgCharSetInstall("OWN-9");
  EXPECT_EQ(dpgErrorGetLastCode(), 0);
  dpgCharSetInstall("one-more");
  EXPECT_EQ(dpgErrorGetLastCode(), 1034);
}

TEST(dpgCharSet, WritersFollowTheLanguageUntilTold) {
  dpgLanguageSetByName("japanese");
  EXPECT_EQ(dpgWriterCharSetGet(), kCp932);
  dpgWriterCharSetSet(DPG_CHARSET_UTF8);
  EXPECT_EQ(dpgWriterCharSetGet(), DPG_CHARSET_UTF8);
  // The default set stands for no choice, so the writers follow the language again.
  dpgWriterCharSetSet(DPG_CHARSET_DEFAULT);
  EXPECT_EQ(dpgWriterCharSetGet(), kCp932);
  EXPECT_EQ(dpgLanguageCharSetGet(), kCp932);
}

TEST(dpgConvert, BetweenSets) {
  const struct {
    const char* name;
    int target;
    int source;
    const char* text;
    const char* result;
  } cases[] = {
      {"no euro sign in the target", DPG_CHARSET_LATIN1, DPG_CHARSET_CP1252, "\x80\xE9", "?\xE9"},
      {"euro sign", DPG_CHARSET_UTF8, DPG_CHARSET_CP1252, "\x80\x81", "€?"},
      {"back again", DPG_CHARSET_CP1252, DPG_CHARSET_UTF8, "€é", "\x80\xE9"},
      {"ASCII", DPG_CHARSET_ASCII, DPG_CHARSET_UTF8, "aéb", "a?b"},
      {"one mark for a pair", DPG_CHARSET_LATIN1, DPG_CHARSET_UTF8, "a😀b", "a?b"},
      {"Latin-1", DPG_CHARSET_UTF8, DPG_CHARSET_LATIN1, "\xE9", "é"},
      {"double-byte source", DPG_CHARSET_UTF8, kCp932, "\x93\xFA\x96\x7B", "日本"},
      {"double-byte target", kCp932, DPG_CHARSET_UTF8, "日é本", "\x93\xFA?\x96\x7B"},
      {"byte-order mark", kCp932, DPG_CHARSET_UTF8, "\xEF\xBB\xBF日", "\x93\xFA"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    size_t length;
    EXPECT_STREQ(dpgStringConvert(c.target, c.source, c.text, &length), c.result);
    // The length is checked separately, since a comparison of strings ends at the first zero.
    EXPECT_EQ(length, strlen(c.result));
  }
  const char* ascii = "plain";
  // Compares addresses, not contents: ASCII text must come back as the caller's own pointer.
  EXPECT_EQ(dpgStringConvert(DPG_CHARSET_CP1252, kCp932, ascii), ascii);
  EXPECT_EQ(dpgStringConvert(DPG_CHARSET_CP1252, kCp932, nullptr), nullptr);
}

TEST(dpgConvert, WideTextKeepsEveryCharacterAndByte) {
  const char* text = "é€😀\x80z\xC3";
  char16_t wide[20];
  char back[40];
  // One unit each for "é", "€", "z" and the two stray bytes, and two for "😀", make 7. The stray
  // bytes must come back as the same single bytes.
  EXPECT_EQ(dpgUtf8ToWide(text, wide), 7u);
  EXPECT_EQ(wide[1], 0x20AC);
  EXPECT_EQ(dpgWideToUtf8(wide, back), strlen(text));
  EXPECT_STREQ(back, text);
}

TEST(dpgConvert, AnUnknownSetIsReportedOnceInARow) {
  dpgCharSetInstall("own-0");  // a name that no converter knows
  const int unknown = 36;
  dpgErrorCountsReset();
  EXPECT_STREQ(dpgStringToUtf8(unknown, "\xE9"), "é");
  EXPECT_STREQ(dpgStringToUtf8(unknown, "\xE9"), "é");
  // Has to precede the conversions below, which report an error of their own kind.
  EXPECT_EQ(dpgErrorGetCount(), 1);
  // An unreadable source keeps only its ASCII characters. An unknown target, on the next line,
  // gets Latin-1 bytes.
  EXPECT_STREQ(dpgStringConvert(DPG_CHARSET_LATIN1, unknown, "a\xE9"), "a?");
  EXPECT_STREQ(dpgStringConvert(unknown, DPG_CHARSET_LATIN1, "a\xE9"), "a\xE9");
}

TEST(dpgConvert, AResultOutlivesNineMoreConversions) {
  const char* first = dpgStringToUtf8(DPG_CHARSET_LATIN1, "\xE9");
  const char* text = first;
  for (int i = 0; i < 9; i++) {
    // Another letter than in `first`, so that a buffer reused too early would show.
    text = dpgStringToUtf8(DPG_CHARSET_LATIN1, "\xE8");
    EXPECT_STREQ(first, "é");
  }
  // The eleventh result replaces the first one, from which it is made.
  EXPECT_STREQ(dpgStringConvert(DPG_CHARSET_LATIN1, DPG_CHARSET_UTF8, first), "\xE9");
  EXPECT_STREQ(text, "è");
}

TEST(dpgConvert, SingleCharacters) {
  const struct {
    int set;
    char16_t character;
    const char* result;  // null: the set doesn't have the character
  } cases[] = {
      {DPG_CHARSET_UTF8, 0x20AC, "€"},
      {DPG_CHARSET_CP1252, 0x20AC, "\x80"},
      {DPG_CHARSET_LATIN1, 0x20AC, nullptr},
      {DPG_CHARSET_ASCII, 0xE9, nullptr},
      {DPG_CHARSET_ASCII, 'a', "a"},
      {kCp932, 0x65E5, "\x93\xFA"},
      {kCp932, 0xE9, nullptr},
      {DPG_CHARSET_UTF8, 0xFEFF, ""},
      {DPG_CHARSET_UTF8, 0xD800, nullptr},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.set << " U+" << std::hex << int{c.character});
    // Filled with zeros, because dpgCharToCharSet adds no terminating zero. After a failure the
    // text must still be empty.
    char bytes[8] = "";
    const int length = dpgCharToCharSet(c.set, c.character, bytes);
    ASSERT_EQ(length, c.result ? static_cast<int>(strlen(c.result)) : -1);
    EXPECT_STREQ(bytes, c.result ? c.result : "");
  }
}

}  // namespace
