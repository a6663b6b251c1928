// Follows a run of the host: shows what the host is working on, and prints its messages.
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

// Reads the messages of a host and its plug-in up to their end, where a line "exit status N"
// follows. Stages and messages are printed to standard error.
Run followRun(int messages);

// Starts the host and follows it. `command` is a null-terminated list with the path of the host and
// its arguments. A signal such as Ctrl-C ends the host, but this process continues until
// endBySignal.
Run followHost(char** command);
void endBySignal();
