#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>

#include "platform/plat/env.h"
#include "platform/plat/test_folder.h"
#include "platform/win/crt.h"
#include "platform/win/error.h"
#include "platform/win/system.h"

namespace {

// Sets variables for a test and restores the old ones afterwards.
class Variables : public testing::Test {
 protected:
  ~Variables() override {
    for (const auto& [name, value] : before_) plat::PutEnv((name + "=" + value).c_str());
  }
  void set(const std::string& name, const std::string& value) {
    const char* old = plat::GetEnv(name.c_str());
    before_.emplace(name, old ? old : "");
    plat::PutEnv((name + "=" + value).c_str());
  }

 private:
  std::map<std::string, std::string> before_;
};

bool isListed(const std::string& entry) {
  const std::vector<std::string> all = win::GetEnvironmentStrings();
  return std::find(all.begin(), all.end(), entry) != all.end();
}

TEST_F(Variables, NamesInAnyCase) {
  set("Win_Test", "mixed");
  EXPECT_STREQ(win::getenv("WIN_TEST"), "mixed");
  set("WIN_TEST", "upper");
  EXPECT_STREQ(win::getenv("WIN_TEST"), "upper");
  EXPECT_STREQ(win::getenv("Win_Test"), "mixed");
  EXPECT_EQ(win::putenv("win_test_2=\xC3\xA9"), 0);
  EXPECT_EQ(std::u16string(win::wgetenv(u"WIN_TEST_2")), u"\u00e9");
  EXPECT_EQ(win::wputenv(u"WIN_TEST_2=new"), 0);
  EXPECT_STREQ(plat::GetEnv("win_test_2"), "new") << "one variable, not two";
  EXPECT_EQ(win::putenv("Win_Test_2="), 0);
  EXPECT_EQ(win::GetEnvironmentVariable("WIN_TEST_2"), nullptr);
  EXPECT_EQ(win::GetLastError(), win::ERROR_NO_VARIABLE);
  EXPECT_EQ(win::putenv("nothing"), -1);
  EXPECT_EQ(::getenv("win_test_2"), nullptr);
}

TEST_F(Variables, ThePathIsAList) {
  set("PATH", "/usr/bin:/bin");
  EXPECT_STREQ(win::getenv("Path"), "/usr/bin;/bin");
  EXPECT_TRUE(isListed("PATH=/usr/bin;/bin"));
  EXPECT_EQ(win::putenv("Path=C:\\tools;D:\\none;/usr/bin;/bin"), 0);
  EXPECT_STREQ(plat::GetEnv("PATH"), "/tools:/usr/bin:/bin");
}

TEST_F(Variables, ListsAreKnownByTheirNamesAndValues) {
  const struct {
    const char* name;
    const char* given;
    const char* onLinux;
    const char* read;
  } cases[] = {
      {"WIN_MANPATH", "/usr/share/man;\\opt\\x\\man", "/usr/share/man:/opt/x/man",
       "/usr/share/man;/opt/x/man"},
      {"win_data_dirs", "C:\\opt\\x;D:\\none", "/opt/x", "/opt/x"},
      {"WIN_MANPATH", ";/opt/x", ":/opt/x", ";/opt/x"},
      {"WIN_PATH", "http://host:80/x", "http://host:80/x", "http://host:80/x"},
      {"WIN_PATH", "D:\\none", "D:\\none", "D:\\none"},
      {"WIN_PATH", "a\\b;/c", "a\\b;/c", "a\\b;/c"},
      {"WIN_PROMPT", "\\u;/", "\\u;/", "\\u;/"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.given);
    set(c.name, "");
    EXPECT_EQ(win::putenv((std::string(c.name) + "=" + c.given).c_str()), 0);
    EXPECT_STREQ(plat::GetEnv(c.name), c.onLinux);
    EXPECT_STREQ(win::getenv(c.name), c.read);
    EXPECT_TRUE(isListed(std::string(c.name) + "=" + c.read));
  }
}

TEST_F(Variables, WhatLinuxDoesNotSet) {
  for (const char* name : {"TEMP", "TMP", "COMSPEC"}) set(name, "");
  set("TMPDIR", "/var/tmp");
  set("HOME", "/home/x");
  EXPECT_STREQ(win::getenv("TEMP"), "/var/tmp");
  EXPECT_STREQ(win::getenv("tmp"), "/var/tmp");
  EXPECT_STREQ(win::getenv("COMSPEC"), "/bin/sh");
  EXPECT_EQ(std::string(win::getenv("HOMEDRIVE")) + win::getenv("HOMEPATH"), "C:\\home\\x");
  EXPECT_TRUE(isListed("TEMP=/var/tmp"));
  set("TMP", "/tmp/own");
  EXPECT_EQ(win::getenv("TEMP"), nullptr);
  EXPECT_EQ(plat::GetEnv("COMSPEC"), nullptr);
}

TEST_F(Variables, TheHostsMayBeEmpty) {
  static int round = 0;  // removed variables stay removed in this process, so use new names
  const std::string name = "WIN_EMPTY" + std::to_string(round++);
  setenv(name.c_str(), "", 1);
  EXPECT_STREQ(win::getenv(name.c_str()), "");
  EXPECT_EQ(plat::GetEnv(name.c_str()), nullptr);
  EXPECT_EQ(win::putenv((name + "=").c_str()), 0);
  EXPECT_EQ(win::getenv(name.c_str()), nullptr);
  unsetenv(name.c_str());
}

TEST_F(Variables, Expanded) {
  set("WIN_TEST", "b");
  const struct {
    const char* text;
    const char* expanded;
  } cases[] = {{"a%win_test%c", "abc"},
               {"%none%WIN_TEST%", "%noneb"},
               {"100%", "100%"},
               {"%%", "%%"},
               {"", ""}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    char narrow[20] = "before";
    const auto length = static_cast<uint32_t>(strlen(c.expanded)) + 1;
    EXPECT_EQ(win::ExpandEnvironmentStringsA(c.text, narrow, length - 1), length);
    EXPECT_STREQ(narrow, "before");
    EXPECT_EQ(win::ExpandEnvironmentStringsA(c.text, narrow, length), length);
    EXPECT_STREQ(narrow, c.expanded);
  }
  char16_t wide[20];
  EXPECT_EQ(win::ExpandEnvironmentStringsW(u"\u00e9%WIN_TEST%", wide, 20), 3u);
  EXPECT_EQ(std::u16string(wide), u"\u00e9b");
}

}  // namespace
