/*
 * Turns converted features into entries of the output's tree and places each one as it arrives. An
 * entry goes below the entry of its group's leader, otherwise below the current inheritance
 * feature, otherwise directly into the node's shape. A table kept with the model maps ids to
 * entries so that later features find their parents, which means that a leader has to be added
 * before its members.
 */
#include "converter/models/feature_tree.h"

#include <string>
#include <unordered_map>

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/board.h"
#include "converter/models/feature.h"
#include "converter/models/item_id.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/shapes/feature.h"
#include "structure/dvf/shapes/shape.h"

namespace {

// All entries of the tree, by id. The ids are shared texts (dpgStringShare), so their pointers can
// be compared.
struct FeatureTree {
  std::unordered_map<const char*, dvfFeature*> entries;
};

dvfFeature* makeEntry(dtarnModel* model, const ZemFeature* feature, int featureType) {
  // A model with a board may already have an entry for this id. A new one is created only if that
  // lookup gives none.
  dvfFeature* entry =
      model->ecadBoard ? dtarnModelEcadFeatureGet(model->featureIdString, model, false) : nullptr;
  if (!entry) {
    entry = dvfFeatureCreate();
    dvfFeatureSetId(entry, model->featureIdString);
  }
  if (featureType == ZEM_FEAT_MARKED) entry->marker = 1;
  if (!model->featureName.empty()) dvfFeatureSetName(entry, model->featureName.c_str());
  dtarnFeatureAddBoardIds(feature, entry);
  return entry;
}

}  // namespace

void dtarnFileAddFeature(dtarnFile* job, const ZemFeature* feature, int featureType) {
  dtarnModel* model = job->model;
  ZemFeature leading = {};
  const int32_t leaderId = dtarnFeatureGetLeader(feature, &leading) ? leading.id : -1;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_MATRIX, "Got Feature %d, type %d, parent %d\n",
             feature->id, featureType, leaderId);
  dvfFeature* entry = makeEntry(model, feature, featureType);

  dvfFeature* parent = model->inheritanceFeature;
  if (leaderId != -1) {
    // The leader's id gets the same prefix as other items of the current model: with the prefix
    // "F3_", leader 12 is looked up as "F3_F12".
    const std::string id = dtarnModelItemId(model, "F", leaderId);
    if (dvfFeature* leader = dtarnModelFindFeature(model, id.c_str())) {
      parent = leader;
    } else {
      dpgWarning(1, "Failed to find Group feature %s for feature %s\n", id.c_str(), entry->id);
    }
  }
  if (parent) {
    dvfFeatureAddChild(parent, entry);
  } else {
    if (!model->node->shape) dvfAssemblyCreateShape(model->node);
    dvfContainerAddFeature(model->node->shape, entry);
  }
  model->record<FeatureTree>().entries[entry->id] = entry;
}

dvfFeature* dtarnModelFindFeature(dtarnModel* model, const char* id) {
  const auto& entries = model->record<FeatureTree>().entries;
  // The table compares pointers, not characters, so the text is shared first. The caller's own
  // pointer would miss even if the text were equal.
  const auto entry = entries.find(dpgStringShare(id));
  return entry != entries.end() ? entry->second : nullptr;
}
