#include "platform/win/console.h"

#include <poll.h>
#include <pthread.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <iterator>
#include <mutex>
#include <utility>
#include <vector>

#include "platform/plat/caught_signal.h"
#include "platform/win/error.h"
#include "platform/win/handle.h"
#include "platform/win/shared.h"

namespace win {
namespace {

struct Source {
  plat::CaughtSignal caught;
  ConsoleSignal signal;
  std::atomic<bool> isRefused = false;  // no handler took the signal, so the host gets it
};
constinit Source sources[] = {{{SIGINT, nullptr, {}}, CONSOLE_INTERRUPT},
                              {{SIGHUP, nullptr, {}}, CONSOLE_LOGOFF}};

// The console signals, such as that of Ctrl+C, that have arrived and not been handled yet, one bit
// for each. The thread that calls the handlers waits until this value changes.
constinit std::atomic<uint32_t> arrived{0};
constexpr uint32_t kEnd = 1u << 31;

constinit std::mutex changing;          // held to add or remove a handler, until `caller` has ended
constinit std::mutex listLock;          // protects `handlers`; held only for a moment
std::vector<ConsoleHandler>* handlers;  // the newest handler is last; null when there are none
pthread_t caller;

void arrive(int number, siginfo_t* info, void* context) {
  for (Source& source : sources) {
    if (source.caught.number != number) continue;
    if (source.isRefused.exchange(false)) {
      source.caught.passOn(info, context);
    } else {
      arrived |= 1u << source.signal;
      arrived.notify_one();
    }
  }
}

bool isHandled(uint32_t signal) {
  std::vector<ConsoleHandler> current;
  {
    const std::lock_guard guard(listLock);
    current = *handlers;
  }
  return std::any_of(current.rbegin(), current.rend(),
                     [&](ConsoleHandler handler) { return handler(signal); });
}

void* callHandlers(void*) {
  while (true) {
    arrived.wait(0);
    const uint32_t signals = arrived.exchange(0);
    for (Source& source : sources) {
      if (!(signals & 1u << source.signal) || isHandled(source.signal)) continue;
      source.isRefused = true;
      kill(getpid(), source.caught.number);
    }
    if (signals & kEnd) return nullptr;
  }
}

// Starts the thread that calls the handlers of console signals. All signals are blocked in this
// thread, since they are meant for the threads of the host program. Returns false after setting the
// error.
bool startCaller() {
  arrived = 0;
  for (Source& source : sources) source.isRefused = false;
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_SETMASK, &all, &before);
  const int error = pthread_create(&caller, nullptr, callHandlers, nullptr);
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  return error == 0 || Fail(ErrorOf(error));
}

void endCaller() {
  arrived |= kEnd;
  arrived.notify_one();
  pthread_join(caller, nullptr);
}

}  // namespace

bool HasConsoleKey(Handle input) {
  pollfd poll = {DescriptorOf(input), POLLIN, 0};
  return ::poll(&poll, 1, 0) > 0 && (poll.revents & POLLIN);
}

bool AddConsoleHandler(ConsoleHandler handler) {
  const std::lock_guard guard(changing);
  if (handlers) {
    const std::lock_guard listGuard(listLock);
    handlers->push_back(handler);
    return true;
  }
  handlers = new std::vector<ConsoleHandler>{handler};
  if (!startCaller()) {
    delete std::exchange(handlers, nullptr);
    return false;
  }
  for (Source& source : sources) source.caught.take(arrive);
  return true;
}

bool RemoveConsoleHandler(ConsoleHandler handler) {
  const std::lock_guard guard(changing);
  if (!handlers) return Fail(ERROR_BAD_ARGUMENT);
  {
    const std::lock_guard listGuard(listLock);
    const auto newest = std::find(handlers->rbegin(), handlers->rend(), handler);
    if (newest == handlers->rend()) return Fail(ERROR_BAD_ARGUMENT);
    handlers->erase(std::next(newest).base());
    if (!handlers->empty()) return true;
  }
  for (Source& source : sources) source.caught.giveBack();
  endCaller();
  delete std::exchange(handlers, nullptr);
  return true;
}

bool GenerateConsoleCtrlEvent(uint32_t signal, uint32_t processId) {
  if (signal != CONSOLE_INTERRUPT && signal != CONSOLE_BREAK) return Fail(ERROR_BAD_ARGUMENT);
  return kill(-static_cast<pid_t>(groupOf(processId)), SIGINT) == 0 || FailByErrno();
}

}  // namespace win
