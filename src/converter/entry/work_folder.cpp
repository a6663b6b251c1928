/*
 * Both classes move the host to a folder when constructed and back through dtarnDirectoryRestore,
 * and dtarnWorkFolder also creates and deletes its folder.
 */
#include "converter/entry/work_folder.h"

#include <utility>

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
  path_ = path.get();
  isHostThere_ = dtarnDirectoryChange(path_.c_str()) == 0;
}

bool dtarnWorkFolder::remove() {
  // The host leaves the folder before it is deleted. Both exchanges reset the members, so the
  // destructor does nothing more after an earlier call.
  if (std::exchange(isHostThere_, false)) dtarnDirectoryRestore();
  const std::string path = std::exchange(path_, "");
  return path.empty() || dpgDirectoryRemoveTree(path.c_str()) == 0;
}
