#include "toolkit/files/services/system_files.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"

TEST(SystemFiles, HaveHeaders) {
  const TestFolder folder;
  char* header;
  uint32_t size;
  EXPECT_EQ(zemdevtest_get_header((folder.path + "none").c_str(), &header, &size), 0);
  EXPECT_EQ(zemdevtest_get_header(folder.write("e", "").c_str(), &header, &size), 1);
  EXPECT_EQ(size, 0u);
  const std::string text(100, 'x');
  EXPECT_EQ(zemdevtest_get_header(folder.write("f", text).c_str(), &header, &size), 1);
  EXPECT_EQ(std::string(header, size), text.substr(0, 80));
}

TEST(SystemFiles, AreCopied) {
  const TestFolder folder;
  const std::u16string from = plat::ToUtf16(folder.write("a", "text"));
  const std::u16string to = plat::ToUtf16(folder.path + "b");
  EXPECT_EQ(os_copy_file_w(from.c_str(), to.c_str(), 1), 0);
  EXPECT_EQ(folder.read("b"), "text");
  EXPECT_EQ(os_copy_file_w(from.c_str(), to.c_str(), 1), 1);
}
