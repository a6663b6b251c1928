#include "toolkit/services/signals.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>

#include "platform/win/handle.h"
#include "platform/win/process.h"
#include "platform/win/time.h"
#include "platform/win/wait.h"
#include "toolkit/memory/array.h"
#include "toolkit/services/alarm.h"
#include "toolkit/test_child.h"

namespace {

std::atomic<int> hostCalls{0}, ownCalls{0}, alarmArgument{0};

void ownHandler(int32_t) { ownCalls++; }
void otherHandler(int32_t) {}

// Installs a signal handler of the host that can't be described by its address alone.
class Signals : public testing::Test {
 protected:
  Signals() {
    struct sigaction host = {};
    host.sa_sigaction = [](int, siginfo_t* info, void*) { hostCalls += info->si_signo == SIGUSR1; };
    host.sa_flags = SA_SIGINFO;
    sigaddset(&host.sa_mask, SIGUSR2);
    sigaction(SIGUSR1, &host, &before_);
    hostCalls = ownCalls = 0;
  }
  ~Signals() override { sigaction(SIGUSR1, &before_, nullptr); }

  static void expectHost() {
    struct sigaction now;
    sigaction(SIGUSR1, nullptr, &now);
    EXPECT_TRUE(now.sa_flags & SA_SIGINFO);
    EXPECT_TRUE(sigismember(&now.sa_mask, SIGUSR2));
    hostCalls = 0;
    raise(SIGUSR1);
    EXPECT_EQ(hostCalls, 1);
  }

 private:
  struct sigaction before_;
};

}  // namespace

TEST_F(Signals, GiveTheHostItsHandlerBack) {
  btkSignalItem item, other, before, between;
  const btkSignalMask mask = 4;
  sig_item_init(&item, SIGUSR1, ownHandler, nullptr, &mask, 0, "mine");
  sig_item_init(&other, SIGUSR1, otherHandler, nullptr, nullptr, 0, "other");
  EXPECT_EQ(sig_install(&item, &before), 1);
  raise(SIGUSR1);
  raise(SIGUSR1);
  EXPECT_EQ(ownCalls, 2);
  EXPECT_EQ(hostCalls, 0);

  EXPECT_EQ(sig_install(&other, &between), 1);
  EXPECT_EQ(between.handler, ownHandler);
  EXPECT_EQ(sig_restore(&between), 1);
  EXPECT_EQ(sig_restore(&before), 1);
  expectHost();

  btkSignalItem now;
  EXPECT_EQ(sig_query_handler(SIGUSR1, &now), BTK_SIGNAL_RAISED);
  EXPECT_EQ(now.handler, before.handler);
  expectHost();
}

TEST_F(Signals, AreInstalledTogether) {
  btkSignalSet set;
  const int32_t signals[] = {SIGUSR1, SIGUSR1, -1};
  EXPECT_EQ(ctsu_init_signal_handlers(&set, signals, 0, ownHandler, nullptr), 0);
  EXPECT_EQ(ctsu_init_signal_handlers(&set, signals, 3, ownHandler, nullptr), 1);
  EXPECT_STREQ(set.items[0].comment, "ctsu_set_signal_handlers");
  EXPECT_EQ(ctsu_restore_signal_handlers(&set), 0);
  EXPECT_EQ(ctsu_set_signal_handlers(&set), 1);
  EXPECT_EQ(ctsu_set_signal_handlers(&set), 0);
  raise(SIGUSR1);
  EXPECT_EQ(ownCalls, 1);
  EXPECT_EQ(ctsu_restore_signal_handlers(&set), 1);
  EXPECT_EQ(ctsu_restore_signal_handlers(&set), 0);
  expectHost();
  xar_free(&set.items);
  xar_free(&set.saved);
  xar_free(&set.before);
}

TEST_F(Signals, ThatAreMissingChangeNothing) {
  btkSignalItem item, before;
  sig_item_init(&item, -1, ownHandler, nullptr, nullptr, 0, "123456789012345678901234567890");
  EXPECT_STREQ(item.comment, "123456789012345678901234567UNSUPPORTED");
  EXPECT_EQ(sig_install(&item, &before), 1);
  EXPECT_EQ(before.signal, -1);
  EXPECT_EQ(sig_restore(&before), 1);

  sig_item_init(&item, 1000, ownHandler, nullptr, nullptr, 0, nullptr);
  EXPECT_EQ(sig_install(&item, nullptr), 0);
}

// The lowest entry remains until the process ends.
TEST_F(Signals, DISABLED_stack) {
  btkSignalItem item;
  btkSignalItem* top;
  sig_item_init(&item, 3, nullptr, nullptr, nullptr, 0, nullptr);
  for (uint32_t i = 0; i < MAX_SIGSTACK_SIZE; i++) {
    item.flags = i;
    EXPECT_EQ(sigstack_push(&item), BTK_SIGNAL_RAISED);
  }
  EXPECT_EQ(sigstack_push(&item), BTK_SIGNAL_REFUSED);
  for (int32_t i = MAX_SIGSTACK_SIZE - 2; i >= 0; i--) {
    EXPECT_EQ(sigstack_pop(3, &top), BTK_SIGNAL_RAISED);
    EXPECT_EQ(top->flags, static_cast<uint32_t>(i));
    EXPECT_EQ(sigstack_top(3), i);
  }
  EXPECT_EQ(sigstack_pop(3, &top), BTK_SIGNAL_REFUSED);
  item.signal = 40;
  EXPECT_EQ(sigstack_push(&item), BTK_SIGNAL_BAD_ARGUMENT);
}
TEST_F(Signals, StandOnAStackForDebugging) {
  EXPECT_EQ(runChild("Signals.DISABLED_stack").output,
            "EXCEEDED DEBUG SIGNAL HANDLER STACK\nINCREASE THE VALUE OF MAX_SIGSTACK_SIZE \n"
            "EXHAUSTED DEBUG SIGNAL HANDLER STACK");
}

TEST_F(Signals, EndOtherProcesses) {
  win::ProcessInformation child;
  ASSERT_TRUE(win::CreateProcessOf({"sleep", "60"}, 0, nullptr, nullptr, nullptr, &child));
  // SIGINT isn't supported, which doesn't count as a failure.
  EXPECT_EQ(sig_send(child.process, SIGINT), 1);
  EXPECT_EQ(win::WaitForSingleObject(child.process, 0), win::WAIT_TIMED_OUT);
  EXPECT_EQ(sig_send(child.process, SIGTERM), 1);
  EXPECT_EQ(win::WaitForSingleObject(child.process, 10000), win::WAIT_DONE);
  EXPECT_EQ(sig_send(win::NO_HANDLE, SIGTERM), 0);
  win::CloseHandle(child.process);
}

// ---- Alarms

TEST(Alarm, CallsItsHandlerUnlessItIsCancelled) {
  alarmArgument = 0;
  const btkSignalHandler handler = [](int32_t argument) {
    if (alarmArgument == 0) alarm_start(0);  // starts the next alarm
    alarmArgument += argument;
  };
  EXPECT_EQ(btk_signal(BTK_ALARM_SIGNAL, handler), handler);
  EXPECT_EQ(alarm_start(1000), 0);
  EXPECT_EQ(alarm_cancel(), 1);
  EXPECT_GT(alarm_cancel(), 1);  // returns the length of the message that it prints
  EXPECT_EQ(alarmArgument, 0);

  alarm_start(0);
  for (int i = 0; i < 1000 && alarmArgument < 20; i++) win::Sleep(10);
  EXPECT_EQ(alarmArgument, 20);
  btk_signal(BTK_ALARM_SIGNAL, nullptr);
}

TEST(Alarm, IsNoAlarmOfAForkedChild) {
  btk_signal(BTK_ALARM_SIGNAL, otherHandler);
  alarm_start(1000);
  const pid_t child = fork();
  if (child == 0) _exit(alarm_cancel() == 1);
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(alarm_cancel(), 1);
}

// The alarm's thread waits until the module ends, which must not keep the process from ending.
TEST(Alarm, MayBePendingAtTheEnd) {
  btk_signal(BTK_ALARM_SIGNAL, otherHandler);
  EXPECT_EQ(alarm_start(1000), 0);
}
