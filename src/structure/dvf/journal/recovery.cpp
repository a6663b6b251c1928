#include "structure/dvf/journal/recovery.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <deque>
#include <filesystem>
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

// What a job has left in one output folder.
struct Leftover {
  Leftover() = default;
  ~Leftover() {
    list.hidden = nullptr;  // before its folder is closed
    if (folder >= 0) close(folder);
  }
  Leftover(const Leftover&) = delete;

  MoveList list;
  bool isWhole = false;
  int folder = -1;  // keeps `list.folder` valid, if that was found through another list
  std::optional<FolderLock> lock;  // on that folder
};

dpgUnfinished::State take(const std::string& folder, const std::string& name, Leftover* leftover) {
  leftover->list = {.folder = folder};
  const dpgUnfinished::State state = dpgUnfinished::find(folder, name, &leftover->list.hidden);
  if (state == dpgUnfinished::LEFT) leftover->isWhole = readSteps(&leftover->list);
  return state;
}

// Like take(), for another folder of the same job, to which the list `from` refers.
dpgUnfinished::State takeOther(const MoveList& from, const OtherFolder& other, const Places& locked,
                               Leftover* leftover) {
  leftover->folder = plat::OpenMeantFolder(AT_FDCWD, from.folder + other.folder);
  if (leftover->folder < 0) return errno == ENOENT ? dpgUnfinished::GONE : dpgUnfinished::BUSY;
  const std::string folder = plat::HeldName(leftover->folder, from.folder + other.folder) + "/";
  // No waiting: the other process may be waiting for a folder that this one has locked.
  const std::string place = placeOf(folder);
  if (place.empty() || (!locked.count(place) && leftover->lock.emplace(place, 0).isBusy())) {
    return dpgUnfinished::BUSY;
  }
  const dpgUnfinished::State state =
      take(folder, other.identity.substr(0, other.identity.find(' ')), leftover);
  const bool isMeant = leftover->list.hidden && leftover->list.hidden->identity() == other.identity;
  return state == dpgUnfinished::LEFT && !isMeant ? dpgUnfinished::GONE : state;
}

// Completes or removes what a job has left in all its output folders. `first` is from the first of
// them, whose hidden folder goes last, since the others don't count without it. Returns false if
// everything stays as it is, because one of the folders is busy.
bool complete(Leftover* first, const Places& locked) {
  std::deque<Leftover> others;
  std::vector<const MoveList*> lists = {&first->list};
  bool isWhole = first->isWhole;
  for (const OtherFolder& other : first->list.others) {
    Leftover& leftover = others.emplace_back();
    const dpgUnfinished::State state = takeOther(first->list, other, locked, &leftover);
    if (state == dpgUnfinished::BUSY) return false;
    isWhole &= leftover.isWhole;
    if (state == dpgUnfinished::LEFT) lists.push_back(&leftover.list);
  }
  const auto all = [&lists](bool (*is)(const MoveList&)) {
    return std::all_of(lists.begin(), lists.end(),
                       [is](const MoveList* list) { return is(*list); });
  };
  for (const MoveList* list : lists) list->hidden->remove();
  if (all(isDone)) return true;
  std::string failed;
  if (!isWhole || !all(isCurrent)) {
    for (const MoveList* list : lists) undo(*list);
  } else if (!carryOut(lists, &failed)) {
    const std::string reason = plat::ErrorText(errno);
    dpgWarning(1, "An earlier job couldn't be completed: %s: %s\n",
               dpgTemporaryShown(failed).c_str(), reason.c_str());
  }
  return true;
}

// Completes or removes what a job has left, if that job has ended. `name` is that of its hidden
// folder in the output folder `folder`.
dpgUnfinished::State recover(const std::string& folder, const std::string& name,
                             const Places& locked) {
  Leftover leftover;
  dpgUnfinished::State state = take(folder, name, &leftover);
  if (state == dpgUnfinished::LEFT && leftover.list.first) {
    leftover.list.hidden = nullptr;  // unlocks it, so that it is found through the first one, too
    Leftover first;
    state = takeOther({.folder = folder}, *leftover.list.first, locked, &first);
    if (state == dpgUnfinished::BUSY) return state;
    if (state == dpgUnfinished::LEFT && !complete(&first, locked)) return dpgUnfinished::BUSY;
    state = take(folder, name, &leftover);
    leftover.isWhole = false;  // if it is still there, the first one is gone
  }
  if (state == dpgUnfinished::LEFT) complete(&leftover, locked);
  return state;
}

}  // namespace

std::string placeOf(const std::string& folder) {
  std::error_code error;
  return std::filesystem::canonical(folder, error);
}

bool recoverAll(const std::string& folder, const Places& locked) {
  bool isOwn = true;
  dpgUnfinished::forEach(folder, [&](const std::string& name) {
    isOwn &= recover(folder, name, locked) != dpgUnfinished::FOREIGN;
  });
  const std::string names = folder + kTakenNames;
  const int descriptor = plat::Open(names.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK);
  if (descriptor >= 0) leaveTakenNames(descriptor, names.c_str());
  return isOwn;
}

}  // namespace journal
