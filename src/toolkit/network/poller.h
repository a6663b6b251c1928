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
  // Carries out, in the main thread, a call that another thread has asked for and waits for. The
  // arguments are the two numbers that the other thread has put into its btkAuxCall.
  void (*call)(uint64_t first, uint64_t second);

  // ---- A window system that passes messages to btkAuxWindowMessage. Set all functions or none

  // Makes a hidden window, by which other threads can send messages to the main thread. Its class
  // is "BtkAuxWndClass". Returns the window, or null on failure. `instance` is the argument that
  // the application has passed to btkAuxWindowCreate.
  void* (*createWindow)(void* instance);
  void (*destroyWindow)(void* window);
  void (*setTimer)(void* window, uint32_t milliseconds);  // sends one Timer message; 0 cancels it
  void (*quit)(int32_t exitCode);                         // ends the message loop
};
extern btkMainThreadHooks btkMainThread;

// ---- The poller: a thread that posts btkAsyncPollRoutine to the main thread every 10 milliseconds

using btkPollRoutine = int32_t (*)();
using btkPostRoutine = void (*)(btkPollRoutine routine, void* argument);

// Starts the poller, a thread that makes the main thread call btkAsyncPollRoutine every 10
// milliseconds. It is shared: each part of the program that needs it calls this function, and calls
// it again with a null `post` when it no longer needs it. After the last of these calls the thread
// ends; until then this library can't be unloaded. Returns how many still need the thread, or 0 if
// it couldn't be started. `post` is a function that lets the main thread call a routine. Only the
// `post` of the first caller is used.
int32_t btkAsyncPollerStart(btkPostRoutine post);
int32_t btkAsyncPollRoutine();  // returns the result of btkMainThread.poll, or 0 in other threads

class AsyncPollerThread : public thrThread {
 public:
  ~AsyncPollerThread() override;
  int32_t Start(btkPostRoutine post);
  void Run() override;
  bool HasUsers() const { return users_ > 0; }

 private:
  std::mutex lock_;                // protects the members below
  std::atomic<int32_t> users_{0};  // number of callers that still need the thread
  bool isRunning_ = false;
  btkPostRoutine post_ = nullptr;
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
// Handles a message that the window system has sent to the hidden window, through which other
// threads have work done by the main thread. Returns false if `window` is another window. `call` is
// only needed for btkAuxMessage::Call.
bool btkAuxWindowMessage(void* window, btkAuxMessage message, const btkAuxCall* call = nullptr);

// ---- A channel in which one thread sends requests and another answers each of them

class btkThrSPSCSignaller {
 public:
  virtual ~btkThrSPSCSignaller() = default;

  // Sends a request to the thread that calls Wait, and waits for its reply. Then calls OnReply,
  // which can ask for another request to be sent. Returns the last reply, or -1 after an error.
  // During the wait it can do other work by calling Pump. In the main thread it does that if
  // `pumps` is set, in other threads while the thread of btkAsyncPollerStart is in use.
  int32_t Send(int32_t request, bool pumps);

  // ---- For the thread that answers

  // Waits until another thread sends a request, which is a number, and returns that number. Returns
  // -1 if no request can come any more. Bit 31 is set in requests from the main thread.
  int32_t Wait();
  void Reply(int32_t reply);

 protected:
  // A thread sends requests, which are numbers, and OnReply is called for each reply. It returns
  // what to do next: END to send nothing more, AGAIN to repeat the request, or the number of the
  // next request.
  enum Next : int32_t { END = -1, AGAIN = -2 };

  virtual bool Pump(int32_t argument) = 0;  // does other work; true if there was any
  virtual int32_t OnReply(int32_t reply) = 0;

 private:
  static constexpr int32_t kNone = -1;

  bool waitForReply(bool isMain, bool pumps);

  std::atomic<int32_t> request_{kNone}, reply_{kNone};
  btkWinEvent asked_{false, false}, replied_{false, false};
};
