#include "tools/contents/run.h"

#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <string_view>

namespace {

// The plug-in opens a line for each stage, "Loading frame.asm : ", and ends it with "COMPLETE". Other
// messages may come in between.
class Follower {
 public:
  void take(char c) {
    if (c == '\n') {
      endLine();
    } else if (c == '\b') {
      line_.clear();  // the percentage that stood there is out of date
      return;
    } else {
      line_ += c;
      if (!line_.ends_with(" : ") || !isStage(withoutStamp(line_))) return;
      showStage(line_.substr(0, line_.size() - 3));
    }
    line_.clear();
  }

  Run finish() {
    if (!line_.empty()) endLine();
    clearStage();
    return run_;
  }

 private:
  static bool isStage(std::string_view line) {
    for (const char* start : {"Loading ", "Processing ", "Generating "}) {
      if (line.starts_with(start)) return true;
    }
    return false;
  }

  // Options put the time in front: "[0.125] ".
  static std::string_view withoutStamp(std::string_view line) {
    const size_t end = line.starts_with('[') ? line.find("] ") : std::string_view::npos;
    return end == std::string_view::npos ? line : line.substr(end + 2);
  }

  // One line that changes on a terminal, cut at its edge; elsewhere a line for each stage.
  void showStage(const std::string& stage) {
    fprintf(stderr, isTerminal_ ? "\r\033[K\033[?7l%s\033[?7h" : "%s\n", stage.c_str());
  }
  void clearStage() const {
    if (isTerminal_) fputs("\r\033[K", stderr);
  }

  void endLine() {
    constexpr std::string_view kOutput = "Output file: ", kStatus = "exit status ";
    const std::string_view line = withoutStamp(line_);
    if (line.starts_with(kOutput)) {
      run_.output = line.substr(kOutput.size());
    } else if (line.starts_with(kStatus)) {
      run_.status = atoi(line.data() + kStatus.size());
    } else if (!line.empty() && line != "..." && !line.ends_with("COMPLETE") &&
               !line.starts_with("Recipe file: ") && !line.starts_with("Source file: ")) {
      run_.warnings += line.find(" Warning:") != std::string_view::npos;
      run_.errors += line.find(" Error:") != std::string_view::npos;
      clearStage();
      fprintf(stderr, "%s\n", line_.c_str());
    }
  }

  const bool isTerminal_ = isatty(STDERR_FILENO) != 0;
  std::string line_;
  Run run_;
};

}  // namespace

Run followRun(int messages) {
  Follower follower;
  char bytes[4096];
  ssize_t count;
  while ((count = read(messages, bytes, sizeof bytes)) > 0 || (count < 0 && errno == EINTR)) {
    for (ssize_t i = 0; i < count; i++) follower.take(bytes[i]);
  }
  return follower.finish();
}
