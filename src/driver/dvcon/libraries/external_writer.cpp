#include "driver/dvcon/libraries/external_writer.h"

#include <cstdlib>
#include <cstring>
#include <string>

#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "foundation/dso/shared_object.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"

namespace {

constexpr char kBuiltIn[] = "gltf";

// A loaded library that writes another format. This is plain memory without a destructor, because
// dvconExternalWriterRelease unloads the library at the end of the process.
struct Writer {
  dsoFile* library;
  char* format;
  char* extension;
  void (*initialize)(dvfFile* file, const char* format);
  dvfExternalWriter entries;
};
Writer loaded;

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

int writeStructure(dvfFile* file) { return check(loaded.entries.structure(file), "structure"); }

int writeShape(dvfFile* file, dvfAssembly* node) {
  return check(loaded.entries.shape(file, node), "shape of a component");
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

bool load(const dvfFile* file, const char* format) {
  dvconExternalWriterRelease();
  const std::string path = findLibrary(file, format);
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
  loaded.format = dpgStrdup(format);
  const std::string name = isBuiltIn(format) ? kBuiltIn : dpgLowered(format);
  loaded.extension = dpgStrdup(("." + name).c_str());
  return true;
}

}  // namespace

bool dvconExternalWriterLoad(dvfFile* file, const char* format, dvfExternalWriter* writer) {
  const bool known = loaded.library && dpgStricmp(loaded.format, format) == 0;
  if (!known && !load(file, format)) return false;
  loaded.initialize(file, loaded.format);
  *writer = {writeStructure, writeShape};
  return true;
}

const char* dvconExternalWriterExtensionGet() { return loaded.extension; }

const char* dvconExternalWriterFormatGet() { return loaded.format; }
void (*dvconExternalWriterInitializeGet())(dvfFile*, const char*) { return loaded.initialize; }
int (*dvconExternalWriterShapeWriteGet())(dvfFile*, dvfAssembly*) { return loaded.entries.shape; }
int (*dvconExternalWriterStructureWriteGet())(dvfFile*) { return loaded.entries.structure; }

void dvconExternalWriterRelease() {
  if (loaded.library) dsoFileClose(loaded.library);
  free(loaded.format);
  free(loaded.extension);
  loaded = {};
}
