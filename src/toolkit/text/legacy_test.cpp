#include "toolkit/text/legacy.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/text/language.h"

namespace {

// Sets the session's language while the object exists.
struct Speaking {
  explicit Speaking(int32_t language) : before(lang_set_current(language)) {}
  ~Speaking() { lang_set_current(before); }
  const int32_t before;
};

std::u16string read(const std::string& bytes) {
  std::u16string text(bytes.size() + 1, u'#');
  strtows(text.data(), bytes.c_str());
  return text.c_str();
}
std::string write(const std::u16string& text, int32_t mode = 0) {
  std::string bytes(4 * text.size() + 1, '#');
  wstostr(bytes.data(), text.c_str(), mode);
  return bytes.c_str();
}

TEST(Legacy, EachLanguageHasItsEncoding) {
  const struct {
    int32_t language;
    std::u16string text;
    std::string bytes;
  } cases[] = {
      {BTK_ENGLISH, u"Größe €",
       "Gr\xF6\xDF"
       "e \x80"},
      {BTK_FRENCH, u"Œuvre 😀", "Œuvre 😀"},
      {BTK_JAPANESE, u"日本語ｱ髙", "\xC6\xFC\xCB\xDC\xB8\xEC\x8E\xB1\xFC\xE2"},
      {BTK_KOREAN, u"한똠", "\xC7\xD1\x8C\x63"},
      {BTK_CHINESE_TW, u"中文功", "\xA4\xA4\xA4\xE5\xA5\x5C"},
      {BTK_CHINESE_CN, u"中文€", "\xD6\xD0\xCE\xC4\x80"},
      {BTK_RUSSIAN, u"Привет", "\xCF\xF0\xE8\xE2\xE5\xF2"},
      {BTK_HEBREW, u"שלום", "\xF9\xEC\xE5\xED"},
      {BTK_GREEK, u"Ωμέγα", "\xD9\xEC\xDD\xE3\xE1"},
      {BTK_TURKISH, u"ığ", "\xFD\xF0"},
      {BTK_CZECH, u"Žluť", "\x8E\x6C\x75\x9D"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.language);
    const Speaking speaking(c.language);
    EXPECT_EQ(read(c.bytes), c.text);
    EXPECT_EQ(write(c.text), c.bytes);
    // Escape runs and ASCII are copied unchanged.
    EXPECT_EQ(read("\x1\x7F"
                   "ab\x2\x1A"),
              u"\x1\x7F"
              u"ab\x2\x1A");
    EXPECT_EQ(write(u"\x1\x7F"
                    u"ab\x2\x1A"),
              "\x1\x7F"
              "ab\x2\x1A");
  }
  const Speaking japanese(BTK_JAPANESE);
  EXPECT_EQ(write(u"日本語ｱ", 1), "\x93\xFA\x96\x7B\x8C\xEA\xB1");
}

// Unicode has these signs twice. Reading gives those of JIS, though ICU's code page contains the
// others.
TEST(Legacy, SignsOfJisStay) {
  const Speaking japanese(BTK_JAPANESE);
  const std::u16string signs = u"—‖−〜¢£¬";
  EXPECT_EQ(write(signs), "\xA1\xBD\xA1\xC2\xA1\xDD\xA1\xC1\xA1\xF1\xA1\xF2\xA2\xCC");
  EXPECT_EQ(write(signs, 1), "\x81\x5C\x81\x61\x81\x7C\x81\x60\x81\x91\x81\x92\x81\xCA");
}

TEST(Legacy, WhatIsMissingLeavesABlankAndTheRest) {
  const Speaking speaking(BTK_JAPANESE);
  testing::internal::CaptureStdout();
  EXPECT_EQ(write(u"aеґb"), "a\xA7\xD6 b");
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "unicode_str_to_euc_str:Error - 1113\n");
  EXPECT_EQ(read("a\xA9\xA1"
                 "b\x8F\xB0\xA1"
                 "c\xB0"),
            u"a b c ");
  {
    const Speaking korean(BTK_KOREAN);
    EXPECT_EQ(read("\x81\n\xC7\"b"), u" \n \"b");
  }
  const Speaking english(BTK_ENGLISH);
  EXPECT_EQ(write(u"Łódź"),
            "?\xF3"
            "d?");
}

// Reading must stop at the end of the text for all bytes, and everything that was read can be
// written.
TEST(Legacy, ReadsAnyBytes) {
  std::mt19937 random(7);
  testing::internal::CaptureStdout();
  for (int32_t language = 0; language <= BTK_PORTUGUESE_BR; language++) {
    const Speaking speaking(language);
    for (int round = 0; round < 300; round++) {
      std::string bytes(random() % 12, 0);
      for (char& byte : bytes)
        byte = static_cast<char>(random() % 4 ? 128 + random() % 128 : 1 + random() % 3);
      const std::u16string text = read(std::string(bytes.c_str()));
      ASSERT_LE(text.size(), bytes.size());
      ASSERT_EQ(text.empty(), bytes.empty() || bytes[0] == 0);
      ASSERT_EQ(read(write(text)).size(), text.size()) << language;
    }
  }
  testing::internal::GetCapturedStdout();
}

TEST(Legacy, ShiftJisBecomesEucInAnyRoom) {
  const std::string sjis =
                        "a\x88\x9F\xB1"
                        "b",
                    euc =
                        "a\xB0\xA1\x8E\xB1"
                        "b";
  const size_t ends[] = {0, 1, 3, 5, 6};  // where each character ends
  for (size_t room = 1; room < 10; room++) {
    SCOPED_TRACE(room);
    std::string buffer(room, '#');
    int32_t characters = -1;
    const int32_t isCut = sjis_str_to_euc(sjis.c_str(), room, buffer.data(), &characters);
    ASSERT_THAT(characters, testing::AllOf(testing::Ge(0), testing::Le(4)));
    EXPECT_EQ(buffer.c_str(), euc.substr(0, ends[characters]));
    EXPECT_EQ(isCut, room <= euc.size());
    EXPECT_TRUE(!isCut || ends[characters + 1] >= room);
  }
  char* copy = sjis_str_to_euc_dup(sjis.c_str());
  EXPECT_EQ(copy, euc);
  freemem(copy);

  const char* result = nullptr;
  int32_t characters = 0, bytes = 0;
  const Speaking speaking(BTK_JAPANESE);
  const std::string longText(300, '\xB1');
  EXPECT_EQ(sjis_text_to_euc(longText.c_str(), &result, &characters, &bytes), 1);
  EXPECT_EQ(characters, 259);
  EXPECT_EQ(bytes, 518);
}

TEST(PackedCodes, OfEuc) {
  const struct {
    std::string bytes;
    uint16_t code;
  } cases[] = {{"A", 0x41}, {"\xB0\xA1", 0xB0A1}, {"\x8E\xB1", 0xB1}, {"\x8F\xB0\xA1", 0xB021}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.code);
    const auto length = static_cast<int32_t>(c.bytes.size());
    uint16_t code = 0;
    EXPECT_EQ(euc_to_wc16(&code, c.bytes.c_str(), length - 1), 0);
    EXPECT_EQ(euc_to_wc16(&code, c.bytes.c_str(), length), length);
    EXPECT_EQ(code, c.code);
    char bytes[4] = {};
    EXPECT_EQ(wc16_to_euc(bytes, code), length);
    EXPECT_EQ(bytes, c.bytes);
  }
}

TEST(PackedCodes, LeadBackToTheirCharacters) {
  const struct {
    int32_t language;
    char16_t unit;
    uint16_t code;
  } cases[] = {
      {BTK_JAPANESE, u'亜', 0xB0A1},   {BTK_JAPANESE, u'ｱ', 0xB1},   {BTK_KOREAN, u'똠', 0x8C63},
      {BTK_CHINESE_TW, u'功', 0xA55C}, {BTK_CHINESE_CN, u'a', 0x61}, {BTK_GERMAN, u'ß', 0xDF},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.code);
    const Speaking speaking(c.language);
    EXPECT_EQ(unicode_to_wchar(c.unit), c.code);
    char16_t unit = c.code;
    EXPECT_EQ(wc16towc32(&unit), 1);
    EXPECT_EQ(unit, c.unit);
  }
  const Speaking speaking(BTK_HEBREW);
  EXPECT_EQ(unicode_to_wchar(u'ש'), 0xF9);
}

TEST(PackedCodes, AsDigits) {
  char digits[5];
  char16_t unit = 0;
  {
    const Speaking speaking(BTK_JAPANESE);
    EXPECT_EQ(wchar_to_hex(digits, u'亜'), 1);
    EXPECT_STREQ(digits, "3021");
    EXPECT_EQ(hex_to_wchar(&unit, digits, false), 1);
    EXPECT_EQ(unit, u'亜');
    EXPECT_EQ(hex_to_wchar(&unit, "30", false), 0);
    EXPECT_EQ(wchar_to_hex(digits, u'한'), 0);
  }
  const Speaking speaking(BTK_CHINESE_CN);
  EXPECT_EQ(wchar_to_hex(digits, u'亜'), 0);
  EXPECT_STREQ(digits, "0000");
  EXPECT_EQ(hex_to_wchar(&unit, "5650", false), 0);
  EXPECT_EQ(hex_to_wchar(&unit, "5650", true), 1);
  EXPECT_EQ(unit, u'中');
}

}  // namespace
