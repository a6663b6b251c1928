#include "toolkit/services/release.h"

#include <gtest/gtest.h>

#include <string>

#include "toolkit/text/wide.h"

TEST(Release, TheHostMustHaveTheBuildsThatALibraryNeeds) {
  const struct {
    const char* name;
    const char* release;
    const char* build;
    const char* path;
    int status;
    const char16_t* message;
    const char16_t* dateCode;
  } cases[] = {
      {"same build", "36", "2019010", "no such library", 0, u"", u""},
      {"newer host", "37", "2017010", "no such library", 0, u"", u""},
      {"a host newer than any", "2147", "4836480", MARKER, 0, u"", u""},
      {"older release", "35", "2019010", MARKER, -98, u"36|Unreleased", u"0"},
      {"old text", "G-03 17.0", "2019010", MARKER, -98, u"36|Unreleased", u"0"},
      {"marker across the new year", "36", "2018510", MARKER, -96, u"36|6.0.0.0", u"2018520"},
      {"host has the needed build", "36", "2018520", MARKER, 0, u"", u""},
      {"no library to ask", "36", "2018510", nullptr, 0, u"", u""},
      {"missing library", "36", "2018510", "no such library", -96, u"36|Unreleased", u"0"},
  };
  EXPECT_EQ(own_build_number(), 362019010);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    char16_t message[64] = {};
    set_host_release(c.release, c.build);
    EXPECT_EQ(tk_uinit_VersionSkewCheck(c.path, u"", message), c.status);
    EXPECT_EQ(std::u16string(message), c.message);
    EXPECT_EQ(std::u16string(message + wstrlen(message) + 1), c.dateCode);
  }
}
