// Signal handlers that are put in place and taken back: one by one (btkSignalItem), several together (btkSignalSet),
// and a record of them for debugging.
//
//   btkSignalItem mine, before;
//   sig_item_init(&mine, SIGTERM, onTerm, nullptr, nullptr, 0, "server");
//   if (sig_install(&mine, &before)) ... sig_restore(&before);
//
// A handler that the host had comes back just as it was. The signal -1 stands for one that this system doesn't have:
// everything succeeds with it and does nothing. The process's own signal mask can't be changed: calls that would do so
// answer BTK_SIGNAL_MISSING, which counts as success.
#pragma once

#include <cstdint>

#include "platform/win/types.h"
#include "toolkit/report/raise_signal.h"

using btkSignalHandler = void (*)(int32_t signal);  // null: the default

// Further statuses of calls that answer a btkSignalStatus.
inline constexpr btkSignalStatus BTK_SIGNAL_BAD_ARGUMENT{1};
inline constexpr btkSignalStatus BTK_SIGNAL_FAILED{2};
constexpr bool sig_status_ok(btkSignalStatus status) {
  return status == BTK_SIGNAL_RAISED || status == BTK_SIGNAL_MISSING;
}

using btkSignalMask = uint32_t;  // signal n is bit n modulo 32

struct btkSignalItem {
  int32_t signal;
  btkSignalHandler handler;
  btkSignalMask deliveryMask, installMask;
  uint32_t flags;
  char comment[44];
};
static_assert(sizeof(btkSignalItem) == 72);

// ---- One handler. 1 for success, 0 for failure, unless it says otherwise

int32_t sig_item_init(btkSignalItem* item, int32_t signal, btkSignalHandler handler,
                      const btkSignalMask* deliveryMask, const btkSignalMask* installMask,
                      uint32_t flags, const char* comment);
int32_t sig_item_clear(btkSignalItem* item);  // all but the signal
int32_t sig_item_get(const btkSignalItem* item, int32_t* signal, btkSignalHandler* handler);  // 0
int32_t sig_item_put(btkSignalItem* item, int32_t signal, btkSignalHandler handler);          // 0

int32_t sig_install(const btkSignalItem* item, btkSignalItem* before);  // which may be null
int32_t sig_restore(const btkSignalItem* before);

btkSignalStatus sig_item_apply(const btkSignalItem* item, btkSignalItem* before);
btkSignalStatus sig_query_handler(int32_t signal, btkSignalItem* item);
int32_t sig_set_handler(int32_t signal, btkSignalHandler handler);       // 0
btkSignalHandler sig_set_pseudo_handler_once(btkSignalHandler handler);  // null
void sig_default_handler(int32_t signal);                                // ends the process with 0

// As signal() of the C library; SIG_ERR when it fails.
btkSignalHandler sig_replace_handler(int32_t signal, btkSignalHandler handler);

// ---- The same handler for several signals. 1, or 0 when refused

struct btkSignalSet {
  btkSignalItem* items;  // arrays (memory/array.h)
  btkSignalItem* saved;
  btkSignalItem** before;  // null while an item isn't installed
  int32_t count;
  int32_t isInUse;
};
int32_t ctsu_init_signal_handlers(btkSignalSet* set, const int32_t* signals, int32_t count,
                                  btkSignalHandler handler, const char* comment);
int32_t ctsu_set_signal_handlers(btkSignalSet* set);
int32_t ctsu_restore_signal_handlers(btkSignalSet* set);

// ---- Masks. 0 for null

int32_t sig_mask_clear(btkSignalMask* mask);
int32_t sig_mask_fill(btkSignalMask* mask);
int32_t sig_mask_add(int32_t signal, btkSignalMask* mask);
int32_t sig_mask_del(int32_t signal, btkSignalMask* mask);
int32_t sig_mask_has(int32_t signal, const btkSignalMask* mask);
int32_t sig_mask_is_empty(const btkSignalMask* mask);
int32_t sig_mask_clear_posix(btkSignalMask* mask);  // 0
void sig_mask_copy(const btkSignalMask* from, btkSignalMask* to);
void sig_mask_print(const btkSignalMask* mask);

int32_t sig_procmask(const btkSignalMask* mask, btkSignalMask* before);
int32_t sig_procmask_get(btkSignalMask* mask);  // always empty
int32_t sig_procmask_set(const btkSignalMask* mask);

// What would reach the process's own mask: BTK_SIGNAL_MISSING, and nothing changes.
btkSignalStatus sig_mask_set_low(const btkSignalMask* mask);
btkSignalStatus sig_mask_get_low(btkSignalMask* mask);
btkSignalStatus sig_mask_change_low(const btkSignalMask* mask, btkSignalMask* before);
btkSignalStatus sig_unsupported_low();
int32_t sig_zero_supported(int32_t signal);  // 0

// ---- Ending a process or a thread: the only signal for others is 15

btkSignalStatus sig_send_low(win::Handle target, int32_t signal);
int32_t sig_send(win::Handle target, int32_t signal);  // tells of it on standard error

// ---- Handlers that a debugger can look at: 20 for each signal, and the lowest stays

inline constexpr int32_t MAX_SIGSTACK_SIZE = 20;
btkSignalStatus sigstack_push(const btkSignalItem* item);
btkSignalStatus sigstack_pop(int32_t signal, btkSignalItem** top);
int32_t sigstack_top(int32_t signal);
int32_t sigstack_init();  // 1
