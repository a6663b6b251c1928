// Moves the files of a job into place, all together.
#include <sys/stat.h>

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

#include "foundation/dpg/abandon.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/temporaries.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/job.h"
#include "structure/dvf/journal/move_list.h"
#include "structure/dvf/journal/recovery.h"
#include "structure/dvf/journal/shape_list.h"
#include "structure/dvf/output/output_selection.h"

namespace journal {
namespace {

using Folders = std::vector<std::unique_ptr<JobFolder>>;

bool isEmpty(const std::unique_ptr<JobFolder>& folder) { return folder->files().empty(); }

bool writeShapeLists(dvfFile* file) {
  for (const auto& [path, list] : file->outputs->shapeLists) {
    const std::string started =
        startOutput(file, DVF_OUTPUT_FILE_SHAPE_LIST, path, list.contents.root, list.directory);
    if (started.empty()) return false;
    if (!writeShapeList(started, list.contents)) return failToWrite(path);
  }
  return true;
}

// Returns the output folders whose files must be moved now, and removes them from the job. If the
// job makes a package, the first call returns only the folder of the package, and the second call
// all others.
Folders takeFolders(dvfFile* file) {
  Folders taken = std::exchange(file->outputs->folders, {});
  const std::string package = packageFolder(file);
  const auto rest = std::stable_partition(taken.begin(), taken.end(), [&](const auto& folder) {
    return !package.empty() && !isEmpty(folder) && folder->path() == dpgTemporaryHold(package);
  });
  if (rest != taken.begin()) {
    // Those without files stay too, since the name of the package may be reserved there.
    std::move(rest, taken.end(), std::back_inserter(file->outputs->folders));
    taken.erase(rest, taken.end());
  }
  std::erase_if(taken, isEmpty);
  return taken;
}

// Locks the output folders of the job, so that no other job moves files into place there at the
// same time. Returns false after an error if another process keeps one of them locked.
// `places` receives the names of the folders on disk.
bool lockFolders(const Folders& folders, std::vector<FolderLock>* locks, Places* places) {
  for (const auto& folder : folders) places->insert(placeOf(folder->path()));
  // All jobs lock the folders in the same order, so no two of them wait for each other forever.
  for (const std::string& place : *places) {
    if (!locks->emplace_back(place).isBusy()) continue;
    dpgError(CANT_MOVE, 1, "Failed to write to %s: another process keeps it busy\n", place.c_str());
    return false;
  }
  return true;
}

// Brings the new files to the disk if earlier ones go. Returns false after an error.
bool save(const Folders& folders) {
  // Saving one file takes some milliseconds. Saving a whole disk takes a tenth of a second or more,
  // since it includes what other programs have written.
  constexpr size_t kFewFiles = 50;
  size_t count = 0;
  for (const auto& folder : folders) count += folder->list().steps.size();
  const bool replaces = std::any_of(folders.begin(), folders.end(),
                                    [](const auto& folder) { return folder->replaces(); });
  std::set<dev_t> saved;
  return !replaces || std::all_of(folders.begin(), folders.end(), [&](const auto& folder) {
    struct stat info;
    const bool wholeDisk = count > kFewFiles && stat(folder->path().c_str(), &info) == 0;
    return (wholeDisk && !saved.insert(info.st_dev).second) || folder->save(wholeDisk);
  });
}

// Moves the files of all these folders into place. Returns false after an error. If the error is
// found before the first move, no file is moved.
bool moveFolders(const Folders& folders) {
  for (size_t i = 1; i < folders.size(); i++) folders[i]->follow(folders.front().get());
  // The list of the first folder is completed last, since all others count only together with it.
  const auto all = [&](bool (JobFolder::*step)()) {
    return std::all_of(folders.rbegin(), folders.rend(),
                       [step](const auto& folder) { return ((*folder).*step)(); });
  };
  if (!all(&JobFolder::prepare)) return false;
  if (!save(folders)) return false;
  std::vector<const MoveList*> lists;
  for (const auto& folder : folders) lists.push_back(&folder->list());
  std::string failed;
  return carryOut(lists, &failed) || failToWrite(failed);
}

// Returns whether one of the files is a structure file or a package. If an external library has
// written the structure file, the journal doesn't know it from pictures, models and the like, and
// the name of the job's main file is that which the job has announced.
bool hasStructure(const JobFolder& folder) {
  return std::any_of(folder.files().begin(), folder.files().end(), [](const OutputFile& file) {
    return file.kind == DVF_OUTPUT_FILE_STRUCTURE || file.kind == DVF_OUTPUT_FILE_PACKAGE;
  });
}

bool moveOutputs(dvfFile* file, std::string* mainOutput) {
  dvfOutputFiles* job = file->outputs.get();
  if (std::all_of(job->folders.begin(), job->folders.end(), isEmpty)) {
    // In this case an external library has written nothing, which the caller reports.
    if (file->outputLevel == DVF_LEVEL_EXTERNAL) return true;
    dpgError(NOTHING_WRITTEN, 1,
             "The recipe selects nothing that could be written of this model\n");
    return false;
  }
  if (!writeShapeLists(file)) return false;
  Folders folders = takeFolders(file);
  std::vector<FolderLock> locks;
  Places places;
  if (!lockFolders(folders, &locks, &places)) return false;
  const dpgUndisturbed undisturbed;
  for (const auto& folder : folders) recoverAll(folder->path(), places);
  const bool moved = moveFolders(folders);
  if (file->outputLevel != DVF_LEVEL_EXTERNAL || hasStructure(*folders.front())) {
    *mainOutput = job->mainOutput = folders.front()->mainOutput();
  }
  for (const auto& folder : folders) {
    for (const OutputFile& output : folder->files()) {
      if (output.kind != DVF_OUTPUT_FILE_SHAPE_LIST) job->moved.push_back(output.path);
    }
  }
  // The list of the first folder goes last, since the others don't count without it.
  while (!folders.empty()) folders.pop_back();
  return moved;
}

}  // namespace
}  // namespace journal

bool dvfFileMoveOutputs(dvfFile* file, std::string* mainOutput) {
  return !file->outputs || journal::moveOutputs(file, mainOutput);
}

std::string dvfFileMainOutput(const dvfFile* file) {
  return file->outputs ? file->outputs->mainOutput : "";
}

std::vector<std::string> dvfFileMovedOutputs(const dvfFile* file) {
  return file->outputs ? file->outputs->moved : std::vector<std::string>();
}
