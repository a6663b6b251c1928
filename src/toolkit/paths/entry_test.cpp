/*
 * Checks entries, lists and the small file, socket and group calls against a real disk. Most tests
 * build a scratch tree with TestFolder, act on it through paths on drive C, and then look at the
 * result with std::filesystem, stat or diff, so that the code under test doesn't vouch for itself.
 * Many steps build on the disk state left by the step before, so their order within a test
 * matters. Tests that need an ordinary user or a second disk skip themselves where there is none.
 */
#include "toolkit/paths/entry.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <string>

#include "platform/plat/path.h"
#include "platform/plat/test_folder.h"
#include "toolkit/core/abort.h"
#include "toolkit/paths/entry_list.h"
#include "toolkit/paths/primitives.h"

namespace {

namespace fs = std::filesystem;

// An entry on drive C, since some names can only be given in the long form.
btkFSEntry at(const std::string& path) { return btkFSEntry(("C:" + path).c_str()); }

// Compares two trees with `diff`, symbolic links as links.
bool areSameTrees(const std::string& a, const std::string& b) {
  // The exit code of diff is 0 only if it finds no difference. Links have to be compared as links,
  // because the tree from makeTree contains links to itself and one to nowhere.
  return system(("diff -r --no-dereference '" + a + "' '" + b + "'").c_str()) == 0;
}

TEST(Entry, TakesPathsApart) {
  const struct {
    const char *path, *parent, *name, *extension, *stem, *root;
  } cases[] = {
      {"C:\\dir\\file.txt", "C:\\dir", "file.txt", "txt", "C:\\dir\\file", "C:\\"},
      {"C:\\dir.d\\file", "C:\\dir.d", "file", "", "C:\\dir.d\\file", "C:\\"},
      {"C:\\dir", "C:\\", "dir", "", "C:\\dir", "C:\\"},
      {"C:\\", "C:\\", "", "", "C:\\", "C:\\"},
      {"C:", "", "", "", "C:", "C:\\"},
      {"\\\\?\\C:\\x.", "\\\\?\\C:\\", "x.", "", "\\\\?\\C:\\x", "\\"},
      {"\\x", "\\", "x", "", "\\x", "\\"},
      {"x", "", "x", "", "x", ""},
      {"", "", "", "", "", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.path);
    const btkFSEntry entry(c.path);
    // The expected parent goes through the constructor too, so both texts have been treated alike
    // before they are compared.
    EXPECT_STREQ(entry.GetParent().MB(), btkFSEntry(c.parent).MB());
    EXPECT_STREQ(entry.GetName(), c.name);
    EXPECT_STREQ(entry.GetExtension(), c.extension);
    EXPECT_STREQ(entry.StripExtension(), c.stem);
    EXPECT_STREQ(entry.GetRoot().MB(), c.root);
  }
  // Joining also resolves the dots: C:\a and b give C:\a\b, and ..\c then takes off b and adds c.
  EXPECT_STREQ((btkFSEntry("C:\\a") / "b" / btkString("..\\c")).MB(), "C:\\a\\c");
}

TEST(Entry, AnswersWhatThereIs) {
  const TestFolder folder;
  const btkFSEntry file = at(folder.write("run.exe", "12345"));
  const btkFSEntry missing = at(folder.path + "missing");
  EXPECT_TRUE(file.IsFile() && !file.IsDirectory() && file.Access(BTK_FS_RUN | BTK_FS_WRITE));
  EXPECT_TRUE(at(folder.path).IsDirectory() && !at(folder.path).IsFile());
  EXPECT_FALSE(missing.IsFile() || missing.IsDirectory() || missing.Exists());
  EXPECT_FALSE(btkFSEntry("").Exists() || btkFSEntry("").IsFile() ||
               btkFSEntry("C:").IsDirectory());
  // The folder `missing` doesn't exist, yet `missing\..` counts as the current folder, so the dots
  // are resolved in the text and not by walking the disk. That is why RemoveTree has to refuse
  // such a path.
  EXPECT_TRUE(btkFSEntry(".").IsDirectory() && btkFSEntry("missing\\..").Exists());
  EXPECT_FALSE(btkFSEntry("missing\\..").RemoveTree()) << "nobody means the current folder";
  // The search climbs from missing\a\b over missing\a and missing, none of which exist, to the
  // test folder.
  EXPECT_STREQ((missing / "a\\b").FindExistingAncestor(), at(folder.path).MB());
  EXPECT_GT(at(folder.path).GetFreeSpace(), 0);

  // A second object with the same path. What it changes must be visible through `file`, because
  // the read-only state is on the disk and not in the object.
  btkFSEntry locked = file;
  EXPECT_TRUE(locked.SetReadOnly(true));
  EXPECT_TRUE(file.IsReadOnly() && !file.Access(BTK_FS_WRITE));
  // Besides run.exe, the folder `other` is the second of the two things counted below.
  btkFSEntry other = at(folder.write("other/file", "new"));
  EXPECT_FALSE(other.CopyTo(file));
  EXPECT_EQ(other.GetStatus(), BTK_FS_DENIED);
  EXPECT_EQ(folder.read("run.exe"), "12345");
  // No temporary files are left.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 2);

  btkFSEntryInfo info(file);
  struct stat status;
  ASSERT_EQ(stat((folder.path + "run.exe").c_str(), &status), 0);
  EXPECT_TRUE(info.Refresh() && info.IsFile());
  EXPECT_EQ(info.GetTime().seconds, status.st_mtime);
  EXPECT_EQ(info.GetSize(), 5);
  // One day before 1970. GetTime reports any such time as -1, whereas File_ModTime, tested further
  // down, gives the negative number of seconds itself.
  const timespec old[] = {{-86400, 0}, {-86400, 0}};
  ASSERT_EQ(utimensat(AT_FDCWD, (folder.path + "run.exe").c_str(), old, 0), 0);
  EXPECT_TRUE(info.Refresh() && info.GetSize() == 5 && info.GetTime().seconds == -1);
  info = missing;
  // An assigned entry keeps its data until it is refreshed.
  EXPECT_TRUE(info.IsValid() && info.GetSize() == 5);
  // A failed refresh also drops the old data, so the size 5 of run.exe can't pass for that of the
  // missing file.
  EXPECT_FALSE(info.Refresh(missing) || info.IsValid());
}

TEST(Entry, MayBeWrittenFarDown) {
  const TestFolder folder;
  std::string path;
  // Six names of 50 characters, each with a separator, make 306 characters, more than the 260 of
  // MAX_PATH in Windows.
  for (int i = 0; i < 6; i++) path += std::string(50, 'a') + '/';
  const btkFSEntry file = at(folder.write(path + "file", ""));
  // The check of the parent creates a temporary file there, so a path of that length must work for
  // creating files as well.
  EXPECT_TRUE(file.Access(BTK_FS_WRITE) && file.GetParent().Access(BTK_FS_WRITE));
}

TEST(Entry, WithoutRightsNothingIsReadOrWritten) {
  const OrdinaryUser user;
  // File modes don't hold root back, so the refusals expected below can only be seen as an
  // ordinary user.
  if (!user.hasTemporaryFolder()) GTEST_SKIP() << "only root gets at files here";
  const TestFolder folder;
  folder.write("closed/file", "x");
  folder.write("secret", "x");
  EXPECT_TRUE(at(folder.path + "secret").CanRead());
  // Leaves only the right to write. Finding a file takes rights to its folder, not to the file, so
  // Exists stays true while CanRead turns false.
  chmod((folder.path + "secret").c_str(), 0200);
  EXPECT_TRUE(at(folder.path + "secret").Exists());
  EXPECT_FALSE(at(folder.path + "secret").CanRead());
  // Takes away the right to write to the folder. This right governs both adding and deleting names
  // in it, so the new folder and the removal of the file inside are both refused.
  chmod((folder.path + "closed").c_str(), 0555);
  EXPECT_FALSE(at(folder.path + "closed").Access(BTK_FS_WRITE));
  btkFSEntry inside = at(folder.path + "closed/new");
  EXPECT_FALSE(inside.CreateDirectory(false));
  EXPECT_EQ(inside.GetStatus(), BTK_FS_DENIED);
  EXPECT_EQ(RemoveTree((folder.path + "closed").c_str()), BTK_FS_DENIED);
  EXPECT_EQ(folder.read("closed/file"), "x");
  // Without this right, the file inside couldn't be deleted afterwards.
  chmod((folder.path + "closed").c_str(), 0755);
}

// Makes a tree with difficult names, and with symbolic links to itself, out of the tree, and to
// nowhere.
void makeTree(const TestFolder& folder) {
  // Each file contains its own name, so a mix-up, such as of `a` and `A`, shows up in the
  // comparison. Windows normally drops a dot or blank at the end of a name and gives colons and
  // asterisks a special meaning, and the bytes FF E4 aren't valid UTF-8.
  for (const char* name :
       {"a", "A", "file:x", "b:c", "dot.", "blank ", "\xFF\xE4", "...", "*", "sub/deep/f"}) {
    folder.write(std::string("tree/") + name, name);
  }
  std::string deep = "tree/";
  for (int i = 0; i < 80; i++) deep += "d/";  // deeper than the longest path of an entry
  folder.write(deep + "f", "f");
  folder.write("outside/kept", "kept");
  // Following this link, or `up` below, would lead back into the tree without end.
  fs::create_directory_symlink(folder.path + "tree", folder.path + "tree/itself");
  fs::create_directory_symlink("..", folder.path + "tree/sub/up");
  // Leads out of the tree. The file `kept` behind it shows whether a removal has followed the
  // link.
  fs::create_directory_symlink(folder.path + "outside", folder.path + "tree/out");
  fs::create_symlink("nowhere", folder.path + "tree/dangling");
  // A read-only file, which must still be copied, replaced by a second copy and removed.
  chmod((folder.path + "tree/a").c_str(), 0444);
  chmod((folder.path + "tree").c_str(), 0710);
}

TEST(Trees, AreCopiedAndRemovedWithinThemselves) {
  const TestFolder folder;
  makeTree(folder);
  btkFSEntry tree = at(folder.path + "tree");
  // The folder `new` doesn't exist yet, so CopyTo has to create it.
  EXPECT_TRUE(tree.CopyTo(at(folder.path + "new/copy"))) << tree.GetStatus();
  EXPECT_TRUE(areSameTrees(folder.path + "tree", folder.path + "new/copy"));
  // Checked separately, because diff doesn't compare permissions.
  EXPECT_EQ(fs::status(folder.path + "new/copy").permissions(), fs::perms(0710));
  // Replaces the existing copy.
  EXPECT_TRUE(tree.CopyTo(at(folder.path + "new/copy"))) << tree.GetStatus();
  EXPECT_TRUE(areSameTrees(folder.path + "tree", folder.path + "new/copy"));

  // The folder `other` is missing too, so Rename must create the parent of its target.
  btkFSEntry target = at(folder.path + "other/place");
  EXPECT_TRUE(at(folder.path + "new").Rename(target, 0)) << target.GetStatus();
  EXPECT_TRUE(areSameTrees(folder.path + "tree", folder.path + "other/place/copy"));

  EXPECT_TRUE(target.RemoveTree());
  EXPECT_FALSE(folder.has("other/place"));
  EXPECT_TRUE(at(folder.path + "tree/out").RemoveTree());  // removes only the link
  EXPECT_TRUE(tree.RemoveTree());
  EXPECT_EQ(folder.read("outside/kept"), "kept");
  // The free function returns the status itself, which shows that the tree is gone and not merely
  // refused.
  EXPECT_EQ(RemoveTree(tree.MB()), BTK_FS_NOT_FOUND);
}

TEST(Trees, DontGetIntoThemselves) {
  const TestFolder folder;
  folder.write("tree/f", "f");
  fs::create_directory_symlink(folder.path + "tree", folder.path + "link");
  btkFSEntry tree = at(folder.path + "tree");
  // The tree itself, places directly and further down in it, and two detours to it. `link/new`
  // gets into the tree only through a symbolic link, which a comparison of the path texts can't
  // reveal.
  for (const char* name : {"tree", "tree/new", "tree/a/b", "link/new", "tree/../tree/new"}) {
    SCOPED_TRACE(name);
    btkFSEntry target = at(folder.path + name);
    EXPECT_FALSE(tree.CopyTo(target));
    EXPECT_EQ(tree.GetStatus(), BTK_FS_IN_USE);
    // Renaming the tree to its own path is left out, since no failure is expected of it here.
    if (!(target == tree)) { EXPECT_FALSE(tree.Rename(target, 0)); }
  }
  // Only `f` is there, so the refused calls haven't left a folder such as `a` from `tree/a/b`
  // behind.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder.path + "tree"), {}), 1);
  btkFSEntry inside = at(folder.path + "tree/link");
  // Renames only the link.
  EXPECT_TRUE(at(folder.path + "link").Rename(inside, 0)) << inside.GetStatus();
  btkFSEntry upper = at(folder.path + "TREE");
  // Names that differ in case are different.
  EXPECT_TRUE(tree.Rename(upper, 0)) << upper.GetStatus();
  EXPECT_TRUE(folder.has("TREE/f"));
}

bool hasOtherDisk(const TestFolder& folder) {
  struct stat here, there;
  // Different device numbers mean that the system can't simply rename from one place to the other,
  // so a move has to copy and then delete.
  return stat(folder.path.c_str(), &here) == 0 && stat("/dev/shm", &there) == 0 &&
         here.st_dev != there.st_dev;
}

TEST(Trees, AreMovedToAnotherDisk) {
  const TestFolder folder;
  if (!hasOtherDisk(folder)) GTEST_SKIP() << "no other disk";
  folder.write("tree/sub/f", std::string(5000, 'f'));
  fs::create_symlink("nowhere", folder.path + "tree/link");
  fs::permissions(folder.path + "tree", fs::perms{0750});
  const std::string other = "/dev/shm/entrytest" + std::to_string(getpid());
  btkFSEntry tree = at(folder.path + "tree"), target = at(other), back = at(folder.path + "back");
  {
    // The move must fail while this object exists. It has to leave nothing at the target and keep
    // the source, because the same tree is moved again after the block.
    const FullDisk disk(1000);
    EXPECT_FALSE(tree.Rename(target, 0));
  }
  EXPECT_FALSE(target.Exists());
  EXPECT_TRUE(tree.Rename(target, 0)) << target.GetStatus();
  EXPECT_FALSE(tree.Exists());
  // Makes `back` an existing folder with contents, which a move without MOVE_OVER must not
  // replace.
  folder.write("back/old", "old");
  EXPECT_FALSE(target.Rename(back, 0));
  EXPECT_EQ(back.GetStatus(), BTK_FS_EXISTS);
  // The operands run from left to right, so the obstacle is gone before the move is tried again.
  EXPECT_TRUE(back.RemoveTree() && target.Rename(back, 0));
  EXPECT_FALSE(target.Exists());
  EXPECT_EQ(folder.read("back/sub/f").size(), 5000u);
  EXPECT_EQ(fs::read_symlink(folder.path + "back/link"), "nowhere");
  EXPECT_EQ(fs::status(folder.path + "back").permissions(), fs::perms{0750});
}

TEST(Trees, ThatAreSpeltOtherwiseStay) {
  const TestFolder folder;
  folder.write("Keep/x", "x");
  folder.write("Up.txt", "x");
  // The names differ from those on the disk only in case. A removal has to treat them as missing
  // and not pick the file or folder that looks alike.
  EXPECT_FALSE(at(folder.path + "keep").RemoveTree());
  EXPECT_EQ(RemovePath(at(folder.path + "up.txt").MB()), BTK_FS_NOT_FOUND);
  EXPECT_TRUE(folder.has("Keep/x") && folder.has("Up.txt"));
}

TEST(Entry, FilesAreCopiedAndLinked) {
  const TestFolder folder;
  btkFSEntry file = at(folder.write("file", "text"));
  folder.write("folder/other", "other");
  // If the target is an existing folder, the file is put into it under its own name. Rename,
  // tested below, takes the target as the exact new path.
  EXPECT_TRUE(file.CopyTo(at(folder.path + "folder")));
  EXPECT_EQ(folder.read("folder/file"), "text");
  // Both failures must come before the target is emptied, or the text checked below would be lost.
  EXPECT_FALSE(file.CopyTo(file));
  EXPECT_FALSE(at(folder.path + "missing").CopyTo(file));
  EXPECT_EQ(folder.read("file"), "text");

  int32_t result = -1;
  btkFSEntry link = at(folder.path + "link");
  EXPECT_TRUE(link.CreateHardLink(file, false, &result) && result == BTK_LINK_OK);
  // True only if both names lead to the same file on the disk; equal contents wouldn't be enough.
  // The copy made below has to fail this test.
  EXPECT_TRUE(fs::equivalent(folder.path + "file", folder.path + "link"));
  EXPECT_FALSE(link.CreateHardLink(file, false, &result));
  EXPECT_EQ(result, BTK_LINK_EXISTS);
  btkFSEntry copy = at(folder.path + "copy");
  EXPECT_TRUE(copy.CreateHardLink(file, true, &result) && result == BTK_LINK_COPIED);
  EXPECT_FALSE(fs::equivalent(folder.path + "file", folder.path + "copy"));

  btkFSEntry target = at(folder.path + "folder/other");
  EXPECT_FALSE(file.Rename(target, 0));
  EXPECT_EQ(target.GetStatus(), BTK_FS_EXISTS);
  EXPECT_TRUE(file.Rename(target, win::MOVE_OVER));
  EXPECT_EQ(folder.read("folder/other"), "text");
}

TEST(Entry, KnowsPlaces) {
  btkFSEntry entry;
  ASSERT_TRUE(entry.SetToCurrentDirectory());
  EXPECT_TRUE(fs::equivalent(plat::LinuxPath(entry.MB()), "."));
  // A drive without a backslash after it is a relative path, so it is completed with the current
  // folder.
  btkFSEntry relative("C:x");
  EXPECT_TRUE(relative.MakeAbsolute() && relative == entry / "x");

  // This call creates the file as well as choosing its name, so the test has to remove it.
  ASSERT_TRUE(entry.SetToTempFile("abc"));
  EXPECT_TRUE(entry.IsFile() && entry.GetName().StartsWith("abc"));
  EXPECT_EQ(RemovePath(entry.MB()), BTK_FS_OK);
  EXPECT_TRUE(entry.SetToTempDirectory() && entry.IsDirectory());
}

// ---- Lists

std::string namesOf(const btkFSList& list) {
  // Puts a blank after each name, including the last, so the expected texts end with one. An empty
  // list gives an empty text.
  std::string names;
  for (uint32_t i = 0; i < list.GetCount(); i++)
    names += list.GetAt(i)->GetName().c_str() + std::string(" ");
  return names;
}

struct Larger : btkFSList::FilterObj {
  bool Accept(const btkFSEntryInfo* entry) override {
    // Refresh changes an entry, but the filter gets a constant one, so it refreshes a copy. If
    // that fails, the entry isn't accepted.
    btkFSEntryInfo info(*entry);
    return info.Refresh() && info.GetSize() > 2;
  }
};

TEST(EntryList, ChoosesAndSorts) {
  const TestFolder folder;
  folder.write("a.txt", "333");
  folder.write("b.dat", "1");
  folder.write("c.txt", "22");
  folder.write("file:a", "4444");
  btkFSList list(at(folder.path));
  EXPECT_EQ(list.GetCount(), 4u);
  // The files have 1, 2, 3 and 4 bytes, so the order by size is unambiguous. Before sorting, only
  // the count can be checked, because the system decides the order.
  list.Sort(btkFSList::CompareBySize);
  EXPECT_EQ(namesOf(list), "b.dat c.txt a.txt file:a ");
  list.Reverse();
  EXPECT_EQ(namesOf(list), "file:a a.txt c.txt b.dat ");
  btkFSList texts(at(folder.path), "*.txt");
  texts.Sort(btkFSList::CompareByName);
  EXPECT_EQ(namesOf(texts), "a.txt c.txt ");

  list += texts;
  // The list is file:a, a.txt, c.txt, b.dat, a.txt, c.txt at this point. The first a.txt and the
  // first c.txt go, so the later ones remain behind b.dat.
  list -= texts;  // removes one of each
  EXPECT_EQ(namesOf(list), "file:a b.dat a.txt c.txt ");
  Larger larger;
  EXPECT_EQ(list.Find(larger), 0);
  // Removes file:a with 4 bytes and a.txt with 3. The file c.txt has exactly 2 and stays.
  list.RemoveIf(larger);
  EXPECT_EQ(namesOf(list), "b.dat c.txt ");
  // The pattern is matched against the whole path, so its asterisk has to cover the folders too.
  list.KeepMatching("*.txt");
  list += btkFSEntry("C:");
  EXPECT_EQ(namesOf(list), "c.txt ");
  list += list;
  EXPECT_EQ(list.GetCount(), 2u);
  EXPECT_EQ(btkFSList(at(folder.path + "missing")).GetCount(), 0u);

  folder.write("dot./\xFF.", "x");
  btkFSList odd(at(folder.path + "dot."));
  EXPECT_EQ(namesOf(odd), "\xFF. ");
  EXPECT_TRUE(odd.RemoveAll() && fs::is_empty(folder.path + "dot."));
}

TEST(EntryList, OfTheRoot) {
  // The three spellings of the root must list the same number of entries. This presumes that
  // nothing is added to or removed from the root meanwhile.
  const uint32_t count = btkFSList(btkFSEntry("C:\\")).GetCount();
  EXPECT_GT(count, 0u);
  EXPECT_EQ(btkFSList(btkFSEntry("/")).GetCount(), count);
  EXPECT_EQ(btkFSList(btkFSEntry("/etc").GetParent()).GetCount(), count);
}

TEST(EntryList, OfAFolderThatCantBeReadIsNotWhole) {
  const OrdinaryUser user;
  if (!user.hasTemporaryFolder()) GTEST_SKIP();
  const TestFolder folder;
  folder.write("locked/bolt.prt", "");
  fs::create_directory(folder.path + "copy");
  // Without any rights the folder still exists but can't be read, which sets a status. The missing
  // folder further down sets none.
  chmod((folder.path + "locked").c_str(), 0);
  btkFSList files(at(folder.path + "locked"), "*");
  EXPECT_TRUE(files.HasStatus());
  // There is no entry that could fail to be copied; the result is false only because of the list's
  // status.
  EXPECT_FALSE(files.CopyAll(at(folder.path + "copy")));
  EXPECT_TRUE(btkFSList(files).HasStatus());
  EXPECT_FALSE(btkFSList(at(folder.path + "none"), "*").HasStatus());
  // Assigning an entry makes a list of that folder itself, not of its contents, and clears the old
  // status.
  files = at(folder.path + "copy");
  EXPECT_FALSE(files.HasStatus()) << "the new contents are whole";
  chmod((folder.path + "locked").c_str(), 0700);
}

TEST(EntryList, MovesOneAndRemovesAll) {
  const TestFolder folder;
  folder.write("tree/a", "a");
  folder.write("tree/b", "b");
  btkFSList list(at(folder.path + "tree"));
  btkFSEntry target = at(folder.path + "new");
  // The first entry takes the path `new` and the second then finds it occupied. Which one comes
  // first is up to the system, so only the existence of `new` is checked.
  EXPECT_FALSE(list.MoveAll(target));
  EXPECT_TRUE(folder.has("new"));
  EXPECT_TRUE(btkFSList(at(folder.path)).RemoveAll());
  EXPECT_TRUE(fs::is_empty(folder.path));
}

// ---- Small calls

TEST(Primitives, FoldersAreRead) {
  const TestFolder folder;
  folder.write("f", "f");
  btkDirSearch search;
  // A set, because the order of the names isn't fixed. At this level the two dot entries are still
  // included; btkFSList leaves them out.
  std::set<std::string> names;
  ASSERT_TRUE(Dir_First(&search, folder.path.c_str()));
  btkDirResult result;
  while ((result = Dir_Next(&search)) == BTK_DIR_FOUND) names.insert(Dir_EntryName(&search));
  Dir_Close(&search);
  EXPECT_EQ(result, BTK_DIR_END);
  EXPECT_EQ(names, (std::set<std::string>{".", "..", "f"}));
  EXPECT_FALSE(Dir_First(&search, ""));
  // After a failed start, reading on must report a failure and not the normal end.
  EXPECT_EQ(Dir_Next(&search), BTK_DIR_FAILED);

  int64_t seconds;
  win::Status<int64_t> status;
  EXPECT_TRUE(File_ModTime((folder.path + "f").c_str(), &seconds));
  EXPECT_TRUE(File_Stat((folder.path + "f").c_str(), &status) && status.written == seconds);
  const timespec before1970[2] = {{-3600, 0}, {-3600, 0}};
  ASSERT_EQ(utimensat(AT_FDCWD, (folder.path + "f").c_str(), before1970, 0), 0);
  EXPECT_TRUE(File_ModTime((folder.path + "f").c_str(), &seconds) && seconds == -3600);
  EXPECT_EQ(File_Delete((folder.path + "f").c_str()), 1u);
  EXPECT_EQ(File_Delete((folder.path + "f").c_str()), 2u);
}

TEST(Primitives, SocketsTellWhetherTheyWouldWait) {
  int ends[2];
  // Two connected ends within the process, so the test needs no network and no second thread.
  ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
  const win::Socket a{static_cast<uint64_t>(ends[0])}, b{static_cast<uint64_t>(ends[1])};
  int32_t count = 0;
  char text[4] = {};
  EXPECT_TRUE(Socket_Writable(a) && !Socket_Readable(b));
  EXPECT_FALSE(Socket_WaitReadable(b, {0, 1000}));
  EXPECT_TRUE(Socket_Send(a, "abc", 3, &count, 0) && count == 3);
  // The three bytes have already been sent, so even a wait without a limit returns at once.
  EXPECT_TRUE(Socket_WaitReadable(b, btkTimeVal::Infinite()) && Socket_Readable(b));
  // Asks for 4 bytes but gets 3. The last byte of `text` stays 0 from the initialization and ends
  // the string.
  EXPECT_TRUE(Socket_Recv(b, text, 4, &count, 0) && count == 3);
  EXPECT_STREQ(text, "abc");
  close(ends[0]);
  close(ends[1]);
}

// Counts destructor calls, so the test can tell that the members are really deleted and not just
// taken off the list.
struct Member : btkDestroyList {
  Member(btkDestroyList** head, int* count) : btkDestroyList(head), count(count) {}
  ~Member() override { ++*count; }
  int* count;
};

TEST(Primitives, GroupsAreDestroyedTogether) {
  btkDestroyList* head = nullptr;
  int count = 0;
  // No pointer is kept, because the members can be reached through `head` and DestroyAll deletes
  // them.
  new Member(&head, &count);
  new Member(&head, &count);
  btkDestroyList::DestroyAll(&head);
  EXPECT_EQ(count, 2);
  EXPECT_EQ(head, nullptr);

  // Static, so that the hook, a lambda without captures, can use it. It is set to 0 separately
  // because a static variable keeps its value if the test is repeated.
  static int aborts;
  aborts = 0;  // deleting a single member of the group aborts
  btk_set_abort_hook([](const char*, const char*, int, const char*) {
    aborts++;
    return 0;
  });
  delete new Member(&head, &count);
  btk_set_abort_hook(nullptr);
  EXPECT_EQ(aborts, 1);
}

}  // namespace
