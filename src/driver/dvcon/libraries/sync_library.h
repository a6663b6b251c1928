// Inside the library: the workgroup manager's library that copies models from a workspace to the
// disk. It isn't part of this system; the recipe names it.
//
// Its functions answer above 0 for success. Texts that they set are the library's own.
#pragma once

#include <cstdint>

struct drcpFile;
struct dsoFile;

enum { DVCON_SYNC_RESTART = -100 };  // the library can't go on in this process

// Entry points of the library. Null for one of the last three that it doesn't have.
struct dvconSyncLibrary {
  dsoFile* library;  // null until one is loaded
  void* context;     // the library's own
  bool utf8;         // it takes texts in UTF-8, else in the system's set
  int (*initialize)(int version, void* extra, void** context, char** text, char** message);
  int (*syncModel)(const char* source, char** localFile, void** handle, void* context,
                   char** message);
  void (*cleanModel)(void* context, char** message);
  void (*terminate)(void* context, char** message);
  int (*syncModelAlone)(const char* source, char** localFile, void** handle, void* context,
                        char** message);
  // `updated`: for each model its files and a null, then one more null. The caller frees it all.
  int (*syncModels)(const char* source, const char* const* models, int count, char*** updated,
                    char** localFile, void* context, char** message);
  int (*useUtf8)(const char* wanted);
};

// Loads the library that the recipe names. False on failure (reported).
bool dvconFileSyncLoad(drcpFile* recipe, void* extra, dvconSyncLibrary* sync);
void dvconSyncLibraryClose(dvconSyncLibrary* sync);

// Passes on what the library says about a failure, and asks for a new process when it wants one.
void dvconSyncFailureReport(const drcpFile* recipe, int result, const char* message);

void dvconSyncMessageMonitor(const char* message);  // may be null
