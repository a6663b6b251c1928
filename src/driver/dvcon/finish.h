// Inside the library: finishes a job. Writes its output, frees its structure file and answers the
// parent process.
#pragma once

#include "driver/dvcon/request.h"

struct dvfFile;

// Finishes a job. Takes ownership of `structureFile`, which may be null. `complete` may be null; it
// is called at the end, to close the models. `status` is 1 if the conversion succeeded; any other
// value means that it failed. `nested` is true if the caller itself reports the result. Returns 0
// on success. Returns -1 if the run must stop, or if `nested` is set and the job has failed.
int dvconJobFinish(int status, dvfFile* structureFile, dvconCompleteFunction complete, bool nested);
