#include "toolkit/files/services/files_by_name.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "platform/plat/env.h"
#include "toolkit/files/folders/test_records.h"
#include "toolkit/files/services/folders_by_name.h"
#include "toolkit/files/services/versions_by_name.h"
#include "toolkit/files/stream.h"
#include "toolkit/paths/file_operations.h"

namespace {

namespace fs = std::filesystem;

using Tree = std::map<std::string, std::string>;

class ByName : public testing::Test {
 protected:
  std::string narrow(const std::string& name) const { return "C:" + folder.path + name; }
  std::u16string wide(const std::string& name) const { return plat::ToUtf16(narrow(name)); }

  // Creates files whose contents are their own names.
  void fill(const std::vector<std::string>& names) const {
    for (const std::string& name : names) folder.write(name, name);
  }

  const TestFolder folder;
};

// ---- Files

TEST_F(ByName, FilesAreRenamedWithTheirVersions) {
  const struct {
    const char* what;
    std::vector<std::string> files;
    const char *from, *to;
    Tree left;  // the files afterwards; empty if the function fails and changes nothing
  } cases[] = {
      {"all",
       {"a.prt.1", "a.prt.3", "a.prt", "ab.prt.1"},
       "a.prt.*",
       "b.prt",
       {{"a.prt", "a.prt"},
        {"b.prt.1", "a.prt.1"},
        {"b.prt.3", "a.prt.3"},
        {"ab.prt.1", "ab.prt.1"}}},
      {"one without a number", {"a.prt"}, "a.prt.*", "b.prt.7", {{"b.prt.1", "a.prt"}}},
      {"to a name without an extension", {"a.prt.2"}, "a.prt.*", "b", {{"b.2", "a.prt.2"}}},
      {"with more dots", {"a.x.prt.2"}, "a.x.prt.*", "b.y.prt", {{"b.y.prt.2", "a.x.prt.2"}}},
      {"a single one",
       {"a.prt.1", "a.prt.2"},
       "a.prt.2",
       "b.prt.2",
       {{"a.prt.1", "a.prt.1"}, {"b.prt.2", "a.prt.2"}}},
      {"in a folder with dots",
       {"o.l.d/a.prt.1"},
       "o.l.d\\a.prt.*",
       "o.l.d\\b.prt",
       {{"o.l.d/", ""}, {"o.l.d/b.prt.1", "a.prt.1"}}},
      {"nothing", {"c.prt.1"}, "a.prt.*", "b.prt", {{"c.prt.1", "c.prt.1"}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const TestFolder place;
    for (const std::string& name : c.files) place.write(name, fs::path(name).filename());
    const Tree before = treeAt(place.path);
    const std::u16string start = plat::ToUtf16("C:" + place.path);
    const int32_t answer =
        File_rename((start + plat::ToUtf16(c.from)).c_str(), (start + plat::ToUtf16(c.to)).c_str());
    EXPECT_EQ(treeAt(place.path), c.left);
    EXPECT_EQ(answer, before != c.left);
  }
  const std::u16string tooLong(257, u'a');
  testing::internal::CaptureStdout();
  EXPECT_EQ(File_rename(tooLong.c_str(), u"b"), 0);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "File_rename: invalid filenames :\n " + std::string(257, 'a') + " \n b\n");
}

TEST_F(ByName, FilesAreCopiedAndDeletedAsTheyAreSpelt) {
  fill({"Bolt.PRT", "bolt.prt", "a.prt"});
  EXPECT_EQ(copy_file_by_name_w(wide("Bolt.PRT").c_str(), wide("copy").c_str()), 1);
  EXPECT_EQ(folder.read("copy"), "Bolt.PRT");
  EXPECT_EQ(copy_file_by_name_w(wide("a.prt.1").c_str(), wide("first").c_str()), 1);
  EXPECT_EQ(folder.read("first"), "a.prt");
  EXPECT_EQ(copy_file_by_name_w(wide("none").c_str(), wide("first").c_str()), 0);
  delete_file_by_name_w(wide("Bolt.PRT").c_str());
  delete_file_by_name_w(wide("a").c_str());
  EXPECT_EQ(move_file_by_name(narrow("bolt.prt").c_str(), narrow("first").c_str()), 0);
  EXPECT_EQ(treeAt(folder.path),
            (Tree{{"a.prt", "a.prt"}, {"copy", "Bolt.PRT"}, {"first", "bolt.prt"}}));
  EXPECT_EQ(move_file_by_name(narrow("none").c_str(), narrow("first").c_str()), PFA_E_NOT_FOUND);
  EXPECT_EQ(move_file_by_name(nullptr, "a"), PFA_E_INVALID_INPUT);
  folder.write("d/a", "");
  EXPECT_EQ(move_file_by_name(narrow("d").c_str(), narrow("e").c_str()), PFA_E_NOT_VALID);
}

// Names with a '$' can come from a listing.
TEST_F(ByName, ADollarMayBePartOfAName) {
  plat::PutEnv("BY_NAME_TEST=x");
  fill({"a$BY_NAME_TEST", "ax", "b$BY_NAME_TEST.prt.4"});
  EXPECT_EQ(copy_file_by_name_w(wide("a$BY_NAME_TEST").c_str(), wide("copy").c_str()), 1);
  EXPECT_EQ(folder.read("copy"), "a$BY_NAME_TEST");
  delete_file_by_name_w(wide("a$BY_NAME_TEST").c_str());
  EXPECT_FALSE(folder.has("a$BY_NAME_TEST"));
  EXPECT_TRUE(folder.has("ax"));
  EXPECT_EQ(zem_get_highest_version(wide("b$BY_NAME_TEST.prt").c_str()), 4);
  plat::PutEnv("BY_NAME_TEST=");
}

TEST_F(ByName, FilesTellWhetherTheyMayBeWritten) {
  fill({"a.prt"});
  const std::u16string name = wide("A.prt");
  EXPECT_EQ(set_file_writable_w(name.c_str(), false), 0);
  EXPECT_EQ(wfile_access(name.c_str(), 0), 0);
  EXPECT_EQ(wfile_access(name.c_str(), 2), -1);
  EXPECT_EQ(file_access_a(narrow("a.prt").c_str(), 2), 0);
  EXPECT_EQ(set_file_writable_w(name.c_str(), true), 0);
  EXPECT_EQ(wfile_access(name.c_str(), 6), 0);
  EXPECT_TRUE(file_exists_w(name.c_str()));
  EXPECT_FALSE(file_exists_w(wide("none").c_str()) || file_exists_w(u""));
  EXPECT_EQ(file_is_local_w(name.c_str()), 1);

  struct stat info;
  stat((folder.path + "a.prt").c_str(), &info);
  int64_t modified = 0;
  int32_t changed = 7;
  EXPECT_EQ(file_mtime_w(name.c_str(), &modified), 1);
  EXPECT_EQ(modified, info.st_mtime);
  EXPECT_EQ(file_ctime_w(wide("none").c_str(), &changed), 0);
  EXPECT_EQ(changed, 7);
}

TEST_F(ByName, TheCopyOfAReadFileGoes) {
  fill({"a", "copy"});
  for (const char* mode : {"w", "r"}) {
    EXPECT_TRUE(folder.has("copy"));
    pfaOwner file = fileAt(folder.path + "a");
    ASSERT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "r"), 0);
    EXPECT_EQ(close_and_drop_copy(file.get(), wide("a").c_str(), mode, wide("copy").c_str()), 0);
  }
  EXPECT_EQ(treeAt(folder.path), (Tree{{"a", "a"}}));
}

TEST(Names, GetAnotherExtension) {
  pfaText full = {};
  EXPECT_EQ(full_name_with_ext_w(u"C:\\D\\a.prt.3", u"drw", full), 0);
  EXPECT_EQ(plat::ToUtf8(full), "C:\\D\\a.drw");
  const std::u16string tooLong = u"C:\\" + std::u16string(254, u'a');
  EXPECT_NE(full_name_with_ext_w(tooLong.c_str(), u"drw", full), 0);
  EXPECT_EQ(full_name_with_ext_w(nullptr, u"drw", full), 92);

  const auto named = [&](const char16_t* name) {
    const pfaOwner file(pfa_with_default_ext(name, u"drw", true));
    EXPECT_EQ(pfa_get_full_wname(file.get(), full), 0);
    return plat::ToUtf8(full);
  };
  EXPECT_EQ(named(u"C:\\a.prt.3"), "C:\\a.prt");
  EXPECT_EQ(named(u"C:\\a"), "C:\\a.drw");

  EXPECT_EQ(lower_base_name_w(u"C:\\Dir\\Name.TXT", full), 1);
  EXPECT_EQ(plat::ToUtf8(full), "C:\\Dir\\name.txt");
}

TEST(Names, AreRootedByBackslashes) {
  const struct {
    const char16_t* path;
    bool isRooted;
  } cases[] = {{u"c:\\x", true}, {u"  \\x", true}, {u"c:x", false},
               {u"x\\y", false}, {u"/x", false},   {u"", false}};
  for (const auto& c : cases) EXPECT_EQ(path_is_rooted_w(c.path), c.isRooted);
}

// ---- Folders

TEST_F(ByName, FoldersTakeThePlaceOfOthers) {
  fill({"new/a", "old/b", "old/in/c"});
  const auto move = [this](const char* from, const char* to) {
    return move_dir_by_name(narrow(from).c_str(), narrow(to).c_str());
  };
  const Tree before = treeAt(folder.path);
  EXPECT_EQ(move("none", "old"), PFA_E_NOT_FOUND);
  EXPECT_NE(move("old", "old"), 0);
  EXPECT_NE(move("old/in", "old"), 0);
  EXPECT_NE(move("old", "old/in"), 0);
  chmod((folder.path + "old/b").c_str(), 0400);
  EXPECT_NE(move("new", "old"), 0);  // read-only files aren't deleted
  EXPECT_EQ(treeAt(folder.path), before);

  chmod((folder.path + "old/b").c_str(), 0600);
  EXPECT_EQ(move("new", "old"), 0);
  EXPECT_EQ(move("old", "free"), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"free/", ""}, {"free/a", "new/a"}}));
}

TEST_F(ByName, FoldersAreRemovedOrEmptied) {
  fill({"d/a", "d/in/b"});
  EXPECT_EQ(remove_dir_by_name(narrow("d").c_str(), false, false), 0);
  EXPECT_EQ(empty_dir_by_name_w(wide("d").c_str(), false), 1);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"d/", ""}}));
  EXPECT_EQ(remove_dir_tree_w(wide("d").c_str(), false), 1);
  EXPECT_EQ(remove_dir_tree(narrow("d").c_str(), false), 0);
  EXPECT_FALSE(folder.has("d"));
}

TEST_F(ByName, FoldersAreMadeLikeTheirParents) {
  fill({"d/a"});
  EXPECT_EQ(make_dir_like_parent_w(wide("d\\new").c_str(), false), 1);
  EXPECT_EQ(make_dir_like_parent_w(wide("d\\new").c_str(), false), 0);  // the folder exists already
  EXPECT_EQ(make_dir_like_parent_w(wide("none\\new").c_str(), false), 0);
  chmod((folder.path + "d").c_str(), 0555);
  EXPECT_EQ(make_dir_like_parent_w(wide("d\\other").c_str(), true), 1);
  EXPECT_EQ(fs::status(folder.path + "d").permissions(), fs::perms{0555});
  EXPECT_EQ(fs::status(folder.path + "d/other").permissions() & fs::perms{0222}, fs::perms{0});
  for (const mode_t mode : {0700, 0775}) {
    chmod((folder.path + "d").c_str(), mode);
    const std::string name = std::to_string(mode);
    EXPECT_EQ(make_dir_like_parent_w(wide("d\\" + name).c_str(), false), 1);
    EXPECT_EQ(permissionsOf(folder.path + "d/" + name), mode);
  }
}

TEST_F(ByName, FoldersAreToldFromFiles) {
  fill({"d/a"});
  EXPECT_EQ(path_kind_w(wide("d").c_str()), BTK_ENTRY_FOLDER);
  EXPECT_EQ(path_kind_w(wide("d\\a").c_str()), BTK_ENTRY_FILE);
  EXPECT_EQ(path_kind_w(wide("none").c_str()), BTK_ENTRY_MISSING);
  EXPECT_EQ(btk_path_kind("C:\\none"), BTK_PATH_DRIVE);  // tells only the form of the name
  EXPECT_EQ(wpath_is_directory(wide("d\\").c_str()), 1);
  EXPECT_FALSE(path_is_directory(narrow("d/a").c_str()));
  EXPECT_FALSE(path_is_directory(""));
  EXPECT_TRUE(name_is_dir_w(u"none\\"));
  EXPECT_TRUE(name_in_dir_is_dir_w(wide("").c_str(), u"d"));
  EXPECT_FALSE(name_in_dir_is_dir_w(wide("d").c_str(), u"a"));
  EXPECT_TRUE(dir_is_writable_w(wide("d").c_str()));
  EXPECT_FALSE(dir_is_writable_w(wide("none").c_str()));
}

TEST(Names, LieInFolders) {
  const std::u16string tooLong(250, u'a');
  const struct {
    const char16_t *file, *dir, *below;
    int32_t status;
    const char* full;
  } cases[] = {
      {u"x.txt", u"C:\\d", u"a%b", 0, "C:\\d\\a\\b\\x.txt"},
      {u"x.txt", u"C:\\d\\", u"%a", 0, "C:\\d\\a\\x.txt"},
      {u"", u"C:\\d", nullptr, 0, "C:\\d\\"},
      {u"x.txt", u"C:\\d", u"..%..%..", 100, ""},
      {tooLong.c_str(), u"C:\\directory", u"", 100, ""},
      {u"x.txt", nullptr, u"", 92, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.full);
    pfaText full;
    EXPECT_EQ(name_in_dir_w(c.file, c.dir, c.below, full), c.status);
    EXPECT_EQ(plat::ToUtf8(full), c.full);
  }
  pfaText folder = u"C:\\a\\";
  EXPECT_EQ(name_in_dir_w(nullptr, folder, u"b", folder), 0);
  EXPECT_EQ(plat::ToUtf8(folder), "C:\\a\\b\\");
}

}  // namespace
