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
const char* dvconRecipeNameGet();  // option "r"; null without it
const char* dvconOutputPathGet();  // option "p"; null without it
const char* dvconOutputNameGet();  // option "o"; null once a request has it
drcpFile* dvconRecipeLoad();       // the recipe of the options; null on failure (reported)

// Files that travel with the output (option "a"), until the run is complete.
void dvconAdditionalFileAdd(const char* path);
const std::vector<std::string>& dvconAdditionalFilesGet();

// What the job file at work says; null where it says nothing.
const char* dvconJobInputPathGet();
const char* dvconJobFileNameGet();
const char* dvconJobWorkspaceGet();  // may hold a password
const char* dvconJobPartNameGet();
const char* dvconJobFormNameGet();

// For the program that uses the driver; dvconReset leaves them. Without the switch there are no
// thumbnails, whatever a job asks for. Nobody here reads the value.
void dvconThumbnailSwitchSet(bool isOn);
bool dvconThumbnailSwitchGet();
void dvconUserValueSet(int32_t value);
int32_t dvconUserValueGet();

// Seconds; 0 for none. They come from the recipe of each job.
int32_t dvconTimeoutShortGet();
int32_t dvconTimeoutLongGet();
void dvconTimeoutsSet(drcpFile* recipe);

// The translation into another system's document failed: the parent hears of that instead of the
// job's own result.
void dvconErrorFlagSet(bool failed);
bool dvconErrorFlagGet();

// Package synchronisation, of one job.
void dvconPackageSyncReset();
const char* dvconPackageSyncDirGet();  // null without one
