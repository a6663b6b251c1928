// Makes the names of structure, shape, drawing and texture files.
#include <algorithm>
#include <cassert>
#include <cstring>
#include <string>
#include <vector>

#include "foundation/dpg/convert.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "images/image_file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/claims.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/name_cache.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/output.h"

namespace {

bool isCollaboration() { return dvfDriver.orientationGet() == DVF_ORIENTATION_COLLABORATION; }

std::string cutByRecipe(const dvfFile* file, const std::string& name) {
  dpgOwned<char> cut(drcpFileRemoveExtension(file->recipe, name.c_str()));
  return cut.get();
}

// Returns the name of a model file without its folder and extension: "bolt" for "bolt.prt.12". The
// recipe can say which ending is cut off.
std::string modelName(const dvfFile* file, const char* source) {
  std::string name = dpgFileNameSkipPath(source);
  const std::string cut = cutByRecipe(file, name);
  if (cut != name) return cut;
  const char* version = dpgFileNameVersion(name.c_str());
  if (version && name.find('.') != name.rfind('.')) name.resize(version - name.c_str());
  const size_t dot = name.rfind('.');
  return dot == 0 ? name : name.substr(0, dot);
}

// Returns the name of the folder that contains `source`, or "" if that is the root folder or isn't
// given.
std::string folderName(const std::string& source) {
  const size_t end = source.rfind('/');
  if (end == std::string::npos || end == 0) return "";
  const size_t begin = source.rfind('/', end - 1);
  return source.substr(begin == std::string::npos ? 0 : begin + 1,
                       end - (begin == std::string::npos ? 0 : begin + 1));
}

char* duplicate(const std::string& name) {
  return dpgStrdup(name.empty() ? "unnamed" : name.c_str());
}

const char* outputName(const dvfFile* file) {
  return file->outputName && *file->outputName ? file->outputName : "unnamed";
}

// Returns the next free name: `base`, "_" and a number, which is one more than `*counter`. The
// number 1 is left out unless `numberFirst` is true. For shape files, `shapesOf` is the structure
// file to which the shape belongs; names that belong to shapes of other models are then skipped.
std::string nextName(dvfNameCache* cache, const std::string& base, const std::string& extension,
                     int32_t* counter, bool numberFirst, dvfFile* shapesOf = nullptr) {
  std::string name;
  do {
    ++*counter;
    name = base;
    if (*counter != 1 || numberFirst) name += "_" + std::to_string(*counter);
    name += extension;
  } while (!cache->used.insert(name).second ||
           (shapesOf && !dvfFileClaimShapeName(shapesOf, name)));
  return name;
}

// Returns the format for textures whose own format isn't supported: the first one in the recipe
// that can be written.
const char* fallbackFormat(const dvfFile* file) {
  const std::vector<std::string>& formats = file->textureFormats;
  if (formats.empty()) return "tga";
  const auto isWritten = [](const std::string& format) {
    return dpiFileTypeIsWritten(dpiFileTypeFromExtension(format.c_str()));
  };
  const auto first = std::find_if(formats.begin(), formats.end(), isWritten);
  return first != formats.end() ? first->c_str() : formats[0].c_str();
}

}  // namespace

dvfNameCache* dvfNameCacheGet(dvfFile* file) {
  if (!file->nameCache) file->nameCache = std::make_shared<dvfNameCache>();
  return file->nameCache.get();
}

dvfFile* dvfNamingFile(dvfFile* file) {
  dvfFile* top = dvfDriver.commandGetTop();
  return top ? top : file;
}

std::string dvfSafeName(std::string_view text) {
  std::string name(text);
  for (char& c : name) {
    if (c == '/' || c == '\\' || c == ':') c = '_';
  }
  if (name == "." || name == "..") name.assign(name.size(), '_');
  return name;
}

std::string dvfSafePath(std::string_view text) {
  std::string path;
  while (!text.empty()) {
    const size_t length = std::min(text.find_first_of("/\\"), text.size());
    const std::string name = dvfSafeName(text.substr(0, length));
    if (!name.empty()) path += (path.empty() ? "" : "/") + name;
    text.remove_prefix(std::min(length + 1, text.size()));
  }
  return path;
}

char* dvfFileCreateStructureName(dvfFile* file, const char* source, const char* part,
                                 const char* form, const char* givenName,
                                 const char* outputDirectory) {
  if (givenName) return duplicate(dvfSafePath(cutByRecipe(file, givenName)));

  // The name consists of several pieces. Each is added with a separator after it, and the last
  // separator is removed at the end.
  std::string name;
  const auto add = [&](const std::string& piece, char separator) { name += piece + separator; };
  bool addModel = dvfGetSwitch(file->recipe, "edNameAddOutName", 1);
  bool addPart = dvfGetSwitch(file->recipe, "edNameAddPartName", 0);
  bool addFolder = dvfGetSwitch(file->recipe, "edNameAddSingleSource", 0);
  const auto addWithModel = [&](const std::string& folder) {
    if (addModel) {
      add(folder + "/" + modelName(file, source), '_');
      addModel = false;
      addPart = addPart && part;
    } else {
      add(folder, '/');
    }
  };

  if (dvfGetSwitch(file->recipe, "edNameAddSource", 0)) {
    dpgOwned<char> folder(dvfFileRelativeSourceDirectory(file, source, outputDirectory));
    if (folder) {
      addWithModel(folder.get());
    } else if (!addModel && !addPart) {
      addFolder = true;
    }
  }
  if (addFolder && source) {
    const std::string folder = folderName(source);
    if (!folder.empty()) addWithModel(folder);
  }
  if (source && (addModel || (addPart && !part))) add(modelName(file, source), '_');
  if (addPart && part) add(cutByRecipe(file, dvfSafeName(part)), '_');
  if (form && dvfGetSwitch(file->recipe, "edNameAddFormName", 0)) add(dvfSafeName(form), '_');

  if (name.empty()) return dpgStrdup(outputName(file));
  name.pop_back();
  return duplicate(dvfSafePath(name));
}

char* dvfFileNameShapeFile(dvfFile* file, const dvfAssembly* node, const char* extension) {
  dvfFile* naming = dvfNamingFile(file);
  const bool addCounter = dvfGetSwitch(file->recipe, "olNameAddCounter", 1);
  const bool numberFirst = !dvfGetSwitch(file->recipe, "olNameNoCounter1", 1);

  std::string nodeName;
  if (node && node->name && dvfGetSwitch(file->recipe, "olNameAddAsmName", 0)) {
    const std::string safe = dvfSafeName(dpgStringSystemToDapi(node->name));
    dpgOwned<char> fixed(dvfFileNameFix(file, safe.c_str()));
    nodeName = fixed.get();
  }

  std::string name;
  const bool isCounted = addCounter && (naming->shapeCounter > 0 || numberFirst);
  if ((dvfGetSwitch(file->recipe, "olNameAddOutName", 1) || nodeName.empty()) &&
      (!isCollaboration() || isCounted)) {
    name = outputName(naming);
    if (!name.empty() && !nodeName.empty()) name += '_';
  } else if (!isCollaboration()) {
    // The recipe doesn't want the name of the output in the names of shapes. But the shape must be
    // in the same folder as its structure file, because the next job searches only there for shapes
    // of an earlier result. So only the folder is taken from the name of the output.
    name = outputName(naming);
    name.resize(name.rfind('/') + 1);
  }
  name = dvfFittingPath(name + nodeName);

  std::string ending;
  if (isCollaboration()) ending = name.empty() && !isCounted ? "_pd" : "/_pd";
  ending += std::string(".") + (extension ? extension : "???");

  // Even if the recipe wants names without numbers, a number is added when the name is in use
  // already. Otherwise one shape would overwrite another.
  dvfNameCache* cache = dvfNameCacheGet(naming);
  int32_t* counter = addCounter ? &naming->shapeCounter : &cache->lastNumber[name + ending];
  return dpgStrdup(
      nextName(cache, name, ending, counter, addCounter && numberFirst, naming).c_str());
}

char* dvfFileNameOutputShape(dvfFile* file, int32_t kind, const char* extension) {
  assert(kind >= 0 && kind < kNameKinds);
  dvfFile* naming = dvfNamingFile(file);
  const bool numberFirst =
      !dvfGetSwitch(file->recipe, "olNameNoCounter1", 1) || !dpgStricmp(extension, "jpg");
  const std::string ending = extension ? std::string(".") + extension : "";
  return dpgStrdup(nextName(dvfNameCacheGet(naming), outputName(naming), ending,
                            &naming->kindCounters[kind], numberFirst, naming)
                       .c_str());
}

// ---- Textures

bool dvfFileIsTextureFormatSupported(const dvfFile* file, const char* extension) {
  static const char* const mockup[] = {"tga", "vtx", "jpg", "jpeg", "rgba", "rgb", "inta", "int"};
  static const char* const others[] = {"tga", "gif", "jpg", "jpeg", "bmp",
                                       "dib", "pcx", "png", "tif"};
  const auto has = [&](const auto& formats) {
    return std::any_of(std::begin(formats), std::end(formats), [&](const std::string& format) {
      return !dpgStricmp(format.c_str(), extension);
    });
  };
  if (!file->textureFormats.empty()) return has(file->textureFormats);
  const bool isMockup = dvfDriver.orientationGet() == DVF_ORIENTATION_MOCKUP;
  if (!isMockup && dvfGetSwitch(file->recipe, "outputMockup") <= 0) return has(others);
  // A scene and the viewer's structure file can share their pictures.
  const bool isShared = !isMockup && dvfGetSwitch(file->recipe, "outputKStel", 1) > 0;
  return has(mockup) && (!isShared || has(others));
}

char* dvfFileNameTexture(dvfFile* file, const char* path) {
  char* base = nullptr;
  char* extension = nullptr;
  dpgFileNameSplit(path, nullptr, &base, &extension);
  dpgOwned<char> ownedBase(base);
  dpgOwned<char> ownedExtension(extension);
  const bool supported = extension && dvfFileIsTextureFormatSupported(file, extension);
  return dpgStrdup(
      (dvfSafeName(base ? base : "") + "." + (supported ? extension : fallbackFormat(file)))
          .c_str());
}

char* dvfFileNameTextureOutput(dvfFile* file, const char* name, const char* extension) {
  dvfFile* naming = dvfNamingFile(file);
  dvfNameCache* cache = dvfNameCacheGet(naming);
  const std::string ending = std::string(".") + (extension ? extension : fallbackFormat(file));
  std::string full;
  if (name && *name) {
    // If another texture has this name already, it comes from another folder and is another
    // picture. So this one gets a number.
    const std::string safe = dvfSafeName(name);
    full = nextName(cache, safe, ending, &cache->lastNumber["texture/" + safe + ending], false);
  } else {
    full = nextName(cache, outputName(naming), ending, &naming->textureCounter,
                    !dvfGetSwitch(file->recipe, "olNameNoCounter1", 1));
  }
  return dpgStrdup(dvfFileOutputPath(naming, full.c_str(), nullptr, DVF_FOLDER_TEXTURE).c_str());
}
