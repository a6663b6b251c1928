#include "platform/plat/process.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "platform/plat/env.h"
#include "platform/plat/path.h"
#include "platform/plat/time.h"

extern char** environ;

namespace plat {
namespace {

constexpr int kLongestPause = 50;  // ms; an end is seen this late at most, at 20 looks a second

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

}  // namespace

std::string FindProgram(const std::string& name) {
  const std::string path = ExistingPath(name);
  const std::string found = AlongPath(path);
  if (found.empty() && path.ends_with(".exe")) return AlongPath(path.substr(0, path.size() - 4));
  return found;
}

bool Start(const std::vector<std::string>& arguments, int pipes, Child* child) {
  *child = Child();
  const std::string program = arguments.empty() ? "" : FindProgram(arguments[0]);
  if (program.empty()) {
    errno = ENOENT;
    return false;
  }

  int input[2] = {-1, -1};
  int output[2] = {-1, -1};
  const bool piped = (!(pipes & CHILD_INPUT) || pipe2(input, O_CLOEXEC) == 0) &&
                     (!(pipes & CHILD_OUTPUT) || pipe2(output, O_CLOEXEC) == 0);
  int error = piped ? 0 : errno;
  if (piped) {
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (input[0] >= 0) posix_spawn_file_actions_adddup2(&actions, input[0], STDIN_FILENO);
    if (output[1] >= 0) {
      posix_spawn_file_actions_adddup2(&actions, output[1], STDOUT_FILENO);
      if (pipes & CHILD_ERRORS_TOO) {
        posix_spawn_file_actions_adddup2(&actions, output[1], STDERR_FILENO);
      }
    }
    posix_spawn_file_actions_addclosefrom_np(&actions, 3);

    std::vector<char*> vector;
    for (const std::string& argument : arguments) {
      vector.push_back(const_cast<char*>(argument.c_str()));
    }
    vector.push_back(nullptr);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETPGROUP);  // its own
    error =
        posix_spawn(&child->pid, program.c_str(), &actions, &attributes, vector.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
  }

  CloseEnd(&input[0]);
  CloseEnd(&output[1]);
  if (error != 0) {
    CloseEnd(&input[1]);
    CloseEnd(&output[0]);
    child->pid = -1;
    errno = error;
    return false;
  }
  child->input = input[1];
  child->output = output[0];
  return true;
}

int Wait(const Child& child, int milliseconds) {
  const int64_t end = TickMs() + milliseconds;
  for (int pause = 1;; pause = std::min(2 * pause, kLongestPause)) {
    int status = 0;
    const pid_t ended = waitpid(child.pid, &status, milliseconds < 0 ? 0 : WNOHANG);
    if (ended == child.pid) {
      return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    }
    if (ended < 0 && errno != EINTR) return -1;
    if (milliseconds >= 0 && TickMs() >= end) return -1;
    if (ended == 0) SleepMs(pause);
  }
}

void Kill(const Child& child, int graceMs) {
  if (child.pid <= 0) return;
  kill(-child.pid, SIGTERM);
  const bool ended = Wait(child, graceMs) >= 0;
  kill(-child.pid, SIGKILL);
  if (!ended) Wait(child, -1);
}

void ClosePipes(Child* child) {
  CloseEnd(&child->input);
  CloseEnd(&child->output);
}

int BytesWaiting(int descriptor) {
  int count = 0;
  return ioctl(descriptor, FIONREAD, &count) == 0 ? count : -1;
}

}  // namespace plat
