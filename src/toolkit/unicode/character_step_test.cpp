/*
 * Runs the conversion steps on small texts and checks the result, the status and how far both
 * positions moved. The table covers btk_mbc_convert_step, including failures, which must write
 * nothing and take nothing. The second test sends a 16-bit unit to the narrow encoding and back.
 */
#include "toolkit/unicode/character_step.h"

#include <gtest/gtest.h>

#include "toolkit/unicode/converters.h"
#include "toolkit/unicode/encodings.h"

TEST(CharacterStep, TakesOneCharacterOrNone) {
  const struct {
    const char* name;
    int32_t source;
    std::string text;
    int32_t target;
    size_t room;
    std::string result;
    // Number of source bytes that must be consumed. It is 0 for failures, because the position
    // must not move then.
    size_t taken;
    int32_t status;
  } cases[] = {
      {"letter", BTK_ENC_SJIS, "a\x82\xA0", BTK_ENC_UTF8, 4, "a", 1, 0},
      {"two bytes", BTK_ENC_SJIS, "\x82\xA0zzz", BTK_ENC_UTF8, 4, "\u3042", 2, 0},
      {"surrogates", BTK_ENC_UTF8, "\U0001F600x", BTK_ENC_UTF16LE, 4, {"\x3D\xD8\0\xDE", 4}, 4, 0},
      {"what follows is no matter", BTK_ENC_UTF8, "a\xFF", BTK_ENC_SJIS, 4, "a", 1, 0},
      {"illegal", BTK_ENC_UTF8, "\xFF", BTK_ENC_SJIS, 4, "", 0, BTK_E_INVALID_CHAR_SEQUENCE},
      {"not in the target", BTK_ENC_UTF8, "\u00e9", BTK_ENC_SJIS, 4, "", 0,
       BTK_E_INVALID_CHAR_SEQUENCE},
      {"no room", BTK_ENC_UTF8, "\u3042", BTK_ENC_SJIS, 1, "", 0, BTK_E_BUFFER_OVERFLOW},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    btkConverter source(c.source), target(c.target);
    char result[4];
    char* to = result;
    const char* from = c.text.data();
    btkStatus status = BTK_E_OK;
    EXPECT_EQ(btk_mbc_convert_step(&to, c.room, target, &from, c.text.size(), source, &status),
              c.status == 0);
    EXPECT_EQ(static_cast<int32_t>(status), c.status);
    // Takes the bytes up to `to` rather than up to a zero, because the UTF-16 result contains a
    // zero byte.
    EXPECT_EQ(std::string(result, to), c.result);
    EXPECT_EQ(from - c.text.data(), c.taken);
  }
}

TEST(CharacterStep, SixteenBitCharacters) {
  btkConverter narrow(BTK_ENC_UTF8), japanese(BTK_ENC_SJIS);
  const char* from = "\x82\xA0";
  char16_t character = 0;
  btkStatus status = BTK_E_OK;
  EXPECT_TRUE(btk_mbc_to_wchar(&character, narrow, &from, 2, japanese, &status));
  EXPECT_EQ(character, u'\u3042');
  // Filled with zeros, so the two bytes written below are followed by the terminator that
  // EXPECT_STREQ needs.
  char back[4] = "";
  char* to = back;
  EXPECT_TRUE(btk_wchar_to_mbc(&to, 4, japanese, character, narrow, &status));
  EXPECT_STREQ(back, "\x82\xA0");
  // Half of a surrogate pair is no character by itself, so it must fail although there is room.
  EXPECT_FALSE(btk_wchar_to_mbc(&to, 2, japanese, 0xD800, narrow, &status));
  EXPECT_EQ(status, BTK_E_INVALID_CHAR_SEQUENCE);
}
