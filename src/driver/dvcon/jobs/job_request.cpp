#include "driver/dvcon/jobs/job_request.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <vector>

#include "driver/dvcon/jobs/job_file.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/state.h"
#include "foundation/dfu/zip.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "platform/plat/path.h"

namespace {

std::string folderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

// Parents escape names, but may also name a file that has an '@'.
std::string findJobFile(const std::string& name) {
  std::string path = name;
  if (!dpgFileExists(path.c_str())) path = dvconDecoded(name, false);
  const dpgOwned<char> corrected(dpgFileNameCorrect(path.c_str()));
  return corrected.get();
}

// Everything below a folder, the contents of each folder before itself. However the folder is
// spelt, the names are the same.
std::vector<std::string> listAll(const std::string& folder) {
  std::vector<std::string> paths;
  std::error_code error;
  const std::filesystem::path root = std::filesystem::canonical(plat::ExistingPath(folder), error);
  if (error) return paths;
  std::filesystem::recursive_directory_iterator entry(root, error), end;
  for (; !error && entry != end; entry.increment(error)) paths.push_back(entry->path());
  std::sort(paths.begin(), paths.end(), std::greater<>());
  return paths;
}

// The folder for the results of an archive, unless somebody said where they go.
bool makeOutputFolder(const std::string& jobFolder) {
  dvconRun& run = dvconRunState;
  if (run.outputPath.empty()) run.outputPath = jobFolder + "output";
  run.job.outputFolderMade = !dpgFileExists(run.outputPath.c_str());
  if (dpgPathCreate((run.outputPath + "/").c_str(), false) >= 0) return true;
  dpgError(13038, 1, "Failed to create source output path \"%s\".\n", run.outputPath.c_str());
  return false;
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
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_LINES, "Job file is %s\n", job.file.c_str());
  if (isArchive || strstr(dpgFileNameSkipPath(job.file.c_str()), ".zip")) {
    dvconMonitorLine(DVCON_MONITOR_LINES, "Zip mode is true\n");
    job.archive = job.file;
    job.file = dvconJobExtractJobFile(job.archive);
    if (job.file.empty()) {
      dpgError(13049, 1, "Failed to get job file from zip job content [%s]\n", job.archive.c_str());
      return false;
    }
  }

  if (dvconjobDoJob(job.file.c_str()) != 1 || job.fileName.empty()) {
    dpgError(13035, 1, "Failed to process job file [%s]\n", job.file.c_str());
    return false;
  }

  const std::string jobFolder = folderOf(job.file);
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

void dvconJobValuesClear() {
  dvconRun& run = dvconRunState;
  run.variants.clear();
  run.variantArchive.clear();
  if (run.job.file.empty() && run.job.archive.empty()) return;
  if (!run.job.file.empty()) dvconPasswordFileMask(run.job.file, run.job.archive);
  if (!run.job.thumbnailOrder.empty()) dpgRemove(run.job.thumbnailOrder.c_str());
  if (run.job.outputFolderMade) dpgRmdir(run.outputPath.c_str());  // only when it is empty
  run.recipeName = run.job.recipeBefore;
  run.outputPath = run.job.outputPathBefore;
  run.job = {};
}

bool dvconJobIsArchive() { return !dvconRunState.job.archive.empty(); }

void dvconJobOutputWatch(const std::string& folder) {
  dvconRunState.job.earlierFiles = listAll(folder);
}

bool dvconJobOutputPack(const std::string& folder, bool succeeded) {
  const auto& earlier = dvconRunState.job.earlierFiles;
  if (!earlier) return succeeded;  // nothing has come yet
  const std::string archive = folder.substr(0, folder.find_last_not_of('/') + 1) + ".zip";
  if (succeeded && dfuZipCreate(folder.c_str(), archive.c_str()) != 0) {
    dpgError(13048, 1, "Failed to create zip [%s] of output content\n", archive.c_str());
    succeeded = false;
  }
  if (succeeded) {
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_COMPLETION, "Zip %s created successfully:\n",
               archive.c_str());
    dvconOutputFileSet(nullptr);
    dvconOutputFileSet(archive.c_str());
  }
  for (const std::string& path : listAll(folder)) {
    std::error_code error;
    if (!std::binary_search(earlier->begin(), earlier->end(), path, std::greater<>())) {
      std::filesystem::remove(path, error);  // a folder only when it is empty
    }
  }
  return succeeded;
}
