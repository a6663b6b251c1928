// Three ways in which other threads have work done by the main thread: a poller, a hidden window,
// and a channel for requests and replies.
//
// This library has no window system. The embedding application provides one, and the work itself,
// as functions in btkMainThread; it must fill that table before it uses anything else here.
#pragma once

#include <atomic>
#include <mutex>

#include "toolkit/locks/win_handle.h"
#include "toolkit/threads/thread.h"

struct btkMainThreadHooks {
  int32_t (*poll)();  // does the work that waits for the main thread
  // Runs a call of another thread, which waits for its end.
  void (*call)(uint64_t first, uint64_t second);

  // ---- Functions of a window system that passes its messages to btkAuxWindowMessage
  //
  // Set all functions of the window system or none.

  // Makes a hidden window of the class "BtkAuxWndClass". Returns null on failure.
  void* (*createWindow)(void* instance);
  void (*destroyWindow)(void* window);
  void (*setTimer)(void* window, uint32_t milliseconds);  // sends one Timer message; 0 cancels it
  void (*quit)(int32_t exitCode);                         // ends the message loop
};
extern btkMainThreadHooks btkMainThread;

// ---- The poller: a thread that posts btkAsyncPollRoutine to the main thread every 10 milliseconds

using btkPollRoutine = int32_t (*)();
using btkPostRoutine = void (*)(btkPollRoutine routine, void* argument);

// Starts the poller, or ends its use if `post` is null. Every start must be ended, or the library
// can't be unloaded. Returns the number of users, or 0 if a start failed. The `post` function of
// the first user serves all of them.
int32_t btkAsyncPollerStart(btkPostRoutine post);
int32_t btkAsyncPollRoutine();  // returns the result of btkMainThread.poll, or 0 in other threads

class AsyncPollerThread : public thrThread {
 public:
  ~AsyncPollerThread() override;
  int32_t Start(btkPostRoutine post);
  void Run() override;
  bool HasUsers() const { return users_ > 0; }

 private:
  std::mutex starting_;
  // Number of runs that the thread still has to make. A start while the thread is ending adds
  // another run.
  std::atomic<int32_t> lives_{0}, users_{0};
  std::atomic<btkPostRoutine> post_{nullptr};
};

// ---- The hidden window, which belongs to the thread that created it

enum class btkAuxMessage : uint32_t {
  Destroy = 2,
  Timer = 275,
  Call = 13369,   // carries a btkAuxCall
  Wake = 0xC000,  // the message that is registered as "LegacyIpcCommMessage"
};
struct btkAuxCall {
  uint64_t first, second;
  win::Handle done;  // event that is set when the call has ended
};

void btkAuxWindowCreate(void* instance, void (*idle)());
void btkAuxWindowDestroy();
void* btkAuxWindowGet();  // null while the window is disabled
void btkAuxWindowEnable(bool isEnabled);
// Handles a message of the window system. Returns false if it belongs to another window.
bool btkAuxWindowMessage(void* window, btkAuxMessage message, const btkAuxCall* call = nullptr);

// ---- A channel in which one thread sends requests and another answers each of them

class btkThrSPSCSignaller {
 public:
  virtual ~btkThrSPSCSignaller() = default;

  // Sends a request, and further ones for as long as OnReply returns them. Returns the last reply,
  // or -1 after an error. While it waits, the main thread calls Pump if `pumps` is set; other
  // threads call it if the poller has users.
  int32_t Send(int32_t request, bool pumps);

  // ---- For the thread that answers

  // Waits for a request. Returns -1 if none can come any more. Bit 31 is set in requests from the
  // main thread.
  int32_t Wait();
  void Reply(int32_t reply);

 protected:
  // OnReply returns END, AGAIN to repeat the request, or the next request.
  enum Next : int32_t { END = -1, AGAIN = -2 };

  virtual bool Pump(int32_t argument) = 0;  // does other work; true if there was any
  virtual int32_t OnReply(int32_t reply) = 0;

 private:
  static constexpr int32_t kNone = -1;

  bool waitForReply(bool isMain, bool pumps);

  std::atomic<int32_t> request_{kNone}, reply_{kNone};
  btkWinEvent asked_{false, false}, replied_{false, false};
};
