// An installation for this module's tests. The driver looks for it once per process, so it is there
// before the first test and all share it.
#pragma once

#include <stdlib.h>

#include <string>

#include "platform/plat/test_folder.h"

struct TestHome : TestFolder {
  TestHome() { setenv("KSTEL_HOME", path.c_str(), 1); }

  // `settings` are lines of the recipe.
  void writeRecipe(const std::string& settings) const {
    write("recipe/tarn2ks.ksr", "file=tarn2ks-ksr\nver=5\n" + settings);
  }
};
inline const TestHome testHome;
