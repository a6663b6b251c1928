#include "toolkit/processes/traceback.h"

#include <dirent.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fstream>
#include <string>

#include "platform/plat/path.h"
#include "platform/plat/text.h"
#include "toolkit/core/hooks.h"
#include "toolkit/core/machine.h"
#include "toolkit/processes/frames.h"
#include "toolkit/processes/trace_log.h"
#include "toolkit/runtime/format_spec.h"
#include "toolkit/unicode/utf_text.h"

namespace {

// ---- Frames

// Writes the addresses of a call stack, one per line. Returns false if there are none or writing
// fails. Uses neither memory from the heap nor the names of functions, because both may fail after
// a crash.
bool writePlainly(int file, const btkFrames& frames) {
  for (int i = 0; i < frames.count; i++) {
    char line[24];
    const int length = snprintf(line, sizeof(line), "%p\n", frames.calls[i]);
    if (write(file, line, static_cast<size_t>(length)) != length) return false;
  }
  return frames.count > 0;
}

void print(FILE* stream, const btkFrames& frames) {
  for (int i = 0; i < frames.count; i++) fputs(btkFrameText(frames.calls[i]).c_str(), stream);
}

// ---- Threads of a process: their state, and their call stacks

// The thread that asked for a description of the process.
struct Caller {
  pid_t thread;      // 0 if another process is described
  btkFrames frames;  // its call stack; empty if it was written already
};

void printThreads(FILE* stream, pid_t process, const Caller& caller) {
  const std::string folder = "/proc/" + std::to_string(process) + "/task/";
  DIR* tasks = opendir(folder.c_str());
  if (!tasks) {
    fprintf(stream, "Could not locate process with ID %d. Traceback generation failed.\n", process);
    return;
  }
  while (const dirent* task = readdir(tasks)) {
    const int id = atoi(task->d_name);
    if (id == 0) continue;  // skips "." and ".."
    fprintf(stream, "\n%sThread %d\n=====================\n", id == process ? "Main " : "",
            id * 4);  // the number that the toolkit uses for the thread
    std::ifstream status(folder + task->d_name + "/status");
    for (std::string line; std::getline(status, line);) {
      const bool isTold =
          line.starts_with("Name:") || line.starts_with("Pid:") || line.starts_with("State:");
      if (isTold) fprintf(stream, "%s\n", line.c_str());
    }
    if (caller.thread == 0) {
      fputs(btkPlaceInProcess(process, id).c_str(), stream);
    } else {
      print(stream, id == caller.thread ? caller.frames : btkFramesInOriginal(id));
    }
    fflush(stream);  // because reading the next thread may block this copy
  }
  closedir(tasks);
}

// ---- Files

// Opens the file for a traceback. Returns -1 on failure, or if the name belongs to a link or a
// pipe, which another user may have put into the folder. Converts the name itself, because
// plat::LinuxPath needs memory from the heap.
int openTrace(const char* path) {
  char name[4096];
  if (strncmp(path, "C:", 2) == 0) path += 2;
  snprintf(name, sizeof(name), "%s", path);
  std::replace(name, name + strlen(name), '\\', '/');
  const int file = open(name, O_WRONLY | O_CREAT | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC, 0666);
  struct stat info;
  if (file < 0) return -1;
  const bool isOwn = fstat(file, &info) == 0 && S_ISREG(info.st_mode) && info.st_nlink == 1;
  if (isOwn && ftruncate(file, 0) == 0) return file;
  close(file);
  return -1;
}

// Waits until a copy of this process, which writes the file, has ended. Returns false if the copy
// crashed, reported a failure, or took too long.
bool isCopyDone(pid_t copy) {
  constexpr int kLongest = 500;  // in steps of 10 ms
  int status = 0;
  for (int i = 0; i < kLongest; i++) {
    const pid_t ended = waitpid(copy, &status, WNOHANG);
    // The file is written by a copy of this process. waitpid fails if other code in this process
    // has already waited for that copy. That counts as success.
    if (ended != 0) return ended < 0 || status == 0;
    const timespec pause = {0, 10000000};
    nanosleep(&pause, nullptr);
  }
  kill(copy, SIGKILL);
  waitpid(copy, &status, 0);
  return false;
}

// Calls `work` in a copy of this process and returns whether it succeeded. The copy always ends
// here. It catches all exceptions and removes the handlers of fatal signals, since these could
// otherwise continue the program in the copy.
template <class Work>
bool runInCopy(const Work& work) {
  const pid_t copy = _Fork();
  if (copy == 0) {
    for (const int number : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) signal(number, SIG_DFL);
    bool isDone = false;
    try {
      isDone = work();
    } catch (...) {}
    _exit(isDone ? 0 : 1);
  }
  if (copy < 0) return false;
  btkLetCopySeeThreads(copy);
  const bool isDone = isCopyDone(copy);
  btkLetCopySeeThreads(0);
  return isDone;
}

bool isWhole(FILE* stream) { return fflush(stream) == 0 && !ferror(stream); }

struct HeaderTexts {
  const char *release, *productVersion, *productTitle, *trail;
};

template <class Reason>
int32_t writeOnce(const char* path, const void* place, uint32_t thread, const HeaderTexts& texts,
                  const Reason& printReason) {
  const int file = openTrace(path);
  if (file < 0) return 0;
  const pid_t process = getpid(), caller = gettid();
  const auto writeAll = [&] {
    FILE* stream = fdopen(file, "w");
    WriteTraceHeader(stream, nullptr, nullptr, nullptr, btk_builtin_machine_type(),
                     std::to_string(process).c_str(), texts.release, texts.productVersion,
                     texts.productTitle, texts.trail);
    printReason(stream);
    fprintf(stream, "\nThread %u\n=====================\n", thread);
    print(stream, btkOwnFrames(place));
    fflush(stream);
    printThreads(stream, process, {caller, {}});
    return isWhole(stream);
  };
  const bool isWritten =
      runInCopy(writeAll) || runInCopy([&] { return writePlainly(file, btkOwnFrames(place)); });
  close(file);
  return isWritten;
}

// ---- Reasons

const char* nameOf(uint32_t code) {
  switch (code) {
    case win::FAILURE_SIGNAL + SIGSEGV:
      return "EXCEPTION_ACCESS_VIOLATION";
    case win::FAILURE_SIGNAL + SIGBUS:
      return "EXCEPTION_IN_PAGE_ERROR";
    case win::FAILURE_SIGNAL + SIGILL:
      return "EXCEPTION_ILLEGAL_INSTRUCTION";
    case win::FAILURE_SIGNAL + SIGFPE:
      return "EXCEPTION_INT_DIVIDE_BY_ZERO";
    case win::FAILURE_SIGNAL + SIGTRAP:
      return "EXCEPTION_BREAKPOINT";
    case win::FAILURE_NO_CONTINUING:
      return "EXCEPTION_NONCONTINUABLE_EXCEPTION";
    case win::FAILURE_STACK_OVERFLOW:
      return "EXCEPTION_STACK_OVERFLOW";
    default:
      return nullptr;
  }
}

void say(const char* format, uint32_t thread, uint32_t code) {
  char line[200];
  const int length = snprintf(line, sizeof(line), format, thread, code);
  if (write(STDOUT_FILENO, line, static_cast<size_t>(length)) < 0) return;
}

// Returns an argument of a format such as "%s" as text. Reads at most `precision` characters, since
// such a text may have no terminating zero.
std::string textOf(const format::Spec& spec, int precision, const void* text) {
  const auto lengthOf = [precision](const auto* units) {
    size_t length = 0;
    while ((precision < 0 || length < static_cast<size_t>(precision)) && units[length]) length++;
    return length;
  };
  if (!text) return "(null)";
  if (spec.size & format::WIDE && !spec.isPath) {
    const auto* units = static_cast<const char16_t*>(text);
    return plat::ToUtf8({units, lengthOf(units)});
  }
  const auto* bytes = static_cast<const char*>(text);
  return {bytes, lengthOf(bytes)};
}

}  // namespace

int32_t btk_traceback_exception(const win::Failure* failure, const char* file, uint32_t thread,
                                const char* release, const char* productVersion,
                                const char* productTitle, const char* trail) {
  if (!btk_traceback_claim()) {
    say(failure ? "Traceback generation for thread %d with exception code %d was skipped. "
                  "Traceback was already "
                  "created by another thread\n"
                : "Traceback generation for thread %d was skipped. Traceback was already created "
                  "by another thread\n",
        thread, failure ? failure->code : 0);
    return 0;
  }
  const int32_t isWritten =
      writeOnce(file, failure ? failure->address : nullptr, thread,
                {release, productVersion, productTitle, trail},
                [&](FILE* stream) { btk_print_exception(stream, failure, thread); });
  btk_traceback_done();
  return isWritten;
}

int32_t btk_traceback_report(const char* routine, const char* format, va_list arguments,
                             const char* file, uint32_t thread) {
  if (!btk_traceback_claim()) {
    say("Traceback generation for thread %d was skipped. Traceback was already created by another "
        "thread\n",
        thread, 0);
    return 0;
  }
  const int32_t isWritten = writeOnce(file, nullptr, thread, {}, [&](FILE* stream) {
    btk_print_report_args(stream, routine, format, arguments);
  });
  btk_traceback_done();
  return isWritten;
}

int32_t btk_traceback_process(const char* file, uint32_t id, const char* datecode) {
  const pid_t process = id ? static_cast<pid_t>(id) : getpid(), caller = gettid();
  const int trace = openTrace(plat::NewPath(file).c_str());
  if (trace < 0) return 0;
  FILE* stream = fdopen(trace, "w");
  WriteTraceHeader(stream, nullptr, "UNRESPONSIVE", datecode, btk_builtin_machine_type(),
                   std::to_string(process).c_str(), nullptr, nullptr, nullptr, nullptr);
  bool isWritten = isWhole(stream);
  if (process == getpid()) {
    isWritten = isWritten && runInCopy([&] {
                  printThreads(stream, process, {caller, btkOwnFrames(nullptr)});
                  return isWhole(stream);
                });
  } else {
    printThreads(stream, process, {});
  }
  return fclose(stream) == 0 && isWritten;
}

void btk_print_exception(FILE* stream, const win::Failure* failure, uint32_t thread) {
  if (!failure) {
    fputs("Exception information not proper...\n", stream);
    return;
  }
  fputs("Exception ", stream);
  if (const char* name = nameOf(failure->code)) {
    fputs(name, stream);
  } else {
    fprintf(stream, "%08x (unknown)", failure->code);
  }
  fprintf(stream, " has occurred in the thread %u.\n", thread);
}

void btk_print_report_args(FILE* stream, const char* routine, const char* format,
                           va_list arguments) {
  if (!routine) return;
  fprintf(stream, "printing the arguments of dbg_err_crash \nroutine_name : %s\n", routine);
  if (!format) return;
  format::Arguments all(format, arguments);
  for (const char* at = strchr(format, '%'); at; at = strchr(at, '%')) {
    format::Spec spec;
    at = format::read(at + 1, &spec);
    if (!at) return;  // the types of the remaining arguments are unknown
    if (spec.widthFrom != format::NOT_GIVEN) all.takeNumber(spec.widthFrom);
    const int precision = spec.precisionFrom == format::NOT_GIVEN
                              ? spec.precision
                              : all.takeNumber(spec.precisionFrom);
    if (spec.kind == format::PERCENT) continue;
    const format::Value value = all.take(spec.position, spec.kind);
    if (spec.kind != format::TEXT) continue;
    fprintf(stream, "%s\n", textOf(spec, precision, value.pointer).c_str());
  }
}

char* btk_stack_to_string() {
  std::string text;
  const btkFrames frames = btkOwnFrames(nullptr);
  for (int i = 0; i < frames.count; i++) text += btkFrameText(frames.calls[i]);
  char* copy = nullptr;
  conv_mbs_copy_alloc(&copy, nullptr, text.c_str(), -1);
  return copy;
}
