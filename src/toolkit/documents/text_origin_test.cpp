#include "toolkit/documents/text_origin.h"

#include <gtest/gtest.h>

#include <string>

#include "toolkit/test_child.h"

namespace {

TEST(TextOrigin, DISABLED_followsTexts) {
  const char16_t* text = u"Part";
  EXPECT_EQ(text_origin_track(&text, {1, {"menu", nullptr}, 0}), 0);
  EXPECT_EQ(std::u16string(text), u"\U00010000Part");

  const char16_t* other = u"Part";
  EXPECT_EQ(text_origin_track(&other, {1, {"dialog", nullptr}, 0}), 1);
  const char16_t* missing = u"Part";
  EXPECT_EQ(text_origin_track(&missing, {1, {nullptr, "not used"}, 0}), 2);
  const char16_t* again = u"Part";
  EXPECT_EQ(text_origin_track(&again, {1, {"menu", "not used"}, 7}), 0);
  EXPECT_EQ(again, text);
  EXPECT_EQ(text_origin_track(&again, {1, {"menu", nullptr}, 0}), 0) << "the registered copy";
  EXPECT_EQ(again, text);
  const char16_t* numbered = u"Part";
  EXPECT_EQ(text_origin_track(&numbered, {2, {}, -5}), 3);
  EXPECT_EQ(text_origin_get(3, nullptr)->number, -5);
  const char16_t* empty = u"";
  EXPECT_EQ(text_origin_track(&empty, {1, {"menu", nullptr}, 0}), TEXT_ORIGIN_NONE);

  const std::u16string joined = u"New \U0001F600 " + std::u16string(other);
  int32_t number;
  EXPECT_EQ(text_origin_of(joined.c_str(), &number), nullptr);
  EXPECT_EQ(number, TEXT_ORIGIN_NONE);
  EXPECT_EQ(text_origin_skip_tag(joined.c_str()), joined.c_str());
  const char16_t* tag = text_origin_find_tag(joined.c_str());
  ASSERT_EQ(tag, joined.c_str() + 7);
  EXPECT_STREQ(text_origin_of(tag, &number)->details[0], "dialog");
  EXPECT_EQ(number, 1);
  EXPECT_EQ(std::u16string(text_origin_skip_tag(tag)), u"Part");

  EXPECT_EQ(text_origin_of(u"\U0001F600", &number), nullptr);
  EXPECT_EQ(number, 0xF600);
}

TEST(TextOrigin, DISABLED_isOff) {
  const char16_t* const given = u"\U00010000Part";
  const char16_t* text = given;
  EXPECT_EQ(text_origin_track(&text, {1, {"menu", nullptr}, 0}), TEXT_ORIGIN_NONE);
  EXPECT_EQ(text, given);
  EXPECT_EQ(text_origin_find_tag(given), nullptr);
  EXPECT_EQ(text_origin_skip_tag(given), given);
}

TEST(TextOrigin, IsTrackedWhenTheEnvironmentSaysSo) {
  const ChildResult on = runChild("TextOrigin.DISABLED_followsTexts", {"TEXT_ORIGIN_TRACKING=0"});
  EXPECT_EQ(on.status, 0) << on.output;
  const ChildResult off = runChild("TextOrigin.DISABLED_isOff", {"TEXT_ORIGIN_TRACKING="});
  EXPECT_EQ(off.status, 0) << off.output;
}

}  // namespace
