// The job loop, and functions that create and free the context of a job (file.h).
//
// After the loop, dvconFailureCountGet (driver/dvcon/request.h) returns the number of failed jobs.
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfFile;

// Action of the host command "TARN2KS". Removes all models from the session, except on its first
// call, and continues the job loop.
int dtarnFileConvertContinue(int command, void* data);

// Runs the jobs that the driver supplies. Returns when there are no more jobs, or when the host
// must run macros before the next one.
void dtarnFileConvertMain();

// Converts the names of a requested model to the form that its job uses. Called through
// dvconModelNameHook.
void dtarnRequestNameModel(bool inWorkspace, std::string* file, std::string* part);

// Creates the context of a job from the texts of its request, each of which may be null. Returns
// null after it has reported an error.
dtarnFile* dtarnFileConvertInit(const char* recipe, const char* file, const char* workspace,
                                const char* part, const char* form, const char* outputName,
                                const char* outputPath);

// Converts one job. Returns 1 on success and stores the structure file, which the caller owns, in
// `structureFile`. Returns 0 or -1 on failure.
int dtarnFileConvertStart(const char* recipe, const char* file, const char* workspace,
                          const char* part, const char* form, const char* outputName,
                          const char* outputPath, dvfFile** structureFile);

// Writes the number of jobs and of failed jobs into the host's trail file.
void dtarnResultWrite();

// Cleans up after a job and removes its models from the host's session. Always returns 0.
int dtarnFileConvertComplete();

// Creates a job context with the settings of the structure file's recipe. The context takes
// ownership of `structureFile`.
dtarnFile* dtarnFileCreate(dvfFile* structureFile);
void dtarnFileFree(dtarnFile* job);
