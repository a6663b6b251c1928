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

// Messages for tests. A message that is the same as the last one isn't printed again. dbg_err_info
// works even if reports are off.
int dbg_err_order_debug(const char* routine, const char* format, ...);
int dbg_err_info(const char* routine, const char* format, ...);

enum btkReportKind : int32_t {
  BTK_REPORT_CRASH = 0,
  BTK_REPORT_ORDER_DEBUG = 1,
  BTK_REPORT_INFO = 2
};

// Reports an error or a message of the given kind, but only in a run mode other than 0. The first
// of the arguments is the format.
int dbg_err_report(int32_t kind, const char* routine, va_list arguments);

int error_break(const char* message);                 // also calls the notice hook
int dbg_err_unimplemented_case(const char* routine);  // returns 13

// ---- Switches
//
// Whether a report ends the process depends on the run mode at the first report, or on
// dbg_err_set_crash_out.

int dbg_err_set_enabled(int32_t on);  // returns 0
int32_t dbg_err_is_enabled();
int dbg_err_set_crash_out(int32_t policy);  // 1 end, 0 continue, -1 decide at the next report
int32_t dbg_err_suppress(int32_t on);       // returns the old value
int32_t dbg_err_is_suppressed();

// ---- Hooks. Null removes a hook

using btkDialogHook = int(const char* routine, const char* text);  // return 0 to continue
// Called before the process ends; `code` is 69.
using btkTextHook = void(const char16_t* text, int32_t code);
using btkNoticeHook = void(const char* title, const char* text);

btkDialogHook* dbg_err_set_dialog_hook(btkDialogHook* hook);  // returns the old hook
btkTextHook* dbg_err_set_text_hook(btkTextHook* hook);  // this and the next function return `hook`
btkNoticeHook* dbg_err_set_notice_hook(btkNoticeHook* hook);
