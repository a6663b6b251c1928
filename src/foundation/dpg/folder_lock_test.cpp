/*
 * Checks the folder lock against a forked child that shares the descriptor, and against a second
 * descriptor from a separate open, which flock() treats as another holder even within one process.
 */
#include "foundation/dpg/folder_lock.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>

#include "platform/plat/test_folder.h"

namespace {

TEST(dpgFolderLock, EndsWithItsHolderThoughAForkedChildLivesOn) {
  const TestFolder folder;
  const int lock = dpgFolderLock(folder.path);
  ASSERT_GE(lock, 0);
  const pid_t child = fork();
  if (child == 0) {
    // Ends the child by itself if the test dies before it reaches kill().
    alarm(60);
    for (;;) pause();
  }
  EXPECT_EQ(dpgFolderLock(folder.path, 0), -1);
  EXPECT_EQ(errno, EWOULDBLOCK);
  dpgFolderUnlock(lock);
  const int next = dpgFolderLock(folder.path, 0);
  EXPECT_GE(next, 0);
  dpgFolderUnlock(next);
  kill(child, SIGKILL);
  waitpid(child, nullptr, 0);
}

// The lock needs no write permission, so any user who can read a folder can lock it.
TEST(dpgFolderLock, WaitsForOthersWithAMessageAndALimit) {
  const TestFolder folder;
  const int reader = open(folder.path.c_str(), O_RDONLY | O_CLOEXEC);
  // A shared lock is enough to keep out the exclusive one that dpgFolderLock wants.
  flock(reader, LOCK_SH);
  testing::internal::CaptureStderr();
  EXPECT_EQ(dpgFolderLock(folder.path, 1), -1);
  EXPECT_EQ(errno, EWOULDBLOCK);
  // The loop tries about 50 times in this second, but the message must appear only once.
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "Waiting for another job in " + folder.path + "\n");
  close(reader);
  EXPECT_EQ(dpgFolderLock(folder.path + "missing", 1), -1);
  EXPECT_EQ(errno, ENOENT);
}

}  // namespace
