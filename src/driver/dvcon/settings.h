// Settings of the run: from the command line (options.h), the default recipe and the program that
// uses the driver. They hold for the whole process, until dvconReset (start.h).
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "structure/dvf/driver_hooks.h"

struct drcpFile;

int32_t dvconRunModeGet();          // DVF_RUN_...
int dvconRunModeSet(int32_t mode);  // returns 0
int32_t dvconNameCaseGet();         // DVF_ORIENTATION_...
void dvconNameCaseSet(int32_t orientation);
uint32_t dvconFlagsGet();  // DVF_DRIVER_...
void dvconFlagsSet(uint32_t flags);

const char* dvconVersionGet();
const char* dvconRecipeNameGet();  // option "r", or null
const char* dvconOutputPathGet();  // option "p", or null
const char* dvconOutputNameGet();  // option "o", or null; only for the first request
drcpFile* dvconRecipeLoad();       // loads the recipe of the options; null after an error

// Adds a file that is copied into the output folder with the results (option "a"). It is forgotten
// at the end of the run.
void dvconAdditionalFileAdd(const char* path);
const std::vector<std::string>& dvconAdditionalFilesGet();

// The functions below return values from the current job file, or null if the file doesn't have
// them.
const char* dvconJobInputPathGet();
const char* dvconJobFileNameGet();
const char* dvconJobWorkspaceGet();  // may contain a password
const char* dvconJobPartNameGet();
const char* dvconJobFormNameGet();

// Settings of the program that uses the driver. dvconReset doesn't change them. If thumbnails are
// switched off, no job makes them. The user value is for the program itself: the driver only stores
// it.
void dvconThumbnailSwitchSet(bool isOn);
bool dvconThumbnailSwitchGet();
void dvconUserValueSet(int32_t value);
int32_t dvconUserValueGet();

// For how many seconds the parent process may have to wait for a sign of life from the job: during
// short steps and during long ones. The values come from the recipe (the settings) of each job. 0
// means that there is no limit.
int32_t dvconTimeoutShortGet();
int32_t dvconTimeoutLongGet();
void dvconTimeoutsSet(drcpFile* recipe);

// Call it when the translation into a document of another CAD system has failed. The parent process
// is then told that, whatever the job's own result is.
void dvconErrorFlagSet(bool failed);
bool dvconErrorFlagGet();

// Forgets the folder and the number of files of the package that the current job exports.
void dvconPackageSyncReset();
const char* dvconPackageSyncDirGet();  // null if there is none
