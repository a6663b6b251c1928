#include "toolkit/streams/console_event.h"

#include <mutex>

#include "platform/win/console.h"
#include "platform/win/wait.h"
#include "toolkit/processes/primitives.h"

namespace {

struct Signal {
  int32_t users = 0;
  std::atomic<win::Handle> event = win::INVALID_HANDLE;  // exists only while `users` isn't 0
};

// Protects the variables below. It is a standard mutex, because the system calls the function
// `handle` on a thread of its own, even if the toolkit's threads are switched off.
//
// `handle` itself must not lock it: another thread holds the lock while it removes `handle`, and
// waits until `handle` has returned. So `handle` may set an event while another thread closes it,
// which has no effect.
constinit std::mutex lock;
constinit Signal signals[2];
constinit bool isHandled = false;

Signal& recordOf(btkConsoleSignal signal) { return signals[static_cast<int32_t>(signal)]; }

bool handle(uint32_t type) {
  const bool isLogoff = type == win::CONSOLE_LOGOFF;
  if (!isLogoff && type != win::CONSOLE_INTERRUPT && type != win::CONSOLE_BREAK) return false;
  return win::SetEvent(
      recordOf(isLogoff ? btkConsoleSignal::Logoff : btkConsoleSignal::Interrupt).event);
}

// Call this with `lock` locked when the number of event objects has changed. If there are any, asks
// the system to call the function `handle` for signals such as Ctrl-C. If there are none, cancels
// that request.
void followUsers() {
  const bool isUsed = signals[0].users > 0 || signals[1].users > 0;
  if (isUsed && !isHandled) isHandled = win::AddConsoleHandler(handle);
  if (!isUsed && isHandled) isHandled = !win::RemoveConsoleHandler(handle);
}

}  // namespace

btkConsoleEvent::btkConsoleEvent(btkConsoleSignal signal) : signal_(signal) {
  const std::lock_guard guard(lock);
  Signal& record = recordOf(signal);
  if (record.users == 0) {
    const win::Handle made = Event_Create(false);
    if (made == win::NO_HANDLE) return;
    record.event = made;
  }
  record.users++;
  followUsers();
  SetOSEvent(std::make_unique<btkEVENTEvent>(record.event));
}

btkConsoleEvent::~btkConsoleEvent() {
  if (!OSEvent()) return;
  const std::lock_guard guard(lock);
  Signal& record = recordOf(signal_);
  record.users--;
  followUsers();
  if (record.users == 0) Event_Close(record.event.exchange(win::INVALID_HANDLE));
}

void btkConsoleEvent::Reset() { Event_Reset(recordOf(signal_).event); }
