#include "driver/dvcon/settings.h"

#include "driver/dvcon/protocol.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"

dvconProgram dvconProgramState;
dvconRun dvconRunState;

void dvconRunStop() {
  dpgErrors.pendingAction = DPG_ABORT_EXIT;
  dpgErrors.jobFailed = true;
}

int32_t dvconRunModeGet() { return dvconRunState.runMode; }

int dvconRunModeSet(int32_t mode) {
  dvconRunState.runMode = mode;
  return 0;
}

int32_t dvconNameCaseGet() { return dvconRunState.orientation; }
void dvconNameCaseSet(int32_t orientation) { dvconRunState.orientation = orientation; }
uint32_t dvconFlagsGet() { return dvconProgramState.flags; }
void dvconFlagsSet(uint32_t flags) { dvconProgramState.flags = flags; }

const char* dvconVersionGet() { return dvconProgramState.version; }
const char* dvconRecipeNameGet() { return dpgNullIfEmpty(dvconRunState.recipeName); }
const char* dvconOutputPathGet() { return dpgNullIfEmpty(dvconRunState.outputPath); }
const char* dvconOutputNameGet() { return dpgNullIfEmpty(dvconRunState.outputName); }

drcpFile* dvconRecipeLoad() { return drcpFileOpen(dpgProgramNameGet(), dvconRecipeNameGet()); }

void dvconAdditionalFileAdd(const char* path) { dvconRunState.additionalFiles.push_back(path); }
const std::vector<std::string>& dvconAdditionalFilesGet() { return dvconRunState.additionalFiles; }

const char* dvconJobInputPathGet() { return dpgNullIfEmpty(dvconRunState.job.inputPath); }
const char* dvconJobFileNameGet() { return dpgNullIfEmpty(dvconRunState.job.fileName); }
const char* dvconJobWorkspaceGet() { return dpgNullIfEmpty(dvconRunState.job.workspace); }
const char* dvconJobPartNameGet() { return dpgNullIfEmpty(dvconRunState.job.part); }
const char* dvconJobFormNameGet() { return dpgNullIfEmpty(dvconRunState.job.form); }

void dvconThumbnailSwitchSet(bool isOn) { dvconProgramState.makesThumbnails = isOn; }
bool dvconThumbnailSwitchGet() { return dvconProgramState.makesThumbnails; }
void dvconUserValueSet(int32_t value) { dvconProgramState.userValue = value; }
int32_t dvconUserValueGet() { return dvconProgramState.userValue; }

int32_t dvconTimeoutShortGet() { return dvconRunState.timeoutShort; }
int32_t dvconTimeoutLongGet() { return dvconRunState.timeoutLong; }

void dvconTimeoutsSet(drcpFile* recipe) {
  dvconRun& run = dvconRunState;
  const bool helper = run.serverType == DVF_SERVER_HELPER;
  run.timeoutLong = helper ? 3600 : 0;
  run.timeoutShort = helper ? 60 : 0;
  if (recipe) {
    run.timeoutLong = drcpFileGetInteger(
        recipe->adapter, helper ? drcpKey("timeoutLongHelper") : drcpKey("timeoutLong"),
        run.timeoutLong);
    run.timeoutShort = drcpFileGetInteger(
        recipe->adapter, helper ? drcpKey("timeoutShortHelper") : drcpKey("timeoutShort"),
        run.timeoutShort);
  }
  if (run.timeoutLong <= 0 || run.timeoutShort <= 0) run.timeoutLong = run.timeoutShort = 0;
  run.progressInterval = run.timeoutShort;
  if (helper && run.timeoutLong != run.timeoutAnnounced) {
    const std::string line = "$HELPER$ TIMEOUT " + std::to_string(run.timeoutLong) + "\n";
    dvconServerMessageSend(static_cast<int>(line.size()), line.c_str());
    run.timeoutAnnounced = run.timeoutLong;
  }
}

void dvconErrorFlagSet(bool failed) { dvconRunState.translationFailed = failed; }
bool dvconErrorFlagGet() { return dvconRunState.translationFailed; }

void dvconPackageSyncReset() {
  dvconRunState.packageSync = false;
  dvconRunState.packageSyncCount = 0;
  dvconRunState.packageSyncDirectory.clear();
  dvconRunState.packageSyncDirectoryMade = false;
  dvconRunState.updatedFiles.clear();
  dvconRunState.updatedFilesKnown = false;
}

const char* dvconPackageSyncDirGet() { return dpgNullIfEmpty(dvconRunState.packageSyncDirectory); }
