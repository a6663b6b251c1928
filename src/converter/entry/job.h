// The job loop, and the context of one job (file.h).
//
// How the whole run went can be read afterwards: dvconFailureCountGet (driver/dvcon/request.h).
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnFile;
struct dvfFile;

// The action of the host command "TARN2KS".
int dtarnFileConvertContinue(int command, void* data);

// Takes jobs from the driver until it says exit, or until the host must run macros first.
void dtarnFileConvertMain();

// Spells the names of a requested model as its job will (dvconModelNameHook).
void dtarnRequestNameModel(bool inWorkspace, std::string* file, std::string* part);

// The context of a job from its texts, each of which may be null; null on failure (reported).
dtarnFile* dtarnFileConvertInit(const char* recipe, const char* file, const char* workspace,
                                const char* part, const char* form, const char* outputName,
                                const char* outputPath);

// Converts one job: 1 with a structure file in `structureFile`, which belongs to the caller; else 0
// or -1.
int dtarnFileConvertStart(const char* recipe, const char* file, const char* workspace,
                          const char* part, const char* form, const char* outputName,
                          const char* outputPath, dvfFile** structureFile);

// Writes into the host's trail file how many jobs there were and how many failed.
void dtarnResultWrite();

// The end of every job: takes its models out of the session. 0 always.
int dtarnFileConvertComplete();

// The context takes over `structureFile` and reads its recipe.
dtarnFile* dtarnFileCreate(dvfFile* structureFile);
void dtarnFileFree(dtarnFile* job);
