#include "toolkit/text/encodings.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <string>

#include "toolkit/memory/alloc.h"
#include "toolkit/test_child.h"
#include "toolkit/text/euc_mode.h"
#include "toolkit/text/languages.h"

namespace {

TEST(LegacyEncoding, DISABLED_japanese) {
  btk_language_switch_by_word("japanese");
  const std::u16string text = u"a日本b";
  const std::string bytes =
      "a\xC6\xFC\xCB\xDC"
      "b";
  // Where the last whole character ends within so many bytes.
  const size_t ends[] = {0, 1, 1, 3, 3, 5, 6, 6};
  for (size_t room = 0; room < 8; room++) {
    SCOPED_TRACE(room);
    std::string narrow(room + 1, '#');
    const bool isCut = room < bytes.size();
    EXPECT_EQ(cnvtab_wcstolegacy(narrow.data(), text.c_str(), room), isCut ? room : bytes.size());
    EXPECT_EQ(narrow.substr(0, ends[room]), bytes.substr(0, ends[room]));
    EXPECT_EQ(narrow[room], '#');
    std::u16string wide(room + 1, u'#');
    const size_t whole = std::min(room, text.size());
    EXPECT_EQ(cnvtab_legacy_mbstowcs(wide.data(), bytes.c_str(), room), whole);
    EXPECT_EQ(wide.substr(0, whole), text.substr(0, whole));
    EXPECT_EQ(wide[room], u'#');
  }
  EXPECT_EQ(cnvtab_legacy_mbstowcs(nullptr, bytes.c_str(), 0), 4);
  EXPECT_EQ(cnvtab_legacy_mbstowcs(nullptr, "a\xC6", 0), -1);
  EXPECT_EQ(errno, EILSEQ);

  char* narrow = cnvtab_wcs_to_legacy_dup(u"日한");
  EXPECT_EQ(errno, EILSEQ);
  EXPECT_STREQ(narrow, "\xC6\xFC");
  btk_dealloc(narrow);
  char16_t* wide = cnvtab_legacy_to_wcs_dup("");
  EXPECT_EQ(errno, 0);
  EXPECT_EQ(std::u16string(wide), u"");
  btk_dealloc(wide);
}
TEST(LegacyEncoding, IsThatOfTheSessionsLanguage) {
  const ChildResult child = runChild("LegacyEncoding.DISABLED_japanese");
  EXPECT_EQ(child.status, 0) << child.output;
}

TEST(LegacyCodes, AreUtf16) {
  char16_t codes[9];
  size_t length = 0;
  int32_t isLossy = 1;
  EXPECT_EQ(u32_to_native_wcs_buf(codes, 9, &length, U"é😀", -1, '?', &isLossy), BTK_E_OK);
  EXPECT_EQ(std::u16string(codes, length), u"é😀");
  EXPECT_EQ(isLossy, 0);
}

TEST(EucMode, ConvertsInAnyRoom) {
  btk_set_euc_mode(1);
  const std::u16string text = u"あｱ!";
  const std::string bytes = "\xA4\xA2\x8E\xB1!";
  const int64_t ends[] = {0, 0, 2, 2, 4, 5, 5};
  for (size_t room = 0; room < 7; room++) {
    SCOPED_TRACE(room);
    std::string narrow(room + 1, '#');
    EXPECT_EQ(btk_wcs_to_euc_n(narrow.data(), text.c_str(), room), ends[room]);
    EXPECT_EQ(narrow[room], '#');
    EXPECT_EQ(narrow.substr(0, ends[room]), bytes.substr(0, ends[room]));
    std::u16string wide(room + 1, u'#');
    EXPECT_EQ(btk_euc_to_wcs_n(wide.data(), bytes.c_str(), room), std::min<size_t>(room, 3));
    EXPECT_EQ(wide[room], u'#');

    const bool fits = room > bytes.size();
    EXPECT_EQ(btk_mbs_to_euc("あｱ!", narrow.data(), room), fits ? 0 : 6);
    if (fits) { EXPECT_EQ(narrow.c_str(), bytes); }
  }
  btk_set_euc_mode(0);  // the same in UTF-8
  for (size_t room = 1; room < 9; room++) {
    char narrow[9];
    EXPECT_EQ(btk_wcs_to_euc_n(narrow, u"あい", room), std::min<size_t>(room / 3 * 3, 6)) << room;
    char16_t wide[9];
    EXPECT_EQ(btk_euc_to_wcs_n(wide, "a😀z", room), room < 3 ? 1 : std::min<size_t>(room, 4));
  }
  btk_set_euc_mode(1);
  EXPECT_EQ(btk_wcs_to_euc_n(nullptr, u"한", 0), -1);
  char narrow[16];
  EXPECT_EQ(btk_wcs_to_euc(narrow, u"한!"), 3);
  EXPECT_STREQ(narrow, " !");
  EXPECT_EQ(btk_euc_to_mbs(bytes.c_str(), narrow, 16), 0);
  EXPECT_STREQ(narrow, "あｱ!");
  EXPECT_EQ(btk_euc_to_mbs(bytes.c_str(), narrow, 7), 8);
  EXPECT_EQ(btk_mbs_to_euc("\xFF", narrow, 16), -1);

  btk_set_euc_mode(0);
  EXPECT_EQ(btk_euc_to_mbs("é", narrow, 16), 0);
  EXPECT_STREQ(narrow, "é");
}

}  // namespace
