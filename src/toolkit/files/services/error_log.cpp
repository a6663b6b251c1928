#include "toolkit/files/services/error_log.h"

#include <atomic>
#include <cstring>
#include <mutex>

#include "toolkit/files/stream.h"
#include "toolkit/report/errors.h"
#include "toolkit/text/convert.h"

namespace {

constinit std::mutex logLock;
pfa* logFile = nullptr;
bool hasReported = false;
constinit std::atomic<bool> wasCalled{false};

bool write(const char16_t* text) {
  char* const narrow = wstr_to_str_dup(text);
  const int32_t status = pfa_write_file(logFile, static_cast<int32_t>(strlen(narrow)), narrow);
  freemem(narrow);
  return status == PFA_E_NO_ERROR && pfa_flush(logFile) == PFA_E_NO_ERROR;
}

}  // namespace

int32_t msg_append_error(const char16_t* text) {
  const std::lock_guard guard(logLock);
  wasCalled = true;
  if (!logFile) logFile = pfa_fopen_name("msgerror.txt", "a", PFA_AS_NAMED);
  if (logFile) return write(text);
  if (!hasReported) dbg_err_order_debug("msg_append_error", "Cannot open file to log errors!");
  hasReported = true;
  return 0;
}

void close_error_log() {
  const std::lock_guard guard(logLock);
  if (logFile) pfa_dispose(&logFile);
}

int32_t errors_were_logged() { return wasCalled; }
void clear_error_logged() { wasCalled = false; }
