#include "tools/contents/run.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string_view>

namespace {

// Reads the messages of the CAD program and shows them. The plug-in, which runs in that program,
// begins a line for each stage of its work, such as "Loading frame.asm : ", and ends it with
// "COMPLETE". Other messages may appear in between.
class Follower {
 public:
  void take(char c) {
    if (c == '\n') {
      endLine();
    } else if (c == '\b') {
      line_.clear();  // the percentage printed before is outdated
      return;
    } else {
      line_ += c;
      if (!line_.ends_with(" : ") || !isStage(withoutStamp(line_))) return;
      stage_ = line_.substr(0, line_.size() - 3);
      stageStart_ = Clock::now();
      shownTimes_ = 0;
      isStageKept_ = false;
      showStage(stage_);
    }
    line_.clear();
  }

  // Shows how long the current stage has taken: every second on a terminal, otherwise every minute.
  void showTime() {
    const auto seconds =
        std::chrono::duration_cast<std::chrono::seconds>(Clock::now() - stageStart_).count();
    const auto times = isTerminal_ ? seconds : seconds / 60;
    if (stage_.empty() || times == shownTimes_) return;
    shownTimes_ = times;
    showStage(stage_ + ", " + std::to_string(seconds) + " s");
  }

  Run finish() {
    if (!line_.empty()) endLine();
    clearStage();
    return run_;
  }

 private:
  using Clock = std::chrono::steady_clock;

  static bool isStage(std::string_view line) {
    for (const char* start : {"Loading ", "Processing ", "Generating "}) {
      if (line.starts_with(start)) return true;
    }
    return false;
  }

  // Returns the line without the time at its beginning, such as "[0.125] ". Some options of the
  // plug-in add such times.
  static std::string_view withoutStamp(std::string_view line) {
    const size_t end = line.starts_with('[') ? line.find("] ") : std::string_view::npos;
    return end == std::string_view::npos ? line : line.substr(end + 2);
  }

  // Shows the current stage. On a terminal this is one line that is overwritten and cut off at the
  // edge of the screen; otherwise each stage gets a line of its own.
  void showStage(const std::string& stage) {
    fprintf(stderr, isTerminal_ ? "\r\033[K\033[?7l%s\033[?7h" : "%s\n", stage.c_str());
  }
  void clearStage() const {
    if (isTerminal_) fputs("\r\033[K", stderr);
  }
  // Called before the first message about the current stage is printed. Leaves the line with the
  // stage on the screen, above the message, because often only that line says which part is meant.
  void keepStage() {
    clearStage();
    if (isTerminal_ && !isStageKept_) fprintf(stderr, "%s\n", stage_.c_str());
    isStageKept_ = true;
  }

  void endLine() {
    constexpr std::string_view kOutput = "Output file: ", kStatus = "exit status ",
                               kOutputOfFailed = "Output file of the failed job: ";
    const std::string_view line = withoutStamp(line_);
    if (line.starts_with(kOutput)) {
      run_.output = line.substr(kOutput.size());
    } else if (line.starts_with(kOutputOfFailed)) {
      run_.output = line.substr(kOutputOfFailed.size());
      run_.failedAfterwards = true;
    } else if (line.starts_with(kStatus)) {
      run_.status = atoi(line.data() + kStatus.size());
    } else if (!line.empty() && line != "..." && !line.ends_with("COMPLETE") &&
               !line.starts_with("Recipe file: ") && !line.starts_with("Source file: ")) {
      run_.warnings += line.find(" Warning:") != std::string_view::npos;
      run_.errors += line.find(" Error:") != std::string_view::npos;
      keepStage();
      fprintf(stderr, "%s\n", line_.c_str());
    }
  }

  const bool isTerminal_ = isatty(STDERR_FILENO) != 0;
  std::string line_;
  std::string stage_;
  bool isStageKept_ = true;
  Clock::time_point stageStart_;
  Clock::rep shownTimes_ = 0;
  Run run_;
};

std::atomic<pid_t> host = 0;
std::atomic<int> pendingSignal = 0;

void endHost(int number) {
  pendingSignal = number;
  if (host > 0) kill(host, SIGTERM);
}

void catchSignals() {
  for (const int number : {SIGINT, SIGTERM, SIGHUP}) {
    struct sigaction before, action = {};
    action.sa_handler = endHost;
    if (sigaction(number, nullptr, &before) == 0 && before.sa_handler != SIG_IGN) {
      sigaction(number, &action, nullptr);
    }
  }
}

void reportNotStarted(const char* program) {
  fprintf(stderr, "Can't start %s: %s\n", program, strerror(errno));
}

// Starts the CAD program (the host). It writes its messages to the file descriptor `output`. When
// this process ends, for whatever reason, the CAD program is ended, too.
void startHost(char** command, int output) {
  const pid_t self = getpid();
  host = fork();
  if (host < 0) reportNotStarted(command[0]);
  if (host != 0) return;
  prctl(PR_SET_PDEATHSIG, SIGTERM);
  if (getppid() != self) _exit(1);
  dup2(output, STDOUT_FILENO);
  dup2(output, STDERR_FILENO);
  execv(command[0], command);
  reportNotStarted(command[0]);
  _exit(127);
}

}  // namespace

Run followRun(int messages) {
  Follower follower;
  char bytes[4096];
  pollfd input = {messages, POLLIN, 0};
  for (;;) {
    const int ready = poll(&input, 1, 1000);
    follower.showTime();
    if (ready <= 0) continue;
    const ssize_t count = read(messages, bytes, sizeof bytes);
    if (count <= 0) return follower.finish();
    for (ssize_t i = 0; i < count; i++) follower.take(bytes[i]);
  }
}

Run followHost(char** command) {
  catchSignals();
  int messages[2];
  if (pipe2(messages, O_CLOEXEC) != 0) {
    reportNotStarted(command[0]);
    return {};
  }
  startHost(command, messages[1]);
  close(messages[1]);
  if (host < 0) return {};
  if (pendingSignal != 0) kill(host, SIGTERM);  // the signal came before the host was started
  Run run = followRun(messages[0]);
  int status = 0;
  while (waitpid(host, &status, 0) < 0 && errno == EINTR) {}
  host = 0;
  run.status = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  if (WIFSIGNALED(status) && pendingSignal == 0) {
    fprintf(stderr, "The host was ended: %s\n", strsignal(WTERMSIG(status)));
  }
  return run;
}

// Ends this process with the signal that it has received, such as Ctrl-C. If it ended with an
// ordinary exit status instead, a shell loop would continue.
void endBySignal() {
  if (pendingSignal == 0) return;
  signal(pendingSignal, SIG_DFL);
  raise(pendingSignal);
}
