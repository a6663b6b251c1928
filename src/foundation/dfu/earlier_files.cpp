#include "foundation/dfu/earlier_files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <vector>

#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/folder_lock.h"
#include "foundation/dpg/memory.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"
#include "platform/plat/path.h"

namespace {

constexpr char kPrefix[] = ".earlier_";

std::vector<plat::FoundFile> findLeft(const std::string& folder) {
  return plat::Find(folder + kPrefix + "*");
}

// A subfolder of an open folder, opened so that files in it can be moved. The constructor takes the
// subfolder's path, which ends with '/'. A link is refused: whoever may write in the folder could
// otherwise redirect the files.
class Subfolder {
 public:
  Subfolder(int parent, const std::string& path) {
    std::string name = plat::ExistingPath(path.substr(0, path.size() - 1));
    name.erase(0, name.rfind('/') + 1);
    if (parent >= 0) {
      descriptor_ = openat(parent, name.c_str(), O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    }
  }
  ~Subfolder() {
    if (descriptor_ >= 0) close(descriptor_);
  }
  Subfolder(const Subfolder&) = delete;
  int descriptor() const { return descriptor_; }
  bool isOwn() const {
    struct stat info;
    return descriptor_ >= 0 && fstat(descriptor_, &info) == 0 && info.st_uid == geteuid();
  }
  // Returns whether nobody but this user can have put something into the subfolder.
  bool isPrivate() const {
    struct stat info;
    return isOwn() && fstat(descriptor_, &info) == 0 && !(info.st_mode & (S_IWGRP | S_IWOTH));
  }

 private:
  int descriptor_ = -1;
};

// Moves everything in the folder `from` to the folder `to`. `parent` is the open folder that
// contains `from`, `target` is the open folder `to`.
void putBack(int parent, const std::string& from, int target, const std::string& to) {
  const Subfolder source(parent, from);
  if (!source.isOwn()) return;  // a folder of another user can't decide about this user's files
  for (const plat::FoundFile& found : plat::Find(from + "*")) {
    const char* name = found.name.c_str();
    if (found.directory && !found.link) {
      const std::string below = to + found.name + "/";
      putBack(source.descriptor(), from + found.name + "/", Subfolder(target, below).descriptor(),
              below);
    } else if (target < 0 || renameat(source.descriptor(), name, target, name) != 0) {
      dpgWarning(1, "The earlier file \"%s\" is now called \"%s\"\n", (to + found.name).c_str(),
                 (from + found.name).c_str());
    }
  }
  plat::Rmdir(from.c_str());  // fails when the folder isn't empty
}

// Returns the subfolder of the open hidden folder `path` that contains the kept files. Its name
// tells for which hidden folder it stands, so another folder of this user that somebody has renamed
// has no such subfolder.
std::string filesIn(int hidden, const std::string& path) {
  const std::string name = plat::ExistingPath(path.substr(0, path.size() - 1));
  return path + plat::FileIdentity(hidden, name) + "/";
}

// Moves the files in `keptIn` back to `folder`, and removes the hidden folder that contains
// `keptIn`. Does nothing if somebody has put another folder in its place.
void putBack(const std::string& keptIn, const std::string& folder) {
  const int descriptor = plat::Open(folder.c_str(), O_PATH | O_DIRECTORY);
  if (descriptor < 0) return;
  const std::string path = keptIn.substr(0, keptIn.rfind('/', keptIn.size() - 2) + 1);
  const Subfolder hidden(descriptor, path);
  if (hidden.isOwn() && filesIn(hidden.descriptor(), path) == keptIn) {
    putBack(hidden.descriptor(), keptIn, descriptor, folder);
    plat::Rmdir(path.c_str());  // when it is empty
  }
  close(descriptor);
}

bool moveAway(const dfuEarlierFiles& files, const std::string& name) {
  const plat::FolderBelow from(files.folder, name);
  const plat::FolderBelow to(files.keptIn, name);
  const std::string last = name.substr(name.rfind('/') + 1);
  return renameat(from.Descriptor(), last.c_str(), to.Descriptor(), last.c_str()) == 0;
}

// While the files in `folder` are replaced, the original ones are kept in a hidden subfolder. They
// are still there when the process was killed meanwhile. Puts them back. The caller must have
// locked `folder`.
void putBackLeft(const std::string& folder) {
  const int descriptor = plat::Open(folder.c_str(), O_PATH | O_DIRECTORY);
  if (descriptor < 0) return;
  for (const plat::FoundFile& found : findLeft(folder)) {
    const std::string path = folder + found.name + "/";
    const Subfolder hidden(descriptor, path);
    if (hidden.isPrivate()) putBack(filesIn(hidden.descriptor(), path), folder);
  }
  close(descriptor);
}

// Makes a hidden folder for the files that will be replaced. Returns false after an error.
bool makeHidden(dfuEarlierFiles* files) {
  const dpgOwned<char> made(dpgTempDirectoryCreate(files->folder.c_str(), kPrefix, true));
  const int hidden = made ? plat::Open(made.get(), O_PATH | O_DIRECTORY) : -1;
  if (hidden < 0) return false;
  files->keptIn = filesIn(hidden, made.get());
  close(hidden);
  return true;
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
  if (files->keptIn.empty() && !makeHidden(files)) return false;
  const std::string kept = files->keptIn + name;
  // The original file `name` is moved into a hidden folder before one from the archive replaces it.
  // An archive may contain a name twice. The second time, the file with this name comes from the
  // archive itself and must not replace the original one in the hidden folder.
  return plat::ExistsAsSpelt(kept.c_str()) ||
         (dpgPathCreate(kept.c_str(), false) >= 0 && moveAway(*files, name));
}

void dfuEarlierFilesRemoveFolders(dfuEarlierFiles* files) {
  // A folder comes before those in it, so these are removed first.
  for (auto folder = files->madeFolders.rbegin(); folder != files->madeFolders.rend(); folder++) {
    plat::Rmdir(folder->c_str());
  }
  files->madeFolders.clear();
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
  if (lock < 0) return;  // another process is unpacking there and will put them back
  putBackLeft(folder);
  dpgFolderUnlock(lock);
}
