#include "toolkit/network/poller.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "toolkit/threads/test_thread.h"

namespace {

// ---- Poller

std::atomic<int> asked;

void post(btkPollRoutine routine, void*) {
  EXPECT_EQ(routine, btkAsyncPollRoutine);
  EXPECT_EQ(routine(), 0) << "not on this thread";
  asked++;
}

void waitForNextAsking() {
  const int before = asked;
  while (asked == before) thrThreadSleep(1);
}

void waitForItsEnd() {
  while (thrThreadCount() > 0) thrThreadSleep(1);
}

TEST(Poller, AsksWhileItHasUsers) {
  thrEnableThreading();
  btkMainThread.poll = [] { return 7; };
  EXPECT_EQ(btkAsyncPollRoutine(), 7);

  waitForItsEnd();  // the poller of another test may still be running
  EXPECT_EQ(btkAsyncPollerStart(post), 1);
  EXPECT_EQ(btkAsyncPollerStart(post), 2);
  waitForNextAsking();
  EXPECT_EQ(btkAsyncPollerStart(nullptr), 1);
  waitForNextAsking();
  EXPECT_EQ(btkAsyncPollerStart(nullptr), 0);
  EXPECT_EQ(btkAsyncPollerStart(nullptr), 0) << "nothing is left to give back";

  for (int i = 0; i < 20; i++) {  // restarts the poller while its thread is ending or has ended
    EXPECT_EQ(btkAsyncPollerStart(post), 1);
    waitForNextAsking();
    EXPECT_EQ(btkAsyncPollerStart(nullptr), 0);
    thrThreadSleep(i);
  }
  waitForItsEnd();

  for (int i = 0; i < 1000; i++) {
    EXPECT_EQ(btkAsyncPollerStart(post), 1);
    EXPECT_EQ(btkAsyncPollerStart(nullptr), 0);
  }
  const btkDeadline deadline(btkTimeVal(5, 0));
  waitForItsEnd();
  EXPECT_FALSE(deadline.HasPassed()) << "each use has prolonged the thread";
  btkMainThread = {};
}

TEST(Poller, AForkedChildCanExit) {
  thrEnableThreading();
  waitForItsEnd();
  EXPECT_EQ(btkAsyncPollerStart([](btkPollRoutine, void*) { asked++; }), 1);
  waitForNextAsking();
  fflush(stdout);
  const pid_t child = fork();
  if (child == 0) {
    alarm(20);
    exit(0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_TRUE(WIFEXITED(status));  // not ended by the alarm
  EXPECT_EQ(btkAsyncPollerStart(nullptr), 0);
  waitForItsEnd();
}

// ---- Window

std::vector<int> timers;
int idleCalls, exitCode = -1;
uint64_t sum;

TEST(HiddenWindow, PassesItsMessagesOn) {
  timers.clear();
  idleCalls = 0;
  int instance = 0, other = 0;
  const auto idle = [] { idleCalls++; };
  btkAuxWindowCreate(&instance, idle);  // no effect without a window system
  btkAuxWindowEnable(true);
  EXPECT_EQ(btkAuxWindowGet(), nullptr);

  btkMainThread.createWindow = [](void* owner) { return owner; };
  btkMainThread.destroyWindow = [](void* window) {
    EXPECT_TRUE(btkAuxWindowMessage(window, btkAuxMessage::Destroy));
  };
  btkMainThread.setTimer = [](void*, uint32_t milliseconds) { timers.push_back(milliseconds); };
  btkMainThread.quit = [](int32_t code) { exitCode = code; };
  btkMainThread.call = [](uint64_t first, uint64_t second) { sum = first + second; };
  btkAuxWindowCreate(nullptr, idle);
  EXPECT_EQ(btkAuxWindowGet(), nullptr);
  btkAuxWindowCreate(&instance, idle);
  btkAuxWindowCreate(&other, nullptr);  // ignored, because a window exists
  EXPECT_EQ(btkAuxWindowGet(), &instance);
  btkAuxWindowEnable(false);
  EXPECT_EQ(btkAuxWindowGet(), nullptr);

  EXPECT_FALSE(btkAuxWindowMessage(&other, btkAuxMessage::Wake)) << "another window";
  EXPECT_TRUE(btkAuxWindowMessage(&instance, btkAuxMessage::Wake));
  EXPECT_TRUE(btkAuxWindowMessage(&instance, btkAuxMessage::Timer));
  EXPECT_EQ(idleCalls, 2);
  const btkWinEvent done(false, false);
  const btkAuxCall call = {40, 2, done.Handle()};
  EXPECT_TRUE(btkAuxWindowMessage(&instance, btkAuxMessage::Call, &call));
  EXPECT_EQ(sum, 42u);
  EXPECT_EQ(done.WaitTimed(0), BTK_E_OK);
  btkAuxWindowDestroy();
  EXPECT_EQ(exitCode, 0);

  btkAuxWindowCreate(&instance, nullptr);
  EXPECT_TRUE(btkAuxWindowMessage(&instance, btkAuxMessage::Timer));
  btkAuxWindowDestroy();
  btkAuxWindowDestroy();
  EXPECT_EQ(timers, (std::vector<int>{200, 100, 0, 200, 250, 0}));
  btkMainThread = {};
}

// ---- Requests

// Sends the request 5 twice and then 6, and does other work meanwhile.
class Asker : public btkThrSPSCSignaller {
 public:
  std::atomic<int> pumped{0};
  std::vector<int> replies;

 protected:
  bool Pump(int32_t) override { return ++pumped % 2 == 1; }
  int32_t OnReply(int32_t reply) override {
    replies.push_back(reply);
    return replies.size() == 1 ? AGAIN : replies.size() == 2 ? 6 : END;
  }
};

TEST(Signaller, ItsOtherSideSeesEachRequestOnce) {
  thrEnableThreading();
  const struct {
    const char* name;
    bool isMain, hasPoller, pumps, hasPumped;
  } cases[] = {
      {"another thread", false, false, true, false},
      {"the main thread", true, false, false, false},
      {"the main thread, at work", true, false, true, true},
      {"another thread, at work", false, true, false, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    if (c.hasPoller) btkAsyncPollerStart([](btkPollRoutine, void*) {});
    Asker asker;
    std::vector<int> requests;
    TestThread answering([&] {
      for (int reply = 1; reply <= 3; reply++) {
        requests.push_back(asker.Wait());
        while (c.hasPumped && asker.pumped < 3 * reply) thrThreadSleep(1);
        asker.Reply(10 * reply);
      }
    });
    const auto ask = [&] { EXPECT_EQ(asker.Send(5, c.pumps), 30); };
    c.isMain ? ask() : TestThread(ask).Wait();
    answering.Wait();
    const int mark = c.isMain ? INT32_MIN : 0;
    EXPECT_EQ(requests, (std::vector<int>{5 | mark, 5 | mark, 6 | mark}));
    EXPECT_EQ(asker.replies, (std::vector<int>{10, 20, 30}));
    EXPECT_EQ(asker.pumped > 0, c.hasPumped);
    if (c.hasPoller) btkAsyncPollerStart(nullptr);
  }
}

}  // namespace
