// Tests the hooks, and each way in which a process can end; those tests run in a child process.
#include "toolkit/core/hooks.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <thread>

#include "platform/plat/env.h"
#include "toolkit/core/cleanup.h"
#include "toolkit/core/registry.h"
#include "toolkit/core/thread_context.h"
#include "toolkit/test_child.h"

namespace {

// Flushes at once, since buffered text is lost when the process ends by a signal or _exit.
void say(const char* text) {
  puts(text);
  fflush(stdout);
}

void abortHere() { btk_abort("broken", "function", "file", 1); }

// Returns instead of ending the process, so btk_crash returns too and btk_abort runs on to its
// next step.
int32_t crashHook(const char* message) {
  printf("crash: %s\n", message ? message : "null");
  return 0;
}

// The thread never ends, so its object is still registered when exit runs. Cleaning it up there
// would add a line to the output that the table doesn't expect.
void exitBesideAThread() {
  static std::atomic<bool> isAtWork{false};
  std::thread([] {
    btk_thread_context_create(nullptr);
    btk_thread_register_object([](void*) { say("taken from a thread at work"); }, nullptr);
    isAtWork = true;
    for (;;) pause();
  }).detach();
  while (!isAtWork) std::this_thread::yield();
  exit(0);
}

// A thread holds the library lock for ever while its process forks. The child must
// not wait for that lock.
void exitInForkedChild() {
  static std::atomic<bool> isHeld{false};
  std::thread([] {
    // The entry has to exist before the hook is added: btk_dlm_hook_add then calls stay for it,
    // and stay never returns, which keeps the lock held.
    btk_dlm_notify_add(5, &isHeld, "a", nullptr, nullptr, 0, nullptr);
    const auto stay = [](int32_t, uint16_t, const char*, const void*, void*, void*, uint32_t) {
      isHeld = true;
      for (;;) pause();
    };
    btk_dlm_hook_add(5, nullptr, stay, nullptr, 0, nullptr);
  }).detach();
  while (!isHeld) std::this_thread::yield();
  const pid_t child = fork();
  if (child == 0) {
    // If the child hangs on the lock, SIGALRM ends it after 20 seconds. WIFEXITED is then false
    // and the parent reports 1 instead of 7.
    alarm(20);
    exit(7);
  }
  int status = 0;
  waitpid(child, &status, 0);
  // _exit runs no exit handlers, so the parent doesn't print "cleaned up" itself or touch the lock
  // that its other thread still holds.
  _exit(WIFEXITED(status) ? WEXITSTATUS(status) : 1);
}

// One row for each way to end. A status of 128 plus a number means that this signal ended the
// child. The default setting only fills the place of an environment variable.
const struct {
  const char* name;
  void (*end)();
  const char* output;
  int status;
  const char* setting = "UNUSED=1";
} kWays[] = {
    {"exit", [] { exit(3); }, "cleaned up", 3},
    {"exit beside a thread", exitBesideAThread, "cleaned up", 0},
    {"_exit", [] { _exit(3); }, "", 3},
    {"abort", abort, "", 128 + SIGABRT},
    {"crash", [] { raise(SIGSEGV); }, "", 128 + SIGSEGV},
    {"exit of a forked child", exitInForkedChild, "", 7},
    {"btk_abort", abortHere, "broken", 128 + SIGABRT},
    {"btk_abort without a message", [] { btk_abort(nullptr, "", "", 0); }, "", 128 + SIGABRT},
    {"an abort hook that takes it",
     [] {
       // The hook gets file and line before function, while btk_abort takes function first. Its 0
       // makes btk_abort return, so exit(0) is reached and the cleanup runs.
       btk_set_abort_hook(
           [](const char* message, const char* file, int line, const char* function) {
             printf("%s %s %d %s\n", message, file, line, function);
             return 0;
           });
       abortHere();
       exit(0);
     },
     "broken file 1 function\ncleaned up", 0},
    {"one that doesn't, and a crash hook",
     [] {
       // Any result but 0 declines, so btk_abort prints the message and goes on to the crash hook.
       btk_set_abort_hook([](const char*, const char*, int, const char*) { return 1; });
       btk_set_crash_hook(crashHook);
       abortHere();
       exit(0);
     },
     "broken\ncrash: broken\ncleaned up", 0},
    {"nobody to ask",
     [] {
       // With NOINTERACT=1 btk_abort calls btk_crash twice, first with the fixed text and then
       // with the message, because this hook returns both times.
       btk_set_crash_hook(crashHook);
       abortHere();
       exit(0);
     },
     "broken\ncrash: Non-interactive mode - aborting\ncrash: broken\ncleaned up", 0,
     "NOINTERACT=1"},
};

// Runs the row that WAY selects. The registered object shows by its text whether the module's
// cleanup took place.
TEST(End, DISABLED_OneWay) {
  btk_module_register_object([](void*) { say("cleaned up"); }, nullptr);
  kWays[atoi(plat::GetEnv("WAY"))].end();
}
TEST(End, EachWay) {
  for (size_t i = 0; i < std::size(kWays); i++) {
    SCOPED_TRACE(kWays[i].name);
    // The sanitizers would otherwise handle SIGSEGV themselves, and the child wouldn't end by the
    // signal that the table expects.
    const ChildResult child =
        runChild("End.DISABLED_OneWay",
                 {"WAY=" + std::to_string(i), kWays[i].setting,
                  "ASAN_OPTIONS=handle_segv=0:detect_leaks=0", "TSAN_OPTIONS=handle_segv=0"});
    EXPECT_EQ(child.output, kWays[i].output);
    EXPECT_EQ(child.status, kWays[i].status);
  }
}

TEST(Hooks, DISABLED_Traceback) {
  btk_set_traceback_hook(nullptr);   // remove the hook that is set at the start
  btk_call_traceback_hook(nullptr);  // does nothing
  btk_set_traceback_hook([](void* exception) { say(static_cast<const char*>(exception)); });
  char text[] = "hook";
  btk_call_traceback_hook(text);

  EXPECT_TRUE(btk_traceback_claim(true));  // asking doesn't claim the traceback
  EXPECT_TRUE(btk_traceback_claim());
  EXPECT_FALSE(btk_traceback_claim());  // this thread crashed while writing, so it doesn't wait
  std::atomic<bool> isWritten{false};
  std::thread other([&] {
    // Waits in pauses of 10 ms until btk_traceback_done is called.
    EXPECT_FALSE(btk_traceback_claim());
    EXPECT_TRUE(isWritten);
  });
  usleep(20000);
  // Must come before btk_traceback_done: the other thread may return right after that call and
  // checks this flag.
  isWritten = true;
  btk_traceback_done();
  other.join();
  // The written state is final, so a later claim fails without waiting.
  EXPECT_FALSE(btk_traceback_claim());
}
// Needs its own process, since the claim is never given back.
TEST(Hooks, OneThreadWritesTheTraceback) {
  const ChildResult child = runChild("Hooks.DISABLED_Traceback");
  EXPECT_EQ(child.output, "hook");
  EXPECT_EQ(child.status, 0);
}

}  // namespace
