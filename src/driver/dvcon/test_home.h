// An installation for the tests of this module. The driver looks for it only once, so it must exist
// before the first test, and all tests share it.
#pragma once

#include <stdlib.h>

#include <string>
#include <vector>

#include "driver/dvcon/start.h"
#include "platform/plat/test_folder.h"

struct TestHome : TestFolder {
  TestHome() { setenv("KSTEL_HOME", path.c_str(), 1); }

  // `settings` are lines of the recipe.
  void writeRecipe(const std::string& settings) const {
    write("recipe/tarn2ks.ksr", "file=tarn2ks-ksr\nver=5\n" + settings);
  }

  // Writes an executable shell script and returns its full name.
  std::string writeProgram(const std::string& name, const std::string& lines) const {
    const std::string program = write(name, "#!/bin/bash\n" + lines + "\n");
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    return program;
  }
};
inline const TestHome testHome;

// Calls `run` with these arguments, after the program's name.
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

// Returns `text` with `mark` in place of a folder, whose name differs from run to run.
inline std::string withMark(std::string text, const std::string& folder, const std::string& mark) {
  for (size_t at; (at = text.find(folder)) != std::string::npos;) {
    text.replace(at, folder.size(), mark);
  }
  return text;
}
