// Help for tests: a temporary folder, an ordinary user instead of root, and a full disk.
#pragma once

#include <fcntl.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <system_error>

struct TestFolder {
  TestFolder() {
    std::string name =
        std::filesystem::canonical(std::filesystem::temp_directory_path()) / "testXXXXXX";
    if (!mkdtemp(name.data())) throw std::system_error(errno, std::generic_category(), name);
    path = name + "/";
  }
  ~TestFolder() {
    if (getpid() == owner) std::filesystem::remove_all(path);  // not in a forked child
  }
  TestFolder(const TestFolder&) = delete;

  // Writes a file below the test's folder. Missing folders in `name` are created. Returns the
  // file's full name.
  std::string write(const std::string& name, const std::string& contents) const {
    std::filesystem::create_directories(std::filesystem::path(path + name).parent_path());
    std::ofstream(path + name, std::ios::binary) << contents;
    return path + name;
  }

  std::string read(const std::string& name) const {
    std::ostringstream contents;
    contents << std::ifstream(path + name, std::ios::binary).rdbuf();
    return contents.str();
  }

  bool has(const std::string& name) const { return std::filesystem::exists(path + name); }

  std::string path;  // absolute, with all links resolved, ends with '/'
  const pid_t owner = getpid();
};

// While this object exists, a test that runs as root runs as an ordinary user. Make the test's
// folder after it, so that this user owns the folder.
struct OrdinaryUser {
  OrdinaryUser() {
    if (getuid() == 0 && seteuid(65534) != 0)
      throw std::system_error(errno, std::generic_category());
  }
  ~OrdinaryUser() {
    if (getuid() == 0 && seteuid(0) != 0) abort();
  }
  OrdinaryUser(const OrdinaryUser&) = delete;

  // Returns false where only root may write to the folder for temporary files, as in some
  // containers.
  bool hasTemporaryFolder() const {
    std::error_code error;
    const std::string folder = std::filesystem::temp_directory_path(error);
    return !error && faccessat(AT_FDCWD, folder.c_str(), W_OK | X_OK, AT_EACCESS) == 0;
  }
};

// Returns whether tests can open a pseudo-terminal. Some containers have none.
inline bool hasTerminals() {
  const int terminal = posix_openpt(O_RDWR | O_NOCTTY);
  if (terminal >= 0) close(terminal);
  return terminal >= 0;
}

// While this object exists, no file can grow beyond `bytes`.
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
