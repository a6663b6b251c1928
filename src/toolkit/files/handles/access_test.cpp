/*
 * Checks access, owners and hiding on real files in a temporary folder. Permissions are set with
 * chmod and then asked through file records, and error reports are caught and compared word for
 * word. What is checked depends on the user: root repeats the access checks as an ordinary user,
 * and the owner test is skipped where names can't be looked up.
 */
#include "toolkit/files/handles/access.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/names.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/test_reports.h"

namespace {

// Returns the granted modes (1, 2 and 4), plus 8 if the file exists.
int32_t grants(const std::string& name) {
  // Each mode is asked on its own and adds its bit: a file with mode 0600 gives its owner 8 + 2 +
  // 4 = 14.
  const pfaOwner file(pfa_alloc_os_path(plat::ToUtf16(name).c_str()));
  int32_t granted = pfa_access(file.get(), 0) ? 8 : 0;
  for (const int32_t mode : {1, 2, 4}) granted |= pfa_access(file.get(), mode) ? mode : 0;
  return granted;
}

}  // namespace

TEST(FileAccess, FollowsThePermissions) {
  const TestFolder folder;
  // Other users must be able to enter the folder, or they would not even see that the files exist.
  chmod(folder.path.c_str(), 0755);
  const struct {
    const char* name;
    mode_t mode;
    int32_t owner, others;
  } cases[] = {
      {"open", 0666, 8 + 2 + 4, 8 + 2 + 4},
      {"mine", 0600, 8 + 2 + 4, 8},
      {"locked", 0444, 8 + 4, 8 + 4},  // read-only for root as well
      {"tool.Exe", 0644, 8 + 1 + 2 + 4, 8 + 1 + 4},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const std::string name = folder.write(c.name, "");
    chmod(name.c_str(), c.mode);
    EXPECT_EQ(grants(name), c.owner);
    // Only root can take on another user's rights. `user` lives until the end of the pass, so the
    // next file is written as root again. Without access to the temporary folder, every answer is
    // 0.
    if (getuid() != 0) continue;
    const OrdinaryUser user;
    EXPECT_EQ(grants(name), user.hasTemporaryFolder() ? c.others : 0);
  }
  EXPECT_EQ(grants(folder.path + "missing.exe"), 0);
  const pfaOwner file(pfa_alloc_os_path(plat::ToUtf16(folder.path + "open").c_str()));
  // 6 is reading and writing together; 3 would be running and writing, which is refused with a
  // report.
  EXPECT_TRUE(pfa_access(file.get(), 6));
  EXPECT_EQ(reportsOf([&] { EXPECT_FALSE(pfa_access(file.get(), 3)); }),
            "Win32_pfa_access_work:  bad mode 3 (INFO MESSAGE)\n");
}

TEST(FileAccess, KnowsOwners) {
  const TestFolder folder;
  const std::string name = folder.write("file", "");
  char owner[32] = "", group[32] = "", sameOwner[32] = "";
  if (pfa_get_owners(name.c_str(), owner, group, sameOwner) != 0) GTEST_SKIP() << "no names here";
  EXPECT_STRNE(owner, "");
  EXPECT_STREQ(owner, sameOwner);
  const std::u16string wide = plat::ToUtf16(name);
  // Sets the names the file already has, so the test doesn't need the rights of root.
  EXPECT_EQ(pfafs_set_owner_group(wide.c_str(), owner, group), 0);
  EXPECT_EQ(
      reportsOf([&] { EXPECT_EQ(pfafs_set_owner_group(wide.c_str(), "no such user", group), 1); }),
      "pfa_chown:  LookupAccountName failed: 1332 (INFO MESSAGE)\n");
  EXPECT_EQ(reportsOf([&] {
              EXPECT_EQ(pfa_get_owners((name + "x").c_str(), owner, nullptr, nullptr), 1);
            }),
            "pfa_get_owners:  GetFileSecurity failed: 2 (INFO MESSAGE)\n");
}

TEST(FileAccess, ADotHides) {
  const TestFolder folder;
  EXPECT_EQ(pfafs_hide_file(plat::ToUtf16(folder.write(".hidden", "")).c_str()), 0);
  EXPECT_EQ(pfafs_hide_file(plat::ToUtf16(folder.write("seen", "")).c_str()), 1);
}
