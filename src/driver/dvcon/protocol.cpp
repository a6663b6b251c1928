#include "driver/dvcon/protocol.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <string_view>
#include <utility>

#include "driver/dvcon/state.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "platform/plat/pipe_signal.h"
#include "platform/plat/process.h"

namespace {

// How long to wait, in milliseconds, for the rest of a line from the parent process that doesn't
// end with "\n". If nothing comes, the line counts as complete. A shorter time would cut the lines
// of a slow parent process. A longer time would delay the requests of one that never sends "\n".
constexpr int kUnendedLineMs = 1000;
constexpr int kUnendedLastLineMs = 10000;  // if the parent has ended its lines before
constexpr char kPadding[] = "<!>";         // some servers send it between their lines

struct LineBuffer {
  char bytes[1024];
  int position = 0;
  int count = 0;
  bool parentEndsLines = false;  // it has sent a "\n" before
};
LineBuffer buffer;

void waitFor(int descriptor, short event) {
  pollfd ready = {descriptor, event, 0};
  poll(&ready, 1, -1);
}

// What this process does for its parent process. Handlers of signals change it, too.
enum Activity : int {
  BUSY,    // with a request
  IDLE,    // between two requests
  ENDING,  // a signal has asked it to end while it was idle
};
std::atomic<int> activity = BUSY;
int wakeUp = -1;  // an eventfd to which the handler of the signal writes

bool change(int from, int to) { return activity.compare_exchange_strong(from, to); }

// Waits until there is something to read from the parent process. Returns false if a signal has
// asked this process to end.
bool waitForParent() {
  if (wakeUp < 0) wakeUp = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
  dvconIdleBegin();
  pollfd ready[] = {{dvconRunState.input, POLLIN, 0}, {wakeUp, POLLIN, 0}};
  while (activity == IDLE && poll(ready, 2, -1) < 0 && errno == EINTR) continue;
  return activity != ENDING;
}

// Returns whether a line without "\n" is complete. Waits a while to see if the parent process sends
// more of it.
bool isWhole(std::string_view line) {
  if (line == "$EXIT$") return true;
  pollfd ready = {dvconRunState.input, POLLIN, 0};
  return poll(&ready, 1, buffer.parentEndsLines ? kUnendedLastLineMs : kUnendedLineMs) == 0;
}

int parentOutput = -1;  // the original standard output, while libraries print to standard error

// Makes everything that is printed go to standard error. Standard output is the connection to the
// parent process, which would take text that a library prints for an answer.
void keepPrintedTextFromParent() {
  fflush(stdout);
  parentOutput = fcntl(STDOUT_FILENO, F_DUPFD_CLOEXEC, STDERR_FILENO + 1);
  if (parentOutput < 0) return;
  dup2(STDERR_FILENO, STDOUT_FILENO);
  dvconRunState.output = parentOutput;
}
void giveStandardOutputBack() {
  if (parentOutput < 0) return;
  fflush(stdout);
  dup2(parentOutput, STDOUT_FILENO);
  close(parentOutput);
  parentOutput = -1;
}

std::string oneLine(std::string text) {
  while (text.ends_with('\n')) text.pop_back();
  for (char& byte : text) {
    if (static_cast<unsigned char>(byte) < ' ') byte = ' ';
  }
  return text;
}

}  // namespace

int32_t dvconCommsGet() { return dvconRunState.channel; }

void dvconCommsClose() {
  if (dvconRunState.channel == DVCON_CHANNEL_SOCKET) close(dvconRunState.input);
  giveStandardOutputBack();
  dvconRunState.channel = DVCON_CHANNEL_NONE;
  dvconRunState.input = STDIN_FILENO;
  dvconRunState.output = STDOUT_FILENO;
  buffer = LineBuffer();
  activity = BUSY;
  if (wakeUp >= 0) close(std::exchange(wakeUp, -1));
}

void dvconSocketClose() {
  if (dvconRunState.channel == DVCON_CHANNEL_SOCKET) dvconCommsClose();
}

void dvconCommsPipeSet() {
  dvconCommsClose();
  dvconRunState.channel = DVCON_CHANNEL_PIPES;
  keepPrintedTextFromParent();
}

int dvconChildRead(char* bytes, int size) {
  while (true) {
    if (!waitForParent()) {
      dpgPrint("A signal has asked this process to end\n");
      return -1;
    }
    const ssize_t count = read(dvconRunState.input, bytes, static_cast<size_t>(size));
    if (count > 0) return static_cast<int>(count);
    if (count < 0 && (errno == EINTR || errno == EAGAIN)) continue;
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_LINES,
               "dvconChildRead - read bailed out %d %d\n", static_cast<int>(count),
               count < 0 ? errno : 0);
    dpgWarning(1, "Child lost connection to Parent\n");
    return -1;
  }
}

void dvconIdleBegin() { change(BUSY, IDLE); }
bool dvconIdleEnd() { return change(IDLE, BUSY) || activity == BUSY; }

bool dvconIdleInterrupt() {
  if (!change(IDLE, ENDING)) return false;
  const int error = errno;
  if (wakeUp >= 0) eventfd_write(wakeUp, 1);
  errno = error;
  return true;
}

int dvconChildReadLine(char* line, int size) {
  int length = 0;
  while (length < size - 1) {
    if (buffer.position == buffer.count) {
      const bool mayBeWhole = length > 0 && dvconRunState.runMode == DVF_RUN_WORKER;
      if (mayBeWhole && isWhole({line, static_cast<size_t>(length)})) break;
      buffer.position = buffer.count = 0;
      const int count = dvconChildRead(buffer.bytes, sizeof buffer.bytes);
      if (count < 0) return -1;
      buffer.count = count;
    }
    const char byte = buffer.bytes[buffer.position++];
    if (byte == '\n' && length > 0 && line[length - 1] == '\r') --length;
    line[length++] = byte;
    if (std::string_view(line, static_cast<size_t>(length)) == kPadding) length = 0;
    if (byte == '\n') {
      buffer.parentEndsLines = true;
      break;
    }
  }
  line[length] = 0;
  if (dpgMonitorIsOn(dvconProgramState.module, DVCON_MONITOR_LINES)) {
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_LINES,
               "dvconChildReadLine returning %d [%s]\n", length,
               dvconPasswordMask(line, static_cast<size_t>(length)).c_str());
  }
  return length;
}

void dvconChildWrite(const char* bytes, int length) {
  if (dpgMonitorIsOn(dvconProgramState.module, DVCON_MONITOR_LINES)) {
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_LINES, "dvconChildWrite %d [%s]\n", length,
               dvconPasswordMask(bytes, static_cast<size_t>(length)).c_str());
  }
  const plat::PipeSignalHeld held;
  int done = 0;
  while (done < length) {
    const ssize_t count =
        write(dvconRunState.output, bytes + done, static_cast<size_t>(length - done));
    if (count >= 0) {
      done += static_cast<int>(count);
    } else if (errno == EAGAIN) {
      waitFor(dvconRunState.output, POLLOUT);
    } else if (errno != EINTR) {
      dpgFatal(dvconRunState.channel == DVCON_CHANNEL_SOCKET ? "Lost connection to Parent\n"
                                                             : "Failed to write to pipe\n");
    }
  }
}

int dvconChildBytesAvailable() { return plat::BytesWaiting(dvconRunState.input); }

int32_t dvconServerTypeGet() { return dvconRunState.serverType; }
int32_t dvconServerVersionGet() { return dvconRunState.serverVersion; }

int dvconServerMessageSend(int length, const char* text) {
  if (dvconRunState.serverType == DVF_SERVER_NONE) return -1;
  dvconChildWrite(text, length);
  return 0;
}

void dvconServerTell(const std::string& text) {
  const std::string line = "$MSG$ " + oneLine(text) + "\n";
  dvconServerMessageSend(static_cast<int>(line.size()), line.c_str());
}

void dvconServerLineSend(const std::string& line) {
  std::string sent = oneLine(line);
  if (dvconRunState.serverVersion >= DVCON_LINE_SERVER_VERSION) sent += '\n';
  dvconChildWrite(sent.c_str(), static_cast<int>(sent.size()));
}

std::string dvconPasswordMask(const char* text, size_t length) {
  constexpr char kPassword[] = ":passwd:";
  const std::string shown(text, length);
  for (const std::string& form : {shown, dvconDecoded(shown, false)}) {
    const size_t marker = form.find(kPassword);
    if (marker != std::string::npos) return form.substr(0, marker + strlen(kPassword)) + "***";
  }
  return shown;
}
