// Saves the source files of a model as part of a job's output. The host writes them, and the driver
// adds them to the output. structure/dvf/names/naming.h determines their folder.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Returns whether the job asks only for the source files, so the model needn't be converted.
bool dtarnWantsSourceOnly(const dtarnFile* job);

// If the job exports a package, saves the listed models from the open workspace. Must be called
// before the job loads its model. Returns true also for other jobs, and false after it has reported
// an error.
bool dtarnPackageSave(dtarnFile* job);

// Saves the loaded model and all models that it refers to, if the job asks for source files.
// Returns true also if it doesn't, and false after it has reported an error.
bool dtarnSourceSave(dtarnFile* job);

// Saves a model and all models that it refers to into a folder. Returns 0 on success, -1 after it
// has reported an error.
int dtarnModelSave(ZemMdl model, const char* folder);

// Exports the source files from the open workspace; `url` identifies the model there. Returns false
// after it has reported an error.
bool dtarnSourceExport(dtarnFile* job, const char16_t* url);
