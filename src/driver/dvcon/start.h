// Start of the conversion driver and its set-up for a run.
//
//   dvconInit("tarn2ks", nullptr, "What it does.\n", nullptr);
//   int count = dvconArgumentsParse(argc, argv, true, &files);   // options.h
//   if (dvconWorkerSetup(count, files) == 0) dvconJobsRun(convert, complete);
#pragma once

#include <cstdint>
#include <string>

#include "driver/dvcon/request.h"

// Starts the libraries below and fills their hooks. The last three are static texts or null; the
// first two of them go into the usage text.
void dvconInit(const char* programName, const char* banner, const char* description,
               const char* version);

// The same without the options of the command line, and only once for a program.
void dvconInitOnce(const char* programName, const char* banner, const char* description,
                   const char* version);

// Takes the arguments; without any the run is an interactive one that says nothing. 1.
int dvconStart(int argumentCount, char** arguments);

// How the converter names the model of a request in its structure file: the spelling of `file`, and the
// `part` of a family ("" for none). Null: as requests name it.
extern void (*dvconModelNameHook)(bool inWorkspace, std::string* file, std::string* part);

// Registers a worker with its server, tells the parent of a child that it is ready, or turns
// `files` into requests. 0, or -1 when that failed (reported).
int dvconWorkerSetup(int fileCount, char** files);

// Back to the state before the start: settings, requests, channel, log.
void dvconReset();

// Makes a TCP connection the line to the parent. 0 or -1 (reported).
int dvconServerConnect(const char* host, int port);

// Asks the helper server for a new process after this job: 0 when it agreed, -1 (reported).
int dvconServerRestart();

bool dvconDirectoryHasShapeFile(const char* directory);  // "*.ol"

// ---- Whole runs. More of them: runs.h

// Parses the command line and sets the run up: 0, or -1 when nothing can run (reported).
int dvconSetup(int argumentCount, char** arguments);

// Parses, sets up and converts everything. The number of failed requests, -1 when nothing ran.
int dvconMain(int argumentCount, char** arguments, dvconConvertFunction convert,
              dvconCompleteFunction complete);
int dvconJobsRun(dvconConvertFunction convert, dvconCompleteFunction complete);
