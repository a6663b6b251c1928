#include "driver/dvcon/jobs/job_request.h"

#include <fcntl.h>

#include <cstring>

#include "driver/dvcon/jobs/job_file.h"
#include "driver/dvcon/jobs/words.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/state.h"
#include "foundation/dfu/zip.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/job_files.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/temporaries.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/file.h"

namespace {

std::string folderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

// Returns the path of a job file. The parent process writes special characters in names as escapes
// that begin with '@'. But if a file with exactly this name exists, the name is used as it is.
std::string findJobFile(const std::string& name) {
  std::string path = name;
  if (!dpgFileExists(path.c_str())) path = dvconDecoded(name, false);
  const dpgOwned<char> corrected(dpgFileNameCorrect(path.c_str()));
  return corrected.get();
}

// Creates a folder for the results of a job that came in an archive. It is a new folder, so that it
// contains no other files. The results are called "output", unless the run has an output path.
// Returns false after an error.
bool makeOutputFolder(const std::string& jobFolder) {
  dvconRun& run = dvconRunState;
  std::string output = run.outputPath.empty() ? jobFolder + "output" : run.outputPath;
  while (output.ends_with('/')) output.pop_back();
  dpgTemporariesClear(folderOf(output));
  const dpgOwned<char> folder(dpgTempDirectoryCreate(
      folderOf(output).c_str(), (output.substr(folderOf(output).size()) + "_job").c_str()));
  if (!folder) {
    dpgError(13038, 1, "Failed to create source output path \"%s\".\n", output.c_str());
    return false;
  }
  run.job.outputFolder = folder.get();
  run.job.outputFolder.pop_back();  // the '/'
  run.job.outputArchive = output + ".zip";
  run.outputPath = run.job.outputFolder;

  const std::string name = std::string("/") + DVCON_THUMBNAIL_ORDER;
  std::string& order = run.job.thumbnailOrder;
  if (order.empty()) order = output + name;
  // The folder of the job may be open to others. A link that another user has made isn't followed,
  // since the copy becomes part of the result, and the link could lead to a private file.
  const int found = plat::OpenMeant(order.c_str(), O_RDONLY | O_NONBLOCK);
  if (found < 0) return true;
  dpgFileCopy((run.outputPath + name).c_str(), ("/proc/self/fd/" + std::to_string(found)).c_str());
  dpgClose(found);
  return true;
}

// Packs the output of a job into the archive that its job file names. That may lie anywhere and have
// the name of a user's own file, so only an archive that an earlier job has left is replaced.
// Returns false after an error.
bool packWhereJobFileSays(const std::string& output, const std::string& archive) {
  const std::string folder = folderOf(archive), name = archive.substr(folder.size());
  const dpgOwned<char> packed(dpgTempDirectoryCreate(folder.c_str(), "archive"));
  if (!packed) return false;
  const std::string file = dpgTemporaryHold(packed.get()) + name;
  std::string inTheWay;
  const bool isPacked = dfuZipCreate(output.c_str(), file.c_str()) == 0 &&
                        dpgJobFilesBring(folder, {{.from = file, .name = name}}, &inTheWay);
  dpgDirectoryRemoveTree(packed.get());
  if (!inTheWay.empty()) {
    dpgError(13048, 1, "%s isn't from a job and stays: the job file must name another path\n",
             inTheWay.c_str());
  }
  return isPacked;
}

int32_t fileTypeOf(const std::string& file) {
  constexpr struct {
    const char* extension;
    int32_t type;
  } kTypes[] = {{".asm", DVCON_FILE_ASSEMBLY},
                {".prt", DVCON_FILE_PART},
                {".drw", DVCON_FILE_DRAWING},
                {".lay", DVCON_FILE_DRAWING},
                {".frm", DVCON_FILE_DRAWING}};
  const char* version = dpgFileNameVersion(file.c_str());
  const std::string name =
      dpgLowered(version ? file.substr(0, static_cast<size_t>(version - file.c_str())) : file);
  for (const auto& known : kTypes) {
    if (name.ends_with(known.extension)) return known.type;
  }
  return DVCON_FILE_UNKNOWN;
}

// Returns the text of the last error, which is appended to another message. Returns `otherwise` if
// there was none.
std::string lastReason(const char* otherwise) {
  std::string reason = dpgErrorGetLastText();
  while (reason.ends_with('\n')) reason.pop_back();
  return reason.empty() ? otherwise : reason;
}

// Returns the reason why a job file doesn't lead to a conversion, as the end of an error message.
// `result` is the value that dvconjobDoJob has returned.
std::string reasonOf(int result, const std::string& jobFile) {
  if (result == 1) return "its \"input\" has no \"filename\"";
  if (result == 0) return lastReason("it is damaged");
  return dvconJobFileIsTooLarge(jobFile) ? "it is too large" : dvconXmlProblem(jobFile.c_str());
}

std::string sourceFile(dvconJobValues* job, const std::string& jobFolder) {
  if (!job->workspace.empty()) return job->fileName;
  const std::string folder = folderOf(job->fileName);
  if (job->inputPath.empty()) job->inputPath = folder.empty() ? jobFolder : folder;
  if (!folder.empty()) return job->fileName;
  const dpgOwned<char> path(
      dpgFileNameBuild(job->inputPath.c_str(), job->fileName.c_str(), nullptr));
  return path.get();
}

}  // namespace

bool dvconJobRequestRead(const std::string& jobFile, bool isArchive, dvconRequestTexts* request) {
  dvconRun& run = dvconRunState;
  dvconJobValues& job = run.job;
  job = {};
  job.recipeBefore = run.recipeName;
  job.outputPathBefore = run.outputPath;
  job.file = findJobFile(jobFile);
  dfuEarlierFilesRecover(job.file);
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_LINES, "Job file is %s\n", job.file.c_str());
  if (isArchive || strstr(dpgFileNameSkipPath(job.file.c_str()), ".zip")) {
    dvconMonitorLine(DVCON_MONITOR_LINES, "Zip mode is true\n");
    job.archive = job.file;
    dpgErrorClearLast();
    job.file = dvconJobExtractJobFile(job.archive);
    if (job.file.empty()) {
      dpgError(13049, 1, "Failed to get job file from zip job content [%s]: %s\n",
               job.archive.c_str(), lastReason("there is no .paj file in it").c_str());
      return false;
    }
  }

  const int result = dvconjobDoJob(job.file.c_str());
  if (result == DVCON_JOB_DONE) {
    *request = {};
    return true;
  }
  if (result == DVCON_JOB_REFUSED) return false;
  if (result != 1 || job.fileName.empty()) {
    dpgError(13035, 1, "Failed to process job file [%s]: %s\n", job.file.c_str(),
             reasonOf(result, job.file).c_str());
    return false;
  }

  if (!job.archive.empty() && !job.outputPathBefore.empty()) run.outputPath = job.outputPathBefore;
  job.ownsOutputPath = run.outputPath != job.outputPathBefore;
  const std::string jobFolder = folderOf(job.file);
  // An archive can come from anybody. A recipe that its job file names is foreign wherever it lies,
  // since it may have come earlier or belong to the sender. The recipe that the user has chosen,
  // and those that it includes, can be replaced by files of the archive until the job is over.
  if (!job.archive.empty()) {
    drcpForeignFolderSet(run.recipeName != job.recipeBefore ? "/" : "", job.unpacked);
  }
  if (!job.archive.empty() && !makeOutputFolder(jobFolder)) return false;
  if (run.outputPath.empty()) run.outputPath = jobFolder;
  *request = {.recipe = run.recipeName,
              .file = sourceFile(&job, jobFolder),
              .workspace = job.workspace,
              .part = job.part,
              .form = job.form,
              .outputName = run.outputName,
              .outputDirectory = run.outputPath};
  if (run.fileType == DVCON_FILE_UNKNOWN) run.fileType = fileTypeOf(request->file);
  return true;
}

void dvconJobFolderTidy() {
  dvconJobValues& job = dvconRunState.job;
  if (!job.outputFolder.empty()) dpgDirectoryRemoveTree(job.outputFolder.c_str());
  for (const std::string& file : job.withPasswords) dvconPasswordFileMask(file);
  dfuEarlierFilesRestore(&job.earlierFiles);  // this may restore the archive itself
  if (!job.archive.empty()) dvconPasswordArchiveMask(job.archive);
}

void dvconJobValuesClear() {
  dvconRun& run = dvconRunState;
  run.variants.clear();
  run.variantArchive.clear();
  run.variantFolder.clear();
  if (run.job.file.empty() && run.job.archive.empty()) return;
  drcpForeignFolderSet("");
  run.recipeName = run.job.recipeBefore;
  run.outputPath = run.job.outputPathBefore;
  run.job = {};
}

bool dvconJobIsArchive() { return !dvconRunState.job.archive.empty(); }

bool dvconJobOutputPack() {
  const dvconJobValues& job = dvconRunState.job;
  const char* archive = job.outputArchive.c_str();
  const std::string output = dpgTemporaryHold(job.outputFolder);
  const bool isPacked = dpgTemporaryIsOwn(job.outputFolder) &&
                        (job.ownsOutputPath ? packWhereJobFileSays(output, job.outputArchive)
                                            : dfuZipCreate(output.c_str(), archive) == 0);
  if (!isPacked) {
    dpgError(13048, 1, "Failed to create zip [%s] of output content\n", archive);
    return false;
  }
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_COMPLETION, "Zip %s created successfully:\n",
             archive);
  dvconOutputFileSet(nullptr);
  dvconOutputFileSet(archive);
  return true;
}
