#include "platform/plat/process.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "platform/plat/env.h"
#include "platform/plat/file.h"
#include "platform/plat/path.h"
#include "platform/plat/time.h"

extern "C" {
#include <sys/pidfd.h>  // the header itself lacks extern "C"
}

namespace plat {
namespace {

constexpr int kLongestPause = 50;  // ms between two looks, so ends are noticed this late at most

bool IsProgram(const std::string& path) {
  struct stat info;
  return stat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode) && access(path.c_str(), X_OK) == 0;
}

std::string AlongPath(const std::string& name) {
  if (name.find('/') != std::string::npos) return IsProgram(name) ? name : "";
  for (const std::string& folder : PathList()) {
    const std::string path = folder + "/" + name;
    if (IsProgram(path)) return path;
  }
  return "";
}

void CloseEnd(int* descriptor) {
  if (*descriptor >= 0) close(*descriptor);
  *descriptor = -1;
}

std::vector<char*> Pointers(const std::vector<std::string>& texts) {
  std::vector<char*> pointers;
  for (const std::string& text : texts) pointers.push_back(const_cast<char*>(text.c_str()));
  pointers.push_back(nullptr);
  return pointers;
}

// Copies of the descriptors that a new program gets as its standard streams. The copies have
// numbers above 2, so connecting one standard stream can't close the descriptor that another one
// needs.
class Streams {
 public:
  explicit Streams(const std::array<int, 3>& given) {
    for (size_t i = 0; i < given.size(); i++) {
      if (given[i] < 0) continue;
      copies_[i] = fcntl(given[i], F_DUPFD_CLOEXEC, 3);
      if (copies_[i] < 0) error_ = errno;
    }
  }
  ~Streams() {
    for (int& copy : copies_) CloseEnd(&copy);
  }
  Streams(const Streams&) = delete;
  Streams& operator=(const Streams&) = delete;

  int Error() const { return error_; }
  void Give(posix_spawn_file_actions_t* actions) const {
    for (int i = 0; i < 3; i++) {
      if (copies_[i] >= 0) posix_spawn_file_actions_adddup2(actions, copies_[i], i);
    }
    posix_spawn_file_actions_addclosefrom_np(actions, 3);
  }

 private:
  std::array<int, 3> copies_ = {-1, -1, -1};
  int error_ = 0;
};

int StatusOf(int status) {
  return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

// ---- Programs whose status the host would take
//
// A host that waits for all its children also takes the exit status of ours. Then a copy of this
// process starts the program and waits for it. The two are connected by a pair of sockets. The copy
// sends three numbers: an errno value (0: the program was started), the program's process id, and
// the status that waitpid() has returned. After the second one it waits for a number from this
// process: until then the program stays a zombie when it ends, so its id can't pass to another one.

bool HostMayTakeStatus() {
  struct sigaction host;
  return HostDropsStatus() ||
         (sigaction(SIGCHLD, nullptr, &host) == 0 && host.sa_handler != SIG_DFL);
}

void Tell(int report, int number) {
  while (send(report, &number, sizeof number, MSG_NOSIGNAL) < 0 && errno == EINTR) {}
}

// Returns the next number that the other process has sent, or `missing` when that has ended.
int Told(int report, int missing) {
  int number;
  ssize_t count;
  while ((count = read(report, &number, sizeof number)) < 0 && errno == EINTR) {}
  return count == sizeof number ? number : missing;
}

// Runs in the forked copy of this process: starts the program, waits for it and reports its exit
// status. After a fork, only system calls are safe here. All signals are blocked, since signals to
// the process group are meant for the program.
template <class Run>
[[noreturn]] void Watch(const Run& run, bool ownGroup, int report) {
  signal(SIGCHLD, SIG_DFL);
  if (ownGroup) setpgid(0, 0);
  pid_t program = -1;
  const int error = run(&program);
  Tell(report, error);
  if (error != 0) _exit(1);
  // This copy of the host's process only waits for the program from here on. Close its standard
  // streams: whoever reads the program's output would otherwise wait until the copy ends, too.
  dup2(report, 0);
  close_range(1, ~0U, 0);
  Tell(0, program);
  Told(0, 0);
  int status = 0;
  while (waitpid(program, &status, 0) < 0 && errno == EINTR) {}
  Tell(0, status);
  _exit(StatusOf(status));
}

template <class Run>
int RunWatched(const Run& run, bool ownGroup, int report, pid_t* pid) {
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_SETMASK, &all, &before);
  *pid = _Fork();
  if (*pid == 0) Watch(run, ownGroup, report);
  const int error = *pid < 0 ? errno : 0;
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  return error;
}

// Starts a program. Returns 0, or an errno value when it can't be started or the system can't run
// the file. If `report` isn't -1, a copy of this process starts the program and writes its status
// to that descriptor.
int Spawn(const std::vector<std::string>& arguments, const Surroundings& surroundings, int report,
          pid_t* pid) {
  if (arguments.empty()) return ENOENT;
  std::string program = FindProgram(surroundings.program ? surroundings.program : arguments[0]);
  if (program.empty()) return ENOENT;
  const Streams streams(surroundings.streams);
  if (streams.Error() != 0) return streams.Error();

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  if (surroundings.folder) {
    if (program[0] != '/') program = GetCwd() + "/" + program;
    posix_spawn_file_actions_addchdir_np(&actions, ExistingPath(surroundings.folder).c_str());
  }
  streams.Give(&actions);

  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  sigset_t signals;
  sigemptyset(&signals);
  posix_spawnattr_setsigmask(&attributes, &signals);
  sigfillset(&signals);
  posix_spawnattr_setsigdefault(&attributes, &signals);
  const int group = surroundings.ownGroup && report < 0 ? POSIX_SPAWN_SETPGROUP : 0;
  posix_spawnattr_setflags(
      &attributes, static_cast<short>(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | group));

  const std::vector<std::string> environment =
      surroundings.environment ? *surroundings.environment : Environment();
  const std::vector<char*> words = Pointers(arguments), variables = Pointers(environment);
  const auto run = [&](pid_t* id) {
    return posix_spawn(id, program.c_str(), &actions, &attributes, words.data(), variables.data());
  };
  const int error = report < 0 ? run(pid) : RunWatched(run, surroundings.ownGroup, report, pid);
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&actions);
  return error;
}

}  // namespace

std::string FindProgram(const std::string& name) {
  const std::string path = ExistingPath(name);
  const std::string found = AlongPath(path);
  if (found.empty() && path.ends_with(".exe")) return AlongPath(path.substr(0, path.size() - 4));
  return found;
}

bool Start(const std::vector<std::string>& arguments, int pipes, Child* child,
           const Surroundings& surroundings) {
  *child = Child();
  int input[2] = {-1, -1};
  int output[2] = {-1, -1};
  int report[2] = {-1, -1};
  bool isWatched = surroundings.keepsStatus && HostMayTakeStatus();
  const bool piped =
      (!(pipes & CHILD_INPUT) || pipe2(input, O_CLOEXEC) == 0) &&
      (!(pipes & CHILD_OUTPUT) || pipe2(output, O_CLOEXEC) == 0) &&
      (!isWatched || socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, report) == 0);
  int error = piped ? 0 : errno;
  if (piped) {
    Surroundings own = surroundings;
    if (pipes & CHILD_INPUT) own.streams[0] = input[0];
    if (pipes & CHILD_OUTPUT) own.streams[1] = output[1];
    if (pipes & CHILD_ERRORS_TOO) own.streams[2] = output[1];
    error = Spawn(arguments, own, report[1], &child->pid);
    if (error != 0 && isWatched) {  // a large host may not have enough memory for a copy of itself
      isWatched = false;
      error = Spawn(arguments, own, -1, &child->pid);
    }
  }

  CloseEnd(&input[0]);
  CloseEnd(&output[1]);
  CloseEnd(&report[1]);
  if (error == 0 && isWatched) {
    error = Told(report[0], ECHILD);
    if (error != 0) waitpid(child->pid, nullptr, 0);
  }
  if (error == 0 && isWatched) {
    child->program = Told(report[0], -1);
    child->programDescriptor = pidfd_open(child->program, 0);
    Tell(report[0], 0);
  }
  if (error != 0) {
    CloseEnd(&input[1]);
    CloseEnd(&output[0]);
    CloseEnd(&report[0]);
    child->pid = -1;
    errno = error;
    return false;
  }
  child->input = input[1];
  child->output = output[0];
  child->report = report[0];
  return true;
}

bool HostDropsStatus() {
  struct sigaction host;
  return sigaction(SIGCHLD, nullptr, &host) == 0 &&
         (host.sa_handler == SIG_IGN || (host.sa_flags & SA_NOCLDWAIT) != 0);
}

int Wait(const Child& child, int milliseconds) {
  const int64_t end = TickMs() + milliseconds;
  for (int pause = 1;; pause = std::min(2 * pause, kLongestPause)) {
    int status = 0;
    const pid_t ended = waitpid(child.pid, &status, milliseconds < 0 ? 0 : WNOHANG);
    if (ended == child.pid) return StatusOf(status);
    if (ended < 0 && errno != EINTR) {
      const int reported = child.report < 0 ? -1 : ReportedStatus(child.report);
      return reported < 0 ? STATUS_LOST : StatusOf(reported);
    }
    if (milliseconds >= 0 && TickMs() >= end) return -1;
    if (ended == 0) SleepMs(pause);
  }
}

int ReportedStatus(int report) { return Told(report, -1); }

void Kill(const Child& child, int graceMs) {
  siginfo_t state;
  const bool isOurs = child.pid > 0 && waitid(P_PID, static_cast<id_t>(child.pid), &state,
                                              WEXITED | WNOHANG | WNOWAIT) == 0;
  if (!isOurs) return;
  const pid_t all = getpgid(child.pid) == child.pid ? -child.pid : child.pid;
  kill(all, SIGTERM);
  const bool ended = Wait(child, graceMs) >= 0;
  if (!ended || all < 0) kill(all, SIGKILL);
  if (!ended) Wait(child, -1);
}

void ClosePipes(Child* child) {
  CloseEnd(&child->input);
  CloseEnd(&child->output);
  CloseEnd(&child->report);
  CloseEnd(&child->programDescriptor);
}

int BytesWaiting(int descriptor) {
  int count = 0;
  return ioctl(descriptor, FIONREAD, &count) == 0 ? count : -1;
}

}  // namespace plat
