#include "structure/dvf/journal/job_folder.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <utility>

#include "foundation/dpg/abandon.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/journal/disk.h"
#include "structure/dvf/journal/move_plan.h"
#include "structure/dvf/journal/shape_list.h"
#include "structure/dvf/journal/user_reach.h"

namespace journal {

JobFolder::JobFolder(const std::string& path) : list_{.folder = path} {}

JobFolder::~JobFolder() {
  const dpgUndisturbed undisturbed;
  list_.hidden = nullptr;
  names_.close();
}

std::string JobFolder::add(OutputFile file) {
  // Messages name folders as the job does, since path() may be a name that only this process knows
  // (see dpgTemporaryHold).
  std::string shown = file.path.substr(0, file.path.size() - file.name.size());
  bool isStarted = begin() && createStarted(&file);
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
  if (exists(path())) openNames();
  return names_.take(name, owner);
}

void JobFolder::follow(JobFolder* first) {
  // Returns how a list in the folder `from` refers to the hidden folder in `to`.
  const auto refer = [](const JobFolder& from, const JobFolder& to) {
    std::error_code error;
    return OtherFolder{.identity = to.list_.hidden->identity(),
                       .folder = std::filesystem::relative(to.path(), from.path(), error)};
  };
  list_.first = refer(*this, *first);
  first->list_.others.push_back(refer(*first, *this));
}

bool JobFolder::prepare() {
  std::stable_sort(files_.begin(), files_.end(),
                   [](const OutputFile& a, const OutputFile& b) { return a.kind < b.kind; });
  return planMoves(files_, &list_) && (writeSteps(&list_) || failToWrite(path()));
}

bool JobFolder::replaces() const {
  return std::any_of(list_.steps.begin(), list_.steps.end(), [this](const Step& step) {
    return step.number == "-" || exists(list_.folder + step.name);
  });
}

bool JobFolder::save(bool wholeDisk) {
  // Some kinds of disks can't do this (EINVAL), and the job goes on.
  const auto save = [](int file, int (*function)(int)) {
    return function(file) == 0 || errno == EINVAL;
  };
  const int list = list_.hidden->descriptor();
  if (wholeDisk) return save(list, syncfs) || failToWrite(path());
  for (const Step& step : list_.steps) {
    if (step.number == "-") continue;
    const int file = open(startedName(list_, step.number).c_str(), O_RDONLY | O_CLOEXEC);
    const bool isSaved = file >= 0 && save(file, fdatasync);
    const int error = errno;
    if (file >= 0) close(file);
    errno = error;
    if (!isSaved) return failToWrite(list_.folder + step.name);
  }
  return save(list, fdatasync) || failToWrite(path());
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
  UserReach reach(path());
  const auto place = reach.find(file.name);
  return !place || canMove(startedName(list_, file.number), place->folder);
}

// Makes the job's hidden folder in the output folder, unless it is there, and opens the list of the
// names that running jobs have taken. Returns false and sets errno on failure.
bool JobFolder::begin() {
  const dpgUndisturbed undisturbed;
  if (list_.hidden) return true;
  list_.hidden = dpgUnfinished::make(path());
  if (!list_.hidden) return false;
  openNames();
  return true;
}

void JobFolder::openNames() {
  const dpgUndisturbed undisturbed;
  if (!std::exchange(hasNames_, true)) names_.open(path() + kTakenNames);
}

// Creates an empty output file with the next number. Returns false and sets errno on failure.
bool JobFolder::createStarted(OutputFile* file) {
  file->number = std::to_string(files_.size() + 1);
  const std::string name = startedName(list_, file->number);
  unlink(name.c_str());  // an output file that couldn't be added has left its number
  const int descriptor = open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  if (descriptor < 0) return false;
  const timespec longAgo[2] = {};
  // Give the empty file an old time. Opening the file for writing changes this time, which shows
  // later that the writer has written the file, even if it is still empty.
  futimens(descriptor, longAgo);
  const bool isKnown = fstat(descriptor, &file->begun) == 0;
  close(descriptor);
  return isKnown;
}

}  // namespace journal
