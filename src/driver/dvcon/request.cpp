#include "driver/dvcon/request.h"

#include <algorithm>
#include <cassert>
#include <cstdlib>

#include "driver/dvcon/finish.h"
#include "driver/dvcon/jobs/job_request.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/guard.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"
#include "platform/plat/ascii.h"
#include "platform/plat/time.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/merge.h"
#include "structure/dvf/file.h"
#include "structure/dvf/output/output.h"

namespace {

using Texts = const char**;

void give(const dvconCommand* command, Texts recipe, Texts file, Texts workspace, Texts part,
          Texts form, Texts outputName, Texts outputDirectory) {
  *recipe = command->recipe;
  *file = command->file;
  *workspace = command->workspace;
  *part = command->part;
  *form = command->form;
  *outputName = command->outputName;
  *outputDirectory = command->outputDirectory;
}

dvconCommand* nextCommand() {
  return dvconCurrent->children ? dvconCurrent->children : dvconCurrent->next;
}

void makeCurrent(dvconCommand* command) {
  dvconCurrent = command;
  if (!dvconCommandIsTopLevel()) return;
  dvconJobLogBegin();
  // Forgets the errors of earlier jobs, so that they aren't reported as the reason if this one
  // fails.
  dpgErrorClearLast();
  if (command->file) dfuEarlierFilesRecover(command->file);
}

// Reads a request from the parent process and adds it to the list. Returns false if there are no
// more. An unusable request is reported to the parent process, and the result is true, so that the
// next one is read.
bool readRequest() {
  char *recipe, *file, *workspace, *part, *form, *outputName, *outputDirectory;
  const int result = dvconChildCommandRead(&recipe, &file, &workspace, &part, &form, &outputName,
                                           &outputDirectory);
  if (result == 1) {
    dvconCommandFileAdd(&dvconRoot,
                        {recipe, file, workspace, part, form, outputName, outputDirectory});
  }
  for (char* text : {recipe, file, workspace, part, form, outputName, outputDirectory}) free(text);
  return result != 0;
}

// A structure file lists the components of a product, and shape files contain their geometry.
// Writes all shape files that belong to `file`. Don't call it if the job merges all shapes into a
// single one, because that isn't complete before the last request of the job. Returns false if a
// shape fails.
bool writeShapes(dvfFile* file) {
  bool areWritten = true;
  for (dvfAssembly* library = file->libraries; library; library = library->nextSibling) {
    areWritten &= dvfFileWriteAssemblyShapes(file, library) == 0;
  }
  if (file->top) areWritten &= dvfFileWriteAssemblyShapes(file, file->top) == 0;
  return dvfFileFinishShapes(file) && areWritten;
}

// The current request was made by the conversion of another model, into whose product its result
// belongs. Merges its structure file (the list of components) into that of the other model.
void mergeIntoOwner(dvfFile* file) {
  const dvconCommand* owner = dvconCurrent;
  while (owner->nested) owner = owner->parent;
  assert(owner->structureFile);  // set, because its conversion has asked for this request
  dvfFileMerge(owner->structureFile, file);
  dvconCurrent->structureFile = owner->structureFile;
  dvconCommandSkipConverted();
}

// Finishes the current request. If no other request below the same parent request is left, finishes
// the parent request, too, and so on up the tree. Returns false if the run must stop.
bool finishDone(dvconCompleteFunction complete) {
  while (dvconCurrent != &dvconRoot && !dvconCurrent->children) {
    dvfFile* file = dvconCurrent->structureFile;
    if (!dvconCurrent->nested && file) dvfFileMergeEnd(file);
    if (!dvconCurrent->nested && dvconJobFinish(1, file, complete, false) != 0) { return false; }
    if (dvconCurrent->next) return true;
    dvconCommandLeave();
  }
  return true;
}

// ---- The answer to the parent

// For tests of time-outs: waits for the number of seconds in KSTEL_COMPLETE_SLEEP.
void sleepBeforeAnswer() {
  static const double seconds = [] {
    const char* text = dpgGetenv("KSTEL_COMPLETE_SLEEP");
    return text ? std::max(atof(text), 0.0) : 0.0;
  }();
  if (seconds <= 0) return;
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_COMPLETION, "KSTEL_COMPLETE_SLEEP set to %g\n",
             seconds);
  const int32_t timeout = dvconRunState.timeoutLong;
  dvconRunState.timeoutLong = std::max(timeout, static_cast<int32_t>(seconds) + 1);
  dvconStageReport(DVF_STAGE_LONG, "Complete Sleep");
  plat::SleepMs(static_cast<int>(seconds * 1000));
  dvconRunState.timeoutLong = timeout;
  dvconProgressComplete();
}

// Returns a file name in the form that servers expect. If it begins with a drive letter, it gets
// backslashes.
std::string nameForServer(std::string name) {
  if (name.size() > 2 && plat::IsLetter(name[0]) && name[1] == ':') {
    std::replace(name.begin(), name.end(), '/', '\\');
  }
  return name;
}

void answerServer(int status) {
  if (dvconRunState.translationFailed) {
    dvconServerLineSend("$ERROR$ ZRL Creation Failed");
  } else if (status == -1) {
    const std::string reason =
        dvconRunState.partFailed ? dvconRunState.partError : dpgErrorGetReason();
    dvconServerLineSend("$ERROR$ " + (reason.empty() ? "The conversion failed" : reason));
  } else {
    dvconServerLineSend("$DONE$ " + nameForServer(dvconRunState.outputFile));
  }
}

}  // namespace

void dvconPartFail() {
  dvconRun& run = dvconRunState;
  if (!run.partFailed) run.partError = dpgErrorGetReason();
  while (run.partError.ends_with('\n')) run.partError.pop_back();
  run.partFailed = true;
}

void dvconJobLogBegin() {
  dvconRun& run = dvconRunState;
  if (run.newLogPerJob && !run.hasLog) dpgLogFileReset();
  run.hasLog = true;
}

int dvconChildMultiFileCommandGet(Texts recipe, Texts file, Texts workspace, Texts part, Texts form,
                                  Texts outputName, Texts outputDirectory) {
  while (dpgErrors.pendingAction == DPG_ABORT_NONE) {
    if (dvconCommand* next = nextCommand()) {
      makeCurrent(next);
      give(next, recipe, file, workspace, part, form, outputName, outputDirectory);
      return 1;
    }
    const bool hasParent =
        dvconRunState.runMode != DVF_RUN_INTERACTIVE && dvconRunState.channel != DVCON_CHANNEL_NONE;
    if (!hasParent || !readRequest()) return 0;
  }
  return 0;
}

int dvconChildMultiFileCommandCurrent(Texts recipe, Texts file, Texts workspace, Texts part,
                                      Texts form, Texts outputName, Texts outputDirectory) {
  dvconCommand* next = nextCommand();
  if (!next) return -1;
  makeCurrent(next);
  give(next, recipe, file, workspace, part, form, outputName, outputDirectory);
  return 0;
}

int dvconChildMultiFileCommandComplete(int status, dvfFile* structureFile,
                                       dvconCompleteFunction complete) {
  assert(dvconCurrent != &dvconRoot);
  if (structureFile) dvfFileClearNameLists(structureFile);
  const bool failed = status != 1;
  if ((failed && dvconCommandIsTopLevel()) || dpgErrors.jobFailed) {
    if (dvconJobFinish(failed ? 0 : 1, structureFile, complete, false) != 0) return -1;
    if (!dvconCurrent->next) dvconCommandLeave();
    return 0;
  }

  if (failed) {
    dvconPartFail();
    if (structureFile) dvfFileDelete(structureFile);
    structureFile = nullptr;
  }
  dvconCurrent->structureFile = structureFile;
  if (structureFile) {
    dvconCommandFilesCollect(dvconCurrent);
    if (!(structureFile->outputFlags & DVF_OUTPUT_SINGLE_SHAPE)) {
      const bool areWritten = dpgGuard(false, [=] { return writeShapes(structureFile); });
      if (!areWritten) dvconPartFail();
    }
    if (dvconCurrent->nested) mergeIntoOwner(structureFile);
  }
  return finishDone(complete) ? 0 : -1;
}

void dvconChildCompleteCommand(int status) {
  dvconRun& run = dvconRunState;
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_COMPLETION,
             "dvconChildCompleteCommand status %d (%d)\n", status, dpgErrors.jobFailed);
  sleepBeforeAnswer();
  if (run.runMode == DVF_RUN_WORKER && status != -1 && run.outputFile.empty()) {
    status = dpgError(13004, 1, "Output file name has not been specified\n");
  }
  dvconJobFolderTidy();
  const bool failed = status == -1 || run.translationFailed;
  if (failed) ++run.failures;
  if (run.partFailed) {
    // The other parts are converted after the failed one, so the error is far above in the log.
    dpgPrintStamped("The job failed: %s\n", run.partError.c_str());
  }
  if (!run.outputFile.empty() && run.runMode != DVF_RUN_CHILD) {
    if (!failed) {
      dpgPrintStamped("Output file: %s\n", run.outputFile.c_str());
    } else if (run.outputIsInPlace) {
      dpgPrintStamped("Output file of the failed job: %s\n", run.outputFile.c_str());
    }
  }
  if (run.channel != DVCON_CHANNEL_NONE) dvconIdleBegin();
  if (run.runMode == DVF_RUN_CHILD) {
    dvconChildWrite(status == -1 ? "\1FE\n" : "\1FS\n", 4);
  } else if (run.runMode == DVF_RUN_WORKER) {
    answerServer(status);
  }

  dvconJobValuesClear();
  run.hasLog = false;
  run.outputFile.clear();
  run.outputIsInPlace = false;
  run.attributeFile.clear();  // only for the first job, even if that failed
  run.componentsApart.reset();
  run.filterFile.clear();
  run.gatheredSources.clear();
  run.partFailed = run.translationFailed = false;
  ++run.jobsCompleted;
  run.depth = run.startDepth;
  run.singleLevelMode = DVCON_LEVELS_ALL;
  run.inputType = run.outputType = DVCON_CONTENT_NONE;
  run.fileType = DVCON_FILE_UNKNOWN;
  run.dummyDocument = false;
  run.testFlags = 0;
}

int32_t dvconFileTypeGet() { return dvconRunState.fileType; }
void dvconFileTypeSet(int32_t type) { dvconRunState.fileType = type; }
int32_t dvconSingleLevelModeGet() { return dvconRunState.singleLevelMode; }
void dvconSingleLevelModeSet(int32_t mode) { dvconRunState.singleLevelMode = mode; }
int32_t dvconSingleLevelDepthGet() { return dvconRunState.depth; }
int32_t dvconInputTypeGet() { return dvconRunState.inputType; }
void dvconInputTypeSet(int32_t type) { dvconRunState.inputType = type; }
int32_t dvconOutputTypeGet() { return dvconRunState.outputType; }
void dvconOutputTypeSet(int32_t type) { dvconRunState.outputType = type; }
bool dvconDummyZrlGet() { return dvconRunState.dummyDocument; }
int32_t dvconAutomatedTestGet() { return dvconRunState.testFlags; }
void dvconAutomatedTestSet(int32_t flags) { dvconRunState.testFlags = flags; }
int32_t dvconJobNumberGet() { return dvconRunState.jobsCompleted + 1; }
void dvconJobNumberSet(int32_t number) { dvconRunState.jobsCompleted = number - 1; }
int32_t dvconFailureCountGet() { return dvconRunState.failures; }
void dvconFailureCountSet(int32_t count) { dvconRunState.failures = count; }
int32_t dvconExitCommandCountGet() { return dvconRunState.exitCommandCount; }
void dvconExitCommandCountSet(int32_t count) { dvconRunState.exitCommandCount = count; }
