/*
 * Checks the locks, conditions, semaphores, queues and guards with real threads. The fixture
 * switches threads on before each of its tests; the behaviour while they are off is tested in a
 * child process. Many tests use isFree to see a mutex as another thread does. Where the order of
 * events matters, a held lock or a polled flag enforces it, and most sleeps only make the
 * interesting case likelier.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>

#include "platform/win/thread.h"
#include "toolkit/core/abort.h"
#include "toolkit/test_child.h"
#include "toolkit/threads/guard.h"
#include "toolkit/threads/queue.h"
#include "toolkit/threads/rwlock.h"
#include "toolkit/threads/semaphore.h"
#include "toolkit/threads/test_thread.h"

namespace {

class Locks : public testing::Test {
 protected:
  void SetUp() override { thrEnableThreading(); }
};

// Tries from a second thread, because the owner's own attempt would succeed on a recursive mutex
// and be reported as misuse on a plain one. That thread also unlocks, as only the owner may.
bool isFree(thrMutex& mutex) {
  bool isFree = false;
  TestThread([&] {
    isFree = mutex.TryLock();
    if (isFree) mutex.Unlock();
  }).Wait();
  return isFree;
}

// AreEmpty runs this by name in a child process, because it must start with threads still off and
// switches them on halfway. If the locks had any effect before that, the repeated calls would
// block or be reported.
TEST(LocksWhileThreadsAreOff, DISABLED_areEmpty) {
  thrMutex mutex;
  mutex.Unlock();
  mutex.Lock();
  mutex.Lock();
  EXPECT_FALSE(mutex.TryLock());
  thrLibraryLock();
  thrLibraryLock();
  thrCondition condition;
  condition.Wait();
  EXPECT_FALSE(condition.TimedWait(btkTimeVal::Infinite()));
  thrGuard guard;
  guard.Enter();
  guard.Wait();
  thrRWLock lock(thrRWLock::WRITERS_FIRST);
  lock.WriteLock();
  lock.ReadLock();
  thrSemaphore semaphore;
  semaphore.Decrement();
  thrQueue<int> queue;
  queue.Put(5);
  // The timed Get fails at once in spite of the infinite time and leaves the 5 in place. The plain
  // Get then takes it, and on the empty queue returns 0 instead of waiting.
  EXPECT_FALSE(queue.Get(nullptr, btkTimeVal::Infinite()));
  EXPECT_EQ(queue.Get(), 5);
  EXPECT_EQ(queue.Get(), 0);
  EXPECT_TRUE(thrIsMainThread());
  EXPECT_EQ(thrGetMainThreadId(), 1u);

  thrEnableThreading();
  mutex.Lock();
  EXPECT_FALSE(isFree(mutex));
  mutex.Unlock();
  EXPECT_TRUE(isFree(mutex));
  EXPECT_EQ(thrGetMainThreadId(), win::GetCurrentThreadId());
}
TEST(LocksWhileThreadsAreOff, AreEmpty) {
  const ChildResult child = runChild("LocksWhileThreadsAreOff.DISABLED_areEmpty");
  EXPECT_EQ(child.status, 0) << child.output;
}

TEST_F(Locks, AMutexHasAnOwner) {
  thrMutex recursive(1);
  for (int i = 0; i < 3; i++) recursive.Lock();
  for (int i = 0; i < 3; i++) {
    EXPECT_FALSE(isFree(recursive));
    recursive.Unlock();
  }
  EXPECT_TRUE(isFree(recursive));
}

TEST_F(Locks, AForkedChildKeepsItsOwn) {
  if (!kKnowsForks) GTEST_SKIP();
  thrMutex plain, recursive(1);
  plain.Lock();
  for (int i = 0; i < 2; i++) recursive.Lock();
  thrIdlePoolShutdown();  // in a child, the sanitizer's heap may be locked by another thread
  const pid_t child = fork();
  if (child == 0) {
    // Ends the child if a lock hangs, so that waitpid in the parent returns.
    alarm(60);
    bool isRight = true;
    // `recursive` is listed twice because it was locked twice: it must still be taken before its
    // second Unlock.
    for (thrMutex* mutex : {&plain, &recursive, &recursive}) {
      isRight = isRight && !isFree(*mutex);
      mutex->Unlock();
    }
    // _exit skips the exit handlers and static destructors inherited from the parent. The child
    // reports through its status alone, as its own EXPECT failures wouldn't reach the parent.
    _exit(isRight && isFree(plain) && isFree(recursive) ? 7 : 1);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_EQ(WEXITSTATUS(status), 7) << status;
  plain.Unlock();
  for (int i = 0; i < 2; i++) recursive.Unlock();
}

std::string reported;
int noteReport(const char* message, const char*, int line, const char* function) {
  reported += std::string(message) + " " + function + " " + std::to_string(line);
  return 0;
}

// The hook returns 0, so each misuse is reported and the code goes on. The cases share one mutex
// and depend on their order: the second leaves it locked, which the third and fourth need.
TEST_F(Locks, MisuseIsReported) {
  const std::string expected =
      "Thread can't lock non-recursive mutex twice or unlock non-locked mutex thrAbortMsg 336";
  btk_set_abort_hook(noteReport);
  thrMutex mutex;
  const struct {
    const char* name;
    void (*use)(thrMutex& mutex);
  } cases[] = {
      {"unlocking a free one", [](thrMutex& mutex) { mutex.Unlock(); }},
      {"locking twice", [](thrMutex& mutex) { mutex.Lock(), mutex.Lock(); }},
      {"trying twice", [](thrMutex& mutex) { EXPECT_FALSE(mutex.TryLock()); }},
      {"unlocking another's", [](thrMutex& mutex) { TestThread([&] { mutex.Unlock(); }).Wait(); }},
      {"the library lock twice", [](thrMutex&) { thrLibraryLock(), thrLibraryLock(); }},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    reported = "";
    each.use(mutex);
    EXPECT_EQ(reported, expected);
  }
  // Both locks are still held once: the second Lock and the other thread's Unlock were reported
  // without changing that.
  thrLibraryUnlock();
  mutex.Unlock();
  thrBaseObject& object = mutex;
  // Calls the virtual conversion operator; it is not an ordinary downcast.
  EXPECT_EQ(static_cast<thrMutex*>(object), &mutex);
  reported = "";
  EXPECT_EQ(static_cast<thrSemaphore*>(object), nullptr);
  EXPECT_EQ(reported,
            "Illegal casting from thrBaseObject to thrSemaphore "
            "thrBaseObject::operator class thrSemaphore * 256");
  btk_set_abort_hook(nullptr);
}

TEST_F(Locks, ASemaphoreCounts) {
  thrSemaphore semaphore;
  EXPECT_FALSE(semaphore.TimedDecrement({0, 0}));
  EXPECT_EQ(semaphore.Waiters(), 0u);
  TestThread([&] { semaphore.Increment(), semaphore.Increment(); }).Wait();
  semaphore.Decrement();
  // Of two increments one is left, so this succeeds without waiting. The next call finds 0 and
  // gives up after a millisecond.
  EXPECT_TRUE(semaphore.TimedDecrement({0, 0}));
  EXPECT_FALSE(semaphore.TimedDecrement({0, 1000}));
}

// While a thread waits, the mutex is free for others, even if it was locked several times.
// Afterwards it is locked as many times as before.
TEST_F(Locks, AWaitLeavesAllLevels) {
  thrCondition condition;
  condition.Lock();
  condition.Lock();
  // The mutex is held before this thread starts, so its Signal can't come before the wait has
  // begun.
  TestThread other([&] {
    condition.Lock();
    condition.Lock();
    condition.Unlock();
    condition.Signal();
    condition.Unlock();
  });
  condition.Wait();
  other.Wait();
  // Two levels come from the Lock calls above and the third from Wait, which returns with the
  // mutex locked once more.
  for (int i = 0; i < 3; i++) {
    EXPECT_FALSE(isFree(condition));
    condition.Unlock();
  }
  EXPECT_TRUE(isFree(condition));
}

// The deadline doesn't move when the thread is woken in between.
TEST_F(Locks, ATimedWaitHasOneDeadline) {
  struct Never : thrCondition {
    bool Test(bool) override { return false; }
  } never;
  std::atomic<bool> isOver{false};
  // Wakes the waiter again and again until the wait is over. If each wake restarted the 50
  // milliseconds, TimedWait might not return.
  TestThread waker([&] {
    while (!isOver) never.Broadcast();
  });
  EXPECT_FALSE(never.TimedWait({0, 50000}));
  // TimedWait leaves the mutex locked even when the time has run out.
  never.Unlock();
  isOver = true;
  waker.Wait();
}

TEST_F(Locks, ATestThatIsNullNeverWaits) {
  thrCCondition condition;
  EXPECT_FALSE(condition.TimedWait({0, 0}));
  condition.Unlock();
  condition.SetTest(nullptr);
  // Nobody signals here, so this returns only because there is no test to wait for.
  condition.Wait();
  condition.Unlock();
  EXPECT_TRUE(isFree(condition));
}

// Waits until `state` returns true. Whether another thread is waiting can't be seen otherwise.
template <class State>
void waitUntil(State state) {
  while (!state()) btkTimeVal(0, 100).Sleep();
}

TEST_F(Locks, WhoGoesFirstWhenAWriterWaits) {
  for (const bool writersFirst : {false, true}) {
    SCOPED_TRACE(writersFirst);
    thrRWLock lock(writersFirst);
    std::string order;
    lock.ReadLock();
    std::atomic<bool> isRead{false};
    TestThread writer([&] {
      lock.WriteLock();
      order += 'w';
      lock.WriteUnlock();
    });
    btkTimeVal(0, 20000).Sleep();  // if this is too short, the order is still right
    TestThread reader([&] {
      lock.ReadLock();
      isRead = true;
      lock.ReadUnlock();
    });
    // Proves that the reader gets in although a writer waits. With writers first this could hang,
    // since the reader may be queued behind the writer, which needs the lock released below.
    if (!writersFirst) waitUntil([&] { return isRead.load(); });  // joins the first reader
    EXPECT_EQ(order, "");
    lock.ReadUnlock();
    writer.Wait();
    reader.Wait();
    EXPECT_EQ(order, "w");
    EXPECT_TRUE(isRead);
  }
}

TEST_F(Locks, AGuardIsLeftWhileItWaits) {
  struct Guard : thrGuard {
    void OnTimeout() override { timeOuts++; }
    std::atomic<int> timeOuts{0};
  } guard;
  guard.SetTimeout(0, 1000);
  guard.NotifyAll();  // nobody is waiting
  guard.Enter(3);
  TestThread other([&] {
    // Two timeouts show that the wait goes on after OnTimeout. The locker can then enter only
    // because Wait has released all three levels.
    waitUntil([&] { return guard.timeOuts > 1; });
    const thrGuardLocker locker(guard);
    guard.NotifyAll();
  });
  guard.Wait();
  other.Wait();
  EXPECT_GT(guard.timeOuts, 1);
  // Wait restored the three levels. A second LeaveAll finds none and returns 0.
  EXPECT_EQ(guard.LeaveAll(), 3u);
  EXPECT_EQ(guard.LeaveAll(), 0u);
}

TEST_F(Locks, QueuesAndStacksHaveTheirOrder) {
  thrQueue<int> queue;
  thrStack<int> stack;
  const int numbers[] = {1, 2, 3};
  queue.PutMany(numbers, 3);
  stack.PutAll(numbers);
  EXPECT_EQ(queue.Last(), 3);
  EXPECT_EQ(stack.Last(), 3);
  for (const int number : numbers) {
    EXPECT_EQ(queue.Get(), number);
    // The stack returns 3, 2, 1 while the queue returns 1, 2, 3.
    EXPECT_EQ(stack.Get(), 4 - number);
  }
  int element = 7;
  EXPECT_FALSE(queue.TryGet(&element));
  EXPECT_FALSE(stack.Get(&element, {0, 1000}));
  // Failed calls leave the caller's variable as it was.
  EXPECT_EQ(element, 7);
  EXPECT_TRUE(queue.IsEmpty());
}

}  // namespace
