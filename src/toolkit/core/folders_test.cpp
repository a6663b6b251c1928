/*
 * Checks the folder lookup and the paths that a program sets. Folders are stored at their first
 * lookup and a set name stays, so tests that need a fresh process are split: a DISABLED_ test does
 * the work, and a plain one starts it by name through runChild and compares the output.
 */
#include "toolkit/core/folders.h"

#include <gtest/gtest.h>

#include <string>

#include "toolkit/test_child.h"

namespace {

TEST(Folders, DISABLED_ofTheUser) {
  printf("%s %s", btk_folder(btkFolder::HOME), btk_folder(btkFolder::TEMPORARY));
}
TEST(Folders, ComeFromTheEnvironment) {
  // 259 characters, so 261 with "C:". That must exceed win::NAME_ROOM for the second case to fall
  // back to HOME.
  const std::string tooLong = "\\" + std::string(258, 'x');
  // Empty variables count as missing. In the last case HOME falls back to USER_DATA, here from
  // XDG_CONFIG_HOME, and TEMPORARY to plat::TempFolder, here from TMPDIR.
  const struct {
    std::vector<std::string> environment;
    const char* expected;
  } cases[] = {
      {{"HOMEDRIVE=C:", "HOMEPATH=\\home\\a", "HOME=/home/b", "TMP=/t", "TEMP=/u"},
       "C:\\home\\a C:\\t"},
      {{"HOMEDRIVE=C:", "HOMEPATH=" + tooLong, "HOME=/home/b", "TMP=", "TEMP=/u"},
       "C:\\home\\b C:\\u"},
      {{"HOMEDRIVE=", "HOMEPATH=", "HOME=", "XDG_CONFIG_HOME=/tmp", "TMP=", "TEMP=", "TMPDIR=/v"},
       "C:\\tmp C:\\v"},
  };
  for (const auto& each : cases) {
    EXPECT_EQ(runChild("Folders.DISABLED_ofTheUser", each.environment).output, each.expected);
  }
}

TEST(Folders, StayTheSameText) {
  const char* start = btk_folder(btkFolder::START);
  EXPECT_EQ(std::string(start).substr(0, 3), "C:\\");
  // Compares pointers: the second call must return the stored copy.
  EXPECT_EQ(btk_folder(btkFolder::START), start);
  const std::u16string wide = btk_folder_w(btkFolder::START);
  // Holds only for an ASCII path, where each UTF-8 byte becomes one UTF-16 unit.
  EXPECT_EQ(wide.size(), std::string(start).size());
}

// Disabled, since the program's name stays set for the rest of the process; another test runs this
// one in a process of its own.
TEST(Folders, DISABLED_program) {
  char16_t buffer[8] = u"before";
  EXPECT_EQ(btk_program_name_copy_w(buffer, 8), 0);
  EXPECT_EQ(btk_program_name_set(""), BTK_E_INVALID_ARG);
  EXPECT_EQ(btk_program_name_set(u"C:\\ä"), BTK_E_OK);
  // Four UTF-16 units and the zero just fit into 5. In UTF-8 the last letter takes two bytes, so
  // the narrow copy below needs 6.
  EXPECT_EQ(btk_program_name_copy_w(buffer, 5), 4);
  EXPECT_EQ(buffer, std::u16string(u"C:\\ä"));
  char narrow[] = "before";
  EXPECT_EQ(btk_program_name_copy(narrow, 5), 6);  // no room for the terminating zero
  EXPECT_STREQ(narrow, "before");
  EXPECT_EQ(btk_program_name_copy(nullptr, 0), 6);
  EXPECT_EQ(btk_program_name_copy(nullptr, 5), -1);

  EXPECT_EQ(btk_host_path_copy(narrow, 7), 0);
  EXPECT_EQ(btk_host_path_set("D:"), BTK_E_OK);
  EXPECT_EQ(btk_host_path_copy(narrow, 7), 2);
  EXPECT_STREQ(narrow, "D:");
  EXPECT_EQ(btk_program_name_copy(nullptr, 0), 6);
}
TEST(Folders, NameOfTheProgram) { EXPECT_EQ(runChild("Folders.DISABLED_program").output, ""); }

}  // namespace
