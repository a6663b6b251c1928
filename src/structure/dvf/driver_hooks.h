// Functions of the conversion driver that this library and the writers call, though the driver
// depends on them. The driver fills the table when it starts. Until then, each function returns
// what is right for a single job that was started by hand. Messages and progress go through
// dpgDriver (foundation/dpg/driver_hooks.h).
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

// Value that the hook singleLevelModeGet returns when the job converts only one level of the
// assembly, for viewing.
constexpr int32_t DVF_LEVELS_VIEW_SINGLE = 3;

enum dvfOrientation : int32_t {
  DVF_ORIENTATION_STANDARD = 0,
  DVF_ORIENTATION_MOCKUP = 1,
  DVF_ORIENTATION_COLLABORATION = 2,
};

// Flags of the conversion driver. Those from DVF_DRIVER_STRUCTURE to DVF_DRIVER_THUMBNAILS say
// which kinds of output files a job may write. DVF_DRIVER_REPORT_... ask for messages about the
// job.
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

// Functions of a separate library, loaded at run time, that writes a format of its own: `structure`
// writes the structure file, `shape` the shape of a node. They write directly into the output
// folder, without temporary names.
struct dvfExternalWriter {
  int (*structure)(dvfFile* file);  // null if no library is loaded
  int (*shape)(dvfFile* file, dvfAssembly* node);
};

struct dvfDriverHooks {
  // Functions for settings of the whole process. runModeGet returns a dvfRunMode, orientationGet a
  // dvfOrientation, and flagsGet a combination of dvfDriverFlag.
  int32_t (*runModeGet)();                // dvconRunModeGet
  int32_t (*orientationGet)();            // dvconNameCaseGet
  uint32_t (*flagsGet)();                 // dvconFlagsGet
  int32_t (*serverTypeGet)();             // dvconServerTypeGet
  void (*timeoutsSet)(drcpFile* recipe);  // dvconTimeoutsSet

  // Functions that tell about the job that is converted now
  int32_t (*jobNumberGet)();         // dvconJobNumberGet
  int32_t (*levelGet)();             // dvconLevelGet
  int32_t (*singleLevelDepthGet)();  // dvconSingleLevelDepthGet
  int32_t (*singleLevelModeGet)();   // dvconSingleLevelModeGet
  dvfFile* (*commandGetTop)();       // dvconCommandGetTop: null unless the request is nested
  dvfFile* (*fileCacheGet)();        // dvconFileCacheGet
  const char* (*outputPathGet)();    // dvconOutputPathGet

  // Functions that report progress. `kind` is a dvfStageKind.
  void (*stageReport)(int32_t kind, const char* text);   // dvconStageReport
  void (*progressPercent)(int32_t done, int32_t total);  // dvconProgressPercent
  void (*progressComplete)();                            // dvconProgressComplete
  void (*outputFileSet)(const char* name);               // dvconOutputFileSet

  // Functions for package exports, which also deliver the source files of the models. A job makes
  // one if the output folder contains a file named "pkgsync".
  void (*packageSyncReset)();    // dvconPackageSyncReset
  void (*packageSyncFlagSet)();  // call it when the file exists
  bool (*packageSyncFlagGet)();
  const char* (*packageSyncDirGet)();  // dvconPackageSyncDirGet; null when there is none

  // Reads the texture coordinates and settings that the conversion driver has for a model in
  // addition to the model file (dvconTextureInfoRead). Returns true on success, also if there are
  // none. Returns false after an error; the job then fails.
  bool (*textureInfoRead)(const char* model, dvfTextureInput* input);

  // Fetches the model file from a data-management system, for jobs whose workspace begins with
  // ":hdws:". Replaces `source`, `workspace` and `directory` by new texts. A result below 1 means
  // failure. The pointer is null if the driver can't do this; such jobs then fail with a message.
  int (*dataManagementOpen)(drcpFile* recipe, char** source, char** workspace, const char* part,
                            const char* form, char** directory, int32_t* workspaceState);
  // Collects the files of the folder `sourceDirectory` for a package export, which delivers the
  // source files of the models together with the output. The pointer may be null.
  void (*packageExportAdd)(const char* outputPath, const char* sourceDirectory);

  // Loads the library that writes `format` and stores its functions in `writer`
  // (dvconExternalWriterLoad). Returns true on success, false after reporting that there is no such
  // library.
  bool (*externalWriterLoad)(dvfFile* file, const char* format, dvfExternalWriter* writer);
  const char* (*externalExtensionGet)();  // extension of the library's files, with the '.'
};
extern dvfDriverHooks dvfDriver;
