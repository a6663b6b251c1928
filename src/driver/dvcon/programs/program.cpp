#include "driver/dvcon/programs/program.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <signal.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <memory>

#include "driver/dvcon/progress.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/error.h"
#include "platform/plat/pipe_signal.h"
#include "platform/plat/time.h"

namespace {

// How often to check whether a program has ended, in milliseconds. The end of its output isn't
// enough, because its own child processes may keep that open.
constexpr int kLookMs = 100;
constexpr int kGraceMs = 1000;  // between the request to end and the signal
constexpr int kConnectMs = 60000;

std::vector<std::unique_ptr<dvconChildProgram>> programs;

// Process ids of the running programs, for signal handlers. `owner` is the process that has started
// them: if the host (the CAD program) forks, the new process has the same handlers, but no
// programs.
std::atomic<pid_t> running[8];
std::atomic<pid_t> owner;

void noteRunning(pid_t before, pid_t now) {
  for (std::atomic<pid_t>& entry : running) {
    pid_t expected = before;
    if (entry.compare_exchange_strong(expected, now)) return;
  }
}

bool isReadable(int descriptor, int wait) {
  pollfd ready = {descriptor, POLLIN, 0};
  return poll(&ready, 1, wait) > 0;
}

// Returns whether a program has ended. Waits up to `wait` milliseconds for that, and then stores
// its exit status.
bool hasEnded(dvconChildProgram* program, int wait) {
  if (program->exitStatus >= 0) return true;
  program->exitStatus = plat::Wait(program->process, wait);
  if (program->exitStatus < 0) return false;
  noteRunning(program->process.pid, 0);
  return true;
}

// Waits until the program has printed something. Returns 1 if there is something to read, 0 if
// nothing came for `wait` milliseconds, and -1 if the program has ended.
int waitForOutput(dvconChildProgram* program, int wait) {
  const int64_t end = plat::TickMs() + wait;
  while (!isReadable(program->output, kLookMs)) {
    if (hasEnded(program, 0)) return isReadable(program->output, 0) ? 1 : -1;
    if (wait > 0 && plat::TickMs() >= end) return 0;
  }
  return 1;
}

// Reads what the program has printed into its buffer. Returns 1 on success, 0 if nothing came for
// `wait` milliseconds, and -1 if the program has ended.
int fill(dvconChildProgram* program, int wait) {
  int ready = program->state == DVCON_PROGRAM_RUNNING ? waitForOutput(program, wait) : -1;
  program->position = program->count = 0;
  while (ready > 0) {
    const ssize_t count = read(program->output, program->buffer, sizeof program->buffer);
    if (count < 0 && errno == EINTR) continue;
    if (count > 0) {
      program->count = static_cast<int>(count);
      return 1;
    }
    ready = -1;
  }
  return ready;
}

void reportLost(dvconChildProgram* program) {
  program->state = DVCON_PROGRAM_LOST;
  dpgError(13019, 3, "Lost connection or program aborted\n");
}

// Waits until the program connects to the socket `listener`. Returns the connection, or -1 if the
// program has ended or doesn't connect in time.
int acceptProgram(int listener, dvconChildProgram* program) {
  const int64_t end = plat::TickMs() + kConnectMs;
  while (!isReadable(listener, kLookMs)) {
    if (hasEnded(program, 0) || plat::TickMs() >= end) return -1;
  }
  return accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
}

}  // namespace

std::string dvconCommandLineJoin(const std::vector<std::string>& arguments) {
  std::string line;
  for (const std::string& argument : arguments) {
    const char* quote = argument.find_first_of(" \t") == std::string::npos ? "" : "\"";
    line += (line.empty() ? "" : " ") + (quote + argument) + quote;
  }
  return line;
}

const char* dvconShellGet() { return "/bin/sh"; }

bool dvconExecutableExists(const char* name) { return !plat::FindProgram(name).empty(); }

dvconChildProgram* dvconProgramFind(const std::string& name) {
  for (const auto& program : programs) {
    if (program->name == name && program->state > 0) return program.get();
  }
  return nullptr;
}

dvconChildProgram* dvconProgramStart(const std::string& name,
                                     const std::vector<std::string>& arguments, int listener) {
  if (dvconChildProgram* known = dvconProgramFind(name)) return known;
  auto program = std::make_unique<dvconChildProgram>();
  const bool exists = !arguments.empty() && !plat::FindProgram(arguments[0]).empty();
  if (exists) {
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_DETAILS, "CmdLine: [%s]\n",
               dvconCommandLineJoin(arguments).c_str());
  }
  // Even a program that will use a socket gets pipes. Otherwise it would print to our standard
  // output, which may be the connection to the parent process.
  const bool started =
      exists &&
      plat::Start(arguments, plat::CHILD_INPUT | plat::CHILD_OUTPUT | plat::CHILD_ERRORS_TOO,
                  &program->process, {.keepsStatus = true});
  if (started) {
    owner = getpid();
    noteRunning(0, program->process.pid);
    program->input = program->process.input;
    program->output = program->process.output;
  } else if (exists) {
    dpgError(13017, 1, "Failed to execute program [%s]\n", arguments[0].c_str());
  }
  if (listener >= 0) {
    if (started) program->input = program->output = acceptProgram(listener, program.get());
    close(listener);
  }
  if (!started) return nullptr;
  program->name = name;
  programs.insert(programs.begin(), std::move(program));
  if (programs.front()->output >= 0) return programs.front().get();
  dpgError(13018, 1, "Failed to connect to child process\n");
  dvconProgramClose(programs.front().get());
  return nullptr;
}

void dvconProgramClose(dvconChildProgram* program) {
  if (program->state == DVCON_PROGRAM_RUNNING && program->input >= 0) {
    const plat::PipeSignalHeld held;
    if (write(program->input, "X\n", 2) < 0) program->state = DVCON_PROGRAM_LOST;
  }
  if (program->input == program->output) {
    shutdown(program->input, SHUT_WR);  // tells the program that no more input will come
  } else {
    close(program->process.input);
    program->process.input = -1;
  }
  // Reads on for a while, because the program may have to finish a line before it notices that it
  // must end.
  const int64_t end = plat::TickMs() + kGraceMs;
  while (plat::TickMs() < end && fill(program, kLookMs) >= 0) {}
  if (!hasEnded(program, static_cast<int>(std::max<int64_t>(end - plat::TickMs(), 0)))) {
    plat::Kill(program->process, kGraceMs);
    noteRunning(program->process.pid, 0);
  }
  if (program->output >= 0 && program->output != program->process.output) close(program->output);
  plat::ClosePipes(&program->process);
  std::erase_if(programs, [=](const auto& entry) { return entry.get() == program; });
}

bool dvconProgramFill(dvconChildProgram* program) {
  if (fill(program, 0) > 0) return true;
  reportLost(program);
  return false;
}

int dvconProgramBytesAvailable(const dvconChildProgram* program) {
  if (program->position < program->count) return program->count - program->position;
  int waiting = 0;
  const bool isThere =
      program->state == DVCON_PROGRAM_RUNNING && ioctl(program->output, FIONREAD, &waiting) == 0;
  return isThere ? waiting : -1;
}

int dvconProgramReadLine(dvconChildProgram* program, char* line, int size, int wait) {
  int length = 0;
  while (length < size - 1) {
    if (program->position == program->count) {
      const int filled = fill(program, wait);
      if (filled == 0 && length == 0) return -2;
      if (filled < 0 && length == 0) {
        reportLost(program);
        return -1;
      }
      if (filled <= 0) break;
    }
    char byte = program->buffer[program->position];
    const bool beginsNext = byte == '\1' && length > 0;
    if (beginsNext) {
      byte = '\n';
    } else {
      program->position++;
    }
    if (byte == '\n' && length > 0 && line[length - 1] == '\r') length--;
    line[length++] = byte;
    if (byte == '\n') break;
  }
  line[length] = 0;
  return length;
}

bool dvconProgramFollow(dvconChildProgram* program, int32_t patience,
                        const std::function<bool(const std::string& line)>& useLine) {
  constexpr int64_t kMostBytes = 100'000'000;
  const int64_t longest = int64_t{patience} * 10;
  const int64_t begin = plat::TickMs();
  const auto refuse = [program](const std::string& reason) {
    dpgError(13056, 1, "Program \"%s\" %s and is ended\n", program->name.c_str(), reason.c_str());
    return false;
  };
  int64_t bytes = 0;
  char line[2048];
  for (;;) {
    const int length = dvconProgramReadLine(program, line, sizeof line, patience * 1000);
    // A program that has closed its output, because it writes into a log of its own, still works.
    if (length == -1 && hasEnded(program, patience > 0 ? patience * 1000 : -1)) return true;
    if (length < 0) return refuse("was silent for " + std::to_string(patience) + " seconds");
    bytes += length;
    if (bytes > kMostBytes) return refuse("prints without end");
    if (patience > 0 && plat::TickMs() - begin > longest * 1000) {
      return refuse("still prints after " + std::to_string(longest) + " seconds");
    }
    dvconProgressUpdate();
    if (!useLine(std::string(line, static_cast<size_t>(length)))) return true;
  }
}

int dvconProgramWait(dvconChildProgram* program, int wait) {
  hasEnded(program, wait);
  return program->exitStatus;
}

bool dvconProgramWrite(dvconChildProgram* program, const std::string& bytes) {
  const plat::PipeSignalHeld held;
  for (size_t done = 0; done < bytes.size();) {
    const ssize_t count = write(program->input, bytes.data() + done, bytes.size() - done);
    if (count > 0) done += static_cast<size_t>(count);
    if (count < 0 && errno != EINTR) {
      dpgError(13045, 1, "dvconProgramWrite Failed to write message to pipe\n");
      return false;
    }
  }
  return true;
}

bool dvconProgramCommand(dvconChildProgram* program, char letter, const char* text) {
  return dvconProgramWrite(program, letter + std::string(text ? text : "") + "\n");
}

bool dvconProgramWriteLine(dvconChildProgram* program, const char* text) {
  return dvconProgramWrite(program, text + std::string("\n"));
}

int dvconListenSocketOpen(int* listener) {
  constexpr int kFirstPort = 8000, kLastPort = 8999;
  *listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  if (*listener < 0) return dpgError(13012, 1, "Failed to create socket\n");
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  for (int port = kFirstPort; port <= kLastPort; port++) {
    address.sin_port = htons(static_cast<uint16_t>(port));
    if (bind(*listener, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) continue;
    if (listen(*listener, 1) == 0) return port;
    break;  // another process listens on this port, and the socket can't be bound again
  }
  close(*listener);
  *listener = -1;
  return dpgError(13013, 1, "Failed to open socket\n");
}

void dvconProgramsKill() {
  if (getpid() != owner) return;
  for (const std::atomic<pid_t>& entry : running) {
    if (const pid_t program = entry; program > 0) kill(-program, SIGTERM);
  }
}
