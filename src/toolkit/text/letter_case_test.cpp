#include "toolkit/text/letter_case.h"

#include <gtest/gtest.h>

#include <string>

#include "toolkit/text/system_layer.h"

namespace {

TEST(LetterCase, BufferKeepsWhatFits) {
  const struct {
    const char* name;
    std::string text;
    size_t room;
    std::string expected;
    int32_t status;
  } cases[] = {
      {"an escape run stays", "abc\1xyz\2def", 20, "ABC\1xyz\2DEF", 0},
      {"no run", "a\1b", 20, "A\1B", 0},
      {"only ASCII", "\xC3\xA4z\xFFq", 20, "\xC3\xA4Z\xFFQ", 0},
      {"one too many", "abc", 3, "AB", 68},
      {"no half character", "a\xC3\xA4", 3, "A", 68},
      {"a shorter run", "\1xyz\2", 4, "\1x\2", 68},
      {"no room for a run", "a\1xyz\2", 4, "A", 68},
      {"no room", "abc", 0, "", 35},
      {"nothing to do", "", 0, "", 0},
  };
  btk_casemap_install(nullptr);
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    std::string buffer(each.room, '#');
    size_t length = 99;
    EXPECT_EQ(btk_mbs_upper(buffer.data(), each.room, &length, each.text.c_str(), -1), each.status);
    EXPECT_EQ(buffer.substr(0, length), each.expected);
    if (each.room > 0) { EXPECT_EQ(buffer[length], 0); }
  }
  size_t length = 0;
  EXPECT_EQ(btk_mbs_lower(nullptr, 0, &length, "AB\1xyz\2C", -1), 0);
  EXPECT_EQ(length, 8u);
}

TEST(LetterCase, NewTextsHaveAnyLength) {
  std::u16string text(2000, u'\u00C4'), expected(2000, u'\u00E4');
  text += u"\1XY\2Z";
  expected += u"\1XY\2z";
  btk_casemap_install(nullptr);
  char16_t* lower = nullptr;
  size_t length = 0;
  EXPECT_EQ(btk_wcs_lower_alloc(&lower, &length, text.data(), text.size()), 0);
  EXPECT_EQ(std::u16string(lower, length), expected);
  btk_dealloc(lower);
  char* none = nullptr;
  EXPECT_EQ(btk_mbs_upper_alloc(&none, &length, "", -1), 0);
  EXPECT_STREQ(none, "");
  btk_dealloc(none);
  EXPECT_EQ(btk_mbs_upper_alloc(&none, &length, nullptr, -1), 0);
  EXPECT_EQ(none, nullptr);
}

btkStatus shout(char* to, size_t, size_t* length, const char*, int64_t) {
  *to = '!';
  *length = 1;
  return BTK_E_OK;
}

TEST(LetterCase, FollowsTheLayer) {
  const auto lower = [](const char* capitals) {
    char text[20] = "";
    size_t length = 0;
    btk_mbs_lower(text, sizeof(text), &length, capitals, -1);
    return std::string(text, length);
  };
  btk_oslayer_start_unconditional();
  EXPECT_EQ(lower("K\xC3\x9CHL"), "k\xC3\xBChl");
  btkI18nLayer other = {};
  other.narrow.lower = shout;
  btk_casemap_install(&other);
  EXPECT_EQ(lower("A"), "!");
  btk_casemap_install(nullptr);
  EXPECT_EQ(lower("K\xC3\x9CHL"), "k\xC3\x9Chl");
  btk_oslayer_stop_unconditional();
}

}  // namespace
