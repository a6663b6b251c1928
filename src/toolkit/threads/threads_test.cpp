/*
 * Checks runs from start to end: names, reuse of system threads, release of resources, Kill,
 * thread-local values, forks and unloading. The tests of the fixture can share one process,
 * because each leaves no idle threads behind. What needs a fresh process, or changes one for good,
 * is in a DISABLED_ test, which gtest skips by default; its partner starts it with runChild and
 * checks the child's status or output.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/win/thread.h"
#include "toolkit/core/abort.h"
#include "toolkit/core/cleanup.h"
#include "toolkit/core/hooks.h"
#include "toolkit/core/thread_context.h"
#include "toolkit/test_child.h"
#include "toolkit/threads/local.h"
#include "toolkit/threads/mutex.h"
#include "toolkit/threads/semaphore.h"
#include "toolkit/threads/test_thread.h"
#include "toolkit/threads/trap.h"
#include "toolkit/time/clocks.h"

namespace {

class Threads : public testing::Test {
 protected:
  void SetUp() override { thrEnableThreading(); }
  // Idle threads would otherwise still be there in the next test and could end while it counts
  // system threads.
  void TearDown() override { thrIdlePoolShutdown(); }
};

// The log shows the order at the end of a run: the exit function, functions from AddOnExitFunc
// (1), cleanups (2), registered objects (3). They are added in the order 2, 1, 3, so the result
// can't come from the order of adding.
TEST_F(Threads, RunAgainAndSayWhatTheyAre) {
  std::string log;
  thrCThread thread;
  thread.SetUserData(&log);
  thrCThreadSetRun(&thread, [](thrThread* self) {
    EXPECT_EQ(thrGetCurrentThread(), self);
    EXPECT_FALSE(thrIsMainThread());
    EXPECT_EQ(thrThreadCount(), 1);
    self->Wait();  // waiting for itself returns at once
    auto& log = *static_cast<std::string*>(self->GetUserData());
    log += btk_thread_context()->name;
    const auto note = [](void* log) { *static_cast<std::string*>(log) += '2'; };
    EXPECT_EQ(thrAddThreadCleanup(note, &log), 1);
    self->AddOnExitFunc([](void* log) { *static_cast<std::string*>(log) += '1'; }, &log);
    btk_thread_register_object([](void* log) { *static_cast<std::string*>(log) += '3'; }, &log);
  });
  thrCThreadSetOnExit(
      &thread, [](thrThread* self) { *static_cast<std::string*>(self->GetUserData()) += " exit"; });
  thread.Wait();  // returns at once, since the thread was never started
  for (int i = 0; i < 3; i++) {
    // A run uses up the three functions that it adds. If the 1 stayed for the next run, the second
    // pass would log it twice.
    log = "";
    ASSERT_TRUE(thread.Start(thrThread::JOINABLE));
    thread.Wait();
    EXPECT_EQ(log.substr(0, 2), "0_");
    EXPECT_EQ(log.substr(log.find(' ')), " exit123");
  }
  EXPECT_EQ(thrThreadCount(), 0);
  // This thread wasn't started by the library, so the cleanup is refused.
  EXPECT_EQ(thrAddThreadCleanup([](void*) {}, nullptr), 0);
}

TEST_F(Threads, ChildrenAreNamedAfterTheirThread) {
  std::string parent, child;
  TestThread([&] {
    parent = btk_thread_context()->name;
    // Each thread is waited for before the next one starts, so `child` ends up with the third
    // name. The number counts the children of this one run, starting at 1.
    for (int i = 0; i < 3; i++) TestThread([&] { child = btk_thread_context()->name; }).Wait();
  }).Wait();
  EXPECT_EQ(child, parent + "_3");
}

// The directory has one entry for each system thread of the process, including the caller.
int64_t systemThreads() {
  return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {});
}

// Waits several seconds for a condition.
template <class State>
bool comesTrue(State state) {
  for (int i = 0; i < 5000; i++) {
    if (state()) return true;
    btkTimeVal(0, 1000).Sleep();
  }
  return false;
}

// Whether all other threads are asleep. If one allocated memory during a fork, the sanitizer's heap
// could be locked in the child.
bool areOthersAsleep() {
  const std::string self = std::to_string(gettid());
  for (const auto& task : std::filesystem::directory_iterator("/proc/self/task")) {
    std::string stat;
    std::getline(std::ifstream(task.path() / "stat"), stat);
    // The state follows the name, which is in parentheses, as in "12 (name) S 1". The caller is
    // running and has to be left out. If a thread ends before its file is opened, the text is
    // empty and the result is false, so the caller tries again.
    if (task.path().filename() != self && stat.find(") S ") == stat.npos) return false;
  }
  return true;
}

TEST_F(Threads, FifteenWaitForTheNextRun) {
  const int64_t before = systemThreads();
  thrSemaphore go;
  std::vector<std::unique_ptr<TestThread>> all;
  for (int i = 0; i < 20; i++) {
    const uint32_t stack = i < 2 ? 1 : 0;  // a thread with its own stack size isn't used again
    all.push_back(std::make_unique<TestThread>([&] { go.Decrement(); }, stack));
  }
  // All 20 block in Decrement, so none of them can take over the system thread of another.
  EXPECT_EQ(systemThreads(), before + 20);
  for (int i = 0; i < 20; i++) go.Increment();
  all.clear();
  // The 2 threads with their own stack size end. Of the other 18, 15 are kept and 3 end. A system
  // thread outlives its run for a moment, so the count may not be right at once.
  EXPECT_TRUE(comesTrue([&] { return systemThreads() == before + 15; }));
  for (int i = 0; i < 15; i++) {
    all.push_back(std::make_unique<TestThread>([&] { go.Decrement(); }));
  }
  // The new runs are blocked too, so an unchanged count means that each got one of the idle
  // threads.
  EXPECT_EQ(systemThreads(), before + 15);
  for (int i = 0; i < 15; i++) go.Increment();
}

TEST_F(Threads, WhatIsHeldAtTheEndIsGivenBack) {
  thrMutex mutex(1);
  thrLocalObject local;
  TestThread([&] {
    // One release at the end wouldn't be enough: the thread holds the mutex three times, and
    // TryLock below comes from another thread.
    for (int i = 0; i < 3; i++) mutex.Lock();
    local.SetValue(&mutex);
    jmp_buf place = {};
    thrTrapPush(&place, 1);
    thrTrapDisable();
  }).Wait();
  EXPECT_TRUE(mutex.TryLock());
  mutex.Unlock();
  // This run can get the same system thread as the one before, and must not find its value, its
  // trap or its disabled state.
  TestThread([&] {
    EXPECT_EQ(local.GetValue(), nullptr);
    EXPECT_EQ(thrTrapIsEnabled(), 1);
    EXPECT_EQ(thrTrapPop(), 0);
  }).Wait();
}

TEST_F(Threads, CanBeEndedWhereverTheyWait) {
  thrMutex mutex(1);
  thrSemaphore isWaiting, never;
  int cleanups = 0;
  const struct {
    const char* name;
    std::function<void()> work;
  } cases[] = {
      {"by another thread", [&] { never.Decrement(); }},
      {"asleep", [] { thrThreadSleep(60000); }},
      {"asleep for seconds", [] { btk_sleep_seconds(60); }},
      {"never asleep for long",
       [] {
         while (true) thrThreadSleep(0);
       }},
      {"by itself", [&] { thrGetCurrentThread()->Kill(); }},
  };
  // The work must not return in any of the cases, or ADD_FAILURE is reached. A sleep of 0 has to
  // notice the request too, since that loop has no other way to end.
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    TestThread thread([&] {
      mutex.Lock();
      thrAddThreadCleanup([](void* count) { ++*static_cast<int*>(count); }, &cleanups);
      isWaiting.Increment();
      each.work();
      ADD_FAILURE();
    });
    // From here on the mutex is locked and the cleanup is added, so both have to be undone. The
    // work itself may not have begun yet; the request then takes effect in it.
    isWaiting.Decrement();
    thread.Kill();
    thread.Wait();
    EXPECT_TRUE(mutex.TryLock());
    mutex.Unlock();
  }
  EXPECT_EQ(cleanups, std::ssize(cases));
  // A killed thread must also take itself off the semaphore's list of waiters.
  EXPECT_EQ(never.Waiters(), 0u);
  EXPECT_EQ(thrThreadCount(), 0);
}

// The helper's object is destroyed together with the waiting thread's variables.
TEST_F(Threads, CanBeEndedWhileTheirHelperWorks) {
  // Static, because a run function is a plain function pointer and its lambda can't capture
  // anything.
  static std::atomic<int> helped;
  helped = 0;
  TestThread leader([] {
    thrThread helper;
    helper.SetRunFunction([](thrThread*) {
      helped++;
      btkTimeVal(0, 50000).Sleep();
      helped++;
    });
    ASSERT_TRUE(helper.Start(thrThread::JOINABLE));
    helper.Wait();
  });
  EXPECT_TRUE(comesTrue([] { return helped == 1; }));
  leader.Kill();
  leader.Wait();
  // Ending the leader destroys `helper`, whose destructor waits for the run. A value of 1 would
  // mean that the object was gone while its thread still worked.
  EXPECT_EQ(helped, 2);
  EXPECT_EQ(thrThreadCount(), 0);
}

// The thread may still be waiting for work, be about to start it, or have finished it.
TEST_F(Threads, CanBeEndedBeforeTheyBegin) {
  int ends = 0;
  for (int i = 0; i < 30; i++) {
    thrThread thread;
    ASSERT_TRUE(thread.Start(thrThread::JOINABLE));
    thread.Wait();
    // Gives the system thread time to become idle, so that the next Start can hand the run to a
    // waiting thread.
    btkTimeVal(0, 1000).Sleep();
    thread.AddOnExitFunc([](void* count) { ++*static_cast<int*>(count); }, &ends);
    ASSERT_TRUE(thread.Start(thrThread::JOINABLE));
    thread.Kill();
    thread.Wait();
    // The function is called exactly once for each killed run, even if Kill came before the work
    // began.
    EXPECT_EQ(ends, i + 1);
  }
  EXPECT_EQ(thrThreadCount(), 0);
}

TEST_F(Threads, DeleteTheirObject) {
  struct Own : thrThread {
    explicit Own(thrSemaphore& gone) : thrThread(true), gone(gone) {}
    ~Own() override { gone.Increment(); }
    thrSemaphore& gone;
  };
  thrSemaphore gone;
  for (const int32_t kind : {thrThread::DETACHED, thrThread::JOINABLE}) {
    // The object may be gone as soon as Start returns, so no pointer to it is kept. The semaphore
    // tells when the destructor has run.
    ASSERT_TRUE((new Own(gone))->Start(kind));
    gone.Decrement();
  }
}

TEST_F(Threads, LocalValuesBelongToOneObject) {
  int number = 0;
  auto* first = thrLocalObjectNew();
  EXPECT_EQ(first->GetValue(), nullptr);
  first->SetValue(&number);
  TestThread([&] { EXPECT_EQ(first->GetValue(), nullptr); }).Wait();
  EXPECT_EQ(first->GetValue(), &number);
  thrLocalObjectDelete(first);
  const thrLocalObject next;  // reuses the slot of the deleted object
  // The slot still had the address of `number` in this same thread, so a new object must not show
  // what an earlier one stored.
  EXPECT_EQ(next.GetValue(), nullptr);

  thrTlsPool* pool = thrTlsPoolNew();
  thrLocalObject* pooled = thrLocalObjectNewInPool(pool);
  thrLocalObject* own = thrLocalObjectNewOwnIndex();
  pooled->SetValue(&number);
  own->SetValue(&number);
  EXPECT_EQ(pooled->GetValue(), &number);
  EXPECT_EQ(own->GetValue(), &number);
  thrLocalObjectDelete(pooled);
  thrLocalObjectDelete(own);
  thrTlsPoolDelete(pool);
  // Deleting the pool also sets the caller's pointer to null.
  EXPECT_EQ(pool, nullptr);
}

// ---- What ends the process, or is decided once for it

std::string reports;
// Returning 0 lets the process continue after the report, so one child can go through several
// failures.
int noteReport(const char* message, const char*, int, const char*) {
  reports += message;
  return 0;
}

TEST(ThreadsAlone, DISABLED_failures) {
  btk_set_abort_hook(noteReport);
  thrThread thread;
  // This has to come before thrEnableThreading, since the missing call is what is reported.
  EXPECT_FALSE(thread.Start(thrThread::JOINABLE));
  EXPECT_EQ(reports, "Threading must be enabled before using threads");
  thrEnableThreading();

  reports = "";
  thread.SetUnhandledFunction([](thrThread*, const char*) { reports += ", unhandled"; });
  thread.SetRunFunction([](thrThread*) { throw std::runtime_error("lost"); });
  ASSERT_TRUE(thread.Start(thrThread::JOINABLE));
  thread.Wait();
  EXPECT_EQ(reports, "Unhandled exception in secondary thread, unhandled");

  reports = "";
  thread.SetRunFunction([](thrThread*) { thrDisableThreading(); });
  ASSERT_TRUE(thread.Start(thrThread::JOINABLE));
  thread.Wait();
  EXPECT_EQ(reports, "Threads are already in use");
}
TEST(ThreadsAlone, Failures) {
  const ChildResult child = runChild("ThreadsAlone.DISABLED_failures");
  EXPECT_EQ(child.status, 0);
  EXPECT_EQ(child.output, "thrExceptionFilter continue from C++ exception");
}

TEST(ThreadsAlone, DISABLED_crash) {
  thrEnableThreading();
  btk_set_traceback_hook([](void*) { static_cast<void>(!write(1, "traceback\n", 10)); });
  btk_set_crash_hook([](const char* message) {
    printf("%s\n", message);
    return 0;
  });
  // Both crashes are reported, but only the first one writes a traceback.
  for (int i = 0; i < 2; i++) TestThread([] { raise(SIGSEGV); }).Wait();
}
TEST(ThreadsAlone, ACrashLeavesOneTraceback) {
  EXPECT_EQ(runChild("ThreadsAlone.DISABLED_crash").output,
            "generate traceback and exit\ntraceback\nCrash in secondary thread\n"
            "Crash in secondary thread");
}

TEST(ThreadsAlone, DISABLED_mainThread) {
  const std::string other = std::to_string(getpid()) + ":44";
  // The value is the process id, a colon and a thread id, such as "1234:44". It has to be set
  // before threading is enabled. The calling thread has another id, so it doesn't count as the
  // main thread.
  setenv("MAIN_THREAD_ENV", other.c_str(), 1);
  thrEnableThreading();
  EXPECT_EQ(thrGetMainThreadId(), 44u);
  EXPECT_FALSE(thrIsMainThread());
}
TEST(ThreadsAlone, ModulesAgreeOnTheMainThread) {
  EXPECT_EQ(runChild("ThreadsAlone.DISABLED_mainThread").status, 0);
}

// One thread waits for its next run and another one is working. Neither exists in the child.
TEST(ThreadsAlone, DISABLED_forked) {
  thrEnableThreading();
  thrSemaphore isAtWork, end;
  TestThread([] {}).Wait();
  TestThread other([&] {
    isAtWork.Increment();
    end.Decrement();
  });
  // `other` may have taken the idle thread that the first run left. This run leaves another one
  // while `other` is blocked.
  TestThread([] {}).Wait();
  isAtWork.Decrement();
  EXPECT_TRUE(comesTrue(areOthersAsleep));
  const pid_t child = fork();
  if (child == 0) {
    // Ends the child if one of the calls below waits forever for a thread that exists only in the
    // parent.
    alarm(60);
    other.Wait();
    bool hasRun = false;
    TestThread([&] { hasRun = true; }).Wait();
    const bool isAlone = thrThreadCount() == 0;
    thrIdlePoolShutdown();
    // _exit skips the exit handlers and buffers copied from the parent. If the alarm ends the
    // child instead, WEXITSTATUS gives 0, so 7 can't be mistaken for that.
    _exit(hasRun && isAlone ? 7 : 1);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_EQ(WEXITSTATUS(status), 7) << status;
  // Without this, the destructor of `other` would wait forever in the parent.
  end.Increment();
}
TEST(ThreadsAlone, AForkedChildHasThreadsOfItsOwn) {
  if (!kKnowsForks) GTEST_SKIP();
  const ChildResult child = runChild("ThreadsAlone.DISABLED_forked");
  EXPECT_EQ(child.status, 0) << child.output;
}

// The module's threads are waiting for work, working for a background program, or have just ended.
TEST(ThreadsAlone, AModuleUnloadsAfterItsThreads) {
  for (int i = 0; i < 20; i++) {
    void* module = dlopen(THREADS_GUEST, RTLD_NOW);
    ASSERT_TRUE(module) << dlerror();
    EXPECT_EQ(reinterpret_cast<int (*)()>(dlsym(module, "runThreads"))(), 8);
    dlclose(module);
    // RTLD_NOLOAD finds only a module that is still loaded, so null proves that dlclose really
    // removed it. A thread still running the module's code would then crash.
    EXPECT_FALSE(dlopen(THREADS_GUEST, RTLD_NOW | RTLD_NOLOAD));
  }
}

}  // namespace
