#include "toolkit/services/signals.h"

#include <csignal>
#include <cstdio>
#include <mutex>

#include "platform/win/thread.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/console.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/exit.h"
#include "toolkit/runtime/streams.h"
#include "toolkit/sandbox/processes.h"

namespace {

constexpr int32_t kNoSignal = -1;

// What is known about a signal. A btkSignalItem stores only the address of a handler. Everything
// else that the host application had set for the signal is stored here, and is restored together
// with that handler.
struct KnownSignal {
  struct sigaction host;
  btkSignalHandler ours;  // the handler that this module has set last
  bool isOurs;
};
constinit std::mutex knownLock;
KnownSignal known[NSIG];

// Locks the list `known`, and blocks all signals until it is unlocked. Otherwise a signal handler
// that calls these functions could wait for ever for a lock that its own thread holds.
class KnownSignalsLock {
 public:
  KnownSignalsLock() {
    sigset_t all;
    sigfillset(&all);
    pthread_sigmask(SIG_BLOCK, &all, &before_);
    knownLock.lock();
  }
  ~KnownSignalsLock() {
    knownLock.unlock();
    pthread_sigmask(SIG_SETMASK, &before_, nullptr);
  }
  KnownSignalsLock(const KnownSignalsLock&) = delete;

 private:
  sigset_t before_;
};

// Returns 1 for success. Otherwise prints the text `what` and the error text of the C library, and
// returns 0.
int32_t succeeded(btkSignalStatus status, const char* what) {
  if (sig_status_ok(status)) return 1;
  perror(what);
  return 0;
}

}  // namespace

btkSignalHandler sig_replace_handler(int32_t signal, btkSignalHandler handler) {
  const KnownSignalsLock lock;
  struct sigaction before;
  if (sigaction(signal, nullptr, &before) != 0) return SIG_ERR;
  KnownSignal& entry = known[signal];
  if (!entry.isOurs || before.sa_handler != entry.ours) entry.host = before;
  const bool isHosts = handler == entry.host.sa_handler;
  struct sigaction next = {};
  next.sa_handler = handler;
  next.sa_flags = SA_RESTART;
  if (sigaction(signal, isHosts ? &entry.host : &next, nullptr) != 0) return SIG_ERR;
  entry.ours = handler;
  entry.isOurs = !isHosts;
  return before.sa_handler;
}

// ---- One handler

int32_t sig_item_init(btkSignalItem* item, int32_t signal, btkSignalHandler handler,
                      const btkSignalMask* deliveryMask, const btkSignalMask* installMask,
                      uint32_t flags, const char* comment) {
  if (!item) return 0;
  *item = {signal, handler, deliveryMask ? *deliveryMask : 0, installMask ? *installMask : 0,
           flags,  ""};
  const char* const note = signal == kNoSignal ? "UNSUPPORTED" : "";
  const int room = signal == kNoSignal ? 27 : sizeof(item->comment) - 1;
  snprintf(item->comment, sizeof(item->comment), "%.*s%s", room, comment ? comment : "", note);
  return 1;
}

int32_t sig_item_clear(btkSignalItem* item) {
  return item ? sig_item_init(item, item->signal, nullptr, nullptr, nullptr, 0, nullptr) : 0;
}

int32_t sig_item_get(const btkSignalItem* item, int32_t* signal, btkSignalHandler* handler) {
  *signal = item->signal;
  *handler = item->handler;
  return 0;
}

int32_t sig_item_put(btkSignalItem* item, int32_t signal, btkSignalHandler handler) {
  item->signal = signal;
  item->handler = handler;
  return 0;
}

btkSignalStatus sig_item_apply(const btkSignalItem* item, btkSignalItem* before) {
  if (!item) return BTK_SIGNAL_BAD_ARGUMENT;
  if (item->signal == kNoSignal) {
    if (before) before->signal = kNoSignal;
    return BTK_SIGNAL_MISSING;
  }
  const btkSignalHandler handler = sig_replace_handler(item->signal, item->handler);
  if (handler == SIG_ERR) return BTK_SIGNAL_FAILED;
  if (before) sig_item_put(before, item->signal, handler);
  return BTK_SIGNAL_RAISED;
}

btkSignalStatus sig_query_handler(int32_t signal, btkSignalItem* item) {
  if (!item) return BTK_SIGNAL_BAD_ARGUMENT;
  item->signal = signal;
  if (signal == kNoSignal) return BTK_SIGNAL_MISSING;
  struct sigaction now;
  if (sigaction(signal, nullptr, &now) != 0) return BTK_SIGNAL_FAILED;
  item->handler = now.sa_handler;
  return BTK_SIGNAL_RAISED;
}

int32_t sig_install(const btkSignalItem* item, btkSignalItem* before) {
  if (before) *before = {};
  return succeeded(sig_item_apply(item, before), "INSTALL_SIGNAL_HANDLER : Failed in Install");
}

int32_t sig_restore(const btkSignalItem* before) {
  if (!before) return 0;
  return succeeded(sig_item_apply(before, nullptr), "INSTALL_SIGNAL_HANDLER : Failed in Restore");
}

int32_t sig_set_handler(int32_t signal, btkSignalHandler handler) {
  btkSignalItem item;
  sig_item_init(&item, signal, handler, nullptr, nullptr, 0, nullptr);
  sig_install(&item, nullptr);
  return 0;
}

btkSignalHandler sig_set_pseudo_handler_once(btkSignalHandler) { return nullptr; }

void sig_default_handler(int32_t) {
  stderr_printf(btk_stderr(), "signal handler code should be executed here \n");
  btk_exit(0);
}

// ---- Several signals

int32_t ctsu_init_signal_handlers(btkSignalSet* set, const int32_t* signals, int32_t count,
                                  btkSignalHandler handler, const char* comment) {
  if (!set || !signals || count < 1) return 0;
  *set = {};
  set->count = count;
  set->items = static_cast<btkSignalItem*>(xar_alloc(count, sizeof(btkSignalItem), 1));
  set->saved = static_cast<btkSignalItem*>(xar_alloc(count, sizeof(btkSignalItem), 1));
  set->before = static_cast<btkSignalItem**>(xar_alloc(count, sizeof(btkSignalItem*), 1));
  if (!set->items || !set->saved || !set->before) return 0;
  const char* const note = comment && *comment ? comment : "ctsu_set_signal_handlers";
  for (int32_t i = 0; i < count; i++) {
    sig_item_init(&set->items[i], signals[i], handler, nullptr, nullptr, 0, note);
    set->before[i] = nullptr;
  }
  return 1;
}

int32_t ctsu_set_signal_handlers(btkSignalSet* set) {
  if (!set || set->count < 1) return 0;
  if (set->isInUse) {
    dbg_err_crash("ctsu_set_signal_handlers", "Handlers already in use.");
    return 0;
  }
  set->isInUse = 1;
  for (int32_t i = set->count - 1; i >= 0; i--) {
    const bool isInstalled = sig_install(&set->items[i], &set->saved[i]);
    set->before[i] = isInstalled ? &set->saved[i] : nullptr;
  }
  return 1;
}

// A set has a handler for several signals, which ctsu_set_signal_handlers installs. Restores the
// handlers that these signals had before, and returns 1. Returns 0 if the set isn't installed.
// Restores them in the opposite order of the installation, so a signal that occurs twice in the set
// gets its first handler back.
int32_t ctsu_restore_signal_handlers(btkSignalSet* set) {
  if (!set || !set->before || set->count < 1) return 0;
  if (!set->isInUse) {
    dbg_err_crash("ctsu_restore_signal_handlers", "Can't restore handlers twice.");
    return 0;
  }
  set->isInUse = 0;
  for (int32_t i = 0; i < set->count; i++) {
    if (set->before[i]) sig_restore(set->before[i]);
    set->before[i] = nullptr;
  }
  return 1;
}

// ---- Masks

namespace {
btkSignalMask bitOf(int32_t signal) { return 1u << (signal & 31); }
}  // namespace

int32_t sig_mask_clear(btkSignalMask* mask) {
  if (mask) *mask = 0;
  return mask != nullptr;
}
int32_t sig_mask_fill(btkSignalMask* mask) {
  if (mask) *mask = ~0u;
  return mask != nullptr;
}
int32_t sig_mask_add(int32_t signal, btkSignalMask* mask) {
  if (mask) *mask |= bitOf(signal);
  return mask != nullptr;
}
int32_t sig_mask_del(int32_t signal, btkSignalMask* mask) {
  if (mask) *mask &= ~bitOf(signal);
  return mask != nullptr;
}
int32_t sig_mask_has(int32_t signal, const btkSignalMask* mask) {
  return mask && (*mask & bitOf(signal)) != 0;
}
int32_t sig_mask_is_empty(const btkSignalMask* mask) { return mask && *mask == 0; }
int32_t sig_mask_clear_posix(btkSignalMask* mask) {
  sig_mask_clear(mask);
  return 0;
}
void sig_mask_copy(const btkSignalMask* from, btkSignalMask* to) { *to = *from; }
void sig_mask_print(const btkSignalMask* mask) { stderr_printf(btk_stderr(), "0x%x", *mask); }

int32_t sig_procmask(const btkSignalMask* mask, btkSignalMask* before) {
  sig_mask_clear(before);
  return mask || before;
}
int32_t sig_procmask_get(btkSignalMask* mask) { return sig_mask_clear(mask); }
int32_t sig_procmask_set(const btkSignalMask* mask) { return mask != nullptr; }

btkSignalStatus sig_unsupported_low() { return BTK_SIGNAL_MISSING; }
btkSignalStatus sig_mask_set_low(const btkSignalMask*) { return sig_unsupported_low(); }
btkSignalStatus sig_mask_get_low(btkSignalMask*) { return sig_unsupported_low(); }
btkSignalStatus sig_mask_change_low(const btkSignalMask*, btkSignalMask*) {
  return sig_unsupported_low();
}
int32_t sig_zero_supported(int32_t) { return 0; }

// ---- Ending other processes and threads

btkSignalStatus sig_send_low(win::Handle target, int32_t signal) {
  if (target == win::NO_HANDLE) return BTK_SIGNAL_BAD_ARGUMENT;
  if (signal != SIGTERM && signal != kNoSignal) return BTK_SIGNAL_MISSING;
  const uint32_t code = ~0u;
  const bool isEnded = win::GetThreadId(target) != 0 ? win::TerminateThread(target, code)
                                                     : btkSbTerminateProcess(target, code);
  return isEnded ? BTK_SIGNAL_RAISED : BTK_SIGNAL_FAILED;
}

int32_t sig_send(win::Handle target, int32_t signal) {
  stderr_printf(btk_stderr(), "SENDING SIGNAL : Signal number : %d\n", signal);
  if (signal == kNoSignal) return 1;
  const char* const results[] = {"SENT SIGNAL\n", "BAD ARGS\n", "SYSTEM ERROR\n",
                                 "APPLICATION ERROR\n", "OPERATION NOT SUPPORTED\n"};
  const btkSignalStatus status = sig_send_low(target, signal);
  stderr_printf(btk_stderr(), "%s", results[status]);
  return sig_status_ok(status);
}

// ---- The stack for debugging

namespace {

struct SignalStack {
  int32_t count;
  btkSignalItem items[MAX_SIGSTACK_SIZE];
};
SignalStack stacks[40];

SignalStack* stackOf(int32_t signal) {
  return signal >= 0 && signal < 40 ? &stacks[signal] : nullptr;
}

}  // namespace

btkSignalStatus sigstack_push(const btkSignalItem* item) {
  SignalStack* const stack = item ? stackOf(item->signal) : nullptr;
  if (!stack) return BTK_SIGNAL_BAD_ARGUMENT;
  if (stack->count == MAX_SIGSTACK_SIZE) {
    stderr_printf(btk_stderr(), "EXCEEDED DEBUG SIGNAL HANDLER STACK\n");
    stderr_printf(btk_stderr(), "INCREASE THE VALUE OF MAX_SIGSTACK_SIZE \n");
    return BTK_SIGNAL_REFUSED;
  }
  stack->items[stack->count++] = *item;
  return BTK_SIGNAL_RAISED;
}

btkSignalStatus sigstack_pop(int32_t signal, btkSignalItem** top) {
  SignalStack* const stack = stackOf(signal);
  if (!stack || !top) return BTK_SIGNAL_BAD_ARGUMENT;
  if (stack->count < 2) {
    stderr_printf(btk_stderr(), "EXHAUSTED DEBUG SIGNAL HANDLER STACK\n");
    return BTK_SIGNAL_REFUSED;
  }
  stack->count--;
  *top = &stack->items[stack->count - 1];
  return BTK_SIGNAL_RAISED;
}

int32_t sigstack_top(int32_t signal) {
  const SignalStack* const stack = stackOf(signal);
  return stack && stack->count > 0 ? stack->count - 1 : 0;
}

int32_t sigstack_init() { return 1; }
