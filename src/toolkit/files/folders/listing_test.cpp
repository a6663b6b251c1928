/*
 * Tests listings, scans, searches and folder paths, mostly on temporary folders filled with files,
 * links and folders. entriesOf reads entry by entry and adds the final status, so a test also sees
 * how the listing ended, while scanned goes through pfa_scandir with a filter. Network trouble is
 * imitated by a TestLocation that answers a call with an error.
 */
#include "toolkit/files/listing.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/test_records.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/test_location.h"
#include "toolkit/memory/array.h"

namespace {

namespace fs = std::filesystem;

// The names of all entries, with a '/' after folders, and the final status as last element.
std::vector<std::string> entriesOf(pfa* dir) {
  std::vector<std::string> names;
  int32_t status = pfa_open_dir(dir);
  // Ends at the first status that isn't 0. If opening failed, nothing is read and that status is
  // shown.
  while (status == 0) {
    pfaScratch entry;
    status = pfa_read_dir_entry(dir, &entry);
    if (status != 0) break;
    names.push_back(plat::ToUtf8(pfaEntryName(&entry)) + (pfa_is_dir(&entry) ? "/" : "") +
                    (pfa_has_flag(&entry, PFA_LINK) ? "@" : ""));
  }
  if (pfa_is_open(dir)) { EXPECT_EQ(pfa_close(dir), 0); }
  std::ranges::sort(names);
  // Added after sorting, so that it stays last.
  names.push_back(pfa_status_name(status));
  return names;
}

// Returns the names in the order of pfa_scandir. The entries aren't freed here, because they
// belong to the caller only with PFA_LIST_CALLER_OWNS, so `flags` must not contain it.
std::vector<std::string> scanned(pfa* dir, int32_t flags, const char16_t* patterns,
                                 bool newestOnly = false, int32_t version = 0) {
  pfaDirPatterns* filter = nullptr;
  EXPECT_EQ(pfa_make_dir_filter(patterns, newestOnly, version, &filter), 0);
  int32_t count = 0;
  pfa** entries = nullptr;
  EXPECT_EQ(pfa_scandir(dir, flags, filter, &count, &entries), 0);
  pfa_free_dir_filter(filter);
  std::vector<std::string> names;
  for (int32_t i = 0; i < count; i++) names.push_back(plat::ToUtf8(pfaEntryName(entries[i])));
  return names;
}

using Names = std::vector<std::string>;

TEST(pfaListing, TellsWhatIsThere) {
  const TestFolder folder;
  folder.write("bolt.prt.3", "");
  folder.write("Bolt.PRT", "");
  folder.write(".hidden", "");
  folder.write("sub.v2/x", "");
  fs::create_directory_symlink("sub.v2", folder.path + "to folder");
  fs::create_symlink("nowhere", folder.path + "to nowhere");
  EXPECT_EQ(entriesOf(dirAt(folder.path).get()),
            (Names{".hidden", "Bolt.PRT", "bolt.prt.3", "sub.v2/", "to folder/@", "to nowhere@",
                   "PFA_E_QUIT"}));
}

// A backslash separates folders in the toolkit's names, so "a\b" can't be an entry's name.
// entriesOf stops at the first error, so "c" is sure to be listed only if the error comes at the
// end, in place of PFA_E_QUIT.
TEST(pfaListing, SaysWhenNamesAreLeftOut) {
  const TestFolder folder;
  folder.write("a\\b", "");
  folder.write("c", "");
  EXPECT_EQ(entriesOf(dirAt(folder.path).get()), (Names{"c", "PFA_E_INVALID_NAME"}));
}

TEST(pfaListing, AFolderThatIsMissingIsEmptyAndOneThatCantBeReadFails) {
  // Root could read the closed folder in spite of its permissions.
  const OrdinaryUser user;
  if (!user.hasTemporaryFolder()) GTEST_SKIP();
  const TestFolder folder;
  folder.write("closed/x", "");
  EXPECT_EQ(entriesOf(dirAt(folder.path + "none").get()), Names{"PFA_E_QUIT"});
  chmod((folder.path + "closed").c_str(), 0);
  EXPECT_EQ(entriesOf(dirAt(folder.path + "closed").get()), Names{"PFA_E_NO_ACCESS"});
  chmod((folder.path + "closed").c_str(), 0700);
}

TEST(pfaListing, AnEntryTooLongForARecordDoesntEndIt) {
  const TestFolder folder;
  // From 20 characters, for example, the path grows to 81, 142, 203 and 241. The one-letter names
  // then make it 242 long, and the name with 34 characters 275.
  std::string deep = folder.path;
  while (deep.size() < 240) deep += std::string(std::min<size_t>(60, 240 - deep.size()), 'd') + "/";
  fs::create_directories(deep);
  for (const char* name : {"a", "a long name that doesn't fit there", "b"}) {
    std::ofstream(deep + name) << "";
  }
  const pfaOwner dir = dirAt(deep);
  // A scan leaves the long name out without an error, while pfaReadEntries reports it.
  EXPECT_EQ(scanned(dir.get(), PFA_LIST_FILES | PFA_LIST_SORTED, nullptr), (Names{"a", "b"}));
  std::vector<pfaOwner> entries;
  EXPECT_EQ(pfaReadEntries(dir.get(), &entries), PFA_E_NO_SPACE);
}

TEST(pfaListing, ReadsAPatternsNamesOnly) {
  const TestFolder folder;
  for (const char* name : {"ab1", "ABout", "ba"}) folder.write(name, "");
  const pfaOwner dir = dirAt(folder.path);
  // The pattern is the start of a name, in any case, so it fits "ab1" and "ABout" but not "ba".
  // pfa_read_dir_entry passes no pattern of its own, so the open listing has to leave "ba" out.
  ASSERT_EQ(pfa_open_dir_subset(dir.get(), u"ab", nullptr, PFA_LIST_FILES), 0);
  int count = 0;
  for (pfaScratch entry; pfa_read_dir_entry(dir.get(), &entry) == 0;) count++;
  EXPECT_EQ(count, 2);
  EXPECT_EQ(pfa_close(dir.get()), 0);
}

// Version 0 lets all versions pass. Version 1 drops the two of "b.prt", and also "notes.txt" and
// "prt", which have no version. Sorting ignores case: "C.PRT.1" comes after "b.prt.10", though
// byte order would put it first.
TEST(pfaScandir, FiltersAndSorts) {
  const TestFolder folder;
  for (const char* name :
       {"b.prt.2", "b.prt.10", "a.asm.1", "C.PRT.1", "notes.txt", "prt", "z/x"}) {
    folder.write(name, "");
  }
  const pfaOwner dir = dirAt(folder.path);
  constexpr int32_t kFiles = PFA_LIST_FILES | PFA_LIST_SORTED;
  constexpr int32_t kAll = kFiles | PFA_LIST_DIRS;
  const struct {
    const char* name;
    int32_t flags;
    const char16_t* patterns;
    bool newestOnly;
    int32_t version;
    Names wanted;
  } cases[] = {
      {"files before folders, versions as numbers",
       kAll,
       nullptr,
       false,
       0,
       {"a.asm.1", "b.prt.2", "b.prt.10", "C.PRT.1", "notes.txt", "prt", "z"}},
      {"the newest", kFiles, u"*.prt", true, 0, {"b.prt.10", "C.PRT.1"}},
      {"a star for the version", kFiles, u"*.asm*,*.txt*", false, 0, {"a.asm.1", "notes.txt"}},
      {"a star in the extension",
       kFiles,
       u"*.p*,*.tx*",
       true,
       0,
       {"b.prt.10", "C.PRT.1", "notes.txt"}},
      {"every extension", kFiles, u"*.*", false, 1, {"a.asm.1", "C.PRT.1"}},
      {"one version", kFiles, u"*", false, 1, {"a.asm.1", "C.PRT.1"}},
      {"folders aren't filtered", PFA_LIST_DIRS, u"*.prt", false, 0, {"z"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(scanned(dir.get(), c.flags, c.patterns, c.newestOnly, c.version), c.wanted);
  }
}

// If case were ignored, these would be two versions of one file, and only "bolt.prt.2" would
// remain as the newest.
TEST(pfaScandir, FilesThatDifferOnlyInCaseAreTwo) {
  const TestFolder folder;
  folder.write("Bolt.PRT.1", "");
  folder.write("bolt.prt.2", "");
  EXPECT_EQ(scanned(dirAt(folder.path).get(), PFA_LIST_FILES | PFA_LIST_SORTED, nullptr, true),
            (Names{"Bolt.PRT.1", "bolt.prt.2"}));
}

TEST(pfaScandir, TheCallerMayOwnTheEntries) {
  const TestFolder folder;
  folder.write("a", "");
  const pfaOwner dir = dirAt(folder.path);
  int32_t count = 0;
  pfa** entries = nullptr;
  ASSERT_EQ(
      pfa_scandir(dir.get(), PFA_LIST_FILES | PFA_LIST_CALLER_OWNS, nullptr, &count, &entries), 0);
  // Another scan of the same folder must leave the caller's entries as they are.
  EXPECT_EQ(scanned(dir.get(), PFA_LIST_FILES, nullptr), Names{"a"});
  ASSERT_EQ(count, 1);
  EXPECT_EQ(pfaEntryName(entries[0]), u"a");
  pfa_dispose(&entries[0]);
  xar_free(&entries);
}

TEST(pfaScandir, AFailedReadIsNoListing) {
  TestLocation location;
  const TestFolder folder;
  folder.write("a", "");
  const pfaOwner dir(pfa_alloc_parsed(("test:C:" + folder.path).c_str()));
  ASSERT_TRUE(dir);
  // Only reading gets this answer, so the folder is already open when the error comes, and the
  // scan has to close it.
  location.answer(PfaDirReadNext, PFA_E_NET_TROUBLE);
  int32_t count = 0;
  pfa** entries = nullptr;
  EXPECT_EQ(pfa_scandir(dir.get(), PFA_LIST_FILES, nullptr, &count, &entries), PFA_E_NET_TROUBLE);
  EXPECT_FALSE(pfa_is_open(dir.get()));
}

// The thread isn't one of the toolkit's, so its last listing still exists when the library is
// unloaded.
TEST(pfaScandir, TheLibraryUnloadsAfterwards) {
  const TestFolder folder;
  folder.write("a", "");
  void* const module = dlopen(SCANDIR_GUEST, RTLD_NOW);
  ASSERT_TRUE(module) << dlerror();
  const auto count = reinterpret_cast<int (*)(const char*)>(dlsym(module, "countEntries"));
  EXPECT_EQ(count(folder.path.c_str()), 1);
  dlclose(module);
  // With RTLD_NOLOAD, dlopen only finds a module that is still loaded, so null shows that dlclose
  // really removed it.
  EXPECT_FALSE(dlopen(SCANDIR_GUEST, RTLD_NOW | RTLD_NOLOAD));
}

TEST(pfaListing, TheRootIsAFolderOfThisMachine) {
  // The name already ends with a separator, so none is added; "//" would mean a network folder.
  const pfaOwner root(pfa_alloc_dir("/"));
  const pfaOwner wide(pfa_alloc_dir_wide(u"/"));
  EXPECT_GT(entriesOf(root.get()).size(), 1U);
  EXPECT_EQ(entriesOf(wide.get()), entriesOf(root.get()));
}

TEST(pfaSearch, PassesOverWhatCantBeRead) {
  const OrdinaryUser user;
  if (!user.hasTemporaryFolder()) GTEST_SKIP();
  const TestFolder folder;
  folder.write("closed/bolt.prt", "");
  folder.write("open/bolt.prt", "");
  chmod((folder.path + "closed").c_str(), 0);
  pfa* found = nullptr;
  EXPECT_EQ(pfa_wildcard_search(dirAt(folder.path).get(), u"bolt*", &found), 0);
  // Owns the first result, so `found` can be used again for the second search.
  const pfaOwner owner(found);
  pfaScratch entry;
  EXPECT_EQ(pfa_read_dir_entry(found, &entry), 0);
  EXPECT_EQ(pfa_read_dir_entry(found, &entry), PFA_E_QUIT);
  found = nullptr;
  // A closed folder below the start is passed over, but a search that starts in one fails.
  EXPECT_NE(pfa_wildcard_search(dirAt(folder.path + "closed").get(), u"bolt*", &found), 0);
  chmod((folder.path + "closed").c_str(), 0700);
}

TEST(pfaSearch, FindsNamesBelowWithoutFollowingLinks) {
  const TestFolder folder;
  folder.write("tree/Bolt.prt.1", "");
  folder.write("tree/sub/bolt2.prt", "");
  folder.write("tree/bolts/x", "");
  folder.write("outside/bolt3.prt", "");
  // Leads to "bolt3.prt", which would be among the results if links were followed. The target is
  // relative to the folder "tree".
  fs::create_directory_symlink("../outside", folder.path + "tree/link");
  const pfaOwner dir = dirAt(folder.path + "tree");
  pfa* found = nullptr;
  // The pattern fits in any case, at any depth, and also for folders: "bolts" is found, but not
  // the "x" in it.
  ASSERT_EQ(pfa_wildcard_search(dir.get(), u"BOLT*", &found), 0);
  const pfaOwner owner(found);
  Names names;
  pfaScratch entry;
  int32_t status;
  while ((status = pfa_read_dir_entry(found, &entry)) == 0) {
    names.push_back(plat::ToUtf8(pfaEntryName(&entry)));
  }
  EXPECT_EQ(status, PFA_E_QUIT);
  std::ranges::sort(names);
  EXPECT_EQ(names, (Names{"Bolt.prt.1", "bolt2.prt", "bolts"}));
}

// Backslashes become '/', while "." and repeated separators vanish, except for the two at the
// start or after "hd:". A ".." stays, and the path gets one separator at its end, so "a\.\b//c"
// becomes "a/b/c/".
TEST(pfaDirPath, IsWrittenOneWay) {
  const struct {
    const char16_t *given, *wanted;
  } cases[] = {{u"a\\.\\b//c", u"a/b/c/"},   {u"./x/", u"x/"},
               {u"//host/x", u"//host/x/"},  {u"", u"/"},
               {u"hd://x//y", u"hd://x/y/"}, {u".x/..", u".x/../"}};
  for (const auto& c : cases) {
    pfaScratch file;
    EXPECT_EQ(pfa_set_dir_path(&file, c.given), 0);
    pfaText path;
    pfa_get_part(&file, PFA_PART_LOC3, path, kPfaRoom);
    EXPECT_EQ(std::u16string(path), c.wanted);
  }
}

}  // namespace
