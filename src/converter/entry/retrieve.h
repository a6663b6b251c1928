// Gets models from the host.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// An assembly without its components. 0, or the host's status.
int dtarnAssemblyRetrieveBare(const char16_t* name, int fileType, ZemMdl* assembly);

// Makes the job convert its assembly, which is in session, in the simplified representation `name`. An
// empty name stands for the active one. 0, or the host's status.
int dtarnRepresentationUse(const dtarnFile* job, const char* name);

// ---- Inside the entry: the job's model

// In place of the host's status: the message says more.
constexpr int DTARN_RETRIEVE_REPORTED = 1;

// 0 with the model in `job->model`, or the host's status. Without a representation the model comes as a
// whole; only in minimum-memory mode it comes without its components, when their assembly has nothing
// that needs them.
int dtarnModelRetrieve(dtarnFile* job, const char* representation);
