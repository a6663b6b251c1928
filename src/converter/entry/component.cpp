#include "converter/entry/component.h"

#include <algorithm>
#include <string>
#include <unordered_set>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/drawings/drawing.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/load.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/session.h"
#include "converter/models/convert.h"
#include "converter/models/passes.h"
#include "converter/states/shown_annotations.h"
#include "driver/dvcon/command.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/guard.h"
#include "foundation/dpg/hash.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"

namespace {

// Prints the progress text "Processing NAME : ", which is completed when the conversion ends. If a
// component or a message prints something in between, the name is printed again before that.
//
// dtarnState.nestingDepth is odd while such a line is open: each conversion adds 1, and another 1
// if it interrupts a line.
class ProgressLine {
 public:
  explicit ProgressLine(const std::string& name) : name_(name) {
    if (dtarnState.nestingDepth % 2 != 0) {
      dpgPrint("...\n");
      dtarnState.nestingDepth++;
    }
    depth_ = ++dtarnState.nestingDepth;
    dvconStageReport(DVF_STAGE_LONG, ("Processing " + name_).c_str());
  }
  ProgressLine(const ProgressLine&) = delete;
  ProgressLine& operator=(const ProgressLine&) = delete;
  ~ProgressLine() { dtarnState.nestingDepth = depth_ - 1; }

  void complete() {
    if (dtarnState.nestingDepth != depth_ || messageCount() != messages_) {
      dpgPrintStamped("... %s : ", name_.c_str());
      dtarnState.nestingDepth = depth_;
    }
    dvconProgressComplete();
  }

 private:
  static int32_t messageCount() { return dpgErrorGetCount() + dpgWarningGetCount(); }

  std::string name_;
  int32_t depth_;
  const int32_t messages_ = messageCount();
};

bool convertModel(dtarnFile* job) {
  dtarnModel* model = job->model;
  if (dtarnFileTypeIsDrawing(model->fileType)) return dtarnFileConvertDrawing(job);
  if (!dtarnModelIsAssembly(model) && !dtarnModelIsPart(model) &&
      !dtarnFileTypeIsForeign(model->fileType)) {
    dpgError(56129, 1, "Internal: Unexpected type given to dtarnFileConvertComponent (%d)\n",
             model->fileType);
    return false;
  }
  if (dtarnModelIsAssembly(model)) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB,
               "Converting assembly in mode %d fflag %d\n", model->mode,
               static_cast<int>(model->featureFlags));
  }
  return dtarnModelConvert(job) == 1;
}

bool convertComponent(dtarnFile* job) {
  dtarnModel* model = job->model;
  const bool isJobModel = job->depth == 1;
  if (!isJobModel && dpgErrors.jobFailed) return false;  // the result would be discarded
  if (isJobModel) {
    if (!model->model) {
      if (dtarnFileConvertLoad(job) != 0 || dpgErrors.jobFailed) return false;
    } else if (!(job->jobFlags & DTARN_JOB_LOADED) && !dtarnSessionSourceSave(job)) {
      return false;
    }
    if (!model->model) {
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB,
                 "Export successful - returning empty file\n");
      return true;
    }
    const int32_t fileType = dtarnModelFileTypeGet(model->model);
    if (fileType != -1) model->fileType = fileType;
    if (dvconLevelGet() == 1) dtarnOrphanAnnotationsCollect(job);
  }

  ProgressLine line(model->modelName + "." + dtarnFileTypeName(model->fileType));
  if (!convertModel(job) || dpgErrors.jobFailed) return false;
  line.complete();
  return dtarnRunPasses(job, DTARN_STAGE_STATES);
}

bool contains(const std::vector<int32_t>& types, int32_t type) {
  return std::find(types.begin(), types.end(), type) != types.end();
}

// Returns whether a component comes from another CAD system and is converted together with its
// assembly, not as a part of its own. That is so if the recipe sets "convAsBranchLink" to 0.
bool isForeignBranch(const dtarnFile* job, const ZemModelitem* feature) {
  if (drcpFileGetInteger(job->file->recipe->adapter, "convAsBranchLink", 1) != 0) return false;
  int fileType = 0;
  char16_t name[ZEM_MDLNAME_SIZE];
  return ZemAsmcompMdlMdlnameGet(feature, &fileType, name) == 0 && dtarnFileTypeIsForeign(fileType);
}

// Returns whether a feature with this host status is active. If an assembly was loaded without its
// components, the host reports the components as suppressed, but here they count as active.
bool isActive(const dtarnFile* job, int status) {
  return status == ZEM_FEAT_ACTIVE ||
         (status == ZEM_FEAT_SIMPREP_SUPPRESSED && !dtarnState.simprepNamed &&
          job->model->mode == DTARN_MODE_MINIMUM);
}

// The host calls this function for each feature of an assembly, with the job as `data`. If the
// feature is a special one, such as a harness (a bundle of cables), sets its flag in
// `dtarnModel::featureFlags`.
int testFeature(const ZemModelitem* feature, int, void* data) {
  auto* job = static_cast<dtarnFile*>(data);
  uint32_t& flags = job->model->featureFlags;
  int status = 0, visibility = 1, type = 0;
  if (ZemFeatureStatusGet(feature, &status) != 0) {
    dpgWarning(1, "ZemFeatureStatusGet failed\n");
  } else if (!isActive(job, status)) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE, "Got Feature %d - Not Active\n",
               feature->id);
    return 0;
  }
  if (ZemFeatureVisibilityGet(feature, &visibility) != 0) {
    dpgWarning(1, "ZemFeatureVisibilityGet failed\n");
  } else if (visibility != 1) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE, "Got Feature %d - Not Visible\n",
               feature->id);
    return 0;
  }
  if (ZemFeatureTypeGet(feature, &type) != 0) {
    dpgWarning(1, "ZemFeatureTypeGet failed in dtarnFileConvertFeature");
    return 0;
  }

  if (type == ZEM_FEAT_PROCESS_STEP) flags |= DTARN_FEATURE_PROCESS;
  if (dtarnFeatureIsComponent(type)) {
    int flexible = 0;
    if (ZemAsmcompIsFlexible(feature, &flexible) == 0 && flexible) {
      flags |= DTARN_FEATURE_ASSEMBLY;
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE,
                 "Call: dtarnSolidFeatIsAssemblyFeat id %d, type %d - is Flexible Component %d\n",
                 feature->id, type, flexible);
      return 0;
    }
    if (isForeignBranch(job, feature)) {
      flags |= DTARN_FEATURE_FOREIGN;
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE,
                 "Call: dtarnSolidFeatIsAssemblyFeat id %d, type %d - is THA Component %d\n",
                 feature->id, type, 1);
      return 0;
    }
  }
  if (contains(job->harnessFeatList, type)) flags |= DTARN_FEATURE_HARNESS;
  if (contains(job->assyFeatList, type)) flags |= DTARN_FEATURE_ASSEMBLY;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE,
             "Call: dtarnSolidFeatIsAssemblyFeat id %d, type %d - hasFeat %d\n", feature->id, type,
             static_cast<int>(flags));
  return 0;
}

struct Components {
  bool areOfBare;
  std::vector<ZemFeature> list = {};
};

int addComponent(const ZemFeature* feature, int, void* data) {
  auto* components = static_cast<Components*>(data);
  int status = 0;
  if (dtarnIsComponent(feature) && ZemFeatureStatusGet(feature, &status) == 0 &&
      (status == ZEM_FEAT_ACTIVE || status == ZEM_FEAT_ACTIVE_UNREGENERATED ||
       (status == ZEM_FEAT_SIMPREP_SUPPRESSED && components->areOfBare))) {
    components->list.push_back(*feature);
  }
  return 0;
}

}  // namespace

bool dtarnIsComponent(const ZemModelitem* feature) {
  int type = 0;
  return ZemFeatureTypeGet(feature, &type) == 0 && dtarnFeatureIsComponent(type);
}

std::vector<ZemFeature> dtarnComponentsOf(ZemMdl assembly, bool isBare) {
  Components components = {isBare};
  ZemSolidFeatVisit(assembly, dtarnGuarded<addComponent>, nullptr, &components);
  return components.list;
}

std::string dtarnComponentModelNameGet(const ZemFeature& component) {
  int type = 0;
  char16_t wide[ZEM_MDLNAME_SIZE] = {};
  if (ZemAsmcompMdlMdlnameGet(&component, &type, wide) != 0) return "";
  const std::string name = dtarnNarrow(wide);  // a variant from a family table is "long<bolt>"
  return dtarnUppered(name.substr(0, name.find('<')) + "." + dtarnFileTypeName(type));
}

int dtarnFileConvertComponent(dtarnFile* job) {
  job->depth++;
  const bool converted = dpgGuard(false, [job] { return convertComponent(job); });
  job->depth--;
  if (converted) return 1;
  if (job->depth > 0 || !dvconCommandIsTopLevel()) return 0;

  // If the job's own model couldn't be converted, an error says so. It repeats the reason, because
  // that may have been printed only as a detail that the user doesn't see.
  const std::string reason = dpgErrorGetReason();
  dpgError(DTARN_ERROR_MODEL, 1, "%s couldn't be converted: %s", job->model->fileName.c_str(),
           reason.c_str());
  return 0;
}

uint32_t dtarnAssemblyTestForFeature(dtarnFile* job) {
  uint32_t& flags = job->model->featureFlags;
  flags = 0;
  const int status = ZemSolidFeatVisit(job->model->model, dtarnGuarded<testFeature>, nullptr, job);
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "The features of %s can't be looked through (%d)\n", job->model->fileName.c_str(),
               status);
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_CONTENT,
             "Call: dtarnAssemblyTestForFeature returns %d\n", static_cast<int>(flags));
  return flags;
}

namespace {

struct CompleteAssemblies {
  std::unordered_set<ZemMdl> models;
};

// Returns whether the host hasn't loaded the model of a component. Bulk items (material without a
// shape, such as glue) and components without a place have none.
bool lacksModel(const ZemFeature& component) {
  ZemMdl model = nullptr;
  int isBulk = 0, isPlaced = 1;
  return !(ZemAsmcompMdlGet(&component, &model) == 0 && model) &&
         !(ZemAsmcompIsBulkitem(&component, &isBulk) == 0 && isBulk) &&
         !(ZemAsmcompIsPlaced(&component, &isPlaced) == 0 && !isPlaced);
}

// Loads the components that an assembly lacks, also within its sub-assemblies, by activating the
// master representation, which contains all components. A user's assembly stays as it is, because
// they would stay in it.
void completeAssembly(dtarnFile* job, ZemMdl assembly) {
  if (!job->record<CompleteAssemblies>().models.insert(assembly).second) return;
  const auto findMissing = [assembly] {
    const std::vector<ZemFeature> components = dtarnComponentsOf(assembly, true);
    const auto found = std::find_if(components.begin(), components.end(), lacksModel);
    return found == components.end() ? "" : dtarnComponentModelNameGet(*found);
  };
  std::string missing = findMissing();
  ZemSimprep master = {};
  if (!missing.empty() && !dtarnSessionIsUsers() &&
      ZemSimprepInit(nullptr, -1, assembly, &master) == 0) {
    ZemSimprepActivate(assembly, &master);
    missing = findMissing();
  }
  if (!missing.empty()) {
    dpgWarning(1, "The steps can't show %s in %s, which the host hasn't loaded\n", missing.c_str(),
               dtarnModelNameExtGet(assembly).c_str());
  }
  for (const ZemFeature& component : dtarnComponentsOf(assembly, false)) {
    ZemMdl model = nullptr;
    int type = 0;
    if (ZemAsmcompMdlGet(&component, &model) == 0 && model && ZemMdlTypeGet(model, &type) == 0 &&
        type == ZEM_MDL_ASSEMBLY) {
      completeAssembly(job, model);
    }
  }
}

}  // namespace

int dtarnProcessComponentLoad(const ZemModelitem* feature, int, void* data) {
  auto* job = static_cast<dtarnFile*>(data);
  int type = 0;
  int status = ZemFeatureTypeGet(feature, &type);
  if (status != 0) {
    dpgError(56109, 1, "Failed to get feature type (err = %d)\n", status);
    return status;
  }
  if (!dtarnFeatureIsComponent(type)) return 0;

  int fileType = 0;
  char16_t wideName[ZEM_MDLNAME_SIZE] = {};
  status = ZemAsmcompMdlMdlnameGet(feature, &fileType, wideName);
  if (status != 0) {
    dpgError(56110, 1, "Failed to get type and name of design model (err = %d)\n", status);
    return status;
  }
  const std::string name = dtarnNarrow(wideName);
  ZemMdl model = nullptr;
  status = ZemMdlnameRetrieve(wideName, fileType, &model);
  if (status != 0) {
    dpgWarning(1, "Failed to retrieve design assembly component \"%s.%s\" (err = %d).\n",
               name.c_str(), dtarnFileTypeName(fileType), status);
    return 0;
  }
  void* errors = nullptr;
  if (ZemSolidRetrievalErrorsGet(job->model->model, &errors) == 0) {
    dpgError(56111, 2, "Tarn Retrieval errors occurred while loading subcomponent \"%s.%s\"\n",
             name.c_str(), dtarnFileTypeName(fileType));
    if (dpgErrors.jobFailed) return -1;
  }
  if (dtarnFileTypeIsAssembly(fileType) && model && !dtarnState.simprepNamed) {
    completeAssembly(job, model);
  }
  return 0;
}

namespace {

// Another family table may have an instance of the same name. Returns whether `instance` belongs to
// the family in `modelName`, which is "nut" in "long<nut>".
bool isOfFamily(ZemMdl instance, const std::string& modelName) {
  ZemMdl generic = nullptr;
  char16_t name[ZEM_MDLNAME_SIZE] = {};
  if (ZemFaminstanceGenericGet(instance, 0, &generic) != 0 || !generic ||
      ZemMdlMdlnameGet(generic, name) != 0) {
    return false;
  }
  const std::string family = "<" + dtarnNarrow(name) + ">";
  return dpgLowered(modelName).ends_with(dpgLowered(family));
}

}  // namespace

int dtarnComponentFindModel(dtarnModel* model) {
  const std::string name = model->fileName.substr(0, model->fileName.rfind('.'));
  ZemMdl found = nullptr;
  const int status = ZemMdlInit(dtarnWide(name.c_str()).c_str(), model->fileType, &found);
  if (status == 0 && found) {
    if (!model->directory.empty() && !dtarnModelIsFrom(found, model->directory)) return 0;
    // The host doesn't heed capitals, but the folder may have another file that differs in them.
    const std::string file = dtarnFileNameLowered(model->directory, dtarnModelNameExtGet(found));
    const bool isInstance = model->modelName.ends_with('>');
    if (!isInstance && file.substr(0, file.rfind('.')) != model->modelName) return 0;
    if (isInstance && !isOfFamily(found, model->modelName)) return 0;
    model->model = found;
    int modelType = 0;
    if (ZemMdlTypeGet(found, &modelType) == 0) model->modelType = modelType;
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Found component %s loaded\n",
               model->fileName.c_str());
  } else if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgError(56128, 1, "ZemMdlInit failed in dtarnComponentFindModel for model %s (%d)\n",
             name.c_str(), status);
  }
  return 0;
}

void dtarnAssemblyChildAdd(dtarnFile* job, dtarnModel* model, dvfAssembly* parent) {
  dvfAssembly* child = dvfAssemblyCreate();
  if (job->stripAssemblyExt != 0) {
    const size_t length = model->fileName.size();
    dvfAssemblySetName(child,
                       model->fileName.substr(0, length - std::min<size_t>(length, 4)).c_str());
  }
  dvfAssemblyAddChild(parent, child);
  dvfAssemblySetAssemblyInstance(child, model->node);
}
