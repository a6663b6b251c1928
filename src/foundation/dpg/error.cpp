#include "foundation/dpg/error.h"

#include <algorithm>
#include <string>
#include <vector>

#include "foundation/dpg/message.h"
#include "foundation/dpg/message_line.h"
#include "foundation/dpg/message_record.h"
#include "platform/plat/lasting.h"

dpgErrorPolicy dpgErrors;

namespace {

int32_t lastCode;
plat::Lasting<std::string> lastText;
plat::Lasting<std::string> failureText;  // what dpgErrorGetReason returns
int32_t errorCount;
int32_t warningCount;
plat::Lasting<std::vector<int32_t>> failList;
plat::Lasting<std::vector<int32_t>> abortList;

bool contains(const std::vector<int32_t>& list, int32_t code) {
  return std::find(list.begin(), list.end(), code) != list.end();
}

void addCode(std::vector<int32_t>* list, int32_t code) {
  if (code < 0) {
    list->clear();
  } else {
    list->push_back(code);
  }
}

// Requests the end or restart of the process after this job, because an error was reported for
// which that is wanted (dpgErrorAbortListAdd). Returns true when that changes the action requested
// so far; a requested exit never becomes a restart.
bool requestAbort() {
  const dpgAbortAction wanted = dpgErrors.configuredAction;
  if (wanted == DPG_ABORT_NONE) return false;
  if (dpgErrors.pendingAction != DPG_ABORT_NONE && dpgErrors.pendingAction <= wanted) return false;
  dpgErrors.pendingAction = wanted;
  return true;
}

}  // namespace

int dpgError(int32_t code, int32_t severity, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const std::string text = dpgMessageFormat(format, arguments);
  va_end(arguments);
  if (dpgKeptMessages) {
    dpgKeptMessages->add([=] { dpgError(code, severity, "%s", text.c_str()); });
    return -1;
  }
  lastCode = code;
  *lastText = text;
  if (!dpgErrors.jobFailed) *failureText = text;

  const bool fails = contains(*failList, code);
  if (fails) dpgErrors.jobFailed = true;
  const bool aborts = contains(*abortList, code) && requestAbort();
  if (severity > dpgMessage.errorLevel && !fails && !aborts) return -1;
  if (dpgMessage.console == DPG_CONSOLE_NONE) return -1;

  dpgMessageWrite(
      true, std::string(dpgProgramNameGet()) + " Error:" + std::to_string(code) + ": " + text);
  if (fails) {
    dpgPrint("The adapter has been configured to fail the current job%s when this error occurs\n",
             aborts ? " and exit" : "");
  } else if (aborts) {
    dpgPrint("The adapter has been configured to %s after the current job when this error occurs\n",
             dpgErrors.pendingAction == DPG_ABORT_RESTART ? "restart" : "exit");
  }
  errorCount++;
  return -1;
}

int dpgWarning(int32_t level, const char* format, ...) {
  if (level > dpgMessage.warningLevel) return 0;
  if (dpgMessage.console == DPG_CONSOLE_NONE) return 1;
  va_list arguments;
  va_start(arguments, format);
  const std::string text = dpgMessageFormat(format, arguments);
  va_end(arguments);
  if (dpgKeptMessages) {
    dpgKeptMessages->add([=] { dpgWarning(level, "%s", text.c_str()); });
    return 1;
  }
  dpgMessageWrite(true, std::string(dpgProgramNameGet()) + " Warning: " + text);
  warningCount++;
  return 1;
}

int dpgErrorNullPointer(const char* function, int line) {
  return dpgError(1000, 1, "Null pointer given to %s on line %d\n", function, line);
}

int32_t dpgErrorGetLastCode() { return lastCode; }
const char* dpgErrorGetLastText() { return lastText->c_str(); }
const char* dpgErrorGetReason() { return failureText->c_str(); }

void dpgErrorClearLast() {
  lastCode = 0;
  lastText->clear();
  failureText->clear();
}

int32_t dpgErrorGetCount() { return errorCount; }
int32_t dpgWarningGetCount() { return warningCount; }
void dpgErrorCountsReset() { errorCount = warningCount = 0; }

void dpgErrorFailListAdd(int32_t code) { addCode(&*failList, code); }
void dpgErrorAbortListAdd(int32_t code) { addCode(&*abortList, code); }
