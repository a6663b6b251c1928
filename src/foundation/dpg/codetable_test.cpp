/*
 * Builds small conversion tables in memory, writes them into a test installation and converts text
 * with them, first with intact files and then with damaged ones. The installation has to be set up
 * before the library first looks for its folder, so each test calls installation() before it loads
 * a table. The tests use different character sets, because a table that has been read is kept for
 * the rest of the process.
 */
#include "foundation/dpg/codetable.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "platform/plat/test_folder.h"

namespace {

std::string number(uint32_t value, int size) {
  std::string bytes;
  for (; size > 0; size--, value >>= 8) bytes += static_cast<char>(value);
  return bytes;
}

// Returns a table where 0x82 0xA0 is U+3042, 'a' is itself, and 0x90 refers to a missing block.
std::string toWideFile() {
  // Two blocks of 256 entries of two bytes. The first block is indexed by the first byte of a
  // character: 0xF001 sends 0x82 on to block 1, where the second byte 0xA0 finds U+3042 at entry
  // 256 + 0xA0. Entries left at zero, such as that of 'b', have no character.
  std::string table(2 * 2 * 256, '\0');
  table.replace(2 * 0x82, 2, number(0xF001, 2));
  table.replace(2 * 0x90, 2, number(0xF005, 2));
  table.replace(2 * 'a', 2, number('a', 2));
  table.replace(2 * (256 + 0xA0), 2, number(0x3042, 2));
  return "KS-M2U0100" + std::string("\x07\x02") + number(table.size(), 4) + table;
}

// Returns the table for the other direction, where U+3043 also becomes the byte 'x'.
std::string fromWideFile() {
  // The high byte of a character selects its page, so U+3042 is entry 0x42 of page 0x30. Block
  // numbers count from 1 here: 1 is the sole block in `data`, and a page left at 0 has none.
  std::string pages(0x31, '\0');
  pages[0x30] = 1;
  pages[0x2F] = 9;  // refers to a missing block
  std::string data(2 * 256, '\0');
  data.replace(2 * 0x42, 2, "\x82\xA0");
  // The second byte of this entry stays zero, so the result is the single byte 'x'.
  data[2 * 0x43] = 'x';
  return "KS-U2M0100" + std::string("\x02\x01") + number(pages.size(), 4) + number(data.size(), 4) +
         pages + data;
}

// All tests share one folder, since the installation folder is determined only once in a process.
const TestFolder& installation() {
  static const TestFolder folder;
  setenv("KSTEL_HOME", folder.path.c_str(), 1);
  std::filesystem::create_directories(folder.path + "etc/charset");
  return folder;
}

TEST(dpgCodeTable, ConvertsBothWays) {
  const int32_t set = 20;  // EUC-TW
  installation();
  EXPECT_EQ(dpgCodeTableLoadM2U(set), 0) << "there is no table yet";
  installation().write("etc/charset/EUC-TW.m2u", toWideFile());
  installation().write("etc/charset/EUC-TW.u2m", fromWideFile());

  const struct {
    const char* name;
    const char* text;
    const char16_t* wide;
  } cases[] = {
      {"two bytes", "a\x82\xA0\x61", u"aあa"},
      {"no mapping", "b", u"?"},
      {"a block beyond the table", "\x90\x61\x61", u"?a"},
      {"cut", "\x61\x82", u"a?"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(std::u16string(dpgStringToWide(set, c.text)), c.wide);
  }
  EXPECT_EQ(dpgErrorGetLastCode(), 1033);

  EXPECT_STREQ(dpgStringConvert(set, DPG_CHARSET_UTF8, "あぃ\xEF\xBB\xBF⽂😀あ"),
               "\x82\xA0x??\x82\xA0");
  char bytes[4];
  EXPECT_EQ(dpgCharToCharSet(set, 0x3042, bytes), 2);
  EXPECT_EQ(dpgCharToCharSet(set, 0x3044, bytes), -1);
  EXPECT_EQ(dpgCharToCharSet(set, 0x3142, bytes), -1) << "beyond the pages";
}

TEST(dpgCodeTable, ADamagedFileIsNoTable) {
  const int32_t set = 21;  // VISCII
  const std::string toWide = toWideFile();
  const std::string fromWide = fromWideFile();
  const struct {
    const char* name;
    size_t position;
    std::string bytes;
  } cases[] = {
      {"another magic", 3, "X"},
      {"another kind", 11, "\x07"},
      {"more than there is", 12, "\xFF\xFF\xFF\xFF"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::string damaged = toWide;
    installation().write("etc/charset/VISCII.m2u",
                         damaged.replace(c.position, c.bytes.size(), c.bytes));
    EXPECT_EQ(dpgCodeTableLoadM2U(set), -1);
    damaged = fromWide;
    installation().write("etc/charset/VISCII.u2m",
                         damaged.replace(c.position, c.bytes.size(), c.bytes));
    EXPECT_EQ(dpgCodeTableLoadU2M(set), -1);
  }
  // An empty file is invalid, unlike a missing one. 10 ends after the magic, 15 is one byte short
  // of the M2U header, and 300 cuts into the data of both files.
  for (size_t size : {0, 10, 15, 300}) {
    SCOPED_TRACE(size);
    installation().write("etc/charset/VISCII.m2u", toWide.substr(0, size));
    installation().write("etc/charset/VISCII.u2m", fromWide.substr(0, size));
    EXPECT_EQ(dpgCodeTableLoadM2U(set), -1);
    EXPECT_EQ(dpgCodeTableLoadU2M(set), -1);
  }
  std::u16string wide;
  EXPECT_FALSE(dpgCodeTableToWide(set, "a", &wide));

  installation().write("etc/charset/VISCII.m2u", toWide);
  EXPECT_EQ(dpgCodeTableLoadM2U(set), 0) << "a failed load is tried again";
  EXPECT_TRUE(dpgCodeTableToWide(set, "a", &wide));
}

}  // namespace
