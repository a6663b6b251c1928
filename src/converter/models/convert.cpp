#include "converter/models/convert.h"

#include <optional>
#include <string>

#include "converter/client/host.h"
#include "converter/entry/appearance.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/units.h"
#include "converter/models/attributes.h"
#include "converter/models/explode.h"
#include "converter/models/layer.h"
#include "converter/models/node_scope.h"
#include "converter/models/passes.h"
#include "driver/dvcon/command.h"
#include "driver/dvcon/settings.h"
#include "foundation/dpg/attributes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/shapes/coordinates.h"
#include "structure/dvf/source.h"
#include "structure/dvf/units.h"

namespace {

constexpr char kAsmFeatureAttribute[] = "Structure_has_assembly_features";

// Tells which components of the top assembly have been modified by an assembly, for example with a
// cut: direct ones, deeper ones, or both.
enum AsmFeatureMark : int32_t { MARK_NONE = 0, MARK_DIRECT = 1, MARK_INDIRECT = 2, MARK_BOTH = 3 };

bool isTopLevel() { return dvconLevelGet() == 1; }

void setAttribute(dvfAssembly* node, const char* name, const char* value) {
  dpgAttrListSetValue(&node->attributes, dpgAttrKeyFromName(name, true), dpgStringShare(value));
}

bool isSkippedSkeleton(const dtarnFile* job) {
  int flag = 0;
  return !job->convSkeleton && !isTopLevel() && job->model->model &&
         ZemMdlIsSkeleton(job->model->model, &flag) == 0 && flag == 1;
}

void setUnits(dtarnFile* job) {
  dtarnModel* model = job->model;
  model->unitScale = 0.0254;
  model->lengthUnitCode = model->massUnitCode = 0;
  if (model->model) {
    const bool showName = dpgMonitorIsOn(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB);
    std::string name;
    double factor = 1.0;
    if (dtarnUnitFactorGet(model->model, ZEM_UNIT_LENGTH, &factor, showName ? &name : nullptr) ==
        0) {
      model->unitScale = factor;
      model->lengthUnitCode = dvfLengthUnitCode(factor);
      model->metric = dtarnUnitIsMetric(factor);
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB,
                 "Model Length units are: %s - %g meters \n", name.c_str(), factor);
    } else {
      dpgError(DTARN_ERROR_UNITS, 1, "%s is taken to be in inches\n", model->fileName.c_str());
    }
    dtarnModelMassFactorSet(model);
  }
  model->node->lengthUnit = model->node->displayLengthUnit = model->lengthUnitCode;
  model->node->massUnit = model->node->displayMassUnit = model->massUnitCode;
  dvfFileSetUnitScale(job->file, model->unitScale);
}

void setIdentity(dtarnFile* job) {
  const dtarnModel* model = job->model;
  dvfFile* file = job->file;
  // A model has the same name whether it is a component or the job's own model. `fileName` of the
  // latter has capitals, and for a variant from a family table it isn't the name of the file.
  const dvfSource* source = job->depth == 1 ? file->rootSource : nullptr;
  const char* path = source && source->path ? source->path : model->fileName.c_str();
  dvfFileSetAttributeValue(file, job->attributes[DTARN_ATTR_MODEL],
                           dtarnNameWithoutVersion(dpgFileNameSkipPath(path)).c_str());
  if (model->instanceFileName.empty()) {
    dvfFileDeleteAttributeValue(file, job->attributes[DTARN_ATTR_INSTANCE_NAME]);
  } else {
    dvfFileSetAttributeValue(file, job->attributes[DTARN_ATTR_INSTANCE_NAME],
                             model->instanceFileName.c_str());
  }
  if (!model->bulkItem) {
    dvfFileSetAttributeValue(file, job->attributes[DTARN_ATTR_SHAPE_TYPE], "OL");
  }
}

// Records that an assembly has modified the component with this node. This is an attribute of the
// root node: "1" if only direct components of the root are modified, "2" if only deeper ones are,
// "3" for both.
void markChangedComponent(const dtarnFile* job, const dvfAssembly* node) {
  const dvfFile* outer = dvconFileCacheGet();
  dvfAssembly* root = outer ? outer->rootDefinition : job->file->rootDefinition;
  const bool direct = !outer && node->parent == root;
  const char* mine = direct ? "1" : "2";
  const char* others = direct ? "2" : "1";

  const dpgAttrEntry* entry = dpgAttrListGetValue(&root->attributes, kAsmFeatureAttribute);
  const std::string value = entry && entry->count ? entry->values[0] : "0";
  if (value == others) {
    setAttribute(root, kAsmFeatureAttribute, "3");
    dtarnState.asmFeatureMark = MARK_BOTH;
  } else if (value == "0") {
    setAttribute(root, kAsmFeatureAttribute, mine);
    dtarnState.asmFeatureMark = direct ? MARK_DIRECT : MARK_INDIRECT;
  }
}

// Sets the attributes that tell whether an assembly has modified the current model, for example
// with a cut. `node` is the model's node in the assembly.
void markAssemblyFeatures(const dtarnFile* job, const dvfAssembly* node) {
  const dtarnModel* model = job->model;
  if (isTopLevel()) {
    dtarnState.asmFeatureMark = MARK_NONE;
    if (dtarnModelIsAssembly(model)) {
      const bool has = model->featureFlags != DTARN_FEATURE_UNKNOWN &&
                       (model->featureFlags & (DTARN_FEATURE_ASSEMBLY | DTARN_FEATURE_HARNESS));
      setAttribute(job->file->rootDefinition, kAsmFeatureAttribute, has ? "1" : "0");
      if (has) dtarnState.asmFeatureMark = MARK_DIRECT;
    }
  }
  if (model->hasAsmFeature && dtarnState.asmFeatureMark != MARK_BOTH) {
    markChangedComponent(job, node);
    if (model->flexible) setAttribute(model->node, "Source_flexible_assembly", "1");
    setAttribute(model->node, "Source_not_standard", "1");
  }
  if (model->harness) setAttribute(model->node, "Source_not_standard", "1");

  if (dtarnAttributeIsOn(job, DTARN_ATTR_INSTANCE_NAME)) {
    const dvfSource* source = job->file->rootSource;
    if (isTopLevel() && source && source->form) {
      setAttribute(model->node, "Simprep_Name", source->form);
    }
    if (model->hasAsmFeature) setAttribute(model->node, "ksComponent_Has_Asm_Feature", "1");
  }
}

// Switches off the exploded view of an assembly during its conversion. If a user is looking at the
// assembly, the exploded view is restored afterwards.
class UnexplodedScope {
 public:
  explicit UnexplodedScope(const dtarnModel* model) {
    if (!dtarnModelIsAssembly(model) || !model->model) return;
    if (dvconRunModeGet() == DVF_RUN_INTERACTIVE || dtarnState.saveAs) {
      before_.emplace(model->model);
      name_ = model->fileName;
    }
    dtarnModelUnexplode(model);
  }
  UnexplodedScope(const UnexplodedScope&) = delete;
  UnexplodedScope& operator=(const UnexplodedScope&) = delete;
  ~UnexplodedScope() {
    if (!before_ || !before_->isExploded()) return;
    const int status = before_->restore();
    if (status == 0) return;
    dpgWarning(1, "The host doesn't show %s in the same exploded view as before (err %d)\n",
               name_.c_str(), status);
  }

 private:
  std::optional<dtarnShownExplode> before_;
  std::string name_;
};

}  // namespace

void dtarnModelUnexplode(const dtarnModel* model) {
  if (!dtarnModelIsAssembly(model)) return;
  int isExploded = 1;
  const int status = ZemAssemblyUnexplode(model->model);
  if (status == 0 || (ZemAssemblyIsExploded(model->model, &isExploded) == 0 && !isExploded)) return;
  dpgWarning(1,
             "The host still shows %s exploded, so its components are in wrong places (err %d)\n",
             model->fileName.c_str(), status);
}

int dtarnModelSetRevision(dtarnFile* job) {
  const dtarnModel* model = job->model;
  int revision = 0;
  if (dtarnAttributeFlags(job, DTARN_ATTR_REVISION) != 0 && model->model &&
      ZemMdlRevnumGet(model->model, &revision) == 0) {
    setAttribute(model->node, "Model_RevNum", std::to_string(revision).c_str());
  }
  return 0;
}

int dtarnModelConvert(dtarnFile* job) {
  dtarnModel* model = job->model;
  if (isSkippedSkeleton(job)) return 1;

  setUnits(job);
  if (model->model) dtarnModelGetDetailOptions(job);
  if (!model->fabUnit) setIdentity(job);
  const dtarnNodeScope scope(model);
  // The recipe can sort components by attributes such as the material. Then further nodes are
  // inserted between the component's node in the assembly and the node of its model.
  model->node = dvfAssemblyCreateLevelPath(job->file, scope.node());
  // A component's own node already has its layer in the assembly.
  dpgAttrListMerge(&model->node->attributes, &job->file->attributeLists[0]);
  markAssemblyFeatures(job, scope.node());
  if (!dtarnRunPasses(job, DTARN_STAGE_NODE)) return 0;
  if (model->fabUnit) return 1;

  const UnexplodedScope unexploded(model);
  if (model->model) dtarnModelReadLook(job);
  return dtarnRunPasses(job, DTARN_STAGE_CONTENT) ? 1 : 0;
}
