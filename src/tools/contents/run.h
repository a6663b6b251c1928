// Follows a run of the CAD program (the host): shows what it is working on, and prints its
// messages.
#pragma once

#include <cstdint>
#include <string>

struct Run {
  int status = -1;                // exit status of the host; -1 if it never ended
  std::string output;             // main file that the job has written
  bool failedAfterwards = false;  // the job failed, but its files were already in place
  uint64_t warnings = 0;
  uint64_t errors = 0;  // each one means that something is missing in the result
};

// Reads the messages of the CAD program and its plug-in, and prints them to standard error.
// `messages` is the file descriptor from which they come. They end with a line "exit status N".
Run followRun(int messages);

// Starts the CAD program (the host) and follows it. `command` is a null-terminated list with the
// program's path and its arguments. A signal such as Ctrl-C only ends the CAD program. This process
// goes on, so that it can list the results, until it calls endBySignal.
Run followHost(char** command);
void endBySignal();
