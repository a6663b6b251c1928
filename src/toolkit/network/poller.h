// Three ways for a thread to have something done by the main thread: a poller, a hidden window, and a channel for
// requests and replies.
//
// There are no windows here. The application that embeds this library brings along a window system and whatever is to
// be done, as functions in btkMainThread; it fills them before it uses anything else.
#pragma once

#include <atomic>
#include <mutex>

#include "toolkit/core/win_handle.h"
#include "toolkit/threads/thread.h"

struct btkMainThreadHooks {
  int32_t (*poll)();                              // does what waits for the main thread
  void (*call)(uint64_t first, uint64_t second);  // for another thread, which waits meanwhile

  // ---- Of a window system that passes its messages to btkAuxWindowMessage: all of them or none

  void* (*createWindow)(void* instance);  // hidden, of the class "BtkAuxWndClass"; null: it can't
  void (*destroyWindow)(void* window);
  void (*setTimer)(void* window, uint32_t milliseconds);  // once; 0: no more
  void (*quit)(int32_t exitCode);                         // ends the loop that hands out messages
};
extern btkMainThreadHooks btkMainThread;

// ---- The poller asks every 10 milliseconds that the main thread runs btkAsyncPollRoutine

using btkPollRoutine = int32_t (*)();
using btkPostRoutine = void (*)(btkPollRoutine routine, void* argument);

// Each start is given back with null, or the library can't be unloaded. Answers how many users there are; 0 for a start
// that failed. All use the routine of the first one.
int32_t btkAsyncPollerStart(btkPostRoutine post);
int32_t btkAsyncPollRoutine();  // what the hook answers; 0 on other threads

class AsyncPollerThread : public thrThread {
 public:
  ~AsyncPollerThread() override;
  int32_t Start(btkPostRoutine post);
  void Run() override;
  bool HasUsers() const { return users_ > 0; }

 private:
  std::mutex starting_;
  // A start that comes while the thread is about to end gives it another life.
  std::atomic<int32_t> lives_{0}, users_{0};
  std::atomic<btkPostRoutine> post_{nullptr};
};

// ---- The hidden window, for the thread that created it

enum class btkAuxMessage : uint32_t {
  Destroy = 2,
  Timer = 275,
  Call = 13369,   // with a btkAuxCall
  Wake = 0xC000,  // stands for the one registered as "LegacyIpcCommMessage"
};
struct btkAuxCall {
  uint64_t first, second;
  win::Handle done;  // an event, which is set when the call is over
};

void btkAuxWindowCreate(void* instance, void (*idle)());
void btkAuxWindowDestroy();
void* btkAuxWindowGet();  // null while it isn't enabled
void btkAuxWindowEnable(bool isEnabled);
bool btkAuxWindowMessage(void* window, btkAuxMessage message,
                         const btkAuxCall* call = nullptr);  // false: not for it

// ---- Requests of one thread to one other, which answers each

class btkThrSPSCSignaller {
 public:
  virtual ~btkThrSPSCSignaller() = default;

  // Until OnReply ends it. The last reply, or -1. With `pumps`, the main thread goes on working while it waits; other
  // threads do while the poller has users.
  int32_t Send(int32_t request, bool pumps);

  // ---- The other side

  int32_t Wait();  // -1: there won't be any. Bit 31 is set when the main thread asks
  void Reply(int32_t reply);

 protected:
  enum Next : int32_t { END = -1, AGAIN = -2 };  // anything else is the next request

  virtual bool Pump(int32_t argument) = 0;  // true: there was something to do
  virtual int32_t OnReply(int32_t reply) = 0;

 private:
  static constexpr int32_t kNone = -1;

  bool waitForReply(bool isMain, bool pumps);

  std::atomic<int32_t> request_{kNone}, reply_{kNone};
  btkWinEvent asked_{false, false}, replied_{false, false};
};
