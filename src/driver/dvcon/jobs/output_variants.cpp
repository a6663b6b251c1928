/*
 * Keeps the variants of the current job in dvconRunState, derives names for their files, and
 * collects the files in one archive. A caller sets the variants, gets a path in a temporary folder
 * from dvconOutputNameCreate, writes the file there, and then hands its name to
 * dvconOutputArchiveAdd. The folder and the path of the archive begun are run state too, so later
 * calls continue with what the first one made.
 */
#include "driver/dvcon/jobs/output_variants.h"

#include "driver/dvcon/state.h"
#include "foundation/dfu/zip.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/names/safe_name.h"

namespace {

// Returns the folder for the archive with the additional outputs of a job. It ends with '/'.
std::string folderOfArchive(const dvfFile* file) {
  if (file->optionFlags & DVF_OPTION_PACKAGE) return std::string(file->packageDirectory) + "/";
  return dvfFileOutputPath(file, "", nullptr);
}

// Returns the temporary folder into which the additional outputs are written until they are in the
// archive. It ends with '/'. Returns "" after an error.
std::string folderOfOutputs(const dvfFile* file) {
  // This is a reference into the run state, so the assignment below makes later calls reuse the
  // folder. If the folder has disappeared meanwhile, a new one is made.
  std::string& folder = dvconRunState.variantFolder;
  if (dpgIsDirectory(folder.c_str())) return folder;
  const dpgOwned<char> made(dpgTempDirectoryCreate(folderOfArchive(file).c_str(), "outputs"));
  // A failure stores "", so the next call tries again.
  folder = dpgEmptyIfNull(made.get());
  if (made) dvfFileFolderOwn(file, folder, true);
  return folder;
}

std::string pathOf(const std::string& folder, const std::string& name,
                   const std::string& extension) {
  const dpgOwned<char> path(dpgFileNameBuild(folder.c_str(), name.c_str(), extension.c_str()));
  return path.get();
}

}  // namespace

const dvconOutputVariants* dvconOutputVariantsGet() {
  const dvconOutputVariants& variants = dvconRunState.variants;
  return variants.empty() ? nullptr : &variants;
}

void dvconOutputVariantsSet(const dvconOutputVariants& variants) {
  dvconRunState.variants = variants;
}

void dvconOutputVariantsFree() { dvconRunState.variants.clear(); }

std::string dvconOutputVariantFormat(const dvconOutputVariant& variant) {
  // For "PDF_0", find returns 3 and "PDF" remains. Without an underscore find returns npos, and
  // the whole key is the format.
  return variant.key.substr(0, variant.key.find('_'));
}

// The result points into `variant`, so it is valid only as long as the variant's options stay
// unchanged.
const char* dvconOutputVariantOption(const dvconOutputVariant& variant, const char* name) {
  const char* found = nullptr;
  for (const auto& [key, value] : variant.options) {
    if (key == name) found = value.c_str();
  }
  return found;
}

// With the prefix "a", the output "crate" and the suffix "b" the name is "a_crate_b". An option
// that is present but empty still adds its underscore. dvfSafeName comes last so that it also
// covers the texts from the job file.
std::string dvconOutputVariantBaseName(const dvfFile* file, const dvconOutputVariant& variant) {
  std::string name(file->outputName);
  if (const char* prefix = dvconOutputVariantOption(variant, "output_prefix")) {
    name = std::string(prefix) + "_" + name;
  }
  if (const char* suffix = dvconOutputVariantOption(variant, "output_suffix")) {
    name += std::string("_") + suffix;
  }
  return dvfSafeName(name);
}

std::string dvconOutputNameCreate(const dvfFile* file, const dvconOutputVariant& variant,
                                  const std::string& extension, bool archive) {
  const std::string folder = folderOfOutputs(file);
  if (folder.empty()) return "";
  std::string base = dvconOutputVariantBaseName(file, variant);
  // The format moves into the base, since the ending is now "zip": "crate" with "stl" gives
  // "crate_stl.zip", and "crate_stl_1.zip" if that is taken.
  if (archive) base += "_" + extension;
  const std::string ending = archive ? "zip" : extension;
  // The name isn't reserved. The caller must create the file before it asks for another name, or
  // it may get the same one twice.
  const std::string name = dvconUniqueNameCreate(folder, base, ending);
  if (!name.empty()) return pathOf(folder, name, ending);
  dpgError(13055, 1, "All names are taken for %s\n", pathOf(folder, base, ending).c_str());
  return "";
}

std::string dvconUniqueNameCreate(const std::string& directory, const std::string& base,
                                  const std::string& extension) {
  constexpr int kLast = 999;
  for (int number = 0; number <= kLast; number++) {
    const std::string name = number == 0 ? base : base + "_" + std::to_string(number);
    if (!dpgFileExists(pathOf(directory, name, extension).c_str())) return name;
  }
  return "";
}

int dvconOutputArchiveAdd(const dvfFile* file, const std::vector<std::string>& names) {
  const std::string folder = folderOfOutputs(file);
  const std::string archive =
      pathOf(dvfFileFolderHold(file, folderOfArchive(file)), file->outputName.get(), "ksoa");
  std::vector<std::string> paths;
  std::vector<const char*> list;
  for (const std::string& name : names) paths.push_back(folder + name);
  // This needs a loop of its own: `list` points into the strings of `paths`, and adding to `paths`
  // could move them.
  for (const std::string& path : paths) list.push_back(path.c_str());
  dvconMonitorLine(DVCON_MONITOR_COMPLETION, "List of files to zip: \n");
  for (size_t i = 0; i < paths.size(); i++) {
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_COMPLETION, "\t %d -> %s \n",
               static_cast<int>(i) + 1, list[i]);
  }
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_COMPLETION, "Create Zip: %s \n",
             archive.c_str());

  // The name of the output may contain a folder. It is created if it doesn't exist.
  if (dpgPathCreate(archive.c_str(), false) < 0) return -1;
  // Equal paths mean that this job has already begun the archive, so the files are added to it.
  // The path is stored only after success. If the first call fails, the next one therefore starts
  // the archive anew.
  std::string& begun = dvconRunState.variantArchive;
  const int status = dfuZipAddFiles(archive.c_str(), list.data(), static_cast<int32_t>(list.size()),
                                    true, begun == archive);
  if (status != 0) return status;
  begun = archive;
  return 0;
}
