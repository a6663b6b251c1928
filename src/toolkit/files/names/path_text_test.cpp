/*
 * Checks the text routines for paths, versioned names and model names, and then the routines that
 * look at, measure or delete real files. Most tests walk through a table of inputs with the
 * results they expect, and put output into buffers that later calls use again, so the order of
 * calls within a test matters. UTF-16 results pass through `narrow`, so that they can be compared
 * with plain literals. The last two tests create their files in a TestFolder and put "C:" before
 * its path to form the names they pass.
 */
#include "toolkit/files/names/path_text.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "toolkit/files/names.h"
#include "toolkit/files/names/path_text_files.h"
#include "toolkit/files/names/versioned_name.h"
#include "toolkit/files/names/versioned_name_models.h"
#include "toolkit/files/test_reports.h"

namespace {

// A null pointer becomes the word "null", so that a part which isn't there can be told from an
// empty one.
std::string narrow(const char16_t* text) { return text ? plat::ToUtf8(text) : "null"; }

TEST(PathTexts, AreJoinedOrRefusedWhole) {
  pfaText path;
  // Version 0 adds nothing, while -1 is written out like any other number. The separator at the
  // end of the folder stays as it is, and a backslash is added only where there is none.
  const struct {
    const char16_t *folder, *name, *ext;
    int32_t version;
    const char* path;
  } cases[] = {
      {u"C:\\work\\", u"part", u"prt", 3, "C:\\work\\part.prt.3"},
      {u"C:/work/", u"part", u"prt", 0, "C:/work/part.prt"},
      {u"C:\\work", u"part", nullptr, 0, "C:\\work\\part"},
      {nullptr, u"part", u"", -1, "part.-1"},
  };
  for (const auto& c : cases) {
    EXPECT_TRUE(cat_path_name(c.folder, -1, c.name, c.ext, c.version, path));
    EXPECT_EQ(narrow(path), c.path);
  }
  // If the version were dropped, the name would mean another file.
  const std::u16string name(258, 'a');
  // 258 characters fit, but ".3" would make 260 and leave no place for the terminating zero. The
  // second call therefore fails and empties `path`, which still held the result of the first.
  EXPECT_TRUE(cat_path_name(u"", -1, name.c_str(), nullptr, 0, path));
  EXPECT_FALSE(cat_path_name(u"", -1, name.c_str(), nullptr, 3, path));
  EXPECT_EQ(narrow(path), "");

  // With a host, the drive c turns into the share c$; without one, it is written as "c:". A folder
  // gets a separator at its end if it has none, and four empty parts leave just the file name.
  const struct {
    const char16_t *host, *drive, *folder;
    const char* path;
  } places[] = {
      {u"h", u"c", u"\\dir", "\\\\h\\c$\\dir\\a.prt.2"},
      {u"h", u"c", u"\\dir\\", "\\\\h\\c$\\dir\\a.prt.2"},
      {nullptr, u"c", u"\\dir", "c:\\dir\\a.prt.2"},
      {u"", u"", u"", "a.prt.2"},
  };
  for (const auto& c : places) {
    EXPECT_TRUE(zem_cat_full_path_name(c.host, c.drive, c.folder, u"a.prt", 2, path));
    EXPECT_EQ(narrow(path), c.path);
  }
  // The folder doesn't begin with a separator, yet the result starts at the root of the drive.
  // What stands before `sub` is left open, so only the two ends are compared.
  ASSERT_TRUE(zem_cat_full_path_name(u"", u"c", u"sub", u"a", 0, path));
  EXPECT_TRUE(narrow(path).starts_with("c:\\") && narrow(path).ends_with("\\sub\\a"))
      << narrow(path);

  char joined[40];
  join_path_trimmed("  a\\ x", " \\b c", joined);
  EXPECT_STREQ(joined, "a\\b");
  join_path("a", "b", joined);
  EXPECT_STREQ(joined, "a\\b");
  EXPECT_TRUE(join_path_trimmed(joined, "c", joined));  // the result may replace a source
  EXPECT_STREQ(joined, "a\\b\\c");
  // The buffer is the source of the name and also the target, as in the call of join_path_trimmed
  // above.
  EXPECT_EQ(build_full_path_a("", "", "", joined, "prt", 2, joined), 0);
  EXPECT_STREQ(joined, "a\\b\\c.prt.2");
  // Two halves of 130 characters and a separator make 261. `joined` has only 40 bytes, so the
  // functions must refuse before they write any of the long result.
  const std::string half(130, 'a');
  for (const auto join : {join_path, join_path_trimmed}) {
    EXPECT_FALSE(join(half.c_str(), half.c_str(), joined));
    EXPECT_STREQ(joined, "");
  }
}

TEST(PathTexts, SeparatorsAtTheEnd) {
  // With `keepsRoot`, a separator that is the whole path or follows the drive isn't removed. The
  // path "a//" stays whole too, although it isn't a root.
  const struct {
    const char* path;
    bool keepsRoot;
    const char* stripped;
  } cases[] = {{"C:\\", true, "C:\\"},         {"\\", true, "\\"},   {"\\", false, ""},
               {"C:\\dir\\", true, "C:\\dir"}, {"a//", true, "a//"}, {"", false, ""}};
  for (const auto& c : cases) {
    char path[20];
    strcpy(path, c.path);
    // The function returns whether it removed something, so the expected value follows from
    // comparing the two texts of the case.
    EXPECT_EQ(strip_dir_delim(path, c.keepsRoot), strcmp(c.path, c.stripped) != 0);
    EXPECT_STREQ(path, c.stripped);
  }
  char16_t path[8] = u"";
  // An empty path gets a separator only if the last argument allows it. The third call returns
  // false because the path then ends in one already.
  EXPECT_FALSE(add_dir_delim_w(path, -1, '\\', false));
  EXPECT_TRUE(add_dir_delim_w(path, -1, '\\', true));
  EXPECT_FALSE(add_dir_delim_w(path, -1, '\\', true));
  // "abc/" needs 5 bytes with its zero, so a room of 4 is refused and a room of 5 is just enough.
  char full[5] = "abc";
  EXPECT_FALSE(add_dir_delim(full, 4, '/', false));
  EXPECT_TRUE(add_dir_delim(full, 5, '/', false));
  EXPECT_STREQ(full, "abc/");
}

TEST(PathTexts, LastNames) {
  // Dots in folder names don't count: "v1.2/a.b" loses only ".b". The 2 in "d\.cfg.2" stays, as
  // nothing but a dot stands before "cfg" there, while ".a.cfg.2" does lose its version.
  const struct {
    const char *path, *withoutVersion, *withoutExts, *tail;
  } cases[] = {
      {"a.prt.3", "a.prt", "a", "a.prt.3"},      {"d\\.cfg.2", "d\\.cfg.2", "d\\", ".cfg.2"},
      {".a.cfg.2", ".a.cfg", "", ".a.cfg.2"},    {"v1.2/a.b", "v1.2/a.b", "v1.2/a", "a.b"},
      {"a/b|c\\d", "a/b|c\\d", "a/b|c\\d", "d"},
  };
  for (const auto& c : cases) {
    char result[20];
    path_strip_version(c.path, result);
    EXPECT_STREQ(result, c.withoutVersion);
    strip_extensions(c.path, result);
    EXPECT_STREQ(result, c.withoutExts);
    EXPECT_STREQ(path_tail(c.path), c.tail);
  }
  // There is no last name in an empty path, and the result is null instead of an empty text.
  EXPECT_EQ(path_tail(""), nullptr);

  // A dot without digits is removed and gives version 0, and so is a separator at the end. In
  // "v.1\a" the number belongs to the folder and isn't a version.
  const std::tuple<const char*, const char*, int32_t> versions[] = {{"a.prt.12", "a.prt", 12},
                                                                    {"a.prt", "a.prt", 0},
                                                                    {"a.prt.", "a.prt", 0},
                                                                    {"v.1\\a", "v.1\\a", 0},
                                                                    {"d\\", "d", 0}};
  for (const auto& [path, rest, version] : versions) {
    char result[20];
    EXPECT_EQ(split_version_number(path, result), version) << path;
    EXPECT_STREQ(result, rest);
  }
  char16_t lower[20] = u"C:\\DIR\\Bolt.PRT";
  // Source and result are the same buffer. Only the text after the last separator is converted, so
  // "DIR" stays in upper case.
  lower_last_component_w(lower, lower);
  EXPECT_EQ(narrow(lower), "C:\\DIR\\bolt.prt");

  const char* rest = nullptr;
  // The drive letters C and D differ without effect, and the doubled separator is skipped, which
  // leaves "b".
  EXPECT_TRUE(path_relative_to_dir("C:\\a", "D:\\a\\\\b", &rest));
  EXPECT_STREQ(rest, "b");
  // "C:\ab" begins with the text "C:\a" but isn't in that folder; a match must end at a separator.
  EXPECT_FALSE(path_relative_to_dir("C:\\a", "C:\\ab", &rest));
  // The third argument decides whether the colon after a drive counts as a separator. Without it,
  // "C:a" has none.
  EXPECT_TRUE(find_last_delim("C:a", &rest, true, true));
  EXPECT_STREQ(rest, "a");
  EXPECT_FALSE(find_last_delim("C:a", &rest, false, true));
}

TEST(PathTexts, BytesAreTrimmed) {
  char text[] = {' ', 'a', 'b', ' ', ' ', 0, 0};
  // The length 7 includes the two zeros at the end, and they don't keep the blanks before them
  // from being removed.
  EXPECT_TRUE(str_trim_right(text, 7));
  EXPECT_STREQ(text, " ab");
  // Here the length is that of the text " ab" alone. The result must still end with a zero after
  // it has moved to the front.
  EXPECT_TRUE(str_trim_left(text, 3));
  EXPECT_STREQ(text, "ab");
  EXPECT_FALSE(str_trim_left(text, 2));
  char blanks[] = "   ";
  str_trim_right(blanks, 3);
  EXPECT_STREQ(blanks, "");
}

TEST(VersionedNames, AreTakenApart) {
  // The null entries matter, since EXPECT_STREQ takes null as equal only to null: a missing part
  // must not come back as an empty text. A dot at the front belongs to the name, and whatever
  // follows the second real dot is the version, even "c.d".
  const struct {
    const char *name, *folder, *file, *ext, *version;
  } cases[] = {
      {"d\\x.prt;4", "d\\", "x", "prt", "4"},
      {".x.y.z", nullptr, ".x", "y", "z"},
      {"a.b.c.d", nullptr, "a", "b", "c.d"},
      {"d\\", "d\\", nullptr, nullptr, nullptr},
  };
  for (const auto& c : cases) {
    const char *folder, *file, *ext, *version;
    EXPECT_EQ(parse_filename_a(c.name, &folder, &file, &ext, &version), 0);
    EXPECT_STREQ(folder, c.folder);
    EXPECT_STREQ(file, c.file);
    EXPECT_STREQ(ext, c.ext);
    EXPECT_STREQ(version, c.version);
  }
  const char* file;
  // A name of 32 characters is refused, and the part that was asked for is set to null. Parts that
  // aren't wanted may be passed as null.
  EXPECT_EQ(parse_filename_a(std::string(32, 'a').c_str(), nullptr, &file, nullptr, nullptr),
            BTK_NAME_INVALID);
  EXPECT_EQ(file, nullptr);

  // Only a whole number other than 0 after a dot or semicolon is split off. "a.prt.0" and "a.3mf"
  // stay whole, and so does ".5", which would leave no name.
  const std::tuple<const char16_t*, int32_t, const char*> versions[] = {
      {u"a.prt.3", 3, "a.prt"},   {u"a.prt;2", 2, "a.prt"}, {u"a.prt.-1", -1, "a.prt"},
      {u"a.prt.0", 0, "a.prt.0"}, {u".5", 0, ".5"},         {u"a.3mf", 0, "a.3mf"}};
  for (const auto& [name, version, rest] : versions) {
    char16_t buffer[20];
    int32_t found;
    split_version_suffix_w(name, &found, buffer);
    EXPECT_EQ(found, version);
    EXPECT_EQ(narrow(buffer), rest);
  }
}

TEST(VersionedNames, PathsAreSplit) {
  // The share "pub" appears in none of the parts. A host without a share gives no host at all, and
  // a path after "$dev" yields a folder without a separator at its front.
  const struct {
    const char16_t* path;
    const char *host, *device, *folder, *name, *ext;
    int32_t version;
  } cases[] = {
      {u"\\\\srv\\pub\\dir\\a.prt.3", "srv", "", "\\dir\\", "a", "prt", 3},
      {u"C:\\dir\\.cfg", "", "C", "\\dir\\", ".cfg", "", 0},
      {u"$dev\\dir\\a.txt", "", "dev", "dir\\", "a", "txt", 0},
      {u"\\\\srv\\pub", "srv", "", "", "", "", 0},
      {u"\\\\srv", "", "", "", "", "", 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(narrow(c.path));
    pfaText host, device, folder, name, ext;
    int32_t version;
    split_path_w(c.path, host, device, folder, name, ext, &version);
    EXPECT_EQ(narrow(host), c.host);
    EXPECT_EQ(narrow(device), c.device);
    EXPECT_EQ(narrow(folder), c.folder);
    EXPECT_EQ(narrow(name), c.name);
    EXPECT_EQ(narrow(ext), c.ext);
    EXPECT_EQ(version, c.version);
  }
  pfaText folder, name, ext;
  split_name_ext_w(u"C:\\x\\a.b.c", folder, name, ext);
  // The extension starts at the first dot of the last name and includes it: "a" and ".b.c".
  EXPECT_EQ(narrow(name) + " " + narrow(ext), "a .b.c");
  EXPECT_EQ(split_generic_name(u"C:\\d\\bolt<base>.prt", name, ext), 0);
  // The text in angle brackets is taken out of the name and lands in the last argument; folder and
  // extension stay in the name.
  EXPECT_EQ(narrow(name) + " " + narrow(ext), "C:\\d\\bolt.prt base");
  // A bracket that is never closed makes the name invalid.
  EXPECT_EQ(split_generic_name(u"bolt<base.prt", name, ext), BTK_NAME_INVALID);
  const char16_t text[] = u"abca";
  // The end lies on the second 'a', at index 3, but the search starts from the first pointer and
  // finds index 0.
  EXPECT_EQ(wfind_char_between(text, text + 3, 'a'), 0);
  // With the pointers the other way round, the search runs backwards. The result counts from the
  // first pointer: 'b' has index 1, and 1 - 3 = -2.
  EXPECT_EQ(wfind_char_between(text + 3, text, 'b'), -2);
}

TEST(VersionedNames, ArePutTogether) {
  char path[260];
  // With a host, the device is used as the share name without a "$" behind it, unlike in
  // zem_cat_full_path_name.
  const struct {
    const char *host, *device, *folder;
    int32_t version;
    const char* path;
  } cases[] = {{"srv", "c", "\\data", 2, "\\\\srv\\c\\data\\x.prt.2"},
               {"", "c", "\\data", 2, "c:\\data\\x.prt.2"},
               {nullptr, nullptr, nullptr, 0, "x.prt"}};
  for (const auto& c : cases) {
    EXPECT_EQ(build_full_path_a(c.host, c.device, c.folder, "x", "prt", c.version, path), 0);
    EXPECT_STREQ(path, c.path);
  }
  // A name that is too long gives a failure and an empty result, so that the path of the last case
  // can't be taken for the new one.
  EXPECT_NE(
      build_full_path_a(nullptr, nullptr, nullptr, std::string(260, 'a').c_str(), nullptr, 0, path),
      0);
  EXPECT_STREQ(path, "");
  EXPECT_EQ(build_full_path_a("", "", "", "x", "", 0, nullptr), 3);
}

TEST(ModelNames, FamiliesInBuffers) {
  const std::u16string longName(81, 'a'), longGeneric(32, 'g');
  // A plain name counts as the generic, with an empty instance. Brackets only mean a family if the
  // name ends after them and the generic isn't too long; otherwise they are ordinary characters.
  // With status 100 the name stays empty, but the extension is still filled in.
  const struct {
    std::u16string name;
    int32_t status;
    std::string folder, instance, generic, ext, version;
  } cases[] = {
      {u"abc", 0, "", "", "abc", "", ""},
      {u"d\\inst<gen>.prt.3", 0, "d\\", "inst", "gen", "prt", "3"},
      {u"inst<gen>x.prt", 0, "", "", "inst<gen>x", "prt", ""},
      {u"i<" + longGeneric + u">.prt", 0, "", "", "i<" + std::string(32, 'g') + ">", "prt", ""},
      {longName, 100, "", "", "", "", ""},
      {longName + u".prt", 100, "", "", "", "prt", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(plat::ToUtf8(c.name));
    pfaText folder, instance, generic, ext, version;
    EXPECT_EQ(parse_family_filename_buffer(c.name.c_str(), folder, instance, generic, ext, version),
              c.status);
    EXPECT_EQ(narrow(folder), c.folder);
    EXPECT_EQ(narrow(instance), c.instance);
    EXPECT_EQ(narrow(generic), c.generic);
    EXPECT_EQ(narrow(ext), c.ext);
    EXPECT_EQ(narrow(version), c.version);
  }
  pfaText name;
  // The same 81 characters that parse_family_filename_buffer refuses are accepted here.
  EXPECT_EQ(parse_filename_xbuffer(longName.c_str(), nullptr, name, nullptr, nullptr), 0);
}

TEST(ModelNames, APartMayReplaceTheWholeName) {
  // The buffer that holds the source also receives a part of it, so the functions must finish
  // reading before they write. The results "a", "a" and "b" are checked together.
  pfaText file = u"d\\a.prt.3", instance = u"d\\a<b>.prt.3", generic = u"d\\a<b>.prt.3";
  EXPECT_EQ(parse_filename_buffer(file, nullptr, file, nullptr, nullptr), 0);
  EXPECT_EQ(parse_family_filename_buffer(instance, nullptr, instance, nullptr, nullptr, nullptr),
            0);
  EXPECT_EQ(parse_model_name(generic, nullptr, nullptr, generic, nullptr, nullptr), 0);
  EXPECT_EQ(narrow(file) + narrow(instance) + narrow(generic), "aab");
}

TEST(ModelNames, OnlySomeTypesHaveFamilies) {
  pfaText generic, ext;
  int32_t version;
  EXPECT_EQ(parse_model_name(u"a<b>.prt.2", nullptr, nullptr, generic, ext, &version), 0);
  EXPECT_EQ(narrow(generic) + std::to_string(version), "b2");
  // The extension txt has no families, so the brackets make the name unreadable instead of being
  // split.
  EXPECT_EQ(parse_model_name(u"a<b>.txt", nullptr, nullptr, generic, ext, &version),
            BTK_NAME_NOT_PARSED);
  EXPECT_EQ(parse_model_name(u"a.abcd", nullptr, nullptr, generic, ext, &version),
            BTK_NAME_PART_TOO_LONG);
  // The extension of four characters is an error only if the caller asks for it.
  EXPECT_EQ(parse_model_name(u"a.abcd", nullptr, nullptr, generic, nullptr, &version), 0);
  EXPECT_EQ(
      parse_model_name(std::u16string(32, 'a').c_str(), nullptr, nullptr, generic, ext, nullptr),
      BTK_NAME_PART_TOO_LONG);
  EXPECT_EQ(parse_model_name(nullptr, nullptr, nullptr, generic, ext, nullptr), BTK_NAME_MISSING);
  // One function gives the instance "a" alone; the other puts the generic "b" in place of "a<b>"
  // and keeps folder, extension and version.
  EXPECT_EQ(model_name_from_file_name(u"d\\a<b>.prt", generic), 0);
  EXPECT_EQ(narrow(generic), "a");
  EXPECT_EQ(generic_model_file_name(u"d\\a<b>.prt.2", generic), 0);
  EXPECT_EQ(narrow(generic), "d\\b.prt.2");
  EXPECT_NE(generic_model_file_name((u"d\\" + std::u16string(90, 'a') + u".prt").c_str(), generic),
            0);
  EXPECT_EQ(narrow(generic), "");
}

TEST(ModelNames, TextsOfTheThread) {
  const char16_t *folder, *instance, *generic, *ext, *version;
  // These functions hand out pointers to the parts instead of filling buffers, and the texts are
  // compared before the next call.
  EXPECT_EQ(parse_filename(u"dir\\a.prt.3", &folder, &generic, &ext, &version), 0);
  EXPECT_EQ(narrow(folder) + narrow(generic) + narrow(ext) + narrow(version), "dir\\aprt3");
  EXPECT_EQ(parse_filename(std::u16string(261, 'a').c_str(), &folder, &generic, &ext, &version),
            BTK_NAME_INVALID);
  EXPECT_EQ(parse_family_name(u"d\\a<b>.prt", &folder, &instance, &generic, &ext, &version), 0);
  // The name has no version, so that pointer is null.
  EXPECT_EQ(narrow(instance) + narrow(generic) + narrow(version), "abnull");
  EXPECT_EQ(parse_family_name(u"a", &folder, &instance, &generic, &ext, &version), 0);
  EXPECT_EQ(narrow(instance) + narrow(generic), "nulla");
  // A closing bracket before the opening one is refused, not taken as part of the name.
  EXPECT_EQ(parse_family_name(u"a>b<c>", &folder, &instance, &generic, &ext, &version),
            BTK_NAME_INVALID);

  pfaText name;
  EXPECT_EQ(build_family_name(u"d", u"a", u"b", u"prt", u"2", name), 0);
  EXPECT_EQ(narrow(name), "d\\a<b>.prt.2");
  // If instance and generic are the same, the name is written without brackets.
  build_family_name_for_type(u"a", u"a", OBJ_TYPE_PART, name);
  EXPECT_EQ(narrow(name), "a.prt");
  // Each part is below 260 characters, but 200 and 60 together with the brackets are not.
  EXPECT_EQ(build_family_model_name(std::u16string(200, 'a').c_str(),
                                    std::u16string(60, 'b').c_str(), name),
            BTK_NAME_PART_TOO_LONG);
  EXPECT_EQ(narrow(name), "");
}

TEST(FileQuestions, OfNamesAndRecords) {
  const TestFolder folder;
  const std::string place = "C:" + folder.path;
  std::ofstream(folder.path + "bolt.prt") << "text";
  std::ofstream(folder.path + "nut.prt.1");
  std::ofstream(folder.path + "nut.prt.2");
  const auto has = [&](const char* name) { return file_exists_not_dir((place + name).c_str()); };
  // "bolt" finds bolt.prt because its extension is missing, while "bol" shows that the name itself
  // must match in full.
  EXPECT_TRUE(has("bolt") && has("bolt.prt") && !has("bol"));
  // Without its last separator, the path names the folder itself, which exists but doesn't count
  // as a file.
  EXPECT_FALSE(file_exists_not_dir(place.substr(0, place.size() - 1).c_str()));

  const pfaOwner file(pfa_alloc_parsed((place + "bolt.prt.1").c_str()));
  EXPECT_TRUE(pfa_exists_or_unversioned(file.get()));
  EXPECT_EQ(file->version, 0);
  int64_t size = -1;
  EXPECT_TRUE(file_fits_in_dir(file.get(), &size));

  const std::u16string nut = plat::ToUtf16(place + "NUT.PRT");
  // The name is in upper case and has no version. The file found is nut.prt.2, the newest, and
  // nut.prt.1 must survive.
  EXPECT_EQ(delete_file_latest(nut.c_str()), 0);
  EXPECT_TRUE(has("nut.prt.1") && !has("nut.prt.2"));
  // The exact form doesn't look for versions, and there is no file nut.prt, so it must fail and
  // delete nothing.
  EXPECT_NE(delete_file_exact(nut.c_str()), 0);
  EXPECT_TRUE(has("nut.prt.1"));

  std::string longName = folder.path;
  // Two folder names of 130 characters bring the path beyond the limit of try_open_for_read
  // although the file exists. `found` has room for a single unit, so the refusal must come before
  // the name is copied.
  for (int i = 0; i < 2; i++) longName.append(130, 'a').append("/");
  std::filesystem::create_directories(longName);
  std::ofstream(longName + "f");
  char16_t found[1];
  EXPECT_EQ(try_open_for_read(plat::ToUtf16(longName + "f").c_str(), found), nullptr);

  // Sizes are rounded down: 1572864 bytes are 1.5 times 1048576 and give 1. Gbytes is the largest
  // unit, so 5 times 1024 of them are shown as 5120.
  const std::pair<uint64_t, const char*> sizes[] = {{1023, "1023 bytes"},
                                                    {1024, "1 Kbytes"},
                                                    {1572864, "1 Mbytes"},
                                                    {uint64_t{5} << 40, "5120 Gbytes"}};
  for (const auto& [bytes, text] : sizes) {
    char buffer[40];
    size_text(bytes, buffer);
    EXPECT_STREQ(buffer, text);
  }
}

TEST(FileQuestions, DeleteWhatIsSpeltSo) {
  // Both files exist side by side, which needs a file system that tells upper from lower case. The
  // first must go and the second must stay. The names with "$HOME" and "$PWD" check that a "$" is
  // taken as it is written.
  const struct {
    const char *name, *other;
    int32_t (*remove)(const char16_t*);
  } cases[] = {
      {"README.TXT", "readme.txt", delete_file_exact},
      {"Bolt.PRT", "bolt.prt", delete_file_exact},
      {"a$HOME", "a", delete_file_exact},
      {"Nut.prt.2", "nut.prt.2", delete_file_exact},
      {"$PWD.prt.2", "nut.prt.3", delete_file_latest},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TestFolder folder;
    folder.write(c.name, "");
    folder.write(c.other, "");
    // delete_file_latest has to find version 2 by itself, so it gets the name without a version.
    const std::string name = c.remove == delete_file_latest ? "$PWD.prt" : c.name;
    EXPECT_EQ(c.remove(plat::ToUtf16("C:" + folder.path + name).c_str()), 0);
    EXPECT_FALSE(folder.has(c.name));
    EXPECT_TRUE(folder.has(c.other));
  }
}

}  // namespace
