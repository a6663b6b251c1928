// Installs and restores signal handlers, for one signal (btkSignalItem) or several (btkSignalSet).
// Also has a stack of handlers for debugging.
//
//   btkSignalItem mine, before;
//   sig_item_init(&mine, SIGTERM, onTerm, nullptr, nullptr, 0, "server");
//   if (sig_install(&mine, &before)) ... sig_restore(&before);
//
// A handler of the host is restored with all of its flags. The signal number -1 stands for a signal
// that this system doesn't have: all functions accept it and do nothing. The signal mask of the
// process can't be changed; functions that would do so return BTK_SIGNAL_MISSING, which counts as
// success.
#pragma once

#include <cstdint>

#include "platform/win/types.h"
#include "toolkit/report/raise_signal.h"

using btkSignalHandler = void (*)(int32_t signal);  // null: the default action

// Functions that return a btkSignalStatus can also return the following two values.
inline constexpr btkSignalStatus BTK_SIGNAL_BAD_ARGUMENT{1};
inline constexpr btkSignalStatus BTK_SIGNAL_FAILED{2};
constexpr bool sig_status_ok(btkSignalStatus status) {
  return status == BTK_SIGNAL_RAISED || status == BTK_SIGNAL_MISSING;
}

using btkSignalMask = uint32_t;  // signal n is represented by bit n modulo 32

struct btkSignalItem {
  int32_t signal;
  btkSignalHandler handler;
  btkSignalMask deliveryMask, installMask;
  uint32_t flags;
  char comment[44];
};
static_assert(sizeof(btkSignalItem) == 72);

// ---- A single handler
//
// Unless a comment says otherwise, the functions below return 1 on success and 0 on failure.

int32_t sig_item_init(btkSignalItem* item, int32_t signal, btkSignalHandler handler,
                      const btkSignalMask* deliveryMask, const btkSignalMask* installMask,
                      uint32_t flags, const char* comment);
int32_t sig_item_clear(btkSignalItem* item);  // clears everything except the signal number
// `item` describes the handler of a signal, which sig_install installs. Gets the signal number and
// the handler that are stored there. Always returns 0.
int32_t sig_item_get(const btkSignalItem* item, int32_t* signal, btkSignalHandler* handler);
// `item` describes the handler of a signal, which sig_install installs. Changes the signal number
// and the handler that are stored there, but installs nothing. Always returns 0.
int32_t sig_item_put(btkSignalItem* item, int32_t signal, btkSignalHandler handler);

int32_t sig_install(const btkSignalItem* item, btkSignalItem* before);  // `before` may be null
int32_t sig_restore(const btkSignalItem* before);

btkSignalStatus sig_item_apply(const btkSignalItem* item, btkSignalItem* before);
btkSignalStatus sig_query_handler(int32_t signal, btkSignalItem* item);
int32_t sig_set_handler(int32_t signal, btkSignalHandler handler);       // always returns 0
btkSignalHandler sig_set_pseudo_handler_once(btkSignalHandler handler);  // always returns null
void sig_default_handler(int32_t signal);  // ends the process with exit code 0

// Sets the handler of a signal and returns the previous one, like signal() of the C library.
// Returns SIG_ERR on failure.
btkSignalHandler sig_replace_handler(int32_t signal, btkSignalHandler handler);

// ---- The same handler for several signals. The functions return 1, or 0 when they refuse the call

struct btkSignalSet {
  btkSignalItem* items;  // `items`, `saved` and `before` are arrays (memory/array.h)
  btkSignalItem* saved;
  btkSignalItem** before;  // null while the handler isn't installed
  int32_t count;
  int32_t isInUse;
};
int32_t ctsu_init_signal_handlers(btkSignalSet* set, const int32_t* signals, int32_t count,
                                  btkSignalHandler handler, const char* comment);
int32_t ctsu_set_signal_handlers(btkSignalSet* set);
int32_t ctsu_restore_signal_handlers(btkSignalSet* set);

// ---- Signal masks. The functions return 0 for a null pointer

int32_t sig_mask_clear(btkSignalMask* mask);
int32_t sig_mask_fill(btkSignalMask* mask);
int32_t sig_mask_add(int32_t signal, btkSignalMask* mask);
int32_t sig_mask_del(int32_t signal, btkSignalMask* mask);
int32_t sig_mask_has(int32_t signal, const btkSignalMask* mask);
int32_t sig_mask_is_empty(const btkSignalMask* mask);
int32_t sig_mask_clear_posix(btkSignalMask* mask);  // always returns 0
void sig_mask_copy(const btkSignalMask* from, btkSignalMask* to);
void sig_mask_print(const btkSignalMask* mask);

int32_t sig_procmask(const btkSignalMask* mask, btkSignalMask* before);
int32_t sig_procmask_get(btkSignalMask* mask);  // the mask is always empty
int32_t sig_procmask_set(const btkSignalMask* mask);

// The four functions that end with _low would read or change the signal mask of the process. They
// do nothing and return BTK_SIGNAL_MISSING.
btkSignalStatus sig_mask_set_low(const btkSignalMask* mask);
btkSignalStatus sig_mask_get_low(btkSignalMask* mask);
btkSignalStatus sig_mask_change_low(const btkSignalMask* mask, btkSignalMask* before);
btkSignalStatus sig_unsupported_low();
int32_t sig_zero_supported(int32_t signal);  // always returns 0

// ---- Ending a process or a thread. Only signal 15 can be sent to others

btkSignalStatus sig_send_low(win::Handle target, int32_t signal);
int32_t sig_send(win::Handle target, int32_t signal);  // reports failures on standard error

// ---- A stack of handlers for each signal, for use with a debugger
//
// Each signal has a stack of up to 20 handlers. The lowest handler of a stack is never removed.

inline constexpr int32_t MAX_SIGSTACK_SIZE = 20;
btkSignalStatus sigstack_push(const btkSignalItem* item);
btkSignalStatus sigstack_pop(int32_t signal, btkSignalItem** top);
int32_t sigstack_top(int32_t signal);
int32_t sigstack_init();  // always returns 1
