// Requests: one for each model to convert, and below it those that its conversion asks for.
//
// They form a tree. Requests from the command line and the parent process hang below the root,
// which is no request itself. A request that is `nested` adds to the structure file of the nearest
// request above it that isn't. Getting and completing them: request.h.
#pragma once

#include <cstdint>

struct dvfFile;
struct dvconQueue;

// Texts are owned and may be null.
struct dvconCommand {
  dvconCommand* next;
  dvconCommand* children;  // run after this one
  dvconQueue* queue;       // finds them: a list may have 100,000
  dvconCommand* parent;
  dvfFile* structureFile;  // owned while the request runs; of a nested one it is that of its owner
  char* recipe;
  char* file;
  char* workspace;  // may hold ":passwd:" and a password: print it through dpgPasswordMask only
  char* part;
  char* form;
  char* outputName;
  char* outputDirectory;
  int32_t level;  // of the model in its assembly, from 1
  bool nested;
};

// Adds a request to the list of `command`, unless it is there already or deeper than the job goes.
// Null texts take the defaults of the run. It goes behind `insertAfter` when that is in the list,
// else to the end.
void dvconCommandFileAdd(dvconCommand* command, const char* recipe, const char* file,
                         const char* workspace, const char* part, const char* form,
                         const char* outputName, const char* outputDirectory, int32_t level,
                         bool nested, const dvconCommand* insertAfter);

// Adds what the model-file records of the command's structure file ask for: models that become
// outputs of their own, and textures.
void dvconCommandFilesCollect(dvconCommand* command);

// Drops the requests right behind the nested one at work whose models are in the structure file by
// now: other models brought them along.
void dvconCommandSkipConverted();

// Frees a whole list with everything below it. Structure files are left alone.
void dvconCommandListFree(dvconCommand* first);

// ---- The request at work

int32_t dvconCommandsWaitingGet();  // from the command line, not begun yet
bool dvconCommandIsTopLevel();      // it came from the command line or the parent process
dvfFile* dvconCommandGetTop();      // the structure file that a nested request adds to, else null
dvfFile* dvconFileCacheGet();       // the structure file of the top-level request above it
int32_t dvconLevelGet();
void dvconLevelSet(int32_t level);
