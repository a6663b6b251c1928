// A folder of its own for a test, with small helpers for the files in it, and a disk that is full.
#pragma once

#include <signal.h>
#include <stdlib.h>
#include <sys/resource.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

struct TestFolder {
  TestFolder() {
    std::string name = std::filesystem::temp_directory_path() / "testXXXXXX";
    path = std::string(mkdtemp(name.data())) + "/";
  }
  ~TestFolder() { std::filesystem::remove_all(path); }
  TestFolder(const TestFolder&) = delete;

  // The full name of the new file.
  std::string write(const std::string& name, const std::string& contents) const {
    std::ofstream(path + name, std::ios::binary) << contents;
    return path + name;
  }

  std::string read(const std::string& name) const {
    std::ostringstream contents;
    contents << std::ifstream(path + name, std::ios::binary).rdbuf();
    return contents.str();
  }

  bool has(const std::string& name) const { return std::filesystem::exists(path + name); }

  std::string path;  // ends with '/'
};

// No file grows beyond so many bytes while it lives.
struct FullDisk {
  explicit FullDisk(rlim_t bytes) {
    signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit limit = {bytes, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }
  FullDisk(const FullDisk&) = delete;

  rlimit before;
};
