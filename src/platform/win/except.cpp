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

// The C++ exception that RaiseException throws after a guard's filter has accepted the failure.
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

// The state of a thread that has at least one guard; the outermost guard owns it. It is found
// through a pthread key, since the first use of a thread_local variable in a signal handler might
// allocate memory.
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

// Catches the crash signals while any thread is guarded, and gives them back to the host
// afterwards. The handler belongs to the module that guards the first thread in the list, which
// can't be unloaded meanwhile.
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

// Makes another guard the innermost one during the object's lifetime.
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

// Asks the guard's filter about a failure. If the filter itself fails, that failure goes
// to the outer guards.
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

// Runs `work` and returns true when it has returned normally. This has to be a separate function:
// after a crash, only variables of its caller have certain values. When the thread is ended, the
// reference in `catch` is null, so the sanitizer's check for that is switched off.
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

// Raises a failure. Returns when no guard accepts it.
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
  // A fault near the stack pointer means an overflow: the rest of the stack always has memory.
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
