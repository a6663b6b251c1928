// For tests: runs the host program with the plug-in, in a temporary folder. Its subfolder "models"
// contains the models and host.json, the settings of the host.
//
//   TEST_F(HostRun, ...) {
//     host(R"({"current": "wedge.prt", "commands": ["Publish"]})");
//     EXPECT_EQ(start(), 0) << errors_;
//     EXPECT_THAT(called("ZemMdlDisplay"), ...);
//   }
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/wait.h>

#include <filesystem>
#include <sstream>
#include <string>
#include <vector>

#include "platform/plat/test_folder.h"

class HostRun : public testing::Test {
 protected:
  void SetUp() override {
    for (const char* name : {"wedge", "lid"}) {
      model(std::string(name) + ".prt", R"({
        "features": [{"id": 5, "type": 917, "name": "BODY"}],
        "solids": [{"id": 10, "feature": 5, "box": [40, 30, 10]}]})");
    }
    model("frame.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
                                          {"id": 41, "model": "lid.prt", "at": [0, 0, 50]}]})");
  }

  void model(const std::string& name, const std::string& text) const {
    folder_.write("models/" + name, text);
  }
  void host(const std::string& settings) const { model("host.json", settings); }
  std::string at(const std::string& name) const { return folder_.path + name; }

  // Runs the host program and records which functions the plug-in calls. `jobs` is the text of an
  // argument file with jobs. If it is empty, the host is started for a user. `input` is the
  // program's standard input. `environment` sets variables, as in "A=1 B=2". Returns the host's
  // exit status.
  int start(const std::string& jobs = "", const std::string& input = "",
            const std::string& environment = "") {
    return execute(environment, jobs, input, " --trace ../trace");
  }
  // Runs the host program without recording its calls. `jobs` is the text of an argument file with
  // jobs, and `input` the program's standard input. `before` is a shell command that is put before
  // the program, such as "ulimit -n 20;". Returns the host's exit status.
  int run(const std::string& jobs, const std::string& input = "", const std::string& before = "") {
    return execute(before, jobs, input, "");
  }

  // Returns the recorded calls of all host functions whose names begin with `function`.
  std::vector<std::string> called(const std::string& function) const {
    std::vector<std::string> calls;
    std::istringstream lines(folder_.read("trace"));
    for (std::string line; std::getline(lines, line);) {
      line.erase(0, line.find_first_not_of(' '));
      if (line.starts_with(function)) calls.push_back(line);
    }
    return calls;
  }

  std::vector<std::string> files(const std::string& directory) const {
    std::vector<std::string> names;
    if (!folder_.has(directory)) return names;
    for (const auto& entry : std::filesystem::directory_iterator(at(directory))) {
      names.push_back(entry.path().filename());
    }
    std::sort(names.begin(), names.end());
    return names;
  }

  const TestFolder folder_;
  std::string output_, errors_;

 private:
  int execute(const std::string& before, const std::string& jobs, const std::string& input,
              const std::string& options) {
    folder_.write("input", input);
    std::string command = "cd " + at("models") + " && " + before + " KSTEL_HOME=" INSTALLATION;
    if (!jobs.empty()) command += " KSTELTARNBATCHFILE=" + folder_.write("jobs", jobs);
    command += " " HOST " " PLUGIN " --models " + at("models") + options +
               " <../input >../output 2>../errors";
    const int status = system(command.c_str());
    output_ = folder_.read("output");
    errors_ = folder_.read("errors");
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
};
