// Package export: if the output folder of a job contains the list "pkgsync", the job also delivers
// the source files of the models in this list, in one archive with a manifest.
//
// The code that copies the models to the disk (driver/dvcon/libraries/data_management.h, or the
// host) calls dvconPackageSyncListSet with the files that came with each model.
// dvconSourceArchiveCreate does the rest at the end of the job.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

struct dvfFile;

// The files that were copied to the disk for each model, in the order of the list "pkgsync". Names
// are relative to the folder of the source files.
using dvconUpdatedFiles = std::vector<std::vector<std::string>>;

// Reads a list of models from a file with one name in each line, which may have a version
// ("bolt.prt.3"). Leaves out names that would lead to another folder, with a warning. Returns
// nothing if the file doesn't exist.
std::vector<std::string> dvconPkgsyncListRead(const std::string& path);

// Reads the list of the models whose source files the current job has to deliver with its result:
// the file "pkgsync" in its output folder.
std::vector<std::string> dvconPkgsyncListOfJob(const dvfFile* file);

// The data-management library can copy several files for a model to the disk. If it doesn't tell
// which ones it has copied, this function makes the list of them: it assumes that each model has
// only its own file.
dvconUpdatedFiles dvconUpdatedListCreate(const std::vector<std::string>& models);

// Stores which files were copied for the models of the current job.
void dvconPackageSyncListSet(const dvconUpdatedFiles& updated);
bool dvconPackageSyncListIsSet();

// The source files that a job has saved into one folder: their names, and the folders from which
// their models came ("" if unknown).
using dvconSavedModels = std::map<std::string, std::string>;

// Adds the source file `path` to the list. `origin` is the folder from which its model came, or "".
// `target` is the file's place in the folder with all models. A job can save a model several times,
// and the copies may differ, for example in the time at which they were written: the first one is
// kept. But if the file `target` belongs to another model, returns false after an error.
bool dvconSavedModelAdd(dvconSavedModels* saved, const std::string& path, const std::string& target,
                        const std::string& origin);

// Returns the folder from which the model of a source file came, or "" if that is unknown.
using dvconOriginOf = std::function<std::string(const std::string& name)>;

// Adds source files to the job's output. The host (the CAD program) has written them to the folder
// `from`; they are moved to the folder for source files that belongs to `file`, the job's result.
// Results that are linked to each other share this folder, but each archive contains only its own
// models. If the folder has another file of the same name, that one is kept and the job fails.
// `originOf` may be null. Returns false after an error.
bool dvconSourcesAdd(const dvfFile* file, const std::string& from, const dvconOriginOf& originOf);

// Copies the files of a folder into another one, or only the file called `name` if that isn't null.
// If a copy fails, this is reported and the others are copied. But if `target` contains another
// file of the same name, the job fails before anything is copied.
void dvconSyncedFilesCopy(const std::string& source, const std::string& target, const char* name);
