#include "toolkit/report/messages.h"

#include <atomic>
#include <cstdio>
#include <cstring>
#include <mutex>

#include "toolkit/files/stream.h"
#include "toolkit/report/console.h"
#include "toolkit/report/fork_lock.h"
#include "toolkit/report/formatted.h"
#include "toolkit/report/serious_error.h"
#include "toolkit/runtime/text.h"

namespace {

constinit std::atomic<int32_t> isOn{0};
constinit std::atomic<int32_t> stopsOnFatal{0};
constinit std::atomic<btkStopFilter*> stopFilter{nullptr};

constinit btkForkLock writing;
constinit thread_local bool isWriting = false;
constinit char fileName[260] = "";
constinit char filePath[4096] = "";    // the same file, also after the current folder was changed
constinit bool isFirstMessage = true;  // the next message is the first in the file

class Writing {
 public:
  Writing() { isWriting = true; }
  ~Writing() { isWriting = false; }

 private:
  const std::lock_guard<btkForkLock> guard_{writing};
};

bool stopsAt(const char* routine) {
  if (!stopsOnFatal) return false;
  btkStopFilter* filter = stopFilter;
  return !filter || filter(routine);
}

void writeHeader(pfa* stream, btkMessageLevel level, const char* routine, char severity) {
  if (level == BTK_MESSAGE_ERROR) {
    msg_pfa_printf(stream, "\n*** %c-LEVEL ERROR in %s : ***\n\t", severity, routine);
  } else if (level == BTK_MESSAGE_FATAL) {
    msg_pfa_printf(stream, "\n*** FATAL ERROR in %s : ***\n\t", routine);
  } else {
    msg_pfa_printf(stream, "\n*** INFO MESSAGE from %s : ***\n\t", routine);
  }
}

// Opens the file for messages. Returns null if there is none; messages then go to standard error.
pfaOwner openFile() {
  const char* mode = isFirstMessage ? "w" : "a";
  return pfaOwner(filePath[0] ? pfa_fopen_name(filePath, mode, PFA_AS_NAMED) : nullptr);
}

void writeMessage(btkMessageLevel level, const char* routine, char severity, const char* format,
                  va_list arguments) {
  const pfaOwner file = openFile();
  writeHeader(file.get(), level, routine, severity);
  msg_pfa_printf(file.get(), "%s", btkFormatted(format, arguments).value_or("").c_str());
  msg_pfa_printf(file.get(), "\n");
  if (file) isFirstMessage = false;
}

}  // namespace

void msg_write(btkMessageLevel level, const char* routine, char severity, const char* format,
               va_list arguments) {
  if (isWriting) return;
  bool stops = false;
  {
    const Writing guard;
    stops = level == BTK_MESSAGE_FATAL && stopsAt(routine);
    if (isOn) writeMessage(level, routine, severity, format, arguments);
  }
  if (stops) btk_serious_internal_error();  // after the lock was released
}

#define WRITE(level, severity)                            \
  va_list arguments;                                      \
  va_start(arguments, format);                            \
  msg_write(level, routine, severity, format, arguments); \
  va_end(arguments);

void msg_info(const char* routine, const char* format, ...) { WRITE(BTK_MESSAGE_INFO, ' ') }
void msg_error(const char* routine, char severity, const char* format, ...) {
  WRITE(BTK_MESSAGE_ERROR, severity)
}
void msg_fatal(const char* routine, const char* format, ...) { WRITE(BTK_MESSAGE_FATAL, ' ') }

#undef WRITE

void set_message_output(int32_t on) { isOn = on; }
void set_stop_on_fatal(int32_t on) { stopsOnFatal = on; }
btkStopFilter* set_fatal_stop_filter(btkStopFilter* filter) {
  stopFilter = filter;
  return filter;
}

const char* set_message_file(const char* name) {
  const std::lock_guard guard(writing);
  if (name == fileName) return fileName;  // selected already
  snprintf(fileName, sizeof(fileName), "%s", name);
  // A name that is empty or begins with a variable isn't relative to the current folder.
  const bool isRelative = fileName[0] && fileName[0] != '$' && fileName[0] != '~';
  if (!isRelative || !btk_fullpath(filePath, fileName, sizeof(filePath)))
    strcpy(filePath, fileName);
  return fileName;
}
