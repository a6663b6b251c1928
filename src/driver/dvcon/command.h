// Requests: there is one for each model to convert. A conversion can ask for further models, which
// become requests below its own.
//
// So requests form a tree. Those from the command line and from the parent process are the children
// of the root, which is no request itself. The result of a `nested` request is merged into the
// structure file of the nearest request above it that isn't nested. Functions that receive and
// complete requests are in request.h.
#pragma once

#include <cstdint>

struct dvfFile;
struct dvconQueue;

// A request to convert a model. It owns its texts, which may be null.
struct dvconCommand {
  dvconCommand* next;
  dvconCommand* children;  // run after this one
  dvconQueue* queue;       // index of the children, since there may be 100,000
  dvconCommand* parent;
  // The result: a structure file, which lists the components of the product. It belongs to the
  // request while its model is converted. If `nested` is true, this is the structure file of
  // another request, into which the result is merged.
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

// What a new request asks for. The members have the same meaning as those of dvconCommand. Settings
// of the run take the place of a recipe, an output name and a folder that are null.
struct dvconWanted {
  const char* recipe = nullptr;
  const char* file = nullptr;
  const char* workspace = nullptr;
  const char* part = nullptr;
  const char* form = nullptr;
  const char* outputName = nullptr;
  const char* outputDirectory = nullptr;
  int32_t level = 1;
  bool nested = false;
};

// Adds a request below `command`, with copies of the texts. Does nothing if the same request exists
// already, or if its level is beyond the number of levels that the job converts. The new request
// comes right after `insertAfter`, or last if that isn't in the list.
void dvconCommandFileAdd(dvconCommand* command, const dvconWanted& wanted,
                         const dvconCommand* insertAfter = nullptr);

// Looks at all source files that the result of a request refers to. Adds requests for models that
// must become files of their own, and for textures.
void dvconCommandFilesCollect(dvconCommand* command);

// The conversion of a model can bring along other models. So this function looks at the requests
// that follow the current one. It removes them as long as their results would only repeat models
// that the current structure file (the list of the product's components) already contains.
void dvconCommandSkipConverted();

// Frees a list of requests with everything below them, but not their results, the structure files.
void dvconCommandListFree(dvconCommand* first);

// ---- The current request

int32_t dvconCommandsWaitingGet();  // from the command line, not started yet
bool dvconCommandIsTopLevel();      // from the command line or the parent process
// The result of a request is a structure file, the list of a product's components. Returns the
// structure file of another request into which the result of the current one will be merged.
// Returns null if the current request gets a structure file of its own.
dvfFile* dvconCommandGetTop();
// A request can lead to further requests, for other models of the same product. Returns the
// structure file (the list of the product's components) of the first request, from which the
// current one has come. Returns null if there is no current request.
dvfFile* dvconFileCacheGet();
int32_t dvconLevelGet();
void dvconLevelSet(int32_t level);
