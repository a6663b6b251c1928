#include "toolkit/documents/text_variables.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "toolkit/test_child.h"

namespace {

std::u16string substituted(const std::u16string& text) {
  char16_t line[260] = {};
  std::copy(text.begin(), text.end(), line);
  trl_substitute_variables(line, 7);
  return line;
}

// Another test runs this one in a child process, because variables can't be removed.
TEST(TextVariables, DISABLED_lines) {
  EXPECT_EQ(trl_define_variable(u"X", u"a"), TRL_DEFINED);
  EXPECT_EQ(trl_define_variable(u"X", u"abc"), TRL_REPLACED);
  EXPECT_EQ(trl_define_variable_line(u"long  ${X} and more"), TRL_DEFINED);
  EXPECT_EQ(trl_define_variable_line(u"X abc"), TRL_DEFINED);
  EXPECT_EQ(trl_list_variables(), (std::vector<std::u16string>{u"X abc", u"long {X} and more"}));
  EXPECT_EQ(substituted(u"p ${X} q ${Y} r ${} ${X"), u"p abc q ${Y} r ${} ${X");
  const std::u16string full = std::u16string(255, u'x') + u"${X}";
  EXPECT_EQ(substituted(full), std::u16string(255, u'x') + u"abc");
  const std::u16string tooLong = std::u16string(248, u'x') + u"${long}";
  EXPECT_EQ(substituted(tooLong), tooLong);
}
TEST(TextVariables, StandInLines) {
  EXPECT_EQ(runChild("TextVariables.DISABLED_lines").output, "");
}

TEST(TextVariables, HaveLimits) {
  const std::u16string name(31, u'n'), value(251, u'v');
  EXPECT_EQ(trl_define_variable(name.c_str(), u""), TRL_BAD_INPUT);
  EXPECT_EQ(trl_define_variable(u"n", value.c_str()), TRL_BAD_INPUT);
  EXPECT_EQ(trl_define_variable(nullptr, u""), TRL_BAD_INPUT);
  EXPECT_EQ(trl_define_variable_line(u""), TRL_EMPTY);
  EXPECT_EQ(trl_define_variable_line(u"a}b c"), TRL_BAD_INPUT);
  EXPECT_EQ(trl_variable_lookup(u"n"), nullptr);
}

TEST(TextVariables, DISABLED_knowTheEnvironment) {
  EXPECT_EQ(expand_env_refs(u"$PLACE/x$"), u"/h/x");
  char16_t text[10] = u"$PLACE/x";
  EXPECT_FALSE(expand_env_refs_in_place(text, 4));
  EXPECT_TRUE(expand_env_refs_in_place(text, 10));
  EXPECT_EQ(std::u16string(text), u"/h/x");
  char16_t open[] = u"a$";
  EXPECT_FALSE(expand_env_refs_in_place(open, 3));
  char16_t missing[] = u"$UNSET_NAME/x";
  EXPECT_TRUE(expand_env_refs_in_place(missing, 14));
  EXPECT_EQ(std::u16string(missing), u"/x");
}

TEST(TextVariables, TakeValuesFromTheEnvironment) {
  const ChildResult child =
      runChild("TextVariables.DISABLED_knowTheEnvironment", {"UNSET_NAME=", "PLACE=/h"});
  EXPECT_EQ(child.status, 0) << child.output;
}

}  // namespace
