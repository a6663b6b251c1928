// Inside the library: the interface of the workgroup manager's library, which copies models from a
// workspace to the disk. That library isn't part of this system; the recipe names it.
//
// Its functions return a value above 0 on success. The library owns the texts that it returns.
#pragma once

#include <cstdint>

struct drcpFile;
struct dsoFile;

enum { DVCON_SYNC_RESTART = -100 };  // the library needs a new process

// Entry points of the library. The last three are null if the library doesn't have them.
struct dvconSyncLibrary {
  dsoFile* library;  // null until a library is loaded
  void* context;     // for the library's own use
  bool utf8;         // true: texts for the library are in UTF-8
  int (*initialize)(int version, void* extra, void** context, char** text, char** message);
  int (*syncModel)(const char* source, char** localFile, void** handle, void* context,
                   char** message);
  void (*cleanModel)(void* context, char** message);
  void (*terminate)(void* context, char** message);
  int (*syncModelAlone)(const char* source, char** localFile, void** handle, void* context,
                        char** message);
  // `updated` receives the files of each model, followed by a null pointer, and one more null
  // pointer at the end. The caller frees the list and its texts.
  int (*syncModels)(const char* source, const char* const* models, int count, char*** updated,
                    char** localFile, void* context, char** message);
  int (*useUtf8)(const char* wanted);
};

// Loads the library that the recipe names. Returns false after an error.
bool dvconFileSyncLoad(drcpFile* recipe, void* extra, dvconSyncLibrary* sync);
void dvconSyncLibraryClose(dvconSyncLibrary* sync);

// Reports what the library says about a failure. If it needs a new process, asks the server for
// one.
void dvconSyncFailureReport(const drcpFile* recipe, int result, const char* message);

void dvconSyncMessageMonitor(const char* message);  // `message` may be null
