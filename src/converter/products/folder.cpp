#include "converter/products/folder.h"

#include "converter/entry/options.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"

dtarnDirectoryScope::dtarnDirectoryScope(const std::string& directory)
    : isReady_(dtarnDirectoryChange(directory.c_str()) == 0) {}

dtarnDirectoryScope::~dtarnDirectoryScope() { dtarnDirectoryRestore(); }

dtarnWorkFolder::dtarnWorkFolder() {
  const dpgOwned<char> path(dpgTempDirectoryCreate(nullptr, "tarn2ksd"));
  if (!path) {
    dpgError(56301, 1, "Failed to create temporary output path \"%s\"\n", "tarn2ksd");
    return;
  }
  if (dtarnDirectoryChange(path.get()) == 0) {
    path_ = path.get();
  } else {
    dpgDirectoryRemoveTree(path.get());
  }
}

dtarnWorkFolder::~dtarnWorkFolder() {
  if (path_.empty()) return;
  dtarnDirectoryRestore();
  dpgDirectoryRemoveTree(path_.c_str());
}
