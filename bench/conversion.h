// Helpers for benchmarks of whole conversions: the stand-in host and the plug-in run in this
// process.
#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <string>

#include "host/standin/plugin.h"
#include "host/standin/session.h"
#include "platform/plat/test_folder.h"

inline double processorTime() {
  timespec time;
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// While this object exists, standard output and standard error go to a file.
class Silence {
 public:
  explicit Silence(const std::string& file) {
    fflush(stdout);
    const int log = open(file.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    for (int i : {0, 1}) {
      saved_[i] = dup(i + 1);
      dup2(log, i + 1);
    }
    close(log);
  }
  Silence(const Silence&) = delete;
  ~Silence() {
    fflush(stdout);
    for (int i : {0, 1}) {
      dup2(saved_[i], i + 1);
      close(saved_[i]);
    }
  }

 private:
  int saved_[2];
};

// Converts models/top.asm in `folder`. The folder output/ must exist there. `settings` are
// additional lines for the job file. Returns true on success.
inline bool convert(const TestFolder& folder, const std::string& settings = "") {
  const std::string models = folder.path + "models/";
  const std::string job =
      folder.write("job", "-p" + folder.path + "output\n" + settings + models + "top.asm\n");
  setenv("KSTEL_HOME", INSTALLATION, 1);
  setenv("KSTELTARNBATCHFILE", job.c_str(), 1);
  host::session.directory = models;
  const Silence silence(folder.path + "log");
  return host::runPlugin(PLUGIN);
}
