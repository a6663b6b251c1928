/*
 * Checks how file records turn into names and back, how long a name may get, and how a relative
 * name leads from one folder to another. Many cases fill a record from text with Parsed, run a
 * call on it and compare the outcome through fullName or neutralName. These and wayFrom turn a
 * failing status into text, so one table column can hold names and errors alike. Some tests use
 * one record as both source and result, or make a call fail and then compare the record's name
 * with the one it had before.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <random>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/registry_calls.h"
#include "toolkit/files/test_reports.h"

namespace {

std::string textOf(const char16_t* text) { return plat::ToUtf8(text); }

// On failure the text left in `name` follows the status, so a half-written name shows up in the
// comparison.
std::string fullName(pfa* file) {
  pfaText name;
  const int32_t status = pfa_get_full_wname(file, name);
  return status == 0 ? textOf(name) : "status " + std::to_string(status) + textOf(name);
}

std::string neutralName(pfa* file) {
  pfaText name;
  const int32_t status = pfa_get_neutral_name(file, name);
  return status == 0 ? textOf(name) : "status " + std::to_string(status) + textOf(name);
}

// A record filled from text without a base folder. A failed parse is reported with EXPECT, since
// GoogleTest's ASSERT macros can't be used in a constructor; the test then goes on with whatever
// the record holds.
struct Parsed : pfaScratch {
  explicit Parsed(const std::string& name) {
    EXPECT_EQ(
        pfa_w_parse_to_zem_file_private(this, nullptr, plat::ToUtf16(name).c_str(), PFA_PARSE_TEXT),
        0)
        << name;
  }
};

// The table fixes some less obvious rules: Bolt.PRT is folded to lower case while the folder Work
// and the name Read Me, which has no extension, keep theirs. The neutral name drops "|B.2" but
// keeps a plain version such as ".3". A doubled bar, as in a||b, belongs to the name. A drive
// without a root, C:x, becomes ///C|x.
TEST(FullNames, ThereAndBack) {
  const struct {
    const char *name, *full, *neutral;
  } cases[] = {
      {"C:/parts/Bolt.PRT.3", "C:\\parts\\bolt.prt.3", "///C/parts/bolt.prt.3"},
      {"C:/parts/bolt.prt.-2", "C:\\parts\\bolt.prt.-2", "///C/parts/bolt.prt.-2"},
      {"C:/parts/bolt.prt|B.2", "C:\\parts\\bolt.prt|B.2", "///C/parts/bolt.prt"},
      {"C:/Work/Read Me", "C:\\Work\\Read Me", "///C/Work/Read Me"},
      {"C:/a/b/", "C:\\a\\b\\", "///C/a/b/"},
      {"C:/", "C:\\", "///C/"},
      {"C:x/y.prt", "C:x\\y.prt", "///C|x/y.prt"},
      {"sub/y.prt", "sub\\y.prt", "sub/y.prt"},
      {"../y.prt", "..\\y.prt", "../y.prt"},
      {".//y.prt", "y.prt", "y.prt"},
      {"C:/a/../b/y.prt", "C:\\b\\y.prt", "///C/b/y.prt"},
      {".profile", ".profile", ".profile"},
      {"C:/d/a||b.prt", "C:\\d\\a||b.prt", "///C/d/a||b.prt"},
      {"//srv/share/d/y.prt.7", "\\\\srv\\share\\d\\y.prt.7", "//srv/share/d/y.prt.7"},
      {"stdio://out", "stdio://out", "stdio://out"},
      {"C:/Maße/größe.prt", "C:\\Maße\\größe.prt", "///C/Maße/größe.prt"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Parsed file(c.name);
    EXPECT_EQ(fullName(&file), c.full);
    EXPECT_EQ(neutralName(&file), c.neutral);
    // Each form must reproduce itself when parsed again. The neutral form is compared only with
    // itself because it can't give back everything: ///C/parts/bolt.prt has lost the "|B.2" of its
    // full name.
    Parsed again(c.full);
    EXPECT_EQ(fullName(&again), c.full);
    Parsed neutral(c.neutral);
    EXPECT_EQ(neutralName(&neutral), c.neutral);
  }
}

TEST(FullNames, AFolderThatLiesNowhereIsTheCurrentOne) {
  pfa dir;
  ASSERT_EQ(pfa_put_obj_type(&dir, OBJ_TYPE_DIR), 0);
  EXPECT_EQ(fullName(&dir), ".\\");
  EXPECT_EQ(neutralName(&dir), "./");
}

// `fold` lowers only the name and extension: with PFA_WITHOUT_HOST the folder stays Parts while
// Bolt.PRT becomes bolt.prt.
TEST(FullNames, PiecesOfANameAndCase) {
  Parsed file("C:/Parts/Bolt.PRT.3");
  const struct {
    int32_t pieces;
    bool fold;
    const char* name;
  } cases[] = {
      {PFA_NAME_EXT, false, "Bolt.PRT"},
      {PFA_NAME_EXT_VERSION, true, "bolt.prt.3"},
      {PFA_PIECE_HOST | PFA_PIECE_DEVICE, false, "C:"},
      {PFA_PIECE_PATH, false, "\\Parts\\"},
      {PFA_WITHOUT_HOST, true, "C:\\Parts\\bolt.prt.3"},
      {PFA_PIECE_EXT, false, ".PRT"},
  };
  pfaText name;
  for (const auto& c : cases) {
    EXPECT_EQ(pfa_get_file_name_mixed_case(&file, c.pieces, name, c.fold), 0);
    EXPECT_EQ(textOf(name), c.name);
  }
  // With this flag the full name keeps the case of the name, where it would otherwise be
  // bolt.prt.3.
  file.flags |= PFA_LISTED;
  EXPECT_EQ(fullName(&file), "C:\\Parts\\Bolt.PRT.3");
  EXPECT_EQ(pfa_get_full_name_low(&file, name, false, PFA_PIECE_PATH), PFA_E_INVALID_INPUT);

  Parsed share("//srv/share/d/y.prt");
  int32_t status = 0;
  EXPECT_EQ(reportsOf([&] { status = pfa_get_file_wname_masked(&share, 3, name); }),
            "pfa_get_file_name_mixed_case:  can't split non-standard location 4 "
            "//srv/share/d/yprt\n");
  EXPECT_EQ(status, PFA_E_INVALID_INPUT);
}

// The tail has neither extension nor version. For a folder it is the last folder's name, and where
// there is no folder name it falls back to the share, the server or the drive letter.
TEST(FullNames, TheTailIsTheLastNameAlone) {
  const struct {
    const char *name, *tail;
  } cases[] = {{"C:/a/bolt.prt.3", "bolt"}, {"C:/a/b c/", "b c"}, {"C:/", "C"},
               {"//srv/share/", "share"},   {"//srv", "srv"},     {"a/", "a"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Parsed file(c.name);
    pfaNarrow tail;
    EXPECT_EQ(pfa_get_name_tail(&file, tail), 0);
    EXPECT_STREQ(tail, c.tail);
  }
}

TEST(FullNames, WhatDoesntFitIsRefusedWhole) {
  // 259 units hold the record's parts, but not the separators between them.
  pfa file;
  ASSERT_EQ(pfa_put_part(&file, PFA_PART_LOC2, u"C"), 0);
  ASSERT_EQ(pfa_put_part(&file, PFA_PART_LOC3, (u"/" + std::u16string(100, u'a') + u"/").c_str()),
            0);
  ASSERT_EQ(pfa_put_part(&file, PFA_PART_EXT, u"txt"), 0);
  pfaText name;
  // Without the name, "C:", the folder of 102 units, the dot and "txt" make 108. So 108 + 151 =
  // 259 still fits and 152 doesn't; version 3 adds ".3", which lowers the limit to 149. A refused
  // name must come back empty, not cut off. The last row checks that the record still works after
  // a failure.
  for (const auto& [length, version, status] :
       {std::tuple{151, 0, 0}, {152, 0, 1}, {149, 3, 0}, {150, 3, 6}, {150, 0, 0}}) {
    SCOPED_TRACE(std::to_string(length) + " " + std::to_string(version));
    ASSERT_EQ(pfa_put_part(&file, PFA_PART_NAME, std::u16string(length, u'b').c_str()), 0);
    file.version = static_cast<int16_t>(version);
    EXPECT_EQ(pfa_get_full_wname(&file, name), status);
    EXPECT_EQ(std::u16string_view(name).size(), status ? 0u : 108u + length + (version ? 2 : 0));
  }
  pfaNarrow narrow;
  // In UTF-8 each ß takes two bytes, so this name has 108 + 200 = 308 bytes, though only 208
  // UTF-16 units. It is the narrow buffer that is too small here; the version is 0 again from the
  // last row and adds nothing.
  ASSERT_EQ(pfa_put_part(&file, PFA_PART_NAME, std::u16string(100, u'ß').c_str()), 0);
  EXPECT_EQ(pfa_get_full_name(&file, narrow), PFA_E_NO_SPACE);
  EXPECT_STREQ(narrow, "");
  EXPECT_FALSE(pfa_full_name_fits(&file));
  pfaLongNarrow longer;
  EXPECT_EQ(pfa_get_full_name_long(&file, longer), 0);
  EXPECT_EQ(strlen(longer), 308u);
}

// ---- Relative names

std::string wayFrom(const std::string& dir, const std::string& target) {
  Parsed from(dir), to(target);
  pfaNarrow way;
  const int32_t status = pfa_generate_relative_path_a(&from, &to, way);
  return status == 0 ? way : "status " + std::to_string(status);
}

// Folders are compared by whole names and with case, so C:/a/b/ isn't a beginning of C:/a/bc/. A
// target at or below the folder gets "./" in front. Another drive or server gives status 4; a
// start that has no root or isn't a folder gives status 9.
TEST(RelativeNames, AsPeopleWriteThem) {
  const struct {
    const char *dir, *target, *way;
  } cases[] = {
      {"C:/a/b/c/", "C:/a/x/y.txt", "../../x/y.txt"},
      {"C:/a/b/", "C:/a/b/c/d.txt", "./c/d.txt"},
      {"C:/a/b/", "C:/a/bc/", "../bc/"},
      {"C:/a/B/", "C:/a/b/x", "../b/x"},  // both folders may exist
      {"C:/", "C:/x", "./x"},
      {"C:/a/", "C:/bolt.prt.3", "../bolt.prt.3"},
      {"C:/a/", "D:/a/x", "status 4"},
      {"C:/a/", "//srv/share/x", "status 4"},
      {"a/", "C:/a/x", "status 9"},
      {"C:/a/x", "C:/a/x", "status 9"},
  };
  for (const auto& c : cases) EXPECT_EQ(wayFrom(c.dir, c.target), c.way) << c.dir << c.target;
  Parsed dir("C:/a/"), other("D:/b/x.prt");
  pfaText name;
  // Although the status is an error, `name` holds the target's own full name.
  EXPECT_EQ(pfa_generate_relative_path(&dir, &other, name), PFA_E_INVALID_NAME);
  EXPECT_EQ(textOf(name), "D:\\b\\x.prt");
}

// The fixed seed makes a failure repeatable. With only the names a and b, some with ".c", the two
// random folders often share a beginning or differ just in an ending.
TEST(RelativeNames, LeadBackToTheFile) {
  std::mt19937 random(28103);
  const auto folder = [&] {
    std::string path = "/";
    for (int depth = std::uniform_int_distribution<>(0, 5)(random); depth > 0; depth--) {
      path += std::string(1, "ab"[random() % 2]) + (random() % 3 ? "" : ".c") + '/';
    }
    return path;
  };
  for (int i = 0; i < 3000; i++) {
    const std::string from = folder(), to = folder();
    SCOPED_TRACE(from + " " + to);
    std::string way = wayFrom("C:" + from, "C:" + to + "f");
    Parsed dir("C:" + from), target("C:" + to);
    pfaScratch found;
    // Cutting off the final "f" leaves the way to the target's folder: from /a/ to /a/b/f the way
    // is "./b/f", and "./b/" must lead to /a/b/.
    ASSERT_EQ(pfa_descend_a(&dir, way.substr(0, way.size() - 1).c_str(), &found), 0);
    ASSERT_EQ(fullName(&found), fullName(&target));

    const std::string expected = std::filesystem::path(to + "f").lexically_relative(from);
    // The standard library writes "b/f" where wayFrom gives "./b/f", so the prefix goes before the
    // two are compared.
    if (way.starts_with("./")) way.erase(0, 2);
    ASSERT_EQ(way, expected);
  }
}

// The result is a folder even if the text has no slash at its end. A rooted folder or a share
// can't be left upwards (status 14), but a relative one can: from a/b/ two of the three ".." use
// up b and a, and the third stays in "..\x\". A name that merely ends in dots, like "b...", counts
// as one ordinary folder.
TEST(RelativeNames, FromAFolder) {
  const struct {
    const char *dir, *text, *result;
  } cases[] = {
      {"C:/a/b/", "../x/", "C:\\a\\x\\"},
      {"C:/a/b/", "x/../../y", "C:\\a\\y\\"},
      {"C:/a/", "../x/", "C:\\x\\"},
      {"C:/", "../x/", "status 14"},
      {"C:/a/", "../../x/", "status 14"},
      {"C:/a/b.../", "../x", "C:\\a\\x\\"},
      {"C:a/", "../x/", "C:x\\"},
      {"a/b/", "../../../x/", "..\\x\\"},
      {"a/", "../x/", "x\\"},
      {"C:/a/", "", "C:\\a\\"},
      {"C:/a/", "./x//y", "C:\\a\\x\\y\\"},
      {"C:/a/b/a/", ".././..//x/", "C:\\a\\x\\"},
      {"//srv/share/a/", "../x/", "\\\\srv\\share\\x\\"},
      {"//srv/share/", "../x/", "status 14"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.dir) + " " + c.text);
    Parsed dir(c.dir);
    pfaScratch found;
    int32_t status = pfa_descend(&dir, plat::ToUtf16(c.text).c_str(), &found);
    EXPECT_EQ(status == 0 ? fullName(&found) : "status " + std::to_string(status), c.result);
    // Result and folder are the same record.
    status = pfa_resolve_rel_text(&dir, &dir, plat::ToUtf16(c.text).c_str());
    EXPECT_EQ(status == 0 ? fullName(&dir) : "status " + std::to_string(status), c.result);
  }
}

// The result is the record of the starting folder itself, so the calls have to cope with
// overwriting their own input.
TEST(RelativeNames, MayReplaceTheFolderTheyStartFrom) {
  Parsed sub("parts/"), file("parts/bolt.prt");
  for (const bool mayBeFile : {false, true}) {
    Parsed dir("C:/work/");
    EXPECT_EQ(mayBeFile ? pfa_resolve_in_dir(&dir, &file, &dir)
                        : pfa_resolve_pfa_in_dir(&dir, &sub, &dir),
              0);
    EXPECT_EQ(fullName(&dir), mayBeFile ? "C:\\work\\parts\\bolt.prt" : "C:\\work\\parts\\");
  }
  Parsed base("C:/work/");
  EXPECT_EQ(pfa_w_parse_to_zem_file_private(&base, &base, u"parts/bolt.prt", PFA_PARSE_TEXT), 0);
  EXPECT_EQ(fullName(&base), "C:\\work\\parts\\bolt.prt");
}

// Without a drive the leading separator still marks a root: the first call replaces a by x, and
// the second would climb one step above it.
TEST(RelativeNames, FromAFolderWithoutADrive) {
  const pfaOwner dir(pfa_alloc_os_path(u"/a/"));
  EXPECT_EQ(pfa_resolve_rel_text(dir.get(), dir.get(), u"../x/"), 0);
  EXPECT_EQ(fullName(dir.get()), "\\x\\");
  EXPECT_EQ(pfa_resolve_rel_text(dir.get(), dir.get(), u"../../x/"), PFA_E_ROOT_DIR);
}

// The folder's full name has 204 units already; 80 more and a separator exceed the 259 that fit.
TEST(RelativeNames, ALongPathLeavesTheRecordAsItWas) {
  Parsed dir("C:/" + std::string(200, 'a') + "/");
  const std::string before = fullName(&dir);
  EXPECT_NE(pfa_resolve_rel_text(&dir, &dir, std::u16string(80, u'b').c_str()), 0);
  EXPECT_EQ(fullName(&dir), before);
  EXPECT_EQ(pfa_set_location(&dir, std::u16string(259, u'b').c_str(), PFA_STD_FILESYSTEM),
            PFA_E_INVALID_INPUT);
  EXPECT_EQ(fullName(&dir), before);
}

// D:/a/b/ has a matching path, but the other drive rules it out.
TEST(RelativeNames, WhatLiesBelowAFolder) {
  Parsed a("C:/a/"), b("C:/a/b/c/"), other("C:/x/"), drive("D:/a/b/");
  pfaScratch relative;
  EXPECT_EQ(pfa_dir_relative(&a, &b, &relative), 0);
  EXPECT_EQ(fullName(&relative), "b\\c\\");
  EXPECT_EQ(pfa_dir_relative(&a, &other, &relative), PFA_E_ERROR);
  EXPECT_EQ(pfa_dir_relative(&a, &drive, &relative), PFA_E_ERROR);
}

TEST(RelativeNames, RootedOnesBeginInTheCurrentFolder) {
  const std::string current = fullName(pfa_get_cur_dir());
  Parsed file("sub/Bolt.PRT"), up("a/../../x"), here("a/../x");
  EXPECT_FALSE(pfa_is_rooted(&file));
  file.flags |= PFA_LISTED;
  EXPECT_EQ(pfa_make_rooted(&file), 0);
  EXPECT_TRUE(pfa_is_rooted(&file));
  EXPECT_EQ(fullName(&file), current + "sub\\Bolt.PRT");
  EXPECT_EQ(pfa_make_rooted(&up), 0);
  EXPECT_EQ(fullName(&up), current.substr(0, current.rfind('\\', current.size() - 2) + 1) + "x");
  EXPECT_EQ(pfa_make_rooted(&here), 0);
  EXPECT_EQ(fullName(&here), current + "x");
  // A drive alone doesn't make a name rooted: C:sub/x continues from the current folder, which the
  // test expects on drive C.
  Parsed onDrive("C:sub/x");
  pfaNarrow name;
  EXPECT_FALSE(pfa_is_rooted(&onDrive));
  EXPECT_EQ(pfa_get_rooted_full_name(&onDrive, name), 0);
  EXPECT_EQ(name, current + "sub\\x");
}

TEST(RelativeNames, FromOneRecordIntoAnother) {
  Parsed file("C:/a/bolt.prt.3"), other("D:/b/x.asm");
  pfaOwner dir(pfa_dup_dir_of(&file)), parent(pfa_dup_parent_dir(&file));
  ASSERT_TRUE(dir && parent);
  EXPECT_EQ(fullName(dir.get()), "C:\\a\\");
  EXPECT_EQ(fullName(parent.get()), "C:\\a\\");
  EXPECT_EQ(pfa_copy_location(&file, &other), 0);
  EXPECT_EQ(fullName(&other), "C:\\a\\x.asm");
  // Name and extension are copied without the version 3, and the object type follows the new
  // extension.
  EXPECT_EQ(pfa_copy_name_ext(&file, &other), 0);
  EXPECT_EQ(fullName(&other), "C:\\a\\bolt.prt");
  EXPECT_EQ(other.objectType, OBJ_TYPE_PART);

  // Together they would need 3 + 99 + 1 + 204 = 307 units. The copy must fail without having
  // replaced the name or extension alone.
  Parsed longer("C:/" + std::string(200, 'n') + ".txt"),
      deep("C:/" + std::string(99, 'd') + "/a.b");
  const std::string before = fullName(&deep);
  EXPECT_NE(pfa_copy_name_ext(&longer, &deep), 0);
  EXPECT_EQ(fullName(&deep), before);
}

}  // namespace
