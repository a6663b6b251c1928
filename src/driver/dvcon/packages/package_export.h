// Package export: if the output folder of a job contains the list "pkgsync", the job also delivers
// the source files of the models in this list, in one archive with a manifest.
//
// The code that copies the models to the disk (driver/dvcon/libraries/data_management.h, or the
// host) calls dvconPackageSyncListSet with the files that came with each model.
// dvconSourceArchiveCreate does the rest at the end of the job.
#pragma once

#include <string>
#include <vector>

struct dvfFile;

// The updated files of each model, in the order of the list. Names are relative to the folder of
// the source files.
using dvconUpdatedFiles = std::vector<std::vector<std::string>>;

// Returns the models in a list, which has one name in each line. A last line without a line feed is
// ignored. A name that would lead to another folder is left out with a warning. Returns nothing if
// the file doesn't exist.
std::vector<std::string> dvconPkgsyncListRead(const std::string& path);

// Returns the list of the current job: "pkgsync" in its output folder.
std::vector<std::string> dvconPkgsyncListOfJob(const dvfFile* file);

// Returns a list in which each model consists only of its own file, for cases where nothing else is
// known.
dvconUpdatedFiles dvconUpdatedListCreate(const std::vector<std::string>& models);

// Stores the updated files for the current job.
void dvconPackageSyncListSet(const dvconUpdatedFiles& updated);
bool dvconPackageSyncListIsSet();

// Moves the models that the host has written to the folder `from` into the folder of source files
// that belongs to `file`. Linked files share this folder, but each archive contains only its own
// models. If the folder has another file of the same name, that file is kept and the job fails.
// Returns false after an error.
bool dvconSourcesAdd(const dvfFile* file, const std::string& from);

// Copies the files of a folder into another one, or only the file called `name` if that isn't null.
// If a copy fails, this is reported and the others are copied. But if `target` contains another
// file of the same name, the job fails before anything is copied.
void dvconSyncedFilesCopy(const std::string& source, const std::string& target, const char* name);
