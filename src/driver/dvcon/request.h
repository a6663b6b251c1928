// The driver's interface for the job loop: get a request, convert it, return the result.
//
//   while (dvconChildMultiFileCommandGet(&recipe, &file, ...) == 1) {
//     dvfFile* result = ...;
//     if (dvconChildMultiFileCommandComplete(result ? 1 : 0, result, closeModels) != 0) break;
//   }
//
// Requests come from the command line or from the parent process (protocol.h), which is told how
// each of them ended.
#pragma once

#include <cstdint>

struct dvfFile;

// Type of a function that is called when a job is complete and its structure file (the list of the
// product's components) is freed. If it returns -1, the job loop ends.
using dvconCompleteFunction = int (*)();

// Type of a function that converts the model of a request. It returns 1 with a structure file,
// which lists the components of the product, 0 if the conversion has failed, or -1 to end the job
// loop.
using dvconConvertFunction = int (*)(const char* recipe, const char* file, const char* workspace,
                                     const char* part, const char* form, const char* outputName,
                                     const char* outputDirectory, dvfFile** structureFile);

// Gets the next request, from the command line or the parent process. Returns 1 and its texts,
// which belong to the request and may be null. Returns 0 if there are no more requests.
int dvconChildMultiFileCommandGet(const char** recipe, const char** file, const char** workspace,
                                  const char** part, const char** form, const char** outputName,
                                  const char** outputDirectory);

// Gets the next request that has already been received, without waiting for the parent process.
// Returns 0 on success, or -1 if there is none.
int dvconChildMultiFileCommandCurrent(const char** recipe, const char** file,
                                      const char** workspace, const char** part, const char** form,
                                      const char** outputName, const char** outputDirectory);

// Completes the current request: writes the output and takes ownership of `structureFile`, which
// may be null. `status` is 1 for a converted model and 0 for a failed one. There must be a current
// request. Returns 0, even if the job has failed, or -1 to end the job loop.
int dvconChildMultiFileCommandComplete(int status, dvfFile* structureFile,
                                       dvconCompleteFunction complete);

// Reads one request from the parent process. Returns 1 and its texts, which the caller must free.
// Returns 0 if there are no more requests. Returns -1 for an unusable request, after the parent
// process was told that it has failed.
int dvconChildCommandRead(char** recipe, char** file, char** workspace, char** part, char** form,
                          char** outputName, char** outputDirectory);

// Tells the parent process how its request ended, and clears the data of this request. `status` is
// 0 for success, or -1 for a failure.
void dvconChildCompleteCommand(int status);

// Requests contain special characters as escapes: "@_" is a blank, "@@" an '@', "@HJ" the character
// 2, "@00E9" an e with an acute accent. Replaces them in `text` by the characters.
void dvconStringDecode(char* text);

// ---- Data of the current request. It is cleared when the request is complete.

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
  DVCON_LEVELS_SINGLE = 1,       // requested as "singlelevel"
  DVCON_LEVELS_VIEW_SINGLE = 3,  // requested as "viewsingle"
};
int32_t dvconSingleLevelModeGet();
void dvconSingleLevelModeSet(int32_t mode);
int32_t dvconSingleLevelDepthGet();  // -1: no limit

// An attribute file (option "attrxml") can give attributes to single components. Returns whether it
// does so for components below this one. If so, the component can't share its content with others
// that show the same model. `ids` are the ids of the components that lead from the product down to
// this one, and its own id at the end.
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
bool dvconDummyZrlGet();  // the job asks for a document without content
int32_t dvconAutomatedTestGet();
void dvconAutomatedTestSet(int32_t flags);

// ---- Counters of the process

int32_t dvconJobNumberGet();  // from 1
void dvconJobNumberSet(int32_t number);
int32_t dvconFailureCountGet();
void dvconFailureCountSet(int32_t count);
int32_t dvconExitCommandCountGet();  // requests after which a worker ends; 0: no limit
void dvconExitCommandCountSet(int32_t count);
