// Runs a Python script as a server for a test. The script must print its port once it listens. It
// ends when this object is destroyed or the test program ends.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <string>
#include <utility>
#include <vector>

#include "platform/plat/process.h"

class PythonServer {
 public:
  explicit PythonServer(const std::string& script, const std::vector<std::string>& arguments = {}) {
    const std::string endsWithUs =
        "import os, sys, threading\n"
        "threading.Thread(target=lambda: (sys.stdin.read(), os._exit(0)), daemon=True).start()\n";
    // Uses the system's Python, because another one in PATH may lack the packages that the scripts
    // need.
    std::vector<std::string> command = {"/usr/bin/python3", "-c", endsWithUs + script};
    command.insert(command.end(), arguments.begin(), arguments.end());
    EXPECT_TRUE(plat::Start(command, plat::CHILD_INPUT | plat::CHILD_OUTPUT, &child_));
    port = atoi(readLine().c_str());
    EXPECT_GT(port, 0) << "the server didn't start";
  }
  ~PythonServer() {
    close(std::exchange(child_.input, -1));
    plat::Wait(child_, -1);
    plat::ClosePipes(&child_);
  }
  PythonServer(const PythonServer&) = delete;

  std::string readLine() {
    std::string line;
    for (char c; read(child_.output, &c, 1) == 1 && c != '\n';) line += c;
    return line;
  }

  int port = 0;

 private:
  plat::Child child_;
};
