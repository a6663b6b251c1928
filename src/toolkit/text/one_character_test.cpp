#include "toolkit/text/one_character.h"

#include <gtest/gtest.h>

#include "toolkit/memory/alloc.h"
#include "toolkit/runtime/text_mode.h"
#include "toolkit/test_child.h"
#include "toolkit/unicode/encodings.h"

TEST(OneCharacter, BetweenNarrowEncodings) {
  char to[8] = "";
  size_t written = 9, consumed = 9;
  EXPECT_EQ(btk_mbc_convert(to, 8, &written, BTK_ENC_SJIS, "\u3042x", 4, &consumed, BTK_ENC_UTF8),
            0);
  EXPECT_EQ(std::string(to, written), "\x82\xA0");
  EXPECT_EQ(consumed, 3u);
  EXPECT_EQ(btk_mbc_convert(to, 1, &written, BTK_ENC_SJIS, "\u3042", 3, &consumed, BTK_ENC_UTF8),
            BTK_E_BUFFER_OVERFLOW);
  EXPECT_EQ(written + consumed, 0u);
  EXPECT_EQ(btk_mbc_convert(to, 8, nullptr, BTK_ENC_SJIS, "\u00E9", 2, nullptr, BTK_ENC_UTF8),
            BTK_E_INVALID_CHAR_SEQUENCE);
  for (const char control : {'\x1A', '\x1C', '\x7F'}) {
    for (const int32_t encoding : {BTK_ENC_SJIS, BTK_ENC_UTF8}) {
      const int32_t other = encoding == BTK_ENC_SJIS ? BTK_ENC_UTF8 : BTK_ENC_SJIS;
      EXPECT_EQ(btk_mbc_convert(to, 8, &written, other, &control, 1, &consumed, encoding), 0);
      EXPECT_EQ(std::string(to, written), std::string(1, control));
    }
  }
  EXPECT_EQ(btk_mbc_convert(to, 8, &written, BTK_ENC_UTF8, "\0\x30", 2, &consumed, BTK_ENC_UTF16LE),
            0);
  EXPECT_EQ(std::string(to, written), "\u3000");
  EXPECT_EQ(btk_mbc_convert(to, 8, &written, BTK_ENC_SJIS, "", 1, &consumed, BTK_ENC_UTF8), 0);
  EXPECT_EQ(written + consumed, 0u);
}

TEST(OneCharacter, WithTheSystemsTextAndUnicode) {
  char16_t wide[2] = {};
  char32_t character = 0;
  char narrow[4] = "";
  EXPECT_EQ(btk_native_char_to_u16(wide, 2, "\U0001F600x", 5), 2);
  EXPECT_EQ(wide[1], 0xDE00);
  EXPECT_EQ(btk_native_char_to_u16(wide, 1, "\U0001F600x", 5), -1);
  EXPECT_EQ(btk_native_char_to_u32(&character, 1, "\u00E9x", 3), 1);
  EXPECT_EQ(character, 0xE9u);
  EXPECT_EQ(btk_u16_char_to_native(narrow, 4, u"\U0001F600x", 3), 4);
  EXPECT_EQ(btk_u16_char_to_native(narrow, 4, u"\U0001F600x", 1), -1);
  EXPECT_EQ(btk_u32_char_to_native(narrow, 4, U"\u00E9x", 2), 2);
  EXPECT_EQ(btk_native_char_to_u16(wide, 2, "", 1), 0);

  EXPECT_EQ(btk_wchar_to_u8(narrow, 4, 0x20AC), 3);
  EXPECT_EQ(btk_wchar_to_u16(wide, 1, 0x20AC), 1);
  EXPECT_EQ(wide[0], 0x20AC);
  EXPECT_EQ(btk_wchar_to_u32(&character, 1, 0xD800), -1);
  EXPECT_EQ(btk_u8_char_to_wchar(wide, "\u20AC", 3), 3);
  EXPECT_EQ(btk_u32_char_to_wchar(wide, U"\U0001F600", 1), -1);
}

TEST(OneCharacter, OldCodes) {
  const struct {
    int32_t language;
    char16_t character;
    uint16_t code;
    int32_t status;
  } cases[] = {
      {1, 0xE9, 0xE9, 0},     {1, 0x161, 0, 43},
      {4, 0x20AC, 0xFF80, 0}, {2, 0x3042, 0xA4A2, 0},
      {2, 0xFF5E, 0xA1C1, 0},  // has the code of U+301C
      {9, 0x4E00, 0xA440, 0}, {10, 0x4E00, 0xD2BB, 0},
      {14, 0x161, 0x9A, 0},   {10, 0x2014, 0xA1AA, 0},
      {10, 0x9555, 0, 368},   {8, 0xAC02, 0, 368},  // only Windows has them
      {14, 0x3042, 0, 368},   {19, 'a', 0, 34},
      {0, 'a', 0, 34},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.language << ": " << int{c.character});
    uint16_t code = 1;
    EXPECT_EQ(static_cast<int32_t>(btk_u16_to_legacy_code(&code, c.character, c.language)),
              c.status);
    EXPECT_EQ(code, c.code);
  }
}

// The leak check would report texts that weren't freed.
TEST(TextRecords, GoWithTheirTexts) {
  auto* const records = static_cast<btkTextRecord*>(btk_alloc(2 * sizeof(btkTextRecord)));
  records[0] = {1, static_cast<char*>(btk_alloc(8)), {}};
  records[1] = {2, nullptr, {}};
  btk_free_record_list(records, 0);
  btk_free_record_list(records, 2);
  btk_free_record_list(nullptr, 2);
}

TEST(OneCharacter, DISABLED_withoutUnicode) {
  btk_unicode_disable();
  char to[2];
  size_t written = 9, consumed = 9;
  EXPECT_EQ(btk_mbc_default_to_narrow(to, 1, &written, "\u00E9", 2, &consumed), BTK_E_OVERFLOW);
  EXPECT_EQ(written, 0u);
  EXPECT_EQ(consumed, 2u);
  EXPECT_EQ(btk_mbc_default_to_narrow(to, 2, &written, "\u00E9", 2, &consumed), 0);
  EXPECT_EQ(std::string(to, written), "\u00E9");
  EXPECT_EQ(btk_mbc_default_to_narrow(to, 2, &written, "\xFF", 1, &consumed),
            BTK_E_INVALID_CHAR_SEQUENCE);
}
TEST(OneCharacter, IsCopiedWithoutUnicode) {
  EXPECT_EQ(runChild("OneCharacter.DISABLED_withoutUnicode").output, "");
}
