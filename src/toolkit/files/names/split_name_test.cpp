#include "toolkit/files/names/split_name.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/plat/text.h"

namespace {

std::string fullName(pfa* file) {
  pfaText name;
  return pfa_get_full_wname(file, name) == 0 ? plat::ToUtf8(name) : "?";
}

std::string partOf(const pfa& file, int32_t part) {
  pfaText text;
  EXPECT_EQ(pfa_get_part(&file, part, text, kPfaRoom), 0);
  return plat::ToUtf8(text);
}

TEST(SplitNames, ThereAndBack) {
  for (const char* const name :
       {"C:/a/b/bolt.prt.3", "C:/bolt", "sub/x.asm.-1", "//srv/share/dir/bolt.prt.7", "C:x/y.z",
        "C:y.z", "C:/a/b/", "C:/", "C:/Maße/größe.prt"}) {
    SCOPED_TRACE(name);
    pfaOwner file(pfa_alloc_parsed_raw(name));
    ASSERT_TRUE(file);
    pfaSplitName split;
    ASSERT_EQ(pfa_to_split_name(file.get(), &split), 0);
    pfaScratch again;
    ASSERT_EQ(pfa_from_split_name(split, &again), 0);
    EXPECT_EQ(fullName(&again), fullName(file.get()));
  }
}

TEST(SplitNames, AFieldThatIsTooSmallFails) {
  pfaSplitName split;
  const pfaOwner revision(pfa_alloc_parsed_raw("C:/bolt.prt|B.2"));  // there is no field for B.2
  EXPECT_EQ(pfa_to_split_name(revision.get(), &split), PFA_E_NO_SPACE);
  for (const auto& [length, status] : {std::pair{79, 0}, {80, 6}}) {
    pfaOwner file(pfa_alloc_parsed_raw(("C:/a/" + std::string(length, 'n')).c_str()));
    EXPECT_EQ(pfa_to_split_name(file.get(), &split), status);
  }
  pfaNameTexts texts;
  pfaOwner longer(pfa_alloc_parsed_raw(("C:/" + std::string(240, 'n') + "/x.prt").c_str()));
  EXPECT_EQ(pfa_split_to_strings(longer.get(), &texts), 0);
  pfaOwner wide(pfa_alloc_parsed_raw("C:/a/ßßßßßßßßßßßßßßßßßßßß.prt"));
  EXPECT_EQ(pfa_split_to_strings(wide.get(), &texts), PFA_E_NO_SPACE);
}

TEST(SplitNames, PartsOfALocation) {
  pfaScratch file;
  file.location = PFA_NO_LOCATION;
  EXPECT_EQ(pfa_put_host(&file, std::u16string(31, u'h').c_str()), 0);
  EXPECT_EQ(file.location, PFA_STD_FILESYSTEM);
  EXPECT_EQ(pfa_put_host(&file, std::u16string(32, u'x').c_str()), PFA_E_INVALID_INPUT);
  pfaNarrow text;
  EXPECT_EQ(pfa_get_host_a(&file, text), 0);
  EXPECT_EQ(text, std::string(31, 'h'));
  EXPECT_EQ(pfa_put_device_a(&file, "D"), 0);
  EXPECT_EQ(pfa_get_device_a(&file, text), 0);
  EXPECT_STREQ(text, "D");
  file.location = PFA_STDIO;
  EXPECT_EQ(pfa_get_device_a(&file, text), PFA_E_NOT_VALID);
}

TEST(SplitNames, APathMayHoldTheWholeName) {
  const struct {
    const char *path, *folder, *name, *ext;
  } cases[] = {{"dir/a.b", "dir/", "a", "b"},
               {"abc", "", "abc", ""},
               {"x.d/abc", "x.d/", "abc", ""},
               {".profile", "", "", "profile"},
               {"dir/", "dir/", "", ""}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.path);
    pfaScratch file;
    ASSERT_EQ(pfa_put_from_strings(&file, "", "C", c.path, "", ""), 0);
    EXPECT_EQ(partOf(file, PFA_PART_LOC2), "C");
    EXPECT_EQ(partOf(file, PFA_PART_LOC3), c.folder);
    EXPECT_EQ(partOf(file, PFA_PART_NAME), c.name);
    EXPECT_EQ(partOf(file, PFA_PART_EXT), c.ext);
  }
  pfaScratch file;
  ASSERT_EQ(pfa_put_from_strings(&file, "", "C", "/a/", "bolt", "html"), 0);
  pfaNameTexts texts;
  EXPECT_EQ(pfa_split_to_strings(&file, &texts), 0);
  EXPECT_STREQ(texts.path, "/a/bolt.html");
  EXPECT_STREQ(texts.name, "");
  EXPECT_STREQ(texts.ext, "");
  const std::string tooLong(250, 'p');
  EXPECT_EQ(pfa_put_from_strings(&file, "", "C", tooLong.c_str(), "a long name", "prt"),
            PFA_E_INVALID_INPUT);
  EXPECT_EQ(partOf(file, PFA_PART_NAME), "bolt");
}

TEST(SplitNames, ReplaceTheWholeNameOfARecord) {
  for (const char* const name : {"C:\\work\\parts\\", "C:\\", "C:\\work\\bolt.prt", "C:\\notes"}) {
    for (const char* const before : {"C:\\old\\nut.asm.7", "C:\\old\\nut.prt|B.2", "C:\\old\\"}) {
      SCOPED_TRACE(std::string(name) + " over " + before);
      const pfaOwner file(pfa_alloc_parsed_raw(name)), used(pfa_alloc_parsed_raw(before));
      pfaSplitName split;
      ASSERT_EQ(pfa_to_split_name(file.get(), &split), 0);
      ASSERT_EQ(pfa_from_split_name(split, used.get()), 0);
      EXPECT_EQ(fullName(used.get()), fullName(file.get()));
      EXPECT_EQ(pfa_is_dir(used.get()), pfa_is_dir(file.get()));

      const pfaOwner reused(pfa_alloc_parsed_raw("C:\\old\\folder\\"));
      pfaNameTexts texts;
      ASSERT_EQ(pfa_split_to_strings(file.get(), &texts), 0);
      ASSERT_EQ(pfa_put_from_strings(reused.get(), texts.loc1, texts.loc2, texts.path, texts.name,
                                     texts.ext),
                0);
      EXPECT_EQ(fullName(reused.get()), fullName(file.get()));
    }
  }
}

}  // namespace
