// The job loop, and functions that create and free the context of a job (file.h).
//
// After the loop, dvconFailureCountGet (driver/dvcon/request.h) returns the number of failed jobs.
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfFile;

// Runs the job loop, at the start and again after the host has run macros. The host calls this
// function for its command "TARN2KS". Except on the first call, all models are erased from the
// host's memory before. Always returns 0.
int dtarnFileConvertContinue(int command, void* data);

// Runs the jobs that the driver supplies. Returns when there are no more jobs, or when the host
// must run macros before the next one.
void dtarnFileConvertMain();

// Converts the names in a request to lower case, and removes the version number of the file. `file`
// is the file of a model. If this file contains several variants (a family table), `part` is the
// name of one, otherwise it is empty. If the model isn't in a workspace, warns when the file on
// disk has another version than the requested one. The driver calls this function through
// dvconModelNameHook.
void dtarnRequestNameModel(bool inWorkspace, std::string* file, std::string* part);

// Creates the context of a job. The arguments are the texts of its request, and each of them may be
// null. Returns null after it has reported an error.
dtarnFile* dtarnFileConvertInit(const char* recipe, const char* file, const char* workspace,
                                const char* part, const char* form, const char* outputName,
                                const char* outputPath);

// Converts one job. Returns 1 on success and stores the structure file, which the caller owns, in
// `structureFile`. Any other result means that the job has failed.
int dtarnFileConvertStart(const char* recipe, const char* file, const char* workspace,
                          const char* part, const char* form, const char* outputName,
                          const char* outputPath, dvfFile** structureFile);

// Writes the number of jobs and of failed jobs into the host's trail file (its log).
void dtarnResultWrite();

// Cleans up after a job and removes its models from the host's memory. Always returns 0.
int dtarnFileConvertComplete();

// Creates a job context for an open structure file, with the settings of that file's recipe. The
// context owns `structureFile` from then on.
dtarnFile* dtarnFileCreate(dvfFile* structureFile);
void dtarnFileFree(dtarnFile* job);
