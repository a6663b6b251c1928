// Functions of the conversion driver that the structure model and the writers call. The driver is
// an upper module and fills this table when it starts. Until then each entry answers as for a
// single job that was started by hand. Messages and ticks go through dpgDriver
// (foundation/dpg/driver_hooks.h).
#pragma once

#include <cstdint>

struct drcpFile;
struct dvfAssembly;
struct dvfFile;
struct dvfTextureInput;

enum dvfRunMode : int32_t {
  DVF_RUN_NONE = 0,
  DVF_RUN_INTERACTIVE = 1,
  DVF_RUN_CHILD = 2,
  DVF_RUN_WORKER = 3,
  DVF_RUN_RESTARTING = 4,  // a worker that ends after the current job
};

// Value of `singleLevelModeGet`: converts a single level of the assembly, for viewing only.
constexpr int32_t DVF_LEVELS_VIEW_SINGLE = 3;

enum dvfOrientation : int32_t {
  DVF_ORIENTATION_STANDARD = 0,
  DVF_ORIENTATION_MOCKUP = 1,
  DVF_ORIENTATION_COLLABORATION = 2,
};

// The driver's flags: which outputs a job may write, and which events the driver wants to be told.
enum dvfDriverFlag : uint32_t {
  DVF_DRIVER_STRUCTURE = 0x1,
  DVF_DRIVER_SHAPES = 0x2,
  DVF_DRIVER_DRAWINGS = 0x4,
  DVF_DRIVER_THUMBNAILS = 0x8,
  DVF_DRIVER_REPORT_RECIPE = 0x10,
  DVF_DRIVER_REPORT_SOURCE = 0x20,
  DVF_DRIVER_REPORT_OUTPUT = 0x40,
  DVF_DRIVER_REPORT_STAGES = 0x80,
};

enum dvfServerType : int32_t { DVF_SERVER_NONE = 0, DVF_SERVER_HELPER = 1, DVF_SERVER_HQN = 2 };

enum dvfStageKind : int32_t { DVF_STAGE_SHORT = 1, DVF_STAGE_LONG = 2 };  // selects the time-out

// Functions of a loaded library that writes another format. They write directly into the output
// folder.
struct dvfExternalWriter {
  int (*structure)(dvfFile* file);  // null if no library is loaded
  int (*shape)(dvfFile* file, dvfAssembly* node);
};

struct dvfDriverHooks {
  // How the process runs
  int32_t (*runModeGet)();                // dvconRunModeGet
  int32_t (*orientationGet)();            // dvconNameCaseGet
  uint32_t (*flagsGet)();                 // dvconFlagsGet
  int32_t (*serverTypeGet)();             // dvconServerTypeGet
  void (*timeoutsSet)(drcpFile* recipe);  // dvconTimeoutsSet

  // The current request
  int32_t (*jobNumberGet)();         // dvconJobNumberGet
  int32_t (*levelGet)();             // dvconLevelGet
  int32_t (*singleLevelDepthGet)();  // dvconSingleLevelDepthGet
  int32_t (*singleLevelModeGet)();   // dvconSingleLevelModeGet
  dvfFile* (*commandGetTop)();       // dvconCommandGetTop: null unless the request is nested
  dvfFile* (*fileCacheGet)();        // dvconFileCacheGet
  const char* (*outputPathGet)();    // dvconOutputPathGet

  // Progress
  void (*stageReport)(int32_t kind, const char* text);   // dvconStageReport
  void (*progressPercent)(int32_t done, int32_t total);  // dvconProgressPercent
  void (*progressComplete)();                            // dvconProgressComplete
  void (*outputFileSet)(const char* name);               // dvconOutputFileSet

  // Package synchronisation, which is on when the output location contains a file named "pkgsync"
  void (*packageSyncReset)();    // dvconPackageSyncReset
  void (*packageSyncFlagSet)();  // call it when the file exists
  bool (*packageSyncFlagGet)();
  const char* (*packageSyncDirGet)();  // dvconPackageSyncDirGet; null when there is none

  // dvconTextureInfoRead: returns false after it has reported that the information can't be read.
  // The job then fails.
  bool (*textureInfoRead)(const char* model, dvfTextureInput* input);

  // Fetches a source from a data-management workspace (":hdws:"). `source`, `workspace` and
  // `directory` are replaced by new texts. The job fails if the result is below 1. The entry is
  // null if the driver can't do this; such jobs then fail with a message.
  int (*dataManagementOpen)(drcpFile* recipe, char** source, char** workspace, const char* part,
                            const char* form, char** directory, int32_t* workspaceState);
  // Collects the files of a source folder for a package export. May be null.
  void (*packageExportAdd)(const char* outputPath, const char* sourceDirectory);

  // dvconExternalWriterLoad: returns false after it has reported that there is no library for the
  // format.
  bool (*externalWriterLoad)(dvfFile* file, const char* format, dvfExternalWriter* writer);
  const char* (*externalExtensionGet)();  // extension of the library's files, with the '.'
};
extern dvfDriverHooks dvfDriver;
