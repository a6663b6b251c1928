#include "toolkit/report/remove_at_exit.h"

#include <unistd.h>

#include <atomic>
#include <mutex>
#include <string>
#include <utility>

#include "platform/plat/module.h"
#include "platform/plat/text.h"
#include "platform/win/error.h"
#include "toolkit/core/list.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/fork_lock.h"
#include "toolkit/runtime/table.h"

namespace {

struct Registered {
  std::u16string name;  // the name with which it was registered
  std::u16string path;
  pid_t process;
};

constinit btkForkLock registeredLock;
constinit btkList<Registered*> files{};
constinit btkList<Registered*> folders{};
// The process that has registered the newest path. This tells a forked child whether it has paths
// of its own. If not, it doesn't touch the lists, since its parent may have been changing them
// during the fork.
constinit std::atomic<pid_t> latestProcess{0};

void forget(btkList<Registered*>* list) {
  for (Registered* entry : *list) delete entry;
  list->clear();
}
// Removes the registered files and folders if the process ends by a return from main, which doesn't
// use exit_sequence.h.
__attribute__((destructor)) void removeAndForget() {
  remove_registered_at_exit();
  if (plat::IsProcessExiting()) return;
  forget(&files);
  forget(&folders);
}

btkList<Registered*>& listFor(const char16_t* path) {
  return path_is_directory_w(path) ? folders : files;
}

std::u16string fullPath(const char16_t* name) {
  const uint32_t room = btk_GetFullPathNameW(name, 0, nullptr, nullptr);
  std::u16string path(room, 0);
  const uint32_t length = btk_GetFullPathNameW(name, room, path.data(), nullptr);
  if (length == 0 || length >= room) return name;
  path.resize(length);
  return path;
}

}  // namespace

int32_t remove_at_exit_w(const char16_t* path) {
  if (!path || !*path) return 0;
  auto* entry = new Registered{path, fullPath(path), getpid()};
  btkList<Registered*>& list = listFor(path);
  const std::lock_guard guard(registeredLock);
  latestProcess = entry->process;
  if (list.add(entry)) return 1;
  delete entry;
  return 0;
}
int32_t remove_at_exit(const char* path) {
  return path ? remove_at_exit_w(plat::ToUtf16(path).c_str()) : 0;
}

int32_t keep_at_exit_w(const char16_t* path) {
  if (!path || !*path) return 0;
  btkList<Registered*>& list = listFor(path);
  const std::lock_guard guard(registeredLock);
  for (int32_t i = 0; i < list.count; i++) {
    Registered* entry = list.data[i];
    if (entry->name != path || entry->process != getpid()) continue;
    list.remove(i);
    delete entry;
    return 1;
  }
  return 0;
}
int32_t keep_at_exit(const char* path) {
  return path ? keep_at_exit_w(plat::ToUtf16(path).c_str()) : 0;
}

void remove_registered_at_exit() {
  const pid_t process = getpid();
  if (latestProcess != process) return;
  btkList<Registered*> ownFiles, ownFolders;
  {
    const std::lock_guard guard(registeredLock);
    ownFiles = std::exchange(files, {});
    ownFolders = std::exchange(folders, {});
  }
  for (const Registered* file : ownFiles) {
    if (file->process == process) delete_file_forced_w(file->path.c_str());
  }
  for (int32_t i = ownFolders.count - 1; i >= 0; i--) {
    const Registered* folder = ownFolders.data[i];
    if (folder->process == process) SysRemoveDirAsyncSafe(folder->path.c_str());
  }
  forget(&ownFiles);
  forget(&ownFolders);
}

// Write-protected files need no special treatment on Linux, where only the permissions of the
// folder matter.
bool delete_file_forced_w(const char16_t* path) { return path && *path && btk_DeleteFileW(path); }

bool SysRemoveDirAsyncSafe(const char16_t* path) {
  if (btk_RemoveDirectoryW(path)) return true;
  if (win::GetLastError() == win::ERROR_FOLDER_NOT_EMPTY) {
    dbg_err_crash("SysRemoveDirAsyncSafe", "dir %s is not empty", plat::ToUtf8(path).c_str());
  }
  return false;
}

bool path_is_directory_w(const char16_t* path) {
  const uint32_t attributes = btk_GetFileAttributesW(path);
  return attributes != win::NO_ATTRIBUTES && (attributes & win::ATTRIBUTE_FOLDER);
}
