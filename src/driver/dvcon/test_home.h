// An installation for this module's tests. The driver looks for it once per process, so it is there
// before the first test and all share it.
#pragma once

#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

class TestHome {
 public:
  TestHome() {
    std::string pattern = std::filesystem::temp_directory_path() / "dvconXXXXXX";
    path = mkdtemp(pattern.data());
    std::filesystem::create_directories(path + "/recipe");
    setenv("KSTEL_HOME", path.c_str(), 1);
  }
  ~TestHome() {
    if (getpid() == owner_) std::filesystem::remove_all(path);  // not in a child that ends early
  }
  TestHome(const TestHome&) = delete;
  TestHome& operator=(const TestHome&) = delete;

  // `settings` are lines of the recipe.
  void writeRecipe(const std::string& settings) const {
    std::ofstream(path + "/recipe/tarn2ks.ksr") << "file=tarn2ks-ksr\nver=5\n" << settings;
  }

  std::string path;

 private:
  const pid_t owner_ = getpid();
};
inline const TestHome testHome;
