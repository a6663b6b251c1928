// Inside the library: the driver's process-wide state.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_set>
#include <vector>

#include "driver/dvcon/command.h"
#include "driver/dvcon/jobs/output_variants.h"
#include "driver/dvcon/packages/package_export.h"
#include "driver/dvcon/protocol.h"
#include "driver/dvcon/request.h"
#include "driver/dvcon/runs.h"
#include "driver/dvcon/settings.h"
#include "foundation/dfu/earlier_files.h"
#include "foundation/dpg/monitor.h"

enum dvconMonitorBit : uint32_t {
  DVCON_MONITOR_LINES = 0x1,
  DVCON_MONITOR_REQUESTS = 0x2,
  DVCON_MONITOR_QUEUE = 0x4,
  DVCON_MONITOR_COMPLETION = 0x10,
  DVCON_MONITOR_DETAILS = 0x200,
  DVCON_MONITOR_STRUCTURE_FILES = 0x8000000,
};

// Set by the program that uses the driver. dvconReset doesn't change it.
struct dvconProgram {
  int32_t module = 0;  // monitor module
  const char* version = DPG_VERSION;
  const char* banner = nullptr;
  const char* description = nullptr;
  uint32_t flags = 0xF7;
  bool makesThumbnails = true;
  int32_t userValue = 0;
  bool encodingSent = false;  // the server was told that texts are in UTF-8
  dvconJobFunction printJob = nullptr;
  dvconJobFunction clashJob = nullptr;
  dvconPublishFunction publishJob = nullptr;
};
extern dvconProgram dvconProgramState;

// If the output folder contains a file of this name, a thumbnail is made.
constexpr char DVCON_THUMBNAIL_ORDER[] = "thumbnail.properties";

// Content of a job file, until the job is complete.
struct dvconJobValues {
  std::string file;                     // the job file itself; "" for a job without one
  std::string archive;                  // the archive that contained the job file
  std::set<std::string> withPasswords;  // job files whose passwords must be overwritten
  std::string inputPath;
  std::string fileName;
  std::string workspace;  // may contain ":passwd:" and a password
  std::string part;
  std::string form;

  // Only for a job that came in an archive. Its output is packed as well.
  dfuEarlierFiles earlierFiles;  // with the same names as unpacked ones
  std::string outputFolder;      // only for this job, removed after it
  std::string outputArchive;
  std::string thumbnailOrder;  // path of the file DVCON_THUMBNAIL_ORDER that came with the job

  // Values of the run, which the job file may replace until the job is complete.
  std::string recipeBefore;
  std::string outputPathBefore;
};

// State of one run, from dvconArgumentsParse to dvconReset. An empty text means that there is none.
struct dvconRun {
  int32_t runMode = DVF_RUN_NONE;
  int32_t orientation = DVF_ORIENTATION_STANDARD;
  std::string recipeName;
  std::string outputPath;
  std::string outputName;
  std::string workerAlias;
  std::string workerType;
  std::string attributeFile;  // jobs/component_files.h
  // Content of `attributeFile` for dvconComponentStandsApart; unset until it is read.
  std::optional<std::unordered_set<std::string>> componentsApart;
  std::string filterFile;
  std::string inputFile;                     // jobs/texture_info.h
  std::vector<std::string> additionalFiles;  // copied beside the output
  bool jobFiles = false;                     // the file arguments are job files
  bool jobArchives = false;                  // the job files are in archives
  bool smileySpinner = false;
  bool newLogPerJob = false;  // option "vs"
  bool consoleChosen = false;

  int32_t channel = DVCON_CHANNEL_NONE;
  int input = 0;  // standard input and output until the channel is a socket
  int output = 1;
  int32_t serverType = DVF_SERVER_NONE;
  int32_t serverVersion = 0;

  int32_t timeoutShort = 0;
  int32_t timeoutLong = 0;
  int32_t timeoutAnnounced = 0;
  int32_t progressInterval = 0;  // seconds
  int64_t nextTick = 0;          // in terms of plat::TickMs
  int64_t nextPercentTick = 0;
  int32_t lastPercent = -1;
  int32_t spinner = -1;

  int32_t exitCommandCount = 0;
  int32_t requestsRead = 0;
  int32_t jobsCompleted = 0;
  int32_t failures = 0;

  // The current job.
  dvconJobValues job;
  bool hasLog = false;  // set by dvconJobLogBegin
  dvconOutputVariants variants;
  std::string variantArchive;  // begun in this job
  std::string outputFile;
  bool outputIsInPlace = false;  // also when the job fails afterwards
  bool partFailed = false;       // a request that the job has asked for failed
  bool translationFailed = false;
  int32_t singleLevelMode = DVCON_LEVELS_ALL;
  int32_t startDepth = -1;
  int32_t depth = -1;
  int32_t fileType = DVCON_FILE_UNKNOWN;
  int32_t inputType = DVCON_CONTENT_NONE;
  int32_t outputType = DVCON_CONTENT_NONE;
  bool dummyDocument = false;
  int32_t testFlags = 0;
  bool packageSync = false;  // a package export (packages/package_export.h)
  int32_t packageSyncCount = 0;
  std::string packageSyncDirectory;
  bool packageSyncDirectoryMade = false;
  std::map<std::string, std::vector<std::string>> gatheredSources;  // names of models by archive
  dvconUpdatedFiles updatedFiles;
  bool updatedFilesKnown = false;
};
extern dvconRun dvconRunState;

// Stops the run: nothing more is converted, and the current job has failed.
void dvconRunStop();

// Begins a log for the job that is being read or started, unless it has one. Without option "vs"
// all jobs share one log.
void dvconJobLogBegin();

// The tree of requests. `dvconCurrent` is the root if there is no current request.
extern dvconCommand dvconRoot;
extern dvconCommand dvconTextures;
extern dvconCommand* dvconCurrent;
void dvconCommandsReset();

// Makes the parent of the current request the current one, and frees the requests below it. Mustn't
// be called at the root.
void dvconCommandLeave();

inline void dvconMonitorLine(uint32_t bits, const char* line) {
  dpgMonitor(dvconProgramState.module, bits, "%s", line);
}

// Decodes the '@' escapes of a request. What can't be decoded is left as it is and reported.
std::string dvconDecoded(const std::string& text, bool report = true);

// The first server version that accepts "$MSG$ LOGID:" lines and a "\n" at the end of each line.
constexpr int32_t DVCON_LINE_SERVER_VERSION = 800;

// Sends a line to a server, with "\n" if its version accepts that. Control characters in the line
// become blanks, so no name or message can look like a separate line.
void dvconServerLineSend(const std::string& line);
