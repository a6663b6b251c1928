// Loads models with the host's functions.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Loads an assembly without its components. Returns 0 or the host's status.
int dtarnAssemblyRetrieveBare(const char16_t* name, int fileType, ZemMdl* assembly);

// Returns a model that may be in the host's memory or not. If it isn't, loads it, an assembly
// without its components, and sets `isLoaded`: the caller must then erase it. Returns null if that
// fails.
ZemMdl dtarnModelFindOrLoad(const char16_t* name, int fileType, bool* isLoaded);

// Chooses the simplified representation in which the job's assembly is converted: with all or only
// some of its components. The host must have loaded the assembly. If `name` is empty, this is the
// active representation. Returns 0 or the host's status.
int dtarnRepresentationUse(const dtarnFile* job, const char* name);

// ---- Inside the entry: the job's model

// dtarnModelRetrieve returns this in place of the host's status if it has already reported a more
// specific error.
constexpr int DTARN_RETRIEVE_REPORTED = 1;

// Loads the job's model into `job->model`. `representation` is the name of a simplified
// representation, which contains only some components, or null for the complete model. In
// minimum-memory mode (one model at a time), an assembly is loaded without its components, unless
// its features need them. Returns 0 or the host's status.
int dtarnModelRetrieve(dtarnFile* job, const char* representation);
