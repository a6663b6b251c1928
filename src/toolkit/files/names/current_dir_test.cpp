/*
 * Checks the functions for the current folder against the working folder that the process itself
 * reports. The cases that change it work in a temporary tree with the folders a to d, which
 * Folders turns into file records. They move through the tree with the toolkit or directly with
 * std::filesystem and then compare full names, statuses and reports. The last case only prints a
 * record, so it runs without a child process.
 */
#include "toolkit/files/names/current_dir.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "toolkit/files/host.h"
#include "toolkit/files/names.h"
#include "toolkit/files/test_reports.h"
#include "toolkit/test_child.h"

// The working folder belongs to the whole process, so each of these tests runs in a process of its
// own.
#define CHANGES_FOLDER(name)                                   \
  TEST(CurrentDir, name) {                                     \
    const auto child = runChild("CurrentDir.DISABLED_" #name); \
    EXPECT_EQ(child.status, 0) << child.output;                \
  }                                                            \
  TEST(CurrentDir, DISABLED_##name)

namespace {

// A record without a usable name gives "?", which can't be equal to a real path.
std::string fullName(pfa* file) {
  pfaText name;
  return pfa_get_full_wname(file, name) == 0 ? plat::ToUtf8(name) : "?";
}

struct Folders {
  Folders() {
    for (const char* const name : {"a", "b", "c", "d"}) {
      std::filesystem::create_directory(folder.path + name);
    }
  }
  // The path of the tree is put behind drive C, and the slash at the end makes the record a
  // folder. The folder needn't exist, so "missing" gives a record too.
  pfaOwner operator[](const char* name) const {
    return pfaOwner(pfa_alloc_os_path(plat::ToUtf16("C:" + folder.path + name + "/").c_str()));
  }
  // Asks the process and not the toolkit, so a wrong record can't hide that the change didn't
  // happen. Inside the tree only the rest is returned, such as "a".
  std::string now() const {
    const std::string current = std::filesystem::current_path();
    return current.starts_with(folder.path) ? current.substr(folder.path.size()) : "elsewhere";
  }
  TestFolder folder;
};

CHANGES_FOLDER(FollowsTheProcess) {
  const Folders folders;
  std::string path = std::filesystem::current_path();
  std::replace(path.begin(), path.end(), '/', '\\');
  const std::string first = fullName(pfa_get_cur_dir());
  EXPECT_EQ(first, "C:" + path + "\\");
  ASSERT_EQ(pfa_chdir(folders["a"].get()), 0);
  EXPECT_EQ(folders.now(), "a");
  EXPECT_EQ(fullName(pfa_get_cur_dir()), fullName(folders["a"].get()));
  EXPECT_EQ(fullName(pfa_get_start_dir()), first);
  // Makes the record of the first folder anew from its full name. The name must stay the same
  // although the process is in a by now.
  pfa_refresh_start_dir();
  EXPECT_EQ(fullName(pfa_get_start_dir()), first);

  // Starting from a, this leads to b. The record isn't rooted, so pfa_record_cur_dir doesn't copy
  // it but reads the new folder from the process.
  pfaOwner relative(pfa_alloc_parsed("../b/"));
  ASSERT_EQ(pfa_chdir(relative.get()), 0);
  EXPECT_EQ(folders.now(), "b");
  EXPECT_EQ(fullName(pfa_get_cur_dir()), fullName(folders["b"].get()));

  std::filesystem::current_path(folders.folder.path + "c");  // as the host does it
  EXPECT_EQ(fullName(pfa_get_cur_dir()), fullName(folders["c"].get()));
}

CHANGES_FOLDER(TheFirstIsKnownAfterAChange) {
  const Folders folders;
  std::filesystem::current_path(folders.folder.path + "a");
  // pfa_chdir must record a before it leaves it. Otherwise the first folder read from the process
  // would be c, two lines further down.
  ASSERT_EQ(pfa_chdir(folders["b"].get()), 0);
  std::filesystem::current_path(folders.folder.path + "c");  // as the host does it
  EXPECT_EQ(fullName(pfa_get_cur_dir()), fullName(folders["c"].get()));
  EXPECT_EQ(fullName(pfa_get_start_dir()), fullName(folders["a"].get()));
}

CHANGES_FOLDER(RefusalsLeaveItAsItIs) {
  const Folders folders;
  ASSERT_EQ(pfa_chdir(folders["a"].get()), 0);
  pfaOwner file(pfa_alloc_parsed("C:/a.txt")), share(pfa_alloc_os_path(u"\\\\srv\\share\\"));
  // The file and the share are turned down before the process is asked to change, the missing
  // folder only when it is asked. None of them gets as far as pfa_record_cur_dir.
  EXPECT_EQ(pfa_chdir(file.get()), PFA_E_NOT_VALID);
  EXPECT_EQ(pfa_chdir(share.get()), PFA_E_NOT_VALID);
  EXPECT_EQ(pfa_chdir(folders["missing"].get()), PFA_E_ERROR);
  EXPECT_EQ(folders.now(), "a");
  EXPECT_EQ(fullName(pfa_get_cur_dir()), fullName(folders["a"].get()));
}

CHANGES_FOLDER(ChangesForAWhileAreTakenBackInTheirOrder) {
  const Folders folders;
  ASSERT_EQ(pfa_chdir(folders["a"].get()), 0);
  int32_t status = 0;
  const auto reports = [&status](auto work) { return reportsOf([&] { status = work(); }); };
  EXPECT_EQ(reports([&] { return pfa_chdir_undo(folders["a"].get()); }),
            "pfa_chdir_undo:  nothing to undo\n");
  EXPECT_EQ(status, PFA_E_INVALID_INPUT);

  // Saves a, b and c, which fills all three places, so the next change is refused and the process
  // stays in d.
  for (const char* const name : {"b", "c", "d"}) {
    ASSERT_EQ(pfa_chdir_temp(folders[name].get()), 0);
    EXPECT_EQ(folders.now(), name);
  }
  EXPECT_EQ(reports([&] { return pfa_chdir_temp(folders["a"].get()); }),
            "pfa_chdir_temp:  called too recursively\n");
  EXPECT_EQ(status, PFA_E_NOT_ALLOWED);
  EXPECT_EQ(folders.now(), "d");
  EXPECT_EQ(fullName(pfa_get_user_cur_dir()), fullName(folders["a"].get()));

  EXPECT_EQ(reports([&] { return pfa_chdir_undo(folders["c"].get()); }), "");
  EXPECT_EQ(folders.now(), "c");
  // The folder saved last is b by now. The mismatch is reported, but the change to d is still made
  // and the saved entry is used up.
  EXPECT_EQ(reports([&] { return pfa_chdir_undo(folders["d"].get()); }),
            "pfa_chdir_undo:  path mismatch\n");
  EXPECT_EQ(status, 0);
  EXPECT_EQ(folders.now(), "d");
  EXPECT_EQ(pfa_chdir_undo(pfa_get_user_cur_dir()), 0);  // the saved record itself
  EXPECT_EQ(folders.now(), "a");
  EXPECT_EQ(pfa_get_user_cur_dir(), pfa_get_cur_dir());

  // A failed change must not leave a saved folder behind, or pfa_get_user_cur_dir would return
  // that one.
  ASSERT_NE(pfa_chdir_temp(folders["missing"].get()), 0);
  EXPECT_EQ(pfa_get_user_cur_dir(), pfa_get_cur_dir());
}

pfa* instead = nullptr;
// Returns 1 even while `instead` is null. That alone must not count as an answer.
int32_t substitute(int32_t, void*, pfa*, pfa** other) {
  *other = instead;
  return 1;
}

CHANGES_FOLDER(ListenersMayPutAnotherInItsPlace) {
  const Folders folders;
  // Must outlive the calls below, because `instead` points to the same record.
  const pfaOwner a = folders["a"];
  pfa* const own = pfa_get_cur_dir();
  const auto listener = reinterpret_cast<btkFunction*>(substitute);
  const int32_t key = pfa_notification_key();
  zem_notification_add(key, PFA_ASKS_CUR_DIR, listener, nullptr, nullptr);
  EXPECT_EQ(pfa_get_cur_dir(), own);  // the listener gives no other folder yet
  instead = a.get();
  EXPECT_EQ(pfa_get_cur_dir(), a.get());
  EXPECT_EQ(pfa_cur_dir_raw(), own);
  zem_notification_remove_func(key, PFA_ASKS_CUR_DIR, listener);
  EXPECT_EQ(pfa_get_cur_dir(), own);

  zem_notification_add(key, PFA_CHANGES_CUR_DIR, listener, nullptr, nullptr);
  // The caller asks for b, but the listener's folder a replaces it before anything is checked or
  // changed.
  ASSERT_EQ(pfa_chdir(folders["b"].get()), 0);
  EXPECT_EQ(folders.now(), "a");
}

TEST(CurrentDir, PrintsARecord) {
  // Empty parts are left out, so loc1 and iter don't appear, and the 3 is held as the version and
  // not as part of the extension.
  pfaOwner file(pfa_alloc_parsed_raw("C:/a/Bolt.prt.3"));
  testing::internal::CaptureStdout();
  pfa_dump(file.get(), nullptr);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "The used fields of this file are:\n"
            "      loc2: C\n      loc3: /a/\n      name: Bolt\n       ext: prt\n"
            "   version:  3\n      type: 2\nEnd of this file.\n\n");
}

}  // namespace
