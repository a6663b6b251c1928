/*
 * Keeps the current feature and layer attributes of the structure file in step with the item being
 * converted, and works out whether that item is visible. A feature is selected first with
 * dtarnFileSetLayerAttribute, which caches it in the model; dtarnFileFeatureGroupShown reads that
 * running id and answers true at once if none is set. dtarnFileLayerAttrAddItem combines the
 * layers' flags with the host's shown and hidden states and appends layer names as it goes, so a
 * caller that wants a fresh list clears the attribute beforehand. dtarnFileTakesItem then turns
 * visibility into the decision to convert.
 */
#include "converter/models/feature.h"

#include <cassert>
#include <cstdio>
#include <set>
#include <span>
#include <string>
#include <utility>

#include "converter/client/host.h"
#include "converter/entry/annotation.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/attributes.h"
#include "converter/models/layer.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/shapes/body.h"

namespace {

void clearAttribute(dtarnFile* job, dtarnAttribute attribute) {
  dvfFileDeleteAttributeValue(job->file, job->attributes[attribute]);
}

void setAttribute(dtarnFile* job, dtarnAttribute attribute, const char* value) {
  dvfFileSetAttributeValue(job->file, job->attributes[attribute], value);
}

// Returns the feature's own name, or else its default name in readable form, such as "Round edge"
// for "ROUND_EDGE". Returns "" if it has neither.
std::string featureName(const ZemModelitem* feature) {
  char16_t wide[ZEM_NAME_SIZE] = {};
  // An empty own name counts as none, so the default name is tried next.
  if (ZemModelitemNameGet(feature, wide) == 0 && wide[0]) return dtarnNarrow(wide);
  if (ZemModelitemDefaultnameGet(feature, wide) != 0 || !wide[0]) return "";
  std::string name = dtarnNarrow(wide);
  // The first character is skipped here and in the loop below, so it keeps its capital.
  dpgStrlwr(name.data() + 1);
  for (size_t i = 1; i < name.size(); i++) {
    if (name[i] == '_') name[i] = ' ';
  }
  return name;
}

// Returns whether a user of the host has explicitly shown this item. Then it is visible even on a
// hidden layer. Only viewers of the current formats support this, so the result is false for older
// ones.
bool isShownByHost(dtarnFile* job, const ZemModelitem* item) {
  // Solid geometry is examined without an item (see dtarnFileTakesSolid), so null is a normal
  // input here.
  if (!item || !dtarnFileIsKStelOutput(job->file)) return false;
  int shown = 0;
  const int status = ZemModelitemIsShown(item, &shown);
  if (status != 0) {
    // The host answers so for types that it can't be asked about. That is no error, so it gives no
    // warning.
    if (status != ZEM_TK_INVALID_TYPE) {
      dpgWarning(1, "Call to ZemModelitemIsShown failed for item %d type %d - error %d\n", item->id,
                 item->type, status);
    }
    return false;
  }
  if (!shown) return false;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER,
             "dtarnFileLayerAttrAddItem: %d (%d) is shown\n", item->id, item->type);
  job->layerMarks |= DTARN_MARK_SHOWN_ITEMS;
  return true;
}

// Returns whether the item is a datum curve (an aid for construction) in a pattern (a repeated
// feature) whose first feature is hidden. The whole pattern is hidden then.
bool isCurveOfHiddenPattern(const dtarnModel* model, const ZemModelitem* item) {
  // Tests the model's current feature type, not the item's. Then follows the item to its feature,
  // its pattern and the pattern's first feature; if one of these steps fails, the item counts as
  // not hidden.
  if (model->currentFeatureType != ZEM_FEAT_CURVE) return false;
  ZemFeature feature = {}, leader = {};
  ZemPattern pattern = nullptr;
  int hidden = 0;
  return ZemGeomitemFeatureGet(item, &feature) == 0 &&
         ZemFeaturePatternGet(&feature, 0, &pattern) == 0 &&
         ZemPatternHeaderGet(pattern, &leader) == 0 &&
         ZemModelitemIsHidden(&leader, &hidden) == 0 && hidden;
}

}  // namespace

bool dtarnFileListsFeatures(const dtarnFile* job) {
  return job->annotationFlags || job->model->ecadBoard;
}

void dtarnFileSetLayerAttribute(dtarnFile* job, const ZemModelitem* feature, bool naming) {
  dtarnModel* model = job->model;
  if (!feature) {
    // The id -1 marks that no feature is running. The cached name stays, but selecting a feature
    // with another id drops it below.
    model->runningFeatureId = -1;
    model->runningFeatureOwner = nullptr;
    model->featureIdString = nullptr;
    clearAttribute(job, DTARN_ATTR_FEATURE_ID);
    clearAttribute(job, DTARN_ATTR_FEATURE_NAME);
    return;
  }
  // The owner is compared, too, so features of two models with the same id count as different
  // ones.
  if (feature->id != model->runningFeatureId || feature->owner != model->runningFeatureOwner) {
    model->runningFeatureId = feature->id;
    model->runningFeatureOwner = feature->owner;
    assert(model->itemIdPos >= 0 && model->itemIdPos < DTARN_ITEM_ID_SIZE);
    // Writes the id behind the prefix that the buffer already holds. For feature 5 this appends
    // "F5": the shared string contains prefix and "F5", while the attribute gets id + 1, which
    // skips the letter and leaves "5".
    char* id = model->itemIdBuffer + model->itemIdPos;
    snprintf(id, sizeof model->itemIdBuffer - static_cast<size_t>(model->itemIdPos), "F%d",
             feature->id);
    if (dtarnFileListsFeatures(job)) model->featureIdString = dpgStringShare(model->itemIdBuffer);
    setAttribute(job, DTARN_ATTR_FEATURE_ID, id + 1);
    model->featureName.clear();
    model->featureNameRead = false;
  }

  const bool wanted = dtarnAttributeFlags(job, DTARN_ATTR_FEATURE_NAME) != 0;
  // The name is read at most once while a feature is running. A later call for the same feature
  // with `naming` set skips the block above and adds just the name.
  if (model->featureNameRead || (!naming && !wanted)) return;
  // Set before the result is known, so a feature without a name isn't looked up again.
  model->featureNameRead = true;
  model->featureName = featureName(feature);
  if (model->featureName.empty()) {
    // Without this, the name of the previous feature would stay current.
    clearAttribute(job, DTARN_ATTR_FEATURE_NAME);
  } else {
    setAttribute(job, DTARN_ATTR_FEATURE_NAME, model->featureName.c_str());
  }
}

void dtarnFileLeaveFeature(dtarnFile* job) {
  dtarnFileSetLayerAttribute(job, nullptr, false);
  // Deselecting the feature doesn't touch the layers, so they are cleared separately.
  clearAttribute(job, DTARN_ATTR_LAYER);
}

void dtarnFileAddLayer(dtarnFile* job, const char* name, uint32_t mark) {
  dvfFileAddAttributeValue(job->file, job->attributes[DTARN_ATTR_LAYER], name);
  job->layerMarks |= mark;
}

// Asks the layers first, then the model's own hidden flag for solid geometry, and finally the host
// about the single item. Names are appended even when the result is false, so hidden items that
// get converted anyway still lie on their layers.
bool dtarnFileLayerAttrAddItem(dtarnFile* job, const ZemModelitem* item, int32_t id, int32_t type) {
  const dtarnModel* model = job->model;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER, "dtarnFileLayerAttrAddItem: %x %d %d\n",
             static_cast<unsigned>(reinterpret_cast<uintptr_t>(item)), id, type);
  const bool shownByHost = isShownByHost(job, item);

  // An item that is on no layer counts as shown.
  bool shown = true;
  // The layers list items of the model itself. Those of an inherited model have ids of their own.
  const bool isListed = !model->variant || id == -1;
  const std::span<const uint32_t> layers =
      isListed ? dtarnLayersOf(model, type, id) : std::span<const uint32_t>();
  // Goes from the last layer to the first and doesn't stop at a hidden one, because the attribute
  // needs the names of all of them.
  for (size_t i = layers.size(); i-- > 0;) {
    const dtarnLayer& layer = model->layers[layers[i]];
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER, "Creating part layer %d: %d %s\n",
               static_cast<int>(layers[i]), layer.flags, layer.name);
    dvfFileAddAttributeValue(job->file, job->attributes[DTARN_ATTR_LAYER], layer.name);
    // One hidden layer is enough to hide the item, unless the host shows it explicitly.
    if (!(layer.flags & DTARN_LAYER_SHOWN) && !shownByHost) shown = false;
  }
  if (id == -1 && type == ZEM_ITEM_SOLID_GEOMETRY && model->modelHidden) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER,
               "dtarnFileLayerAttrAddItem: Solid Geometry is hidden\n");
    dtarnFileAddLayer(job, "Hidden Items", DTARN_MARK_HIDDEN_ITEMS);
    shown = false;
  }
  // Without an item there is nothing to ask the host about, and for a variant the answer of the
  // layers stands.
  if (!item || model->variant) return shown;
  if (shownByHost) {
    dtarnFileAddLayer(job, "SHOWN ITEMS", DTARN_MARK_SHOWN_ITEMS);
    return true;
  }

  // Asks the host whether the item is hidden. The question must contain the type under which the
  // layers list the item, which can differ from the item's own type.
  ZemModelitem asked = *item;
  asked.type = type;
  int hidden = 0;
  const int status = ZemModelitemIsHidden(&asked, &hidden);
  // If the question itself fails, the answer of the layers stands. An unsupported type isn't a
  // failure and goes on to the pattern test.
  if (status != 0 && status != ZEM_TK_INVALID_TYPE) {
    dpgWarning(1, "Call to ZemModelitemIsHidden failed for item %d type %d - error %d\n", asked.id,
               type, status);
    return shown;
  }
  // A nonzero status can only be ZEM_TK_INVALID_TYPE here. `hidden` then says nothing, and the
  // pattern alone decides.
  if ((status != 0 || !hidden) && !isCurveOfHiddenPattern(model, &asked)) return shown;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER,
             "dtarnFileLayerAttrAddItem: %d (%d) is hidden\n", asked.id, type);
  dtarnFileAddLayer(job, "Hidden Items", DTARN_MARK_HIDDEN_ITEMS);
  return false;
}

bool dtarnFileShowsHiddenLayers(const dtarnFile* job) {
  return job->convInvisibleLayer && !dvfFileHidesLayers(job->file);
}

void dtarnTellHiddenLayers(const char* things, const std::string& example) {
  // The exchange sets the flag and returns its old value, so the first caller passes and supplies
  // the one example that is printed.
  if (std::exchange(dtarnState.hiddenLayersAreTold, true)) return;
  dpgWarning(1,
             "%s on hidden layers are visible, such as %s, since not all files of the result can "
             "hide them: convInvisibleLayer=0 leaves them out\n",
             things, example.c_str());
}

bool dtarnFileTakesItem(dtarnFile* job, bool isShown, const char* what) {
  // A shown item is taken; a hidden one is refused if convInvisibleLayer is 0. Past this line the
  // item is hidden but converted, and the rest only concerns the warning.
  if (isShown || !job->convInvisibleLayer) return isShown;
  if (dtarnFileShowsHiddenLayers(job)) {
    dtarnTellHiddenLayers(what, "that of " + job->model->fileName);
  }
  return true;
}

bool dtarnFileTakesSolid(dtarnFile* job) {
  // Drops the layers of whatever was converted before, since the next call only appends.
  clearAttribute(job, DTARN_ATTR_LAYER);
  return dtarnFileTakesItem(job,
                            dtarnFileLayerAttrAddItem(job, nullptr, -1, ZEM_ITEM_SOLID_GEOMETRY));
}

bool dtarnFeatureGetLeader(const ZemFeature* feature, ZemFeature* leader) {
  // `leader` may be the same object as `feature`, as in dtarnFileFeatureGroupShown. This copy
  // keeps the original id, and `leader` is written only right before returning true.
  const ZemFeature member = {ZEM_ITEM_FEATURE, feature->id, feature->owner};
  ZemModelitem group = {};
  const int status = ZemFeatureGroupGet(feature, &group);
  // Not being in a group is normal. After other errors a warning is given, and the pattern is
  // still tried.
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "Call to ZemFeatureGroupGet failed\n");
  }
  if (status == 0 && group.id > 0 && group.id != member.id) {
    *leader = group;
    return true;
  }
  ZemPattern pattern = nullptr;
  ZemFeature first = {};
  // The first feature of a pattern has no leader in it, so finding itself counts as finding none.
  if (ZemFeaturePatternGet(&member, 1, &pattern) != 0 ||
      ZemPatternHeaderGet(pattern, &first) != 0 || first.id <= 0 || first.id == member.id) {
    return false;
  }
  *leader = first;
  return true;
}

bool dtarnFileFeatureGroupShown(dtarnFile* job, const ZemModelitem* feature, bool byLayer) {
  const dtarnModel* model = job->model;
  // Comes before the early return, so that even then no layers of an earlier item remain.
  clearAttribute(job, DTARN_ATTR_LAYER);
  if (model->layers.empty() || model->runningFeatureId < 0 || !byLayer ||
      job->file->context.bodyKind == DVF_BODY_SOLID) {
    return true;
  }
  ZemFeature leader = feature ? *feature : ZemFeature{};
  std::set<int32_t> tested;  // prevents an endless loop between a group and a pattern
  while (true) {
    clearAttribute(job, DTARN_ATTR_LAYER);
    const bool shown = dtarnFileLayerAttrAddItem(job, feature ? &leader : nullptr,
                                                 model->runningFeatureId, ZEM_ITEM_FEATURE);
    // A hidden feature settles the result. Without a feature object there is no leader to follow,
    // so the first answer is final.
    if (!shown || !feature) return shown;
    tested.insert(leader.id);
    // If 21 and 22 lead to each other and both are shown, the loop tests 21, then 22, meets 21
    // again and returns true.
    if (!dtarnFeatureGetLeader(&leader, &leader) || tested.count(leader.id)) return true;
  }
}
