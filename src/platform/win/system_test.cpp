/*
 * Checks the facts about the machine against what the system itself reports, and the language and
 * data folder against environment variables that the tests set and clear again.
 */
#include "platform/win/system.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "platform/plat/env.h"
#include "platform/plat/test_folder.h"
#include "platform/win/error.h"
#include "platform/win/socket.h"

using namespace win;

TEST(System, Machine) {
  const MachineFacts facts = GetMachineFacts();
  EXPECT_EQ(facts.pageSize, static_cast<uint32_t>(sysconf(_SC_PAGESIZE)));
  EXPECT_GE(facts.cores, 1u);
  EXPECT_GE(facts.processors, facts.cores);
  EXPECT_GT(facts.memory, 1u << 24);
}

TEST(System, ComputerName) {
  char expected[300] = "";
  gethostname(expected, sizeof expected);
  const auto length = static_cast<uint32_t>(strlen(expected));
  char narrow[300] = "";
  // This leaves no room for the closing zero, so the call fails and reports length + 1. The next
  // call passes that as its room and succeeds, and `size` becomes the length without the zero.
  uint32_t size = length;
  EXPECT_FALSE(GetComputerNameA(narrow, &size));
  EXPECT_EQ(size, length + 1);
  EXPECT_TRUE(GetComputerNameA(narrow, &size));
  EXPECT_EQ(size, length);
  EXPECT_STREQ(narrow, expected);
  char16_t wide[300] = u"";
  size = 300;
  EXPECT_TRUE(GetComputerNameW(wide, &size));
  EXPECT_EQ(std::u16string(wide), std::u16string(expected, expected + length));
}

TEST(System, ErrorTexts) {
  for (const uint32_t error :
       {uint32_t{ERROR_NO_FILE}, uint32_t{ERROR_FILE_EXISTS}, uint32_t{ERROR_NO_MODULE},
        uint32_t{SOCKET_REFUSED}, uint32_t{HOST_NOT_FOUND_ERROR}}) {
    EXPECT_NE(ErrorText(error), "") << error;
  }
  EXPECT_EQ(ErrorText(99999), "");
}

TEST(System, LanguageOfTheLocale) {
  const struct {
    const char* locale;
    uint32_t id;
  } cases[] = {{"de_DE.UTF-8", 0x0407}, {"de_CH", 0x0807}, {"pt_BR@x", 0x0416},   {"zh", 0x0804},
               {"C.UTF-8", 0x0409},     {"dev", 0x0409},   {"zh_TW.Big5", 0x0404}};
  // LC_ALL is asked first, so the machine's own LANG can't interfere. "de_CH" must not stop at
  // "de", and "dev" falls back to English because a letter follows "de".
  for (const auto& c : cases) {
    plat::PutEnv((std::string("LC_ALL=") + c.locale).c_str());
    EXPECT_EQ(GetUserDefaultLangID(), c.id) << c.locale;
  }
  plat::PutEnv("LC_ALL=");
}

TEST(System, Folders) {
  const TestFolder folder;
  // Asking for the folder must create both levels, a and b.
  plat::PutEnv(("XDG_DATA_HOME=" + folder.path + "a/b").c_str());
  const std::string data = GetKnownFolder(FOLDER_LOCAL_DATA);
  plat::PutEnv("XDG_DATA_HOME=");
  EXPECT_TRUE(folder.has("a/b"));
  EXPECT_TRUE(data.starts_with("C:\\") && data.ends_with("\\a\\b")) << data;
  // Plain numbers instead of the FOLDER_ names also pin the values of those constants.
  for (const int32_t number : {0x23, 0x24, 0x25, 0x26, 0x29, 0x2B}) {
    EXPECT_TRUE(GetKnownFolder(number).starts_with("C:\\")) << number;
  }
  EXPECT_EQ(GetKnownFolder(0x2A), "");
}
