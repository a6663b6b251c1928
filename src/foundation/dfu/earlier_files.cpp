#include "foundation/dfu/earlier_files.h"

#include <cerrno>
#include <vector>

#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/folder_lock.h"
#include "foundation/dpg/memory.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"

namespace {

constexpr char kPrefix[] = ".earlier_";

std::vector<plat::FoundFile> findLeft(const std::string& folder) {
  return plat::Find(folder + kPrefix + "*");
}

void putBack(const std::string& from, const std::string& to) {
  for (const plat::FoundFile& found : plat::Find(from + "*")) {
    if (found.directory && !found.link) {
      putBack(from + found.name + "/", to + found.name + "/");
    } else if (!plat::Rename((from + found.name).c_str(), (to + found.name).c_str())) {
      dpgWarning(1, "The earlier file \"%s\" is now called \"%s\"\n", (to + found.name).c_str(),
                 (from + found.name).c_str());
    }
  }
  plat::Rmdir(from.c_str());  // when it is empty
}

// In a locked folder.
void putBackLeft(const std::string& folder) {
  for (const plat::FoundFile& found : findLeft(folder)) {
    if (found.directory && !found.link) putBack(folder + found.name + "/", folder);
  }
}

}  // namespace

bool dfuEarlierFilesBegin(dfuEarlierFiles* files, const std::string& folder, int seconds) {
  *files = {folder, "", dpgFolderLock(folder, seconds)};
  if (files->lock < 0 && errno == EWOULDBLOCK) return false;
  if (files->lock >= 0) putBackLeft(folder);
  return true;
}

bool dfuEarlierFileKeep(dfuEarlierFiles* files, const std::string& name) {
  const std::string path = files->folder + name;
  if (!plat::ExistsAsSpelt(path.c_str()) || plat::IsDirectory(path.c_str())) return true;
  if (files->keptIn.empty()) {
    const dpgOwned<char> made(dpgTempDirectoryCreate(files->folder.c_str(), kPrefix, true));
    if (!made) return false;
    files->keptIn = made.get();
  }
  const std::string kept = files->keptIn + name;
  // An archive that has the name twice finds its own file.
  return plat::ExistsAsSpelt(kept.c_str()) ||
         (dpgPathCreate(kept.c_str(), false) >= 0 && plat::Rename(path.c_str(), kept.c_str()));
}

void dfuEarlierFilesRestore(dfuEarlierFiles* files) {
  if (!files->keptIn.empty()) putBack(files->keptIn, files->folder);
  dpgFolderUnlock(files->lock);
  *files = {};
}

void dfuEarlierFilesRecover(const std::string& file) {
  std::string folder = file.substr(0, file.rfind('/') + 1);
  if (folder.empty()) folder = "./";
  if (findLeft(folder).empty()) return;
  const int lock = dpgFolderLock(folder, 0);
  if (lock < 0) return;  // somebody will bring them back
  putBackLeft(folder);
  dpgFolderUnlock(lock);
}
