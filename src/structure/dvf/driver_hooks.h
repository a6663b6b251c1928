// What the structure model and the writers ask of the conversion driver, which stands above them
// and fills this table when it starts. Until then each entry answers as for a single job that was
// started by hand. Messages and ticks: dpgDriver (foundation/dpg/driver_hooks.h).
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
  DVF_RUN_RESTARTING = 4,  // a worker that finishes and ends
};

constexpr int32_t DVF_LEVELS_VIEW_SINGLE = 3;  // `singleLevelModeGet`: one level, to look at

enum dvfOrientation : int32_t {
  DVF_ORIENTATION_STANDARD = 0,
  DVF_ORIENTATION_MOCKUP = 1,
  DVF_ORIENTATION_COLLABORATION = 2,
};

// The driver's flags word: what it lets a job write and wants to hear of.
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

enum dvfStageKind : int32_t { DVF_STAGE_SHORT = 1, DVF_STAGE_LONG = 2 };  // time-out of the stage

// A library that writes another format. It writes into the output folder at once.
struct dvfExternalWriter {
  int (*structure)(dvfFile* file);  // null without a library
  int (*shape)(dvfFile* file, dvfAssembly* node);
};

struct dvfDriverHooks {
  // How the process runs
  int32_t (*runModeGet)();                // dvconRunModeGet
  int32_t (*orientationGet)();            // dvconNameCaseGet
  uint32_t (*flagsGet)();                 // dvconFlagsGet
  int32_t (*serverTypeGet)();             // dvconServerTypeGet
  void (*timeoutsSet)(drcpFile* recipe);  // dvconTimeoutsSet

  // The request at work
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

  // Package synchronisation: a "pkgsync" file lies in the output location
  void (*packageSyncReset)();    // dvconPackageSyncReset
  void (*packageSyncFlagSet)();  // the file is there
  bool (*packageSyncFlagGet)();
  const char* (*packageSyncDirGet)();  // dvconPackageSyncDirGet; null when there is none

  // dvconTextureInfoRead: false, and the job fails, when it can't be read (reported).
  bool (*textureInfoRead)(const char* model, dvfTextureInput* input);

  // Null while the driver can't do these. The structure model then fails with a message.
  // Fetches a source from a data-management workspace (":hdws:"). `source`, `workspace` and
  // `directory` are replaced by new texts; below 1 the job fails.
  int (*dataManagementOpen)(drcpFile* recipe, char** source, char** workspace, const char* part,
                            const char* form, char** directory, int32_t* workspaceState);
  // Gathers the files of a source folder for a package export.
  void (*packageExportAdd)(const char* outputPath, const char* sourceDirectory);

  // dvconExternalWriterLoad: false when there is none for the format (reported).
  bool (*externalWriterLoad)(dvfFile* file, const char* format, dvfExternalWriter* writer);
  const char* (*externalExtensionGet)();  // of its files, with the '.'
};
extern dvfDriverHooks dvfDriver;
