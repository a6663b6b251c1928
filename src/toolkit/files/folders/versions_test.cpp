/*
 * Checks how numbered files that belong to one name, such as a.prt.3 for a.prt, are found, listed,
 * compared, opened and deleted. Tests that need real files write them into a new TestFolder and
 * ask through a record made from the path without a number; the others compare bare records or
 * names. Version 0 stands for the file without a number, and -1 in the tables of expected versions
 * for none. The unversioned switch and the cache switch outlive a test, so the tests that change
 * them set them again before they end.
 */
#include "toolkit/files/versions.h"

#include <gtest/gtest.h>
#include <sys/wait.h>

#include "platform/plat/test_folder.h"
#include "toolkit/files/dir_cache.h"
#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/test_records.h"
#include "toolkit/files/names/type_of_file.h"
#include "toolkit/files/operations.h"
#include "toolkit/memory/array.h"

namespace {

// Turns the switch off for the lifetime of the object. The destructor sets 1 and not the value
// found before, so the rest of the tests run with 1, and two of these objects must not be nested.
struct UnversionedIsNothing {
  UnversionedIsNothing() { set_unversioned_as_one(0); }
  ~UnversionedIsNothing() { set_unversioned_as_one(1); }
};

// With a.prt, a.prt.3 and a.prt.12 the newest is 12 and the next 13; a.prt.007, a.prt.x and
// a.prt.0 don't count, because a number has no leading zero. A file without a number takes the
// place of version 1, so the next is 2, while PFA_NEXT_IF_VERSIONED stays at 0. Names in another
// case count only if none is spelt exactly as asked: a.prt.2 wins over A.PRT.5. 32767 is the
// highest number, so nothing can follow it.
TEST(pfaVersions, AreFoundByTheirNames) {
  constexpr int32_t kNone = -1;  // PFA_E_NOT_FOUND
  const struct {
    const char* name;
    std::vector<const char*> files;
    int32_t newest, next, nextIfVersioned;
  } cases[] = {
      {"nothing", {}, kNone, 1, 0},
      {"the file alone", {"a.prt"}, 0, 2, 0},
      {"numbers", {"a.prt", "a.prt.3", "a.prt.12", "a.prt.007", "a.prt.x", "a.prt.0"}, 12, 13, 13},
      {"other names", {"a.prt2.7", "ba.prt.7", "a.asm.7", "a.7"}, kNone, 1, 0},
      {"in other case, too", {"A.PRT.5", "a.prt.2"}, 2, 3, 3},
      {"in other case alone", {"A.PRT.5", "A.prt.2"}, 5, 6, 6},
      {"as many as there can be", {"a.prt.32767"}, 32767, kNone, kNone},
      {"beyond", {"a.prt.32768"}, kNone, 1, 0},
  };
  const UnversionedIsNothing only;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TestFolder folder;
    for (const char* file : c.files) folder.write(file, "");
    const pfaOwner file = fileAt(folder.path + "a.prt");
    // Turns every failure into kNone, so the table tells that there is no version, but not which
    // status was returned.
    const auto ask = [&](int32_t choice) {
      int32_t version = 0;
      return pfa_get_file_version(file.get(), choice, &version) == 0 ? version : kNone;
    };
    EXPECT_EQ(ask(PFA_NEWEST), c.newest);
    EXPECT_EQ(ask(PFA_NEXT), c.next);
    EXPECT_EQ(ask(PFA_NEXT_IF_VERSIONED), c.nextIfVersioned);
    // Asking must not change the record, whose own version stays 0.
    EXPECT_EQ(file->version, 0);
  }
}

// The folder a.prt.7 can't be opened as the newest version, so reading gets 2. Its name is taken
// all the same, so the next version is 8 and not 3. Deleting all versions removes 2 and 8, but
// leaves the folder with its contents.
TEST(pfaVersions, AFolderOnlyHasTheirName) {
  const TestFolder folder;
  folder.write("a.prt.2", "2");
  folder.write("a.prt.7/x", "");
  const pfaOwner file = fileAt(folder.path + "a.prt");
  ASSERT_EQ(pfa_fopen_a(file.get(), PFA_NEWEST, "rb"), 0);
  EXPECT_EQ(file->version, 2);
  EXPECT_EQ(pfa_close(file.get()), 0);
  ASSERT_EQ(pfa_fopen_a(file.get(), PFA_NEXT, "wb"), 0);
  EXPECT_EQ(file->version, 8);
  EXPECT_EQ(pfa_close(file.get()), 0);
  EXPECT_EQ(pfa_delete_file(file.get(), PFA_DELETE_ALL), 0);
  EXPECT_EQ(treeAt(folder.path),
            (std::map<std::string, std::string>{{"a.prt.7/", ""}, {"a.prt.7/x", ""}}));
}

// Two functions find the same file but treat the record differently: pfa_get_file_version leaves
// the name as it was asked, while pfa_get_latest_version replaces it by the spelling on the disk.
// It does so for a CATPart, unless the asked spelling exists as well, and not for a plain file.
TEST(pfaVersions, ModelsOfOtherSystemsAreSpeltAsOnTheDisk) {
  const struct {
    const char* name;
    std::vector<const char*> files;
    const char *asked, *wanted;
  } cases[] = {
      {"other case", {"Bolt.CATPart"}, "bolt.catpart", "Bolt.CATPart"},
      {"both are there", {"Bolt.CATPart", "bolt.catpart"}, "bolt.catpart", "bolt.catpart"},
      {"a plain file", {"Notes.Text"}, "notes.text", "notes.text"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const TestFolder folder;
    for (const char* file : c.files) folder.write(file, "");
    const pfaOwner file = fileAt(folder.path + c.asked);
    int32_t version = -1;
    EXPECT_EQ(pfa_get_file_version(file.get(), PFA_NEWEST, &version), 0);
    EXPECT_EQ(plat::ToUtf8(pfaEntryName(file.get())), c.asked);
    EXPECT_EQ(pfa_get_latest_version(file.get(), &version), 0);
    EXPECT_EQ(plat::ToUtf8(pfaEntryName(file.get())), c.wanted);
    EXPECT_EQ(version, 0);
  }
}

TEST(pfaVersions, AreListedInAnyOrder) {
  const TestFolder folder;
  for (const char* file : {"a.prt", "a.prt.3", "a.prt.12", "a.prt.007", "b.prt.4"}) {
    folder.write(file, "");
  }
  int32_t* versions = nullptr;
  // The three are 0 for a.prt itself, 3 and 12. The count would reveal a duplicate, which the set
  // below hides. The caller has to free the array.
  EXPECT_EQ(pfa_get_versions(fileAt(folder.path + "a.prt").get(), &versions), 3);
  const auto all = xar_elements(versions);
  EXPECT_EQ(std::set<int32_t>(all.begin(), all.end()), (std::set<int32_t>{0, 3, 12}));
  xar_free(&versions);
}

// Zero means the newest and negative numbers count back from it through the versions that exist:
// with 1, 2 and 5, -1 is 2 and -2 is 1. A positive number must exist, but 1 also finds the file
// without a number and then becomes 0. If nothing is found, the record keeps the number it had.
TEST(pfaVersions, RelativeOnesBecomeNumbers) {
  const TestFolder folder;
  for (const char* file : {"a.prt.1", "a.prt.2", "a.prt.5", "b.prt"}) folder.write(file, "");
  const struct {
    const char* name;
    int32_t version, wanted, status;
  } cases[] = {{"a.prt", 0, 5, 0},  {"a.prt", -1, 2, 0},
               {"a.prt", -2, 1, 0}, {"a.prt", -3, -3, PFA_E_NOT_FOUND},
               {"a.prt", 2, 2, 0},  {"a.prt", 3, 3, PFA_E_NOT_FOUND},
               {"b.prt", 1, 0, 0},  {"c.prt", 1, 1, PFA_E_NOT_FOUND}};
  for (const auto& c : cases) {
    const pfaOwner file = fileAt(folder.path + c.name);
    pfa_put_version(file.get(), c.version);
    EXPECT_EQ(pfa_resolve_version(file.get()), c.status) << c.name << c.version;
    EXPECT_EQ(pfa_get_version(file.get()), c.wanted) << c.name << c.version;
  }
}

// Counting back from the newest Bolt.PRT, which is 2, gives 1. If the files spelt bolt.prt were
// counted too, the newest would be 8 and the result 7.
TEST(pfaVersions, RelativeOnesArentThoseOfAnotherSpelling) {
  const TestFolder folder;
  for (const char* file : {"Bolt.PRT.1", "Bolt.PRT.2", "bolt.prt.7", "bolt.prt.8"}) {
    folder.write(file, "");
  }
  const pfaOwner file = fileAt(folder.path + "Bolt.PRT");
  pfa_put_version(file.get(), -1);
  EXPECT_EQ(pfa_resolve_version(file.get()), 0);
  EXPECT_EQ(pfa_get_version(file.get()), 1);
}

TEST(pfaVersions, TheFirstIsTheFileWithoutANumber) {
  pfaScratch a;
  pfaScratch b;
  pfa_put_version(&a, 1);
  EXPECT_TRUE(pfa_same_version(&a, &b));
  pfa_put_version(&b, 2);
  EXPECT_FALSE(pfa_same_version(&a, &b));
  // A version given as text replaces the number: `a` held 1 and reads 0 afterwards. Different
  // texts then make different versions.
  EXPECT_EQ(pfa_set_string_wversion(&a, u"A.1"), 0);
  EXPECT_EQ(pfa_get_version(&a), 0);
  EXPECT_EQ(pfa_set_string_wversion(&b, u"A.2"), 0);
  EXPECT_FALSE(pfa_same_version(&a, &b));
}

// The names stand in ascending order, and each is compared with each in both directions and with
// itself, so the results must be exactly -1, 0 or 1 and agree with each other. 2 comes before 10,
// which a comparison as text would reverse.
TEST(pfaVersions, AreOrdered) {
  const std::vector<const char*> names = {"a.prt.2",  "a.prt.10", "a.prt|9",
                                          "a.prt|10", "b.prt",    "a/"};
  for (size_t i = 0; i < names.size(); i++) {
    for (size_t j = 0; j < names.size(); j++) {
      const pfaOwner a = fileAt(std::string("/x/") + names[i]);
      const pfaOwner b = fileAt(std::string("/x/") + names[j]);
      const int32_t wanted = i < j ? -1 : i > j ? 1 : 0;
      EXPECT_EQ(pfautl_comp_all_versions(a.get(), b.get()), wanted) << names[i] << " " << names[j];
    }
  }
}

// The answer must not depend on how often a folder is searched, or whether its listing is cached.
TEST(pfaVersions, AnotherFileIsntTakenForTheNewestOne) {
  const TestFolder folder;
  for (const char* file : {"notes.txt.1", "NOTES.txt.7", "Notes.TXT"}) folder.write(file, file);
  for (const bool isKept : {false, true}) {
    pfa_set_autocache(isKept);
    // Later rounds may be answered from what an earlier one left behind, so each setting is tried
    // three times.
    for (int time = 0; time < 3; time++) {
      int32_t version = 0;
      EXPECT_EQ(pfa_get_file_version(fileAt(folder.path + "notes.txt").get(), PFA_NEWEST, &version),
                0);
      EXPECT_EQ(version, 1);
      EXPECT_EQ(pfa_get_file_version(fileAt(folder.path + "notes.TXT").get(), PFA_NEWEST, &version),
                0);
      EXPECT_EQ(version, 7);  // no file is spelt exactly like this
    }
  }
  pfa_set_autocache(false);
  EXPECT_EQ(pfa_delete_file(fileAt(folder.path + "notes.txt").get(), PFA_DELETE_ALL), 0);
  // Just notes.txt.1 is deleted; the two files in other spellings remain.
  EXPECT_EQ(treeAt(folder.path).size(), 2U);
}

// Writes the two numbers and the spelling as one text, with "-" for a null spelling. It replaces
// the text, so a second call would hide the first.
void noteMatch(int32_t exact, int32_t anyCase, const char16_t* spelling, void* text) {
  *static_cast<std::string*>(text) = std::to_string(exact) + " " + std::to_string(anyCase) + " " +
                                     (spelling ? plat::ToUtf8(spelling) : "-");
}

// The first number is the version of an exact match, the second that of a match in another case,
// and -1 means none. A.PRT has no number and is reported with its spelling, but A.prt.3 without
// one. The matcher returns 1 for entries that don't match, too.
TEST(pfaVersions, AreMatchedOneByOne) {
  const struct {
    const char16_t* entry;
    const char* found;
  } cases[] = {{u"a.prt", "0 -1 -"},    {u"a.prt.12", "12 -1 -"}, {u"a.prt.012", "-1 -1 -"},
               {u"a.prt2", "-1 -1 -"},  {u"A.prt.3", "-1 3 -"},   {u"A.PRT", "-1 0 A.PRT"},
               {u"b.prt.3", "-1 -1 -"}, {u"a.pr", "-1 -1 -"}};
  for (const auto& c : cases) {
    std::string found;
    // The 5 is the length of the name, which ends after "a.prt"; the characters behind it must not
    // take part in the match.
    pfaVersionMatch match = {5, u"a.prt and more", noteMatch, &found};
    EXPECT_EQ(pfa_version_matcher(nullptr, c.entry, 0, &match, nullptr), 1);
    EXPECT_EQ(found, c.found) << plat::ToUtf8(c.entry);
  }
}

// This comparison also changes its first argument: for equal names it returns 0 and raises the
// version of `kept` to the higher one, here from 2 to 5. Another name or a folder leaves it alone.
TEST(pfaVersions, TheKeptOneBecomesTheNewest) {
  const pfaOwner kept = fileAt("/x/a.prt.2"), newer = fileAt("/x/a.prt.5"),
                 other = fileAt("/x/b.prt.9"), dir = dirAt("/x/a.prt");
  pfa_put_subclass(kept.get(), 2);
  pfa_put_subclass(newer.get(), 5);
  EXPECT_LT(pfautl_comp_keep_latest(kept.get(), other.get()), 0);
  EXPECT_LT(pfautl_comp_keep_latest(kept.get(), dir.get()), 0);
  EXPECT_EQ(kept->version, 2);
  for (int time = 0; time < 2; time++) {
    EXPECT_EQ(pfautl_comp_keep_latest(kept.get(), newer.get()), 0);
    EXPECT_EQ(kept->version, 5);
    // In the second round the other record is older, so `kept` has to stay at 5.
    newer->version = 1;
  }
  // The subclass must have come along with the version, without a look at the disk, where no such
  // file was made.
  int32_t subclass = 0;
  EXPECT_EQ(pfa_get_file_subclass_quickly(kept.get(), &subclass), 0);
  EXPECT_EQ(subclass, 5);
}

// Each of eight processes saves next versions of one name.
TEST(pfaVersions, NoneIsLostAmongProcesses) {
  constexpr int kProcesses = 8;
  constexpr int kEach = 10;
  const TestFolder folder;
  const auto save = [&folder](int process) {
    for (int i = 0; i < kEach; i++) {
      const pfaOwner file = fileAt(folder.path + "a.prt");
      // The text is different for each save, such as 3/7, so a version that overwrote another
      // would leave fewer than 80 texts.
      const std::string text = std::to_string(process) + "/" + std::to_string(i);
      if (pfa_fopen_a(file.get(), PFA_NEXT, "wb") != 0 ||
          pfa_write_file(file.get(), static_cast<int32_t>(text.size()), text.data()) != 0 ||
          pfa_close(file.get()) != 0) {
        return false;
      }
    }
    return true;
  };
  std::vector<pid_t> children;
  for (int process = 0; process < kProcesses; process++) {
    const pid_t child = fork();
    // _exit ends the child without running destructors or exit handlers, so the folder that the
    // processes share is left to the parent.
    if (child == 0) _exit(save(process) ? 0 : 1);
    children.push_back(child);
  }
  for (const pid_t child : children) {
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
  }
  std::set<std::string> texts;
  for (const auto& [name, text] : treeAt(folder.path)) texts.insert(text);
  EXPECT_EQ(texts.size(), size_t{kProcesses * kEach});
}

}  // namespace
