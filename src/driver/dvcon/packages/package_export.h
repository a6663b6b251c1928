// Package export: a job whose output folder holds the list "pkgsync" also delivers the source files
// of the models in it, in one archive with a manifest.
//
// Whoever brings the models to the disk (driver/dvcon/libraries/data_management.h, or the host)
// says with dvconPackageSyncListSet which files came with each. dvconSourceArchiveCreate does the
// rest at the end of the job.
#pragma once

#include <string>
#include <vector>

struct dvfFile;

// For each model of the list, in its order, the files that were updated: names within the folder of
// the source files.
using dvconUpdatedFiles = std::vector<std::vector<std::string>>;

// The models that a list names, one on each line. A last line without an end is left out, so is a
// name that would lead to another folder (reported). Empty when there is no such file.
std::vector<std::string> dvconPkgsyncListRead(const std::string& path);

// The list of the job at work: "pkgsync" in its output folder.
std::vector<std::string> dvconPkgsyncListOfJob(const dvfFile* file);

// When nobody knows better: each model is its own file.
dvconUpdatedFiles dvconUpdatedListCreate(const std::vector<std::string>& models);

// Hands it over for the job at work.
void dvconPackageSyncListSet(const dvconUpdatedFiles& updated);
bool dvconPackageSyncListIsSet();

// Takes over the models that the host has written into the folder `from` for this structure file: into
// its folder of source files. Linked files share that, but each archive has its own models. Another
// file of the same name stays there, and the job fails. False after a report.
bool dvconSourcesAdd(const dvfFile* file, const std::string& from);

// Copies the files of a folder into another one, or only that of a name. Failures are reported, and
// the rest is copied; but another file of the same name there fails the job, before anything is copied.
void dvconSyncedFilesCopy(const std::string& source, const std::string& target, const char* name);
