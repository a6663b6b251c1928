/*
 * Runs RemoveTree on real folders: links must go without being followed, depth must not be limited
 * by path length or descriptors, and one locked folder must not keep the rest from going. Each
 * test builds its tree in a TestFolder and calls Remove, which clears errno first so that an old
 * value can't pass for the result.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "platform/plat/file.h"
#include "platform/plat/test_folder.h"

namespace {

bool Remove(const std::string& name, std::string* failed = nullptr) {
  errno = 0;
  return plat::RemoveTree(name.c_str(), failed);
}

TEST(RemoveTree, LinksGoAndWhatTheyLeadToStays) {
  const TestFolder folder;
  folder.write("kept/file", "kept");
  folder.write("tree/a/b/file", "x");
  folder.write("tree/.hidden", "x");
  folder.write("tree/with\\backslash", "x");
  for (const char* link : {"tree/a/link", "link"}) {
    ASSERT_EQ(symlink((folder.path + "kept").c_str(), (folder.path + link).c_str()), 0);
  }
  EXPECT_TRUE(Remove(folder.path + "tree/"));
  // RemoveTree strips the slash, since with it a system call would follow the link. Going down
  // into "link" then fails, and unlinkat removes the link itself.
  EXPECT_TRUE(Remove(folder.path + "link/"));
  // ENOENT is forgiven only inside a tree, where others may remove things too. A missing top is a
  // failure.
  EXPECT_FALSE(Remove(folder.path + "link"));
  EXPECT_EQ(errno, ENOENT);
  EXPECT_FALSE(folder.has("tree"));
  EXPECT_EQ(folder.read("kept/file"), "kept");
  EXPECT_TRUE(Remove(folder.path + "kept/file"));
  EXPECT_FALSE(folder.has("kept/file"));
  // After the last slash each of these leaves an empty name, "." or "..", which RemoveTree refuses
  // before it opens the parent folder.
  for (const char* name : {"/", "", ".", "kept/.."}) {
    SCOPED_TRACE(name);
    EXPECT_FALSE(Remove(name));
    EXPECT_EQ(errno, EINVAL);
  }
}

TEST(RemoveTree, AnyDepthWithFewDescriptors) {
  const TestFolder folder;
  const std::string name = folder.path + "0";
  ASSERT_EQ(mkdir(name.c_str(), 0777), 0);
  int at = open(name.c_str(), O_PATH);
  const std::string inner(200, '1');
  // 30 names of 200 bytes with their slashes make 6030 bytes, while PATH_MAX is 4096 on Linux. So
  // each level is made relative to the descriptor of the one above.
  for (int depth = 0; depth < 30; depth++) {  // the name gets longer than any system call accepts
    ASSERT_EQ(mkdirat(at, inner.c_str(), 0777), 0);
    const int next = openat(at, inner.c_str(), O_PATH);
    close(at);
    at = next;
  }
  rlimit before;
  getrlimit(RLIMIT_NOFILE, &before);
  // Descriptor numbers must stay below the limit, so at most five are left from `at` upwards.
  // RemoveTree needs three at once: the open folder, the next one and its listing. One for each
  // level would need 30.
  const rlimit few = {static_cast<rlim_t>(at) + 5, before.rlim_max};
  close(at);
  setrlimit(RLIMIT_NOFILE, &few);
  const bool isRemoved = Remove(name);
  setrlimit(RLIMIT_NOFILE, &before);
  EXPECT_TRUE(isRemoved) << strerror(errno);
  EXPECT_FALSE(folder.has("0"));
}

// Root could remove every file, so the test becomes an ordinary user.
TEST(RemoveTree, WhatCanBeRemovedGoes) {
  const OrdinaryUser user;
  if (!user.hasTemporaryFolder()) GTEST_SKIP() << "only root gets at files here";
  const TestFolder folder;
  folder.write("tree/a/file", "x");
  folder.write("tree/locked/file", "x");
  folder.write("tree/z/file", "x");
  const std::string locked = folder.path + "tree/locked";
  // Without write permission the folder can still be listed and entered, but nothing in it can be
  // unlinked.
  ASSERT_EQ(chmod(locked.c_str(), 0500), 0);
  std::string failed;
  EXPECT_FALSE(Remove(folder.path + "tree", &failed));
  // Removing "locked" itself fails later because it isn't empty, but only the first error is kept,
  // with the path to the file.
  EXPECT_EQ(errno, EACCES);
  EXPECT_EQ(failed, locked + "/file");
  EXPECT_FALSE(folder.has("tree/a"));
  EXPECT_FALSE(folder.has("tree/z"));
  EXPECT_TRUE(folder.has("tree/locked/file"));
  chmod(locked.c_str(), 0700);
}

}  // namespace
