// Starts the conversion driver and sets up a run.
//
//   dvconInit("tarn2ks", nullptr, "What it does.\n", nullptr);
//   int count = dvconArgumentsParse(argc, argv, true, &files);   // options.h
//   if (dvconWorkerSetup(count, files) == 0) dvconJobsRun(convert, complete);
#pragma once

#include <cstdint>
#include <string>

#include "driver/dvcon/request.h"

// Initialises the driver and the libraries that it uses, and fills their tables of functions.
// `banner`, `description` and `version` are static texts or null. `banner` and `description` are
// part of the usage text.
void dvconInit(const char* programName, const char* banner, const char* description,
               const char* version);

// Does the same as dvconInit, but without the options of the command line. Further calls for the
// same program do nothing.
void dvconInitOnce(const char* programName, const char* banner, const char* description,
                   const char* version);

// Applies the arguments. If there are none, the run is interactive and prints nothing. Returns 1.
int dvconStart(int argumentCount, char** arguments);

// Changes the name of a request's model to the one that its structure file uses: the spelling of
// `file`, and the `part` of a family ("" for none). If null, the structure file uses the names of
// the request.
extern void (*dvconModelNameHook)(bool inWorkspace, std::string* file, std::string* part);

// Registers a worker with its server, tells the parent process of a child that it is ready, or
// turns `files` into requests. Returns 0, or -1 after an error.
int dvconWorkerSetup(int fileCount, char** files);

// Restores the state before the start: settings, requests, connection, log.
void dvconReset();

// Opens a TCP connection to the parent process. Returns 0, or -1 after an error.
int dvconServerConnect(const char* host, int port);

// Asks the helper server for a new process after this job. Returns 0 if the server agrees, or -1
// after an error.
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
