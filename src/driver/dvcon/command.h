// Requests: one for each model to convert. Models that a conversion asks for become requests below
// it.
//
// Requests form a tree. Those from the command line and from the parent process are children of the
// root, which is no request itself. A `nested` request adds to the structure file of the nearest
// request above it that isn't nested. Functions that receive and complete requests are in
// request.h.
#pragma once

#include <cstdint>

struct dvfFile;
struct dvconQueue;

// Texts are owned and may be null.
struct dvconCommand {
  dvconCommand* next;
  dvconCommand* children;  // run after this one
  dvconQueue* queue;       // index of the children, since there may be 100,000
  dvconCommand* parent;
  // Owned while the request runs. A nested request has that of its owner.
  dvfFile* structureFile;
  char* recipe;
  char* file;
  char* workspace;  // may hold ":passwd:" and a password: print it through dpgPasswordMask only
  char* part;
  char* form;
  char* outputName;
  char* outputDirectory;
  int32_t level;  // level of the model in its assembly, from 1
  bool nested;
};

// Adds a request to the children of `command`, unless it exists already or its level is deeper than
// the job goes. Null texts are replaced by the defaults of the run. The new request follows
// `insertAfter` if that is in the list, else it goes to the end.
void dvconCommandFileAdd(dvconCommand* command, const char* recipe, const char* file,
                         const char* workspace, const char* part, const char* form,
                         const char* outputName, const char* outputDirectory, int32_t level,
                         bool nested, const dvconCommand* insertAfter);

// Adds requests for the models and textures in the source records of the command's structure file:
// for models that become separate outputs, and for textures.
void dvconCommandFilesCollect(dvconCommand* command);

// Removes the requests after the current nested one, as long as their models are already in the
// structure file, because other models have brought them along.
void dvconCommandSkipConverted();

// Frees a whole list with everything below it, but no structure files.
void dvconCommandListFree(dvconCommand* first);

// ---- The current request

int32_t dvconCommandsWaitingGet();  // from the command line, not started yet
bool dvconCommandIsTopLevel();      // from the command line or the parent process
// The structure file to which a nested request adds, else null.
dvfFile* dvconCommandGetTop();
// The structure file of the top-level request above the current one.
dvfFile* dvconFileCacheGet();
int32_t dvconLevelGet();
void dvconLevelSet(int32_t level);
