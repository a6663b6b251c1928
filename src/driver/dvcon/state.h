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

// Set by the program that uses the driver; dvconReset leaves it.
struct dvconProgram {
  int32_t module = 0;  // monitor module
  const char* version = DPG_VERSION;
  const char* banner = nullptr;
  const char* description = nullptr;
  uint32_t flags = 0xF7;
  bool makesThumbnails = true;
  int32_t userValue = 0;
  bool encodingSent = false;  // the server knows that texts are UTF-8
  dvconJobFunction printJob = nullptr;
  dvconJobFunction clashJob = nullptr;
  dvconPublishFunction publishJob = nullptr;
};
extern dvconProgram dvconProgramState;

// A file of this name asks for a thumbnail by lying in the output folder.
constexpr char DVCON_THUMBNAIL_ORDER[] = "thumbnail.properties";

// What a job file says, until the job is complete.
struct dvconJobValues {
  std::string file;                     // the job file itself; "" for a job without one
  std::string archive;                  // that it came in
  std::set<std::string> withPasswords;  // job files that were read or unpacked
  std::string inputPath;
  std::string fileName;
  std::string workspace;  // may hold ":passwd:" and a password
  std::string part;
  std::string form;

  // Of a job that came in an archive, whose output is packed as well.
  dfuEarlierFiles earlierFiles;  // that have names of unpacked ones
  std::string outputFolder;      // of the job alone, removed after it
  std::string outputArchive;
  std::string thumbnailOrder;  // DVCON_THUMBNAIL_ORDER as it came with the job

  // Of the run, which the job file may replace for the time of the job.
  std::string recipeBefore;
  std::string outputPathBefore;
};

// One run, from dvconArgumentsParse to dvconReset. Texts that are empty are absent.
struct dvconRun {
  int32_t runMode = DVF_RUN_NONE;
  int32_t orientation = DVF_ORIENTATION_STANDARD;
  std::string recipeName;
  std::string outputPath;
  std::string outputName;
  std::string workerAlias;
  std::string workerType;
  std::string attributeFile;                                       // jobs/component_files.h
  std::optional<std::unordered_set<std::string>> componentsApart;  // as it says, once it was read
  std::string filterFile;
  std::string inputFile;                     // jobs/texture_info.h
  std::vector<std::string> additionalFiles;  // that travel with the output
  bool jobFiles = false;                     // the file arguments are job files
  bool jobArchives = false;                  // in archives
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
  int64_t nextTick = 0;          // plat::TickMs
  int64_t nextPercentTick = 0;
  int32_t lastPercent = -1;
  int32_t spinner = -1;

  int32_t exitCommandCount = 0;
  int32_t requestsRead = 0;
  int32_t jobsCompleted = 0;
  int32_t failures = 0;

  // The job at work.
  dvconJobValues job;
  bool hasLog = false;  // dvconJobLogBegin
  dvconOutputVariants variants;
  std::string variantArchive;  // that was begun in this job
  std::string outputFile;
  bool partFailed = false;  // a request that it asked for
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
  std::map<std::string, std::vector<std::string>> gatheredSources;  // names, by their archive
  dvconUpdatedFiles updatedFiles;
  bool updatedFilesKnown = false;
};
extern dvconRun dvconRunState;

// Nothing is converted any more, and what is at work has failed.
void dvconRunStop();

// Begins the log of the job that is read or starts, unless it has one. Without "vs" all jobs share one.
void dvconJobLogBegin();

// The tree of requests. `dvconCurrent` is the root while none is at work.
extern dvconCommand dvconRoot;
extern dvconCommand dvconTextures;
extern dvconCommand* dvconCurrent;
void dvconCommandsReset();

// The current request's parent takes its place and loses its list. Not for the root.
void dvconCommandLeave();

inline void dvconMonitorLine(uint32_t bits, const char* line) {
  dpgMonitor(dvconProgramState.module, bits, "%s", line);
}

// Decodes the '@' escapes of a request. What can't be decoded is left as it is and reported.
std::string dvconDecoded(const std::string& text, bool report = true);

// The first version of a server that takes "$MSG$ LOGID:" lines and "\n" at the end of each line.
constexpr int32_t DVCON_LINE_SERVER_VERSION = 800;

// Lines for a server, with "\n" where it takes that. Control characters inside become blanks, so
// that no name or message can pass for a line of its own.
void dvconServerLineSend(const std::string& line);
