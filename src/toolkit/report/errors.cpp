#include "toolkit/report/errors.h"

#include <atomic>
#include <mutex>
#include <optional>
#include <string>

#include "platform/plat/env.h"
#include "platform/plat/text.h"
#include "toolkit/report/console.h"
#include "toolkit/report/fork_lock.h"
#include "toolkit/report/formatted.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/report/serious_error.h"
#include "toolkit/report/switches.h"
#include "toolkit/runtime/arguments.h"

namespace {

constexpr int32_t kUndecided = -1;
constexpr size_t kKeptBytes = 259;

constinit std::atomic<int32_t> isEnabled{0};
constinit std::atomic<int32_t> isSuppressed{0};
constinit std::atomic<int32_t> crashOut{kUndecided};
constinit std::atomic<int32_t> showDialog{kUndecided};

constinit std::atomic<btkDialogHook*> dialogHook{nullptr};
constinit std::atomic<btkTextHook*> textHook{nullptr};
constinit std::atomic<btkNoticeHook*> noticeHook{nullptr};

// ---- Texts

using Text = std::optional<std::string>;  // empty when there is no format or it is invalid

Text textOf(const char* format, va_list arguments) {
  Text text = btkFormatted(format, arguments);
  while (text && text->ends_with('\n')) text->pop_back();
  return text;
}

// The text of the last message, by which a repetition is recognised. Only the beginning of a long
// text is stored, so a long text always counts as new.
struct LastText {
  btkForkLock lock = {};  // recursive, since printing may cause another report
  char text[kKeptBytes + 1] = "Z";

  bool replace(const std::string& next) {
    if (next == text) return false;
    text[next.copy(text, kKeptBytes)] = 0;
    return true;
  }
};

constinit LastText lastOrderDebug;
constinit LastText lastInfo;

// ---- Hooks

void tell(const std::string& text) {
  constexpr int32_t kCrashingOut = 69;
  if (btkTextHook* hook = textHook) hook(plat::ToUtf16(text).c_str(), kCrashingOut);
}
void notice(const char* title, const char* text) {
  if (btkNoticeHook* hook = noticeHook) hook(title, text);
}

// ---- Errors

// Sets `*policy`, a setting for the handling of errors, unless it already has a value. The value
// depends on the run mode (run_mode.h), but later changes of the run mode have no effect on it.
void decide(std::atomic<int32_t>* policy, int32_t value) {
  int32_t undecided = kUndecided;
  policy->compare_exchange_strong(undecided, value);
}

bool wantsDialog() {
  if (get_input_mode() != 0) return false;
  const int32_t mode = get_run_mode();
  const bool isUnattended = mode == 9029 || mode == BTK_RUN_TEST;
  return !isUnattended || plat::FindEnv("DBG_ERR_SHOW_DIALOG");
}

bool crashesOut(const char* routine, const Text& text) {
  if (crashOut != 1 || run_mode_is_normal()) return false;
  btkDialogHook* ask = showDialog == 1 ? dialogHook.load() : nullptr;
  return !ask || ask(routine, text ? text->c_str() : nullptr) != 0;
}

void announceCrash(const char* routine, const Text& text) {
  constexpr char kLine[] = "dbg_err_crash() -- crashing out in ORDER_DEBUG ONLY.";
  if (routine) {
    std::string title = std::string(routine) + "  :" + text.value_or("");
    btkCut(&title, kKeptBytes);
    tell(title);
  }
  tell(kLine);
  stdout_printf("%s\n", kLine);
}

void announceContinuing() {
  msg_printf("dbg_err_crash() -- continuing from serious error (%s).\n", "ORDER_DEBUG");
  notice("dummy message", "dbg_err_crash() - continuing from serious error (ORDER_DEBUG).");
}

constinit thread_local bool isReporting = false;
constinit btkForkLock deciding;

// Prints an error. Returns true when the process must end; the caller ends it after all locks are
// released.
bool report(const char* routine, const Text& text) {
  decide(&crashOut, !run_mode_is_normal());
  decide(&showDialog, wantsDialog());
  if (!run_mode_is_normal() && routine) {
    msg_printf("%s:  %s\n", routine, text ? text->c_str() : "");
  }
  // If another thread is asking the user whether to continue, don't wait for it but go on: its
  // dialog may be waiting for this thread.
  const std::unique_lock decision(deciding, std::try_to_lock);
  if (!decision) return false;
  if (crashesOut(routine, text)) {
    announceCrash(routine, text);
    return true;
  }
  announceContinuing();
  return false;
}

int reportError(const char* routine, const char* format, va_list arguments) {
  if (!isEnabled || isSuppressed || isReporting) return 0;
  struct Reporting {
    Reporting() { isReporting = true; }
    ~Reporting() { isReporting = false; }
  };
  bool ends = false;
  {
    const Reporting guard;
    ends = report(routine, textOf(format, arguments));
  }
  if (ends) btk_serious_internal_error();
  return 1;
}

// ---- Messages for tests

int reportOrderDebug(const char* routine, const char* format, va_list arguments) {
  if (!isEnabled) return 0;
  if (run_mode_is_normal() || !routine) return 1;
  const Text text = textOf(format, arguments);
  const std::lock_guard guard(lastOrderDebug.lock);
  if (!text) {
    msg_printf("%s:   (ORDER_DEBUG)\n", routine);
  } else if (lastOrderDebug.replace(*text)) {
    msg_printf("%s:  %s (ORDER_DEBUG)\n", routine, text->c_str());
  }
  return 1;
}

int reportInfo(const char* routine, const char* format, va_list arguments) {
  if (run_mode_is_normal()) return 0;
  const Text text = textOf(format, arguments);
  const std::lock_guard guard(lastInfo.lock);
  if (!text) {
    if (routine) msg_printf("%s:  (INFO MESSAGE)\n", routine);
  } else if (lastInfo.replace(*text)) {
    if (routine) {
      msg_printf("%s:  %s (INFO MESSAGE)\n", routine, text->c_str());
    } else {
      msg_printf("%s\n", text->c_str());
    }
  }
  return 1;
}

}  // namespace

int dbg_err_crash(const char* routine, const char* format, ...) {
  BTK_WITH_ARGUMENTS(reportError(routine, format, arguments))
}
int dbg_err_order_debug(const char* routine, const char* format, ...) {
  BTK_WITH_ARGUMENTS(reportOrderDebug(routine, format, arguments))
}
int dbg_err_info(const char* routine, const char* format, ...) {
  BTK_WITH_ARGUMENTS(reportInfo(routine, format, arguments))
}

int dbg_err_report(int32_t kind, const char* routine, va_list arguments) {
  constexpr decltype(&reportError) kReporters[] = {reportError, reportOrderDebug, reportInfo};
  if (run_mode_is_normal() || kind < BTK_REPORT_CRASH || kind > BTK_REPORT_INFO) return 0;
  const char* format = va_arg(arguments, const char*);
  return kReporters[kind](routine, format, arguments);
}

int error_break(const char* message) {
  notice("error_break", message);
  return dbg_err_crash("error_break", "%s", message);
}

int dbg_err_unimplemented_case(const char* routine) {
  dbg_err_crash(routine, "unimplemented case");
  return 13;
}

// ---- Switches and hooks

int dbg_err_set_enabled(int32_t on) {
  isEnabled = on;
  decide(&crashOut, !run_mode_is_normal());
  return 0;
}
int32_t dbg_err_is_enabled() { return isEnabled; }
int dbg_err_set_crash_out(int32_t policy) {
  crashOut = policy;
  return 0;
}
int32_t dbg_err_suppress(int32_t on) { return isSuppressed.exchange(on); }
int32_t dbg_err_is_suppressed() { return isSuppressed; }

btkDialogHook* dbg_err_set_dialog_hook(btkDialogHook* hook) { return dialogHook.exchange(hook); }
btkTextHook* dbg_err_set_text_hook(btkTextHook* hook) { return textHook = hook; }
btkNoticeHook* dbg_err_set_notice_hook(btkNoticeHook* hook) { return noticeHook = hook; }
