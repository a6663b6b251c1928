#include "driver/dvcon/runs.h"

#include <string>
#include <utility>

#include "driver/ddpl/file.h"
#include "driver/dvcon/finish.h"
#include "driver/dvcon/jobs/job_file.h"
#include "driver/dvcon/options.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/guard.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/output/output.h"

namespace {

// Requests form a tree. If no other request follows the current one below the same parent request,
// frees them all and makes the parent the current request.
void leaveLast() {
  if (!dvconCurrent->next) dvconCommandLeave();
}

bool writeTopShape(dvfFile* file) {
  std::string main;
  return dvfFileOutputAssemblyShape(file, file->rootDefinition) == 0 && dvfFileFinishShapes(file) &&
         dvfFileMoveOutputs(file, &main);
}

bool doJob(const char* file) {
  dvconRunState.job.file = file;
  const int done = dvconjobDoJob(file);
  if (done == 1) dpgError(13035, 1, "This program converts no models: [%s]\n", file);
  return done == DVCON_JOB_DONE;
}

}  // namespace

int dvconMainSingle(int argumentCount, char** arguments, dvconConvertFunction convert,
                    dvconCompleteFunction complete) {
  char** files = nullptr;
  const int fileCount = dvconArgumentsParse(argumentCount, arguments, true, &files);
  const std::string name = std::exchange(dvconRunState.outputName, "");
  if (dpgErrors.pendingAction != DPG_ABORT_NONE || dvconWorkerSetup(fileCount, files) != 0) {
    return -1;
  }
  const char *recipe = dvconRecipeNameGet(), *file = nullptr, *workspace = nullptr, *part = nullptr;
  const char *form = nullptr, *outputName = nullptr, *outputDirectory = dvconOutputPathGet();
  const dvconCommand* first = dvconRoot.children;
  if (name.empty() && first && !first->next) {
    dvconChildMultiFileCommandCurrent(&recipe, &file, &workspace, &part, &form, &outputName,
                                      &outputDirectory);
  }
  if (!name.empty()) outputName = name.c_str();
  dvfFile* result = nullptr;
  const int status =
      convert(recipe, file, workspace, part, form, outputName, outputDirectory, &result);
  const bool failed = dvconJobFinish(status, result, nullptr, true) != 0;
  if (failed) ++dvconRunState.failures;
  dvconRunState.additionalFiles.clear();
  if (complete) complete();
  return dvconRunState.failures;
}

bool dvconJobsVisit(dvconVisitFunction visit) {
  const char *recipe, *file, *workspace, *part, *form, *outputName, *outputDirectory;
  bool succeeded = false;
  while (dvconChildMultiFileCommandGet(&recipe, &file, &workspace, &part, &form, &outputName,
                                       &outputDirectory) == 1) {
    const int status = visit(recipe, file, workspace, part, form, outputName, outputDirectory);
    if (status == -1) break;
    if (status == 0) {
      ++dvconRunState.failures;
    } else {
      succeeded = true;
    }
    leaveLast();
  }
  return succeeded;
}

int dvconFileComplete(int status, dvfFile* structureFile, dvconCompleteFunction complete) {
  if (status != 0 && status != 1) return -1;
  const bool written = status == 0 || !structureFile ||
                       dpgGuard(false, [=] { return writeTopShape(structureFile); });
  if (structureFile) dvfFileDelete(structureFile);
  if (complete) complete();
  dpgPurge();
  dpgErrors.jobFailed = false;
  return written ? 0 : -1;
}

dvconJobFunction dvconJobPrintCallbackSet(dvconJobFunction callback) {
  return std::exchange(dvconProgramState.printJob, callback);
}

dvconJobFunction dvconJobClashCallbackSet(dvconJobFunction callback) {
  return std::exchange(dvconProgramState.clashJob, callback);
}

dvconPublishFunction dvconJobPublishCallbackSet(dvconPublishFunction callback) {
  return std::exchange(dvconProgramState.publishJob, callback);
}

dvconJobFunction dvconJobPrintCallbackGet() { return dvconProgramState.printJob; }
dvconJobFunction dvconJobClashCallbackGet() { return dvconProgramState.clashJob; }
dvconPublishFunction dvconJobPublishCallbackGet() { return dvconProgramState.publishJob; }

int dvconDoJob(int argumentCount, char** arguments, dvconCompleteFunction complete) {
  if (dvconSetup(argumentCount, arguments) != 0) return -1;
  const char *recipe, *file, *workspace, *part, *form, *outputName, *outputDirectory;
  while (dvconChildMultiFileCommandGet(&recipe, &file, &workspace, &part, &form, &outputName,
                                       &outputDirectory) == 1) {
    dvfFile* structureFile = nullptr;
    const bool done = ddplFileIs(file)
                          ? ddplFileConvert(recipe, file, workspace, part, form, outputName,
                                            outputDirectory, &structureFile) == 1
                          : dpgGuard(false, [=] { return doJob(file); });
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "dvconJobDoJob status is %d\n",
               done ? 0 : -1);
    if (dvconChildMultiFileCommandComplete(done ? 1 : 0, structureFile, complete) != 0) break;
  }
  return dvconRunState.failures;
}
