/*
 * Tests folder scans and the lists of search folders on real files in temporary folders. Scans are
 * checked for filtering, sorting, length limits and failures halfway. The tests named DISABLED_
 * are run through runChild by the test that follows them, which compares what they print. They
 * need a process of their own because one uses up the memory that all scans share, and the other
 * changes the current folder.
 */
#include "toolkit/files/services/dir_scan.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "toolkit/files/folders/test_records.h"
#include "toolkit/files/services/search_lists.h"
#include "toolkit/files/test_location.h"
#include "toolkit/files/test_reports.h"
#include "toolkit/test_child.h"

namespace {

using Names = std::vector<std::string>;

std::u16string wide(const std::string& path) { return plat::ToUtf16("C:" + path); }

// The arguments are the entries themselves, not pointers to array elements as with qsort, so they
// are cast only once.
int32_t byName(const void* a, const void* b, void*) {
  return strcmp(static_cast<const zem_dirent*>(a)->name, static_cast<const zem_dirent*>(b)->name);
}

int32_t holds(const char16_t*, const char16_t* name, void* first, void*) {
  return std::u16string_view(name).find(*static_cast<char16_t*>(first)) !=
         std::u16string_view::npos;
}

TEST(DirScan, TellsFilesAndFolders) {
  const TestFolder folder;
  // 116 bytes is the longest name that is listed. The same name with an x added has 117 and is
  // left out, as is the one of 250.
  const std::string longest(116, 'l');
  for (const std::string& name : {std::string("Bolt.PRT.3"), std::string("a"), longest,
                                  longest + "x", std::string(250, 'y')}) {
    folder.write(name, "");
  }
  folder.write("sub/x", "");
  zem_dirent** entries = nullptr;
  const auto scan = [&](scandir_filter_fn* filter, char16_t letter) {
    const int32_t count =
        zem_scandir(wide(folder.path).c_str(), &entries, filter, byName, &letter, nullptr);
    Names names;
    for (int32_t i = 0; i < count; i++) {
      EXPECT_EQ(entries[i]->length, strlen(entries[i]->name));
      names.push_back(entries[i]->name);
    }
    return names;
  };
  // strcmp compares bytes, so the capital B comes before the small letters.
  EXPECT_EQ(scan(nullptr, 0), (Names{"Bolt.PRT.3", "a", longest, "sub"}));
  EXPECT_EQ(scan(holds, u'u'), (Names{"sub"}));
  EXPECT_EQ(scan(holds, u'?'), (Names{}));
}

// Names are found even if the whole path is too long for a file record.
TEST(DirScan, DeepFoldersTellTheirNames) {
  const TestFolder folder;
  // Pads the folder's path to 230 characters. With the slash and a name of 50 the whole path has
  // 281, before C: is added.
  const std::string dir = folder.path + std::string(230 - folder.path.size(), 'd');
  folder.write(dir.substr(folder.path.size()) + "/" + std::string(50, 'n'), "");
  zem_dirent** entries = nullptr;
  EXPECT_EQ(zem_scandir(wide(dir).c_str(), &entries, nullptr, nullptr, nullptr, nullptr), 1);
  EXPECT_EQ(entries[0]->length, 50);
}

TEST(DirScan, HalfAListingIsNone) {
  TestLocation location;
  const TestFolder folder;
  folder.write("a", "");
  const std::u16string name = u"test:" + wide(folder.path);
  zem_dirent** entries = nullptr;
  EXPECT_EQ(zem_scandir(name.c_str(), &entries, nullptr, nullptr, nullptr, nullptr), 1);
  // A listing has to end with PFA_E_QUIT. Any other status, such as this error, makes the scan
  // drop the names it has and return -1 instead of a shorter list.
  location.answer(PfaDirReadNext, PFA_E_ERROR);
  EXPECT_EQ(zem_scandir(name.c_str(), &entries, nullptr, nullptr, nullptr, nullptr), -1);
}

TEST(DirScan, DISABLED_blocks) {
  zem_dirent entry = {10, "0123456789"};
  const auto* const first = reinterpret_cast<char*>(allocate_zem_dirent(&entry));
  const auto* const second = reinterpret_cast<char*>(allocate_zem_dirent(&entry));
  // An entry takes 2 bytes for the length, 10 for the name and 2 more, so the next one starts 14
  // bytes later.
  printf("%d ", static_cast<int>(second - first));
  int64_t count = 2;
  std::string report = reportsOf([&] {
    while (allocate_zem_dirent(&entry)) count++;
  });
  int64_t room = 0;
  // An entry is stored only while 120 bytes are free, though it uses 14. The first block of 5000
  // bytes could hold 357 entries but takes 349. Each block loses fewer than 10 this way, which
  // gives the lower bound below.
  for (int32_t block = 0; block < 41; block++) room += dirent_block_size(block) / 14;
  printf("%d %d ", count<room, count> room - 41 * 10);
  printf("%d ", static_cast<int>(std::ranges::count(report, '\n')));
  printf("%d ", report.find("Directory too large !") != report.npos);
  // Running out of memory resets the store to its first block, which is never freed, so the next
  // entry lands at the very first address again.
  printf("%d", reinterpret_cast<char*>(allocate_zem_dirent(&entry)) == first);
}

TEST(DirScan, EntriesLieInGrowingBlocks) {
  // The memory grows by 39 blocks from the second one on, and then is used up.
  EXPECT_EQ(runChild("DirScan.DISABLED_blocks").output, "14 1 1 40 1 1");
}

// ---- Lists of folders

TEST(SearchLists, TheFirstFolderWins) {
  const TestFolder folder;
  for (const char* name : {"a/x.txt", "b/x.txt", "b/y.txt"}) folder.write(name, name);
  const std::u16string a = wide(folder.path + "a"), b = wide(folder.path + "b");
  pfaText found = {};
  const auto find = [&](const char16_t* name) {
    return search_path_find(name, 7, &found) ? plat::ToUtf8(found) : "";
  };
  EXPECT_EQ(find(u"x.txt"), "");
  // Folder a is added twice. Both calls succeed, but a single removal below is enough to drop it.
  for (const std::u16string& dir : {a, b, a}) EXPECT_EQ(search_path_add(7, dir.c_str()), 1);
  // The lists 0 and 8 are refused, and so is a folder name of 260 characters.
  EXPECT_EQ(search_path_add(0, a.c_str()), 0);
  EXPECT_EQ(search_path_add(8, a.c_str()), 0);
  EXPECT_EQ(search_path_add(7, std::u16string(260, u'a').c_str()), 0);
  const std::string start = plat::ToUtf8(wide(folder.path));
  EXPECT_TRUE(find(u"x.txt").ends_with("a\\x.txt"));
  EXPECT_TRUE(find(u"y.txt").ends_with("b\\y.txt"));
  EXPECT_EQ(search_path_remove(7, a.c_str()), 1);
  EXPECT_EQ(search_path_remove(7, a.c_str()), 0);
  EXPECT_TRUE(find(u"x.txt").ends_with("b\\x.txt"));

  FILE* const file = open_in_search_path(u"y.txt", 7, false);
  ASSERT_NE(file, nullptr);
  fclose(file);
  search_path_remove(7, b.c_str());
  EXPECT_EQ(open_in_search_path(u"y.txt", 7, false), nullptr);
}

TEST(SearchLists, DISABLED_missing) {
  const TestFolder folder;
  // The message file is written to the current folder, so this puts it where folder.read can find
  // it.
  ASSERT_EQ(chdir(folder.path.c_str()), 0);
  open_in_search_path(u"none.txt", 1, true);
  printf("%s", folder.read("msgerror.txt").c_str());
}

TEST(SearchLists, AMissingFileIsTold) {
  const std::string output = runChild("SearchLists.DISABLED_missing").output;
  // The message appears twice: first as the direct output of the call, then at the end as the
  // content of msgerror.txt, which the child prints.
  EXPECT_TRUE(output.starts_with("Could not find file none.txt\n")) << output;
  EXPECT_TRUE(output.ends_with("\nFile Not Found:\nCould not find file none.txt")) << output;
}

}  // namespace
