/*
 * Runs the wrapper on a temporary folder that is shown under two invented prefixes, one for each
 * of two location types. `claim` is the function that a user of the wrapper has to write, and the
 * fixture registers it along with the wrapper's own. The tests then use the general file functions
 * on wrapped names and compare the results with what is in the folder.
 */
#include "toolkit/files/handles/wrapper.h"

#include <gtest/gtest.h>

#include <map>

#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "toolkit/files/listing.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/stream.h"

namespace {

constexpr int32_t kOtherType = 13;  // a type without a location of its own

// The test's folder. Both "wrap:/" and "more:/" stand for it, in locations of two types.
std::string root;

// Works in two ways. With `consumed`, it splits the name: "wrap:/deep.er/b.txt" has its last slash
// at 13, so 14 characters, "wrap:/deep.er/", become the path. Without it, `text` is that path, and
// the function attaches the record for `root` followed by "deep.er/" and "b.txt".
int32_t claim(pfa* file, const char16_t* text, const char16_t*, int16_t* consumed) {
  const std::u16string_view name = text;
  if (!name.starts_with(file->location == kOtherType ? u"more:/" : u"wrap:/")) {
    return PFA_E_INVALID_INPUT;
  }
  if (consumed) {
    const size_t end = name.rfind(u'/') + 1;
    *consumed = static_cast<int16_t>(end);
    return pfa_put_part(file, PFA_PART_LOC3, std::u16string(name.substr(0, end)).c_str());
  }
  // Stays empty for a folder, whose name is already part of the path.
  pfaText last = u"";
  if (!pfa_is_dir(file) && pfa_get_file_wname_masked(file, PFA_WHOLE_FILE, last) != 0) {
    return PFA_E_NO_SPACE;
  }
  // Both prefixes have 6 characters. `root` has to end with a slash, since none is added here.
  const std::u16string real = plat::ToUtf16(root) + std::u16string(name.substr(6)) + last;
  return pfawrap_put_appinfo_pfa(file, pfa_alloc_os_path(real.c_str()));
}

class Wrapper : public testing::Test {
 protected:
  Wrapper() {
    // A static variable, so the functions are registered once for all tests of the process.
    static const bool isRegistered = [] {
      pfafs_register();
      for (const int32_t type : {int32_t{PFA_SANDBOX}, kOtherType}) {
        pfa_loc_register_setup(type);
        pfawrap_register_methods(type);
        pfaRegister<PfaClaimLocation, claim>(type);
      }
      return pfa_loc_register_setup(0) == 1;
    }();
    EXPECT_TRUE(isRegistered);
    // `claim` is a plain function and can't reach the fixture, so each test puts its own folder
    // into the global variable.
    root = folder.path;
  }

  static std::string readAll(pfa* file) {
    EXPECT_EQ(pfa_fopen_a(file, PFA_AS_NAMED, "r"), 0);
    std::string text;
    // Smaller than the 10 bytes of UTF-8 that the first test reads, so that text takes more than
    // one read.
    char block[7];
    int32_t got;
    while (pfa_read_file(file, sizeof(block), &got, block) == 0) text.append(block, got);
    EXPECT_EQ(pfa_close(file), 0);
    return text;
  }

  const TestFolder folder;
};

}  // namespace

TEST_F(Wrapper, ReadsAndWritesTheRealFile) {
  const pfaOwner file(pfa_alloc_parsed("wrap:/notes.txt"));
  ASSERT_TRUE(file);
  EXPECT_EQ(file->location, PFA_SANDBOX);
  EXPECT_FALSE(pfa_access(file.get(), 0));

  // Written without the wrapper as a reference: the same steps must give the same bytes in both
  // files.
  const pfaOwner local(pfa_alloc_os_path(plat::ToUtf16(root + "local.txt").c_str()));
  for (pfa* target : {file.get(), local.get()}) {
    target->encoding = ENC_UTF16_LE;
    ASSERT_EQ(pfa_fopen_a(target, PFA_AS_NAMED, "w"), 0);
    EXPECT_EQ(pfa_fputs(target, "M\u00E4\u00DF\n\U0001F600"), 0);
    EXPECT_EQ(pfa_close(target), 0);
  }
  EXPECT_EQ(folder.read("notes.txt"), folder.read("local.txt"));
  // The byte order mark, then "M" as two bytes with the low one first. The length is given because
  // the text contains a 0.
  EXPECT_EQ(folder.read("notes.txt").substr(0, 4), std::string("\xFF\xFEM\0", 4));
  // Makes reading find out the encoding from the file itself.
  file->encoding = ENC_T_UNKNOWN;
  EXPECT_EQ(readAll(file.get()), "M\u00E4\u00DF\n\U0001F600");
  int64_t size = 0;
  EXPECT_EQ(pfa_get_file_size(file.get(), &size), 0);
  EXPECT_EQ(size, static_cast<int64_t>(folder.read("notes.txt").size()));
}

TEST_F(Wrapper, AFileThatWasntOpenedIsAFailure) {
  const pfaOwner file(pfa_alloc_parsed("wrap:/missing.txt"));
  EXPECT_NE(pfa_fopen_a(file.get(), PFA_AS_NAMED, "r"), 0);
  EXPECT_FALSE(pfa_is_open(file.get()));
  // This record has a location but no path, so `claim` misses its prefix and refuses, and no real
  // record can be made.
  pfaScratch nowhere;
  nowhere.location = PFA_SANDBOX;
  EXPECT_EQ(pfa_put_part(&nowhere, PFA_PART_NAME, u"a"), 0);
  EXPECT_EQ(pfawrap_get_appinfo_pfa(&nowhere), nullptr);
}

TEST_F(Wrapper, ListsUnderItsOwnNames) {
  folder.write("a.txt", "in a");
  // The dot in the folder's name shows whether the name stays whole or is split into name and
  // extension.
  folder.write("deep.er/b.txt", "in b");
  std::map<std::string, std::string> found, expected;
  // A lambda can't call itself by name, so it receives itself as `again`. The return type is
  // written out because the recursion needs it.
  const auto list = [&](pfa* dir, const auto& again) -> void {
    ASSERT_EQ(pfa_open_dir(dir), 0);
    pfaScratch entry;
    int32_t status;
    while ((status = pfa_read_dir_entry(dir, &entry)) == 0) {
      pfaLongNarrow name;
      EXPECT_EQ(pfa_get_full_name_long(&entry, name), 0);
      const pfaOwner copy(pfa_duplicate(&entry));  // the copy gets its own record of the real file
      if (pfa_is_dir(&entry)) {
        again(copy.get(), again);
      } else {
        found[name] = readAll(copy.get());
      }
    }
    EXPECT_EQ(status, PFA_E_QUIT);
    EXPECT_EQ(pfa_close(dir), 0);
  };
  for (const std::string name : {"wrap:/", "more:/"}) {
    const pfaOwner dir(pfa_alloc_parsed(name.c_str()));
    ASSERT_TRUE(pfa_is_dir(dir.get())) << name;
    list(dir.get(), list);
    expected.insert({{name + "a.txt", "in a"}, {name + "deep.er/b.txt", "in b"}});
  }
  // The keys are full names, so a real path that shows through, or an extra entry, also fails
  // here.
  EXPECT_EQ(found, expected);
}

TEST_F(Wrapper, BothMeanTheSameVersion) {
  const pfaOwner file(pfa_alloc_parsed("wrap:/bolt.prt.3"));
  // Makes sure that the real record exists before the version changes, so the next call has to
  // update it.
  ASSERT_TRUE(pfawrap_get_appinfo_pfa(file.get()));
  file->version = 5;
  EXPECT_EQ(pfawrap_get_appinfo_pfa(file.get())->version, 5);
}
