// Saves the source files of a model, the files of the host itself, as part of a job's output. The
// host writes them, and the driver adds them to the output. structure/dvf/names/naming.h determines
// their folder.
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnFile;

// Returns whether the job asks only for the source files, so the model needn't be converted.
bool dtarnWantsSourceOnly(const dtarnFile* job);

// A job can export a package, the source files of all models in a list. If this job does, saves
// these models from the open workspace. Call it before the job loads its model. Returns true on
// success and for all other jobs, and false after it has reported an error.
bool dtarnPackageSave(dtarnFile* job);

// If the job asks for source files, saves the loaded model and all models that it refers to.
// Returns false after it has reported an error, and true in all other cases.
bool dtarnSourceSave(dtarnFile* job);

// Saves a model and all models that it refers to into a folder. Returns 0 on success, -1 after it
// has reported an error.
int dtarnModelSave(ZemMdl model, const char* folder);

// With a model, the host saves components only if it has loaded them, or if they lie beside their
// assembly. Adds all others that the conversion finds through the recipe's search paths to
// `folder`, where the host has saved `model`. Returns false after it has reported an error.
bool dtarnFoundModelsSave(dtarnFile* job, ZemMdl model, const std::string& folder);

// Exports the source files of a model from the open workspace. `url` identifies the model there.
// Returns false after it has reported an error.
bool dtarnSourceExport(dtarnFile* job, const char16_t* url);
