/*
 * Sends real signals to the test process and checks who gets them: the handlers added with
 * AddConsoleHandler(), newest first, or else the sigaction() handler that the host had before. The
 * handlers run in another thread, so they record their calls in atomic variables, which
 * sendAndWait() polls. The second test asks a pseudo-terminal and a closed pipe whether input
 * waits.
 */
#include "platform/win/console.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include <atomic>

#include "platform/plat/test_folder.h"
#include "platform/win/error.h"
#include "platform/win/handle.h"
#include "platform/win/process.h"
#include "platform/win/thread.h"
#include "platform/win/wait.h"

using namespace win;

namespace {

std::atomic<int> hostCalls, firstCalls, secondCalls;
std::atomic<uint32_t> lastSignal, callingThread;

void host(int) { hostCalls++; }

bool first(uint32_t signal) {
  lastSignal = signal;
  callingThread = GetCurrentThreadId();
  // Counted last, since sendAndWait() returns as soon as it sees the count change; the signal and
  // the thread must be stored by then.
  firstCalls++;
  return signal == CONSOLE_INTERRUPT;
}

bool second(uint32_t) {
  secondCalls++;
  return false;
}

// Waits up to about five seconds, 5000 steps of 1 ms. `calls` must belong to the last function
// called for the signal, or the other counts may still change afterwards.
void sendAndWait(int number, const std::atomic<int>& calls) {
  const int before = calls;
  kill(getpid(), number);
  for (int i = 0; i < 5000 && calls == before; i++) usleep(1000);
  EXPECT_EQ(calls, before + 1);
}

}  // namespace

TEST(Console, HandlersComeBeforeTheHosts) {
  hostCalls = firstCalls = secondCalls = 0;
  struct sigaction ours = {}, interrupt, hangUp, now;
  ours.sa_handler = host;
  sigaction(SIGINT, &ours, &interrupt);
  sigaction(SIGHUP, &ours, &hangUp);
  EXPECT_TRUE(AddConsoleHandler(first));
  EXPECT_TRUE(AddConsoleHandler(second));

  sendAndWait(SIGINT, firstCalls);
  EXPECT_EQ(lastSignal, CONSOLE_INTERRUPT);
  EXPECT_NE(callingThread, GetCurrentThreadId());
  EXPECT_EQ(secondCalls, 1) << "the newest is asked first";
  // Both handlers refuse SIGHUP, so the calling thread sends it to the process again, and this
  // time it is passed on to host().
  sendAndWait(SIGHUP, hostCalls);
  EXPECT_EQ(lastSignal, CONSOLE_LOGOFF);
  EXPECT_EQ(secondCalls, 2);
  EXPECT_EQ(hostCalls, 1) << "only what nobody handled";

  EXPECT_TRUE(RemoveConsoleHandler(first));
  EXPECT_FALSE(RemoveConsoleHandler(first));
  sendAndWait(SIGINT, hostCalls);
  EXPECT_EQ(secondCalls, 3);
  EXPECT_TRUE(RemoveConsoleHandler(second));
  sigaction(SIGINT, nullptr, &now);
  EXPECT_EQ(now.sa_handler, host);
  sendAndWait(SIGINT, hostCalls);
  EXPECT_EQ(secondCalls, 3);

  EXPECT_TRUE(AddConsoleHandler(first)) << "again";
  sendAndWait(SIGINT, firstCalls);
  EXPECT_TRUE(RemoveConsoleHandler(first));

  // A new program starts with the system's default handlers, not with ours.
  ProcessInformation child = {};
  // The event goes to a whole process group by kill() with a negative number, so the child needs a
  // group of its own, or the test would be hit too.
  ASSERT_TRUE(
      CreateProcessOf({"sleep", "100"}, NEW_PROCESS_GROUP, nullptr, nullptr, nullptr, &child));
  EXPECT_TRUE(GenerateConsoleCtrlEvent(CONSOLE_BREAK, child.id));
  EXPECT_EQ(WaitForSingleObject(child.process, 5000), WAIT_DONE);
  EXPECT_FALSE(GenerateConsoleCtrlEvent(CONSOLE_LOGOFF, child.id));
  CloseHandle(child.process);
  sigaction(SIGINT, &interrupt, nullptr);
  sigaction(SIGHUP, &hangUp, nullptr);
}

TEST(Console, TellsWhetherAKeyWaits) {
  if (!hasTerminals()) GTEST_SKIP() << "no pseudo-terminals here";
  const int keyboard = posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC);
  ASSERT_GE(keyboard, 0);
  ASSERT_EQ(grantpt(keyboard) + unlockpt(keyboard), 0);
  const int terminal = open(ptsname(keyboard), O_RDWR | O_NOCTTY | O_CLOEXEC);
  const Handle console = HandleOf(terminal);
  EXPECT_FALSE(HasConsoleKey(console));
  // A terminal in its usual line mode hands over input only after the line end.
  EXPECT_EQ(write(keyboard, "k\n", 2), 2);
  for (int i = 0; i < 5000 && !HasConsoleKey(console); i++) usleep(1000);
  EXPECT_TRUE(HasConsoleKey(console)) << "asking takes nothing away";
  close(terminal);
  close(keyboard);
  CloseHandle(console);

  Handle readEnd, writeEnd;
  ASSERT_TRUE(CreatePipe(&readEnd, &writeEnd));
  // Without a writer, poll() reports a hang-up and no POLLIN, which must not count as a key.
  CloseHandle(writeEnd);
  EXPECT_FALSE(HasConsoleKey(readEnd));
  CloseHandle(readEnd);
}
