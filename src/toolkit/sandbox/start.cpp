#include "toolkit/sandbox/start.h"

#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "platform/plat/env.h"
#include "platform/plat/file.h"
#include "platform/plat/module.h"
#include "platform/win/system.h"
#include "toolkit/core/cleanup.h"
#include "toolkit/sandbox/processes.h"
#include "toolkit/sandbox/recording.h"
#include "toolkit/sandbox/shims.h"

namespace {

void checkPrivate(const std::string& folder) {
  struct stat info;
  if (stat(folder.c_str(), &info) != 0) {
    btkSbController::Abort("can't open " + folder + ": " + strerror(errno));
  }
  if (info.st_uid != geteuid() || info.st_mode & 077) {
    btkSbController::Abort(folder + " isn't for its owner alone");
  }
}

void makePrivateFolder(const std::string& folder) {
  if (mkdir(folder.c_str(), 0700) != 0 && errno != EEXIST) {
    btkSbController::Abort("can't make " + folder + ": " + strerror(errno));
  }
  checkPrivate(folder);
}

std::string newWorkingFolder() {
  std::string folder = plat::TempFolder() + "/replay-";
  if (plat::TemporaryFolder(&folder)) return folder + "/";
  btkSbController::Abort("can't make " + folder + ": " + strerror(errno));
}

std::string environmentFile(const btkSbSettings& settings) {
  return settings.processName + ".variables";
}

void beforeExit() {
  if (btkSbNow && btkSbNow->process == getpid()) btkSbNow->leaveOthers();
}

void atEnd(void*) {
  if (!btkSbNow) return;
  plat::IsProcessExiting() ? btkSbWriteExitFiles() : btkSbStop();
}

}  // namespace

void btkSbWriteFile(const std::string& name, const std::string& contents) {
  const std::string& folder = btkSbNow->settings.recordFolder;
  if (folder.empty()) return;
  FILE* file = btkSbOpenFile(folder + name, "wb");
  fwrite(contents.data(), 1, contents.size(), file);
  const bool isWritten = !ferror(file);
  if (fclose(file) != 0 || !isWritten) btkSbController::Abort("can't write " + folder + name);
}

void btkSbStart(const btkSbSettings& settings) {
  btkSbStop();
  if (settings.flags == 0) return;
  btkSbNow = new btkSbRecording(settings);
  btkSbSettings& own = btkSbNow->settings;
  for (std::string* folder : {&own.recordFolder, &own.replayFolder, &own.workingFolder}) {
    // The program may change its current folder.
    if (!folder->empty() && !folder->starts_with('/')) *folder = plat::GetCwd() + "/" + *folder;
  }
  if (own.flags & BTK_SB_REPLAY) checkPrivate(own.replayFolder);
  if (!own.recordFolder.empty()) {
    if (own.recordFolder == own.replayFolder) btkSbController::Abort("it would replace itself");
    makePrivateFolder(own.recordFolder);
    // Remove the files of an earlier recording in this folder. Its threads would otherwise count as
    // threads of this one.
    for (const std::string& name : btkSbEventFiles(own, own.recordFolder)) unlink(name.c_str());
    btkSbNow->strangers.Forget();
  }
  if (own.flags & BTK_SB_REPLAY) {
    // A replay always makes a new recording as well, because it finds out by the recorded calls
    // whose turn it is. If there is no folder for the new recording, it isn't stored.
    own.flags |= BTK_SB_RECORD;
    btkSbNow->ownsWorkingFolder = own.workingFolder.empty();
    if (btkSbNow->ownsWorkingFolder) own.workingFolder = newWorkingFolder();
    btkSbNow->content.Load();
    btkSbNow->steps.Load();
    btkSbNow->strangers.Load();
    btkSbEnvRead(btkSbNow->environment, btkSbReadFile(own.replayFolder + environmentFile(own)));
  } else {
    for (const std::string& entry : win::GetEnvironmentStrings()) {
      btkSbEnvPut(btkSbNow->environment, entry.c_str());
    }
  }
  btkSbWriteFile(environmentFile(own), btkSbEnvWrite(btkSbNow->environment));
  static const bool isRegistered =
      btk_module_register_object(atEnd, nullptr) && std::atexit(beforeExit) == 0;
  if (!isRegistered) btkSbController::Abort("no memory");
  btkSbFillOverrideTable();
  btk_set_process_functions(&btkSbProcessFunctions);
  btkSbFlagWord = own.flags;
}

namespace {
void endReplay() {
  for (const auto& [thread, controller] : btkSbNow->controllers) {
    if (controller) controller->endReplay();
  }
  if (btkSbNow->steps.Next() != btkSbNow->steps.End()) {
    btkSbController::Abort("it ends before all threads have made their calls");
  }
}
}  // namespace

void btkSbStop() {
  if (!btkSbNow) return;
  if (btkSbIsReplay()) endReplay();
  btkSbWriteExitFiles();
  btkSbFlagWord = 0;
  btk_set_process_functions(nullptr);
  delete std::exchange(btkSbNow, nullptr);
}

// ---- Hosts

namespace {
constinit std::atomic<const btkSbHost*> attachedHost{nullptr};
}  // namespace

void btkSbAttachHost(void*, void*, const btkSbHost* host, int32_t* isAttached) {
  attachedHost = host;
  if (host && host->takeOverrides) {
    host->takeOverrides(btkSbFillOverrideTable);
  } else {
    btkSbFillOverrideTable();
  }
  btk_set_process_functions(&btkSbProcessFunctions);
  if (isAttached) *isAttached = 1;
}

void btkSbRestoreProcessTable() { btk_set_process_functions(nullptr); }

void btkSbDropController() {
  if (!btkSbController::Instance()) return;
  btkThreadModuleContext* const record = btk_thread_context_module();
  record->flags |= btkThreadModuleContext::SANDBOX_RELEASED;
  btkSbNow->close(static_cast<btkSbController*>(std::exchange(record->sandboxController, nullptr)));
}

void btkSbTouchEnvMarker(const char* suffix) {
  const btkSbNested nested;
  if (btkSbNow) btkSbWriteFile(btkSbNow->settings.processName + ".env" + suffix, "");
}

void btkSbWriteExitFiles() {
  const btkSbNested nested;
  if (const btkSbHost* host = attachedHost.exchange(nullptr)) {
    if (host->exit) host->exit();
    btkSbRestoreProcessTable();
  }
  const std::string& process = btkSbNow->settings.processName;
  btkSbNow->content.Write();
  btkSbWriteFile(process + ".pid", "0");
  btkSbTouchEnvMarker("_on_exit");
  if (btkSbNow->ownsWorkingFolder) plat::RemoveTree(btkSbNow->settings.workingFolder.c_str());
}

void btkSbRegisterAsyncCallback(const char* name, void (*function)()) {
  if (!btkSbIsReplay()) return;
  const std::lock_guard lock(btkSbNow->lock);
  btkSbNow->callbacks[std::string(name).substr(0, btkSbController::kNameLength)] = function;
}
