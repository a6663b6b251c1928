/*
 * Holds folders open under their names, so that work can go on in the same folder even if its path
 * comes to lead elsewhere. All functions but the one for display and the one for clearing share
 * the map `held`. An entry with `hidden` comes from dpgTemporaryMake and ends with
 * dpgTemporaryRemove; one without comes from dpgTemporaryHold and ends with dpgTemporaryRelease.
 */
#include "foundation/dpg/temporaries.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <map>
#include <memory>

#include "foundation/dpg/unfinished.h"
#include "platform/plat/file.h"
#include "platform/plat/lasting.h"
#include "platform/plat/meant_folder.h"
#include "platform/plat/path.h"

namespace {

constexpr char kHeld[] = "/proc/self/fd/";

struct Held {
  int descriptor = -1;
  std::shared_ptr<dpgUnfinished> hidden = nullptr;  // contains only this folder, if it is temporary
};
plat::Lasting<std::map<std::string, Held>> held;  // by full name, without '/' at the end

std::string withoutSlash(std::string path) {
  while (path.size() > 1 && path.ends_with('/')) path.pop_back();
  return path;
}

// An empty name means the current folder; adding just a slash would turn it into the root.
std::string withSlash(std::string folder) {
  return folder.empty() ? "./" : folder.ends_with('/') ? folder : folder + "/";
}

// Erasing also drops the entry's share in `hidden`. The iterator is invalid afterwards.
void letGo(std::map<std::string, Held>::iterator folder) {
  if (folder->second.descriptor >= 0) close(folder->second.descriptor);
  held->erase(folder);
}

}  // namespace

std::string dpgTemporaryMake(const std::string& parent, const std::string& name) {
  const std::string above = withoutSlash(parent);
  const auto hidden = dpgUnfinished::make(withSlash(plat::ExistingPath(above)));
  if (!hidden) return "";
  const std::string made = hidden->path() + name;
  if (mkdir(made.c_str(), S_IRWXU) != 0) return "";
  // The key keeps the parent as the caller wrote it: "/a/" and "x" give "/a/h/x" if the hidden
  // folder is named "h".
  const std::string path = withSlash(above) + hidden->name() + "/" + name;
  (*held)[path] = {plat::OutOfTheWay(open(made.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)), hidden};
  return path + "/";
}

bool dpgTemporaryRemove(const std::string& path) {
  const auto found = held->find(withoutSlash(path));
  const bool isTemporary = found != held->end() && found->second.hidden;
  if (isTemporary) letGo(found);
  return isTemporary;
}

bool dpgTemporaryIsOwn(const std::string& path) {
  const auto found = held->find(withoutSlash(path));
  struct stat before, now;
  // A path that isn't held counts as own. Otherwise device and inode must agree; the open
  // descriptor keeps the inode from being reused.
  return found == held->end() ||
         (fstat(found->second.descriptor, &before) == 0 && stat(found->first.c_str(), &now) == 0 &&
          before.st_dev == now.st_dev && before.st_ino == now.st_ino);
}

std::string dpgTemporaryHold(const std::string& path) {
  const auto [entry, isNew] = held->try_emplace(withoutSlash(path));
  int& folder = entry->second.descriptor;
  // Also true after a failed attempt, so the next call tries again.
  if (folder < 0) {
    folder =
        plat::OutOfTheWay(plat::OpenMeantFolder(AT_FDCWD, plat::ExistingPath(withoutSlash(path))));
  }
  // Yields "/proc/self/fd/-1/", which doesn't exist, so using it fails instead of reaching another
  // folder.
  if (folder < 0) return kHeld + std::to_string(folder) + "/";
  const std::string name = plat::HeldName(folder, path);
  return name == path ? path : name + "/";
}

std::string dpgTemporaryHeld(const std::string& path) {
  // Checks first, because dpgTemporaryHold would add an entry for an unknown path.
  return held->contains(withoutSlash(path)) ? dpgTemporaryHold(path) : "";
}

void dpgTemporaryRelease(const std::string& path) {
  const auto found = held->find(withoutSlash(path));
  if (found != held->end() && !found->second.hidden) letGo(found);
}

std::string dpgTemporaryShown(const std::string& path) {
  if (!path.starts_with(kHeld)) return path;
  // For "/proc/self/fd/7/a.prt" the link ends before "/a.prt"; without a further slash it is the
  // whole path.
  const size_t end = std::min(path.find('/', strlen(kHeld)), path.size());
  std::error_code error;
  const std::string folder = std::filesystem::read_symlink(path.substr(0, end), error);
  return error ? path : folder + path.substr(end);
}

void dpgTemporariesClear(const std::string& folder) {
  const std::string place = withSlash(folder);
  dpgUnfinished::forEach(place, [&place](const std::string& name) {
    std::shared_ptr<dpgUnfinished> left;
    // Folders that still contain something stay.
    if (dpgUnfinished::find(place, name, &left) == dpgUnfinished::LEFT && left->list().empty()) {
      left->remove();
    }
  });
}
