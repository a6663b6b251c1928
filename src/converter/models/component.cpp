// Finds out what must be known of a component before it is converted: its model, its names and its
// kind.
#include <algorithm>
#include <cstdio>
#include <string>
#include <unordered_map>
#include <vector>

#include "converter/client/host.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/session.h"
#include "converter/models/assembly.h"
#include "converter/models/layer.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/source.h"
#include "structure/dvf/file.h"
#include "structure/dvf/source.h"

namespace {

constexpr int32_t kPathLimit = sizeof(ZemAsmcomppath::ids) / sizeof(int32_t);

// What the host has told about a model that is used as a component. It is kept, so the host isn't
// asked again for the model's other occurrences.
struct ModelInfo {
  int32_t fileType = 0;
  int32_t modelType = 0;
  std::string fileName;
  std::string instanceFileName;
  std::string directory;
  std::string modelName;
  std::string displayName;
  bool hasAsmFeature = false;
  // The host has used a wrong model for the component: one of the same name that was still in its
  // memory from an earlier job.
  bool isOther = false;
  int8_t hasHarnessFeature = -1;  // -1: the host hasn't been asked
};

struct KnownComponents {
  std::unordered_map<ZemMdl, ModelInfo> models;
  // Paths of the files of components that aren't loaded, by the names of the files. A path is "" if
  // the file wasn't found.
  std::unordered_map<std::string, std::string> files;
  // Whether assemblies have features that change components.
  std::unordered_map<ZemMdl, bool> haveChanges;
};

// The host calls this function for each feature of a model. It returns -1 at the first cable, which
// ends the search, and 0 for all other features.
int findCable(const ZemModelitem* feature, int, void*) {
  int type = 0;
  return ZemFeatureTypeGet(feature, &type) == 0 && type == ZEM_FEAT_CABLE ? -1 : 0;
}

// The host calls this function for each feature of an assembly, with the recipe's list of types as
// `data`. It returns -1 at the first active feature of these types, which ends the search.
int findChange(const ZemModelitem* feature, int, void* data) {
  const auto& types = *static_cast<const std::vector<int32_t>*>(data);
  int type = 0, status = 0;
  const bool isListed = ZemFeatureTypeGet(feature, &type) == 0 &&
                        std::find(types.begin(), types.end(), type) != types.end();
  return isListed && ZemFeatureStatusGet(feature, &status) == 0 && status == ZEM_FEAT_ACTIVE ? -1
                                                                                             : 0;
}

// Returns whether an assembly has modified the component's model, for example with a cut. The host
// then finds another model, or none, under the model's name.
bool isChangedByAssembly(ZemMdl model, const char16_t* name, int32_t fileType) {
  ZemMdl loaded = nullptr;
  const int status = ZemMdlnameInit(name, fileType, &loaded);
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(
        1,
        "The host failed to find %s by its name (%d): an assembly may have changed it, so it "
        "is written for each of its occurrences\n",
        dtarnNarrow(name).c_str(), status);
  }
  if (status != 0 || loaded != model) return true;
  char16_t container[ZEM_MDLNAME_SIZE] = {};
  return dtarnFileTypeIsForeign(fileType) &&
         ZemVNQModelGenericContainerGet(model, container) == 0 && container[0];
}

void splitFileName(const std::string& fileName, std::string* directory, std::string* base,
                   std::string* extension) {
  const size_t separator = fileName.rfind('/');
  *directory = separator == std::string::npos ? "" : fileName.substr(0, separator + 1);
  std::string name = dtarnNameWithoutVersion(fileName.substr(directory->size()));
  const size_t dot = name.rfind('.');
  *extension = dot == std::string::npos ? "" : name.substr(dot + 1);
  *base = name.substr(0, dot);
}

// Returns the path of a component's file, or "" if the file isn't found in the places that the
// recipe names.
const std::string& findFile(dtarnFile* job, const std::string& fileName) {
  auto& files = job->record<KnownComponents>().files;
  const auto known = files.find(fileName);
  if (known != files.end()) return known->second;
  drcpFile* recipe = job->file->recipe;
  const dpgOwned<char> source(
      drcpFileCreateSourceName(recipe, fileName.c_str(), nullptr, nullptr, nullptr));
  const char* reference = job->file->rootSource ? job->file->rootSource->path : nullptr;
  const dpgOwned<char> found(drcpFileFindSourceFile(recipe, source.get(), reference));
  return files[fileName] = found ? found.get() : "";
}

// Returns whether the host has used a wrong model for a component. This happens when an earlier job
// left a model of the same name in the host's session, but the right file is in another folder.
bool isOtherModel(dtarnFile* job, ZemMdl model, const std::string& fileName) {
  if (!dtarnModelIsLeftOver(job, model)) return false;
  const std::string& wanted = findFile(job, fileName);
  return !wanted.empty() && !dtarnModelIsFrom(model, wanted.substr(0, wanted.rfind('/') + 1));
}

// Returns the cached properties of a model, which are the same for all its occurrences. Null if the
// host can't tell the model's file or name.
ModelInfo* getModelInfo(dtarnFile* job, ZemMdl model, const ZemModelitem* feature) {
  auto& models = job->record<KnownComponents>().models;
  const auto known = models.find(model);
  if (known != models.end()) return &known->second;

  ModelInfo info;
  bool isOwn = true;
  char16_t wideName[ZEM_MDLNAME_SIZE] = {};
  if (dtarnObjectGetInfo(model, &info.fileName, nullptr, &isOwn) != 0 ||
      ZemMdlMdlnameGet(model, wideName) != 0) {
    return nullptr;
  }
  std::string base, extension;
  splitFileName(info.fileName, &info.directory, &base, &extension);
  int type = 0;
  char16_t unused[ZEM_MDLNAME_SIZE];
  if (ZemMdlTypeGet(model, &type) == 0) info.modelType = type;
  info.fileType = ZemAsmcompMdlMdlnameGet(feature, &type, unused) == 0
                      ? type
                      : dtarnFileTypeFromExt(extension.c_str());
  const std::string name = isOwn ? base : dpgLowered(dtarnNarrow(wideName));
  info.modelName = isOwn ? base : name + "<" + base + ">";
  if (!isOwn) info.instanceFileName = name + "." + extension;
  info.displayName = dtarnUppered(name + "." + extension);
  info.hasAsmFeature = isChangedByAssembly(model, wideName, info.fileType);
  info.isOther = isOtherModel(job, model, base + "." + extension);
  return &(models[model] = info);
}

bool isHidden(const ZemModelitem* feature) {
  int hidden = 0;
  const int status = ZemModelitemIsHidden(feature, &hidden);
  if (status != 0) {
    dpgWarning(1, "Call to ZemModelitemIsHidden failed for model %d type %d - error %d\n",
               feature->id, feature->type, status);
    return false;
  }
  if (hidden) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE,
               "dtarnModelGetLayerInfo: %d Is Hidden\n", feature->id);
  }
  return hidden != 0;
}

void takeInfo(const dtarnModel* parent, const ZemModelitem* feature, ModelInfo* info,
              dtarnModel* child) {
  child->modelType = info->modelType;
  child->fileType = info->fileType;
  child->fileName = info->fileName;
  child->instanceFileName = info->instanceFileName;
  child->directory = info->directory;
  child->modelName = info->modelName;
  child->displayName = info->displayName;
  child->hasAsmFeature = info->hasAsmFeature;
  child->flexible = child->hasAsmFeature && dtarnComponentIs(ZemAsmcompIsFlexible, feature);
  if (!(parent->featureFlags & DTARN_FEATURE_HARNESS)) return;
  if (info->hasHarnessFeature < 0) {
    info->hasHarnessFeature = ZemSolidFeatVisit(child->model, findCable, nullptr, nullptr) == -1;
  }
  child->harness = info->hasHarnessFeature == 1;
}

// Finds out whether layers of the assemblies above the component hide it, and sets `hiddenByLayer`
// of `child`. Also copies the paths of hidden components below this one from `parent` to `child`.
void takeVisibility(const dtarnModel* parent, const ZemModelitem* feature, dtarnModel* child) {
  child->hiddenByLayer = parent->hiddenByLayer ||
                         dtarnComponentIsOnHiddenLayer(parent, feature->id) || isHidden(feature);
  for (const std::vector<int32_t>& path : parent->hiddenBelow) {
    if (path[0] != feature->id) continue;
    if (path.size() == 1) {
      child->hiddenByLayer = true;
    } else {
      child->hiddenBelow.emplace_back(path.begin() + 1, path.end());
    }
  }
}

}  // namespace

int dtarnModelGetComponentInfo(dtarnFile* job, dtarnModel* parent, const ZemModelitem* feature,
                               dtarnModel* child) {
  if (parent->path.count >= kPathLimit) {
    return dpgError(DTARN_ERROR_TOO_DEEP, 1, "Component %d of %s lies more than %d levels deep\n",
                    feature->id, parent->fileName.c_str(), kPathLimit);
  }
  child->path = parent->path;
  child->path.ids[child->path.count++] = feature->id;
  child->mode = parent->mode;
  child->bulkItem = dtarnComponentIs(ZemAsmcompIsBulkitem, feature);
  int placed = 1;
  child->unplaced = parent->unplaced || (ZemAsmcompIsPlaced(feature, &placed) == 0 && placed == 0);
  child->fabUnit =
      (parent->featureFlags & DTARN_FEATURE_PROCESS) && !child->bulkItem && child->unplaced;

  ZemMdl model = nullptr;
  ModelInfo* info = nullptr;
  if (!child->fabUnit && ZemAsmcompMdlGet(feature, &model) == 0 && model) {
    child->model = model;
    info = getModelInfo(job, model, feature);
  }
  if (info && info->isOther) {
    return dpgError(DTARN_ERROR_OTHER_MODEL, 1, "The host still holds another model %s\n",
                    info->displayName.c_str());
  }
  if (info) {
    takeInfo(parent, feature, info, child);
  } else if (dtarnModelGetFilePathAndNames(job, parent, feature, child) != 0) {
    return -1;
  } else if (!child->fabUnit && dtarnComponentIs(ZemAsmcompIsFlexible, feature)) {
    child->hasAsmFeature = child->flexible = true;  // its file doesn't have the assembly's changes
  }
  takeVisibility(parent, feature, child);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE,
             "Got Component info: %x [%s] [%s] [%s] [%s] [%s] [%s] %d %d %d %d\n",
             static_cast<unsigned>(reinterpret_cast<uintptr_t>(child->model)),
             child->modelName.c_str(), child->displayName.c_str(), child->fileName.c_str(),
             dpgShown(dpgNullIfEmpty(child->instanceFileName)),
             dpgShown(dpgNullIfEmpty(child->directory)),
             dpgShown(dpgNullIfEmpty(child->repPathName)), child->unplaced, child->fabUnit,
             child->bulkItem, child->hiddenByLayer);
  return 0;
}

bool dtarnAssemblyMayChangeComponents(dtarnFile* job, const dtarnModel* assembly) {
  if (assembly->hasAsmFeature) return true;
  if (job->assyFeatList.empty()) return false;
  auto& known = job->record<KnownComponents>().haveChanges;
  const auto [entry, isNew] = known.try_emplace(assembly->model);
  if (isNew) {
    entry->second =
        ZemSolidFeatVisit(assembly->model, findChange, nullptr, &job->assyFeatList) == -1;
  }
  return entry->second;
}

int dtarnModelGetFilePathAndNames(dtarnFile* job, dtarnModel* parent, const ZemModelitem* feature,
                                  dtarnModel* child) {
  int fileType = 0;
  char16_t wideName[ZEM_MDLNAME_SIZE] = {};
  if (ZemAsmcompMdlMdlnameGet(feature, &fileType, wideName) != 0) {
    return dpgError(56093, 1, "ZemAsmcompMdlMdlnameGet failed in dtarnModelGetFilePathAndNames\n");
  }
  child->fileType = fileType;
  const std::string extension = "." + dpgLowered(dtarnFileTypeName(fileType));
  // Capitals stay if the folder has another file of that name.
  const auto spell = [&](const std::string& model) {
    const std::string file = dtarnFileNameLowered(parent->directory, model + extension);
    return file.substr(0, file.size() - extension.size());
  };

  std::string name = dtarnNarrow(wideName), generic;
  const size_t bracket = name.find('<');
  if (bracket != std::string::npos && name.back() == '>') {
    generic = spell(name.substr(bracket + 1, name.size() - bracket - 2));
    name = dpgLowered(name.substr(0, bracket));
    child->modelName = name + "<" + generic + ">";
    child->instanceFileName = name + extension;
  } else {
    child->modelName = name = generic = spell(name);
  }
  child->displayName = dtarnUppered(name + extension);
  child->fileName = generic + extension;

  if (child->fabUnit || dtarnFileWorkspaceGet(job)) return 0;
  const std::string& found = findFile(job, child->fileName);
  child->fileMissing = found.empty();
  if (child->fileMissing) return 0;
  child->fileName = found;
  std::string unusedBase, unusedExtension;
  splitFileName(found, &child->directory, &unusedBase, &unusedExtension);
  if (child->directory.empty()) child->directory = parent->directory;
  return 0;
}

int dtarnComponentExcludeRetrieve(dtarnFile*, dtarnModel* parent, const ZemModelitem* feature,
                                  dtarnModel* child) {
  static int counter = 0;
  char name[ZEM_NAME_SIZE];
  snprintf(name, sizeof name, "EXCLUDETMP%d", counter++);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE, "Retrieving sub-component %d [%s]\n",
             feature->id, child->modelName.c_str());
  // By its name, the host would find an assembly without the changes that another one has made to
  // it. So the representation that this assembly has now gets the component in addition.
  ZemSimprep active = {};
  const bool isChanged = parent->hasAsmFeature && ZemSimprepActiveGet(parent->model, &active) == 0;
  ZemSimprepdata* data = nullptr;
  int status = isChanged
                   ? ZemSimprepdataGet(&active, &data)
                   : ZemSimprepdataAlloc(dtarnWide(name).c_str(), 1, ZEM_SIMPREP_EXCLUDE, &data);
  if (status != 0) return dpgError(56094, 2, "ZemSimprepdataAlloc failed (%d)\n", status);

  const int ids[kPathLimit] = {feature->id};
  ZemSimprepAction action = {};
  ZemSimprepdataItem item = {};
  ZemMdl assembly = nullptr;
  int result = 0;
  ZemSimprepActionInit(ZEM_SIMPREP_INCLUDE, nullptr, &action);
  if ((status = ZemSimprepdataitemInit(ids, 1, -1, &action, &item)) != 0) {
    result = dpgError(56095, 2, "ZemSimprepdataitemInit failed (%d)\n", status);
  } else if ((status = ZemSimprepdataitemAdd(data, &item)) != 0) {
    result = dpgError(56096, 2, "ZemSimprepdataitemAdd failed (%d)\n", status);
  } else if ((status = isChanged ? ZemSimprepdataSet(&active, data)
                                 : ZemAssemblySimprepMdlnameRetrieve(
                                       dtarnWide(parent->modelName.c_str()).c_str(),
                                       parent->fileType, nullptr, data, &assembly)) != 0) {
    result = dpgError(56097, 2, "ZemAssemblySimprepMdlnameRetrieve failed (%d)\n", status);
  } else if ((status = ZemAsmcompMdlGet(feature, &child->model)) != 0 || !child->model) {
    child->model = nullptr;
    result = dpgError(56098, 2, "ZemAsmcompMdlGet failed (%d - %x %x %x)\n", 0,
                      static_cast<unsigned>(reinterpret_cast<uintptr_t>(feature->owner)),
                      static_cast<unsigned>(reinterpret_cast<uintptr_t>(assembly)), 0u);
  }
  ZemSimprepdataFree(&data);
  if (result == 0) {
    int type = 0;
    if (ZemMdlTypeGet(child->model, &type) == 0) child->modelType = type;
  }
  return result;
}
