#include "foundation/dfu/earlier_files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"

namespace {

constexpr char kPrefix[] = ".earlier_";

// -1 when there is no such folder, when another process holds it (EWOULDBLOCK), or when the disk knows
// no locks.
int lockFolder(const std::string& folder) {
  const int lock = plat::Open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (lock < 0 || flock(lock, LOCK_EX | LOCK_NB) == 0) return lock;
  const int error = errno;
  close(lock);
  errno = error;
  return -1;
}

bool makeFolder(dfuEarlierFiles* files) {
  // Until it is locked, another process may take it for one that was left, and removes it.
  constexpr int kTries = 100;
  for (int i = 0; i < kTries; i++) {
    const dpgOwned<char> made(dpgTempDirectoryCreate(files->folder.c_str(), kPrefix));
    if (!made) return false;
    const int lock = lockFolder(made.get());
    const bool isTaken = lock < 0 && errno == EWOULDBLOCK;
    if (!isTaken && plat::IsDirectory(made.get())) {
      files->keptIn = made.get();
      files->lock = lock;
      return true;
    }
    if (lock >= 0) close(lock);
  }
  return false;
}

void putBack(const std::string& from, const std::string& to) {
  for (const plat::FoundFile& found : plat::Find(from + "*")) {
    if (found.directory && !found.link) {
      putBack(from + found.name + "/", to + found.name + "/");
    } else if (plat::Rename((from + found.name).c_str(), (to + found.name).c_str()) != 0) {
      dpgWarning(1, "The earlier file \"%s\" is now called \"%s\"\n", (to + found.name).c_str(),
                 (from + found.name).c_str());
    }
  }
  plat::Rmdir(from.c_str());  // when it is empty
}

}  // namespace

bool dfuEarlierFileKeep(dfuEarlierFiles* files, const std::string& name) {
  const std::string path = files->folder + name;
  if (!plat::ExistsAsSpelt(path.c_str()) || plat::IsDirectory(path.c_str())) return true;
  if (files->keptIn.empty() && !makeFolder(files)) return false;
  const std::string kept = files->keptIn + name;
  // An archive that has the name twice finds its own file.
  return plat::ExistsAsSpelt(kept.c_str()) ||
         (dpgPathCreate(kept.c_str(), false) >= 0 && plat::Rename(path.c_str(), kept.c_str()) == 0);
}

void dfuEarlierFilesRestore(dfuEarlierFiles* files) {
  if (!files->keptIn.empty()) putBack(files->keptIn, files->folder);
  if (files->lock >= 0) close(files->lock);
  *files = {};
}

void dfuEarlierFilesRecover(const std::string& folder) {
  for (const plat::FoundFile& found : plat::Find(folder + kPrefix + "*")) {
    const std::string kept = folder + found.name + "/";
    dfuEarlierFiles left = {folder, kept, found.link ? -1 : lockFolder(kept)};
    if (left.lock >= 0) dfuEarlierFilesRestore(&left);
  }
}
