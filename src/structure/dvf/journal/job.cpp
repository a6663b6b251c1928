#include "structure/dvf/journal/job.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "foundation/dpg/abandon.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/temporaries.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/recovery.h"

namespace journal {
namespace {

// Removes a folder and all folders below it, unless one of them contains a file.
void removeEmptyFolders(const std::string& path) {
  std::vector<std::string> folders = {path};
  std::error_code error;
  // Where others may write, they can put a link to another folder in its place.
  if (std::filesystem::is_symlink(path, error)) return;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(path, error)) {
    if (!entry.is_directory(error)) return;
    folders.push_back(entry.path());
  }
  std::for_each(folders.rbegin(), folders.rend(),
                [](const std::string& folder) { rmdir(folder.c_str()); });
}

}  // namespace
}  // namespace journal

dvfOutputFiles::~dvfOutputFiles() {
  folders.clear();  // first, because their files may be in the folders that are removed now
  for (auto own = ownFolders.rbegin(); own != ownFolders.rend(); ++own) {
    const auto& [path, withContent] = *own;
    if (!withContent) {
      journal::removeEmptyFolders(path);
    } else if (!dpgTemporaryRemove(path) && journal::exists(path)) {
      dpgDirectoryRemoveTree(path.c_str());
    }
  }
  for (const std::string& path : heldFolders) dpgTemporaryRelease(path);
}

journal::JobFolder& dvfOutputFiles::folder(const std::string& path) {
  for (const auto& folder : folders) {
    if (folder->path() == path) return *folder;
  }
  return *folders.emplace_back(std::make_unique<journal::JobFolder>(path));
}

void dvfFileJoinOutputs(dvfFile* file) {
  const dvfFile* top = dvfDriver.fileCacheGet();
  file->outputs = top && top->outputs ? top->outputs : std::make_shared<dvfOutputFiles>();
}

void dvfFileRecoverOutputs(const dvfFile* file) {
  if (!file->outputs) return;
  const std::string folder = dvfFileFolderHold(file, journal::diskFolder(file->outputDirectory));
  file->outputs->folder(folder);
  // Files that killed jobs have left in an output folder are completed or removed here. That is
  // done only once in a job for each folder.
  if (!file->outputs->recovered.insert(folder).second) return;
  dpgTempDirectoryClear();
  const journal::FolderLock held(folder);
  const dpgUndisturbed undisturbed;
  if (journal::recoverAll(folder, {journal::placeOf(folder)})) return;
  dpgPrint("Another user's unfinished work lies in %s: only a job of that user completes it\n",
           dpgTemporaryShown(folder).c_str());
}

void dvfFileFolderOwn(const dvfFile* file, const std::string& path, bool withContent) {
  if (file->outputs) file->outputs->ownFolders.emplace_back(path, withContent);
}

std::string dvfFileFolderHold(const dvfFile* file, const std::string& path) {
  if (!file->outputs) return path;
  file->outputs->heldFolders.insert(path);
  return dpgTemporaryHold(path);
}

void dvfFileFolderDisown(const dvfFile* file, const std::string& path) {
  if (!file->outputs) return;
  std::erase_if(file->outputs->ownFolders, [&](const auto& own) { return own.first == path; });
}
