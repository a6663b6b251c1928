// Settings of the run: from the command line (options.h), the default recipe and the program that
// uses the driver. They hold for the whole process, until dvconReset (start.h).
#pragma once

#include <cstdint>

#include "structure/dvf/driver_hooks.h"

struct drcpFile;

int32_t dvconRunModeGet();  // DVF_RUN_...
int dvconRunModeSet(int32_t mode);
int32_t dvconNameCaseGet();  // DVF_ORIENTATION_...
void dvconNameCaseSet(int32_t orientation);
uint32_t dvconFlagsGet();  // DVF_DRIVER_...
void dvconFlagsSet(uint32_t flags);

const char* dvconVersionGet();
const char* dvconRecipeNameGet();  // option "r"; null without it
const char* dvconOutputPathGet();  // option "p"; null without it
const char* dvconOutputNameGet();  // option "o"; null once a request has it
drcpFile* dvconRecipeLoad();       // the recipe of the options; null on failure (reported)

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
