/*
 * Checks who may take over or remove a hidden folder, by making real ones and then disturbing
 * them. leaveFolder() forks a child that ends without cleaning up, the tests change what it left,
 * and find() has to judge the result. For the moment between making and opening a folder, this
 * program replaces mkdir and runs afterMkdir inside it. Cases that need a folder of another user
 * run only as root.
 */
#include "foundation/dpg/unfinished.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <utility>

#include "platform/plat/test_folder.h"

namespace fs = std::filesystem;

// What somebody else does right after this process has made its next folder.
static std::function<void()> afterMkdir;

// Takes the place of the system's function in this program.
extern "C" int mkdir(const char* name, mode_t mode) noexcept {
  // mkdirat does the work, since a call of mkdir would end up in this function again.
  const int result = mkdirat(AT_FDCWD, name, mode);
  // The exchange empties afterMkdir before the call, so the action runs once and the next folder
  // that make() tries is left alone.
  if (afterMkdir) std::exchange(afterMkdir, nullptr)();
  return result;
}

namespace {

// Leaves a hidden folder with a file and a list, as a process does that is killed.
void leaveFolder(const std::string& folder, const std::string& list = "moves") {
  // A child is needed because the lock on the list must go with its process, and _exit must skip
  // the destructor, which would remove the folder.
  const pid_t child = fork();
  if (child == 0) {
    const auto made = dpgUnfinished::make(folder);
    std::ofstream(made->path() + "part") << "text";
    _exit(made->add(list) ? 0 : 1);
  }
  int status = 0;
  waitpid(child, &status, 0);
  ASSERT_EQ(status, 0);
}

TEST(dpgUnfinished, IsForItsUserAloneAndGoesWithItsObject) {
  const TestFolder folder;
  const std::string hidden = folder.path + ".unfinished_1";
  auto made = dpgUnfinished::make(folder.path);
  fs::create_directories(made->path() + "a/b");
  std::ofstream(made->path() + "a/b/file") << "text";
  EXPECT_EQ(fs::status(hidden).permissions(), fs::perms::owner_all);
  std::shared_ptr<dpgUnfinished> left;
  // find() opens the list anew, and flock treats that as a separate holder. So the folder counts
  // as busy even within the process that made it.
  EXPECT_EQ(dpgUnfinished::find(folder.path, made->name(), &left), dpgUnfinished::BUSY);
  made = nullptr;
  EXPECT_TRUE(fs::is_empty(folder.path));
}

// Others can rename folders where they may write, and put another folder of this user there.
TEST(dpgUnfinished, CountsOnlyAsItWasLeft) {
  const std::string name = ".unfinished_1";
  const struct {
    const char* name;
    std::function<void(const std::string& path)> change;
    dpgUnfinished::State state;
  } cases[] = {
      {"as it was left", [](const std::string&) {}, dpgUnfinished::LEFT},
      {"a copy",
       [](const std::string& path) {
         // The copy has the same name and content but is another folder, so the identity at the
         // start of its list no longer fits.
         fs::copy(path, path + "0", fs::copy_options::recursive);
         fs::remove_all(path);
         fs::rename(path + "0", path);
         // The rights are set to 0700 again so that the result depends on the identity and not on
         // the rights of the copy.
         fs::permissions(path, fs::perms::owner_all);
       },
       dpgUnfinished::BUSY},
      {"open to others", [](const std::string& path) { fs::permissions(path, fs::perms(0750)); },
       dpgUnfinished::BUSY},
      {"a list that others may write",
       [](const std::string& path) { fs::permissions(path + "/list", fs::perms(0620)); },
       dpgUnfinished::BUSY},
      {"a list with another name",
       [](const std::string& path) { fs::create_hard_link(path + "/list", path + "/link"); },
       dpgUnfinished::BUSY},
      {"a private folder", [](const std::string& path) { fs::remove(path + "/list"); },
       dpgUnfinished::BUSY},
      {"a list of earlier versions",
       [](const std::string& path) {
         // A plain file now has the folder's name. open() stops at the file type and leaves it in
         // place.
         fs::remove_all(path);
         std::ofstream(path) << "\n";
       },
       dpgUnfinished::BUSY},
      {"killed before the list was written",
       [](const std::string& path) {
         // An empty list counts as a killed start only if nothing else is in the folder. With
         // "part" still there the state would be BUSY.
         fs::remove(path + "/part");
         fs::resize_file(path + "/list", 0);
       },
       dpgUnfinished::GONE},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TestFolder folder;
    leaveFolder(folder.path);
    c.change(folder.path + name);
    std::shared_ptr<dpgUnfinished> left;
    EXPECT_EQ(dpgUnfinished::find(folder.path, name, &left), c.state);
    EXPECT_EQ(left != nullptr, c.state == dpgUnfinished::LEFT);
    EXPECT_EQ(left ? left->list() : "moves", "moves");
    // Ends the object before the next check, which shows that a folder from find() stays unless
    // remove() is called.
    left = nullptr;
    EXPECT_EQ(folder.has(name), c.state != dpgUnfinished::GONE);
  }
}

TEST(dpgUnfinished, CountsOnlyInItsFolderUnderItsName) {
  // The first place keeps the name but changes the folder above, the second does the reverse.
  // Either is enough to make the identity differ.
  for (const std::string place : {"b/.unfinished_1", "a/.unfinished_2"}) {
    SCOPED_TRACE(place);
    const TestFolder folder;
    fs::create_directories(folder.path + "a");
    fs::create_directories(folder.path + "b");
    leaveFolder(folder.path + "a/");
    fs::rename(folder.path + "a/.unfinished_1", folder.path + place);
    std::shared_ptr<dpgUnfinished> left;
    EXPECT_EQ(dpgUnfinished::find(folder.path + place.substr(0, 2), place.substr(2), &left),
              dpgUnfinished::BUSY);
  }
}

// Whoever may write in the folder can put another one in the place of a new hidden folder.
TEST(dpgUnfinished, IsNoFolderInWhichOthersMayWrite) {
  const TestFolder folder;
  const std::string place = folder.path + ".unfinished_1";
  for (const bool isOwn : {true, false}) {
    if (!isOwn && geteuid() != 0) continue;  // only root can give folders away
    SCOPED_TRACE(isOwn ? "this user's" : "another user's");
    // Runs within make(), after mkdir and before the folder is opened. Either the group gets
    // rights that the new list lacks, or the owner differs from the list's. Both make isPrivate()
    // fail, so begin() gives up.
    afterMkdir = [&] {
      fs::permissions(place, fs::perms(isOwn ? 0770 : 0700));
      EXPECT_TRUE(isOwn || chown(place.c_str(), 65534, 65534) == 0);
    };
    const auto made = dpgUnfinished::make(folder.path);
    ASSERT_TRUE(made);
    // make() removes the rejected folder and goes on with the next number instead of trying 1
    // again.
    EXPECT_EQ(made->name(), ".unfinished_2");
    EXPECT_FALSE(fs::exists(place));
  }
}

TEST(dpgUnfinished, OfAnotherUserStays) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give folders away";
  const TestFolder folder;
  leaveFolder(folder.path);
  // Only the folder changes its owner, not the files in it. That is enough, since open() compares
  // the folder's owner before it opens anything.
  ASSERT_EQ(chown((folder.path + ".unfinished_1").c_str(), 65534, 65534), 0);
  std::shared_ptr<dpgUnfinished> left;
  EXPECT_EQ(dpgUnfinished::find(folder.path, ".unfinished_1", &left), dpgUnfinished::FOREIGN);
}

// Ctrl-C often comes together with a signal of the parent process.
TEST(dpgAbandon, ASecondSignalLetsTheFirstRemoveEverything) {
  const TestFolder folder;
  const auto end = [&] {
    const auto made = dpgUnfinished::make(folder.path);
    fs::create_directories(made->path() + "a/b");
    // Each entry takes at least 24 bytes, so 300 of them don't fit into the block of 2048 bytes in
    // forEntries(), and the removal has to read the folder several times.
    for (int number = 0; number < 300; number++) {
      std::ofstream(made->path() + "a/" + std::to_string(number)) << "text";
    }
    const bool mayFirstEnd = dpgAbandon(SIGINT, nullptr);
    const bool maySecondEnd = dpgAbandon(SIGTERM, nullptr);
    // _exit skips the destructor of `made`, so the empty folder found below is the work of
    // dpgAbandon.
    _exit(mayFirstEnd && !maySecondEnd ? 0 : 1);
  };
  // EXPECT_EXIT runs end() in a child process, so the signals' handling doesn't affect the test
  // program itself.
  EXPECT_EXIT(end(), testing::ExitedWithCode(0), "");
  EXPECT_TRUE(fs::is_empty(folder.path));
}

}  // namespace
