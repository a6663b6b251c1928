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

// Files that are copied beside the output (option "a"), until the run is complete.
void dvconAdditionalFileAdd(const char* path);
const std::vector<std::string>& dvconAdditionalFilesGet();

// Values from the current job file. Each is null if the file doesn't have it.
const char* dvconJobInputPathGet();
const char* dvconJobFileNameGet();
const char* dvconJobWorkspaceGet();  // may contain a password
const char* dvconJobPartNameGet();
const char* dvconJobFormNameGet();

// Settings of the program that uses the driver. dvconReset doesn't change them. If the thumbnail
// switch is off, no job makes thumbnails. The driver only stores the user value and doesn't use it.
void dvconThumbnailSwitchSet(bool isOn);
bool dvconThumbnailSwitchGet();
void dvconUserValueSet(int32_t value);
int32_t dvconUserValueGet();

// Time-outs in seconds, from the recipe of each job. 0 means no time-out.
int32_t dvconTimeoutShortGet();
int32_t dvconTimeoutLongGet();
void dvconTimeoutsSet(drcpFile* recipe);

// Says that the translation into another system's document failed. The parent process is told this
// instead of the job's own result.
void dvconErrorFlagSet(bool failed);
bool dvconErrorFlagGet();

// Package synchronisation of the current job.
void dvconPackageSyncReset();
const char* dvconPackageSyncDirGet();  // null if there is none
