// Inside the library: the state that the driver keeps for the whole process.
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

// Values that the program that uses the driver has set. dvconReset doesn't change them.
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

// If the output folder contains a file of this name, the job also makes a thumbnail, a small
// picture of the product.
constexpr char DVCON_THUMBNAIL_ORDER[] = "thumbnail.properties";

// What the current job file says, until the job is complete.
struct dvconJobValues {
  std::string file;                     // the job file itself; "" for a job without one
  std::string archive;                  // the archive that contained the job file
  std::set<std::string> withPasswords;  // job files whose passwords must be overwritten
  std::string inputPath;
  std::string fileName;
  std::string workspace;  // may contain ":passwd:" and a password
  std::string part;
  std::string form;

  // These are only used for a job that came in an archive. Its output is packed as well.
  dfuEarlierFiles earlierFiles;  // with the same names as unpacked ones
  std::string outputFolder;      // only for this job, removed after it
  std::string outputArchive;
  bool ownsOutputPath = false;  // the job file names the output path, and the run has none
  std::string thumbnailOrder;   // path of the file DVCON_THUMBNAIL_ORDER that came with the job
  std::vector<std::string> unpacked;  // all files of the archive

  // The recipe (the name of a settings file) and the output path of the run. The job file may
  // replace them; they are restored from here when the job is complete.
  std::string recipeBefore;
  std::string outputPathBefore;
};

// The state of one run, from dvconArgumentsParse to dvconReset. An empty text means that there is
// no value.
struct dvconRun {
  int32_t runMode = DVF_RUN_NONE;
  int32_t orientation = DVF_ORIENTATION_STANDARD;
  std::string recipeName;
  std::string outputPath;
  std::string outputName;
  std::string workerAlias;
  std::string workerType;
  std::string attributeFile;  // jobs/component_files.h
  // The file `attributeFile` can give attributes to single components. These are the components
  // below which it does so. Each is a path of ids: "41:7" is the component 7 in the component 41 of
  // the product. Not set until they are needed.
  std::optional<std::unordered_set<std::string>> componentsApart;
  std::string filterFile;
  std::string inputFile;                     // jobs/texture_info.h
  std::vector<std::string> additionalFiles;  // copied beside the output
  bool jobFiles = false;                     // the file arguments are job files
  bool jobArchives = false;                  // the job files are in archives
  bool smileySpinner = false;
  bool newLogPerJob = false;  // option "vs"
  bool consoleChosen = false;
  bool isSilent = false;  // option "vc"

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

  // Values that only hold for the current job.
  dvconJobValues job;
  bool hasLog = false;  // set by dvconJobLogBegin
  dvconOutputVariants variants;
  std::string variantArchive;  // begun in this job
  std::string variantFolder;   // contains the outputs that aren't in the archive yet
  std::string outputFile;
  // The models that were converted in this run, by their main output files.
  std::map<std::string, std::string> convertedModels;
  bool outputIsInPlace = false;  // also when the job fails afterwards
  bool partFailed = false;       // a request that the job has asked for failed
  std::string partError;         // the reason, while partFailed is set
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
  std::map<std::string, dvconSavedModels> gatheredSources;  // by archive
  // Folders in which a library writes another format (libraries/external_writer.h).
  std::map<const dvfFile*, std::string> externalFolders;
  dvconUpdatedFiles updatedFiles;
  bool updatedFilesKnown = false;
};
extern dvconRun dvconRunState;

// Stops the run because of an error: the current job has failed, and nothing more is converted.
void dvconRunStop();

// Notes that a request that the current job has asked for has failed. The job goes on, so that the
// errors of its other parts are reported, too, but it will fail. The log and the parent process are
// then told why the first of these requests failed, whatever was reported after it.
void dvconPartFail();

// Begins a log for the current job, unless it has one. Only with option "vs" does each job get a
// log of its own; otherwise all share one.
void dvconJobLogBegin();

// Requests to convert models form a tree, and dvconRoot is its root (command.h). dvconCurrent is
// the current request, or the root if there is none. dvconTextures has the textures that the
// current job must convert.
extern dvconCommand dvconRoot;
extern dvconCommand dvconTextures;
extern dvconCommand* dvconCurrent;
void dvconCommandsReset();

// Leaves the current request: makes the one above it the current one, and frees all requests below
// that. Must not be called at the root.
void dvconCommandLeave();

inline void dvconMonitorLine(uint32_t bits, const char* line) {
  dpgMonitor(dvconProgramState.module, bits, "%s", line);
}

// Returns the text of a request with its '@' escapes replaced by the characters that they stand
// for. An escape that can't be decoded stays as it is. With `report`, an error is printed for it.
std::string dvconDecoded(const std::string& text, bool report = true);

// Servers from this version on accept "$MSG$ LOGID:" lines, and lines that end with "\n".
constexpr int32_t DVCON_LINE_SERVER_VERSION = 800;

// Sends a line to the server from which the jobs come, with "\n" at its end if the server's version
// accepts that. Control characters in the line become blanks, so that no name or message can look
// like a line of its own.
void dvconServerLineSend(const std::string& line);
