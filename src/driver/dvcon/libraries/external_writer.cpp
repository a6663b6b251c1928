#include "driver/dvcon/libraries/external_writer.h"

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <string>
#include <utility>

#include "driver/dvcon/state.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "foundation/dso/shared_object.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/output_place.h"

namespace {

constexpr char kBuiltIn[] = "gltf";

// A loaded library that writes another format. This is plain memory without a destructor, because
// dvconExternalWriterRelease unloads the library at the end of the process.
struct Writer {
  dsoFile* library;
  char* path;
  char* format;
  char* extension;
  void (*initialize)(dvfFile* file, const char* format);
  dvfExternalWriter entries;
};
Writer loaded;

// The library writes into the output folder of a structure file. While an object of this class
// exists, that is a temporary folder, from which dvconExternalWriterOutputsAdd takes the files when
// all of them are complete. Structure files that are merged into one share its folder.
class InTemporaryFolder {
 public:
  explicit InTemporaryFolder(dvfFile* file) : file_(file), directory_(file->outputDirectory) {
    const dvfFile* top = dvconCommandGetTop();
    std::string& folder = dvconRunState.externalFolders[top ? top : file];
    if (folder.empty()) {
      folder = dpgEmptyIfNull(dpgOwned<char>(dpgTempDirectoryCreate(nullptr, "external")).get());
    }
    if (folder.empty()) return;
    file->outputDirectory = folder.substr(0, folder.size() - 1).c_str();
    isReady_ =
        dpgPathCreate(dvfFileOutputPath(file, file->outputName, nullptr).c_str(), false) >= 0;
  }
  ~InTemporaryFolder() { file_->outputDirectory = directory_; }
  InTemporaryFolder(const InTemporaryFolder&) = delete;
  explicit operator bool() const { return isReady_; }  // false after an error

 private:
  dvfFile* file_;
  const dvfText directory_;
  bool isReady_ = false;
};

// Checks the status that a function of the library for another format has returned, and reports an
// error if it is negative. `what` says in the message what couldn't be written. Returns the status
// unchanged.
int check(int status, const char* what) {
  if (status < 0) {
    dpgError(13060, 1, "The external writer for %s has failed to write the %s\n", loaded.format,
             what);
  }
  return status;
}

int writeStructure(dvfFile* file) {
  const InTemporaryFolder folder(file);
  const int status = folder ? check(loaded.entries.structure(file), "structure") : -1;
  if (status == 0) {
    dpgError(13060, 1, "The external writer for %s has written only a part of the structure\n",
             loaded.format);
  }
  return status;
}

int writeShape(dvfFile* file, dvfAssembly* node) {
  const InTemporaryFolder folder(file);
  return folder ? check(loaded.entries.shape(file, node), "shape of a component") : -1;
}

bool isBuiltIn(const char* format) { return dpgStrnicmp(format, kBuiltIn, strlen(kBuiltIn)) == 0; }

// Returns the path of the library that writes a format, or "" after a message if there is none.
std::string findLibrary(const dvfFile* file, const char* format) {
  std::string path = drcpFileGetString(file->recipe->adapter, "externalWriterDll", "");
  if (path.empty() && !isBuiltIn(format)) {
    dpgError(1, 1, "Unsupported external writer format [%s]\n", format);
    return "";
  }
  if (path.empty()) {
    const dpgOwned<char> root(dpgRootDirectoryGet());
    path =
        std::string(dpgEmptyIfNull(root.get())) + "/x64_windows/obj/libksgltfwriter_smt_vs15.dll";
  }
  if (!dpgFileExists(path.c_str()) && path.ends_with(".dll"))
    path.replace(path.size() - 3, 3, "so");
  if (dpgFileExists(path.c_str())) return path;
  dpgWarning(1, "Failed to locate external writer [%s]\n", path.c_str());
  return "";
}

bool load(const std::string& path, const char* format) {
  dvconExternalWriterRelease();
  if (path.empty()) return false;
  loaded.library = dsoFileOpen(path.c_str(), false);
  if (!loaded.library) {
    dpgError(13028, 1, "Failed to load External Writer DLL \"%s\"\n", path.c_str());
    return false;
  }
  if (!dsoFileResolve(loaded.library, "ExternWriter_Initialize", &loaded.initialize) ||
      !dsoFileResolve(loaded.library, "ExternWriter_ShapeWrite", &loaded.entries.shape) ||
      !dsoFileResolve(loaded.library, "ExternWriter_StructureWrite", &loaded.entries.structure)) {
    dpgError(13029, 1, "External Writer interface is missing in dll \"%s\"\n",
             dpgFileNameSkipPath(path.c_str()));
    dvconExternalWriterRelease();
    return false;
  }
  loaded.path = dpgStrdup(path.c_str());
  loaded.format = dpgStrdup(format);
  const std::string name = isBuiltIn(format) ? kBuiltIn : dpgLowered(format);
  loaded.extension = dpgStrdup(("." + name).c_str());
  return true;
}

}  // namespace

bool dvconExternalWriterLoad(dvfFile* file, const char* format, dvfExternalWriter* writer) {
  // Each job has its own recipe, which can name another library for the same format.
  const std::string path = findLibrary(file, format);
  const bool known =
      loaded.library && path == loaded.path && dpgStricmp(loaded.format, format) == 0;
  if (!known && !load(path, format)) return false;
  const InTemporaryFolder folder(file);
  if (!folder) return false;
  loaded.initialize(file, loaded.format);
  *writer = {writeStructure, writeShape};
  return true;
}

bool dvconExternalWriterOutputsAdd(dvfFile* file) {
  const auto found = dvconRunState.externalFolders.find(file);
  if (found == dvconRunState.externalFolders.end()) return true;
  const std::string& folder = found->second;
  const std::string target = std::string(dpgEmptyIfNull(file->outputDirectory)) + "/";
  std::error_code error;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder, error)) {
    if (entry.is_directory(error)) continue;
    const std::string from = entry.path(), path = target + from.substr(folder.size());
    if (dpgPathCreate(path.c_str(), false) < 0) return false;
    const std::string started = dvfFileStartOutput(file, DVF_OUTPUT_FILE_SOURCES, path);
    if (started.empty() || dpgFileMove(started.c_str(), from.c_str()) != 0) return false;
  }
  return true;
}

void dvconExternalWriterOutputsForget() {
  for (const auto& [file, folder] : std::exchange(dvconRunState.externalFolders, {})) {
    if (!folder.empty()) dpgDirectoryRemoveTree(folder.c_str());
  }
}

const char* dvconExternalWriterExtensionGet() { return loaded.extension; }

const char* dvconExternalWriterFormatGet() { return loaded.format; }
void (*dvconExternalWriterInitializeGet())(dvfFile*, const char*) { return loaded.initialize; }
int (*dvconExternalWriterShapeWriteGet())(dvfFile*, dvfAssembly*) { return loaded.entries.shape; }
int (*dvconExternalWriterStructureWriteGet())(dvfFile*) { return loaded.entries.structure; }

void dvconExternalWriterRelease() {
  if (loaded.library) dsoFileClose(loaded.library);
  free(loaded.path);
  free(loaded.format);
  free(loaded.extension);
  loaded = {};
}
