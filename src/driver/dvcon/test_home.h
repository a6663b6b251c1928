// For tests: a folder that looks like an installation of the plug-in. The driver looks for its
// installation only once, so this one must exist before the first test, and all tests share it.
#pragma once

#include <stdlib.h>

#include <string>
#include <vector>

#include "driver/dvcon/start.h"
#include "platform/plat/test_folder.h"

struct TestHome : TestFolder {
  TestHome() { setenv("KSTEL_HOME", path.c_str(), 1); }

  // Writes the recipe of the installation, its file of default settings. `settings` are lines that
  // are added to it.
  void writeRecipe(const std::string& settings) const {
    write("recipe/tarn2ks.ksr", "file=tarn2ks-ksr\nver=5\n" + settings);
  }

  // Writes an executable shell script with these lines, and returns its full path.
  std::string writeProgram(const std::string& name, const std::string& lines) const {
    const std::string program = write(name, "#!/bin/bash\n" + lines + "\n");
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    return program;
  }
};
inline const TestHome testHome;

// Calls `run` with a command line: the program's name, and then these arguments. Returns its
// result.
template <class Run>
int runWith(std::vector<std::string> arguments, Run run) {
  arguments.insert(arguments.begin(), "tarn2ks");
  std::vector<char*> vector;
  for (std::string& argument : arguments) vector.push_back(argument.data());
  vector.push_back(nullptr);
  return run(static_cast<int>(arguments.size()), vector.data());
}
inline int runDriver(const std::vector<std::string>& arguments, dvconConvertFunction convert,
                     dvconCompleteFunction complete) {
  return runWith(arguments, [=](int count, char** values) {
    return dvconMain(count, values, convert, complete);
  });
}

// Replaces a folder in a text by `mark`. The name of a temporary folder differs from run to run, so
// a test couldn't compare the text otherwise.
inline std::string withMark(std::string text, const std::string& folder, const std::string& mark) {
  for (size_t at; (at = text.find(folder)) != std::string::npos;) {
    text.replace(at, folder.size(), mark);
  }
  return text;
}
