// Inside the library: the end of a job. Its output is written, its structure file freed and the
// parent answered.
#pragma once

#include "driver/dvcon/request.h"

struct dvfFile;

// Takes over `structureFile`, which may be null. `status` is 1 when the conversion succeeded.
// `nested` is set when the caller reports the result itself. 0, or -1 when the run must stop or a
// nested conversion failed.
int dvconJobFinish(int status, dvfFile* structureFile, dvconCompleteFunction complete, bool nested);
