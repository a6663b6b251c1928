// Inside the library: the interface of another library, which copies models from a workspace of the
// data-management system to the disk. That library isn't part of this system; the recipe (the
// conversion's settings) names it.
//
// Its functions return a value above 0 on success. It owns the texts that it returns.
#pragma once

#include <cstdint>

struct drcpFile;
struct dsoFile;

enum { DVCON_SYNC_RESTART = -100 };  // the library needs a new process

// The functions of the library that copies models from the data-management system to the disk. The
// last three are null if the library doesn't have them.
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
  // Copies the `count` models in `models`, and returns a value above 0 on success. `updated`
  // receives a list of the copied files: those of each model, followed by a null pointer, and one
  // more null pointer at the end. A model without copied files has its null pointer, too. The caller
  // frees the list and its texts.
  int (*syncModels)(const char* source, const char* const* models, int count, char*** updated,
                    char** localFile, void* context, char** message);
  int (*useUtf8)(const char* wanted);
};

// Loads the library that the recipe (the conversion's settings) names, initialises it and fills
// `sync` with its functions. `extra` is passed to the library and may be null. Returns false after
// an error.
bool dvconFileSyncLoad(drcpFile* recipe, void* extra, dvconSyncLibrary* sync);
void dvconSyncLibraryClose(dvconSyncLibrary* sync);

// Reports the error message of the library that copies models from the data-management system.
// `result` is the value that the library's function has returned. If that asks for a new process,
// asks the server that has started this process for one.
void dvconSyncFailureReport(const drcpFile* recipe, int result, const char* message);

void dvconSyncMessageMonitor(const char* message);  // `message` may be null
