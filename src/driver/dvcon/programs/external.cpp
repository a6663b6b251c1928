#include "driver/dvcon/programs/external.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include "driver/dvcon/programs/program.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/file.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"

namespace {

constexpr int kProcessFailed = 13024;

bool isPackage(const dvfFile* file) { return file->optionFlags & DVF_OPTION_PACKAGE; }

std::string baseName(const char* path) {
  char* base = nullptr;
  dpgFileNameSplit(path, nullptr, &base, nullptr);
  const dpgOwned<char> owned(base);
  return owned.get();
}

void failProcess(const std::string& name, const std::string& result) {
  dpgError(kProcessFailed, 1, "External process \"%s\" failed, returned %s\n", name.c_str(),
           result.c_str());
}

// Reads the output of a program line by line and prints it. One of the lines gives the program's
// result ("EXITSTATUS:"); it is stored instead.
class ProcessOutput {
 public:
  explicit ProcessOutput(const std::string& name) : name_(name) {}

  bool use(std::string line) {
    constexpr char kVerdict[] = "EXITSTATUS:";
    if (!line.starts_with(kVerdict)) {
      if (lines_++ == 0) dpgPrint("\n");
      dpgPrint("%s: %s", name_.c_str(), line.c_str());
      return true;
    }
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_COMPLETION, "Got %s", line.c_str());
    while (line.ends_with('\n')) line.pop_back();
    verdict_ = line.substr(sizeof kVerdict - 1);
    return false;
  }

  // Returns the result that the program has printed in a line such as "EXITSTATUS:0", or "" if it
  // hasn't printed such a line yet.
  const std::string& verdict() const { return verdict_; }
  // Returns whether this result is a failure: anything but the number 0.
  bool hasFailed() const {
    char* end = nullptr;
    const bool isZero = strtol(verdict_.c_str(), &end, 10) == 0 && end != verdict_.c_str();
    return !verdict_.empty() && !isZero;
  }
  int lines() const { return lines_; }

 private:
  std::string name_;
  std::string verdict_;
  int lines_ = 0;
};

// ---- Thumbnails

// Returns the path of the program that makes thumbnails, small pictures of a product. Returns null
// if the program doesn't exist. Only the first call warns of that.
const char* thumbnailProgram() {
  static const std::string program = [] {
    const dpgOwned<char> root(dpgRootDirectoryGet());
    const std::string name = std::string(root ? root.get() : "") + "/bin/kssthumb";
    const dpgOwned<char> found(root ? dpgFileFindExecutable(name.c_str()) : nullptr);
    if (!found) {
      dpgWarning(1, "Failed to find $KSTEL_HOME/bin/kssthumb - cannot generate a thumbnail\n");
    }
    return std::string(found ? found.get() : "");
  }();
  return program.empty() ? nullptr : program.c_str();
}

bool wantsThumbnail(const dvfFile* file) {
  constexpr uint32_t kKinds = DVF_OUTPUT_SOURCE | DVF_OUTPUT_DRAWING | DVF_OUTPUT_SUB_COMPONENT;
  const bool sourceOnly =
      (file->outputFlags & kKinds) == DVF_OUTPUT_SOURCE && file->shapeWriterCount == 0;
  const std::string& output = dvconRunState.outputFile;
  const bool suits =
      output.ends_with(".kss") || output.ends_with(".ksz") || output.ends_with(".ed");
  if (!dvconThumbnailSwitchGet() || sourceOnly || !suits) return false;
  if (dvconRunState.runMode != DVF_RUN_WORKER) {
    return drcpFileGetInteger(file->recipe->adapter, "outputThumbnail", 0) != 0;
  }
  const std::string order = std::string(file->outputDirectory) + "/" + DVCON_THUMBNAIL_ORDER;
  return dpgFileExists(order.c_str());
}

std::vector<std::string> thumbnailArguments(const dvfFile* file, const char* program) {
  const std::string structure = dvconOutputStructure(file);
  // Whether all output files are in one folder. That is so for packages and for output into a
  // repository, which keeps several versions of a product.
  const bool isTogether = isPackage(file) || file->repositoryOutput;
  const std::string folder =
      isTogether ? structure.substr(0, structure.rfind('/')) : std::string(file->outputDirectory);
  std::vector<std::string> arguments = {program, structure, "-p", folder, "-ED"};
  if (const char* recipe = drcpFileGetString(file->recipe->adapter, "thumbRecipe", nullptr)) {
    arguments.insert(arguments.end(), {"-r", recipe});
  }
  if (dpgMonitorIsOn(DPG_MONITOR_APPLICATION, 1)) {
    const dpgOwned<char> root(dpgRootDirectoryGet());
    const std::string options = std::string(root.get()) + "/debug_options.txt";
    if (dpgFileExists(options.c_str())) {
      arguments.push_back("@" + options);
    } else {
      arguments.insert(arguments.end(), {"-vm", "1"});
    }
  }
  return arguments;
}

// Reads the output of the program that makes thumbnails. `patience` is the number of seconds for
// which it may print nothing. Returns whether it says that the thumbnail was made.
bool followThumbnail(dvconChildProgram* program, int32_t patience) {
  enum { SILENT, MADE, FAILED } verdict = SILENT;
  const bool ended = dvconProgramFollow(program, patience, [&verdict](const std::string& line) {
    const auto monitor = [](const char* label, const std::string& text) {
      dpgMonitor(dvconProgramState.module, DVCON_MONITOR_COMPLETION, "%s%s", label, text.c_str());
    };
    if (line[0] != '\1') {
      monitor("", line);
    } else if (line[1] == 'F') {
      verdict = line[2] == 'S' ? MADE : FAILED;
    } else if (line[1] == 'I') {
      monitor("", line.substr(2));
    } else if (line[1] == 'O') {
      monitor("Output thumbnail: ", line.substr(2));
    }
    return verdict == SILENT;
  });
  if (verdict == MADE) {
    dvconProgressComplete();
  } else if (ended) {
    dpgError(verdict == FAILED ? 13023 : 13022, 1, "Thumbnail generation failed\n");
  }
  return verdict == MADE;
}

// Writes a file into the output folder that tells the server, from which the job came, whether it
// has to make the thumbnail itself.
void writeLoaderOptions(const dvfFile* file, bool made) {
  const std::string folder = std::string(file->outputDirectory) + "/";
  const std::string path = dvfFileFolderHold(file, folder) + "loaderoptions.txt";
  FILE* options = plat::FopenOwn(path.c_str(), "wb");
  const bool written =
      options && fprintf(options, "thumbnailcreate=%s\n", made ? "false" : "true") > 0;
  if ((options && fclose(options) != 0) || !written) {
    dpgWarning(1, "Failed to write %sloaderoptions.txt\n", folder.c_str());
  }
}

}  // namespace

std::string dvconOutputStructure(const dvfFile* file) {
  const std::string main = dvfFileMainOutput(file);
  return main.empty() ? dvconRunState.outputFile : main;
}

int32_t dvconProgramPatience(const dvfFile* file) {
  // The parent process expects a message from this process within this time, in seconds. So a
  // program that prints nothing must be ended a little earlier.
  const int32_t told = dvconRunState.timeoutLong;
  if (told > 0) return std::max(told - told / 10, 1);
  return std::max(drcpFileGetInteger(file->recipe->adapter, "timeoutLong", 0), 0);
}

int dvconExternalProcessRun(const dvfFile* file, const char* command) {
  if (dvconRunState.outputFile.empty()) {
    dpgWarning(1, "Output file not created. External process \"%s\" will not be executed.\n",
               command);
    return 0;
  }
  const std::string name = baseName(command);
  dvconChildProgram* program = dvconProgramStart(name, {command, dvconOutputStructure(file)}, -1);
  if (!program) {
    dpgError(kProcessFailed, 1, "Failed to launch external process \"%s\"\n", command);
    return 0;
  }
  dvconStageReport(DVF_STAGE_LONG, ("Running external process " + name).c_str());
  ProcessOutput output(name);
  const bool ended = dvconProgramFollow(program, dvconProgramPatience(file),
                                        [&](const std::string& line) { return output.use(line); });
  // A program that has crashed has printed no result, so its exit status is used instead.
  const int status =
      ended && output.verdict().empty() ? dvconProgramWait(program, kProgramEndMs) : 0;
  dvconProgramClose(program);
  const bool failed = !ended || status > 0 || output.hasFailed();
  if (failed && output.lines() == 0) dpgPrint("\n");
  if (!ended) return 0;
  if (failed) {
    failProcess(name, output.verdict().empty() ? std::to_string(status) : output.verdict());
    return 0;
  }
  if (output.lines() > 0) dpgPrint("... ");
  dvconProgressComplete();
  return 1;
}

void dvconThumbnailCreate(const dvfFile* file) {
  const char* path = wantsThumbnail(file) ? thumbnailProgram() : nullptr;
  if (!path) return;
  dvconStageReport(DVF_STAGE_LONG, "Generating thumbnail");
  // KSTEL_COMPLETE_SLEEP delays the answer of a job, for tests. The thumbnail program would inherit
  // the variable and be delayed, too.
  const std::string sleep = dpgEmptyIfNull(dpgGetenv("KSTEL_COMPLETE_SLEEP"));
  if (!sleep.empty()) dpgPutenv("KSTEL_COMPLETE_SLEEP=0.0");
  dvconChildProgram* program = dvconProgramStart("kssthumb", thumbnailArguments(file, path), -1);
  if (!sleep.empty()) dpgPutenv(("KSTEL_COMPLETE_SLEEP=" + sleep).c_str());
  if (!program) return;
  const bool made = followThumbnail(program, dvconProgramPatience(file));
  dvconProgramClose(program);
  if (dvconRunState.runMode == DVF_RUN_WORKER) writeLoaderOptions(file, made);
}
