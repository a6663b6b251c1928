// Copying, moving and removing whole trees, and leaving everything outside of them untouched.
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/folders/test_records.h"
#include "toolkit/files/host.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/test_location.h"

namespace {

namespace fs = std::filesystem;

using Tree = std::map<std::string, std::string>;

TEST(pfaTrees, AreCopiedWithLinksAndNamesAsTheyAre) {
  const TestFolder folder;
  folder.write("from/Bolt.PRT", "upper");
  folder.write("from/bolt.prt", "lower");
  folder.write("from/sub/a|b", "bar");
  folder.write("outside/x", "x");
  // The target is relative to the folder that holds the link, so this one leads to `outside`. The
  // copy in new/to keeps the text "../outside", which leads nowhere there. treeAt compares the
  // text of links and doesn't enter them, so the trees still count as equal.
  fs::create_directory_symlink("../outside", folder.path + "from/link");
  fs::create_symlink("nowhere", folder.path + "from/dead");
  const pfaOwner from = dirAt(folder.path + "from");
  // Neither `to` nor its parent `new` exists, so copyAll makes the parent first and `to` itself
  // becomes the copy.
  EXPECT_EQ(pfa_copy_dir(from.get(), dirAt(folder.path + "new/to").get()), 0);
  EXPECT_EQ(treeAt(folder.path + "new/to/"), treeAt(folder.path + "from/"));

  // Now `new` exists, so findTarget puts the copy into it under the old name, as new/from. The
  // same call again finds new/from taken and fails.
  EXPECT_EQ(pfa_copy_dir(from.get(), dirAt(folder.path + "new").get()), 0);
  EXPECT_EQ(treeAt(folder.path + "new/from/"), treeAt(folder.path + "from/"));
  EXPECT_EQ(pfa_copy_dir(from.get(), dirAt(folder.path + "new").get()), PFA_E_EXIST);
}

TEST(pfaTrees, FoldersThatDifferInCaseAreTwo) {
  const TestFolder folder;
  // If the two names were taken for one, the copy would lack a folder, and one `x` would be lost.
  // The different contents also reveal a mix-up between the two.
  folder.write("from/UP.DIR/x", "upper");
  folder.write("from/up.dir/x", "lower");
  const pfaOwner from = dirAt(folder.path + "from");
  EXPECT_EQ(pfa_copy_dir(from.get(), dirAt(folder.path + "to").get()), 0);
  EXPECT_EQ(treeAt(folder.path + "to/"), treeAt(folder.path + "from/"));
}

TEST(pfaTrees, CopiesAreOpenToTheSameUsers) {
  const TestFolder folder;
  // 0500 lets nobody write, so the copy gets its final mode only after its contents are in place.
  // 02770 has the set-group-ID bit, which permissionsOf keeps because it masks with 07777.
  for (const mode_t mode : {0700, 0755, 0500, 02770}) {
    SCOPED_TRACE(mode);
    const std::string name = folder.path + std::to_string(mode);
    fs::create_directories(name + "/sub");
    chmod((name + "/sub").c_str(), mode);
    chmod(name.c_str(), mode);
    EXPECT_EQ(pfa_copy_dir(dirAt(name).get(), dirAt(name + "copy").get()), 0);
    EXPECT_EQ(permissionsOf(name + "copy"), mode);
    EXPECT_EQ(permissionsOf(name + "copy/sub"), mode);
    // With 0500, `sub` couldn't be removed from its parent. `sub` itself can keep its mode, since
    // it is empty.
    chmod(name.c_str(), 0700);  // so that the test folder can be removed
    chmod((name + "copy").c_str(), 0700);
  }
}

// ---- To another disk

// While this object exists, moving something to its folder `far/` fails as if it were on another
// disk.
class OtherDisk {
 public:
  // The order matters: the current function has to be saved before put() replaces it, and path_
  // has to be set before move() can be called.
  explicit OtherDisk(const TestFolder& folder) : path(folder.path + "far/") {
    fs::create_directory(path);
    pfaloc_get_func_low(PFA_STD_FILESYSTEM, PfaMoveDir, kCall, &rename_);
    path_ = path;
    put(pfaFunctionOf<PfaMoveDir, move>());
  }
  ~OtherDisk() { put(rename_); }
  OtherDisk(const OtherDisk&) = delete;

  const std::string path;

 private:
  static constexpr int32_t kCall = kPfaMethods[PfaMoveDir].call;
  // The registered function is a plain pointer without an object, so its data is static. Only one
  // OtherDisk may exist at a time: a second one would save move() as the original, and move()
  // would then call itself without end.
  static inline pfaFunction rename_ = nullptr;
  static inline std::string path_;

  static void put(pfaFunction function) {
    pfa_loc_register_append(PFA_STD_FILESYSTEM);
    pfa_loc_method_register(PFA_STD_FILESYSTEM, PfaMoveDir, kCall, function);
    pfa_loc_register_setup(0);
  }
  // Refuses a move when exactly one side is below `far/`, as from `from` to `far/to`.
  // PFA_E_NOT_ALLOWED is a status that isUnable accepts, so the caller copies instead. Renaming
  // `from` to a temporary name beside it stays on one side and reaches the real function.
  static int32_t move(pfa* from, pfa* to) {
    const auto isFar = [](pfa* dir) { return pfafs_new_path(dir).starts_with(path_); };
    if (isFar(from) != isFar(to)) return PFA_E_NOT_ALLOWED;
    return reinterpret_cast<int32_t (*)(void*, void*)>(rename_)(from, to);
  }
};

// Another process that saves files while a folder is being copied.
std::string gBusyFolder;
// Adds one file and overwrites another at every call. Once removeMoved has renamed the folder, the
// path no longer exists, so both streams fail to open and nothing more is written.
int32_t saveMore(int32_t, void*, pfa*, pfa*) {
  std::ofstream(gBusyFolder + "sub/late") << "late";
  std::ofstream(gBusyFolder + "early") << "changed";
  return 0;
}

TEST(pfaTrees, AMoveToAnotherDiskTakesWhatOthersSaveMeanwhile) {
  const TestFolder folder;
  const OtherDisk disk(folder);
  folder.write("from/early", "early");
  folder.write("from/sub/x", "x");
  // The mode of `sub` has to survive the copying, which the last check of this test confirms.
  chmod((folder.path + "from/sub").c_str(), 0700);
  gBusyFolder = folder.path + "from/";
  const int32_t key = pfa_notification_key();
  const int32_t listener = zem_notification_add(
      key, PFA_COPIED_FILE, reinterpret_cast<btkFunction*>(saveMore), nullptr, nullptr);
  // The refused rename leads to copyForMove, during which the listener writes. Then removeMoved
  // sets `from` aside, and copyChanges fetches `late` and the new contents of `early` before
  // anything is removed.
  const int32_t status =
      pfa_move_dir(dirAt(folder.path + "from").get(), dirAt(disk.path + "to").get());
  zem_notification_remove_id(key, PFA_COPIED_FILE, listener);
  EXPECT_EQ(status, 0);
  // The whole test folder is compared, so a leftover `from` or a folder with a temporary name
  // would show up too.
  EXPECT_EQ(treeAt(folder.path), (Tree{{"far/", ""},
                                       {"far/to/", ""},
                                       {"far/to/early", "changed"},
                                       {"far/to/sub/", ""},
                                       {"far/to/sub/late", "late"},
                                       {"far/to/sub/x", "x"}}));
  EXPECT_EQ(permissionsOf(disk.path + "to/sub"), 0700U);
}

TEST(pfaTrees, ALinkMovesToAnotherDiskAsALink) {
  const TestFolder folder;
  const OtherDisk disk(folder);
  folder.write("d/x", "precious");
  // The target is an absolute path, so the link still leads to `d` after it has moved to another
  // folder.
  fs::create_directory_symlink(folder.path + "d", folder.path + "link");
  EXPECT_EQ(pfa_move_dir(dirAt(folder.path + "link").get(), dirAt(disk.path + "to").get()), 0);
  EXPECT_EQ(
      treeAt(folder.path),
      (Tree{{"d/", ""}, {"d/x", "precious"}, {"far/", ""}, {"far/to", "-> " + folder.path + "d"}}));
}

// Checks, as a listener during the replacement, that the old folder exists until the new one is
// complete.
int32_t checkOld(int32_t, void* tree, pfa*, pfa*) {
  // Here the new folder is still being copied under a temporary name beside `to`, so `to` must
  // hold exactly the old files.
  EXPECT_EQ(treeAt(*static_cast<const std::string*>(tree)),
            (Tree{{"old", "old"}, {"sub/", ""}, {"sub/old", "old"}}));
  return 0;
}

TEST(pfaTrees, TakeThePlaceOfOthers) {
  const TestFolder folder;
  const OtherDisk disk(folder);
  std::string target = folder.path + "to/";
  const int32_t key = pfa_notification_key();
  const int32_t listener = zem_notification_add(
      key, PFA_COPIED_FILE, reinterpret_cast<btkFunction*>(checkOld), &target, nullptr);
  // In the first round `from` is on the same side as `to` and is only renamed, so no file is
  // copied. In the second it lies in `far/`, so it is copied, and checkOld runs.
  for (const std::string& place : {folder.path, disk.path}) {
    SCOPED_TRACE(place);
    folder.write("to/old", "old");
    folder.write("to/sub/old", "old");
    fs::create_directory(place + "from");
    std::ofstream(place + "from/new") << "new";
    EXPECT_EQ(pfa_replace_dir(dirAt(place + "from").get(), dirAt(folder.path + "to").get()), 0);
    EXPECT_EQ(treeAt(folder.path), (Tree{{"far/", ""}, {"to/", ""}, {"to/new", "new"}}));
    // Otherwise `new` would be among the old files of the second round, and checkOld would fail.
    fs::remove(target + "new");
  }
  zem_notification_remove_id(key, PFA_COPIED_FILE, listener);
}

TEST(pfaTrees, DontTakeThePlaceOfThemselvesNorOfWhatMustStay) {
  const TestFolder folder;
  folder.write("d/sub/x", "precious");
  folder.write("Keep/x", "x");
  folder.write("locked/x", "x");
  chmod((folder.path + "locked/x").c_str(), 0444);
  fs::create_directory_symlink("d", folder.path + "link");
  const Tree before = treeAt(folder.path);
  // The first two cases are refused because liesIn follows the link to the real folder. `keep`
  // differs from the existing `Keep` in case, so it isn't the folder to replace. `locked` contains
  // a read-only file, which mayGo doesn't unlock. `d/sub/x` is a file under a folder record.
  const struct {
    const char *from, *to;
    int32_t status;
  } cases[] = {{"link", "d", PFA_E_NOT_ALLOWED},  {"d", "link", PFA_E_NOT_ALLOWED},
               {"d", "d", PFA_E_NOT_ALLOWED},     {"d/sub", "d", PFA_E_NOT_ALLOWED},
               {"d", "d/sub", PFA_E_NOT_ALLOWED}, {"d", "keep", PFA_E_EXIST},
               {"d", "locked", PFA_E_NO_ACCESS},  {"d/sub/x", "Keep", PFA_E_NOT_VALID}};
  for (const auto& c : cases) {
    const pfaOwner from = dirAt(folder.path + c.from);
    EXPECT_EQ(pfa_replace_dir(from.get(), dirAt(folder.path + c.to).get()), c.status)
        << c.from << " to " << c.to;
  }
  EXPECT_EQ(treeAt(folder.path), before);
}

TEST(pfaTrees, DontGoIntoThemselves) {
  const TestFolder folder;
  folder.write("a/b/x", "");
  fs::create_directory_symlink("a/b", folder.path + "link");
  const Tree before = treeAt(folder.path);
  const pfaOwner from = dirAt(folder.path + "a");
  // What counts is the folder that would receive the copy. For `a` that is `a` itself, since the
  // target would be a/a. For a/b and a/b/new it is a/b. For `link` it is `link`, whose real place
  // is a/b.
  for (const char* target : {"a", "a/b", "a/b/new", "link"}) {
    SCOPED_TRACE(target);
    EXPECT_EQ(pfa_copy_dir(from.get(), dirAt(folder.path + target).get()), PFA_E_NOT_ALLOWED);
    EXPECT_EQ(pfa_move_dir(from.get(), dirAt(folder.path + target).get()), PFA_E_NOT_ALLOWED);
  }
  EXPECT_EQ(treeAt(folder.path), before);
}

TEST(pfaTrees, AreRemovedWithoutWhatLinksLeadTo) {
  const TestFolder folder;
  folder.write("outside/x", "x");
  folder.write("read only", "");
  folder.write("tree/a/b", "");
  chmod((folder.path + "read only").c_str(), 0444);
  fs::create_directory_symlink("../outside", folder.path + "tree/link");
  // With force, read-only files are made writable before removal. checkEntries skips links, since
  // otherwise the mode of the file outside the tree could change through this one.
  fs::create_symlink("../read only", folder.path + "tree/locked");
  EXPECT_EQ(pfa_delete_dir(dirAt(folder.path + "tree").get(), true, true), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"outside/", ""}, {"outside/x", "x"}, {"read only", ""}}));
  struct stat info;
  stat((folder.path + "read only").c_str(), &info);
  EXPECT_EQ(info.st_mode & 0777, 0444U);

  fs::create_directory_symlink("outside", folder.path + "link");
  // The folder to delete is a link itself, so deleteDir removes just the link, before it looks at
  // permissions or contents.
  EXPECT_EQ(pfa_delete_dir(dirAt(folder.path + "link").get(), true, true), 0);
  EXPECT_TRUE(folder.has("outside/x"));
  EXPECT_FALSE(folder.has("link"));
}

TEST(pfaTrees, OneReadOnlyFileKeepsThemAll) {
  const TestFolder folder;
  folder.write("tree/a", "");
  folder.write("tree/sub/locked", "");
  chmod((folder.path + "tree/sub/locked").c_str(), 0444);
  const Tree before = treeAt(folder.path);
  const pfaOwner dir = dirAt(folder.path + "tree");
  // checkTree goes through the whole tree before the first removal, so `a` survives although only
  // sub/locked is in the way.
  EXPECT_EQ(pfa_delete_dir(dir.get(), true, false), PFA_E_NO_ACCESS);
  EXPECT_EQ(treeAt(folder.path), before);
  EXPECT_NE(pfa_delete_dir(dir.get(), false, true), 0);  // it isn't empty
  // Force makes `locked` writable, and the folder itself stays.
  EXPECT_EQ(pfa_empty_dir(dir.get(), true), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"tree/", ""}}));
}

TEST(pfaTrees, WithNamesTooLongForARecordAreLeftAlone) {
  const TestFolder folder;
  const TestFolder here;
  // The loop ends at 246 or 247 characters. The 27 characters of the longer file name then make
  // 273 or 274, too many for a record.
  std::string deep = folder.path + "tree/";
  while (deep.size() < 246) deep += std::string(std::min<size_t>(60, 246 - deep.size()), 'd') + "/";
  fs::create_directories(deep);
  // The same names also exist in the working folder, so a wrongly shortened path that ended up
  // there would do visible damage.
  for (const std::string& path : {deep, here.path}) {
    std::ofstream(path + "keep.txt") << "x";
    std::ofstream(path + "keep.txt with a longer name") << "x";
  }
  const Tree before = treeAt(folder.path);
  const Tree mine = treeAt(here.path);
  const fs::path folderBefore = fs::current_path();
  fs::current_path(here.path);
  const pfaOwner tree = dirAt(folder.path + "tree");
  // checkTree passes this status on instead of turning it into PFA_E_NO_ACCESS, and nothing has
  // been removed by then.
  EXPECT_EQ(pfa_delete_dir(tree.get(), true, true), PFA_E_NO_SPACE);
  EXPECT_NE(pfa_copy_dir(tree.get(), dirAt(folder.path + "copy").get()), 0);
  // The working folder belongs to the whole process and has to be left before `here` is removed.
  fs::current_path(folderBefore);
  EXPECT_EQ(treeAt(folder.path), before);
  EXPECT_EQ(treeAt(here.path), mine);
}

TEST(pfaTrees, AFailedCopyLeavesNothingAndAFailedMoveEverything) {
  const TestFolder folder;
  folder.write("from/a", std::string(100, 'x'));
  // This file is larger than the 50000 given to FullDisk below, while `a` is smaller. The copy
  // therefore fails after `to` has been created, and copyAll has to remove it again.
  folder.write("from/b", std::string(100000, 'x'));
  const Tree before = treeAt(folder.path);
  const pfaOwner from = dirAt(folder.path + "from");
  const pfaOwner to = dirAt(folder.path + "to");
  {
    const FullDisk disk(50000);
    EXPECT_NE(pfa_copy_dir(from.get(), to.get()), 0);
  }
  EXPECT_EQ(treeAt(folder.path), before);

  // Where the location can't move folders, they are copied and then removed.
  TestLocation location;
  const pfaOwner other(pfa_alloc_parsed(("test:C:" + folder.path + "from/").c_str()));
  const pfaOwner target(pfa_alloc_parsed(("test:C:" + folder.path + "to/").c_str()));
  // Without folder records the moves would fail with PFA_E_NOT_VALID, and the expected failure
  // below would prove nothing.
  ASSERT_TRUE(pfa_is_dir(other.get()) && pfa_is_dir(target.get()));
  // This answer also keeps removeMoved from setting the folder aside, so it removes the original
  // under its own name.
  location.answer(PfaMoveDir, PFA_E_NOT_ALLOWED);
  location.answer(PfaWriteFile, PFA_E_NO_SPACE);
  EXPECT_NE(pfa_move_dir(other.get(), target.get()), 0);
  EXPECT_EQ(treeAt(folder.path), before);
  // Moving is still refused, so this move copies too.
  location.work(PfaWriteFile);
  EXPECT_EQ(pfa_move_dir(other.get(), target.get()), 0);
  EXPECT_EQ(treeAt(folder.path + "to/"),
            (Tree{{"a", before.at("from/a")}, {"b", before.at("from/b")}}));
  EXPECT_FALSE(folder.has("from"));
}

TEST(pfaTrees, AreMovedByTheirNames) {
  const TestFolder folder;
  folder.write("from/x", "x");
  folder.write("there/y", "y");
  const pfaOwner from = dirAt(folder.path + "from");
  const pfaOwner to = dirAt(folder.path + "there");
  ASSERT_EQ(pfa_open_dir(from.get()), 0);
  // `there` exists, so the folder becomes there/from. The move works on a closed copy of the
  // record, then hands the open stream and its flags from `from` to `to`.
  EXPECT_EQ(pfa_move_dir(from.get(), to.get()), 0);
  EXPECT_FALSE(pfa_is_open(from.get()));
  pfaScratch entry;
  EXPECT_EQ(pfa_read_dir_entry(to.get(), &entry), 0);  // the open listing moves to the other record
  EXPECT_EQ(pfa_close(to.get()), 0);
  EXPECT_EQ(treeAt(folder.path),
            (Tree{{"there/", ""}, {"there/from/", ""}, {"there/from/x", "x"}, {"there/y", "y"}}));
  pfaText name;
  // `to` has also taken the name of the real target, there/from, instead of keeping the one it was
  // called with.
  EXPECT_EQ(pfa_get_neutral_location(to.get(), name), 0);
  EXPECT_EQ(plat::ToUtf8(name), "///C" + folder.path + "there/from/");
}

TEST(pfaTrees, SomeFoldersAreNeverRemoved) {
  for (const std::string& path : {std::string("/"), fs::current_path().string()}) {
    // The refusal comes before any access to the disk. Since the call isn't recursive, even a
    // missed refusal couldn't remove a folder that has contents.
    EXPECT_EQ(pfa_delete_dir(dirAt(path).get(), false, false), PFA_E_NOT_ALLOWED) << path;
  }
}

}  // namespace
