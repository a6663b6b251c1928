#include "driver/dvcon/finish.h"

#include <cassert>
#include <string>

#include "driver/dvcon/progress.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "driver/dvcon/texture.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/guard.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/output_files.h"
#include "structure/dvf/output.h"

namespace {

const char* recipeText(const dvfFile* file, const drcpKey& key) {
  return drcpFileGetString(file->recipe->adapter, key, "");
}

// A step that a job asks for and that isn't built: the job fails, since its output would lack it.
bool refuseStep(const char* what) {
  dpgError(13052, 1, "%s can't be made yet\n", what);
  return false;
}

// What this version can't do is refused before anything else is written.
bool stepsAreBuilt(const dvfFile* file) {
  if (file->outputFlags & DVF_OUTPUT_SINGLE_SHAPE) {
    dpgError(13009, 1, "Failed to condense to a single shape file\n");
    return refuseStep("A single shape file of a whole assembly");
  }
  if ((file->outputFlags & DVF_OUTPUT_SOURCE) && file->sourceOutputPath) {
    return refuseStep("A package of the source files");
  }
  if (file->optionFlags & DVF_OPTION_PACKAGE) return refuseStep("A package of the output");
  for (const drcpKey key : {drcpKey("externalProcessPost"), drcpKey("externalProcessFinal")}) {
    if (*recipeText(file, key)) {
      return refuseStep(("What \"" + std::string(key.text()) + "\" does").c_str());
    }
  }
  return true;
}

// A missing thumbnail never fails a job.
void makeThumbnail(const dvfFile* file) {
  constexpr uint32_t kKinds = DVF_OUTPUT_SOURCE | DVF_OUTPUT_DRAWING | DVF_OUTPUT_SUB_COMPONENT;
  const bool sourceOnly =
      (file->outputFlags & kKinds) == DVF_OUTPUT_SOURCE && file->shapeWriterCount == 0;
  const std::string& output = dvconRunState.outputFile;
  const bool suits =
      output.ends_with(".kss") || output.ends_with(".ksz") || output.ends_with(".ed");
  if (sourceOnly || !suits) return;

  const std::string properties = std::string(file->outputDirectory) + "/thumbnail.properties";
  const bool wanted = dvconRunState.runMode == DVF_RUN_WORKER
                          ? dpgFileExists(properties.c_str())
                          : drcpFileGetInteger(file->recipe->adapter, "outputThumbnail", 0) != 0;
  if (wanted) dpgWarning(1, "Thumbnails can't be made yet\n");
}

// The job goes on without a picture that fails.
void convertTextures(dvfFile* file) {
  for (const dvconCommand* texture = dvconTextures.children; texture; texture = texture->next) {
    dvconTextureConv(file, texture->file, texture->outputName);
  }
  dvconCommandListFree(dvconTextures.children);
  dvconTextures.children = nullptr;
}

bool writeOutput(dvfFile* file) {
  if (!stepsAreBuilt(file)) return false;
  convertTextures(file);
  if (file->overrideOrder) dvfFileOrderSubstitutes(file->rootDefinition);
  if (dvfFileGenerateOutput(file) != 1 || dpgErrors.jobFailed) return false;
  if (!dvconRunState.outputFile.empty() && dvconCommandIsTopLevel()) makeThumbnail(file);
  return true;
}

// Frees the file, which requests still name.
void deleteStructureFile(dvfFile* file) {
  if (!file) return;
  for (dvconCommand* command = dvconCurrent; command; command = command->parent) {
    if (command->structureFile == file) command->structureFile = nullptr;
  }
  dvfFileDelete(file);
}

// Drops what a failed job still had to do. The top-level request becomes the current one.
void unwindCommands(const dvfFile* file) {
  while (dvconCurrent != &dvconRoot && !dvconCommandIsTopLevel()) {
    dvconCommandLeave();
    if (!dvconCurrent->nested && dvconCurrent->structureFile != file) {
      deleteStructureFile(dvconCurrent->structureFile);
    }
  }
}

// Puts the files of the whole job into place. What the parent is told must be there.
bool moveOutput(dvfFile* file) {
  std::string main = dvconRunState.outputFile;
  if (!dvfFileMoveOutputs(file, &main)) return false;
  if (main != dvconRunState.outputFile) {
    dvconOutputFileSet(nullptr);
    dvconOutputFileSet(main.c_str());
  }
  return true;
}

// The folders that this job made for itself. Whatever was there before it stays.
void cleanUp(const dvfFile* file, bool succeeded) {
  if ((file->optionFlags & DVF_OPTION_PACKAGE) && file->packageFolderMade) {
    assert(file->outputSubDirectory);  // else it would be the whole output folder
    const dpgOwned<char> folder(
        dpgFileNameCreateInOlfiles(file->outputDirectory, file->useSubDirectories,
                                   file->outputSubDirectory, nullptr, nullptr));
    dpgDirectoryRemoveTree(folder.get());
  }
  if (!file->sourceOutputPath || !file->sourceOutputPathMade) return;
  enum { REMOVE_AFTER_SUCCESS = 1, REMOVE_AFTER_FAILURE = 2 };
  const int remove = *recipeText(file, "sourceOutputPath")
                         ? drcpFileGetInteger(file->recipe->adapter, "sourceOutputRemove", 0)
                         : REMOVE_AFTER_SUCCESS | REMOVE_AFTER_FAILURE;
  if (remove & (succeeded ? REMOVE_AFTER_SUCCESS : REMOVE_AFTER_FAILURE)) {
    dpgDirectoryRemoveTree(file->sourceOutputPath);
  }
}

// The end of a top-level request. False when the callback wants to stop: the answer goes out first.
bool completeJob(bool succeeded, dvconCompleteFunction complete) {
  const bool goesOn = !complete || complete() != -1;
  if (dpgErrors.pendingAction == DPG_ABORT_RESTART) {
    dvconServerRestart();
    dpgErrors.pendingAction = DPG_ABORT_EXIT;
  }
  if (dvconRunState.runMode != DVF_RUN_RESTARTING) {
    const bool failed = !succeeded || dpgErrors.jobFailed || dvconRunState.partFailed;
    dvconChildCompleteCommand(failed ? -1 : 0);
  }
  dpgPurge();
  return goesOn;
}

}  // namespace

int dvconJobFinish(int status, dvfFile* structureFile, dvconCompleteFunction complete,
                   bool nested) {
  bool succeeded = status == 1 && !dpgErrors.jobFailed;
  if (succeeded && structureFile) {
    succeeded = dpgGuard(false, [=] { return writeOutput(structureFile); });
  }
  if (succeeded && structureFile && !nested && dvconCommandIsTopLevel()) {
    succeeded =
        !dvconRunState.partFailed && dpgGuard(false, [=] { return moveOutput(structureFile); });
  }
  if (!succeeded && !nested) unwindCommands(structureFile);
  if (structureFile) {
    cleanUp(structureFile, succeeded);
    deleteStructureFile(structureFile);
  }

  bool goesOn = true;
  if (!nested && dvconCommandIsTopLevel()) {
    dvconCommandListFree(dvconTextures.children);
    dvconTextures.children = nullptr;
    goesOn = completeJob(succeeded, complete);
  }
  dpgErrors.jobFailed = false;
  return goesOn ? 0 : -1;
}
