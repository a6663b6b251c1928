// Reporting internal errors of the program:
//
//   dbg_err_crash("xar_swap", "invalid index %d", index);     prints "xar_swap:  invalid index 7"
//
// Reports are off until dbg_err_set_enabled is called. Their texts are printed only in a run mode
// other than 0 (run_mode.h), where a report may also end the process. Pass a text from elsewhere as
// an argument for "%s", never as the format. Formats are those of runtime/print.h, which the
// compiler can't check: an int64_t needs %lld.
//
// Unless stated otherwise, functions return 1 when they have reported something, else 0. The
// routine and the format may be null.
#pragma once

#include <cstdarg>
#include <cstdint>

int dbg_err_crash(const char* routine, const char* format, ...);

// Both functions print a message about a problem that doesn't end the process, unless the same text
// was printed last. In normal work (run mode 0, see run_mode.h) they print nothing.
// dbg_err_set_enabled can switch off dbg_err_order_debug, which then returns 0, else 1. It has no
// effect on dbg_err_info, which returns 0 in run mode 0, else 1.
int dbg_err_order_debug(const char* routine, const char* format, ...);
int dbg_err_info(const char* routine, const char* format, ...);

enum btkReportKind : int32_t {
  BTK_REPORT_CRASH = 0,
  BTK_REPORT_ORDER_DEBUG = 1,
  BTK_REPORT_INFO = 2
};

// Reports an error or a message, like the function for this `kind` (btkReportKind), and returns its
// result. The first of the `arguments` is the format. In normal work (run mode 0, see run_mode.h),
// does nothing and returns 0.
int dbg_err_report(int32_t kind, const char* routine, va_list arguments);

int error_break(const char* message);                 // also calls the notice hook
int dbg_err_unimplemented_case(const char* routine);  // returns 13

// ---- Switches
//
// By default, errors may end the process unless the run mode (run_mode.h) is normal when the first
// error is reported. dbg_err_set_crash_out replaces this decision.

int dbg_err_set_enabled(int32_t on);  // returns 0
int32_t dbg_err_is_enabled();
int dbg_err_set_crash_out(int32_t policy);  // 1 end, 0 continue, -1 decide at the next report
int32_t dbg_err_suppress(int32_t on);       // returns the old value
int32_t dbg_err_is_suppressed();

// ---- Hooks. Null removes a hook

using btkDialogHook = int(const char* routine, const char* text);  // return 0 to continue
// Called before a report ends the process, which it can't prevent. `text` is the error message,
// `code` is always 69.
using btkTextHook = void(const char16_t* text, int32_t code);
using btkNoticeHook = void(const char* title, const char* text);

btkDialogHook* dbg_err_set_dialog_hook(btkDialogHook* hook);  // returns the old hook
btkTextHook* dbg_err_set_text_hook(btkTextHook* hook);  // this and the next function return `hook`
btkNoticeHook* dbg_err_set_notice_hook(btkNoticeHook* hook);
