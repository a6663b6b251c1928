// Runs of programs that do more with requests than to convert one after the other (start.h).
#pragma once

#include "driver/dvcon/request.h"

class dvconXmlFile;
struct dvfFile;

// ---- One result of all requests

// `convert` runs once, and its structure file is written. With option "o", or with several requests, it
// gets no model and visits the requests itself. The number of failures, with those of visits; -1 when
// nothing ran.
int dvconMainSingle(int argumentCount, char** arguments, dvconConvertFunction convert,
                    dvconCompleteFunction complete);

// Gives each request to `visit`, which answers 0 for a failure and -1 to stop. Whether one succeeded.
using dvconVisitFunction = int (*)(const char* recipe, const char* file, const char* workspace,
                                   const char* part, const char* form, const char* outputName,
                                   const char* outputDirectory);
bool dvconJobsVisit(dvconVisitFunction visit);

// Takes over the structure file of a visit. With `status` 1 the shape of its top component is written,
// with 0 nothing. 0, or -1 for another status or when that fails (reported).
int dvconFileComplete(int status, dvfFile* structureFile, dvconCompleteFunction complete);

// ---- Jobs of other kinds than conversions

// Does what a job file says whose outermost element is "printconfig", or "ksc" for clashes. Other than 0
// when the job is done.
using dvconJobFunction = int (*)(const char* jobFile);

// Takes over a "publish" job: reads the rest of the open job file, with the elements of jobs/words.h.
// Other than 0 when the job is done. A callback that has called dvconJobFileInput leaves the conversion
// to the driver.
using dvconPublishFunction = int (*)(dvconXmlFile* jobFile);

// The setters return the earlier callback, null without any. From the first one on, a server's "$JOB$"
// is a request for the job file itself, not for the model in it.
dvconJobFunction dvconJobPrintCallbackSet(dvconJobFunction callback);
dvconJobFunction dvconJobClashCallbackSet(dvconJobFunction callback);
dvconPublishFunction dvconJobPublishCallbackSet(dvconPublishFunction callback);
dvconJobFunction dvconJobPrintCallbackGet();
dvconJobFunction dvconJobClashCallbackGet();
dvconPublishFunction dvconJobPublishCallbackGet();

// Does the jobs that the command line or the parent names. The number of failures, -1 when nothing ran.
int dvconDoJob(int argumentCount, char** arguments, dvconCompleteFunction complete);
