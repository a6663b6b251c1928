// Reports of errors inside the program: who noticed it, and what is wrong.
//
//   dbg_err_crash("xar_swap", "invalid index %d", index);     prints "xar_swap:  invalid index 7"
//
// Reports are off until dbg_err_set_enabled, and only a run mode other than 0 (run_mode.h) prints their texts. In
// such a mode a report may end the process. A text from elsewhere is an argument of "%s", never the format. Formats are
// those of runtime/print.h, which the compiler can't check: an int64_t is %lld.
//
// The answers are 1 when there was something to do, else 0. The routine and the format may be null.
#pragma once

#include <cstdarg>
#include <cstdint>

int dbg_err_crash(const char* routine, const char* format, ...);

// Notes for tests. One that is the same as the last isn't printed again; dbg_err_info needs no switch.
int dbg_err_order_debug(const char* routine, const char* format, ...);
int dbg_err_info(const char* routine, const char* format, ...);

enum btkReportKind : int32_t {
  BTK_REPORT_CRASH = 0,
  BTK_REPORT_ORDER_DEBUG = 1,
  BTK_REPORT_INFO = 2
};

// One of the three, in a run mode other than 0. The first of the arguments is the format.
int dbg_err_report(int32_t kind, const char* routine, va_list arguments);

int error_break(const char* message);                 // for the notice hook, too
int dbg_err_unimplemented_case(const char* routine);  // 13

// ---- Switches. Whether a report ends the process is decided by the run mode of the first one, or here

int dbg_err_set_enabled(int32_t on);  // 0
int32_t dbg_err_is_enabled();
int dbg_err_set_crash_out(int32_t policy);  // 1 ends it, 0 goes on, -1 decides anew. 0
int32_t dbg_err_suppress(int32_t on);       // the value before
int32_t dbg_err_is_suppressed();

// ---- Hooks; null takes one away

using btkDialogHook = int(const char* routine, const char* text);  // 0: go on all the same
using btkTextHook = void(const char16_t* text, int32_t code);      // before the process ends; 69
using btkNoticeHook = void(const char* title, const char* text);

btkDialogHook* dbg_err_set_dialog_hook(btkDialogHook* hook);  // the one before
btkTextHook* dbg_err_set_text_hook(btkTextHook* hook);        // the new one, as the next
btkNoticeHook* dbg_err_set_notice_hook(btkNoticeHook* hook);
