/*
 * Determines the folders that the process works with, and creates and removes folders. The
 * initial, current, root and temporary folder are each found out when first needed and then kept
 * in a process-wide string, where empty means not yet known. dpgWorkingDirectoryInit should come
 * first, since it records the initial folder before the environment can change the current one.
 * The temporary folder is either one named by the environment or a private one, and only the
 * private one is removed by dpgTempDirectoryRelease, after which the next request chooses again.
 */
#include "foundation/dpg/directory.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <string>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/module.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/temporaries.h"
#include "foundation/dpg/text.h"
#include "platform/plat/env.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"
#include "platform/plat/lasting.h"

namespace {

// The size that the callers' buffers must have, since copyTo gets no length from them.
constexpr size_t kBufferBytes = 4096;

plat::Lasting<std::string> initialDirectory;
plat::Lasting<std::string> currentDirectory;
plat::Lasting<std::string> rootDirectory;
plat::Lasting<std::string> tempDirectory;
plat::Lasting<std::string> privateTempDirectory;  // created by this process; "" when TEMP is set

// Turns "C:\Temp\" into "C:/Temp". A path of a single slash is the root and stays.
std::string withSlashes(std::string path) {
  std::replace(path.begin(), path.end(), '\\', '/');
  if (path.size() > 1 && path.back() == '/') path.pop_back();
  return path;
}

// Cuts a longer text to 4095 bytes, so that the terminating zero fits, and returns the length
// after the cut.
int copyTo(char* buffer, const std::string& text) {
  const size_t length = std::min(text.size(), kBufferBytes - 1);
  memcpy(buffer, text.c_str(), length);
  buffer[length] = '\0';
  return static_cast<int>(length);
}

// Sets both folders from the process's current one. Called after a change of folder, it would
// record the new folder as the initial one.
void rememberProcessDirectory() {
  *initialDirectory = *currentDirectory = withSlashes(plat::GetCwd());
}

// Creates a private folder for this process, since names in the system's shared folder are easy to
// guess.
const std::string& makePrivateTempDirectory() {
  *privateTempDirectory = withSlashes(dpgTemporaryMake(plat::TempFolder(), "adapter"));
  return *privateTempDirectory;
}

const char* wantedTempDirectory() {
  const char* wanted = dpgGetenv("TEMP");
  return wanted ? wanted : dpgGetenv("TMP");
}

// Returns the wanted folder for temporary files. Returns null when there is none, and when any user
// could replace a job's files in it while plat::TempFolder knows a better one.
const char* chosenTempDirectory() {
  const char* wanted = wantedTempDirectory();
  const bool isUnsafe = wanted && plat::AnyoneMayReplace(wanted) && plat::TempFolder() != wanted;
  return isUnsafe ? nullptr : wanted;
}

// Reports that a folder can't be created. Stores `error` in errno and returns -1.
int failToCreate(const char* directory, int error) {
  dpgError(1009, 1, "Failed to create path [%s]: %s\n", directory, plat::ErrorText(error).c_str());
  // Set after the report, which may itself change errno.
  errno = error;
  return -1;
}

bool askToCreate(const std::string& directory) {
  const std::string prompt = "Create path [" + directory + "] (y/n) ? ";
  return dpgPromptKey(prompt.c_str(), "yn", DPG_PROMPT_ALWAYS) == 'y';
}

// Removes a folder and everything in it. Returns false on failure; `failed` may then receive the
// name of what couldn't be removed.
bool removeTree(const std::string& path, std::string* failed) {
  const std::string held = dpgTemporaryHeld(path);
  // An empty name means that the folder isn't held, so the tree is removed by its path.
  if (held.empty()) return plat::RemoveTree(path.c_str(), failed);
  // Others may give the name to another folder meanwhile. Under that name only an empty one goes.
  for (const plat::FoundFile& found : plat::Find(held + "*")) {
    // The result needs no check: whatever is left over makes the Rmdir below fail.
    plat::RemoveTree((held + found.name).c_str(), failed);
  }
  *failed = dpgTemporaryShown(*failed);
  return plat::Rmdir(path.c_str());
}

}  // namespace

void dpgWorkingDirectoryInit() {
  rememberProcessDirectory();
  dpgMonitor(dpgModule, DPG_MONITOR_DIRECTORIES, "Current directory is [%s]\n",
             currentDirectory->c_str());
  // KSTEL_WORKING_DIR applies only while the driver doesn't report its initialization as done.
  if (dpgDriver.initDoneGet()) return;
  if (const char* wanted = dpgGetenv("KSTEL_WORKING_DIR")) dpgChangeDirectory(wanted);
}

// Returns 1 after a change, 0 for null and -1 on failure. The remembered folder is updated only
// after the change has succeeded.
int dpgChangeDirectory(const char* path) {
  if (!path) return 0;
  const dpgOwned<char> corrected(dpgFileNameCorrect(path));
  dpgMonitor(dpgModule, DPG_MONITOR_DIRECTORIES, "Changing current directory to [%s]\n",
             corrected.get());
  if (dpgChdir(corrected.get()) != 0) {
    dpgWarning(1, "Failed to change to directory [%s]\n", corrected.get());
    return -1;
  }
  *currentDirectory = corrected.get();
  return 1;
}

// The pointer refers to the remembered text itself, so a later dpgChangeDirectory may invalidate
// it.
const char* dpgCurrentDirectoryGet() {
  if (currentDirectory->empty()) rememberProcessDirectory();
  return currentDirectory->c_str();
}

const char* dpgInitialDirectoryGet() {
  if (initialDirectory->empty()) rememberProcessDirectory();
  return initialDirectory->c_str();
}

// A variable for the program itself comes first: a program "abc" looks for KSTEL_ABC_HOME, then
// for KSTEL_HOME. Without either, the result is null and nothing is remembered, so the next call
// looks again. Otherwise the caller gets a copy of its own.
char* dpgRootDirectoryGet() {
  if (rootDirectory->empty()) {
    std::string program = dpgProgramNameGet();
    dpgStrupr(program.data());
    const char* root = dpgGetenv(("KSTEL_" + program + "_HOME").c_str());
    if (!root) root = dpgGetenv("KSTEL_HOME");
    if (!root) return nullptr;
    const dpgOwned<char> corrected(dpgFileNameCorrect(root));
    *rootDirectory = corrected.get();
    dpgMonitor(dpgModule, DPG_MONITOR_DIRECTORIES, "Got root [%s]\n", rootDirectory->c_str());
  }
  return dpgStrdup(rootDirectory->c_str());
}

char* dpgTempDirectoryGet() {
  if (tempDirectory->empty()) {
    const char* chosen = chosenTempDirectory();
    *tempDirectory = withSlashes(chosen ? chosen : makePrivateTempDirectory());
    // The environment is asked again to tell a rejected folder from a missing setting. Only the
    // former deserves a warning.
    if (const char* wanted = wantedTempDirectory(); wanted && !chosen) {
      dpgWarning(1,
                 "Any user can replace files in [%s], so temporary files go to [%s]: \"chmod +t\" "
                 "prevents that\n",
                 wanted, tempDirectory->c_str());
    }
    // This is only a message: the path is returned and kept all the same.
    if (!dpgIsDirectory(tempDirectory->c_str())) {
      dpgDriver.messageSend("Error:TEMP directory is not accessible\n");
    }
  }
  return dpgStrdup(tempDirectory->c_str());
}

void dpgTempDirectoryRelease() {
  // The name is empty when the environment supplied the folder, so the user's folder is left
  // alone.
  if (dpgIsDirectory(privateTempDirectory->c_str())) {
    dpgDirectoryRemoveTree(privateTempDirectory->c_str());
  }
  privateTempDirectory->clear();
  tempDirectory->clear();
}

// Applies the same choice as dpgTempDirectoryGet, but creates no private folder. Without a chosen
// folder it clears in the system's folder, where the private ones are made.
void dpgTempDirectoryClear() {
  const char* chosen = chosenTempDirectory();
  dpgTemporariesClear(chosen ? withSlashes(chosen) : plat::TempFolder());
}

int dpgHomeDirectoryGet(char* buffer) {
  const char* home = dpgGetenv("HOME");
  return copyTo(buffer, home ? withSlashes(home) : dpgCurrentDirectoryGet());
}

int dpgDriveDirectoryGet(char drive, char* buffer) {
  // Drive C: is the Linux root, so its current folder is that of the process. There is no other
  // drive.
  if (dpgToLower(drive) == 'c') return copyTo(buffer, plat::GetCwd());
  return copyTo(buffer, {static_cast<char>(dpgToLower(drive)), ':', '/'});
}

// Creates only what stands before a slash: "a/b/c" makes "a" and "a/b", while "a/b/c/" makes "c"
// too. Returns the number of folders made, or -1 after a refusal or failure; folders made up to
// then remain.
int dpgPathCreate(const char* path, bool ask) {
  const std::string whole = path ? path : "";
  int made = 0;
  // Starting at 1 passes over the slash of an absolute path, which has no name before it.
  for (size_t slash = 1; (slash = whole.find('/', slash)) != std::string::npos; slash++) {
    const std::string directory = whole.substr(0, slash);
    const bool isDrive = slash == 2 && whole[1] == ':';
    if (isDrive || dpgFileExists(directory.c_str())) continue;
    if (ask && !askToCreate(directory)) return -1;
    const bool isMade = dpgMkdir(directory.c_str()) == 0;
    // Saved at once, because the check for a directory below may change errno.
    const int error = errno;
    if (isMade) {
      made++;
    } else if (!dpgIsDirectory(directory.c_str())) {  // another process may have created it
      return failToCreate(directory.c_str(), error);
    }
  }
  return made;
}

char* dpgTempDirectoryCreate(const char* parent, const char* base, bool stays) {
  // Owns the copy to which `parent` then points, so it must live until the function returns.
  const dpgOwned<char> temporary(parent ? nullptr : dpgTempDirectoryGet());
  if (!parent) parent = temporary.get();
  const dpgOwned<char> folder(dpgFileNameBuild(parent, "", nullptr));
  if (dpgPathCreate(folder.get(), false) < 0) return nullptr;
  if (!stays) {
    const std::string path = dpgTemporaryMake(folder.get(), dpgEmptyIfNull(base));
    if (!path.empty()) return dpgStrdup(path.c_str());
    failToCreate((std::string(folder.get()) + dpgEmptyIfNull(base)).c_str(), errno);
    return nullptr;
  }
  // Mkdir itself finds out whether a name is free, so two processes can't end up with the same
  // folder. With base "job" and the folders job0 and job1 present, the third try makes job2, open
  // to its owner alone.
  for (int number = 0; number < 1000; number++) {
    const std::string name = (base ? base : "") + std::to_string(number) + "/";
    dpgOwned<char> path(dpgFileNameBuild(parent, name.c_str(), nullptr));
    if (plat::Mkdir(path.get(), 0700)) return path.release();
    if (errno == EEXIST) continue;
    failToCreate(path.get(), errno);
    return nullptr;  // any other number would fail, too
  }
  dpgError(1027, 1,
           "Failed to create temporary Directory \"%s*\" because all sequence numbers "
           "used.\nPlease delete all files of this name.\n",
           parent);
  return nullptr;
}

int dpgDirectoryRemoveTree(const char* path) {
  dpgMonitor(dpgModule, DPG_MONITOR_DIRECTORIES, "Removing directory [%s]\n", path ? path : "");
  if (path && dpgTemporaryRemove(path)) return 0;
  std::string failed;
  // The order matters: nothing is deleted unless the path is a directory and has passed the check
  // of ownership.
  if (dpgIsDirectory(path) && dpgTemporaryIsOwn(path) && removeTree(path, &failed)) {
    dpgTemporaryRelease(path);
    return 0;
  }
  // Names the entry inside the tree that was in the way, before the error names the whole folder.
  if (!failed.empty()) dpgWarning(3, "Failed to remove directory \"%s\"\n", failed.c_str());
  return dpgError(1035, 1, "Failed to remove directory \"%s\"\n", path ? path : "");
}
