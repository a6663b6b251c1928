// Follows a run of the host: shows what it works on, and passes on what it has to say.
#pragma once

#include <cstdint>
#include <string>

struct Run {
  int status = -1;     // of the host; -1 when it never ended
  std::string output;  // the job's main file
  uint64_t warnings = 0;
  uint64_t errors = 0;  // each tells of something that the result lacks
};

// Reads the messages of a host and its plug-in to their end, and behind them a line
// "exit status N". Stages and messages go to standard error.
Run followRun(int messages);

// Starts the host with its arguments, behind which stands a null, and follows it. A signal that would end
// this process ends the host, and waits until endBySignal.
Run followHost(char** command);
void endBySignal();
