/*
 * Tests the lookup of environment variables: a child process runs the disabled test, and its
 * output shows which variables were found.
 */
#include "toolkit/services/environment.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>
#include <vector>

#include "toolkit/test_child.h"

namespace {

TEST(Environment, DISABLED_Machine) {
  btkString machine("none"), other("none");
  // The number is 1 if the machine's type was found, plus 2 for the other variable, so 3 means
  // both.
  printf("%d", btk_env_get("ZEM_MACHINE_TYPE", &machine) + 2 * btk_env_get("BTK_OTHER", &other));
  printf(" %s %s", machine.c_str(), other.c_str());
}
TEST(Environment, AnotherMachineTypeStandsIn) {
  // An entry without a value stands for an unset variable; an empty one would count as found.
  const struct {
    std::vector<std::string> environment;
    const char* expected;
  } cases[] = {
      {{"ALT_ZMT=", "ZEM_MACHINE_TYPE=", "BTK_OTHER="}, "0 none none"},
      {{"ALT_ZMT=", "ZEM_MACHINE_TYPE=m", "BTK_OTHER=o"}, "3 m o"},
      {{"ALT_ZMT=a", "ZEM_MACHINE_TYPE=m", "BTK_OTHER="}, "1 a none"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(runChild("Environment.DISABLED_Machine", c.environment).output, c.expected);
  }
}

TEST(Environment, AnEmptyVariableIsSet) {
  setenv("BTK_EMPTY", "", 1);
  btkString value("before");
  EXPECT_TRUE(btk_env_get("BTK_EMPTY", &value));
  EXPECT_STREQ(value.c_str(), "");
  unsetenv("BTK_EMPTY");
}

}  // namespace
