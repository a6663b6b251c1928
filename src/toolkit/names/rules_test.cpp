#include "toolkit/names/rules.h"

#include <gtest/gtest.h>

#include "toolkit/names/characters.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/test_child.h"

namespace {

TEST(NameRules, LengthOfWhatIsValid) {
  const struct {
    const char16_t* name;
    int32_t plain, withAdded;
  } cases[] = {
      {u"", 0, 0},         {u"-abc", 0, 0},      {u" a", 0, 0},      {u"abc$", 3, 4},
      {u"bolt<m8>", 4, 8}, {u"bolt<m8>x", 4, 7}, {u"bolt<m8", 4, 6}, {u"<m8>", 0, 0},
      {u"a<b><c>", 1, 3},  {u"bolt_8-x", 8, 8},  {u"a\u00E9", 1, 1},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(name_valid_length(c.name, false), c.plain) << c.plain;
    EXPECT_EQ(add_name_chars_default(), 0);
    EXPECT_EQ(name_valid_length(c.name, false), c.withAdded) << c.withAdded;
    add_name_chars_clear();
  }
  EXPECT_TRUE(name_has_invalid_char(u"a.b", true));
  EXPECT_FALSE(name_has_invalid_char(u"", true));
  EXPECT_FALSE(name_has_invalid_char_a("stra\u00DFe"));
  EXPECT_TRUE(name_has_invalid_char_a(std::string(1040, 'a').c_str()));
  EXPECT_FALSE(name_has_invalid_char_a(std::string(1039, 'a').c_str()));
}

TEST(NameRules, AddedCharactersComeBack) {
  btkNameCharacters before;
  add_name_chars_set(std::u16string(40, '<').c_str(), nullptr);
  EXPECT_EQ(add_name_chars_set(u"+", &before), 1);
  EXPECT_EQ(std::u16string(before), std::u16string(31, '<'));
  EXPECT_TRUE(name_char_is_additional('+'));
  add_name_chars_clear();
  EXPECT_FALSE(name_char_is_additional('+'));
}

TEST(NameRules, PlainRuleIsAboutAscii) {
  EXPECT_TRUE(name_has_bad_char(u"-x"));
  EXPECT_TRUE(name_has_bad_char(u"my name"));
  EXPECT_FALSE(name_has_bad_char(u"\u2603"));
  EXPECT_FALSE(name_has_bad_char(nullptr));
  EXPECT_FALSE(name_has_bad_char_opt(u"my name", false, true));
  EXPECT_FALSE(name_has_bad_char_ws(u"-my\tname"));
  EXPECT_TRUE(name_has_bad_char_ws(u"a.b"));
}

TEST(NameRules, SwitchesAndLengths) {
  EXPECT_EQ(set_ext_name_chars(0), 1);
  EXPECT_EQ(ext_name_chars_allowed(), 1);
  EXPECT_FALSE(ext_name_chars());
  EXPECT_FALSE(is_name_wchar(u'\u00E9'));
  set_ext_name_chars(1);
  EXPECT_TRUE(is_name_wchar(u'\u00E9'));

  EXPECT_EQ(max_model_name_len(), 32);
  EXPECT_EQ(set_long_model_name_mode(1), 0);
  EXPECT_EQ(max_model_name_len(), 81);
  set_long_model_name_mode(0);
  EXPECT_EQ(max_text_name_len(), 81);
  set_long_text_name_mode(1);
  EXPECT_EQ(max_text_name_len(), 180);
  set_long_text_name_mode(0);
}

TEST(NameCharacters, KeepTheirCase) {
  const struct {
    char16_t unit;
    bool plain, extended;
  } cases[] = {
      {'a', true, true},        {'-', true, true},        {'.', false, false},
      {0, false, false},        {u'\u00C9', false, true}, {u'\u00E9', false, true},
      {u'\u6F22', false, true}, {0x130, false, false},    {0x131, false, false},
      {0x17F, false, false},  // the capital of this letter (long s) belongs to another letter
  };
  for (const auto& c : cases) {
    EXPECT_EQ(is_valid_wc(c.unit, false), c.plain) << int{c.unit};
    EXPECT_EQ(is_valid_wc(c.unit, true), c.extended) << int{c.unit};
  }
  EXPECT_TRUE(is_name_wchar_letters(0x130, true));
  EXPECT_FALSE(is_name_wchar_letters(0x130, false));
  EXPECT_TRUE(wtext_is_integer(u"") && wtext_is_integer(u"+") && wtext_is_integer(u"-12"));
  EXPECT_FALSE(wtext_is_integer(u"1a") || wtext_is_integer(u"1-"));
}

TEST(NameCharacters, DISABLED_reasons) {
  set_run_mode(2);
  wc_check_set_verbose(1);
  for (const char16_t unit : {0x130, 0x17F, 0xE9}) is_valid_wc(unit, true);
}
TEST(NameCharacters, SayWhyTheyAreRefused) {
  const std::string output = runChild("NameCharacters.DISABLED_reasons").output;
  EXPECT_NE(output.find("304 is an unstable Turkish I"), output.npos) << output;
  EXPECT_NE(output.find("383 does not match lowercase 115 of uppercase 83"), output.npos) << output;
  EXPECT_EQ(output.find("233"), output.npos) << output;
}

TEST(NameCharacters, DISABLED_punctuation) {
  for (const char16_t unit : {'.', ' ', '\t', '*'}) printf("%d", is_valid_wc(unit, true));
  printf("%d%d", is_valid_wc('.', false), is_valid_wc_low('.', true, true));
}
TEST(NameCharacters, PunctuationDependsOnTheSession) {
  const std::string name = "NameCharacters.DISABLED_punctuation";
  EXPECT_EQ(runChild(name, {"USE_UNIQUE_SESSION_NAME=all"}).output, "110000");
  EXPECT_EQ(runChild(name, {"USE_UNIQUE_SESSION_NAME="}).output, "000000");
}

}  // namespace
