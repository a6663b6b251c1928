// Converts cables. Each cable of a harness gets a structure node of its own. The cable segments of
// a part go into the part's node.
#include <algorithm>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/visit_action.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/units.h"
#include "converter/models/attributes.h"
#include "converter/models/cable_surfaces.h"
#include "converter/models/connectors.h"
#include "converter/models/face.h"
#include "converter/models/feature.h"
#include "converter/models/node_scope.h"
#include "converter/models/parameters.h"
#include "converter/models/passes.h"
#include "driver/dvcon/progress.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/shapes/attribute_group.h"
#include "structure/dvf/shapes/body.h"

namespace {

// Finds the first of the `parents` of a feature for which `isWanted` returns true. Returns false if
// there is none.
template <class Test>
bool findParent(const ZemFeature* feature, const dtarnHostArray<int>& parents, Test isWanted,
                ZemFeature* parent) {
  return std::any_of(parents.data, parents.data + parents.count, [&](int id) {
    return ZemFeatureInit(feature->owner, id, parent) == 0 && isWanted(parent);
  });
}

bool isSeen(const ZemFeature* feature) {
  int status = ZEM_FEAT_ACTIVE, visible = 1;
  if (ZemFeatureStatusGet(feature, &status) != 0) dpgWarning(1, "ZemFeatureStatusGet failed\n");
  if (status != ZEM_FEAT_ACTIVE) {
    monitorPart("Got Feature %d - Not Active\n", feature->id);
    return false;
  }
  if (ZemFeatureVisibilityGet(feature, &visible) != 0) {
    dpgWarning(1, "ZemFeatureVisibilityGet failed\n");
  }
  if (visible != 1) monitorPart("Got Feature %d - Not Visible\n", feature->id);
  return visible == 1;
}

// ---- Cables of a harness

// Returns whether `harness`, a bundle of cables, is that of this model. It has the same name as the
// model. But for "loom_l<loom>", the variant "loom_l" of the model "loom", it is only called
// "loom_l".
bool isHarnessOf(const dtarnModel* model, ZemMdl harness) {
  char16_t wide[ZEM_MDLNAME_SIZE] = {};
  if (ZemMdlMdlnameGet(harness, wide) != 0) return false;
  std::string name = dtarnNarrow(wide);
  if (model->instanceFileName.empty()) {
    return dpgStricmp(model->modelName.c_str(), name.c_str()) == 0;
  }
  name += "<";
  return dpgStrnicmp(model->modelName.c_str(), name.c_str(), name.size()) == 0;
}

struct LengthUnit {
  bool isKnown;
  std::string name;
};

// Returns the cable's length, such as "70.000000 (mm)", or "" if the length or its unit is unknown.
std::string lengthText(const dtarnFile* job, const ZemFeature* cable, const LengthUnit& unit) {
  double length = 0;
  const int status = ZemCableLengthGet(cable, &length);
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "The length of cable %d of %s is missing (err = %d)\n", cable->id,
               job->model->fileName.c_str(), status);
  }
  if (status != 0 || !unit.isKnown) return "";
  return dtarnNumberToString(length) + " (" + unit.name + ")";
}

void addCableParameters(dtarnFile* job, const ZemFeature* cable, const std::string& name,
                        const std::string& length) {
  const dtarnModel* model = job->model;
  dtarnHostArray<ZemConnectorParameter> parameters;
  if (ZemCableParametersCollect(model->model, cable, &parameters.data) != 0 ||
      !parameters.measure()) {
    dpgWarning(1, "Failed to collect Cable parameters for cable [%s]\n", name.c_str());
    return;
  }
  dvfAttributeGroup* group = dvfAssemblyFindAttributeGroup(model->node, dtarnCableParameterGroup);
  dtarnConvertConnectorParam(job, group, parameters.data, parameters.count);
  if (!length.empty()) {
    dvfAttributeGroupAddValue(job->file, group, "CABLELENGTH", length.c_str());
  }
  dtarnAttachGroup(model->node, group, dtarnCableParameterGroup);
}

// Creates the structure nodes of a harness's cables and bundles. A bundle contains cables and other
// bundles, and so does its node. Bundles that contain each other lie side by side.
class CableNodes {
 public:
  explicit CableNodes(dtarnFile* job) : job_(job), harness_(job->model->node) {}

  // Returns the node of a cable or bundle. Creates it first if it is missing, and those of the
  // bundles around it.
  dvfAssembly* nodeOf(const ZemFeature& cable) {
    dvfAssembly* node = harness_;
    std::vector<ZemFeature> missing;
    for (std::optional<ZemFeature> next = cable; next; next = bundleOf(*next)) {
      const auto [known, isNew] = nodes_.emplace(next->id, harness_);
      if (!isNew) {
        node = known->second;
        break;
      }
      missing.push_back(*next);
    }
    for (; !missing.empty(); missing.pop_back()) {
      node = nodes_[missing.back().id] = create(node, missing.back());
    }
    return node;
  }

 private:
  static std::optional<ZemFeature> bundleOf(const ZemFeature& cable) {
    constexpr int kBundle = 0;
    const auto isBundle = [](const ZemFeature* feature) {
      int type = -1;
      return ZemCableTypeGet(feature, &type) == 0 && type == kBundle;
    };
    dtarnHostArray<int> parents;
    ZemFeature bundle = {};
    if (ZemFeatureParentsGet(&cable, &parents.data) != 0 || !parents.measure()) return {};
    parents.count = std::min(parents.count, 1);  // a bundle is always the first parent
    return findParent(&cable, parents, isBundle, &bundle) ? std::optional(bundle) : std::nullopt;
  }

  // Several cables can have the same name. Each has a node of its own.
  dvfAssembly* create(dvfAssembly* above, const ZemFeature& cable) {
    char16_t wide[ZEM_NAME_SIZE] = {};
    if (ZemCableNameGet(&cable, wide) != 0) return above;
    dvfAssembly* node = dvfAssemblyFindOrCreatePath(above, dtarnNarrow(wide).c_str());
    if (node == above) return above;
    if (!taken_.insert(node).second) taken_.insert(node = dvfAssemblyCreateNamesake(node));
    // dvfAssemblySetLevelIcons gives the cable's node an icon. It uses the icon that
    // dvfFileAttrListPath finds, so that function must be called before. The path that it returns
    // isn't needed.
    const dpgOwned<char> path(dvfFileAttrListPath(job_->file, DVF_ATTRIBUTES_LEVEL));
    dvfAssemblySetLevelIcons(job_->file, above, node);
    return node;
  }

  dtarnFile* job_;
  dvfAssembly* harness_;
  std::unordered_map<int, dvfAssembly*> nodes_;  // by the ids of the features
  std::unordered_set<const dvfAssembly*> taken_;
};

void convertCable(dtarnFile* job, const ZemFeature* cable, const LengthUnit& unit,
                  CableNodes* nodes) {
  dvconProgressUpdate();
  char16_t wide[ZEM_NAME_SIZE] = {};
  const int status = ZemCableNameGet(cable, wide);
  const std::string name = status == 0 ? dtarnNarrow(wide) : "";
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "The name of cable %d of %s is missing (err = %d)\n", cable->id,
               job->model->fileName.c_str(), status);
  }
  if (dpgStricmp(name.c_str(), "NETWORK") == 0) return;
  monitorPart("Converting cables %s\n", name.c_str());

  dvfFileSetAttributeValue(job->file, job->attributes[DTARN_ATTR_CABLE], name.c_str());
  const dtarnNodeScope scope(job->model);
  job->model->node = nodes->nodeOf(*cable);
  if (dtarnAttributeIsOn(job, DTARN_ATTR_CABLE_PARAMETERS)) {
    addCableParameters(job, cable, name, lengthText(job, cable, unit));
  }
  if (dtarnFileTakesSolid(job)) dtarnFileConvertCableSurfaces(job, cable, nullptr);
  dvfFileDeleteAttributeValue(job->file, job->attributes[DTARN_ATTR_CABLE]);
}

bool convertHarness(dtarnFile* job, ZemMdl harness) {
  monitorPart("Converting cables\n");
  dtarnHostArray<ZemFeature> cables;
  const int status = ZemHarnessCablesCollect(harness, &cables.data);
  if (status == ZEM_TK_E_NOT_FOUND) return true;
  if (status != 0 || !cables.measure()) {
    dpgWarning(1, "Cables of %s are missing (err = %d)\n", job->model->fileName.c_str(), status);
    return false;
  }
  LengthUnit unit = {};
  double factor = 1;
  unit.isKnown = dtarnUnitFactorGet(job->model->model, ZEM_UNIT_LENGTH, &factor, &unit.name) == 0;
  CableNodes nodes(job);
  for (int i = 0; i < cables.count; i++) convertCable(job, &cables.data[i], unit, &nodes);
  return true;
}

int dtarnFileConvertCableCosmetics(const ZemFeature* feature, int, void* data) {
  return dtarnVisitAnswer([=] {
    auto* job = static_cast<dtarnFile*>(data);
    int flag = 0;
    if (ZemFeatureIsCableCosmetic(feature, &flag) != 0 || flag != 1 || !isSeen(feature)) return;
    if (dtarnFileTakesSolid(job)) dtarnFileConvertCableSurfaces(job, feature, nullptr);
  });
}

// Converts the cables of the current assembly's harness, the bundle of all its cables. Returns 1 on
// success, -1 after it has reported an error.
int dtarnFileConvertHarnessCables(dtarnFile* job) {
  const dtarnModel* model = job->model;
  dtarnHostArray<ZemMdl> harnesses;
  if (ZemAssemblyHarnessesCollect(model->model, &harnesses.data) != 0 || !harnesses.measure()) {
    return dpgError(56329, 1, "Failed to collect harness from ZemAssemblyHarnessesCollect.\n");
  }
  dtarnFileLeaveFeature(job);
  ZemMdl* end = harnesses.data + harnesses.count;
  ZemMdl* own = std::find_if(harnesses.data, end,
                             [&](ZemMdl harness) { return isHarnessOf(model, harness); });
  if (own != end && !convertHarness(job, *own)) return -1;
  const int status = ZemSolidFeatVisit(model->model, dtarnFileConvertCableCosmetics, nullptr, job);
  if (dtarnVisitIsBroken(job->model, "sleeves of cables", status)) {
    return dpgError(56229, 2, "dtarnFileConvertCableCosmetics returned a general error\n");
  }
  return 1;
}

// ---- Segments of a part

// A cable consists of segments. Returns the colour of the cable to which this segment belongs, or
// the part's appearance if it belongs to none.
dappAppearance* appearanceOf(dtarnFile* job, const ZemFeature* segment) {
  const auto isCable = [](const ZemFeature* feature) {
    int type = 0;
    return ZemFeatureTypeGet(feature, &type) == 0 && type == ZEM_FEAT_CABLE;
  };
  dtarnHostArray<int> parents;
  ZemFeature cable = {};
  if (ZemFeatureParentsGet(segment, &parents.data) != 0 || !parents.measure()) {
    dpgWarning(1, "Failed to get parents of cable segment %d\n", segment->id);
  }
  if (!findParent(segment, parents, isCable, &cable)) {
    return dtarnFileAddSurfaceColour(job, dtarnModelLook(job->model).get());
  }
  ZemColor colour = {};
  if (ZemCableColorGet(&cable, &colour) != 0) {
    dpgWarning(1, "Failed to get color of cable %d\n", cable.id);
    return nullptr;
  }
  return dtarnColourAppearanceGet(job, &colour);
}

bool isCableType(int type) {
  return type == ZEM_FEAT_CABLE_SEGMENT || type == ZEM_FEAT_CABLE ||
         type == ZEM_FEAT_CABLE_COSMETIC;
}

void convertSegment(dtarnFile* job, const ZemFeature* feature) {
  if (!isSeen(feature)) return;
  int type = 0;
  if (ZemFeatureTypeGet(feature, &type) != 0) {
    dpgWarning(1, "ZemFeatureTypeGet failed in dtarnFileConvertCableSegment\n");
    return;
  }
  if (!isCableType(type)) return;
  dvconProgressUpdate();
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_MATRIX, "Got CableSeg %d, type %d\n",
             feature->id, type);
  dtarnFileSetLayerAttribute(job, feature, false);
  if (!dtarnFileTakesSolid(job)) return;
  dtarnFileConvertCableSurfaces(job, feature, appearanceOf(job, feature));
}

int dtarnFileConvertCableSegment(const ZemFeature* feature, int, void* data) {
  return dtarnVisitAnswer([=] { convertSegment(static_cast<dtarnFile*>(data), feature); });
}

int dtarnFindCable(const ZemFeature* feature, int, void*) {
  int type = 0;
  return ZemFeatureTypeGet(feature, &type) == 0 && isCableType(type) ? ZEM_TK_E_FOUND : 0;
}

// Converts all cables of a part together, as a single face. Not every host supports this.
void convertWhole(dtarnFile* job) {
  constexpr int32_t kWholePart = -10;
  const int status = ZemSolidFeatVisit(job->model->model, dtarnFindCable, nullptr, nullptr);
  if (dtarnVisitFailed(job->model, "ZemSolidFeatVisit", status, "cables") ||
      status != ZEM_TK_E_FOUND) {
    return;
  }
  dtarnFileSetLayerAttribute(job, nullptr, false);
  if (dtarnFileTakesSolid(job)) {
    dtarnFileTessellateFace(job, kWholePart, nullptr, nullptr, dtarnModelLook(job->model));
  }
}

}  // namespace

int dtarnModelConvertCables(dtarnFile* job) {
  const dtarnModel* model = job->model;
  if (!(job->file->outputFlags & DVF_OUTPUT_SOLID) || !job->convCables) return 0;
  monitorPart("Converting cables\n");
  job->file->context.bodyKind = DVF_BODY_SOLID;
  if (dtarnConvertsSingleCables(job)) {
    int flag = 0;
    const int status = ZemCablingIsHarness(model->model, &flag);
    if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
      dpgWarning(1, "Cables of %s are missing if it is a harness, which isn't known (err = %d)\n",
                 model->fileName.c_str(), status);
    } else if (status == 0 && flag == 1) {
      dtarnFileConvertHarnessCables(job);
    }
  } else if (dtarnModelIsPart(model)) {
    if (drcpFileGetInteger(job->file->recipe->adapter, "useCableTess", 1) == 0) {
      convertWhole(job);
    } else if (dtarnVisitIsBroken(
                   job->model, "cables",
                   ZemSolidFeatVisit(model->model, dtarnFileConvertCableSegment, nullptr, job))) {
      return dpgError(56228, 2, "dtarnFileConvertCableSegment returned a general error\n");
    }
  }
  monitorPart("Converted cables\n");
  return 0;
}
