// Runs of programs that don't simply convert one request after the other. For simple ones, such as
// the converter, start.h is enough. Only programs outside the repository call these functions.
#pragma once

#include "driver/dvcon/request.h"

class dvconXmlFile;
struct dvfFile;

// ---- One result of all requests

// Runs a program that makes one result of all requests: calls `convert` once and writes the
// structure file that it returns, the list of the product's components. If there is only one
// request and the command line gives no name for the output (option "o"), `convert` gets its model.
// Otherwise it gets no model and must visit the requests itself (dvconJobsVisit). Returns the
// number of failures, including those of visits, or -1 if nothing was run. `complete` may be null;
// it is called at the end.
int dvconMainSingle(int argumentCount, char** arguments, dvconConvertFunction convert,
                    dvconCompleteFunction complete);

// Type of the function that dvconJobsVisit calls for each request. It returns 1 for success, 0 for
// a failure and -1 to stop. dvconJobsVisit returns whether any call has succeeded.
using dvconVisitFunction = int (*)(const char* recipe, const char* file, const char* workspace,
                                   const char* part, const char* form, const char* outputName,
                                   const char* outputDirectory);
bool dvconJobsVisit(dvconVisitFunction visit);

// Completes one of the requests that dvconJobsVisit goes through, and takes ownership of its
// structure file, the list of the product's components. If `status` is 1, writes the shape of the
// product; if it is 0, writes nothing. Returns 0, or -1 for another status or after an error.
// `complete` may be null; it is called after the structure file was freed.
int dvconFileComplete(int status, dvfFile* structureFile, dvconCompleteFunction complete);

// ---- Jobs of other kinds than conversions

// Type of a function for jobs that aren't conversions. The outermost element of such a job file is
// "printconfig", or "ksc" for a search for clashes. It returns 0 if the job has failed, and any
// other value if it has succeeded.
using dvconJobFunction = int (*)(const char* jobFile);

// Type of a function for "publish" jobs, which ask for a conversion. It reads the rest of the open
// job file, whose elements are in jobs/words.h. If it calls dvconJobFileInput, the driver does the
// conversion. It returns 0 if the job has failed, and any other value if it has succeeded.
using dvconPublishFunction = int (*)(dvconXmlFile* jobFile);

// The functions below set and return the functions that do jobs of three kinds: "printconfig" jobs,
// searches for clashes, and "publish" jobs, which ask for a conversion. Each setter returns the
// earlier function, or null. As soon as one is set, a job that a server sends ("$JOB$" line)
// becomes a request for the job file itself, not for the model in it.
dvconJobFunction dvconJobPrintCallbackSet(dvconJobFunction callback);
dvconJobFunction dvconJobClashCallbackSet(dvconJobFunction callback);
dvconPublishFunction dvconJobPublishCallbackSet(dvconPublishFunction callback);
dvconJobFunction dvconJobPrintCallbackGet();
dvconJobFunction dvconJobClashCallbackGet();
dvconPublishFunction dvconJobPublishCallbackGet();

// Does all jobs that the command line or the parent process names. Returns the number of failures,
// or -1 if nothing was run.
int dvconDoJob(int argumentCount, char** arguments, dvconCompleteFunction complete);
