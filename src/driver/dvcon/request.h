// The job loop's side of the driver: take a request, convert it, hand the result back.
//
//   while (dvconChildMultiFileCommandGet(&recipe, &file, ...) == 1) {
//     dvfFile* result = ...;
//     if (dvconChildMultiFileCommandComplete(result ? 1 : 0, result, closeModels) != 0) break;
//   }
//
// Requests come from the command line or, over a pipe, from the parent process (protocol.h), which
// is told how each one ended.
#pragma once

#include <cstdint>

struct dvfFile;

// Runs when a job is over and its structure file is freed. -1 ends the job loop.
using dvconCompleteFunction = int (*)();

// Converts one request: 1 with a structure file, 0 when it failed, -1 to stop.
using dvconConvertFunction = int (*)(const char* recipe, const char* file, const char* workspace,
                                     const char* part, const char* form, const char* outputName,
                                     const char* outputDirectory, dvfFile** structureFile);

// 1 with the texts of the next request, which belong to it and may be null; 0 when there is none.
int dvconChildMultiFileCommandGet(const char** recipe, const char** file, const char** workspace,
                                  const char** part, const char** form, const char** outputName,
                                  const char** outputDirectory);

// The next request without asking the parent: 0, or -1 when there is none.
int dvconChildMultiFileCommandCurrent(const char** recipe, const char** file,
                                      const char** workspace, const char** part, const char** form,
                                      const char** outputName, const char** outputDirectory);

// Takes over `structureFile` (may be null) and writes the output. `status` is 1 for a converted
// model, 0 for a failed one. Returns 0 also when the job failed; -1 ends the job loop. A
// request must be at work.
int dvconChildMultiFileCommandComplete(int status, dvfFile* structureFile,
                                       dvconCompleteFunction complete);

// Reads one request from the parent: 1 with new texts, 0 when there are no more, -1 when a request
// couldn't be used (answered already). Callers free the texts.
int dvconChildCommandRead(char** recipe, char** file, char** workspace, char** part, char** form,
                          char** outputName, char** outputDirectory);

// Tells the parent how the top-level request ended: 0 or -1. Clears what belonged to it.
void dvconChildCompleteCommand(int status);

// Decodes the '@' escapes of requests in place: "@_" is a blank, "@@" an '@', "@HJ" the character
// 2, "@00E9" an e with an acute accent.
void dvconStringDecode(char* text);

// ---- What is known about the request at work. Cleared when it is complete.

enum dvconFileType : int32_t {
  DVCON_FILE_UNKNOWN = 0,
  DVCON_FILE_DRAWING = 1,
  DVCON_FILE_ASSEMBLY = 2,
  DVCON_FILE_PART = 3,
};
int32_t dvconFileTypeGet();
void dvconFileTypeSet(int32_t type);

enum dvconSingleLevelMode : int32_t {
  DVCON_LEVELS_ALL = 0,
  DVCON_LEVELS_SINGLE = 1,       // "singlelevel"
  DVCON_LEVELS_VIEW_SINGLE = 3,  // "viewsingle"
};
int32_t dvconSingleLevelModeGet();
void dvconSingleLevelModeSet(int32_t mode);
int32_t dvconSingleLevelDepthGet();  // -1: no limit

// Whether the job has attributes (option "attrxml") for what lies below this component, found by the ids on
// the way to it. Then it can't share that with other occurrences of its model.
bool dvconComponentStandsApart(const int32_t* ids, int32_t count);

enum dvconContentType : int32_t {
  DVCON_CONTENT_NONE = 0,
  DVCON_CONTENT_HOST = 1,
  DVCON_CONTENT_FOREIGN = 2,
  DVCON_CONTENT_FOREIGN_GRAPHICS = 3,
  DVCON_CONTENT_ALTERNATE = 4,
};
int32_t dvconInputTypeGet();
void dvconInputTypeSet(int32_t type);
int32_t dvconOutputTypeGet();
void dvconOutputTypeSet(int32_t type);
bool dvconDummyZrlGet();  // a document without content was asked for
int32_t dvconAutomatedTestGet();
void dvconAutomatedTestSet(int32_t flags);

// ---- Counters of the process

int32_t dvconJobNumberGet();  // from 1
void dvconJobNumberSet(int32_t number);
int32_t dvconFailureCountGet();
void dvconFailureCountSet(int32_t count);
int32_t dvconExitCommandCountGet();  // requests after which a worker ends, 0: no limit
void dvconExitCommandCountSet(int32_t count);
