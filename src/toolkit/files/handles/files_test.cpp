/*
 * Runs the file functions on real files and compares both the returned status and what is on the
 * disk afterwards. Each test makes its own TestFolder, so none depends on the files of another.
 * Several start with makeTree, whose links would show a function that leaves the tree. The tests
 * expect a file system that distinguishes upper and lower case. Two of them need an ordinary user
 * and are skipped if that user has no temporary folder.
 */
#include "toolkit/files/handles/files.h"

#include <gtest/gtest.h>

#include <set>

#include "platform/plat/test_folder.h"
#include "toolkit/editing/text_arrays.h"
#include "toolkit/files/handles/stream_record.h"
#include "toolkit/memory/array.h"

namespace {

namespace fs = std::filesystem;

// Makes a tree with files, a folder, and symbolic links that lead out of the tree.
void makeTree(const TestFolder& folder, const std::string& name) {
  // Lies beside the tree, not in it. A function that follows the link would list, visit or delete
  // this file.
  folder.write("outside/kept", "kept");
  folder.write(name + "/a.txt", "a");
  // Differs from the file before only in case, so both exist side by side and patterns have to
  // tell them apart.
  folder.write(name + "/A.TXT", "A");
  folder.write(name + "/deep/b c", "b");
  // The target is relative to the folder that contains the link, so "../outside" leads to the
  // folder beside the tree.
  fs::create_symlink("../outside", folder.path + name + "/link");
  fs::create_symlink("nowhere", folder.path + name + "/broken");
}

std::set<std::string> namesIn(const std::string& path, const char* pattern) {
  char** names = nullptr;
  EXPECT_EQ(pfu_list_dir(path.c_str(), pattern, &names), PFU_SUCCESS);
  const auto all = xar_elements(names);
  // A set makes the comparison independent of the order in which the system lists names. It holds
  // copies, so the array can be freed before returning.
  const std::set<std::string> result(all.begin(), all.end());
  str_xar_free(&names);
  return result;
}

}  // namespace

TEST(HandleFiles, TellWhatIsThere) {
  const TestFolder folder;
  makeTree(folder, "tree");
  const std::string tree = folder.path + "tree/";
  const struct {
    const char* name;
    int32_t status, isFolder, isLink, size;
  } cases[] = {{"a.txt", PFU_SUCCESS, 0, 0, 1},
               {"deep/b c", PFU_SUCCESS, 0, 0, 1},
               {"missing", PFU_NOT_FOUND, 0, 0, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // pfu_stat leaves this unchanged if it fails, which is why the missing file is expected to
    // have size 0.
    pfu_file_info info = {};
    EXPECT_EQ(pfu_stat((tree + c.name).c_str(), &info), c.status);
    EXPECT_EQ(info.size, c.size);
    EXPECT_EQ(pfu_is_dir((tree + c.name).c_str()), c.isFolder);
  }
  EXPECT_TRUE(pfu_is_dir((tree + "link").c_str()) && pfu_is_link((tree + "link").c_str()));
  // The length is checked before the file is looked for, so the status isn't PFU_NOT_FOUND.
  EXPECT_EQ(pfu_stat(std::string(256, 'x').c_str(), nullptr), PFU_TOO_LONG);

  // The lower 32 bits of this size are all 0. If it were simply cut off, the file would seem to be
  // empty instead of too large.
  fs::resize_file(folder.write("large", ""), 1LL << 32);
  int32_t size;
  EXPECT_EQ(pfu_get_file_size((folder.path + "large").c_str(), &size), PFU_TOO_LARGE);
  EXPECT_TRUE(pfu_is_readable((folder.path + "large").c_str()));
  EXPECT_EQ(pfu_add_permissions((tree + "a.txt").c_str(), 2, 6), PFU_NO_CHANGE);
}

TEST(HandleFiles, AreListedByPattern) {
  const TestFolder folder;
  makeTree(folder, "tree");
  const std::string tree = folder.path + "tree";
  EXPECT_EQ(namesIn(tree, "*.txt"), std::set<std::string>({"a.txt"}));
  // The broken link is listed like any other name, though its target doesn't exist.
  EXPECT_EQ(namesIn(tree, nullptr),
            std::set<std::string>({"a.txt", "A.TXT", "deep", "link", "broken"}));
  EXPECT_TRUE(namesIn("/", nullptr).contains("proc"));
  pfu_dir* listing;
  // A missing folder, an empty path and a file in place of a folder all give the same status.
  for (const std::string& missing : {tree + "/no", std::string(), tree + "/a.txt"}) {
    EXPECT_EQ(pfu_opendir(missing.c_str(), &listing), PFU_NOT_FOUND) << missing;
  }
}

TEST(HandleFiles, ListedNamesMeanTheirOwnFiles) {
  const TestFolder folder;
  // '|' separates folders in the paths of these functions, but Linux allows it in a name. The
  // listed name has to lead back to "x|y" and not to the file "y" in folder "x".
  folder.write("x|y", "");
  folder.write("x/y", "");
  // The folder "x" doesn't match, since the pattern needs a "y" at the end, so exactly one name is
  // left.
  const auto names = namesIn(folder.path, "x*y");
  ASSERT_EQ(names.size(), 1u);
  pfuPath path;
  EXPECT_TRUE(pfu_cat_path(folder.path.c_str(), names.begin()->c_str(), path));
  EXPECT_EQ(pfu_remove_file(path, 0), PFU_SUCCESS);
  EXPECT_FALSE(folder.has("x|y"));
  EXPECT_TRUE(folder.has("x/y"));
}

TEST(HandleFiles, FoldersAreMadeWithTheirParents) {
  const TestFolder folder;
  const std::string file = folder.write("file", "");
  EXPECT_EQ(pfu_make_dir(file.c_str(), 1, 0), PFU_NO_FOLDER);
  // Above 2147483647 bytes pfu_stat returns PFU_TOO_LARGE. The file must still be recognised as
  // something that isn't a folder.
  fs::resize_file(file, 3'000'000'000);
  EXPECT_EQ(pfu_make_dir(file.c_str(), 1, 0), PFU_NO_FOLDER);
  EXPECT_EQ(pfu_make_dir((folder.path + "a/b/c").c_str(), 0, 0), PFU_NOT_FOUND);
  EXPECT_EQ(pfu_make_dir((folder.path + "a/b/c").c_str(), 1, 1), PFU_SUCCESS);
  // A folder that exists already counts as made, even without the option for parents.
  EXPECT_EQ(pfu_make_dir((folder.path + "a/b/c").c_str(), 0, 0), PFU_SUCCESS);
  EXPECT_TRUE(folder.has("a/b/c"));
}

TEST(HandleFiles, RemovalStaysInTheTree) {
  const TestFolder folder;
  makeTree(folder, "tree");
  const std::string tree = folder.path + "tree";
  EXPECT_NE(pfu_remove_dir(tree.c_str(), 0, 0), PFU_SUCCESS);
  // Removing with contents takes away only the link; the check of "outside/kept" below shows that
  // its target was spared.
  EXPECT_EQ(pfu_remove_dir((tree + "/link").c_str(), 1, 0), PFU_SUCCESS);
  EXPECT_FALSE(fs::is_symlink(tree + "/link"));
  // The link is put back so that the removal of the whole tree meets it too.
  fs::create_symlink("../outside", tree + "/link");
  for (const int32_t withContents : {0, 1}) {
    EXPECT_EQ(pfu_remove_dir((tree + "/a.txt").c_str(), withContents, 0), PFU_NOT_FOUND);
  }
  EXPECT_EQ(pfu_remove_dir(tree.c_str(), 1, 1), PFU_SUCCESS);
  EXPECT_FALSE(folder.has("tree"));
  EXPECT_EQ(folder.read("outside/kept"), "kept");
  // For a folder that doesn't exist the option matters: without contents the removal succeeds,
  // with contents it returns PFU_NOT_FOUND.
  EXPECT_EQ(pfu_remove_dir(tree.c_str(), 0, 0), PFU_SUCCESS);
  EXPECT_EQ(pfu_remove_dir(tree.c_str(), 1, 0), PFU_NOT_FOUND);
  EXPECT_EQ(pfu_remove_file(tree.c_str(), 0), PFU_SUCCESS);
}

TEST(HandleFiles, AWalkVisitsFoldersFirstAndNoLinks) {
  const TestFolder folder;
  makeTree(folder, "tree");
  // A link to its own folder: a walk that followed it would go round in circles.
  fs::create_symlink(".", folder.path + "tree/deep/self");
  std::vector<std::string> visited;
  // The visitor is a plain function pointer, so the lambda can't capture anything and gets the
  // list through `context`.
  const auto visit = [](void* context, const char* path, const pfu_file_info* info, int32_t*) {
    // Keeps what follows the last '|' and marks links with "@". The starting path contains no '|'
    // and stays whole.
    static_cast<std::vector<std::string>*>(context)->push_back(
        std::string(strrchr(path, '|') ? strrchr(path, '|') + 1 : path) +
        (info->isLink ? "@" : ""));
  };
  const std::string tree = folder.path + "tree";
  EXPECT_EQ(pfu_walk_tree(tree.c_str(), visit, &visited), PFU_SUCCESS);
  // The tree itself and six entries; "broken" isn't among them. The count would reveal a second
  // visit, which the set below would hide.
  ASSERT_EQ(visited.size(), 7u);
  EXPECT_EQ(visited[0], tree);
  EXPECT_EQ(std::set<std::string>(visited.begin() + 1, visited.end()),
            std::set<std::string>({"a.txt", "A.TXT", "deep", "b c", "self@", "link@"}));
  EXPECT_LT(std::find(visited.begin(), visited.end(), "deep"),
            std::find(visited.begin(), visited.end(), "b c"));
}

TEST(HandleFiles, AWalkTellsWhatItCantReach) {
  // Root can enter a folder whatever its permissions are, so the failure can be seen only as an
  // ordinary user.
  const OrdinaryUser user;
  if (!user.hasTemporaryFolder()) GTEST_SKIP();
  const TestFolder folder;
  folder.write("closed/a", "");
  fs::permissions(folder.path + "closed", fs::perms::none);
  const auto visit = [](void*, const char*, const pfu_file_info*, int32_t*) {};
  EXPECT_EQ(pfu_walk_tree(folder.path.c_str(), visit, nullptr), PFU_ACCESS_DENIED);
  // Gives access back, so that the folder can be emptied again.
  fs::permissions(folder.path + "closed", fs::perms::owner_all);
}

TEST(HandleFiles, AMoveLosesNothing) {
  const TestFolder folder;
  makeTree(folder, "tree");
  makeTree(folder, "old");
  const auto move = [&](const char* from, const char* to) {
    return pfu_move((folder.path + from).c_str(), (folder.path + to).c_str(), 0, 1);
  };
  EXPECT_EQ(move("missing", "old"), PFU_NOT_FOUND);
  EXPECT_EQ(move("tree", "tree"), PFU_BAD_ARGUMENT);
  // Neither folder may contain the other. The reads below show that both refusals left the trees
  // whole.
  EXPECT_NE(move("tree", "tree/deep"), PFU_SUCCESS);
  EXPECT_NE(move("tree/deep", "tree"), PFU_SUCCESS);
  EXPECT_EQ(folder.read("tree/deep/b c"), "b");
  EXPECT_EQ(folder.read("old/a.txt"), "a");

  // If the move merged the folders instead of replacing the old one, "old/a.txt" would still be
  // there afterwards.
  fs::remove(folder.path + "tree/a.txt");
  EXPECT_EQ(move("tree", "old"), PFU_SUCCESS);
  EXPECT_FALSE(folder.has("tree") || folder.has("old/a.txt"));
  EXPECT_EQ(folder.read("old/deep/b c"), "b");
  EXPECT_EQ(move("old/A.TXT", "outside/kept"), PFU_SUCCESS);
  EXPECT_EQ(folder.read("outside/kept"), "A");
  // Only "old" and "outside" remain. A temporary name for the replaced folder would be counted
  // here.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 2);  // nothing was left behind

  const std::string longest(250, 'n');  // in a path of 259 units at most
  makeTree(folder, "new");
  folder.write(longest + "/old", "");
  const fs::path folderBefore = fs::current_path();
  // The long name fits only as a relative path, so the test changes to the folder. This applies to
  // the whole process and is undone right after the move.
  fs::current_path(folder.path);
  EXPECT_EQ(pfu_move("new", (longest + "/").c_str(), 0, 1), PFU_SUCCESS);
  fs::current_path(folderBefore);
  EXPECT_EQ(folder.read(longest + "/a.txt"), "a");
  EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 3);
}

TEST(HandleFiles, AFolderThatCantBeRemovedIsNotReplaced) {
  const OrdinaryUser user;
  if (!user.hasTemporaryFolder()) GTEST_SKIP() << "only root gets at files here";
  const TestFolder folder;
  folder.write("new/f", "new");
  folder.write("old/f", "old");
  folder.write("old/readonly/f", "");
  // Deleting a file needs write permission for its folder, so "f" in here can't be removed, and
  // neither can "old".
  fs::permissions(folder.path + "old/readonly", fs::perms(0555));
  const auto move = [&] {
    return pfu_move((folder.path + "new").c_str(), (folder.path + "old").c_str(), 0, 0);
  };
  EXPECT_EQ(move(), PFU_ACCESS_DENIED);
  // Both files still have their contents, so the refused move neither lost the new folder nor
  // emptied the old one.
  EXPECT_EQ(folder.read("new/f") + folder.read("old/f"), "newold");
  fs::permissions(folder.path + "old/readonly", fs::perms(0755));
  EXPECT_EQ(move(), PFU_SUCCESS);
  EXPECT_EQ(folder.read("old/f"), "new");
  EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 1);
}

TEST(HandleFiles, ThatAreSpeltOtherwiseStay) {
  const TestFolder folder;
  // The calls below use names that differ from these only in case. They must be treated as other
  // files: not found, or newly made beside the existing ones.
  folder.write("Plan/x", "x");
  folder.write("Read.txt", "old");
  folder.write("new/y", "y");
  folder.write("file", "f");
  const auto at = [&](const char* name) { return folder.path + name; };
  EXPECT_EQ(pfu_remove_dir(at("plan").c_str(), 1, 0), PFU_NOT_FOUND);
  // A file that doesn't exist counts as removed.
  EXPECT_EQ(pfu_remove_file(at("read.txt").c_str(), 0), PFU_SUCCESS);
  EXPECT_EQ(pfu_move(at("new").c_str(), at("plan").c_str(), 0, 0), PFU_SUCCESS);
  EXPECT_EQ(pfu_copy_file(at("file").c_str(), at("read.txt").c_str(), 0), PFU_SUCCESS);
  EXPECT_EQ(pfu_move(at("FILE").c_str(), at("read.txt").c_str(), 0, 0), PFU_NOT_FOUND);
  EXPECT_TRUE(folder.has("Plan/x") && folder.has("plan/y") && folder.has("file"));
  EXPECT_EQ(folder.read("Read.txt") + folder.read("read.txt"), "oldf");
}

TEST(HandleFiles, ACopyIsWholeOrNone) {
  const TestFolder folder;
  // Far more than the 5000 given to FullDisk below, so writing fails partway.
  const std::string contents(100000, 'x');
  const std::string from = folder.write("from", contents);
  const std::string to = folder.write("to", "old");
  EXPECT_EQ(pfu_copy_file((folder.path + "no").c_str(), to.c_str(), 0), PFU_NOT_FOUND);
  EXPECT_FALSE(folder.has("no"));
  {
    const FullDisk disk(5000);
    EXPECT_EQ(pfu_copy_file(from.c_str(), to.c_str(), 0), PFU_TOO_LARGE);
    EXPECT_EQ(pfu_replace_string("a", "b", from.c_str(), to.c_str()), PFU_TOO_LARGE);
  }
  // A read-only target is refused even with `force`, and also when text is replaced.
  fs::permissions(to, fs::perms::owner_read);
  EXPECT_EQ(pfu_copy_file(from.c_str(), to.c_str(), 1), PFU_ACCESS_DENIED);
  EXPECT_EQ(pfu_replace_string("a", "b", from.c_str(), to.c_str()), PFU_ACCESS_DENIED);
  fs::permissions(to, fs::perms::owner_all);
  EXPECT_EQ(pfu_copy_file(from.c_str(), folder.path.c_str(), 1), PFU_BAD_ARGUMENT);
  EXPECT_EQ(pfu_copy_file(folder.path.c_str(), to.c_str(), 1), PFU_BAD_ARGUMENT);
  // None of the failures above has changed the target, whether they came before or during the
  // writing.
  EXPECT_EQ(folder.read("to"), "old");
  EXPECT_EQ(pfu_copy_file(from.c_str(), to.c_str(), 1), PFU_SUCCESS);
  EXPECT_EQ(folder.read("to"), contents);
}

TEST(HandleFiles, TextIsReplacedWhereverItLies) {
  const TestFolder folder;
  const std::string from = folder.path + "from", to = folder.path + "to";
  // In the first case the first block of 512 bytes ends after "bol", so the match spans two
  // blocks. The second has a zero byte, which must not end the text. In the third, matches don't
  // overlap: two pairs are replaced and one "a" is left. The last ends in the beginning of a
  // match, which has to be written unchanged.
  const struct {
    size_t before;  // characters that stay
    std::string_view text;
    const char *old, *replacement;
    std::string_view result;
  } cases[] = {
      {509, "bolt!", "bolt", "nut", "nut!"},
      {0, {"a\0bolt", 6}, "bolt", "", {"a\0", 2}},
      {0, "aaaaa", "aa", "b", "bba"},
      {0, "bol", "bolt", "nut", "bol"},
  };
  for (const auto& c : cases) {
    const std::string kept(c.before, 'x');
    folder.write("from", kept + std::string(c.text));
    EXPECT_EQ(pfu_replace_string(c.old, c.replacement, from.c_str(), to.c_str()), PFU_SUCCESS);
    EXPECT_EQ(folder.read("to"), kept + std::string(c.result));
  }
  EXPECT_EQ(pfu_replace_string("", "x", from.c_str(), to.c_str()), PFU_BAD_ARGUMENT);
  // One character more than the longest string allowed.
  EXPECT_EQ(pfu_replace_string(std::string(512, 'x').c_str(), "", from.c_str(), to.c_str()),
            PFU_MISUSE);
  // Source and target are the same file, which is noticed before anything is written: the text of
  // the last case is still there.
  EXPECT_EQ(pfu_replace_string("b", "x", from.c_str(), from.c_str()), PFU_BUSY);
  EXPECT_EQ(folder.read("from"), "bol");
}

TEST(HandleFiles, HaveACheckValue) {
  const TestFolder folder;
  uint32_t value;
  EXPECT_EQ(pfu_checksum_file(folder.write("abc", "abc").c_str(), &value), PFU_SUCCESS);
  // Three bytes; 97 + 98 + 99 is 294, which leaves 38 modulo 256; and the exclusive or of the
  // three is 96.
  EXPECT_EQ(value, 3u << 16 | 38u << 8 | 96u);
  EXPECT_EQ(pfu_checksum_file(folder.write("empty", "").c_str(), &value), PFU_SUCCESS);
  EXPECT_EQ(value, 0u);
  EXPECT_EQ(pfu_checksum_file((folder.path + "no").c_str(), &value), PFU_NOT_FOUND);
}

TEST(HandleFiles, StreamsAreCopiedInPart) {
  const TestFolder folder;
  const struct {
    int32_t count, copied, status;
  } cases[] = {{1000, 600, PFU_END_OF_FILE},
               {-1, 600, PFU_SUCCESS},
               {600, 600, PFU_SUCCESS},
               {7, 7, PFU_SUCCESS},
               {0, 0, PFU_SUCCESS}};
  // With 600 bytes the copy needs more than one block, so counts below, at and above the length
  // take different paths.
  folder.write("from", std::string(600, 'x'));
  for (const auto& c : cases) {
    pfuOpenStream from, to;
    ASSERT_EQ(pfuOpenExisting((folder.path + "from").c_str(), PFU_BINARY, &from), PFU_SUCCESS);
    ASSERT_EQ(pfuOpenEmpty((folder.path + "to").c_str(), PFU_BINARY, &to), PFU_SUCCESS);
    // No case expects -1, so a function that didn't set `copied` would be noticed.
    int32_t copied = -1;
    EXPECT_EQ(pfu_copy_stream(from, to, c.count, &copied), c.status);
    EXPECT_EQ(copied, c.copied);
    // Closed before the size is read, so that no bytes are still waiting in a buffer.
    EXPECT_EQ(to.close(), PFU_SUCCESS);
    EXPECT_EQ(folder.read("to").size(), static_cast<size_t>(c.copied));
  }
}
