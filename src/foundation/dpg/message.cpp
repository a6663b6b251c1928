#include "foundation/dpg/message.h"

#include <linux/magic.h>
#include <sys/vfs.h>
#include <termios.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <string>
#include <unordered_set>

#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/message_line.h"
#include "foundation/dpg/message_record.h"
#include "foundation/dpg/module.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"
#include "platform/plat/folder_entries.h"
#include "platform/plat/lasting.h"
#include "platform/plat/path.h"
#include "platform/plat/pipe_signal.h"
#include "platform/plat/time.h"

dpgMessageSettings dpgMessage;
uint32_t dpgProcessVerbosity;
constinit thread_local dpgMessageRecord* dpgKeptMessages = nullptr;

namespace {

constexpr size_t kLineBytes = 4096;  // with the terminating zero
constexpr const char* kUnknownProgram = "<unknown program>";

enum FlushMode { FLUSH_UNDECIDED, FLUSH_ALWAYS, FLUSH_NEVER };

plat::Lasting<std::string> programName([] { return std::string(kUnknownProgram); });
FILE* logFile;
plat::Lasting<std::string> logFileName;
bool isLogLossReported;  // of the log that is open
FlushMode flushMode = FLUSH_UNDECIDED;
size_t statusLength;  // length of the status text that is now on the console

void closeLog() {
  if (logFile) fclose(logFile);
  logFile = nullptr;
  logFileName->clear();
  isLogLossReported = false;
}

std::string timeStamp() {
  char stamp[64] = "";
  if (dpgMessage.stampMode == DPG_STAMP_ELAPSED) {
    snprintf(stamp, sizeof stamp, "[%.3f] ", static_cast<double>(plat::ElapsedMs()) / 1000);
  } else if (dpgMessage.stampMode == DPG_STAMP_DATE) {
    const time_t now = time(nullptr);
    tm local;
    localtime_r(&now, &local);
    strftime(stamp, sizeof stamp, "[%Y-%m-%d %H:%M:%S] ", &local);
  }
  return stamp;
}

size_t characterCount(const std::string& utf8) {
  size_t count = 0;
  for (const char c : utf8) count += (c & 0xC0) != 0x80;
  return count;
}

void writeConsole(const std::string& text) {
  if (dpgMessage.console > 0) {
    const plat::PipeSignalHeld held;  // if the reader of the messages is gone, the job goes on
    dpgWrite(dpgMessage.console, text.data(), static_cast<int>(text.size()));
  }
}

void writeLog(const std::string& text) {
  if (!logFile) return;
  fwrite(text.data(), 1, text.size(), logFile);
  if (flushMode == FLUSH_ALWAYS) fflush(logFile);
  if (!ferror(logFile) || isLogLossReported) return;
  isLogLossReported = true;  // first, because the warning goes to the log, too
  dpgWarning(1, "Failed to write to log file [%s]: %s\n", logFileName->c_str(),
             plat::ErrorText(errno).c_str());
}

// Opens a log file. Fails with EACCES when the name is a pipe that another user has made, except
// for pipes of root: the job would wait forever for somebody to read its log. Pipes without a name,
// such as those of a shell, may be anybody's.
FILE* openLog(const std::string& path, const char* mode) {
  FILE* file = dpgFopen(path.c_str(), mode);
  struct stat info;
  struct statfs disk;
  const bool isRefused = file && fstat(fileno(file), &info) == 0 && S_ISFIFO(info.st_mode) &&
                         info.st_uid != geteuid() && info.st_uid != 0 &&
                         fstatfs(fileno(file), &disk) == 0 && disk.f_type != PIPEFS_MAGIC;
  if (!isRefused) return file;
  fclose(file);
  errno = EACCES;
  return nullptr;
}

// Returns the lowest number, from 1 on, for which there is no log BEGIN + number + ".log". The
// folder is read once, since asking for each name would take long where there are many logs.
int firstFreeNumber(const std::string& begin) {
  const std::string path = plat::NewPath(begin);
  const size_t nameBegin = path.rfind('/') + 1;
  const std::string folder = path.substr(0, nameBegin), name = path.substr(nameBegin);
  std::unordered_set<std::string> taken;
  plat::ForEachEntry(opendir(folder.empty() ? "." : folder.c_str()), [&](const dirent& entry) {
    if (strncmp(entry.d_name, name.c_str(), name.size()) == 0) taken.insert(entry.d_name);
  });
  int number = 1;
  while (taken.contains(name + std::to_string(number) + ".log")) number++;
  return number;
}

// Opens a new log file, named with the first number that no log has yet.
FILE* openNumberedLog(std::string* path) {
  const std::string begin = *path + "_";
  for (int number = firstFreeNumber(begin);; number++) {  // another process may take the number
    *path = begin + std::to_string(number) + ".log";
    FILE* file = dpgFopen(path->c_str(), "w+x");
    if (file || errno != EEXIST) return file;
  }
}

// Replaces the password in a message by "***", since callers may print file names that contain one.
// A password can contain any character, so the rest of the text is removed, too. A "***" that a
// caller has already put there is left as it is.
void maskPassword(std::string* text) {
  constexpr char kTag[] = ":passwd:", kMask[] = "***";
  const char* found = text->c_str();
  do {
    found = strcasestr(found, kTag);
    if (!found) return;
    found += strlen(kTag);
  } while (strncmp(found, kMask, strlen(kMask)) == 0);
  const bool endsLine = text->ends_with('\n');
  text->resize(found - text->c_str());
  text->append(kMask).append(endsLine ? "\n" : "");
}

int readKey() {
  unsigned char key;
  return read(STDIN_FILENO, &key, 1) == 1 ? key : -1;
}

// Discards keys that the user has pressed before the question was shown. Input from a file or pipe
// is kept, since it may be a list of jobs.
void flushInput() {
  if (isatty(STDIN_FILENO)) tcflush(STDIN_FILENO, TCIFLUSH);
}

}  // namespace

std::string dpgMessageFormat(const char* format, va_list arguments) {
  char line[kLineBytes];
  std::string text = vsnprintf(line, sizeof line, format, arguments) < 0 ? "" : line;
  maskPassword(&text);
  return text;
}

void dpgMessageWrite(bool stamped, const std::string& text) {
  if (dpgKeptMessages) return dpgKeptMessages->add([=] { dpgMessageWrite(stamped, text); });
  if (dpgMessage.console == DPG_CONSOLE_NONE) return;
  const int error = errno;  // the caller may still need errno
  const std::string backspaces(statusLength, '\b');
  statusLength = 0;
  std::string line = stamped ? timeStamp() + text : text;
  if (line.size() >= kLineBytes) line.resize(kLineBytes - 1);
  writeConsole(backspaces + line);
  writeLog(line);
  errno = error;
}

void dpgPrint(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  dpgMessageWrite(false, dpgMessageFormat(format, arguments));
  va_end(arguments);
}

void dpgPrintStamped(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  dpgMessageWrite(true, dpgMessageFormat(format, arguments));
  va_end(arguments);
}

void dpgPrintString(const char* text) {
  if (text) dpgMessageWrite(false, text);
}

void dpgPrintConsole(const char* format, ...) {
  if (dpgMessage.console <= 0) return;
  va_list arguments;
  va_start(arguments, format);
  writeConsole(std::string(statusLength, '\b') + dpgMessageFormat(format, arguments));
  statusLength = 0;
  va_end(arguments);
}

void dpgPrintStatus(const char* format, ...) {
  if (dpgMessage.console != DPG_CONSOLE_OUTPUT && dpgMessage.console != DPG_CONSOLE_ERROR) return;
  va_list arguments;
  va_start(arguments, format);
  const std::string text = dpgMessageFormat(format, arguments);
  va_end(arguments);
  writeConsole(std::string(statusLength, '\b') + text);
  statusLength = characterCount(text);
}

int dpgWrite(int descriptor, const char* text, int length) {
  if (!text || length < 1) return -1;
  return static_cast<int>(write(descriptor, text, static_cast<size_t>(length)));
}

int dpgPromptKey(const char* prompt, const char* keys, uint32_t flags) {
  int console = dpgMessage.console;
  if (console < 1) {
    if (!(flags & DPG_PROMPT_ALWAYS)) return -1;
    console = DPG_CONSOLE_ERROR;
  }
  const auto show = [console](const std::string& text) {
    dpgWrite(console, text.data(), static_cast<int>(text.size()));
  };
  const std::string question = prompt ? prompt : "Press key to continue...\n";
  show("\n" + question);
  while (true) {
    flushInput();
    const int key = readKey();
    if (key < 0 || !keys) return key;
    for (const char* known = keys; *known; known++) {
      const int code = static_cast<unsigned char>(*known);
      if (code == key) return code;
      if (!(flags & DPG_PROMPT_EXACT_CASE) && dpgToLower(code) == dpgToLower(key)) return code;
    }
    show("Invalid key, must be one of: " + std::string(keys) + "\n" + question);
  }
}

int dpgMessageSetConsole(int32_t console) {
  if (console == DPG_CONSOLE_OUTPUT || console == DPG_CONSOLE_ERROR) {
    dpgMessage.console = console;
  } else {
    dpgMessage.console = logFile ? DPG_CONSOLE_LOG_ONLY : DPG_CONSOLE_NONE;
  }
  return 0;
}

void dpgMessageReset() {
  closeLog();
  dpgMessage.console = DPG_CONSOLE_ERROR;
  dpgErrorClearLast();
  dpgErrors.jobFailed = false;
  dpgErrors.pendingAction = DPG_ABORT_NONE;
  *programName = kUnknownProgram;
}

void dpgProgramNameSet(const char* path) {
  if (!path) return;
  const std::string name = path;
  const size_t slash = name.rfind('/');
  const size_t begin = slash == std::string::npos ? 0 : slash + 1;
  const size_t backslash = name.rfind('\\');
  *programName =
      name.substr(backslash != std::string::npos && backslash >= begin ? backslash + 1 : begin);
}

const char* dpgProgramNameGet() { return programName->c_str(); }

int dpgLogFileOpen(const char* name, uint32_t flags) {
  const std::string given = name ? name : "";  // a copy, since `name` may point into logFileName
  closeLog();
  std::string path = given;
  if (path.starts_with('>')) {
    path.erase(0, 1);
    flags |= DPG_LOG_APPEND;
  }
  logFile = name && (flags & DPG_LOG_NUMBERED)
                ? openNumberedLog(&path)
                : openLog(path, flags & DPG_LOG_APPEND ? "a+" : "w+");
  if (!logFile) {
    if (dpgMessage.console == DPG_CONSOLE_LOG_ONLY) dpgMessage.console = DPG_CONSOLE_NONE;
    if (!name) return 0;
    dpgWarning(1, "Failed to open log file [%s]: %s\n", path.c_str(),
               plat::ErrorText(errno).c_str());
    return -1;
  }
  if (dpgMessage.console == DPG_CONSOLE_NONE) dpgMessage.console = DPG_CONSOLE_LOG_ONLY;
  *logFileName = path;
  if (flushMode == FLUSH_UNDECIDED) {
    const char* choice = dpgGetenv("KSTEL_FLUSH_LOG");
    flushMode = !choice || atoi(choice) != 0 ? FLUSH_ALWAYS : FLUSH_NEVER;
  }
  return 0;
}

int dpgLogFileReset() {
  if (!logFile) {
    dpgWarning(1, "Failed to reset log file \n");
    return -1;
  }
  // The next log is NAME_2 after NAME_1. A log without a number keeps its whole name, to which a
  // number is added.
  const size_t nameBegin = logFileName->rfind('/') + 1;
  const size_t cut = logFileName->rfind('_');
  const size_t end = logFileName->find_first_not_of("0123456789", cut + 1);
  const bool numbered = cut != std::string::npos && cut >= nameBegin && end > cut + 1 &&
                        (end == std::string::npos || (*logFileName)[end] == '.');
  return dpgLogFileOpen((numbered ? logFileName->substr(0, cut) : *logFileName).c_str(),
                        DPG_LOG_NUMBERED);
}

const char* dpgLogFileNameGet() { return logFile ? logFileName->c_str() : nullptr; }

void dpgFatal(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const std::string text = dpgMessageFormat(format, arguments);
  va_end(arguments);
  if (dpgMessage.console < 1) dpgMessage.console = DPG_CONSOLE_ERROR;
  const std::string line = "\n" + timeStamp() + *programName + " Fatal: " + text;
  writeConsole(line);
  writeLog(line);
  if (dpgMessage.fatalHook) dpgMessage.fatalHook();
  if (dpgGetenv("KSTEL_FATAL_PROMPT")) dpgPromptKey(nullptr, nullptr, 0);
  while (dpgGetenv("KSTEL_FATAL_SPIN")) plat::SleepMs(1000);  // wait for a debugger
  exit(-1);
}

void dpgFatalHookSet(void (*hook)()) { dpgMessage.fatalHook = hook; }

void dpgExitHandler() {
  if (dpgMessage.exitHook) dpgMessage.exitHook();
  dpgTempDirectoryRelease();
  closeLog();
}
