// Inside the library: finishes a job. Writes its output, frees its structure file and answers the
// parent process.
#pragma once

#include "driver/dvcon/request.h"

struct dvfFile;

// Finishes a job and takes ownership of `structureFile`, which may be null. `status` is 1 if the
// conversion succeeded. `nested` is true if the caller reports the result himself. Returns 0, or -1
// if the run must stop or a nested conversion failed.
int dvconJobFinish(int status, dvfFile* structureFile, dvconCompleteFunction complete, bool nested);
