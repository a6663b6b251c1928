#include "structure/dvf/journal/recovery.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <deque>
#include <filesystem>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/temporaries.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"
#include "platform/plat/meant_folder.h"
#include "structure/dvf/journal/disk.h"
#include "structure/dvf/journal/move_list.h"
#include "structure/dvf/journal/taken_names.h"

namespace journal {
namespace {

constexpr int kMissingInARow = 32;  // the search for lists ends after so many missing numbers

int openLeftover(const std::string& path) {
  constexpr int kFlags = O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK;
  // Network disks may only lock files that are open for writing. But others in a team can often
  // only read the files of this user, and local disks lock these, too.
  const int descriptor = open(path.c_str(), O_RDWR | kFlags);
  return descriptor < 0 && errno == EACCES ? open(path.c_str(), O_RDONLY | kFlags) : descriptor;
}

// What a job has left in one output folder. Its list of moves is locked while this object exists.
struct Leftover {
  Leftover() = default;
  ~Leftover() {
    if (descriptor >= 0) close(descriptor);
    if (folder >= 0) close(folder);
  }
  Leftover(const Leftover&) = delete;

  MoveList list;
  bool isWhole = false;
  int descriptor = -1;  // of the list
  int folder = -1;      // keeps `list.folder` valid, if that was found through another list
  std::optional<FolderLock> lock;  // on that folder
};

// Result of a search for a list of moves. BUSY: it must stay as it is, since its job is running,
// another job is completing it, or this user mustn't.
enum Found { FOUND, GONE, BUSY };

// Locks and reads the list of moves `path` in the output folder `folder`. If `identity` isn't
// empty, only the list with this plat::FileIdentity is meant, and none that has its name by now.
Found take(const std::string& folder, const std::string& path, const std::string& identity,
           Leftover* leftover) {
  const int descriptor = leftover->descriptor = openLeftover(path);
  if (descriptor < 0) return errno == ENOENT ? GONE : BUSY;
  if (!identity.empty() && plat::FileIdentity(descriptor, path) != identity) return GONE;
  struct stat info;
  if (tryLock(descriptor) != LOCKED || fstat(descriptor, &info) != 0) return BUSY;
  if (info.st_nlink == 0) return GONE;
  if (info.st_nlink != 1 || !plat::IsTrusted(info, path)) return BUSY;
  leftover->list = {.folder = folder, .path = path, .user = {info.st_uid, info.st_gid}};
  leftover->isWhole = readSteps(descriptor, &leftover->list);
  // What isn't within reach will be completed by the next job of that user.
  const bool isOwn = info.st_uid == geteuid();
  return !leftover->isWhole || isOwn || isWithinReach(leftover->list) ? FOUND : BUSY;
}

// Like take(), for a list in another folder of the same job, to which the list `from` refers.
Found takeOther(const MoveList& from, const OtherList& other, const Places& locked,
                Leftover* leftover) {
  leftover->folder = plat::OpenMeantFolder(AT_FDCWD, from.folder + other.folder);
  if (leftover->folder < 0) return errno == ENOENT ? GONE : BUSY;
  const std::string folder = "/proc/self/fd/" + std::to_string(leftover->folder) + "/";
  // Another user could otherwise let this job change files in folders that are closed to him.
  if (from.user.id != geteuid() && !canChange(from.user, folder)) return BUSY;
  // No waiting: the other process may be waiting for a folder that this one has locked.
  const std::string place = placeOf(folder);
  if (place.empty() || (!locked.count(place) && leftover->lock.emplace(place, 0).isBusy())) {
    return BUSY;
  }
  const std::string name = other.identity.substr(0, other.identity.find(' '));
  const Found found = take(folder, folder + name, other.identity, leftover);
  return found == FOUND && leftover->list.user.id != from.user.id ? BUSY : found;
}

// Completes or removes what a job has left in all its output folders. `first` is from the first of
// them. Returns false if it must stay as it is.
bool complete(const Leftover& first, const Places& locked) {
  std::deque<Leftover> others;
  std::vector<const MoveList*> lists = {&first.list};
  bool isWhole = first.isWhole;
  for (const OtherList& other : first.list.others) {
    Leftover& leftover = others.emplace_back();
    const Found found = takeOther(first.list, other, locked, &leftover);
    if (found == BUSY) return false;
    if (found == GONE) continue;  // everything was done there
    lists.push_back(&leftover.list);
    isWhole &= leftover.isWhole;
  }
  std::string failed;
  if (isWhole && !carryOut(lists, &failed)) {
    const std::string reason = plat::ErrorText(errno);
    dpgWarning(1, "An earlier job couldn't be completed: %s: %s\n",
               dpgTemporaryShown(failed).c_str(), reason.c_str());
  }
  // The first list goes last, since the others don't count without it.
  std::for_each(lists.rbegin(), lists.rend(), [](const MoveList* list) { removeStarted(*list); });
  return true;
}

// Completes or removes what a job has left, if that job has ended. `path` is the name of its list
// of moves in the output folder `folder`.
void recover(const std::string& folder, const std::string& path, const Places& locked) {
  auto leftover = std::make_unique<Leftover>();
  if (take(folder, path, "", leftover.get()) != FOUND) return;
  if (leftover->list.first) {
    const MoveList list = leftover->list;
    leftover = nullptr;  // unlocks this list, so that it can be completed together with the first
    Leftover first;
    const Found found = takeOther(list, *list.first, locked, &first);
    if (found == BUSY || (found == FOUND && !complete(first, locked))) return;
    // If this list is still there, the first one was incomplete, or its folder is gone.
    leftover = std::make_unique<Leftover>();
    if (take(folder, path, "", leftover.get()) != FOUND) return;
    leftover->isWhole &= isBegun(leftover->list);
  }
  complete(*leftover, locked);
}

}  // namespace

std::string placeOf(const std::string& folder) {
  std::error_code error;
  return std::filesystem::canonical(folder, error);
}

void recoverAll(const std::string& folder, const Places& locked) {
  for (int number = 1, missing = 0; missing < kMissingInARow; number++) {
    const std::string list = folder + kUnfinished + std::to_string(number);
    missing = exists(list) ? 0 : missing + 1;
    if (missing == 0) recover(folder, list, locked);
  }
  const std::string names = folder + kTakenNames;
  const int descriptor = openLeftover(names);
  if (descriptor >= 0) leaveTakenNames(descriptor, names.c_str());
}

}  // namespace journal
