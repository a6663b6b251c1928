#include "toolkit/names/session_names.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <string>

#include "toolkit/test_child.h"

TEST(SessionNames, DISABLED_names) {
  const auto print = [](int32_t number) { printf("%d", number); };
  print(unique_session_name_mode());
  print(set_unique_session_name_mode(4));
  print(unique_session_name_mode());
  print(set_unique_session_name_default(1));
  print(unique_session_name_mode());
}

TEST(SessionNames, DecidesWhatNamesMayHold) {
  const struct {
    // The modes at first, after an invalid one, and with the default 1.
    const char *setting, *modes;
  } cases[] = {
      {"", "22201"}, {"no", "00000"}, {"all", "11101"}, {"True", "22202"}, {"yes", "22201"}};
  for (const auto& c : cases) {
    const std::string variable = std::string("USE_UNIQUE_SESSION_NAME=") + c.setting;
    EXPECT_EQ(runChild("SessionNames.DISABLED_names", {variable}).output, c.modes) << c.setting;
  }
}
