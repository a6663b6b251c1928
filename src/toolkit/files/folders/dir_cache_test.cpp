/*
 * Checks that a cached folder listing is used again while it may be, and is dropped after a
 * change, first through a test location with set answers and then on the real disk. The cache and
 * its settings belong to the whole process, so a test that switches autocache on has to switch it
 * off again. With autocache on nothing is compared with the disk, so a file written through
 * TestFolder shows up only after a call that drops the listing. Toolkit operations such as
 * deleting or moving have to drop it themselves.
 */
#include "toolkit/files/dir_cache.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <thread>
#include <vector>

#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/listing_trust.h"
#include "toolkit/files/folders/test_records.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/test_location.h"

namespace {

// A location that allows its listings to be cached, and says that they are up to date unless
// `isStale` is set.
class DirCache : public testing::Test {
 protected:
  DirCache() {
    location_.answer(PfaDirCacheEligible, 1);
    location_.answer(PfaDirCacheInvalid, 0);
    pfa_set_autocache(true);  // without this, the listing of a new folder isn't kept
  }
  ~DirCache() override {
    pfa_set_autocache(false);
    set_dir_cache_max(u"256");
  }

  // The folder gets one empty file, x, so a first count gives 1.
  pfaOwner dir(const std::string& name) {
    folder_.write(name + "/x", "");
    return pfaOwner(pfa_alloc_parsed(("test:C:" + folder_.path + name + "/").c_str()));
  }
  // Closing matters as much as reading: it gives a borrowed listing back, and until then other
  // readers are refused it. A failure gives -1, which no real count equals.
  static int count(pfa* dir) {
    int entries = 0;
    if (pfa_open_dir(dir) != 0) return -1;
    for (pfaScratch entry; pfa_read_dir_entry(dir, &entry) == 0;) entries++;
    return pfa_close(dir) == 0 ? entries : -1;
  }
  // Whether the folder's listing is still the cached one. A value is stored with the listing, and
  // is lost when the folder is read again.
  bool isKept(pfa* dir) {
    // If the listing is dropped, the new one starts with the value -1, so 7 can't come back by
    // chance.
    dir_cache_set_value(dir, 7);
    count(dir);
    return dir_cache_get_value(dir) == 7;
  }

  TestFolder folder_;
  TestLocation location_;
};

TEST_F(DirCache, KeepsAListingUntilTheFolderChanges) {
  const pfaOwner a = dir("a");
  EXPECT_EQ(count(a.get()), 1);
  EXPECT_TRUE(isKept(a.get()));
  const pfaOwner file(pfa_alloc_parsed(("test:C:" + folder_.path + "a/x").c_str()));
  EXPECT_EQ(pfa_delete_file(file.get(), PFA_DELETE_NAMED), 0);
  EXPECT_EQ(count(a.get()), 0);
  folder_.write("a/y", "");
  // The record still names the deleted x, which is enough, as only its parent folder is looked up.
  // Without this call the cached empty listing would give 0 again.
  dir_cache_invalidate_pfa(file.get(), false);
  EXPECT_EQ(count(a.get()), 1);
}

TEST_F(DirCache, AsksTheLocationUnlessItIsTrusted) {
  const pfaOwner a = dir("a");
  count(a.get());
  location_.answer(PfaDirCacheInvalid, 1);
  EXPECT_TRUE(isKept(a.get()));
  // Switching off drops a listing that the location advised against keeping. Any other is now
  // checked, and the answer 1 makes it stale. Either way the 7 is lost.
  pfa_set_autocache(false);
  EXPECT_FALSE(isKept(a.get()));
}

TEST_F(DirCache, LendsAListingToOneReader) {
  const pfaOwner first = dir("a");
  const pfaOwner second = dir("a");
  count(first.get());
  ASSERT_EQ(pfa_open_dir(first.get()), 0);
  pfaScratch entry;
  EXPECT_EQ(pfa_read_dir_entry(first.get(), &entry), 0);
  // The listing is lent to the first reader, so the second is refused it and reads the folder
  // itself.
  EXPECT_EQ(count(second.get()), 1);
  // A lent listing is only marked as stale, so the first reader can go on to its end. Closing then
  // drops it, which is why no value can be read or set afterwards.
  dir_cache_invalidate_pfa(&entry, false);  // while a reader still uses the listing
  EXPECT_EQ(pfa_read_dir_entry(first.get(), &entry), PFA_E_QUIT);
  EXPECT_EQ(pfa_close(first.get()), 0);
  EXPECT_EQ(dir_cache_get_value(first.get()), -1);
  EXPECT_FALSE(dir_cache_set_value(first.get(), 1));
}

TEST_F(DirCache, TellsVersionsWithoutReadingTheFolderAgain) {
  const pfaOwner a = dir("a");
  folder_.write("a/b.prt.3", "");
  const pfaOwner file(pfa_alloc_parsed(("test:C:" + folder_.path + "a/b.prt").c_str()));
  const auto newest = [&] {
    int32_t version = -1;
    EXPECT_EQ(pfa_get_file_version(file.get(), PFA_NEWEST, &version), 0);
    return version;
  };
  EXPECT_EQ(newest(), 3);
  ASSERT_EQ(pfa_open_dir(a.get()), 0);  // makes the cache keep a listing of all names
  location_.clear();
  // The folder is still open here, so the version has to be found while the listing is lent.
  EXPECT_EQ(newest(), 3);
  EXPECT_EQ(location_.count(PfaDirReadNext), 0);
  EXPECT_EQ(pfa_close(a.get()), 0);

  folder_.write("a/b.prt.4", "");
  dir_cache_invalidate_pfa(file.get(), false);
  EXPECT_EQ(newest(), 4);
}

TEST_F(DirCache, ForgetsWhatWasUsedLeastRecently) {
  const pfaOwner a = dir("a");
  const pfaOwner b = dir("b");
  const pfaOwner c = dir("c");
  // A new listing pushes out at most one old one, even when the cache is over its limit. With more
  // than two older listings left in it, b would survive, so the parent's listing is taken out
  // first.
  dir_cache_invalidate_name(plat::ToUtf16("C:" + folder_.path).c_str());
  EXPECT_EQ(set_dir_cache_max(u"none"), 256);
  EXPECT_EQ(set_dir_cache_max(u"2"), 256);
  // Counting from the first use, a gets 1, b gets 2, and a gets 3 when it is used again. When c
  // comes, two listings are kept, and b has the lowest number.
  for (pfa* dir : {a.get(), b.get(), a.get(), c.get()}) count(dir);
  EXPECT_TRUE(dir_cache_set_value(a.get(), 1));
  EXPECT_FALSE(dir_cache_set_value(b.get(), 1));
  EXPECT_TRUE(dir_cache_set_value(c.get(), 1));
}

// Includes threads that the toolkit didn't start. /usr/bin hasn't changed lately, so its listing is
// cached.
TEST(DirCacheOfTheDisk, EveryThreadFindsAllEntries) {
  const auto count = [] {
    const pfaOwner dir = dirAt("/usr/bin");
    int entries = 0;
    if (pfa_open_dir(dir.get()) != 0) return -1;
    for (pfaScratch entry; pfa_read_dir_entry(dir.get(), &entry) == 0;) entries++;
    return pfa_close(dir.get()) == 0 ? entries : -1;
  };
  const int all = count();
  std::atomic<int> wrong = 0;
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; i++) {
    threads.emplace_back([&] {
      // Only one thread at a time can borrow the listing, and the others read the disk, so both
      // ways have to give the same count. A failed open or close gives -1 and counts as wrong too.
      for (int k = 0; k < 5; k++) wrong += count() != all;
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_GT(all, 0);
  EXPECT_EQ(wrong, 0);
}

TEST(DirCacheOfTheDisk, ForgetsTheFoldersInAMovedOne) {
  const TestFolder folder;
  folder.write("old/a/b/1", "");
  folder.write("new/a/b/2", "");
  const auto list = [&] {
    const pfaOwner dir = dirAt(folder.path + "old/a/b");
    std::string names;
    if (pfa_open_dir(dir.get()) != 0) return names;
    for (pfaScratch entry; pfa_read_dir_entry(dir.get(), &entry) == 0;) {
      names += plat::ToUtf8(pfaEntryName(&entry));
    }
    return names;
  };
  pfa_set_autocache(true);
  EXPECT_EQ(list(), "1");
  EXPECT_EQ(pfa_delete_dir(dirAt(folder.path + "old").get(), true, false), 0);
  // A folder that can't be opened also gives an empty text.
  EXPECT_EQ(list(), "");
  EXPECT_EQ(pfa_move_dir(dirAt(folder.path + "new").get(), dirAt(folder.path + "old").get()), 0);
  // A listing of old/a/b left from before would still give 1, because it is used unchecked.
  // Dropping only the listing of old wouldn't be enough.
  EXPECT_EQ(list(), "2");
  pfa_set_autocache(false);
}

TEST(DirCacheOfTheDisk, SeesANewTemporaryFolder) {
  const TestFolder folder;
  const auto hasEntries = [&] {
    const pfaOwner dir = dirAt(folder.path);
    pfaScratch entry;
    return pfa_open_dir(dir.get()) == 0 && pfa_read_dir_entry(dir.get(), &entry) == 0;
  };
  pfa_set_autocache(true);
  // This leaves an empty listing in the cache, so the next call finds the new folder only if
  // making it drops that listing.
  EXPECT_FALSE(hasEntries());
  const pfaOwner made = fileAt(folder.path + "x");
  EXPECT_EQ(pfa_make_temp_dir(made.get()), 0);
  EXPECT_TRUE(hasEntries());
  pfa_set_autocache(false);
}

TEST(pfaListingTrust, ATimeSetBackDoesntHideAChange) {
  const TestFolder folder;
  pfaFolderStamp stamp = nt_folder_stamp(folder.path);
  EXPECT_FALSE(stamp.isVouched);  // the folder may change again without a new time on disk
  // Set by hand, so that the check depends on the times in the stamp.
  stamp.isVouched = true;
  EXPECT_TRUE(nt_directory_cache_check(folder.path, stamp));

  struct stat before;
  stat(folder.path.c_str(), &before);
  usleep(20000);  // long enough for a new time on disk
  folder.write("new", "");
  const timespec times[] = {before.st_atim, before.st_mtim};
  // This puts back the access and modification times, but the system sets the status change time
  // to now. Comparing modification times alone would miss the new file.
  utimensat(AT_FDCWD, folder.path.c_str(), times, 0);
  EXPECT_FALSE(nt_directory_cache_check(folder.path, stamp));
}

}  // namespace
