// Runs of programs that do more than convert one request after the other, for which start.h is
// enough.
#pragma once

#include "driver/dvcon/request.h"

class dvconXmlFile;
struct dvfFile;

// ---- One result of all requests

// Calls `convert` once and writes its structure file. With option "o", or if there are several
// requests, `convert` gets no model and must visit the requests itself (dvconJobsVisit). Returns
// the number of failures, including those of visits, or -1 if nothing was run.
int dvconMainSingle(int argumentCount, char** arguments, dvconConvertFunction convert,
                    dvconCompleteFunction complete);

// dvconJobsVisit calls `visit` for each request and returns whether any call succeeded. `visit`
// returns 0 for a failure and -1 to stop.
using dvconVisitFunction = int (*)(const char* recipe, const char* file, const char* workspace,
                                   const char* part, const char* form, const char* outputName,
                                   const char* outputDirectory);
bool dvconJobsVisit(dvconVisitFunction visit);

// Completes a visit and takes ownership of its structure file. If `status` is 1, the shape of the
// top component is written, if it is 0, nothing is written. Returns 0, or -1 for another status or
// after an error.
int dvconFileComplete(int status, dvfFile* structureFile, dvconCompleteFunction complete);

// ---- Jobs of other kinds than conversions

// Does a job whose file has the outermost element "printconfig", or "ksc" for clashes. Returns 0 if
// the job failed.
using dvconJobFunction = int (*)(const char* jobFile);

// Does a "publish" job: reads the rest of the open job file, whose elements are in jobs/words.h.
// Returns 0 if the job failed. If the callback calls dvconJobFileInput, the driver does the
// conversion.
using dvconPublishFunction = int (*)(dvconXmlFile* jobFile);

// Each setter returns the earlier callback, or null if there was none. As soon as one callback is
// set, a server's "$JOB$" line requests the job file itself, not the model in it.
dvconJobFunction dvconJobPrintCallbackSet(dvconJobFunction callback);
dvconJobFunction dvconJobClashCallbackSet(dvconJobFunction callback);
dvconPublishFunction dvconJobPublishCallbackSet(dvconPublishFunction callback);
dvconJobFunction dvconJobPrintCallbackGet();
dvconJobFunction dvconJobClashCallbackGet();
dvconPublishFunction dvconJobPublishCallbackGet();

// Does all jobs that the command line or the parent process names. Returns the number of failures,
// or -1 if nothing was run.
int dvconDoJob(int argumentCount, char** arguments, dvconCompleteFunction complete);
