// Loads models with the host's functions.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// Loads an assembly without its components. Returns 0 or the host's status.
int dtarnAssemblyRetrieveBare(const char16_t* name, int fileType, ZemMdl* assembly);

// Makes the job convert its assembly, which must be in session, in the simplified representation
// `name`. An empty name selects the active representation. Returns 0 or the host's status.
int dtarnRepresentationUse(const dtarnFile* job, const char* name);

// ---- Inside the entry: the job's model

// Returned instead of the host's status if a more specific error has been reported.
constexpr int DTARN_RETRIEVE_REPORTED = 1;

// Loads the job's model into `job->model`. Returns 0 or the host's status. Without a representation
// the complete model is loaded; only in minimum-memory mode an assembly is loaded without its
// components, unless its features need them.
int dtarnModelRetrieve(dtarnFile* job, const char* representation);
