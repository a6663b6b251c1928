#include "converter/models/assembly.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/entry/annotation.h"
#include "converter/entry/component.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/connectors.h"
#include "converter/models/feature.h"
#include "converter/models/finite.h"
#include "converter/models/layer.h"
#include "converter/models/parameters.h"
#include "converter/models/passes.h"
#include "converter/models/representation.h"
#include "converter/products/outputs.h"
#include "converter/states/states.h"
#include "driver/dvcon/command.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/request.h"
#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/output/formats.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/shapes/coordinates.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/source.h"

namespace {

bool isProcessAssembly(const dtarnModel* model) {
  return model->featureFlags & (DTARN_FEATURE_PROCESS | DTARN_FEATURE_PROCESS_LIBRARY);
}

bool convertsSubstitutes(const dtarnFile* job) {
  return (job->stateFlags & DTARN_STATE_SUBSTITUTES) &&
         (job->stateFlags & (DTARN_STATE_ALL | DTARN_STATE_SIMPREPS));
}

// Every new node copies the current attributes of the structure file. Removes the three that
// describe a single model (its name, instance and type), so that the next node doesn't get them.
void clearIdentity(const dtarnFile* job) {
  for (const dtarnAttribute attribute :
       {DTARN_ATTR_MODEL, DTARN_ATTR_INSTANCE_NAME, DTARN_ATTR_SHAPE_TYPE}) {
    dvfFileDeleteAttributeValue(job->file, job->attributes[attribute]);
  }
}

// ---- Which features are components to convert

bool isActive(const dtarnFile* job, const ZemModelitem* feature) {
  int status = ZEM_FEAT_ACTIVE;
  if (ZemFeatureStatusGet(feature, &status) != 0) {
    dpgWarning(1, "ZemFeatureStatusGet failed in dtarnFileConvertAssemblyComponent\n");
    return true;
  }
  if (status == ZEM_FEAT_ACTIVE || status == ZEM_FEAT_ACTIVE_UNREGENERATED) return true;
  if (status == ZEM_FEAT_SIMPREP_SUPPRESSED) {
    if (isProcessAssembly(job->model)) return true;
    if (!dtarnState.simprepNamed &&
        (convertsSubstitutes(job) || job->model->mode == DTARN_MODE_MINIMUM)) {
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE,
                 "Processing simprep suppressed feature %d \n", feature->id);
      return true;
    }
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE, "Got Feature %d - Not Active [%d]\n",
             feature->id, status);
  return false;
}

bool isVisible(const ZemModelitem* feature) {
  int visibility = 1;
  if (ZemFeatureVisibilityGet(feature, &visibility) != 0) {
    dpgWarning(1, "ZemFeatureVisibilityGet failed in dtarnFileConvertAssemblyComponent\n");
    return true;
  }
  if (visibility == 1) return true;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE, "Got Feature %d - Not Visible\n",
             feature->id);
  return false;
}

bool isComponent(dtarnFile* job, const ZemModelitem* feature) {
  int type = 0;
  if (ZemFeatureTypeGet(feature, &type) != 0) {
    dpgError(DTARN_ERROR_COMPONENT, 1,
             "ZemFeatureTypeGet failed for feature %d of %s, which may be a component\n",
             feature->id, job->model->fileName.c_str());
    return false;
  }
  return dtarnFeatureIsComponent(type);
}

bool isSubstitute(const ZemModelitem* feature) {
  int flag = 0;
  if (ZemAsmcompIsSubstitute(feature, &flag) != 0) {
    dpgWarning(1, "ZemAsmcompIsSubstitute failed in dtarnFileConvertAssemblyComponent (%d)\n",
               feature->id);
  }
  return flag == 1;
}

bool isLeftOutThingMark(const dtarnFile* job, const ZemModelitem* feature) {
  return dtarnComponentIs(ZemAsmcompIsThingMark, feature) &&
         drcpFileGetInteger(job->file->recipe->adapter, "convThingMark", 0) == 0;
}

// ---- Routes

enum class Route {
  kInline,    // converted for this occurrence alone
  kLibrary,   // converted once for all occurrences
  kLater,     // converted by a request of its own
  kElsewhere  // left to other jobs, or without any content
};

Route chooseRoute(const dtarnFile* job, const dtarnModel* parent, dtarnModel* child,
                  bool substitute) {
  const auto take = [child](Route route, const char* way, const char* why, uint32_t bits) {
    dpgMonitor(DPG_MONITOR_APPLICATION, bits, "Converting Child [%s] %s, %s - fileName [%s]\n",
               child->modelName.c_str(), way, why, child->fileName.c_str());
    return route;
  };
  const auto inPlace = [&](const char* why) {
    return take(Route::kInline, "inline", why, DTARN_MONITOR_ROUTE);
  };
  const auto later = [&](const char* why) {
    return take(Route::kLater, "later", why, DTARN_MONITOR_ROUTE);
  };

  if (child->mode == DTARN_MODE_INLINE) return inPlace("INLINE mode");
  if (child->model && dtarnFileTypeIsForeign(child->fileType) &&
      drcpFileGetInteger(job->file->recipe->adapter, "convAsBranchLink", 1) == 0) {
    return inPlace("is THA Component");
  }
  if (child->fabUnit) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
               "Converting Child [%s] inline, fab unit\n", child->modelName.c_str());
    return Route::kInline;
  }
  if (child->bulkItem) return inPlace("bulk item");
  if (child->unplaced) { return take(Route::kElsewhere, "later", "unplaced", DTARN_MONITOR_ROUTE); }
  if (child->hasAsmFeature) return inPlace("has asmFeat");
  if (substitute || child->harness) {
    child->mode = DTARN_MODE_INLINE;
    return inPlace(substitute ? "substitute" : "harness");
  }
  // No path leads further down than to this assembly. A request of its own begins new ones there.
  if (dtarnModelIsAssembly(child) && child->path.count == std::ssize(child->path.ids)) {
    return take(Route::kElsewhere, "later", "the path to it is full", DTARN_MONITOR_ROUTE);
  }
  if (dvconLevelGet() == dvconSingleLevelDepthGet()) {
    return child->model ? take(Route::kElsewhere, "later", "depth limit", DTARN_MONITOR_PART)
                        : take(Route::kElsewhere, "later", "not loaded", DTARN_MONITOR_ROUTE);
  }
  // Components that are hidden only in this occurrence of the assembly are shown in its other
  // occurrences. So the occurrences can't share one converted model.
  if (!child->hiddenBelow.empty()) return inPlace("hides components");
  if (dvconComponentStandsApart(child->path.ids, child->path.count)) {
    return inPlace("attributes below it");
  }
  // A request of its own would convert the whole assembly, not what the job's representation shows.
  const bool isReduced =
      dtarnModelIsAssembly(child) && dtarnAssemblyIsInRepresentation(child->path);
  if (!child->model) return isReduced ? inPlace("simprep sub-asm") : later("not loaded");
  if (parent->mode == DTARN_MODE_FULL) return inPlace("FULL mode");
  if (isReduced) return inPlace("simprep sub-asm");
  if ((job->file->outputFlags & DVF_OUTPUT_LINK) && !dtarnDplConcerns(child->model)) {
    return later("linked component");
  }
  return take(Route::kLibrary, "library", "normal component", DTARN_MONITOR_ROUTE);
}

// Decides where the appearances are stored that assemblies give the component. Returns its route,
// which changes if only its triangles can store them.
Route takeLooks(dtarnFile* job, dtarnModel* child, Route route) {
  if (route == Route::kElsewhere) {
    dtarnComponentTakeLooks(job, child, DTARN_PLACE_ELSEWHERE);
    return route;
  }
  const bool isForItself = route == Route::kInline;
  dtarnComponentTakeLooks(job, child, isForItself ? DTARN_PLACE_HERE : DTARN_PLACE_SHARED);
  if (isForItself || child->looks.isEmpty()) return route;
  // A linked file shows the component as it is by itself, for other products show it, too.
  const bool isLinked = job->file->outputFlags & DVF_OUTPUT_LINK;
  if (route == Route::kLater && isLinked && child->looks.paints.empty()) return route;
  return job->model->mode == DTARN_MODE_FULL ? Route::kInline : Route::kLibrary;
}

// Definitions of models that look different in some of their occurrences, because only their
// triangles can store what the assemblies above give them. The key consists of the model and these
// appearances, so occurrences that look the same share a definition.
struct Variants {
  std::unordered_map<std::string, dvfAssembly*> definitions;
};

// Makes a component the job's current model while it is converted. The destructor makes the
// assembly around it the current model again.
class ChildScope {
 public:
  ChildScope(dtarnFile* job, dtarnModel* child)
      : job_(job), parent_(job->model), child_(child), level_(dvconLevelGet()) {
    child->runningFeatureId = parent_->runningFeatureId;
    child->runningFeatureOwner = parent_->runningFeatureOwner;
    job->model = child;
    dvconLevelSet(level_ + 1);
  }
  ChildScope(const ChildScope&) = delete;
  ChildScope& operator=(const ChildScope&) = delete;
  ~ChildScope() {
    assert(job_->model == child_);
    parent_->runningFeatureId = child_->runningFeatureId;
    parent_->runningFeatureOwner = child_->runningFeatureOwner;
    job_->model = parent_;
    dvfFileSetUnitScale(job_->file, parent_->unitScale);
    dvconLevelSet(level_);
    clearIdentity(job_);
  }

 private:
  dtarnFile* job_;
  dtarnModel* parent_;
  dtarnModel* child_;
  int32_t level_;
};

void convertChild(dtarnFile* job, const dtarnModel* child) {
  if (dtarnFileConvertComponent(job) > 0) return;
  dvfAssemblyDeleteShape(child->node);  // the shape may be incomplete
  if (dpgErrors.jobFailed) return;      // the reason has been reported
  const std::string reason = dpgErrorGetLastText();
  dpgError(DTARN_ERROR_COMPONENT, 1, "Component %s is missing: %s", child->displayName.c_str(),
           reason.c_str());
}

dvfAssembly* referenceSource(const dtarnFile* job, const dtarnModel* child, int32_t kind) {
  return dvfAssemblyReferenceLibrary(
      job->file, child->node, kind, child->fileName.c_str(), dtarnFileWorkspaceGet(job),
      dpgNullIfEmpty(child->instanceFileName), dpgNullIfEmpty(child->repPathName), nullptr);
}

void convertInline(dtarnFile* job, const ZemModelitem* feature, dtarnModel* child,
                   bool isUniteChild) {
  if (!isUniteChild) referenceSource(job, child, DVF_SOURCE_SELF);
  const ChildScope scope(job, child);
  const bool isFull = child->mode == DTARN_MODE_FULL || child->mode == DTARN_MODE_INLINE;
  if (isFull && dtarnComponentIs(ZemAsmcompIsEmbedded, feature)) child->node->mergeChildren = 1;
  convertChild(job, child);
}

// The missing files of components that have been reported. A component may occur many times.
struct ReportedFiles {
  std::unordered_set<std::string> names;
};

// The models beyond the depth limit, and those of them that gave each output file its name.
struct SeparateModels {
  std::unordered_set<const dvfSource*> known;
  std::unordered_map<std::string, const dvfSource*> byOutput;
};

// Warns if the outputs of two models will have the same name. Other jobs will write them, so this
// one can't choose free names.
void checkOutputName(dtarnFile* job, const dvfSource* model) {
  SeparateModels& models = job->record<SeparateModels>();
  if (!models.known.insert(model).second) return;
  const auto [first, isNew] = models.byOutput.emplace(model->outputName, model);
  if (isNew) return;
  const dpgOwned<char> names[] = {dpgOwned<char>(dvfSourceDisplayName(first->second)),
                                  dpgOwned<char>(dvfSourceDisplayName(model))};
  dpgWarning(1,
             "Components %s and %s refer to the same file, \"%s\": edNameAddPartName=1 gives "
             "members of a family files of their own\n",
             names[0].get(), names[1].get(), model->outputName);
}

void referenceLater(dtarnFile* job, dtarnModel* child, bool substitute) {
  const bool standsAlone = child->bulkItem || (child->unplaced && !substitute);
  if (child->fileMissing && !standsAlone &&
      job->record<ReportedFiles>().names.insert(child->fileName).second) {
    dpgError(DTARN_ERROR_MISSING_FILE, 1, "The file of component %s wasn't found: %s\n",
             child->displayName.c_str(), child->fileName.c_str());
  }
  // A bulk item (material without a shape, such as glue) or an unplaced component gets a node that
  // refers to no output file. So does a component whose model file is missing: an earlier job may
  // have left an output file for it, and viewers would show that.
  if (standsAlone || child->fileMissing) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
               "Creating child as %s instance [%s]\nfileName [%s]\n",
               child->bulkItem   ? "bulk item"
               : child->unplaced ? "unplaced"
                                 : "missing",
               child->displayName.c_str(), child->fileName.c_str());
    dvfFile* file = job->file;
    dvfFileSetAttributeValue(
        file, job->attributes[DTARN_ATTR_MODEL],
        dtarnNameWithoutVersion(dpgFileNameSkipPath(child->fileName.c_str())).c_str());
    if (!child->instanceFileName.empty()) {
      dvfFileSetAttributeValue(file, job->attributes[DTARN_ATTR_INSTANCE_NAME],
                               child->instanceFileName.c_str());
    }
    dpgAttrListCopy(&child->node->attributes, &file->attributeLists[0]);
    referenceSource(job, child, DVF_SOURCE_SELF);
    clearIdentity(job);
    return;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
             "Creating child as file instance [%s]\nfileName [%s]\n", child->displayName.c_str(),
             child->fileName.c_str());
  dvfAssembly* definition = referenceSource(job, child, DVF_SOURCE_SEPARATE);
  if (!definition) return;
  if (job->stripAssemblyExt == 2) dvfAssemblySetName(definition, child->displayName.c_str());
  if (dvconLevelGet() == dvconSingleLevelDepthGet()) checkOutputName(job, definition->source);
}

// A request can lead to further requests, for example for the components of an assembly. Returns
// whether the model has already been converted into the structure file of the first request.
bool isConvertedAbove(const dtarnFile* job, const dtarnModel* child) {
  dvfFile* top = dvconCommandGetTop();
  return top && top != job->file &&
         dvfFileFindSource(top, DVF_SOURCE_MODEL, child->fileName.c_str(),
                           dtarnFileWorkspaceGet(job), dpgNullIfEmpty(child->instanceFileName),
                           dpgNullIfEmpty(child->repPathName), nullptr, false);
}

// Makes the component an instance of the definition for all occurrences of its model that look the
// same, and creates it on first use.
dvfAssembly* referenceVariant(dtarnFile* job, dtarnModel* child) {
  const std::string model(reinterpret_cast<const char*>(&child->model), sizeof child->model);
  dvfAssembly*& definition = job->record<Variants>().definitions[model + child->looks.key()];
  const bool isNew = !definition;
  definition = dvfAssemblyReferenceVariant(job->file, child->node, definition);
  if (!isNew) return definition;
  dvfAssembly* node = std::exchange(child->node, definition);
  referenceSource(job, child, DVF_SOURCE_SELF);
  child->node = node;
  return definition;
}

void convertLibrary(dtarnFile* job, dtarnModel* child, bool substitute) {
  const bool isVariant = !child->looks.isEmpty();
  if (!isVariant && isConvertedAbove(job, child)) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
               "Child converted previously, library [%s]\n", child->displayName.c_str());
    referenceLater(job, child, substitute);
    return;
  }
  dvfAssembly* definition =
      isVariant ? referenceVariant(job, child) : referenceSource(job, child, DVF_SOURCE_MODEL);
  if (!definition || definition->index != 0) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE,
               "Creating child using existing library [%s]\n", child->displayName.c_str());
    return;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_ROUTE, "Creating child as new library [%s]\n",
             child->displayName.c_str());
  definition->index = 1;  // marks the definition as converted, or being converted
  dvfAssemblySetName(definition, job->stripAssemblyExt == 2
                                     ? child->displayName.c_str()
                                     : dpgLowered(child->displayName).c_str());
  dvfAssembly* instance = child->node;
  {
    if (isProcessAssembly(job->model)) child->featureFlags = DTARN_FEATURE_PROCESS_LIBRARY;
    const ChildScope scope(job, child);
    child->node = definition;
    child->hiddenByLayer = false;  // the instance hides itself, not the shared definition
    dtarnFileSetLayerAttribute(job, nullptr, false);
    convertChild(job, child);
  }
  child->node = instance;
}

// ---- The node

void createNode(dtarnFile* job, const dtarnModel* parent, dtarnModel* child, int32_t featureId) {
  child->node = dvfAssemblyCreate();
  std::string name = child->displayName;
  if (job->stripAssemblyExt == 1) name.resize(std::min(name.size(), name.rfind('.')));
  dvfAssemblySetName(child->node, name.c_str());
  dvfAssemblySetId(child->node, std::to_string(featureId).c_str());
  dvfAssemblyAddChild(parent->node, child->node);
}

void printMatrix(const char* title, const double* m) {
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_MATRIX,
             "%s: (%.3f,%.3f,%.3f,%.3f) (%.3f,%.3f,%.3f,%.3f) (%.3f,%.3f,%.3f,%.3f) "
             "(%.3f,%.3f,%.3f,%.3f)\n",
             title, m[0], m[1], m[2], m[3], m[4], m[5], m[6], m[7], m[8], m[9], m[10], m[11], m[12],
             m[13], m[14], m[15]);
}

// Returns whether the component is to be converted. If the job names a simplified representation,
// which contains only some components, that decides. Otherwise all components are converted. But
// `substitute` components, which replace others in some representations, are converted only if the
// job asks for these representations.
bool isShown(const dtarnFile* job, const ZemModelitem* feature, bool substitute) {
  if (!dtarnState.simprepNamed) return !substitute || convertsSubstitutes(job);
  ZemAsmcomppath path = job->model->path;
  // The path is too long, so the representation can't be searched for it. The component isn't left
  // out here, because dtarnModelGetComponentInfo will report an error for it.
  if (path.count >= static_cast<int32_t>(std::size(path.ids))) return true;
  path.ids[path.count++] = feature->id;
  return dtarnComponentIsInRepresentation(path);
}

void convertAlongRoute(dtarnFile* job, const ZemModelitem* feature, dtarnModel* child,
                       bool substitute, bool isUniteChild) {
  dtarnModel* parent = job->model;
  // A part that isn't loaded gets a request of its own, which converts the whole part. If the job's
  // representation shows a reduced shape of it, that is loaded and converted here instead.
  const bool isLoadable = !child->model && !child->fabUnit && !child->bulkItem && !child->unplaced;
  const std::string shape = isLoadable ? dtarnReducedShapeName(child->path) : "";
  if (!shape.empty()) child->mode = DTARN_MODE_INLINE;
  Route route = takeLooks(job, child, chooseRoute(job, parent, child, substitute));
  const bool isConvertedHere = route == Route::kInline || route == Route::kLibrary;
  if (isConvertedHere && !child->model && !child->fabUnit &&
      dtarnComponentExcludeRetrieve(job, parent, feature, child) != 0) {
    route = Route::kLater;
  }
  if (!shape.empty() && (!child->model || dtarnReducedShapeRetrieve(shape, &child->model) != 0)) {
    dpgError(DTARN_ERROR_COMPONENT, 1,
             "Component %s is missing: the host can't load its shape %s\n",
             child->displayName.c_str(), shape.c_str());
    return;
  }
  switch (route) {
    case Route::kInline:
      convertInline(job, feature, child, isUniteChild);
      break;
    case Route::kLibrary:
      convertLibrary(job, child, substitute);
      break;
    case Route::kLater:
    case Route::kElsewhere:
      if (!child->model && !child->unplaced && job->unloadedModel.empty()) {
        job->unloadedModel = child->displayName;
      }
      referenceLater(job, child, substitute);
      break;
  }
}

// Loads the model of a component within its assembly if states of the product refer to what is in
// it, or if the assembly may have changed it: the component's own file doesn't have the change.
void loadIfNeeded(dtarnFile* job, const ZemModelitem* feature) {
  ZemMdl model = nullptr;
  if (dtarnState.saveAs || (ZemAsmcompMdlGet(feature, &model) == 0 && model)) return;
  const bool mayBeChanged = dtarnAssemblyMayChangeComponents(job, job->model);
  if (!mayBeChanged && !dtarnStatesNeedModels(job)) return;
  dtarnModel child;
  if (dtarnModelGetComponentInfo(job, job->model, feature, &child) != 0 || child.fabUnit ||
      child.bulkItem || child.unplaced || child.fileMissing) {
    return;
  }
  if (dtarnComponentExcludeRetrieve(job, job->model, feature, &child) != 0 && mayBeChanged) {
    dpgWarning(1, "%s may lack what %s has changed in it: it can't be loaded there\n",
               child.displayName.c_str(), job->model->fileName.c_str());
  }
}

void convertComponent(dtarnFile* job, const ZemModelitem* feature) {
  dtarnModel* parent = job->model;
  const bool substitute = isSubstitute(feature);
  if (!isShown(job, feature, substitute)) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE,
               "Got Component Feature %d - Not visible\n", feature->id);
    return;
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE, "Got Component Feature %d (%d)\n",
             feature->id, 0);

  loadIfNeeded(job, feature);
  dtarnModel child;
  if (dtarnModelGetComponentInfo(job, parent, feature, &child) != 0) {
    const std::string reason = dpgErrorGetLastText();
    dpgError(56099, 1, "Component %d of %s is missing: %s", feature->id, parent->fileName.c_str(),
             reason.c_str());
    return;
  }
  if (dtarnState.saveAs && !child.model) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE,
               "dtarnFileConvertAssemblyComponent - Saveas mode & component handle NULL, so don't "
               "retrieve it\n");
    return;
  }
  if (child.hiddenByLayer && !job->convInvisibleLayer) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_FEATURE,
               "Got Component Feature %d - On a hidden layer\n", feature->id);
    return;
  }
  dtarnFileSetLayerAttribute(job, feature, false);
  dtarnComponentSetLayers(job, feature->id);
  createNode(job, parent, &child, feature->id);
  const bool isUniteChild = dtarnFileTypeIsForeign(parent->fileType) && child.model &&
                            dtarnUniteChildNameDiffers(child.model);
  // Writers hide such a node. But if the job names a representation, that shows the component.
  if (substitute && !dtarnState.simprepNamed) {
    child.node->relation = DVF_RELATION_SUBSTITUTE;
  } else if (child.hiddenByLayer) {
    child.node->displayFlags = DVF_HIDE_SELF | DVF_HIDE_CHILDREN;
    const bool isListed = dvfFormatRelease(job->file, dvfFormats()[DVF_FORMAT_LISTING]) > 0;
    if (isListed) dtarnTellHiddenLayers("Components", child.displayName);
  }
  dpgAttrListCopy(&child.node->attributes, &job->file->attributeLists[0]);
  dvfFileDeleteAttributeValue(job->file, job->attributes[DTARN_ATTR_LAYER]);

  convertAlongRoute(job, feature, &child, substitute, isUniteChild);
  dtarnComponentSetTransform(job, parent, &child, feature->id);
  dtarnComponentSetParameters(job, feature, child.node);
  dtarnComponentSetConnector(job, &child);
  if (job->convLayerState) dtarnModelForgetLayers(job, &child);
}

}  // namespace

int dtarnAssemblyConvertComponents(dtarnFile* job) {
  if (!dtarnModelIsAssembly(job->model) || !(job->file->outputFlags & DVF_OUTPUT_SUB_COMPONENT)) {
    return 0;
  }
  // Minimum-memory mode converts some components, such as textured ones, together with the product.
  // The product's representations, which may refer to theirs, are converted only after them.
  if (dvconLevelGet() == 1 && job->model->mode == DTARN_MODE_MINIMUM) {
    dtarnState.subAssemblySimpreps = job->file->outputLevel >= DVF_LEVEL_ED_V2A &&
                                     (job->stateFlags & (DTARN_STATE_ALL | DTARN_STATE_SIMPREPS));
  }
  clearIdentity(job);
  const int status =
      ZemSolidFeatVisit(job->model->model, dtarnFileConvertAssemblyComponent, nullptr, job);
  if (status == ZEM_TK_GENERAL_ERROR) {
    if (dpgErrors.jobFailed) return -1;  // the reason has been reported
    return dpgError(56100, 2, "dtarnFileConvertAssemblyComponent returned a general error\n");
  }
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgError(DTARN_ERROR_COMPONENT, 1, "The components of %s are missing (err = %d)\n",
             job->model->fileName.c_str(), status);
  }
  return 0;
}

int dtarnFileConvertAssemblyComponent(const ZemModelitem* feature, int, void* data) {
  auto* job = static_cast<dtarnFile*>(data);
  if (!isActive(job, feature) || !isVisible(feature) || !isComponent(job, feature) ||
      isLeftOutThingMark(job, feature)) {
    return 0;
  }
  dvconProgressUpdate();
  return dtarnVisitAnswer([=] { convertComponent(job, feature); });
}

void dtarnComponentSetTransform(dtarnFile* job, dtarnModel* parent, dtarnModel* child,
                                int32_t featureId) {
  const ZemAsmcomppath path = {parent->model, {featureId}, 1};
  double matrix[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  double given[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  int status;
  if (child->model) {
    status = ZemAsmcomppathTrfGet(&path, 1, given);
    printMatrix("Got Component TForm", given);
  } else {
    status = ZemAsmcompInternalTrfGet(&path, given);
    given[3] = given[7] = given[11] = 0;
    given[15] = 1;
    printMatrix("Got Component XForm", given);
  }
  if (status == 0 && dtarnIsFinite(given)) {
    std::copy(given, given + 16, matrix);
  } else {
    dpgError(DTARN_ERROR_PLACEMENT, 1,
             "Failed to collect right transformation info for component id[%d] err[%d] of %s\n",
             featureId, status, parent->fileName.c_str());
  }
  for (int row = 0; row < 3; row++) {
    double* axis = matrix + 4 * row;
    const double length = sqrt(axis[0] * axis[0] + axis[1] * axis[1] + axis[2] * axis[2]);
    if (length == 0) continue;
    for (int i = 0; i < 3; i++) axis[i] /= length;
  }
  dvfAssemblySetTransform(job->file, child->node, matrix);
  printMatrix("Set Component TForm", child->node->transform);
}
