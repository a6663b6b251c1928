#include "toolkit/network/poller.h"

#include <cassert>

#include "toolkit/core/thread_context.h"

constinit btkMainThreadHooks btkMainThread = {};

// ---- Poller

namespace {

constexpr uint32_t kPollTime = 10;  // ms

AsyncPollerThread& poller() {
  static AsyncPollerThread thread;
  return thread;
}

}  // namespace

int32_t btkAsyncPollerStart(btkPostRoutine post) { return poller().Start(post); }

int32_t btkAsyncPollRoutine() {
  return thrIsMainThread() && btkMainThread.poll ? btkMainThread.poll() : 0;
}

// This also runs at the end of a forked child, where the thread doesn't exist. It may have held the
// lock at the time of the fork, so the lock isn't used here.
AsyncPollerThread::~AsyncPollerThread() {
  users_ = 0;
  Wait();
}

int32_t AsyncPollerThread::Start(btkPostRoutine post) {
  const std::lock_guard lock(lock_);
  if (!post) {
    if (users_ > 0) users_--;
    return users_;
  }
  if (users_ == 0) post_ = post;  // the function of earlier users may no longer exist
  if (!isRunning_) {
    Wait();  // the previous run may not have ended completely
    isRunning_ = thrThread::Start(JOINABLE);
  }
  return isRunning_ ? ++users_ : 0;
}

void AsyncPollerThread::Run() {
  for (;;) {
    thrThreadSleep(kPollTime);
    btkPostRoutine post;
    {
      const std::lock_guard lock(lock_);
      isRunning_ = users_ > 0;
      if (!isRunning_) return;
      post = post_;
    }
    post(btkAsyncPollRoutine, nullptr);
  }
}

// ---- Window

namespace {

struct {
  void* window;
  bool isEnabled;
  void (*idle)();
} aux = {};

void keepInContext(void* window) {
  if (btkThreadContext* context = btk_thread_context()) context->hiddenWindow = window;
}

void beIdle() {
  if (aux.idle) aux.idle();
}

}  // namespace

void btkAuxWindowCreate(void* instance, void (*idle)()) {
  if (!instance || aux.window || !btkMainThread.createWindow) return;
  aux.window = btkMainThread.createWindow(instance);
  if (!aux.window) return;
  aux.idle = idle;
  btkMainThread.setTimer(aux.window, 200);
  keepInContext(aux.window);
}

void btkAuxWindowDestroy() {
  if (!aux.window) return;
  btkMainThread.setTimer(aux.window, 0);
  btkMainThread.destroyWindow(aux.window);
  keepInContext(nullptr);
  aux.window = nullptr;
}

void* btkAuxWindowGet() { return aux.isEnabled ? aux.window : nullptr; }
void btkAuxWindowEnable(bool isEnabled) { aux.isEnabled = isEnabled; }

bool btkAuxWindowMessage(void* window, btkAuxMessage message, const btkAuxCall* call) {
  if (!window || window != aux.window) return false;
  switch (message) {
    case btkAuxMessage::Wake:
      beIdle();
      return true;
    case btkAuxMessage::Destroy:
      btkMainThread.quit(0);
      return true;
    case btkAuxMessage::Timer:
      beIdle();
      // The function aux.idle, which was just called, may have destroyed the window.
      if (aux.window) btkMainThread.setTimer(window, aux.idle ? 100 : 250);
      return true;
    case btkAuxMessage::Call:
      if (btkMainThread.call) btkMainThread.call(call->first, call->second);
      btk_event_set(call->done);
      return true;
  }
  return false;
}

// ---- Requests

int32_t btkThrSPSCSignaller::Send(int32_t request, bool pumps) {
  const bool isMain = thrIsMainThread();
  if (!isMain) pumps = poller().HasUsers();
  for (;;) {
    const int32_t sent = isMain ? request | INT32_MIN : request;
    assert(sent != kNone);
    request_ = sent;
    if (!asked_.Set() || !waitForReply(isMain, pumps)) {
      reply_ = kNone;
      return -1;
    }
    const int32_t next = OnReply(reply_);
    const int32_t reply = reply_.exchange(kNone);
    if (next == END) return reply;
    if (next != AGAIN) request = next;
  }
}

bool btkThrSPSCSignaller::waitForReply(bool isMain, bool pumps) {
  if (!replied_.IsInitialized()) return false;
  if (!pumps) return replied_.Wait() == BTK_E_OK;
  const int32_t usual = isMain ? 10 : 48;
  int32_t milliseconds = usual;
  while (replied_.WaitTimed(milliseconds) != BTK_E_OK) {
    const bool hasWorked = Pump(0);
    milliseconds = hasWorked && !isMain ? 0 : usual;
  }
  return true;
}

int32_t btkThrSPSCSignaller::Wait() {
  return asked_.Wait() == BTK_E_OK ? request_.exchange(kNone) : kNone;
}

void btkThrSPSCSignaller::Reply(int32_t reply) {
  reply_ = reply;
  replied_.Set();
}
