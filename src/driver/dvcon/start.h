// Starts the conversion driver and sets up a run.
//
//   dvconInit("tarn2ks", nullptr, "What it does.\n", nullptr);
//   int count = dvconArgumentsParse(argc, argv, true, &files);   // options.h
//   if (dvconWorkerSetup(count, files) == 0) dvconJobsRun(convert, complete);
#pragma once

#include <cstdint>
#include <string>

#include "driver/dvcon/request.h"

// Initialises the driver and the libraries that it uses. `banner`, `description` and `version` are
// static texts or null. The first two are shown when the user asks for help.
void dvconInit(const char* programName, const char* banner, const char* description,
               const char* version);

// Initialises the driver and the libraries that it uses, like dvconInit, but doesn't define the
// options of the command line. Further calls for the same program do nothing.
void dvconInitOnce(const char* programName, const char* banner, const char* description,
                   const char* version);

// Applies the arguments of the command line. If there are none, a user works with the host (the CAD
// program), and nothing is printed. Always returns 1.
int dvconStart(int argumentCount, char** arguments);

// Null, or a function that changes the names in a request to those that the structure file (the
// list of the product's components) uses for the model. `file` is the name of the model's file.
// `part` is the name of a variant of the model in that file, or "". `inWorkspace` tells whether the
// model comes from a workspace of the data-management system.
extern void (*dvconModelNameHook)(bool inWorkspace, std::string* file, std::string* part);

// Prepares a run according to the way in which the process was started. A worker (a process that
// gets its jobs from a server) registers with that server. A child tells its parent process that it
// is ready. Otherwise `files` are turned into requests. Returns 0, or -1 after an error.
int dvconWorkerSetup(int fileCount, char** files);

// Restores the state before the start: settings, requests, connection, log.
void dvconReset();

// Opens a TCP connection to the parent process. Returns 0, or -1 after an error.
int dvconServerConnect(const char* host, int port);

// Asks the server, from which this process gets its jobs, to replace this process by a new one
// after the current job. Returns 0 if it agrees, or -1 after an error.
int dvconServerRestart();

bool dvconDirectoryHasShapeFile(const char* directory);  // searches for "*.ol"

// ---- Whole runs (see also runs.h)

// Parses the command line and sets up the run. Returns 0, or -1 after an error if nothing can be
// run.
int dvconSetup(int argumentCount, char** arguments);

// dvconMain parses the command line, sets up the run and converts all requests. dvconJobsRun only
// converts them. Both return the number of failed requests; dvconMain returns -1 if nothing was
// run.
int dvconMain(int argumentCount, char** arguments, dvconConvertFunction convert,
              dvconCompleteFunction complete);
int dvconJobsRun(dvconConvertFunction convert, dvconCompleteFunction complete);
