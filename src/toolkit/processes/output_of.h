// For tests: runs a child process and returns its output.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "toolkit/processes/primitives.h"

// Starts a process by calling `start`, and returns what the process has written to its standard
// output. `start` gets the handle `output`, which it has to use as the standard output of the new
// process. `code` gets the exit code.
inline std::string outputOf(
    const std::function<bool(win::Handle* process, win::Handle output)>& start,
    uint32_t* code = nullptr) {
  win::Handle process, writeEnd, readEnd;
  EXPECT_TRUE(Pipe_Create(&writeEnd, &readEnd, true));
  const bool started = start(&process, writeEnd);
  EXPECT_TRUE(started);
  Handle_Close(writeEnd);  // otherwise reading would never end
  std::string output;
  char buffer[4096];
  for (int64_t count; (count = Handle_Read(readEnd, buffer, sizeof(buffer))) > 0;) {
    output.append(buffer, static_cast<size_t>(count));
  }
  Handle_Close(readEnd);
  uint32_t own = 0;
  EXPECT_TRUE(started && Process_Wait(process, code ? code : &own, true, true));
  return output;
}
