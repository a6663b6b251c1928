#include "structure/dvf/journal/job_folder.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <utility>

#include "foundation/dpg/error.h"
#include "platform/plat/file.h"
#include "structure/dvf/journal/disk.h"
#include "structure/dvf/journal/move_plan.h"
#include "structure/dvf/journal/shape_list.h"
#include "structure/dvf/journal/signals.h"
#include "structure/dvf/journal/user_reach.h"

namespace journal {

JobFolder::JobFolder(const std::string& path) : list_{.folder = path, .path = path + kUnfinished} {}

JobFolder::~JobFolder() {
  if (descriptor_ < 0 && !hasNames_) return;
  const Undisturbed undisturbed;
  if (descriptor_ >= 0) {
    removeStarted(list_);
    close(descriptor_);
  }
  names_.close();
  if (leftovers_) leftovers_->files = -1;
}

std::string JobFolder::add(OutputFile file) {
  // Messages name folders as the job does, since path() may be a name that only this process knows
  // (see dpgTemporaryHold).
  std::string shown = file.path.substr(0, file.path.size() - file.name.size());
  bool isStarted = (descriptor_ >= 0 || begin()) && createStarted(&file);
  if (isStarted && !canTake(folderOf(path() + file.name), file)) {
    isStarted = false;
    shown = folderOf(file.path);
  }
  if (!isStarted) {
    failToWriteTo(shown);
    return "";
  }
  files_.push_back(file);
  return startedName(list_, file.number);
}

std::string JobFolder::find(const std::string& path) const {
  const auto file = std::find_if(files_.rbegin(), files_.rend(), [&](const OutputFile& f) {
    return f.path == path && exists(startedName(list_, f.number));
  });
  return file == files_.rend() ? "" : startedName(list_, file->number);
}

std::string JobFolder::take(const std::string& name, const std::string& owner) {
  if (!hasNames_ && exists(path())) {
    ownSignals();
    const Undisturbed undisturbed;
    openNames();
  }
  return names_.take(name, owner);
}

void JobFolder::follow(JobFolder* first) {
  // Returns how a list in the folder `from` refers to the list of `to`.
  const auto refer = [](const JobFolder& from, const JobFolder& to) {
    std::error_code error;
    return OtherList{.identity = plat::FileIdentity(to.descriptor_, to.list_.path),
                     .folder = std::filesystem::relative(to.path(), from.path(), error)};
  };
  list_.first = refer(*this, *first);
  first->list_.others.push_back(refer(*first, *this));
}

bool JobFolder::prepare() {
  std::stable_sort(files_.begin(), files_.end(),
                   [](const OutputFile& a, const OutputFile& b) { return a.kind < b.kind; });
  return planMoves(files_, &list_) && (writeSteps(descriptor_, list_) || failToWrite(list_.path));
}

bool JobFolder::replaces() const {
  return std::any_of(list_.steps.begin(), list_.steps.end(), [this](const Step& step) {
    return step.number == "-" || exists(list_.folder + step.name);
  });
}

bool JobFolder::save() {
  // Saving one file takes some milliseconds. Saving the whole disk takes a tenth of a second or
  // more, since it includes what other programs have written.
  constexpr size_t kFewFiles = 50;
  // Some kinds of disks can't do this (EINVAL), and the job goes on.
  const auto save = [](int file, int (*function)(int)) {
    return function(file) == 0 || errno == EINVAL;
  };
  if (list_.steps.size() > kFewFiles) return save(descriptor_, syncfs) || failToWrite(list_.path);
  for (const Step& step : list_.steps) {
    if (step.number == "-") continue;
    const int file = open(startedName(list_, step.number).c_str(), O_RDONLY | O_CLOEXEC);
    const bool isSaved = file >= 0 && save(file, fdatasync);
    const int error = errno;
    if (file >= 0) close(file);
    errno = error;
    if (!isSaved) return failToWrite(list_.folder + step.name);
  }
  return save(descriptor_, fdatasync) || failToWrite(list_.path);
}

std::string JobFolder::mainOutput() const {
  // The formats that the list names first come first. Packages and files of external writers are as
  // important as the viewer's.
  const auto rank = [](const OutputFile& file) {
    const dvfFormat* format = dvfFormatOfStructure(file.name);
    return format ? format->id : DVF_FORMAT_VIEWER;
  };
  const OutputFile* found = nullptr;
  for (const OutputFile& file : files_) {
    if (file.kind != DVF_OUTPUT_FILE_STRUCTURE && file.kind != DVF_OUTPUT_FILE_PACKAGE) continue;
    if (!found || rank(file) <= rank(*found)) found = &file;
  }
  return found ? found->path : files_.front().path;
}

// Returns whether the output file can be moved into `folder` at the end of the job. Without this
// check a long job would only fail then. Returns false and sets errno if the folder is read-only or
// on another disk, to which a link leads.
bool JobFolder::canTake(const std::string& folder, const OutputFile& file) {
  if (folder == path() || !checked_.insert(folder).second) return true;
  UserReach reach(path(), list_.user);
  const auto place = reach.find(file.name);
  return !place || canMove(startedName(list_, file.number), place->folder);
}

// Creates two files in the output folder. One lists how the output files are moved to their
// final names, the other the names that running jobs have taken. Returns false and sets errno on
// failure.
bool JobFolder::begin() {
  ownSignals();
  const Undisturbed undisturbed;
  if (!openList()) return false;
  openNames();
  return true;
}

// Opens the file with the names that running jobs have taken, unless it is open. Tells signal
// handlers what the job has in this folder now.
void JobFolder::openNames() {
  if (!std::exchange(hasNames_, true)) names_.open(path() + kTakenNames);
  if (leftovers_) leftovers_->files = -1;
  leftovers_ = addLeftovers(list_.path, names_.descriptor());
}

// Creates the job's list of moves in the output folder and locks it. Its name is ".unfinished_1" or
// has the next free number. Returns false and sets errno on failure.
bool JobFolder::openList() {
  for (int number = 1; descriptor_ < 0; number++) {
    list_.path = path() + kUnfinished + std::to_string(number);
    const int descriptor = open(list_.path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (descriptor < 0 && errno != EEXIST) return false;
    if (descriptor < 0) continue;
    struct stat info;
    if (tryLock(descriptor) != HELD && fstat(descriptor, &info) == 0 && info.st_nlink > 0) {
      descriptor_ = plat::OutOfTheWay(descriptor);
    } else {
      close(descriptor);  // another job has removed the list as a leftover
    }
  }
  return true;
}

// Creates an empty output file, whose temporary name ends with the next free number. The writer
// then opens this file. So no other user can put a link of the same name there, which would lead
// the writer to another file. Returns false and sets errno on failure.
bool JobFolder::createStarted(OutputFile* file) {
  for (;;) {
    if (!plat::WriteAll(descriptor_, "\n")) return false;
    list_.files++;
    if (leftovers_) leftovers_->files = static_cast<int>(list_.files);
    file->number = std::to_string(list_.files);
    const std::string started = startedName(list_, file->number);
    unlink(started.c_str());  // fails for files of other users in a folder like /tmp
    const int descriptor =
        open(started.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0666);
    if (descriptor < 0 && errno == EEXIST) continue;
    if (descriptor < 0) return false;
    const timespec longAgo[2] = {};
    // Give the empty file an old time. Opening the file for writing changes this time, which shows
    // later that the writer has written the file, even if it is still empty.
    futimens(descriptor, longAgo);
    const bool isKnown = fstat(descriptor, &file->begun) == 0;
    close(descriptor);
    return isKnown;
  }
}

}  // namespace journal
