#include "driver/dvcon/start.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "driver/ddpl/file.h"
#include "driver/dvcon/jobs/job_request.h"
#include "driver/dvcon/jobs/texture_info.h"
#include "driver/dvcon/libraries/data_management.h"
#include "driver/dvcon/libraries/external_writer.h"
#include "driver/dvcon/options.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/init.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/hooks.h"
#include "foundation/drcp/recipe.h"
#include "foundation/drcp/source.h"
#include "foundation/dso/shared_object.h"
#include "images/image.h"
#include "platform/plat/folder_entries.h"
#include "platform/plat/host_name.h"
#include "platform/plat/time.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/source.h"

namespace {

// Unloads the libraries for data management and for other formats at the end of the process.
void dvconTerminate() {
  dvconFileSyncTerminate();
  dvconExternalWriterRelease();
}

void fillHooks() {
  dpgDriver.messageSend = dvconMessageSend;
  dpgDriver.progressUpdate = dvconProgressUpdate;
  dpgDriver.flipPrompt = dvconFlipPrompt;
  drcpHooks.orientationGet = dvconNameCaseGet;

  dvfDriver.runModeGet = dvconRunModeGet;
  dvfDriver.orientationGet = dvconNameCaseGet;
  dvfDriver.flagsGet = dvconFlagsGet;
  dvfDriver.serverTypeGet = dvconServerTypeGet;
  dvfDriver.timeoutsSet = dvconTimeoutsSet;
  dvfDriver.jobNumberGet = dvconJobNumberGet;
  dvfDriver.levelGet = dvconLevelGet;
  dvfDriver.singleLevelDepthGet = dvconSingleLevelDepthGet;
  dvfDriver.singleLevelModeGet = dvconSingleLevelModeGet;
  dvfDriver.commandGetTop = dvconCommandGetTop;
  dvfDriver.fileCacheGet = dvconFileCacheGet;
  dvfDriver.outputPathGet = dvconOutputPathGet;
  dvfDriver.stageReport = dvconStageReport;
  dvfDriver.progressPercent = dvconProgressPercent;
  dvfDriver.progressComplete = dvconProgressComplete;
  dvfDriver.outputFileSet = dvconOutputFileSet;
  dvfDriver.packageSyncReset = dvconPackageSyncReset;
  dvfDriver.packageSyncFlagSet = [] { dvconRunState.packageSync = true; };
  dvfDriver.packageSyncFlagGet = [] { return dvconRunState.packageSync; };
  dvfDriver.packageSyncDirGet = dvconPackageSyncDirGet;
  dvfDriver.packageExportAdd = [](const char* target, const char* source) {
    dvconSyncedFilesCopy(source, target, nullptr);
  };
  dvfDriver.textureInfoRead = dvconTextureInfoRead;
  dvfDriver.dataManagementOpen = dvconHaldenAccess;
  dvfDriver.externalWriterLoad = dvconExternalWriterLoad;
  dvfDriver.externalExtensionGet = dvconExternalWriterExtensionGet;
  dpgMessage.exitHook = dvconTerminate;
}

// Reports why a run can't start and returns -1, like dpgError. The process belongs to the host (the
// CAD program), so it isn't ended: the caller only ends the run.
int refuseSetup(const char* reason) { return dpgError(13054, 1, "%s", reason); }

bool registerWorker() {
  drcpFile* recipe = dvconRecipeLoad();
  if (!recipe) {
    refuseSetup("Failed to load recipe file, cannot setup worker\n");
    return false;
  }
  dvconRun& run = dvconRunState;
  run.serverVersion = drcpFileGetInteger(recipe->adapter, "serverVersion", 0);
  const std::string alias = run.workerAlias.empty() ? plat::HostName() : run.workerAlias;
  const bool isOld = run.serverVersion != 0 && run.serverVersion < DVCON_LINE_SERVER_VERSION;
  const char* tag = isOld ? "" : run.serverVersion < 1000 ? "2" : "3";
  const std::string line = std::string("WORKER") + tag + " " + alias + " " + run.workerType;
  dvconChildWrite(line.c_str(), static_cast<int>(line.size()));
  dpgPrint("Registering as %s\n", alias.c_str());
  run.exitCommandCount = drcpFileGetInteger(recipe->adapter, "exitCommandCount", 0);
  drcpFileSetCharSets(recipe);
  drcpFileClose(recipe);
  drcpWarnAgain();  // repeats warnings, since each job may have its own log
  return true;
}

// A model that the command line names. The argument is a file name, which can be followed by a
// workspace of the data-management system, the name of a variant of the model, and that of a
// simplified representation. The constructor splits the argument into these parts.
class SourceArgument {
 public:
  SourceArgument(drcpFile* recipe, const char* argument) {
    char *file, *workspace, *part, *form;
    dpgSourceNameParse(argument, &file, nullptr, &workspace, &part, &form);
    this->file.reset(file);
    this->workspace.reset(workspace);
    this->part.reset(part);
    this->form.reset(form);
    char* found = file && !workspace ? drcpFileFindSourceFile(recipe, file, nullptr) : nullptr;
    if (found) this->file.reset(found);
  }

  dpgOwned<char> file, workspace, part, form;
};

void addRequest(const SourceArgument& source) {
  dvconCommandFileAdd(&dvconRoot, {.file = source.file.get(),
                                   .workspace = source.workspace.get(),
                                   .part = source.part.get(),
                                   .form = source.form.get()});
}

// Used when the command line joins several files to one product: adds a component for one of them,
// whose id is `number`. Its model is converted by a request of its own, whose result is merged into
// the product.
void addComponent(dvfFile* file, const char* argument, int number) {
  const SourceArgument source(file->recipe, argument);
  std::string model = dpgEmptyIfNull(source.file.get()), part = dpgEmptyIfNull(source.part.get());
  if (dvconModelNameHook) dvconModelNameHook(source.workspace != nullptr, &model, &part);
  dvfAssembly* node = dvfAssemblyCreate();
  node->flags |= DVF_ASSEMBLY_INPUT_FILE;
  dvfAssemblySetId(node, std::to_string(number).c_str());
  dvfAssemblyAddChild(file->rootDefinition, node);
  const dvfAssembly* definition = dvfAssemblyReferenceLibrary(
      file, node, DVF_SOURCE_SEPARATE, dpgNullIfEmpty(model), source.workspace.get(),
      dpgNullIfEmpty(part), source.form.get(), nullptr);
  if (definition->source->kind == DVF_SOURCE_MISSING) {
    dpgError(13059, 1, "Failed to find source file [%s]\n", source.file.get());
    dvconPartFail();
  }
  char* base = nullptr;
  dpgFileNameSplit(source.part ? source.part.get() : source.file.get(), nullptr, &base, nullptr);
  const dpgOwned<char> name(base);
  dvfAssemblySetName(node, name.get());
}

// Makes one product whose components are the given files. Returns false if the run must stop.
bool joinFiles(int fileCount, char** files) {
  dvconRun& run = dvconRunState;
  if (!run.attributeFile.empty()) {
    dpgWarning(1, "\"-attrxml\" Option is not supported while converting more than one files\n");
  }
  if (!run.filterFile.empty()) {
    dpgWarning(
        1, "\"-filtercompxml \" Option is not supported while converting more than one files\n");
  }
  run.attributeFile.clear();
  run.filterFile.clear();
  dvconCommandFileAdd(&dvconRoot, {});
  const char *recipe, *file, *workspace, *part, *form, *outputName, *outputDirectory;
  if (dvconChildMultiFileCommandCurrent(&recipe, &file, &workspace, &part, &form, &outputName,
                                        &outputDirectory) != 0) {
    dpgError(13008, 1, "Internal error at file %s line %d\n", "start.cpp", __LINE__);
    return false;
  }
  dvfFile* product =
      dvfFileInit(recipe, nullptr, nullptr, nullptr, nullptr, outputName, outputDirectory);
  if (!product) {
    dvconChildMultiFileCommandComplete(0, nullptr, nullptr);
    return false;
  }
  dvfAssemblySetName(product->rootDefinition, outputName);
  if (product->outputFlags & DVF_OUTPUT_AUTHOR_STATE) {
    dpgWarning(1,
               "Views and states are left out, because \"%s\" joins several models. Each model "
               "converted on its own has them\n",
               outputName);
  }
  for (int i = 0; i < fileCount; i++) addComponent(product, files[i], i + 1);
  return dvconChildMultiFileCommandComplete(1, product, nullptr) == 0;
}

// Adds a request for the model that a job file names. Returns false if there is none.
bool addJob(const char* jobFile) {
  dvconRequestTexts request;
  const bool isRead = dvconJobRequestRead(jobFile, dvconRunState.jobArchives, &request);
  if (!isRead || request.file.empty()) {
    dvconChildCompleteCommand(isRead ? 0 : -1);
    return isRead;
  }
  dvconCommandFileAdd(&dvconRoot, {.file = dpgNullIfEmpty(request.file),
                                   .workspace = dpgNullIfEmpty(request.workspace),
                                   .part = dpgNullIfEmpty(request.part),
                                   .form = dpgNullIfEmpty(request.form)});
  return true;
}

void startLibrary(const char* programName, const char* banner, const char* description,
                  const char* version) {
  dpgProgramNameSet(programName);
  dvconProgram& program = dvconProgramState;
  if (banner) program.banner = banner;
  if (description) program.description = description;
  if (version) program.version = version;
  if (program.module == 0) {
    fillHooks();
    dpgInit();
    dvfInit();
    dpiInit();
    dsoInit();
    program.module = dpgMonitorModuleRegister("dvcon");
    dpgMonitorModuleSetInfo(program.module, "Conversion Utility Library", DPG_VERSION,
                            "1 lines from and to the parent, 2 requests, 4 queue, 10 ends of jobs, "
                            "200 details, 8000000 structure files");
  }
}

}  // namespace

void (*dvconModelNameHook)(bool inWorkspace, std::string* file, std::string* part) = nullptr;

void dvconInitOnce(const char* programName, const char* banner, const char* description,
                   const char* version) {
  const bool isKnown =
      dvconProgramState.module != 0 && dpgStricmp(dpgProgramNameGet(), programName) == 0;
  if (!isKnown) startLibrary(programName, banner, description, version);
}

void dvconInit(const char* programName, const char* banner, const char* description,
               const char* version) {
  startLibrary(programName, banner, description, version);
  dvconOptionsInit();
  if (const char* seconds = dpgGetenv("KSTEL_STARTUP_SLEEP")) {
    plat::SleepMs(static_cast<int>(atof(seconds) * 1000));
  }
}

int dvconStart(int argumentCount, char** arguments) {
  if (argumentCount > 0) {
    char** files = nullptr;
    dvconArgumentsParse(argumentCount, arguments, true, &files);
  } else {
    dvconRunModeSet(DVF_RUN_INTERACTIVE);
    dpgMessageSetConsole(DPG_CONSOLE_NONE);
    dvconCoreDumpSetup();
  }
  return 1;
}

bool dvconDirectoryHasShapeFile(const char* directory) {
  bool isFound = false;
  plat::ForEachEntry(opendir(directory), [&](const dirent& entry) {
    const char* extension = strrchr(entry.d_name, '.');
    isFound |= extension && dpgStricmp(extension, ".ol") == 0;
  });
  return isFound;
}

int dvconWorkerSetup(int fileCount, char** files) {
  const dvconRun& run = dvconRunState;
  if (run.runMode != DVF_RUN_INTERACTIVE && run.channel != DVCON_CHANNEL_NONE) {
    if (run.runMode == DVF_RUN_CHILD) {
      dvconChildWrite("\x01R\n", 3);
      return 0;
    }
    if (run.runMode != DVF_RUN_WORKER) return refuseSetup("Incompatible Mode and Comms\n");
    return registerWorker() ? 0 : -1;
  }
  if (fileCount == 0) {
    if (run.runMode != DVF_RUN_INTERACTIVE) {
      return refuseSetup("No input files given.\nOption -h gives further help\n");
    }
    dvconCommandFileAdd(&dvconRoot, {});
    return 0;
  }
  if (run.jobFiles && fileCount > 1) return refuseSetup("Give one job file at a time\n");
  if (run.jobFiles) return addJob(files[0]) ? 0 : -1;
  if (fileCount > 1 && !run.outputName.empty()) {
    const char* const* description = std::find_if(files, files + fileCount, ddplFileIs);
    if (description == files + fileCount) return joinFiles(fileCount, files) ? 0 : -1;
    return dpgError(13054, 1,
                    "[%s] describes a product of its own, which can't become a part of \"%s\": "
                    "convert it alone\n",
                    *description, run.outputName.c_str());
  }
  drcpFile* recipe = dvconRecipeLoad();
  if (!recipe) return refuseSetup("Failed to load recipe file.\n");
  for (int i = 0; i < fileCount; i++) addRequest(SourceArgument(recipe, files[i]));
  drcpFileClose(recipe);
  return 0;
}

void dvconReset() {
  dvconCoreDumpEnd();
  dvconCommsClose();
  dvconCommandsReset();
  dvconRunState = dvconRun();
  drcpGlobalForgetValues();
  dpgMessageReset();
}

int dvconSetup(int argumentCount, char** arguments) {
  char** files = nullptr;
  const int fileCount = dvconArgumentsParse(argumentCount, arguments, true, &files);
  return dpgErrors.pendingAction == DPG_ABORT_NONE ? dvconWorkerSetup(fileCount, files) : -1;
}

int dvconMain(int argumentCount, char** arguments, dvconConvertFunction convert,
              dvconCompleteFunction complete) {
  return dvconSetup(argumentCount, arguments) == 0 ? dvconJobsRun(convert, complete) : -1;
}

int dvconJobsRun(dvconConvertFunction convert, dvconCompleteFunction complete) {
  const char *recipe, *file, *workspace, *part, *form, *outputName, *outputDirectory;
  while (dvconChildMultiFileCommandGet(&recipe, &file, &workspace, &part, &form, &outputName,
                                       &outputDirectory) == 1) {
    dvfFile* structureFile = nullptr;
    const int status = ddplFileIs(file)
                           ? ddplFileConvert(recipe, file, workspace, part, form, outputName,
                                             outputDirectory, &structureFile)
                           : convert(recipe, file, workspace, part, form, outputName,
                                     outputDirectory, &structureFile);
    if (dvconChildMultiFileCommandComplete(status, structureFile, complete) != 0) break;
  }
  return dvconRunState.failures;
}
