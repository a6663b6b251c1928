// Calls through btk_disk(): a replay returns the recorded results and changes only its copies.
#include <unistd.h>

#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/replay_test.h"

namespace {

// Joins the entries into one text in the order in which list() reports them, so a replay has to
// return them in the recorded order, too. The last digit tells whether the listing was complete:
// one entry "b" of type 8 gives "b:8 1".
std::string listOf(const std::string& folder) {
  std::string all;
  const bool isWhole = btk_disk().list(folder.c_str(), [&](const char* name, unsigned char type) {
    all += std::string(name) + ":" + std::to_string(type) + " ";
  });
  return all + std::to_string(isWhole);
}

// Works in a folder that holds "old".
std::string workOnDisk(const std::string& folder) {
  // Static, so that the lambda below can use it without a capture. The assignment stands apart
  // because an initializer would run in the first call of this function alone.
  static std::string at;
  at = folder;
  // Returns a pointer that stays valid until the second call after this one. Two buffers take
  // turns (index 1, then 0, then 1), so a function with two paths, such as rename, gets two
  // different texts.
  const auto path = [](const char* name) {
    static thread_local std::string names[2];
    static thread_local int next = 0;
    next = 1 - next;
    return (names[next] = at + name).c_str();
  };
  // The order matters, since later calls use what earlier ones have made. For example, "a" gets
  // the files "copy" and "same", "copy" becomes "b", and "a" becomes "c". The exchange then swaps
  // "c" with the empty folder "d", so rmdir can remove "c" but not "d".
  const std::vector<ReplayedCall> calls = {
      {"another case", [&] { return btk_disk().existingPath(at + "OLD"); }},
      {"new path", [&] { return btk_disk().newPath(at + "NEW"); }},
      {"real path", [&] { return btk_disk().realPath(path("../work/old")); }},
      {"no real path", [&] { return btk_disk().realPath(path("none")); }},
      {"current folder", [] { return btk_disk().currentFolder(); }},
      {"random number",
       [] {
         // Both the status and the number go into the result, so a replay that drew a new number
         // would be noticed.
         uint64_t number = 0;
         return std::to_string(btk_disk().randomNumber(&number)) + std::to_string(number);
       }},
      {"size and time",
       [&] {
         // A program can't choose the change time of a file, so equal nanoseconds in a replay show
         // that the structure was filled from the recording.
         struct stat info = {};
         const int status = btk_disk().stat(path("old"), &info);
         return std::to_string(status) + " " + std::to_string(info.st_size) + " " +
                std::to_string(info.st_ctim.tv_nsec);
       }},
      {"missing", [&] { return std::to_string(btk_disk().isThere(path("none"))); }},
      {"access", [&] { return std::to_string(btk_disk().access(path("old"), X_OK)); }},
      {"free space",
       [&] {
         // Free space changes whenever something else writes to the disk, so this value, too, has
         // to come from the recording.
         struct statvfs info = {};
         const int status = btk_disk().statvfs(path("old"), &info);
         return std::to_string(status) + " " + std::to_string(info.f_bavail);
       }},
      {"list", [&] { return listOf(at); }},
      {"no list", [&] { return listOf(at + "none"); }},

      {"new file", [&] { return std::to_string(btk_disk().makeFile(path("new"), 0600)); }},
      {"twice", [&] { return std::to_string(btk_disk().makeFile(path("new"), 0600)); }},
      {"new folder", [&] { return std::to_string(btk_disk().mkdir(path("a"), 0700)); }},
      {"permissions", [&] { return std::to_string(btk_disk().chmod(path("a"), 0750)); }},
      {"group", [&] { return std::to_string(btk_disk().setGroup(path("a"), getegid())); }},
      {"copy", [&] { return std::to_string(btk_disk().copyFile(path("old"), path("a/copy"), 0)); }},
      {"link", [&] { return std::to_string(btk_disk().link(path("old"), path("a/same"))); }},
      {"copied link",
       [&] { return std::to_string(btk_disk().copyLink(path("old"), path("x"), true)); }},
      {"rename", [&] { return std::to_string(btk_disk().rename(path("a/copy"), path("a/b"))); }},
      {"to a new name",
       [&] { return std::to_string(btk_disk().renameToNew(path("a"), path("c"))); }},
      {"to an old one",
       [&] { return std::to_string(btk_disk().renameToNew(path("c"), path("new"))); }},
      {"other folder", [&] { return std::to_string(btk_disk().mkdir(path("d"), 0700)); }},
      {"exchange", [&] { return std::to_string(btk_disk().exchange(path("c"), path("d"))); }},
      {"remove a file", [&] { return std::to_string(btk_disk().unlink(path("new"))); }},
      {"remove a folder", [&] { return std::to_string(btk_disk().rmdir(path("c"))); }},
      {"one that isn't empty", [&] { return std::to_string(btk_disk().rmdir(path("d"))); }},
      {"list again", [&] { return listOf(at + "d"); }},
      {"third folder", [&] { return std::to_string(btk_disk().mkdir(path("e"), 0700)); }},
      {"with a file", [&] { return std::to_string(btk_disk().link(path("old"), path("e/f"))); }},
      {"remove both", [&] { return std::to_string(btk_disk().removeTree(path("e"))); }},
  };
  return makeAll(calls);
}

}  // namespace

// Records the calls once, replays them while the real folder holds something else, and then
// replays the recording that the first replay has made. Each run has to return the same text.
TEST(DiskShims, AReplayChangesItsCopiesAlone) {
  const TestFolder folder;
  // The paths end with a slash because workOnDisk() appends names to its folder directly.
  const std::string work = folder.path + "work/", copies = folder.path + "copies/";
  const std::string first = folder.path + "first/", second = folder.path + "second/";
  const auto run = [&](const btkSbSettings& settings) {
    const Quiet quiet;
    btkSbStart(settings);
    const std::string result = workOnDisk(work);
    btkSbStop();
    return result;
  };
  folder.write("work/old", "contents");
  const std::string seen = run({BTK_SB_RECORD, first});
  const std::string left = treeOf(work);
  // "d/b" is the copy that was made as "a/copy", and "d/same" is the link to "old". Both reached
  // "d" through the exchange. The folder "e" is gone again.
  EXPECT_EQ(left, "d/b: contents\nd/same: contents\nd: \nold: contents\n");

  // Without "old", a replay that asked the real disk would get other results. The new file is a
  // trap: the calls end by making "e/f" and removing the tree "e", which would destroy it if they
  // reached the real folder.
  std::filesystem::remove_all(work);
  folder.write("work/e/f", "precious");
  EXPECT_EQ(run({BTK_SB_REPLAY, second, first, copies}), seen);
  // Copies lie below their folder under the full original path. substr(1) drops the leading slash,
  // since `copies` ends with one: "/t/work/" becomes "/t/copies/t/work/".
  EXPECT_EQ(treeOf(copies + work.substr(1)), left);
  EXPECT_EQ(treeOf(work), "e/f: precious\ne: \n");
  EXPECT_EQ(run({BTK_SB_REPLAY, "", second}), seen);  // the replay's own recording
  if (HasFailure()) printf("%s", seen.c_str());
}
