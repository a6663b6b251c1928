#include "toolkit/report/exit.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <thread>

#include "platform/win/except.h"
#include "platform/win/time.h"
#include "toolkit/core/hooks.h"
#include "toolkit/report/exit_sequence.h"
#include "toolkit/test_child.h"

TEST(Exit, DISABLED_withStatus) {
  btk_set_exit_hook([](int32_t status) { printf("hook %d\n", status); });
  btk_exit(atoi(getenv("TEST_STATUS")));
}

TEST(Exit, ComparesItsStatusWithTheExpectedOne) {
  const struct {
    const char* name;
    const char* expected;
    int status;
    const char* output;
    int result;
  } cases[] = {
      {"as expected", "5", 5, "Status - expected: 5, actual: 5\nhook 0", 0},
      {"another", "5", 4, "Status - expected: 5, actual: 4\nhook 4", 4},
      {"success as expected", "0", 0, "hook 0", 0},
      {"no number is 0", "x", 7, "Status - expected: 0, actual: 7\nhook 7", 7},
      {"too large a number", "5000000000", 7, "hook 7", 7},
      {"nothing expected", "", 7, "hook 7", 7},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ChildResult child =
        runChild("Exit.DISABLED_withStatus", {std::string("ZEM_EXPECTED_EXIT_STATUS=") + c.expected,
                                              "TEST_STATUS=" + std::to_string(c.status)});
    EXPECT_EQ(child.output, c.output);
    EXPECT_EQ(child.status, c.result);
  }
}

TEST(Exit, DISABLED_byTwoThreads) {
  btk_set_exit_hook([](int32_t) {
    printf("hook\n");
    win::Sleep(50);  // time for the other thread to get here, if it doesn't wait
  });
  std::thread other([] { btk_exit(3); });
  btk_exit(3);
}

TEST(Exit, HappensOnce) {
  const ChildResult child = runChild("Exit.DISABLED_byTwoThreads");
  EXPECT_EQ(child.output, "hook");
  EXPECT_EQ(child.status, 3);
}

TEST(Exit, DISABLED_whileACallbackWaitsForIt) {
  static std::atomic<bool> isEnding{false};
  static std::thread worker([] {
    while (!isEnding) std::this_thread::yield();
    btk_exit(4);
  });
  add_exit_callback([](int32_t) {
    isEnding = true;
    worker.join();
    printf("joined\n");
  });
  alarm(60);
  btk_exit(3);
}

TEST(Exit, EndsAThreadThatIsWaitedFor) {
  const ChildResult child = runChild("Exit.DISABLED_whileACallbackWaitsForIt");
  EXPECT_EQ(child.output, "joined");
  EXPECT_EQ(child.status, 3);
}

TEST(Exit, ComesBackAfterAFailure) {
  btk_set_exit_hook([](int32_t) { win::RaiseException(1); });
  btk_exit(1);
  btk_set_exit_hook(nullptr);
}

TEST(Exit, Clock) {
  int64_t now = 0;
  EXPECT_EQ(btk_time64(&now), now);
  EXPECT_LE(now, btk_time64(nullptr));
  const std::string text = btk_ctime64(&now);
  EXPECT_EQ(text.size(), 25u);
  EXPECT_EQ(text.back(), '\n');
  errno = 0;
  now = -1;
  EXPECT_EQ(btk_ctime64(&now), nullptr);
  EXPECT_EQ(errno, EINVAL);
  EXPECT_EQ(btk_ctime64(nullptr), nullptr);
}
