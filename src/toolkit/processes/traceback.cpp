#include "toolkit/processes/traceback.h"

#include <cxxabi.h>
#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>
#include <unwind.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fstream>
#include <string>

#include "platform/plat/path.h"
#include "toolkit/core/hooks.h"
#include "toolkit/core/machine.h"
#include "toolkit/machine/trace_log.h"
#include "toolkit/unicode/utf_text.h"

namespace {

// ---- Frames

struct Frames {
  static constexpr int kMost = 200;
  const void* calls[kMost];
  int count = 0;
};

_Unwind_Reason_Code keepFrame(_Unwind_Context* context, void* frames) {
  auto* all = static_cast<Frames*>(frames);
  const auto* call = reinterpret_cast<const void*>(_Unwind_GetIP(context));
  if (!call || all->count == Frames::kMost) return _URC_END_OF_STACK;
  all->calls[all->count++] = call;
  return _URC_NO_REASON;
}

// From `place` on: in a signal handler, those before it are the handler's own.
Frames framesFrom(const void* place) {
  Frames frames;
  _Unwind_Backtrace(keepFrame, &frames);
  const void** end = frames.calls + frames.count;
  const void** first = place ? std::find(frames.calls, end, place) : end;
  if (first != end)
    frames.count = static_cast<int>(std::copy(first, end, frames.calls) - frames.calls);
  return frames;
}

std::string textOf(const void* call) {
  Dl_info info = {};
  dladdr(call, &info);
  char* plain =
      info.dli_sname ? abi::__cxa_demangle(info.dli_sname, nullptr, nullptr, nullptr) : nullptr;
  const char* name = plain ? plain : info.dli_sname ? info.dli_sname : "NULL";
  char addresses[2][24];
  snprintf(addresses[0], sizeof(addresses[0]), "%p", call);
  snprintf(addresses[1], sizeof(addresses[1]), "%p", info.dli_fbase);
  const std::string text = std::string(addresses[0]) + "\t" + name + " (" +
                           (info.dli_fname ? info.dli_fname : "NULL") + ":" + addresses[1] + ")\n";
  free(plain);
  return text;
}

// Without the heap and without names.
void writePlainly(int file, const Frames& frames) {
  for (int i = 0; i < frames.count; i++) {
    char line[24];
    const int length = snprintf(line, sizeof(line), "%p\n", frames.calls[i]);
    if (write(file, line, static_cast<size_t>(length)) < 0) return;
  }
}

// ---- Threads of a process, as the system sees them

void printThreads(FILE* stream, pid_t process) {
  const std::string folder = "/proc/" + std::to_string(process) + "/task/";
  DIR* tasks = opendir(folder.c_str());
  if (!tasks) {
    fprintf(stream, "Could not locate process with ID %d. Traceback generation failed.\n", process);
    return;
  }
  while (const dirent* task = readdir(tasks)) {
    const int id = atoi(task->d_name);
    if (id == 0) continue;  // "." and ".."
    fprintf(stream, "\n%sThread %d\n=====================\n", id == process ? "Main " : "",
            id * 4);  // as the toolkit numbers them
    std::ifstream status(folder + task->d_name + "/status");
    for (std::string line; std::getline(status, line);) {
      const bool isTold =
          line.starts_with("Name:") || line.starts_with("Pid:") || line.starts_with("State:");
      if (isTold) fprintf(stream, "%s\n", line.c_str());
    }
  }
  closedir(tasks);
}

// ---- Files

// As plat::LinuxPath, which needs the heap.
int openTrace(const char* path) {
  char name[4096];
  if (strncmp(path, "C:", 2) == 0) path += 2;
  snprintf(name, sizeof(name), "%s", path);
  std::replace(name, name + strlen(name), '\\', '/');
  return open(name, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
}

// Runs in a copy of this process, which never gets back to the process's own work: neither by a guard around it
// nor by an exception. False when it crashed or took too long.
template <class Work>
bool runInCopy(const Work& work) {
  constexpr int kLongest = 500;  // times 10 ms
  const pid_t copy = _Fork();
  if (copy == 0) {
    for (const int number : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) signal(number, SIG_DFL);
    try {
      work();
    } catch (...) { _exit(1); }
    _exit(0);
  }
  if (copy < 0) return false;
  int status = 0;
  for (int i = 0; i < kLongest; i++) {
    const pid_t ended = waitpid(copy, &status, WNOHANG);
    if (ended != 0) return ended < 0 || status == 0;  // the host may have taken the status
    const timespec pause = {0, 10000000};
    nanosleep(&pause, nullptr);
  }
  kill(copy, SIGKILL);
  waitpid(copy, &status, 0);
  return false;
}

struct HeaderTexts {
  const char *release, *productVersion, *productTitle, *trail;
};

template <class Reason>
int32_t writeOnce(const char* path, const void* place, uint32_t thread, const HeaderTexts& texts,
                  const Reason& printReason) {
  const int file = openTrace(path);
  if (file < 0) return 0;
  const pid_t process = getpid();
  const bool isWhole = runInCopy([&] {
    FILE* stream = fdopen(file, "w");
    WriteTraceHeader(stream, nullptr, nullptr, nullptr, btk_builtin_machine_type(),
                     std::to_string(process).c_str(), texts.release, texts.productVersion,
                     texts.productTitle, texts.trail);
    printReason(stream);
    fprintf(stream, "\nThread %u\n=====================\n", thread);
    const Frames frames = framesFrom(place);
    for (int i = 0; i < frames.count; i++) fputs(textOf(frames.calls[i]).c_str(), stream);
    fflush(stream);
    printThreads(stream, process);
    fflush(stream);
  });
  const bool isWritten = isWhole || runInCopy([&] { writePlainly(file, framesFrom(place)); });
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

// Passes over one argument of another type than text. False for a conversion that nobody knows: what follows could
// be read as something that it isn't.
bool skipArgument(char conversion, int longs, va_list arguments) {
  if (strchr("diouxXc", conversion)) {
    if (longs > 0) {
      va_arg(arguments, int64_t);
    } else {
      va_arg(arguments, int);
    }
  } else if (strchr("eEfFgGaA", conversion)) {
    va_arg(arguments, double);
  } else if (strchr("pnS", conversion)) {
    va_arg(arguments, void*);
  } else {
    return false;
  }
  return true;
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
  const pid_t process = id ? static_cast<pid_t>(id) : getpid();
  FILE* stream = fopen(plat::NewPath(file).c_str(), "we");
  if (!stream) return 0;
  WriteTraceHeader(stream, nullptr, "UNRESPONSIVE", datecode, btk_builtin_machine_type(),
                   std::to_string(process).c_str(), nullptr, nullptr, nullptr, nullptr);
  printThreads(stream, process);
  return fclose(stream) == 0;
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
  va_list rest;
  va_copy(rest, arguments);
  while (format && (format = strchr(format, '%'))) {
    format++;
    int longs = 0;
    for (; *format && strchr("-+ #0123456789.*hlLqjzt", *format); format++) {
      if (*format == '*') va_arg(rest, int);
      if (strchr("lLqjzt", *format)) longs++;
    }
    const char conversion = *format;
    if (!conversion) break;
    format++;
    if (conversion == '%') continue;
    if (conversion == 's' && longs == 0) {
      const char* text = va_arg(rest, const char*);
      fprintf(stream, "%s\n", text ? text : "(null)");
    } else if (!skipArgument(conversion == 's' ? 'S' : conversion, longs, rest)) {
      break;
    }
  }
  va_end(rest);
}

char* btk_stack_to_string() {
  std::string text;
  const Frames frames = framesFrom(nullptr);
  for (int i = 0; i < frames.count; i++) text += textOf(frames.calls[i]);
  char* copy = nullptr;
  conv_mbs_copy_alloc(&copy, nullptr, text.c_str(), -1);
  return copy;
}
