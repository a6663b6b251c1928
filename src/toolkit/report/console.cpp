/*
 * Prints formatted text to the standard streams, or to files or a debugger in their place.
 * printStandard chooses the target anew for each call. The msg_ functions first format the whole
 * text and then pass it on in a single call, as an argument of "%s", so percent signs in it aren't
 * interpreted again. A redirected file is opened by the first output that needs it, under the lock
 * `opening`, and its stream is then kept, so later changes of the name have no effect.
 */
#include "toolkit/report/console.h"

#include <atomic>
#include <mutex>
#include <string>

#include "platform/plat/file.h"
#include "platform/plat/module.h"
#include "toolkit/files/stream.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/fork_lock.h"
#include "toolkit/report/formatted.h"
#include "toolkit/runtime/arguments.h"
#include "toolkit/runtime/print.h"
#include "toolkit/runtime/streams.h"
#include "toolkit/runtime/system_calls.h"
#include "toolkit/runtime/table.h"
#include "toolkit/runtime/text.h"

namespace {

// ---- Redirected output

struct Redirected {
  char name[4096];
  FILE* stream = nullptr;

  // Stores the full path, so that a later change of the current folder doesn't matter. If there is
  // none, the name becomes empty instead of keeping the previous one.
  void rename(const char* next) {
    if (next && !btk_fullpath(name, next, sizeof(name))) name[0] = 0;
  }
};

constinit std::atomic<int32_t> isRedirected{0};
// These default names are relative: the folder that is current at the first output decides where
// the files go.
constinit Redirected output{"std.out"};
constinit Redirected errors{"std.err"};
constinit btkForkLock opening;

// Returns the stream for redirected output. If both outputs go to the same file, they share a
// stream, so their texts follow one another.
FILE* openRedirected(Redirected* wanted) {
  const std::lock_guard guard(opening);
  const Redirected& other = wanted == &output ? errors : output;
  // Opening the same file a second time with "w" would erase what the other output has written,
  // and the two streams would overwrite each other's text.
  if (!wanted->stream && other.stream && plat::SameFile(other.name, wanted->name)) {
    wanted->stream = other.stream;
  }
  // After a failure `stream` remains null, so the next output tries again, possibly with a new
  // name.
  if (!wanted->stream) wanted->stream = btk_fopen(wanted->name, "w");
  return wanted->stream;
}

__attribute__((destructor)) void closeRedirected() {
  if (plat::IsProcessExiting()) return;  // other threads may still print
  if (output.stream) fclose(output.stream);
  // A shared stream may be closed only once.
  if (errors.stream && errors.stream != output.stream) fclose(errors.stream);
}

// ---- Selecting the output

int printForDebugger(const char* format, va_list arguments) {
  char text[4096];
  const int length = btk_vsnprintf(text, sizeof(text), format, arguments);
  if (length >= 0) OutputDebugString_AW(text);
  return length;
}

int printStandard(Redirected* redirected, FILE* stream, const char* format, va_list arguments) {
  // Redirection takes precedence over a debugger. In both cases `stream` isn't used.
  if (isRedirected) {
    FILE* file = openRedirected(redirected);
    return file ? btk_vfprintf(file, format, arguments) : -1;
  }
  if (win::IsDebuggerPresent()) return printForDebugger(format, arguments);
  return btk_vfprintf(stream, format, arguments);
}

// Compares the stream itself, so that stderr_printf with any other stream, even standard output,
// writes directly to it.
int printTo(FILE* stream, const char* format, va_list arguments) {
  if (stream == btk_stderr()) return printStandard(&errors, stream, format, arguments);
  return btk_vfprintf(stream, format, arguments);
}

// Returns the length of the formatted text, whether or not printing succeeds.
int printMessage(const char* format, va_list arguments) {
  const auto text = btkFormatted(format, arguments);
  if (!text) return 0;
  stdout_printf("%s", text->c_str());
  return static_cast<int>(text->size());
}

// ---- Printing in a single call

std::string pieceOf(const char* format, va_list arguments) {
  constexpr size_t kMost = 1023;
  std::string text = btkFormatted(format, arguments).value_or("");
  btkCut(&text, kMost);
  return text;
}

int printPiece(FILE* stream, const char* format, va_list arguments) {
  return stderr_printf(stream ? stream : btk_stderr(), "%s", pieceOf(format, arguments).c_str());
}
int printPortable(pfa* stream, const char* format, va_list arguments) {
  return pfa_fputs(stream ? stream : pfa_stderr(), pieceOf(format, arguments).c_str());
}

}  // namespace

int stdout_printf(const char* format, ...) {
  BTK_WITH_ARGUMENTS(printStandard(&output, btk_stdout(), format, arguments))
}
int stderr_printf(FILE* stream, const char* format, ...) {
  BTK_WITH_ARGUMENTS(printTo(stream, format, arguments))
}
int msg_printf(const char* format, ...) { BTK_WITH_ARGUMENTS(printMessage(format, arguments)) }
int msg_fprintf(FILE* stream, const char* format, ...) {
  BTK_WITH_ARGUMENTS(printPiece(stream, format, arguments))
}
int msg_pfa_printf(pfa* stream, const char* format, ...) {
  BTK_WITH_ARGUMENTS(printPortable(stream, format, arguments))
}

void print_routine_error(const char* routine, const char* message) {
  stdout_printf("%s:  %s\n", routine, message);
}

int print_int_list(pfa* stream, const char* label, const int32_t* values, int32_t count) {
  msg_pfa_printf(stream, "%s[", label);
  for (int32_t i = 0; i < count; i++) msg_pfa_printf(stream, "%s%d", i ? ", " : "", values[i]);
  // The result is the status of this last piece alone.
  return msg_pfa_printf(stream, "]\n");
}

void print_int_xarray(pfa* stream, const char* label, const int32_t* array) {
  msg_pfa_printf(stream, "%s", label);
  if (!array) {
    msg_pfa_printf(stream, "<NULL>\n");
    return;
  }
  // `size` stays 0 if the check below fails, which leads to "<INVALID>" just like a wrong element
  // size, for example 8 for 64-bit numbers.
  int32_t size = 0, growth, count = 0, maximum;
  // The check comes first, because xar_params may only be asked about a real array.
  if (xar_check_tail(&array) == 0) xar_params(&array, &size, &growth, &count, &maximum);
  if (size != sizeof(*array)) {
    msg_pfa_printf(stream, "<INVALID>\n");
    return;
  }
  print_int_list(stream, "", array, count);
}

// The caller must provide enough room, as no size is passed: the label, two brackets, the final 0
// and up to 13 bytes for each number, as in ", -2147483648". `text` moves along to the end of what
// has been written.
int format_int_list(char* text, const char* label, const int32_t* values, int32_t count) {
  text += btk_sprintf(text, "%s[", label);
  for (int32_t i = 0; i < count; i++) text += btk_sprintf(text, "%s%d", i ? ", " : "", values[i]);
  btk_sprintf(text, "]");
  return 0;
}

void set_output_redirection(int32_t on) { isRedirected = on; }
void redirect_stdout(const char* name) {
  // The name is set before redirection is switched on, so that output from another thread doesn't
  // open the file under the old name in between.
  output.rename(name);
  isRedirected = 1;
}
void redirect_stderr(const char* name) {
  errors.rename(name);
  isRedirected = 1;
}
