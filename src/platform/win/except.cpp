#include "platform/win/except.h"

#include <cxxabi.h>
#include <setjmp.h>
#include <sys/mman.h>
#include <ucontext.h>

#include <cstdlib>
#include <iterator>
#include <optional>

#include "platform/plat/caught_signal.h"
#include "platform/win/shared.h"

namespace win {

// The C++ exception with which RaiseException gets back to a guard (a call of runGuarded), after
// the guard's filter has accepted the failure.
struct Raised {
  const void* guard;
};

namespace {

struct Guard {
  const FailureFilter& filter;
  Guard* outer;
  sigjmp_buf place;
};

// A separate stack for signal handlers, which still works when the thread's own
// stack has overflowed.
class SignalStack {
 public:
  SignalStack()
      : memory_(mmap(nullptr, kSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0)) {
    const stack_t stack = {memory_, 0, kSize};
    isUsed_ = memory_ != MAP_FAILED && sigaltstack(&stack, &before_) == 0;
  }
  ~SignalStack() {
    if (isUsed_) sigaltstack(&before_, nullptr);
    if (memory_ != MAP_FAILED) munmap(memory_, kSize);
  }
  SignalStack(const SignalStack&) = delete;

 private:
  static constexpr size_t kSize = 256 * 1024;  // large enough for a filter that writes a traceback
  void* memory_;
  stack_t before_ = {};
  bool isUsed_;
};

void crash(int number, siginfo_t* info, void* context);

}  // namespace

// The state of a thread that is within at least one call of runGuarded; the outermost call owns it.
// It is found through a pthread key, since the first use of a thread_local variable in a signal
// handler might allocate memory.
struct GuardedThread {
  GuardedThread();
  ~GuardedThread();
  GuardedThread(const GuardedThread&) = delete;

  Guard* innermost = nullptr;
  bool isCrashing = false;  // true while a filter runs inside the signal handler

  plat::SignalHandler handler = crash;  // the handler in the module that guards this thread
  GuardedThread* next = nullptr;
  SignalStack stack;
};

namespace {

// Installs a handler for the crash signals, such as SIGSEGV, while any thread is within runGuarded.
// Afterwards restores the handlers of the host program. Several modules may contain platform/win,
// each with its own copy of the handler. The copy in the module of the first guarded thread is
// used, since that module can't be unloaded before the thread has left runGuarded.
void catchCrashes(Shared* state) {
  constexpr int kNumbers[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL};
  for (size_t i = 0; i < std::size(kNumbers); i++) {
    plat::CaughtSignal& signal = state->crashes[i];
    signal.number = kNumbers[i];
    if (state->firstGuarded) {
      signal.take(state->firstGuarded->handler);
    } else {
      signal.giveBack();
    }
  }
}

GuardedThread* thisThread() {
  return static_cast<GuardedThread*>(pthread_getspecific(shared()->guard));
}

}  // namespace

GuardedThread::GuardedThread() {
  Shared* state = shared();
  pthread_setspecific(state->guard, this);
  const SharedLock lock;
  GuardedThread** place = state->firstGuarded ? &state->firstGuarded->next : &state->firstGuarded;
  next = *place;
  *place = this;
  catchCrashes(state);
}

GuardedThread::~GuardedThread() {
  Shared* state = shared();
  pthread_setspecific(state->guard, nullptr);
  const SharedLock lock;
  GuardedThread** place = &state->firstGuarded;
  while (*place != this) place = &(*place)->next;
  *place = next;
  catchCrashes(state);
}

namespace {

// Makes `guard` (a call of runGuarded) the innermost one of this thread while the object exists.
class Innermost {
 public:
  explicit Innermost(Guard* guard) : thread_(*thisThread()), before_(thread_.innermost) {
    thread_.innermost = guard;
  }
  ~Innermost() { thread_.innermost = before_; }
  Innermost(const Innermost&) = delete;

 private:
  GuardedThread& thread_;
  Guard* before_;
};

// Asks the filter of `guard`, a call of runGuarded, whether it accepts a failure (a crash or a call
// of RaiseException), and returns the answer. If the filter itself fails, that failure goes to the
// outer calls of runGuarded.
bool takes(const Guard& guard, const Failure& failure) {
  const Innermost outer(guard.outer);
  return guard.filter(failure);
}

Guard* takerOf(const Failure& failure) {
  const GuardedThread* thread = thisThread();
  Guard* guard = thread ? thread->innermost : nullptr;
  while (guard && !takes(*guard, failure)) guard = guard->outer;
  return guard;
}

// ---- Crashes

struct Registers {
  uintptr_t instruction, stack;
};

Registers registersOf(const void* context) {
  const mcontext_t& machine = static_cast<const ucontext_t*>(context)->uc_mcontext;
#if defined(__x86_64__)
  return {static_cast<uintptr_t>(machine.gregs[REG_RIP]),
          static_cast<uintptr_t>(machine.gregs[REG_RSP])};
#elif defined(__aarch64__)
  return {machine.pc, machine.sp};
#else
#error "Which registers hold the instruction and the stack?"
#endif
}

void crash(int number, siginfo_t* info, void* context) {
  if (GuardedThread* thread = thisThread()) {
    thread->isCrashing = true;
    if (Guard* guard = takerOf(FailureOf(number, info, context))) siglongjmp(guard->place, 1);
    thread->isCrashing = false;
  }
  for (plat::CaughtSignal& signal : shared()->crashes) {
    if (signal.number == number) signal.passOn(info, context);
  }
}

// Runs `work`. Returns true when it has returned normally, and false when a failure has ended it.
// After a crash, siglongjmp returns to this function, whose local variables may then have wrong
// values; those of the caller are safe. So this must be a separate function. When pthread_exit ends
// the thread, the reference in `catch` is null, so the sanitizer's check for null is switched off.
__attribute__((no_sanitize("null"))) bool workIn(Guard& guard, const std::function<void()>& work) {
  const bool wasCrashing = thisThread()->isCrashing;  // true when this guard was set by a filter
  if (sigsetjmp(guard.place, 1) != 0) {
    thisThread()->isCrashing = wasCrashing;
    return false;
  }
  try {
    work();
    return true;
  } catch (const Raised& raised) {
    if (raised.guard != &guard) throw;
  } catch (const abi::__forced_unwind&) {  // pthread_exit or a cancelled thread
    throw;
  } catch (...) {
    if (!takes(guard, {FAILURE_CPP_EXCEPTION, nullptr, nullptr})) throw;
  }
  return false;
}

// Raises the failure `code`, such as a crash, which the instruction at `address` has caused. It
// ends the function that runGuarded has called, in the innermost call of runGuarded whose filter
// accepts the failure. Returns only when no filter accepts it.
void raiseFrom(const void* address, uint32_t code) {
  Guard* guard = takerOf({code, address, nullptr});
  if (!guard) return;
  if (thisThread()->isCrashing)
    siglongjmp(guard->place, 1);  // a C++ exception can't leave a signal handler
  throw Raised{guard};
}

}  // namespace

Failure FailureOf(int number, const void* information, const void* context) {
  const auto* info = static_cast<const siginfo_t*>(information);
  const Registers registers = registersOf(context);
  // When a thread's stack overflows, the fault happens near the stack pointer, where no other fault
  // is possible. So a fault less than this many bytes away from the stack pointer means that the
  // stack has overflowed.
  constexpr uintptr_t kLargestFrame = 65536;
  const uintptr_t distance =
      reinterpret_cast<uintptr_t>(info->si_addr) - registers.stack + kLargestFrame;
  const bool isOverflow = number == SIGSEGV && info->si_code > 0 && distance < 2 * kLargestFrame;
  return {isOverflow ? FAILURE_STACK_OVERFLOW : FAILURE_SIGNAL + static_cast<uint32_t>(number),
          reinterpret_cast<const void*>(registers.instruction), context};
}

bool runGuarded(const FailureFilter& filter, const std::function<void()>& work) {
  std::optional<GuardedThread> first;
  if (!thisThread()) first.emplace();
  Guard guard = {filter, thisThread()->innermost, {}};
  const Innermost innermost(&guard);
  return workIn(guard, work);
}

void RaiseException(uint32_t code) {
  raiseFrom(__builtin_return_address(0), code);
  abort();
}

void TryRaiseException(uint32_t code) { raiseFrom(__builtin_return_address(0), code); }

}  // namespace win
