#include "toolkit/runtime/system_calls.h"

#include <gtest/gtest.h>

#include "platform/plat/env.h"
#include "platform/win/handle.h"
#include "platform/win/process.h"

TEST(SystemCalls, TextsTellTheRoomThatTheyNeed) {
  plat::PutEnv("SYSTEM_CALLS=0123456789");
  char value[20] = "before";
  EXPECT_EQ(GetEnvironmentVariable_AW("SYSTEM_CALLS", value, 5), 11u);
  EXPECT_EQ(GetEnvironmentVariable_AW("SYSTEM_CALLS", value, 10), 11u);
  EXPECT_STREQ(value, "before");
  EXPECT_EQ(GetEnvironmentVariable_AW("SYSTEM_CALLS", value, 11), 10u);
  EXPECT_STREQ(value, "0123456789");
  plat::PutEnv("SYSTEM_CALLS=");
  EXPECT_EQ(GetEnvironmentVariable_AW("SYSTEM_CALLS", value, 11), 0u);
  EXPECT_STREQ(value, "");
  EXPECT_EQ(GetProfileString_AW("section", "key", "standard", value, 11), 8u);
  EXPECT_EQ(GetProfileString_AW("section", "key", nullptr, value, 11), 0u);
  EXPECT_STREQ(value, "");

  char name[300] = "";
  uint32_t size = 1;
  EXPECT_FALSE(GetUserName_AW(name, &size));
  EXPECT_TRUE(GetUserName_AW(name, &size));
  EXPECT_EQ(size, strlen(name));

  EXPECT_EQ(GetLogicalDriveStrings_AW(4, value), 5u);
  EXPECT_EQ(GetLogicalDriveStrings_AW(5, value), 4u);
  EXPECT_EQ(std::string(value, 5), std::string("C:\\\0\0", 5));

  char path[4096] = "";
  const uint32_t length = GetModuleFileName_AW(win::NO_MODULE, path, sizeof path);
  EXPECT_EQ(length, strlen(path));
  EXPECT_EQ(GetModuleFileName_AW(win::NO_MODULE, path, length), length + 1);
  EXPECT_EQ(GetLongPathName_AW(path, name, 3), length + 1);
  EXPECT_EQ(GetLongPathName_AW("/no such file", name, 300), 0u);
  EXPECT_STREQ(name, "");
  strcpy(name, "/no such file");
  EXPECT_EQ(GetLongPathName_AW(name, name, 300), 0u);
  EXPECT_STREQ(name, "/no such file") << "the name to look for";
}

TEST(SystemCalls, TheEnvironmentInOneBlock) {
  plat::PutEnv("SYSTEM_CALLS=\u00fc");
  char* block = GetEnvironmentStrings_AW();
  bool found = false;
  for (const char* entry = block; *entry; entry += strlen(entry) + 1) {
    found = found || std::string_view(entry) == "SYSTEM_CALLS=\u00fc";
  }
  EXPECT_TRUE(found);
  EXPECT_TRUE(FreeEnvironmentStrings_AW(block));
  plat::PutEnv("SYSTEM_CALLS=");
}

TEST(SystemCalls, TheDisk) {
  char label[5] = "x";
  char fileSystem[3] = "";
  uint32_t serial = 0;
  EXPECT_TRUE(GetVolumeInformation_AW("C:\\", label, 5, &serial, fileSystem, 3));
  EXPECT_STREQ(label, "");
  EXPECT_STREQ(fileSystem, "NT") << "cut, but with its end";
  EXPECT_TRUE(GetVolumeInformation_AW(nullptr, label, 5, &serial, fileSystem, 3));
  uint32_t sectors, bytes, free, all;
  EXPECT_TRUE(GetDiskFreeSpace_AW("C:\\", &sectors, &bytes, &free, &all));
  EXPECT_GE(all, free);
  EXPECT_EQ(ShellExecute_AW(nullptr, "open", "x"), 0);
  EXPECT_EQ(win::GetLastError(), win::ERROR_NOT_SUPPORTED);
}

TEST(SystemCalls, DISABLED_printOwnWords) {
  win::ProcessInformation child = {};
  const std::string line = std::string("printf <%s> ") + GetCommandLine_AW();
  ASSERT_TRUE(CreateProcess_AW(nullptr, line.c_str(), 0, nullptr, nullptr, nullptr, &child));
  win::WaitForSingleObject(child.process, win::FOREVER);
  win::CloseHandle(child.process);
}

TEST(SystemCalls, TheCommandLineKeepsItsWordsApart) {
  const std::string command =
      "/proc/" + std::to_string(getpid()) +
      "/exe --gtest_also_run_disabled_tests --gtest_filter=*printOwnWords 'a b\\' '' '\\\"c'";
  FILE* child = popen(command.c_str(), "r");
  std::string output(10000, 0);
  output.resize(fread(output.data(), 1, output.size(), child));
  EXPECT_EQ(pclose(child), 0);
  EXPECT_NE(output.find("<a b\\><><\\\"c>"), output.npos) << output;
}
