/*
 * Tests how runGuarded() offers a failure to the filters around it, from the inside out, and what
 * becomes of the signal handlers. A test's body raises, throws or touches a page without access,
 * and a filter answers true to take the failure or false to pass it on. runGuarded() returns true
 * if its body ran to the end and false if its own filter took a failure, so the tests check that
 * result as well as what the filters saw. The tests share the page behind `nowhere`, so a test
 * that opens it must close it again.
 */
#include "platform/win/except.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mman.h>

#include <atomic>
#include <stdexcept>
#include <thread>

#include "platform/plat/caught_signal.h"

using namespace win;

namespace {

bool takeAll(const Failure&) { return true; }
bool takeNone(const Failure&) { return false; }

// A page without access, so touching it fails like a wild pointer.
constexpr size_t kPage = 4096;
void* const nowhere = mmap(nullptr, kPage, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
void touch() { static_cast<void>(*static_cast<volatile char*>(nowhere)); }

// Volatile, so the compiler can't work out whether the recursion ends. The stack runs out long
// before this depth.
volatile int deepest = INT32_MAX;

// Adding room[0] after the inner call keeps this from being a tail call, so each level needs its
// own 1000 bytes. A stack of 8 MB is full after about 8000 levels.
int recurse(int depth) {
  volatile char room[1000];
  room[depth % 1000] = static_cast<char>(depth);
  return depth == deepest ? 0 : recurse(depth + 1) + room[0];
}

struct Destroyed {
  ~Destroyed() { *flag = true; }
  bool* flag;
};

// With a null second argument, sigaction() only reports the current handler and changes nothing.
void* handlerOf(int number) {
  struct sigaction action;
  sigaction(number, nullptr, &action);
  return reinterpret_cast<void*>(action.sa_sigaction);
}

}  // namespace

TEST(Guard, RaisedFailuresGoToTheNearestThatTakesThem) {
  std::string course;
  bool destroyed = false;
  bool went = true;
  EXPECT_TRUE(runGuarded(takeNone, [&] {
    went = runGuarded(
        [&](const Failure& failure) {
          // "late" would show that the stack was unwound before this filter was asked. Filters run
          // first, and only then are the objects in between destroyed.
          course += destroyed ? "late" : "outer " + std::to_string(failure.code);
          return true;
        },
        [&] {
          const Destroyed object{&destroyed};
          const auto inner = [&](const Failure&) {
            course += "inner, ";
            return false;
          };
          // The inner filter adds "inner, " and refuses, then the outer one adds "outer 7" and
          // takes it. The body is left for good, so ", went on" is not added.
          runGuarded(inner, [] { RaiseException(7); });
          course += ", went on";
        });
  }));
  EXPECT_FALSE(went);
  EXPECT_EQ(course, "inner, outer 7");
  EXPECT_TRUE(destroyed);
}

TEST(Guard, WhatFailsInAFilterGoesFurtherOut) {
  // The plus turns a lambda into a plain function pointer, so that it fits in one list with
  // touch().
  for (void (*first)() : {+[] { RaiseException(1); }, touch, +[] { throw 1; }}) {
    uint32_t code = 0;
    // Stores the code of the latest failure it is asked about, but takes only code 2.
    const auto outer = [&](const Failure& failure) { return (code = failure.code) == 2; };
    EXPECT_FALSE(runGuarded(outer, [&] {
      const auto inner = [](const Failure&) -> bool {
        // A guard inside a filter must deal with its own failure, 3, without disturbing the one
        // being filtered. The 2 raised next must reach `outer`, not `inner` again.
        runGuarded(takeAll, [] { RaiseException(3); });
        RaiseException(2);
      };
      runGuarded(inner, first);
    }));
    EXPECT_EQ(code, 2u);
  }
}

TEST(Guard, ExceptionsThatNobodyCaught) {
  uint32_t code = 0;
  const auto take = [&](const Failure& failure) { return (code = failure.code) != 0; };
  EXPECT_FALSE(runGuarded(take, [] { throw std::runtime_error("x"); }));
  EXPECT_EQ(code, FAILURE_CPP_EXCEPTION);
  // A refused C++ exception must travel on with its own type, so that an ordinary catch outside
  // still gets it.
  EXPECT_THROW(runGuarded(takeNone, [] { throw std::runtime_error("x"); }), std::runtime_error);
}

TEST(Guard, CrashesOnSeveralThreadsAtOnce) {
  void* const before = handlerOf(SIGSEGV);
  std::vector<std::thread> threads;
  std::atomic<int> caught = 0;
  for (int i = 0; i < 4; i++) {
    threads.emplace_back([&] {
      for (int k = 0; k < 50; k++) {
        const auto take = [&](const Failure& failure) {
          // Counts a crash only if the code, address and context are all there.
          caught += failure.code == FAILURE_SIGNAL + SIGSEGV && failure.address && failure.context;
          return true;
        };
        runGuarded(takeAll, [&] {
          runGuarded(take, touch);
          runGuarded(take, touch);  // the first crash hasn't left the signal blocked
        });
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  // 4 threads, 50 rounds and 2 crashes a round make 400.
  EXPECT_EQ(caught, 400);
  EXPECT_EQ(handlerOf(SIGSEGV), before);
}

TEST(Guard, StackOverflow) {
  std::thread([] {  // in a thread, since the main thread's stack may be unlimited
    uint32_t code = 0;
    const auto take = [&](const Failure& failure) { return (code = failure.code) != 0; };
    EXPECT_FALSE(runGuarded(take, [] { recurse(0); }));
    EXPECT_EQ(code, FAILURE_STACK_OVERFLOW);
  })
      .join();
}

// ---- The host's handlers

namespace {

std::atomic<int> hostCalls;

// Some hosts handle SIGSEGV to fill pages when they are first used.
void fillPage(int, siginfo_t* info, void*) {
  hostCalls++;
  // touch() reads the first byte of the page, so the address is aligned as mprotect() demands.
  // When the handler returns, the read is repeated and now succeeds.
  mprotect(info->si_addr, kPage, PROT_READ | PROT_WRITE);
}

}  // namespace

TEST(Guard, OtherThreadsCrashIntoTheHostsHandler) {
  hostCalls = 0;
  struct sigaction host = {}, before;
  host.sa_sigaction = fillPage;
  host.sa_flags = SA_SIGINFO;
  sigaction(SIGSEGV, &host, &before);
  // The new thread has no guard of its own. If the guard of this thread were asked, takeAll would
  // take the crash and the result would be false.
  EXPECT_TRUE(runGuarded(takeAll, [] { std::thread(touch).join(); }));
  EXPECT_EQ(hostCalls, 1);
  // The handler has opened the page, so it must be closed for the next touch to fail.
  mprotect(nowhere, kPage, PROT_NONE);
  EXPECT_TRUE(runGuarded(takeNone, touch));
  EXPECT_EQ(hostCalls, 2);
  EXPECT_EQ(handlerOf(SIGSEGV), reinterpret_cast<void*>(fillPage));
  sigaction(SIGSEGV, &before, nullptr);
  mprotect(nowhere, kPage, PROT_NONE);
}

// Each module has its own copy of the handler, and the module that caught the signal first may be
// unloaded first.
TEST(Guard, ModulesTakeOverFromEachOther) {
  const plat::SignalHandler first = [](int, siginfo_t*, void*) {};
  const plat::SignalHandler second = [](int, siginfo_t*, void*) { hostCalls++; };
  void* const host = handlerOf(SIGUSR1);
  plat::CaughtSignal signal = {SIGUSR1, nullptr, {}};
  signal.take(first);
  signal.take(second);
  EXPECT_EQ(handlerOf(SIGUSR1), reinterpret_cast<void*>(second));
  // Giving back once must undo both calls of take() and bring back the host's handler, not
  // `first`.
  signal.giveBack();
  EXPECT_EQ(handlerOf(SIGUSR1), host);
}

TEST(GuardDeathTest, ARefusedFailureEndsTheProcess) {
  EXPECT_EXIT(RaiseException(1), testing::KilledBySignal(SIGABRT), "");
  EXPECT_EXIT(runGuarded(takeNone, [] { RaiseException(1); }), testing::KilledBySignal(SIGABRT),
              "");
  // The handler repairs nothing and is reset when it is called, so the repeated read meets the
  // default action.
  struct sigaction once = {};
  once.sa_handler = [](int) {};
  once.sa_flags = static_cast<int>(SA_RESETHAND);
  struct sigaction ignored = {};
  ignored.sa_handler = SIG_IGN;
  struct sigaction standard = {};
  for (const struct sigaction& host : {once, ignored, standard}) {
    // EXPECT_EXIT runs this in a child process, so the handlers of the test process stay as they
    // are.
    const auto end = [&] {
      sigaction(SIGSEGV, &host, nullptr);
      runGuarded(takeNone, touch);
    };
    EXPECT_EXIT(end(), testing::KilledBySignal(SIGSEGV), "");
  }
}
