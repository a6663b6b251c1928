// For tests: makes calls, records them, and replays them after the environment has changed.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <fstream>
#include <functional>
#include <sstream>
#include <string>
#include <vector>

#include "platform/plat/test_folder.h"
#include "platform/win/error.h"
#include "toolkit/sandbox/start.h"

// Suppresses the log on standard error during its lifetime.
struct Quiet {
  Quiet() { testing::internal::CaptureStderr(); }
  ~Quiet() { testing::internal::GetCapturedStderr(); }
};

// Returns the names and contents of all files in a folder.
inline std::string treeOf(const std::string& folder) {
  std::vector<std::string> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
    std::ifstream file(entry.path());
    std::ostringstream contents;
    if (entry.is_regular_file()) contents << file.rdbuf();
    files.push_back(entry.path().string().substr(folder.size()) + ": " + contents.str());
  }
  std::sort(files.begin(), files.end());
  std::string all;
  for (const std::string& file : files) all += file + "\n";
  return all;
}

struct ReplayedCall {
  const char* name;
  std::function<std::string()> call;  // returns its results as text
};

inline std::string makeAll(const std::vector<ReplayedCall>& calls) {
  std::string all;
  for (const ReplayedCall& c : calls) {
    errno = 0;
    win::SetLastError(0);
    const std::string result = c.call();
    all += std::string(c.name) + ": " + result + " " + std::to_string(errno) + " " +
           std::to_string(win::GetLastError()) + "\n";
  }
  return all;
}

// Checks that a replay gives the same results, including errno and the last error, prints the same
// log, and makes the same recording again.
inline void expectSameReplay(const std::vector<ReplayedCall>& calls,
                             const std::function<void()>& changeWorld) {
  const TestFolder folder;
  const std::string first = folder.path + "first/", second = folder.path + "second/";

  testing::internal::CaptureStderr();
  btkSbStart({BTK_SB_RECORD, first});
  const std::string results = makeAll(calls);
  btkSbStop();
  const std::string log = testing::internal::GetCapturedStderr();

  changeWorld();
  testing::internal::CaptureStderr();
  btkSbStart({BTK_SB_REPLAY, second, first});
  const std::string replayed = makeAll(calls);
  btkSbStop();
  EXPECT_EQ(replayed, results);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), log);
  for (const char* name : {"0.main.events", "0.main.args", "content.map", "main.variables"}) {
    EXPECT_EQ(folder.read(std::string("second/") + name), folder.read(std::string("first/") + name))
        << name;
  }
  if (testing::Test::HasFailure()) printf("%s%s", results.c_str(), log.c_str());
}
