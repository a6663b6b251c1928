#include "platform/plat/meant_folder.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <string>

#include "platform/plat/test_folder.h"

namespace {

namespace fs = std::filesystem;

TEST(OpenMeantFolder, FollowsOnlyLinksThatAreMeant) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give links away";
  const TestFolder folder;
  fs::create_directories(folder.path + "home/sub");
  const int held = open((folder.path + "home").c_str(), O_PATH | O_CLOEXEC);
  const struct {
    const char* name;
    std::string target;
    bool isOwn;
  } links[] = {{"own", "home", true},      {"own_whole", folder.path + "home/", true},
               {"theirs", "home", false},  {"own_to_theirs", "theirs", true},
               {"loop", "loop/sub", true}, {"lost", "missing", true}};
  for (const auto& link : links) {
    fs::create_symlink(link.target, folder.path + link.name);
    if (!link.isOwn) lchown((folder.path + link.name).c_str(), 65534, 65534);
  }
  const struct {
    std::string path;
    int error;
    const char* failed;
  } cases[] = {{"home//./sub/", 0, ""},
               {"own/sub", 0, ""},
               {"own_whole/sub/../sub", 0, ""},
               {"/proc/self/fd/" + std::to_string(held) + "/sub", 0, ""},
               {"projects/current/sub", 0, ""},
               {"projects/current/", EACCES, "projects/current"},
               {"theirs", EACCES, "theirs"},
               {"theirs/sub", EACCES, "theirs"},
               {"own_to_theirs/sub", EACCES, "theirs"},
               {"loop/sub", ELOOP, "loop"},
               {"lost/new", ENOENT, "missing"}};
  fs::permissions(folder.path, fs::perms::all);
  fs::create_directory(folder.path + "projects");
  fs::create_symlink("../home", folder.path + "projects/current");
  lchown((folder.path + "projects/current").c_str(), 65534, 65534);
  const int above = open(folder.path.c_str(), O_PATH | O_CLOEXEC);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.path);
    std::string failed = folder.path;
    const int opened = plat::OpenMeantFolder(above, c.path, true, &failed);
    EXPECT_EQ(opened < 0 ? errno : 0, c.error);
    EXPECT_EQ(failed, folder.path + c.failed);
    struct stat found, wanted;
    if (opened < 0) continue;
    EXPECT_EQ(fstat(opened, &found), 0);
    EXPECT_EQ(stat((folder.path + "home/sub").c_str(), &wanted), 0);
    EXPECT_EQ(found.st_ino, wanted.st_ino);
    close(opened);
  }
  EXPECT_FALSE(folder.has("missing"));
  close(above);
  close(held);
}

}  // namespace
