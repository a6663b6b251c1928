#include "toolkit/files/names/parse.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/plat/env.h"
#include "platform/plat/text.h"
#include "toolkit/files/names/parse_location.h"
#include "toolkit/files/names/type_queries.h"
#include "toolkit/network/host_info.h"

namespace {

std::string partOf(const pfa& file, int32_t part) { return plat::ToUtf8(pfaPartView(&file, part)); }

std::string textOf(pfa* file, int32_t (*write)(pfa*, pfaText&)) {
  pfaText text;
  return write(file, text) == 0 ? plat::ToUtf8(text) : "?";
}
std::string fullName(pfa* file) { return textOf(file, pfa_get_full_wname); }
std::string neutral(pfa* file) {
  return textOf(file, [](pfa* f, pfaText& text) { return pfa_get_neutral_location(f, text); });
}

int32_t parseText(pfa* file, const std::string& name, int32_t location = -1) {
  return pfa_w_parse_in_location(file, location, plat::ToUtf16(name).c_str(), PFA_PARSE_TEXT,
                                 false);
}

TEST(ParseNames, WhatFollowsTheFolder) {
  const struct {
    const char *tail, *name, *ext, *iteration;
    int32_t version, type;
  } cases[] = {
      {"a.prt.3", "a", "prt", "", 3, OBJ_TYPE_PART},
      {"a.prt.-2", "a", "prt", "", -2, OBJ_TYPE_PART},
      {"a.prt.03", "a.prt", "03", "", 0, OBJ_TYPE_PLAIN},
      {"a.prt.0", "a.prt", "0", "", 0, OBJ_TYPE_PLAIN},
      {"a.prt.32768", "a.prt", "32768", "", 0, OBJ_TYPE_PLAIN},
      {"a.prt.-32768", "a", "prt", "", -32768, OBJ_TYPE_PART},
      {"a.b.prt.12", "a.b", "prt", "", 12, OBJ_TYPE_PLAIN},  // names of models contain no dots
      {"a.3", "a", "", "", 3, OBJ_TYPE_PLAIN},
      {".profile", ".profile", "", "", 0, OBJ_TYPE_PLAIN},
      {".3", ".3", "", "", 0, OBJ_TYPE_PLAIN},
      {"end.", "end.", "", "", 0, OBJ_TYPE_PLAIN},
      {"a..3", "a.", "", "", 3, OBJ_TYPE_PLAIN},
      {"a.prt|B.2", "a", "prt", "B.2", 0, OBJ_TYPE_PART},
      {"a|b|c", "a|b", "", "c", 0, OBJ_TYPE_PLAIN},
      {"a||b.txt", "a||b", "txt", "", 0, 2005},
      {"a|b||c", "a|b||c", "", "", 0, OBJ_TYPE_PLAIN},
      {"a.prt|", "a", "prt|", "", 0, OBJ_TYPE_PLAIN},
      {"BOLT-M8<BOLT>.prt", "BOLT-M8<BOLT>", "prt", "", 0, OBJ_TYPE_PART},
      {"a<b>c.prt", "a<b>c", "prt", "", 0, OBJ_TYPE_PLAIN},
      {"my part.prt", "my part", "prt", "", 0, OBJ_TYPE_PLAIN},
      {"a.dir", "a", "dir", "", 0, OBJ_TYPE_PLAIN},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.tail);
    pfaScratch file;
    ASSERT_EQ(parseText(&file, c.tail, PFA_NO_LOCATION), 0);
    EXPECT_EQ(partOf(file, PFA_PART_NAME), c.name);
    EXPECT_EQ(partOf(file, PFA_PART_EXT), c.ext);
    EXPECT_EQ(partOf(file, PFA_PART_ITER), c.iteration);
    EXPECT_EQ(file.version, c.version);
    EXPECT_EQ(file.objectType, c.type);
    EXPECT_EQ(textOf(&file,
                     [](pfa* f, pfaText& t) {
                       return pfa_get_full_name_low(f, t, false, PFA_WHOLE_FILE);
                     }),
              c.tail);
  }
}

TEST(ParseNames, TypesHaveRulesForNames) {
  const std::string longName(32, 'a');
  const struct {
    std::string name;
    bool onlyLowerCase;
    int32_t type;
  } cases[] = {
      {"Bolt.PRT", false, OBJ_TYPE_PART},
      {"Bolt.prt", true, OBJ_TYPE_PLAIN},
      {"bolt.prt", true, OBJ_TYPE_PART},
      {longName + ".prt", false, OBJ_TYPE_PLAIN},
      {longName.substr(1) + ".prt", false, OBJ_TYPE_PART},
      {longName + ".sldprt", true, 886},
      {longName + "<b>.prt", false, OBJ_TYPE_PART},
  };
  for (const auto& c : cases) {
    pfaScratch file;
    pfa_w_parse_in_location(&file, 0, plat::ToUtf16(c.name).c_str(), 0, c.onlyLowerCase);
    EXPECT_EQ(file.objectType, c.type) << c.name;
    EXPECT_EQ(pfa_is_instance_name(&file), c.name.find('<') != std::string::npos) << c.name;
  }
}

TEST(ParseNames, Places) {
  btkString computer;
  ASSERT_TRUE(btk_computer_name(&computer));
  const std::string host = static_cast<const char*>(computer);
  const struct {
    std::string name;
    const char* device;
    std::string folder;
    const char* file;
    std::string written, neutral;
    bool hasHost = false;
  } cases[] = {
      {"C:\\dir\\f.txt", "C", "/dir/", "f", "C:\\dir\\f.txt", "///C/dir/"},
      {"C:f.txt", "C", "", "f", "C:f.txt", "///C|"},
      {"C:dir/f.txt", "C", "dir/", "f", "C:dir\\f.txt", "///C|dir/"},
      {"///C/dir/f.txt", "C", "/dir/", "f", "C:\\dir\\f.txt", "///C/dir/"},
      {"///C|dir/f.txt", "C", "dir/", "f", "C:dir\\f.txt", "///C|dir/"},
      {"////dir/f", "", "/dir/", "f", "\\dir\\f", "/dir/"},
      {"\\\\?\\C:\\dir\\f", "C", "/dir/", "f", "C:\\dir\\f", "///C/dir/"},
      {"a/./b//c\\f", "", "a/b/c/", "f", "a\\b\\c\\f", "a/b/c/"},
      {"/a/../b/f", "", "/a/../b/", "f", "\\b\\f", "/b/"},
      {"/a/b/..", "", "/a/b/../", "", "\\a\\", "/a/"},
      {"/a/.", "", "/a/", "", "\\a\\", "/a/"},
      {"a/b:c", "", "a/", "b:c", "a\\b:c", "a/"},
      {"a/b:/c", "", "a/b:/", "c", "a\\b:\\c", "a/b:/"},
      {"http://x/f", "", "http://x/", "f", "http:\\x\\f", "http://x/"},
      {"pfainame://key", "", "pfainame://", "key", "pfainame://key", "pfainame://"},
      {"pfafs:drives", "/", "", "", "pfafs:drives", "pfafs:drives"},
      {host + ":/dir/f", "", "/dir/", "f", host + ":/dir\\f", "/////" + host + "/dir/", true},
      {"/////" + host + "///C/dir/f", "C", "/dir/", "f", "\\\\" + host + "\\C$\\dir\\f",
       "/////" + host + "///C/dir/", true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    pfaScratch file, again;
    ASSERT_EQ(parseText(&file, c.name, PFA_STD_FILESYSTEM), 0);
    EXPECT_EQ(partOf(file, PFA_PART_LOC1), c.hasHost ? host : "");
    EXPECT_EQ(partOf(file, PFA_PART_LOC2), c.device);
    EXPECT_EQ(partOf(file, PFA_PART_LOC3), c.folder);
    EXPECT_EQ(partOf(file, PFA_PART_NAME), c.file);
    EXPECT_EQ(fullName(&file), c.written);
    EXPECT_EQ(neutral(&file), c.neutral);
    ASSERT_EQ(parseText(&again, c.neutral), 0);
    EXPECT_EQ(neutral(&again), c.neutral);
    EXPECT_TRUE(pfa_is_dir(&again));
  }
}

TEST(ParseNames, SharesAndStreams) {
  const struct {
    const char* name;
    int32_t location;
    const char *host, *device, *folder, *file, *written;
  } cases[] = {
      {"\\\\srv\\share\\f", PFA_UNC, "//srv", "/share", "/", "f", "\\\\srv\\share\\f"},
      {"//srv/share/dir/f", PFA_UNC, "//srv", "/share", "/dir/", "f", "\\\\srv\\share\\dir\\f"},
      {"//srv/share", PFA_UNC, "//srv", "/share", "/", "", "\\\\srv\\share\\"},
      {"//srv/", PFA_UNC, "//srv", "", "", "", "\\\\srv"},
      {"//", PFA_UNC, "//", "", "", "", "\\\\"},
      {"stdio://out", PFA_STDIO, "", "stdio://", "", "out", "stdio://out"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    pfaScratch file;
    ASSERT_EQ(parseText(&file, c.name), 0);
    EXPECT_EQ(file.location, c.location);
    EXPECT_EQ(partOf(file, PFA_PART_LOC1), c.host);
    EXPECT_EQ(partOf(file, PFA_PART_LOC2), c.device);
    EXPECT_EQ(partOf(file, PFA_PART_LOC3), c.folder);
    EXPECT_EQ(partOf(file, PFA_PART_NAME), c.file);
    EXPECT_EQ(fullName(&file), c.written);
  }
}

TEST(ParseNames, OtherComputersAndLongNamesAreRefusedWhole) {
  const std::string folder = "C:/" + std::string(200, 'a') + "/";
  const std::pair<std::string, bool> cases[] = {
      {"elsewhere:/dir/f", false},
      {"/////elsewhere///C/dir/f", false},
      {"\\\\elsewhere\\c$\\dir\\f", false},
      {"\\\\elsewhere\\share\\f", false},
      {std::string(259, 'a'), true},
      {std::string(260, 'a'), false},
      {folder + std::string(52, 'b') + "/", true},  // the part for the extension holds "DIR"
      {folder + std::string(53, 'b') + "/", false},
  };
  for (const auto& [name, isTaken] : cases) {
    pfaScratch file;
    EXPECT_EQ(parseText(&file, name, PFA_STD_FILESYSTEM) == 0, isTaken) << name;
    EXPECT_TRUE(isTaken || !pfa_has_part(&file, PFA_PART_LOC3)) << name;
  }
}

TEST(ParseNames, VariablesAndHome) {
  plat::PutEnv("PARSE_TEST=C:/own");
  plat::PutEnv(("PARSE_LONG=" + std::string(1040, 'x')).c_str());
  plat::PutEnv("HOME=/home/me");
  const std::pair<std::u16string, std::u16string> cases[] = {
      {u"$PARSE_TEST/f", u"C:/own/f"},
      {u"a$PARSE_TEST.x", u"aC:/own.x"},
      {u"$NOT_SET_AT_ALL/$PARSE_TEST", u"$NOT_SET_AT_ALL/C:/own"},
      {u"a$/b$", u"a$/b$"},
      {u"~/f", u"\\home\\me\\f"},
      {u"~", u"\\home\\me\\"},
      {u"~x/f", u"~x/f"},
      {u"$PARSE_LONG/f", u""},
  };
  for (const auto& [name, expected] : cases) {
    SCOPED_TRACE(plat::ToUtf8(name));
    pfaText text;
    text[name.copy(text, kPfaRoom)] = 0;
    EXPECT_EQ(pfa_substitute_name(text), !expected.empty());
    EXPECT_EQ(std::u16string(text), expected.empty() ? name : expected);
  }
}

TEST(ParseNames, BytesThatArentTextComeBack) {
  pfaScratch file;
  pfaNarrow name;
  ASSERT_EQ(pfa_parse_to_zem_file(&file, "C:\\a\xFF\\\xE4.b\xC3"), 0);
  EXPECT_EQ(pfa_get_full_name(&file, name), 0);
  EXPECT_STREQ(name, "C:\\a\xFF\\\xE4.b\xC3");
  EXPECT_EQ(pfa_parse_to_zem_file(&file, std::string(2000, 'a').c_str()), PFA_E_INVALID_INPUT);
}

TEST(ParseNames, RelativeNamesBelongToTheirBase) {
  pfaScratch folder, file, neighbour;
  ASSERT_EQ(parseText(&folder, "C:/parts/old/"), 0);
  ASSERT_EQ(parseText(&neighbour, "C:/parts/old/a.prt"), 0);
  const struct {
    pfa* base;
    const char16_t* name;
    const char* expected;
  } cases[] = {
      {&folder, u"b.prt.2", "C:\\parts\\old\\b.prt.2"},
      {&neighbour, u"b.prt", "C:\\parts\\old\\b.prt"},
      {&folder, u"../new/b.prt", "C:\\parts\\new\\b.prt"},
      {&folder, u"/b.prt", "C:\\b.prt"},
      {&folder, u"D:/b.prt", "D:\\b.prt"},
  };
  for (const auto& c : cases) {
    ASSERT_EQ(pfa_w_parse_with_base(&file, c.base, c.name), 0);
    EXPECT_EQ(fullName(&file), c.expected);
  }
  const std::string before = fullName(pfa_get_cur_dir());
  EXPECT_EQ(pfa_parse_to_zem_file(pfa_get_cur_dir(), "x"), PFA_E_INVALID_INPUT);
  EXPECT_EQ(fullName(pfa_get_cur_dir()), before);
}

TEST(ParseNames, AFolderBecomesAFileAndBack) {
  pfaScratch file;
  ASSERT_EQ(parseText(&file, "C:/a/Bolt.PRT.3"), 0);
  EXPECT_EQ(pfa_put_obj_type(&file, OBJ_TYPE_DIR), 0);
  EXPECT_EQ(fullName(&file), "C:\\a\\Bolt.PRT.3\\");
  EXPECT_EQ(partOf(file, PFA_PART_EXT), "DIR");
  EXPECT_EQ(pfa_put_obj_type(&file, OBJ_TYPE_PLAIN), 0);
  EXPECT_EQ(fullName(&file), "C:\\a\\Bolt.PRT.3");

  ASSERT_EQ(parseText(&file, "C:/a/b/"), 0);
  EXPECT_EQ(pfa_put_obj_type(&file, OBJ_TYPE_PART), 0);
  EXPECT_EQ(fullName(&file), "C:\\a\\b.prt");
  EXPECT_EQ(pfa_put_obj_type(&file, 1005), PFA_E_INVALID_INPUT);  // type 1005 has no extension
  EXPECT_EQ(file.objectType, OBJ_TYPE_PART);

  // A change that fails leaves the name as it was.
  const std::string longName = "C:\\" + std::string(200, 'a') + "\\" + std::string(53, 'b');
  ASSERT_EQ(parseText(&file, longName), 0);
  EXPECT_NE(pfa_put_obj_type(&file, OBJ_TYPE_DIR), 0);
  EXPECT_EQ(fullName(&file), longName);
  ASSERT_EQ(parseText(&file, "C:/" + std::string(32, 'a') + "/"), 0);
  EXPECT_NE(pfa_put_obj_type(&file, OBJ_TYPE_PART), 0);
  ASSERT_EQ(parseText(&file, "C:/"), 0);
  EXPECT_NE(pfa_put_obj_type(&file, OBJ_TYPE_PLAIN), 0);
  EXPECT_EQ(fullName(&file), "C:\\");
}

TEST(ParseNames, WithoutARecord) {
  const struct {
    const char16_t* name;
    bool mayBeFolder;
    const char *folder, *file, *ext;
    int32_t type;
  } cases[] = {
      {u"d\\a.prt.3", true, "d\\", "a", "prt", OBJ_TYPE_PART},
      {u"C:a.prt", true, "C:", "a", "prt", OBJ_TYPE_PART},
      {u"d\\sub.x\\", true, "d\\", "sub.x", "", OBJ_TYPE_DIR},
      {u"sub/", true, "", "sub", "", OBJ_TYPE_DIR},
      {u"d\\sub\\", false, "d\\sub\\", "", "", OBJ_TYPE_PLAIN},
      {u"d//", true, "d//", "", "", OBJ_TYPE_PLAIN},
      {u"", true, "", "", "", OBJ_TYPE_PLAIN},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(plat::ToUtf8(c.name));
    pfaNameParts parts;
    pfa_parse_filename_tail(c.name, c.mayBeFolder, &parts);
    EXPECT_EQ(plat::ToUtf8(parts.folder), c.folder);
    EXPECT_EQ(plat::ToUtf8(parts.tail.name), c.file);
    EXPECT_EQ(plat::ToUtf8(parts.tail.ext), c.ext);
    EXPECT_EQ(parts.tail.objectType, c.type);
  }
  pfaNameParts parts;
  dm_allow_unusual_revision_chars(1);
  pfa_parse_filename_tail(u"d/a.prt|x/y", false, &parts);
  EXPECT_EQ(plat::ToUtf8(parts.tail.iteration), "x/y");
  dm_allow_unusual_revision_chars(0);
  pfa_parse_filename_tail(u"d/a.prt|x/y", false, &parts);
  EXPECT_EQ(plat::ToUtf8(parts.tail.name), "y");
}

TEST(Folders, DotDotTakesTheNameBefore) {
  const std::pair<std::u16string, std::u16string> cases[] = {
      {u"/a/b/../c/", u"/a/c/"}, {u"/a/../../x", u"/../x"}, {u"a/../b", u"b"},
      {u"../a/..", u"../"},      {u"../../a", u"../../a"},  {u"/a.../..b/", u"/a.../..b/"},
      {u"./../a", u"./../a"},    {u"a/..//b", u"b"},        {u"", u""},
  };
  for (const auto& [path, expected] : cases) {
    std::u16string text = path;
    EXPECT_EQ(wpath_collapse_dotdot(text.data()), path != expected);
    EXPECT_EQ(std::u16string(text.c_str()), expected);
  }
}

}  // namespace
