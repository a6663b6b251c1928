/*
 * Runs the file and folder operations on real files and checks both the status codes and what is
 * left on the disk. Typically a test fills a TestFolder, makes records for paths in it, calls an
 * operation and compares treeAt(), a map from relative path to contents in which folders end with
 * a slash, with the expected tree. Comparing the whole tree also shows leftovers and files that
 * were changed by mistake. Failures are made with TestLocation, where answer() gives one method a
 * fixed status until work() ends that, or with real permissions, links and a second disk.
 */
#include "toolkit/files/operations.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/test_records.h"
#include "toolkit/files/names/split_name.h"
#include "toolkit/files/stream_tools.h"
#include "toolkit/files/test_location.h"
#include "toolkit/files/test_reports.h"
#include "toolkit/memory/array.h"
#include "toolkit/time/time_records.h"

namespace {

namespace fs = std::filesystem;

using Tree = std::map<std::string, std::string>;

// The bar and the case of the names are the traps here: deleting "a|b" must not touch "a", and
// Bolt.prt.1 is a different file as long as a bolt.prt.* exists.
TEST(pfaFiles, TheNamedOneIsDeletedAndNoOther) {
  const TestFolder folder;
  for (const char* name : {"a", "a|b", "Bolt.prt.1", "bolt.prt.2", "bolt.prt.3"}) {
    folder.write(name, "");
  }
  EXPECT_EQ(pfa_delete_file(fileAt(folder.path + "a|b").get(), PFA_DELETE_NAMED), 0);
  // This record has no version. PFA_DELETE_NAMED therefore looks for a file called exactly
  // bolt.prt and finds none, although versions 2 and 3 exist. PFA_DELETE_NEWEST then takes
  // bolt.prt.3.
  const pfaOwner bolt = fileAt(folder.path + "bolt.prt");
  EXPECT_EQ(pfa_delete_file(bolt.get(), PFA_DELETE_NAMED), PFA_E_NOT_FOUND);
  EXPECT_EQ(pfa_delete_file(bolt.get(), PFA_DELETE_NEWEST), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"Bolt.prt.1", ""}, {"a", ""}, {"bolt.prt.2", ""}}));
  EXPECT_EQ(pfa_delete_file(bolt.get(), PFA_DELETE_ALL), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"Bolt.prt.1", ""}, {"a", ""}}));
  // Now Bolt.prt.1 is the only file that matches, so its case is ignored.
  EXPECT_EQ(pfa_delete_file(bolt.get(), PFA_DELETE_ALL), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"a", ""}}));
}

// On a Linux disk, '|' is a character like others.
TEST(pfaFiles, ANameWithABarStaysWholeInAnotherFolder) {
  const TestFolder folder;
  for (const char* name : {"a", "a|b"}) folder.write(name, "");
  // The name is parsed without a folder and gets one afterwards, so the bar has to survive both
  // steps.
  const pfaOwner file(pfa_alloc_os_path(u"a|b"));
  ASSERT_EQ(pfa_make_abs_in_dir(dirAt(folder.path).get(), file.get()), 0);
  EXPECT_EQ(pfa_delete_file(file.get(), PFA_DELETE_NAMED), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"a", ""}}));
}

TEST(pfaFiles, AreTakenAsTheyAreSpelt) {
  const TestFolder folder;
  // Each file contains its own name, so the trees below show which of them was moved.
  for (const char* name : {"Bolt.PRT", "bolt.prt", "NUT.PRT"}) folder.write(name, name);
  const pfaOwner other = fileAt(folder.path + "other.prt");
  EXPECT_EQ(pfa_move_file(fileAt(folder.path + "Bolt.PRT").get(), other.get()), 0);
  // No file is spelt nut.prt, so NUT.PRT is taken as the only one that matches when case is
  // ignored.
  EXPECT_EQ(pfa_delete_file(fileAt(folder.path + "nut.prt").get(), PFA_DELETE_NAMED), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"bolt.prt", "bolt.prt"}, {"other.prt", "Bolt.PRT"}}));

  // Both spellings exist again. The copy and the move must now replace Bolt.PRT, the exact match,
  // and leave bolt.prt as it is.
  folder.write("Bolt.PRT", "");
  const pfaOwner target = fileAt(folder.path + "Bolt.PRT");
  EXPECT_EQ(pfa_copy_file(true, other.get(), PFA_AS_NAMED, target.get(), PFA_AS_NAMED), 0);
  EXPECT_EQ(folder.read("Bolt.PRT"), "Bolt.PRT");
  folder.write("other.prt", "new");
  EXPECT_EQ(pfa_move_file(other.get(), target.get()), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"Bolt.PRT", "new"}, {"bolt.prt", "bolt.prt"}}));
}

// Unlike nut.prt in the test above, up.txt and the folder keep have no fallback to a name in
// another case. Once up.txt is gone, each operation has to report PFA_E_NOT_FOUND instead of
// taking Up.txt or Keep.
TEST(pfaFiles, OthersThatDifferInCaseAreLeftAlone) {
  const TestFolder folder;
  const Tree mine = {{"Keep/", ""}, {"Keep/x", "x"}, {"Up.txt", "upper"}};
  folder.write("Keep/x", "x");
  folder.write("Up.txt", "upper");
  folder.write("up.txt", "lower");
  const pfaOwner file = fileAt(folder.path + "up.txt");
  EXPECT_EQ(pfa_delete_file(file.get(), PFA_DELETE_NAMED), 0);
  EXPECT_EQ(pfa_delete_file(file.get(), PFA_DELETE_NAMED), PFA_E_NOT_FOUND);
  EXPECT_EQ(pfa_move_file(file.get(), fileAt(folder.path + "b").get()), PFA_E_NOT_FOUND);
  EXPECT_EQ(pfa_rename(file.get(), u"b", PFA_RENAME_NAMED), PFA_E_NOT_FOUND);
  const pfaOwner dir = dirAt(folder.path + "keep");
  EXPECT_EQ(pfa_delete_dir(dir.get(), true, true), PFA_E_NOT_FOUND);
  EXPECT_EQ(pfa_empty_dir(dir.get(), true), PFA_E_NOT_FOUND);
  EXPECT_EQ(pfa_move_dir(dir.get(), dirAt(folder.path + "b").get()), PFA_E_NOT_FOUND);
  EXPECT_EQ(treeAt(folder.path), mine);
}

// Renaming a link over the file it leads to would destroy the only copy of the contents. The move
// has to notice that both names lead to one file and refuse.
TEST(pfaFiles, ALinkDoesntReplaceWhatItLeadsTo) {
  const TestFolder folder;
  folder.write("sub/a", "text");
  fs::create_symlink("sub/a", folder.path + "a");
  // The target of a link is relative to the link's own folder, so sub/b leads to sub/a. Renamed to
  // sub/a, it would lead to itself.
  fs::create_symlink("a", folder.path + "sub/b");
  const Tree before = treeAt(folder.path);
  const pfaOwner link = fileAt(folder.path + "a");
  const pfaOwner file = fileAt(folder.path + "sub/a");
  EXPECT_EQ(pfa_move_file(link.get(), file.get()), PFA_E_NOT_ALLOWED);
  // With a folder as target the file keeps its name, so this is again a move to sub/a.
  EXPECT_EQ(pfa_move_file(link.get(), dirAt(folder.path + "sub").get()), PFA_E_NOT_ALLOWED);
  EXPECT_EQ(pfa_rename(fileAt(folder.path + "sub/b").get(), u"a", PFA_RENAME_NAMED),
            PFA_E_NOT_ALLOWED);
  EXPECT_EQ(treeAt(folder.path), before);
  EXPECT_EQ(pfa_move_file(file.get(), link.get()), 0);  // replaces the link and keeps the contents
  EXPECT_EQ(folder.read("a"), "text");
}

// The record that is to be deleted holds the open stream itself. The deletion is refused and
// doesn't close the stream first.
TEST(pfaFiles, AnOpenOneIsNotDeleted) {
  const TestFolder folder;
  folder.write("a", "");
  const pfaOwner file = fileAt(folder.path + "a");
  ASSERT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "rb"), 0);
  EXPECT_EQ(pfa_delete_file(file.get(), PFA_DELETE_NAMED), PFA_E_NOT_ALLOWED);
  EXPECT_TRUE(folder.has("a"));
}

// A move hands the open stream from the source record to the target record. The source record is
// then closed, but names the new place.
TEST(pfaFiles, AreMovedWithTheirStreams) {
  const TestFolder folder;
  folder.write("a.txt", "text");
  folder.write("sub/x", "");
  const pfaOwner file = fileAt(folder.path + "a.txt");
  const pfaOwner target = fileAt(folder.path + "b.txt");
  // The file is in this folder already, so the move would lead to its own name and is refused.
  EXPECT_EQ(pfa_move_file(file.get(), dirAt(folder.path).get()), PFA_E_NOT_ALLOWED);
  ASSERT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "rb"), 0);
  EXPECT_EQ(pfa_move_file(file.get(), target.get()), 0);
  EXPECT_FALSE(pfa_is_open(file.get()));
  // One byte more than is read, so the text still ends with a zero for EXPECT_STREQ.
  char text[5] = {};
  int32_t count = 0;
  EXPECT_EQ(pfa_read_file(target.get(), 4, &count, text), 0);
  EXPECT_STREQ(text, "text");
  EXPECT_EQ(pfa_close(target.get()), 0);
  // `file` names b.txt since the first move, which is why the result is sub/b.txt. `target` still
  // names the old b.txt and so isn't found below.
  EXPECT_EQ(pfa_move_file(file.get(), dirAt(folder.path + "sub").get()), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"sub/", ""}, {"sub/b.txt", "text"}, {"sub/x", ""}}));
  EXPECT_EQ(pfa_move_file(target.get(), file.get()), PFA_E_NOT_FOUND);
}

// The target record was never given an encoding. It must take over UTF-16 along with the stream,
// or the "a" would be written as a single byte.
TEST(pfaFiles, AreMovedWithTheirEncoding) {
  const TestFolder folder;
  const pfaOwner file = fileAt(folder.path + "a.txt"), target = fileAt(folder.path + "b.txt");
  ASSERT_EQ(pfa_put_encode(file.get(), ENC_UTF16_LE), 0);
  ASSERT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "w"), 0);
  ASSERT_EQ(pfa_move_file(file.get(), target.get()), 0);
  EXPECT_EQ(pfa_fputs(target.get(), "a"), 0);
  EXPECT_EQ(pfa_close(target.get()), 0);
  // The mark FF FE, then "a" as 61 00. The length 4 is needed because the text contains a zero
  // byte.
  EXPECT_EQ(folder.read("b.txt"), std::string("\xFF\xFE\x61\0", 4));
}

// When the rename fails, the move copies the contents and deletes the source only after the copy
// is complete. If the copy fails, its status is returned, the source stays and no unfinished "b"
// is left.
TEST(pfaFiles, AMoveThatCantRenameCopiesFirst) {
  TestLocation location;
  const TestFolder folder;
  folder.write("a", "text");
  const pfaOwner from(pfa_alloc_parsed(("test:C:" + folder.path + "a").c_str()));
  const pfaOwner to(pfa_alloc_parsed(("test:C:" + folder.path + "b").c_str()));
  location.answer(PfaRenameFile, PFA_E_ERROR);
  location.answer(PfaWriteFile, PFA_E_NO_SPACE);
  EXPECT_EQ(pfa_move_file(from.get(), to.get()), PFA_E_NO_SPACE);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"a", "text"}}));
  // Only writing works again. The rename still fails, so this move also has to succeed by copying.
  location.work(PfaWriteFile);
  EXPECT_EQ(pfa_move_file(from.get(), to.get()), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"b", "text"}}));
}

// Both records have the same path and differ only in the host. Code that ignored the host would
// move or change the local file.
TEST(pfaFiles, OnAnotherComputerArentThoseHere) {
  const TestFolder folder;
  folder.write("a", "text");
  const pfaOwner here = fileAt(folder.path + "a"), there = fileAt(folder.path + "a");
  ASSERT_EQ(pfa_put_host(there.get(), u"elsewhere.invalid"), 0);
  EXPECT_EQ(pfa_move_file(there.get(), fileAt(folder.path + "b").get()), PFA_E_NOT_FOUND);
  EXPECT_EQ(pfa_move_file(here.get(), there.get()), PFA_E_NOT_ALLOWED);
  EXPECT_NE(pfa_chmod(there.get(), 0444), 0);
  // pfa_access() returns nonzero for yes and 0 for no, the reverse of access() in POSIX. The file
  // on the other host counts as missing.
  EXPECT_EQ(pfa_access(there.get(), 0), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"a", "text"}}));
  // The mode 0444 would have taken away the owner's write permission, so this bit shows that the
  // local file wasn't changed.
  EXPECT_EQ(permissionsOf(folder.path + "a") & 0200, 0200U);
}

// An open file can follow a rename on one disk, but not a copy to another: the stream would stay
// with the old file. The move is refused, and the stream must remain usable.
TEST(pfaFiles, AnOpenOneStaysOnItsDisk) {
  const TestFolder folder;
  struct stat here, there;
  stat(folder.path.c_str(), &here);
  // Different device numbers mean different disks. Without a second one a plain rename would
  // succeed, and there would be nothing to test.
  if (stat("/dev/shm", &there) != 0 || here.st_dev == there.st_dev) GTEST_SKIP() << "no other disk";
  // The process number keeps test runs at the same time from using one name.
  const std::string other = "/dev/shm/filetest" + std::to_string(getpid());
  const pfaOwner file = fileAt(folder.path + "a");
  ASSERT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "wb"), 0);
  EXPECT_EQ(pfa_move_file(file.get(), fileAt(other).get()), PFA_E_NOT_ALLOWED);
  EXPECT_EQ(pfa_fputs(file.get(), "text"), 0);
  EXPECT_EQ(pfa_close(file.get()), 0);
  EXPECT_EQ(folder.read("a"), "text");
  EXPECT_FALSE(fs::exists(other));
}

// The superuser isn't bound by permissions, so the move could only fail for an ordinary user.
TEST(pfaFiles, AMoveThatFailsLeavesBoth) {
  const OrdinaryUser user;
  if (!user.hasTemporaryFolder()) GTEST_SKIP();
  const TestFolder folder;
  folder.write("locked/new", "new");
  folder.write("old", "old");
  // Without write permission in the folder, no entry can be taken out of it, so locked/new can't
  // be moved away.
  chmod((folder.path + "locked").c_str(), 0500);
  const Tree before = treeAt(folder.path);
  EXPECT_EQ(
      pfa_move_file(fileAt(folder.path + "locked/new").get(), fileAt(folder.path + "old").get()),
      PFA_E_NO_ACCESS);
  EXPECT_EQ(treeAt(folder.path), before);
  // Removing locked/new needs write permission in its folder again.
  chmod((folder.path + "locked").c_str(), 0700);
}

// The bytes are copied one after the other, because the file is in another location.
TEST(pfaFiles, ACopyThatEndsEarlyLeavesTheOldOne) {
  TestLocation location;
  const TestFolder folder;
  folder.write("new", "new");
  folder.write("old", "old");
  const pfaOwner from(pfa_alloc_parsed(("test:C:" + folder.path + "new").c_str()));
  const pfaOwner to = fileAt(folder.path + "old");
  // The first argument, false, protects only read-only targets. "old" is writable and is replaced
  // as soon as the copy succeeds.
  const auto copy = [&] {
    return pfa_copy_file(false, from.get(), PFA_AS_NAMED, to.get(), PFA_AS_NAMED);
  };
  location.answer(PfaReadFile, PFA_E_NET_TROUBLE);
  EXPECT_EQ(copy(), PFA_E_NET_TROUBLE);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"new", "new"}, {"old", "old"}}));
  location.work(PfaReadFile);
  // Copying works now, but the source can't be deleted. The move has to be undone completely:
  // "old" keeps its contents, and "none", which didn't exist before, must not appear.
  location.answer(PfaDeleteFile, PFA_E_NO_ACCESS);
  EXPECT_EQ(pfa_move_file(from.get(), to.get()), PFA_E_NO_ACCESS);
  EXPECT_EQ(pfa_move_file(from.get(), fileAt(folder.path + "none").get()), PFA_E_NO_ACCESS);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"new", "new"}, {"old", "old"}}));
  location.work(PfaDeleteFile);
  EXPECT_EQ(copy(), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"new", "new"}, {"old", "new"}}));
}

// The new contents must not be written straight over the old file, because a copy that breaks off
// would then have destroyed it.
TEST(pfaFiles, AFullDiskLeavesTheOldOne) {
  const TestFolder folder;
  // 100000 bytes are far more than the 5000 given to FullDisk below, so this copy can't be
  // completed.
  folder.write("new", std::string(100000, 'x'));
  folder.write("old", "old");
  const Tree before = treeAt(folder.path);
  const FullDisk disk(5000);
  EXPECT_NE(pfa_copy_file(true, fileAt(folder.path + "new").get(), PFA_AS_NAMED,
                          fileAt(folder.path + "old").get(), PFA_AS_NAMED),
            0);
  EXPECT_EQ(treeAt(folder.path), before);
}

// The first argument of pfa_copy_file() says whether a read-only target may be replaced. Without
// it the result is PFA_E_EXIST and the target stays as it was.
TEST(pfaFiles, AReadOnlyOneIsReplacedOnlyWhenAsked) {
  const TestFolder folder;
  folder.write("new", "new");
  chmod(folder.write("old", "old").c_str(), 0444);
  const pfaOwner from = fileAt(folder.path + "new");
  const pfaOwner to = fileAt(folder.path + "old");
  EXPECT_EQ(pfa_copy_file(false, from.get(), PFA_AS_NAMED, to.get(), PFA_AS_NAMED), PFA_E_EXIST);
  EXPECT_EQ(folder.read("old"), "old");
  // "Old" differs from the read-only "old" only in case. It must not be mistaken for it, neither
  // refused nor written into the other file.
  const pfaOwner beside = fileAt(folder.path + "Old");  // a new file
  EXPECT_EQ(pfa_copy_file(false, from.get(), PFA_AS_NAMED, beside.get(), PFA_AS_NAMED), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"Old", "new"}, {"new", "new"}, {"old", "old"}}));
  EXPECT_EQ(pfa_copy_file(true, from.get(), PFA_AS_NAMED, to.get(), PFA_AS_NAMED), 0);
  EXPECT_EQ(folder.read("old"), "new");

  // With PFA_NEWEST for the target, the copy goes into the newest version that exists, a.prt.2,
  // and makes no a.prt.3. The rule for read-only files applies to that version.
  chmod(folder.write("a.prt.2", "old").c_str(), 0444);
  const pfaOwner model = fileAt(folder.path + "a.prt");
  EXPECT_EQ(pfa_copy_file(false, from.get(), PFA_AS_NAMED, model.get(), PFA_NEWEST), PFA_E_EXIST);
  EXPECT_EQ(folder.read("a.prt.2"), "old");
  EXPECT_EQ(pfa_copy_file(true, from.get(), PFA_AS_NAMED, model.get(), PFA_NEWEST), 0);
  EXPECT_EQ(folder.read("a.prt.2"), "new");
}

// On Linux, rename() replaces a read-only file without complaint, since only the permissions of
// the folder count. The move therefore has to look at the target first.
TEST(pfaFiles, AReadOnlyOneIsNotReplacedByAMove) {
  const TestFolder folder;
  folder.write("new.prt", "new");
  chmod(folder.write("old.prt", "old").c_str(), 0444);
  const Tree before = treeAt(folder.path);
  const pfaOwner from = fileAt(folder.path + "new.prt");
  const pfaOwner to = fileAt(folder.path + "old.prt");
  EXPECT_EQ(pfa_move_file(from.get(), to.get()), PFA_E_EXIST);
  // The new name is given without an extension and the file keeps its own, so this means old.prt,
  // which exists.
  EXPECT_EQ(pfa_rename(from.get(), u"old", PFA_RENAME_NAMED), PFA_E_EXIST);
  EXPECT_EQ(treeAt(folder.path), before);
  // A read-only file can be renamed itself.
  EXPECT_EQ(pfa_rename(to.get(), u"older", PFA_RENAME_NAMED), 0);
  EXPECT_EQ(folder.read("older.prt"), "old");
}

// The next version is counted in the target folder: version 2 is the newest here, but sub has a 7
// already, so the copy becomes 8. The name comes from the source, because `to` is only a folder.
TEST(pfaFiles, AreCopiedToTheNextVersion) {
  const TestFolder folder;
  folder.write("a.prt.1", "1");
  folder.write("a.prt.2", "2");
  folder.write("sub/a.prt.7", "7");
  const pfaOwner from = fileAt(folder.path + "a.prt");
  const pfaOwner to = dirAt(folder.path + "sub");
  EXPECT_EQ(pfa_copy_file(false, from.get(), PFA_NEWEST, to.get(), PFA_NEXT), 0);
  EXPECT_EQ(folder.read("sub/a.prt.8"), "2");
  // `to` names the version that was written.
  EXPECT_EQ(plat::ToUtf8(pfaEntryName(to.get())), "a.prt.8");
}

// Each file contains its first name, which shows in the last tree where it went.
TEST(pfaFiles, GetOtherNames) {
  const TestFolder folder;
  for (const char* name : {"a.prt", "a.prt.1", "a.prt.2", "b.prt.4", "dir/x"})
    folder.write(name, name);
  const pfaOwner file = fileAt(folder.path + "a.prt");
  const pfaOwner dir = dirAt(folder.path + "dir");
  EXPECT_EQ(pfa_rename(file.get(), u"x/y", PFA_RENAME_NAMED), PFA_E_INVALID_NAME);
  // b.prt.4 exists, so a.prt becomes b.prt.5. Only the named file is renamed; a.prt.1 and a.prt.2
  // stay.
  EXPECT_EQ(pfa_rename(file.get(), u"b", PFA_RENAME_TO_NEXT), 0);
  EXPECT_EQ(folder.read("b.prt.5"), "a.prt");
  EXPECT_EQ(file->version, 5);
  // A new record is needed because `file` names b.prt.5 now. PFA_RENAME_ALL changes the name of
  // the versions that are left and keeps their numbers.
  const pfaOwner others = fileAt(folder.path + "a.prt");
  EXPECT_EQ(pfa_rename(others.get(), u"c", PFA_RENAME_ALL), 0);
  EXPECT_EQ(pfa_rename(dir.get(), u"folder", PFA_RENAME_NAMED), 0);
  EXPECT_EQ(treeAt(folder.path), (Tree{{"b.prt.4", "b.prt.4"},
                                       {"b.prt.5", "a.prt"},
                                       {"c.prt.1", "a.prt.1"},
                                       {"c.prt.2", "a.prt.2"},
                                       {"folder/", ""},
                                       {"folder/x", "dir/x"}}));
}

// Serves as the method PfaRenameFiles of the test location. It renames nothing on a disk and only
// appends each pair of names to the std::string behind `cookie`, as "a.txt>x.txt ".
int32_t renameTogether(pfa** files, char16_t** before, char16_t** after, void* cookie) {
  auto* const log = static_cast<std::string*>(cookie);
  for (size_t i = 0; i < xar_elements(files).size(); i++) {
    const auto lastOf = [](const char16_t* name) {
      return fs::path(plat::ToUtf8(name)).filename().string();
    };
    // A path may also be divided by backslashes, which fs::path doesn't split on Linux. If there
    // is none, rfind() returns npos, and npos + 1 is 0, so the whole name is kept.
    std::string from = lastOf(before[i]), to = lastOf(after[i]);
    *log += from.substr(from.rfind('\\') + 1) + ">" + to.substr(to.rfind('\\') + 1) + " ";
  }
  return PFA_E_NO_ERROR;
}

TEST(pfaFiles, GetOtherNamesTogether) {
  TestLocation location;
  const pfaOwner a(pfa_alloc_parsed("test:C:/d/a.txt"));
  const pfaOwner b(pfa_alloc_parsed("test:C:/d/b.txt"));
  pfa** files = nullptr;
  const char16_t** names = nullptr;
  std::string log;
  // Null is an empty array here, and renaming no files succeeds.
  EXPECT_EQ(pfa_rename_files(files, names, &log), 0);
  for (pfa* file : {a.get(), b.get()}) xar_append(&files, file);
  for (const char16_t* name : {u"x", u"y"}) xar_append(&names, name);
  // The location has no method for renaming several files yet, so the call is refused and nothing
  // is logged.
  EXPECT_EQ(pfa_rename_files(files, names, &log), PFA_E_ROOT_DIR);
  // A method is added to an existing location type between these two calls, and below it is taken
  // away in the same way.
  pfa_loc_register_append(TestLocation::kType);
  pfaRegister<PfaRenameFiles, renameTogether>(TestLocation::kType);
  pfa_loc_register_setup(0);
  EXPECT_EQ(pfa_rename_files(files, names, &log), 0);
  EXPECT_EQ(log, "a.txt>x.txt b.txt>y.txt ");
  // The second name is invalid, so the call fails. The first record is called x.txt since the call
  // before, which shows that a success also changes the records.
  names[1] = u"y/z";
  EXPECT_EQ(pfa_rename_files(files, names, &log), PFA_E_INVALID_NAME);
  EXPECT_EQ(pfaEntryName(a.get()), u"x.txt");
  // The registration outlasts this test, so it is undone for those that follow.
  pfa_loc_register_append(TestLocation::kType);
  pfa_loc_method_unregister(TestLocation::kType, PfaRenameFiles);
  pfa_loc_register_setup(0);
  // Frees only the arrays. The records belong to `a` and `b`, and the names are literals.
  xar_free(&files);
  xar_free(&names);
}

TEST(pfaFiles, TellAndTakeAttributes) {
  const TestFolder folder;
  folder.write("a.txt", "12345");
  const pfaOwner file = fileAt(folder.path + "a.txt");
  int64_t size = 0;
  int32_t mode = 0;
  EXPECT_EQ(pfa_get_file_size(file.get(), &size), 0);
  EXPECT_EQ(size, 5);
  EXPECT_EQ(pfa_make_file_read_only(file.get(), true), 0);
  // 0 means that the file can't be written, since pfa_access() returns nonzero for yes.
  EXPECT_EQ(pfa_access(file.get(), 2), 0);
  EXPECT_EQ(pfa_get_mode(file.get(), &mode), 0);
  // The mode contains the type as well: 0x8000 is the bit of a regular file in st_mode.
  EXPECT_EQ(mode, 0x8000 | 0444);
  EXPECT_EQ(pfa_make_file_read_only(file.get(), false), 0);
  EXPECT_NE(pfa_access(file.get(), 2), 0);
  EXPECT_EQ(pfa_make_file_hidden(file.get()), PFA_E_ERROR);

  // With this mask, 0666 becomes 0664. The file goes from 0664 to 0444 and must come back with
  // write permission for the group, not only for the owner.
  const mode_t mask = umask(002);  // group permissions are restored as well
  chmod((folder.path + "a.txt").c_str(), 0664);
  EXPECT_EQ(pfa_make_file_read_only(file.get(), true), 0);
  EXPECT_EQ(permissionsOf(folder.path + "a.txt"), 0444U);
  EXPECT_EQ(pfa_make_file_read_only(file.get(), false), 0);
  EXPECT_EQ(permissionsOf(folder.path + "a.txt"), 0664U);
  // The mask belongs to the whole process, so later tests would inherit it.
  umask(mask);

  ptime given;
  ptime read;
  ptime_from_time_utc(&given, 1000000000);
  EXPECT_EQ(pfa_set_file_mtime(file.get(), &given), 0);
  EXPECT_EQ(pfa_get_file_time(file.get(), nullptr, &read, nullptr), 0);
  EXPECT_EQ(ptime_compare(&read, &given), 0);
  // This is 1969-12-31 23:59:59, with months counted from 0 and years from 1900. Time functions of
  // C also return -1 for a failure, so a valid time must not be taken for one.
  given = {59, 59, 23, 31, 11, 69, PTIME_UTC};  // -1 as a number of seconds since 1970
  EXPECT_EQ(pfa_set_file_mtime(file.get(), &given), 0);
  struct stat info;
  EXPECT_TRUE(stat((folder.path + "a.txt").c_str(), &info) == 0 && info.st_mtime == -1);
  double free = 0;
  EXPECT_EQ(pfa_get_avail_bytes(file.get(), &free), 0);
  EXPECT_GT(free, 0);
}

// After a cut, reading and writing go on at the start of the contents, wherever the stream was
// before.
TEST(pfaFiles, AreCutWhileOpen) {
  const TestFolder folder;
  folder.write("a", "12345");
  const pfaOwner file = fileAt(folder.path + "a");
  ASSERT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "rb+"), 0);
  EXPECT_EQ(pfa_truncate_file(file.get(), 3), 0);
  EXPECT_EQ(pfa_write_file(file.get(), 1, "x"), 0);
  EXPECT_EQ(pfa_close(file.get()), 0);
  EXPECT_EQ(folder.read("a"), "x23");

  // The file is "x23" now. It is read to its end and cut to "x", so the next read starts at the
  // front and gets 1 byte. Getting 3 would mean that bytes from before the cut were still
  // buffered.
  ASSERT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "rb+"), 0);
  char bytes[4] = "";
  int32_t got = 0;
  EXPECT_EQ(pfa_read_file(file.get(), 3, &got, bytes), 0);
  EXPECT_EQ(pfa_truncate_file(file.get(), 1), 0);
  EXPECT_EQ(pfa_read_file(file.get(), 3, &got, bytes), 0);
  EXPECT_EQ(got, 1) << "the rest was read before";
  EXPECT_EQ(pfa_close(file.get()), 0);

  // The mark takes 3 bytes, and the lengths below include it. 5 leaves "ab", and writing "x" at
  // the start of the text gives "xb"; 3 leaves only the mark. 0 cuts the mark off too, so it has
  // to be written again before the "x".
  constexpr char kMark[] = "\xEF\xBB\xBF";  // shows that the text is in UTF-8
  const struct {
    int64_t length;
    std::string text;
  } cases[] = {{5, "xb"}, {3, "x"}, {0, "x"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.length);
    const pfaOwner text = fileAt(folder.write("text", kMark + std::string("abcd")));
    ASSERT_EQ(pfa_fopen_a(text.get(), PFA_AS_NAMED, "r+"), 0);
    EXPECT_EQ(pfa_fgetc(text.get()), 'a');
    EXPECT_EQ(pfa_truncate_file(text.get(), c.length), 0);
    EXPECT_EQ(pfa_fputs(text.get(), "x"), 0);
    EXPECT_EQ(pfa_close(text.get()), 0);
    EXPECT_EQ(folder.read("text"), kMark + c.text);
  }
}

// The cut must go to the file behind the stream, not to the one that has its name. "a" is renamed
// to "b" and replaced meanwhile, so "b" becomes "123" and the new "a" stays whole. The stream is
// open only for reading, which must not prevent the cut.
TEST(pfaFiles, TheOpenOneIsCutWhoeverHasItsNameNow) {
  const TestFolder folder;
  folder.write("a", "12345");
  const pfaOwner file = fileAt(folder.path + "a");
  ASSERT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "rb"), 0);
  fs::rename(folder.path + "a", folder.path + "b");
  folder.write("a", "other");
  EXPECT_EQ(pfa_truncate_file(file.get(), 3), 0);
  EXPECT_EQ(pfa_close(file.get()), 0);
  EXPECT_EQ(folder.read("a") + folder.read("b"), "other123");
}

// Passes a text through `work`, which copies from one open file to another, and returns the result.
template <class Work>
std::string passed(const TestFolder& folder, const std::string& text, Work work) {
  const pfaOwner from = fileAt(folder.write("from", text));
  const pfaOwner to = fileAt(folder.path + "to");
  // ASSERT_EQ can't be used here, because it returns without a value and this function has a
  // result.
  EXPECT_EQ(pfa_fopen_a(from.get(), PFA_AS_NAMED, "rb"), 0);
  EXPECT_EQ(pfa_fopen_a(to.get(), PFA_AS_NAMED, "wb"), 0);
  EXPECT_EQ(work(from.get(), to.get()), 0);
  // Bytes may wait in the stream until it is closed, so this comes before the file is read.
  EXPECT_EQ(pfa_close(to.get()), 0);
  return folder.read("to");
}

TEST(pfaFiles, ComeBackFromTheCipher) {
  const TestFolder folder;
  // With the end, the text has 40007 bytes, an odd number, so the last part doesn't fill a buffer
  // of an even size and its exact length has to come back.
  std::string text(40000, 'x');
  text += "the end";
  const uint8_t key[40] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20};
  for (const int32_t length : {5, 16, 24, 32}) {
    SCOPED_TRACE(length);
    const auto pass = [&](int32_t keyLength, bool deciphers) {
      // The inner function is called after the outer one has returned, so it must hold copies of
      // the two parameters instead of references.
      return [&, keyLength, deciphers](pfa* from, pfa* to) {
        return pfa_and_copy(from, to, key, keyLength, deciphers);
      };
    };
    const std::string secret = passed(folder, text, pass(length, false));
    // A run of x would mean that a part of the text was copied as it is.
    EXPECT_EQ(secret.substr(0, 16000).find("xxxx"), std::string::npos);
    // What was enciphered with 32 bytes is deciphered with a length of 40. The text must come back
    // all the same, so bytes after the 32nd don't count.
    EXPECT_EQ(passed(folder, secret, pass(length == 32 ? 40 : length, true)), text);
  }
}

TEST(pfaFiles, ComeBackCompressed) {
  const TestFolder folder;
  const std::string text(300000, 'x');
  const std::string small = passed(folder, text, pfa_compress_file);
  EXPECT_LT(small.size(), text.size() / 10);
  EXPECT_EQ(
      passed(folder, small, [](pfa* from, pfa* to) { return pfa_uncompress_file(from, to, -1); }),
      text);
  EXPECT_EQ(passed(folder, text, pfa_copy_open_files), text);
  EXPECT_EQ(passed(folder, "", pfa_compress_file), "\x1F\x9D\x90");  // what `compress` writes
}

TEST(pfaFolders, AreMadeWithTheirParents) {
  const TestFolder folder;
  const pfaOwner dir = dirAt(folder.path + "a/b/c");
  EXPECT_EQ(pfa_make_dir(dir.get()), 0);
  EXPECT_EQ(pfa_make_dir(dir.get()), PFA_E_EXIST);
  // An empty record gets a new folder in a place chosen by the toolkit. If the record names a
  // folder, as below, the new one is made inside it.
  pfaScratch temporary;
  EXPECT_EQ(pfa_make_temp_dir(&temporary), 0);
  EXPECT_NE(pfa_access(&temporary, 0), 0);
  EXPECT_EQ(pfa_delete_dir(&temporary, false, false), 0);
  EXPECT_EQ(pfa_make_temp_dir(dir.get()), 0);
  EXPECT_FALSE(fs::is_empty(folder.path + "a/b/c"));

  // A relative record must be understood from the current folder, so that folder is changed for
  // one call. It belongs to the whole process and is put back at once.
  const fs::path before = fs::current_path();
  fs::current_path(folder.path);
  const pfaOwner relative = dirAt("a");
  EXPECT_EQ(pfa_make_temp_dir(relative.get()), 0);
  fs::current_path(before);
  // The two entries are "b" from the start of this test and the new temporary folder.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder.path + "a"), {}), 2);
}

// All processes make the same parents at the same time, and only the last folder is their own.
// Another process may make a parent between the look for it and its creation, which must not count
// as an error.
TEST(pfaFolders, OfOneNewTreeMayBeMadeByManyAtOnce) {
  constexpr int kProcesses = 8;
  const TestFolder folder;
  std::vector<pid_t> children;
  for (int process = 0; process < kProcesses; process++) {
    const pid_t child = fork();
    if (child == 0) {
      int failed = 0;
      for (int i = 0; i < 10; i++) {
        const std::string tree = folder.path + std::to_string(i) + "/a/b/c/";
        failed += pfa_make_dir(dirAt(tree + std::to_string(process)).get()) != 0;
      }
      // _exit() runs no destructors, so a child doesn't delete the folder that the others still
      // use. The status is the number of failures, 10 at most.
      _exit(failed);
    }
    children.push_back(child);
  }
  for (const pid_t child : children) {
    // If waitpid() fails, -1 stays and the check below fails as well.
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
  }
}

TEST(pfaFolders, HaveParents) {
  const struct {
    const char *name, *parent;
  } cases[] = {{"/a/b/", "/a/"}, {"/a/b.txt", "/a/"}, {"/a/", "/"}};
  for (const auto& c : cases) {
    const pfaOwner file = fileAt(c.name);
    // Result and source are the same record.
    ASSERT_EQ(pfa_get_parent(file.get(), file.get()), 0) << c.name;
    pfaText text;
    EXPECT_EQ(pfa_get_neutral_location(file.get(), text), 0);
    // The neutral form puts "///C" before the path, so the parent of /a/b.txt is expected as
    // ///C/a/.
    EXPECT_EQ(plat::ToUtf8(text), std::string("///C") + c.parent);
  }
}

}  // namespace
