#include "structure/dvf/journal/recovery.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "foundation/dpg/error.h"
#include "foundation/dpg/temporaries.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"
#include "structure/dvf/journal/disk.h"
#include "structure/dvf/journal/move_list.h"
#include "structure/dvf/journal/taken_names.h"

namespace journal {
namespace {

constexpr int kMissingInARow = 32;  // the search for lists ends after so many missing numbers

// Completes or removes what a job has left behind in the output folder `folder`, if that job has
// ended. `path` and `descriptor` are the name and the descriptor of the job's list of moves.
void recover(const std::string& folder, const std::string& path, int descriptor) {
  struct stat info;
  if (tryLock(descriptor) != LOCKED || fstat(descriptor, &info) != 0 || info.st_nlink != 1 ||
      !plat::IsTrusted(info, path)) {
    return;
  }
  MoveList list = {.folder = folder, .path = path, .user = {info.st_uid, info.st_gid}};
  const bool isWhole = readSteps(descriptor, &list);
  if (isWhole && list.user.id != geteuid() && !isWithinReach(list)) {
    return;  // the next job of that user will complete it
  }
  std::string failed;
  if (isWhole && !carryOut(list, &failed)) {
    const std::string reason = plat::ErrorText(errno);
    dpgWarning(1, "An earlier job couldn't be completed: %s: %s\n",
               dpgTemporaryShown(failed).c_str(), reason.c_str());
  }
  removeStarted(list);
}

int openLeftover(const std::string& path) {
  constexpr int kFlags = O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK;
  // Network disks may only lock files that are open for writing. But others in a team can often
  // only read the files of this user, and local disks lock these, too.
  const int descriptor = open(path.c_str(), O_RDWR | kFlags);
  return descriptor < 0 && errno == EACCES ? open(path.c_str(), O_RDONLY | kFlags) : descriptor;
}

}  // namespace

void recoverAll(const std::string& folder) {
  for (int number = 1, missing = 0; missing < kMissingInARow; number++) {
    const std::string list = folder + kUnfinished + std::to_string(number);
    const int descriptor = openLeftover(list);
    missing = descriptor < 0 && !exists(list) ? missing + 1 : 0;
    if (descriptor < 0) continue;
    recover(folder, list, descriptor);
    close(descriptor);
  }
  const std::string names = folder + kTakenNames;
  const int descriptor = openLeftover(names);
  if (descriptor >= 0) leaveTakenNames(descriptor, names.c_str());
}

}  // namespace journal
