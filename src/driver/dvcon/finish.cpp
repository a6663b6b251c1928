#include "driver/dvcon/finish.h"

#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "driver/dvcon/jobs/component_files.h"
#include "driver/dvcon/jobs/job_request.h"
#include "driver/dvcon/libraries/data_management.h"
#include "driver/dvcon/libraries/external_writer.h"
#include "driver/dvcon/packages/source_archive.h"
#include "driver/dvcon/programs/external.h"
#include "driver/dvcon/programs/shape_variants.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "driver/dvcon/texture.h"
#include "foundation/dfu/zip.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/guard.h"
#include "foundation/dpg/job_files.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/temporaries.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/file.h"
#include "platform/plat/find.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_copy.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/source.h"

namespace {

const char* recipeText(const dvfFile* file, const drcpKey& key) {
  return drcpFileGetString(file->recipe->adapter, key, "");
}

bool isPackage(const dvfFile* file) { return file->optionFlags & DVF_OPTION_PACKAGE; }

void forgetTextures() {
  dvconCommandListFree(dvconTextures.children);
  dvconTextures.children = nullptr;
}

// Converts the pictures of the job's textures. If one of them fails, the job continues without it.
void convertTextures(dvfFile* file) {
  for (const dvconCommand* texture = dvconTextures.children; texture; texture = texture->next) {
    dvconTextureConv(file, texture->file, texture->outputName);
  }
  forgetTextures();
}

// Copies a file that the command line names into the output folder. A file that is there already is
// only replaced if an earlier job has left it and nobody has changed it since. Returns false after
// an error, such as a missing file.
bool copyAdditionalFile(dvfFile* file, const std::string& source) {
  if (!dpgFileExists(source.c_str())) {
    dpgError(13063, 1, "There is no file [%s] to put beside the output\n", source.c_str());
    return false;
  }
  const std::string path = dvfFileOutputPath(file, dpgFileNameSkipPath(source.c_str()), nullptr);
  std::string earlier = dvfFileWrittenOutput(file, path);
  if (earlier == path) {  // this job hasn't written it
    const size_t name = path.rfind('/') + 1;
    const std::string folder = dvfFileFolderHold(file, path.substr(0, name));
    const dpgJobFile brought = {source, path.substr(name), true};
    const auto target = [&](const std::string&, bool isNew) {
      const dvfOutputKind kind = isNew ? DVF_OUTPUT_FILE_EXTRA : DVF_OUTPUT_FILE_SOURCES;
      return dvfFileStartOutput(file, kind, path);
    };
    if (dpgJobFilesBring(folder, {brought}, &earlier, target)) return true;
    if (earlier.empty()) return false;
  }
  if (!plat::HaveSameContents(earlier.c_str(), source.c_str()).value_or(false)) {
    dpgWarning(1, "[%s] is another file already: it isn't replaced by [%s]\n", path.c_str(),
               source.c_str());
  }
  return true;
}

bool writeOutput(dvfFile* file, bool isWhole) {
  convertTextures(file);
  for (const std::string& source : dvconRunState.additionalFiles) {
    if (!copyAdditionalFile(file, source)) return false;
  }
  // The command line can name files with attributes for components. They describe the whole
  // product, so they aren't applied to single parts.
  if (isWhole && !dvconComponentFilesApply(file)) return false;
  if ((file->outputFlags & DVF_OUTPUT_SOURCE) && file->sourceOutputPath &&
      !dvconSourceArchiveCreate(file)) {
    return false;
  }
  if (file->overrideOrder) dvfFileOrderSubstitutes(file->rootDefinition);
  return dvfFileGenerateOutput(file) == 1 && dvconExternalWriterOutputsAdd(file) &&
         !dpgErrors.jobFailed;
}

// Warns if the job's main output file `main` replaces the result of another model in this run. The
// journal only knows the names of models, which are equal then.
void warnOfEqualNames(const dvfFile* file, const std::string& main) {
  const bool isWorker = dvconRunState.runMode == DVF_RUN_WORKER;
  if (isWorker || main.empty() || !file->rootSource->path) return;
  const std::string model = file->rootSource->path;
  const std::string earlier = std::exchange(dvconRunState.convertedModels[main], model);
  if (earlier.empty() || earlier == model) return;
  dpgWarning(1, "%s replaces the result of %s: models of one name need different output folders\n",
             main.c_str(), earlier.c_str());
}

// Moves the finished output files from their temporary places to their final ones. Returns false
// after an error. It is also an error if the main file is missing, because the parent process is
// told its name.
bool moveOutput(dvfFile* file) {
  std::string main = dvconRunState.outputFile;
  warnOfEqualNames(file, main);
  if (!dvfFileMoveOutputs(file, &main)) return false;
  if (file->outputLevel == DVF_LEVEL_EXTERNAL && !dpgFileExists(main.c_str())) {
    dpgError(13058, 1, "The external writer left no file [%s]\n", main.c_str());
    return false;
  }
  if (main != dvconRunState.outputFile && !isPackage(file)) {
    dvconOutputFileSet(nullptr);
    dvconOutputFileSet(main.c_str());
  }
  return true;
}

bool runProcess(const dvfFile* file, const drcpKey& key) {
  const char* command = recipeText(file, key);
  if (!*command) return true;
  if (file->finishStepCount > 0) return dvconExternalProcessRun(file, command) == 1;
  dpgWarning(1, "Output file not created. External process \"%s\" will not be executed.\n",
             command);
  return true;
}

// Runs the programs that the recipe (the conversion's settings) names for finished output files.
// Also makes a thumbnail, and further versions of the shape files (the files with the geometry),
// such as smaller ones. Returns false if a program or a version fails.
bool workOnOutput(const dvfFile* file) {
  if (dvconRunState.outputFile.empty()) return true;
  const bool processed = runProcess(file, "externalProcessPost");
  if (!dvconMultiFidelityOutput(file) || !processed) return false;
  dvconThumbnailCreate(file);
  return runProcess(file, "externalProcessFinal");
}

bool packOutput(dvfFile* file) {
  const bool external = file->finishStepCount == 1 && *recipeText(file, "outputExternFormat");
  const char* name = file->alternateName ? file->alternateName : file->outputName;
  const dpgOwned<char> package(
      dpgFileNameBuild(file->packageDirectory, name, external ? "zip" : "ksz"));
  const std::string folder = dvfFileFolderHold(file, dvfFileOutputPath(file, nullptr, nullptr));
  if (plat::Find(folder + "*").empty()) return true;  // only an archive with the models was made
  const std::string started = dvfFileStartOutput(file, DVF_OUTPUT_FILE_PACKAGE, package.get());
  std::string main;
  if (started.empty() || dfuZipCreate(folder.c_str(), started.c_str()) != 0 ||
      !dvfFileMoveOutputs(file, &main)) {
    return false;
  }
  dvconOutputFileSet(nullptr);
  dvconOutputFileSet(main.c_str());
  return true;
}

void replaceInRequests(const dvfFile* file, dvfFile* with) {
  for (dvconCommand* command = dvconCurrent; command; command = command->parent) {
    if (command->structureFile == file) command->structureFile = with;
  }
}

// Frees a structure file, the list of a product's components. In the requests that refer to it, the
// pointer becomes null.
void deleteStructureFile(dvfFile* file) {
  if (!file) return;
  replaceInRequests(file, nullptr);
  dvfFileDelete(file);
}

// Replaces the structure file, the list of the product's components, by a copy in which the whole
// product is a single shape. Returns false after an error.
bool condense(dvfFile** file) {
  const dvfFile* whole = *file;
  dvfFile* condensed = dvfFileCopyCollapsed(*file, true);
  if (!condensed) {
    dpgError(13009, 1, "Failed to condense to a single shape file\n");
    return false;
  }
  replaceInRequests(whole, condensed);
  *file = condensed;
  return true;
}

// Removes the requests that a failed job hasn't finished. The job's own request becomes the current
// one.
void unwindCommands(const dvfFile* file) {
  while (dvconCurrent != &dvconRoot && !dvconCommandIsTopLevel()) {
    dvconCommandLeave();
    if (!dvconCurrent->nested && dvconCurrent->structureFile != file) {
      deleteStructureFile(dvconCurrent->structureFile);
    }
  }
}

// Removes the folder with the source files of the models that this job has collected, if the recipe
// (the conversion's settings) wants that. A folder that existed before the job is kept. If a job
// fails without any result, its folder has been removed already.
void cleanUp(const dvfFile* file, bool succeeded) {
  if (!file->sourceOutputPath || !file->sourceOutputPathMade) return;
  enum { REMOVE_AFTER_SUCCESS = 1, REMOVE_AFTER_FAILURE = 2 };
  const int remove = *recipeText(file, "sourceOutputPath")
                         ? drcpFileGetInteger(file->recipe->adapter, "sourceOutputRemove", 0)
                         : REMOVE_AFTER_SUCCESS | REMOVE_AFTER_FAILURE;
  if (remove & (succeeded ? REMOVE_AFTER_SUCCESS : REMOVE_AFTER_FAILURE)) {
    dpgDirectoryRemoveTree(file->sourceOutputPath);
  }
  // The job no longer owns the folder with its source files: the folder is kept, or it was removed
  // and another job may use its name.
  dvfFileFolderDisown(file, file->sourceOutputPath.get());
}

// A job can export a package, an archive with the files of one product. The files of its models are
// first copied from the data-management system to a temporary folder. Removes this folder.
void removeSyncFolder() {
  if (!std::exchange(dvconRunState.packageSyncDirectoryMade, false)) return;
  dpgDirectoryRemoveTree(dvconRunState.packageSyncDirectory.c_str());
}

// Gives the system back what a large job has freed. A worker would otherwise keep the memory of its
// largest job for life. That takes milliseconds, too long for small jobs.
void returnMemory() {
  constexpr size_t kMuch = 64 << 20;   // about half of it is the code of the process
  size_t addresses = 0, resident = 0;  // in pages
  std::ifstream("/proc/self/statm") >> addresses >> resident;
  const struct mallinfo2 heap = mallinfo2();
  const size_t held = resident * static_cast<size_t>(sysconf(_SC_PAGESIZE));
  if (held > heap.uordblks + heap.hblkhd + kMuch) malloc_trim(0);
}

void restartIfAsked() {
  if (dpgErrors.pendingAction != DPG_ABORT_RESTART) return;
  dvconServerRestart();
  dpgErrors.pendingAction = DPG_ABORT_EXIT;
}

// Ends a job: sends the answer to the parent process and calls `complete`, which closes the models.
// They are closed last, so that the job is complete even if the host (the CAD program) crashes
// there. Returns false if `complete` wants to stop the run.
bool completeJob(bool succeeded, dvconCompleteFunction complete) {
  dvconFileSyncClose();
  restartIfAsked();
  if (dvconRunState.runMode != DVF_RUN_RESTARTING) {
    const bool failed = !succeeded || dpgErrors.jobFailed || dvconRunState.partFailed;
    dvconChildCompleteCommand(failed ? -1 : 0);
  }
  const bool goesOn = !complete || complete() != -1;
  restartIfAsked();
  drcpWarnAgain();
  dpgPurge();
  returnMemory();
  return goesOn;
}

}  // namespace

int dvconJobFinish(int status, dvfFile* structureFile, dvconCompleteFunction complete,
                   bool nested) {
  // A job can consist of several requests. Their files are written one by one, but all are moved to
  // their final places together at the end.
  const bool isWhole = nested || dvconCommandIsTopLevel();
  const auto finish = [&] {
    const bool isSingle = structureFile->outputFlags & DVF_OUTPUT_SINGLE_SHAPE;
    if ((isSingle && !condense(&structureFile)) || !writeOutput(structureFile, isWhole)) {
      return false;
    }
    if (!isWhole) return true;
    if (dvconRunState.partFailed || !moveOutput(structureFile)) return false;
    dvconRunState.outputIsInPlace = !isPackage(structureFile);
    return workOnOutput(structureFile) && (!isPackage(structureFile) || packOutput(structureFile));
  };
  bool succeeded = status == 1 && !dpgErrors.jobFailed;
  if (succeeded && structureFile) succeeded = dpgGuard(false, finish);
  if (!succeeded && !nested) unwindCommands(structureFile);
  if (structureFile) {
    if (succeeded && isWhole && dvconJobIsArchive()) {
      dvconServerTell("Generated Viewable " + std::string(structureFile->outputName) +
                      ".kss successfully");
    }
    cleanUp(structureFile, succeeded);
    deleteStructureFile(structureFile);
  }
  if (succeeded && isWhole && dvconJobIsArchive() && !dvconRunState.outputFile.empty()) {
    succeeded = dvconJobOutputPack();
  }

  if (nested || dvconCommandIsTopLevel()) {
    removeSyncFolder();
    dvconExternalWriterOutputsForget();
  }
  bool goesOn = true;
  if (!nested && dvconCommandIsTopLevel()) {
    forgetTextures();
    goesOn = completeJob(succeeded, complete);
  }
  dpgErrors.jobFailed = false;
  return goesOn && (succeeded || !nested) ? 0 : -1;
}
