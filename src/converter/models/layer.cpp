/*
 * Reads the layers of a model from the host and answers on which of them an item lies. Each layer
 * that has content is appended to the model's list, and then its items, along with the members of
 * groups, composite curves and shrinkwraps, are entered in a table that maps an item to layer
 * indexes. The queries for items and components read this table, so the layers must have been
 * converted before. Reading layers can also change which names the output file skips, and
 * dtarnModelForgetLayers undoes that. The detail options for arrows and dots are read
 * independently of the layers.
 */
#include "converter/models/layer.h"

#include <cstdlib>
#include <functional>
#include <initializer_list>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/attributes.h"
#include "converter/models/feature.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/text.h"

namespace {

// Returns the key of an item in `dtarnModel::layersOfItems`.
uint64_t keyOf(int32_t type, int32_t id) {
  // The type fills the upper 32 bits and the id the lower ones, so type 3 with id 7 gives
  // 0x300000007. The id becomes unsigned before it is widened, because the sign bits of a negative
  // id would otherwise overwrite the type.
  return uint64_t{static_cast<uint32_t>(type)} << 32 | static_cast<uint32_t>(id);
}

// Returns the layers on which a component lies, the last one first.
std::set<uint32_t, std::greater<>> layersOfComponent(const dtarnModel* assembly,
                                                     int32_t featureId) {
  // The set merges what is found under the three item types and drops duplicates: the lists {0,
  // 2}, {2} and {1} become 2, 1, 0.
  std::set<uint32_t, std::greater<>> found;
  for (const int32_t type : {ZEM_ITEM_COMPONENT_PATH, ZEM_ITEM_PART, ZEM_ITEM_FEATURE}) {
    const std::span<const uint32_t> layers = dtarnLayersOf(assembly, type, featureId);
    found.insert(layers.begin(), layers.end());
  }
  return found;
}

// ---- What is on a layer

// Notes which items lie on the model's last layer. If the layer contains a group, a composite curve
// or a shrinkwrap (a simplified copy of a model), the members of these are noted, too.
struct LayerContent {
  // Not owned. Its last layer must already be the one whose items are being added, because
  // dtarnModelPutOnLayer takes the index from the end of the list.
  dtarnModel* model;

  void add(const char* kind, int32_t type, int32_t id) const {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER, "    layer item %s - type %d Id %d\n",
               kind, type, id);
    dtarnModelPutOnLayer(model, type, id);
  }
};

void dtarnAddGroupedLayerItem(const LayerContent& content, const ZemFeature& group,
                              std::set<int32_t>* known) {
  // Groups of features can contain other groups. `known` contains those that have been examined
  // already. Such a group is left out, because a group that contains itself would lead to an
  // endless recursion.
  if (!known->insert(group.id).second) return;
  dtarnHostArray<ZemFeature> members;
  if (ZemGroupFeaturesCollect(&group, &members.data) != 0 || !members.measure()) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER,
               "ZemGroupFeaturesCollect failed at dtarnAddGroupedLayerItem\n");
    dpgWarning(1, "The members of group %d of %s aren't known: its layers don't hold for them\n",
               group.id, content.model->fileName.c_str());
    return;
  }
  for (int i = 1; i < members.count; i++) {  // the first one is the group itself
    const ZemFeature& member = members.data[i];
    int type = 0;
    // The head of a nested group isn't put on the layer itself, only its members are. A member
    // whose type can't be read is treated as an ordinary item.
    if (ZemFeatureTypeGet(&member, &type) == 0 && type == ZEM_FEAT_GROUP_HEAD) {
      dtarnAddGroupedLayerItem(content, member, known);
    } else {
      content.add("[grouped]", member.type, member.id);
    }
  }
}

void dtarnAddShrinkwrapedLayerItem(const LayerContent& content, const ZemFeature& feature) {
  dtarnHostArray<ZemModelitem> copies;
  if (ZemFeatureShrinkwrapGetRefCopyGeoms(&feature, &copies.data) != 0 || !copies.measure()) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER,
               "ZemFeatureShrinkwrapGetRefCopyGeoms failed at dtarnAddShrinkwrapedLayerItem\n");
    dpgWarning(1,
               "The copies of shrinkwrap %d of %s aren't known: its layers don't hold for them\n",
               feature.id, content.model->fileName.c_str());
    return;
  }
  for (int i = 0; i < copies.count; i++) {
    content.add("[Shrinkwraped]", copies.data[i].type, copies.data[i].id);
  }
}

int dtarnCompCurveLayerItemAction(ZemCurve member, int, void* data) {
  return dtarnVisitAnswer([=] {
    const auto* content = static_cast<const LayerContent*>(data);
    int id = 0;
    if (ZemCurveIdGet(member, &id) == 0) {
      content->add("[compCurve Component]", ZEM_ITEM_CURVE, id);
    } else {
      dpgWarning(1,
                 "A member of a composite curve of %s isn't known: its layers don't hold for it\n",
                 content->model->fileName.c_str());
    }
  });
}

// Adds only what the feature contains, since addItem puts the feature itself on the layer
// afterwards. If the feature can't be looked up, its own entry is therefore still made.
void addFeatureMembers(const LayerContent& content, int32_t id) {
  ZemFeature feature = {};
  int type = 0, isShrinkwrap = 0;
  if (ZemFeatureInit(content.model->model, id, &feature) != 0 ||
      ZemFeatureTypeGet(&feature, &type) != 0) {
    return;
  }
  if (type == ZEM_FEAT_GROUP_HEAD) {
    std::set<int32_t> known;
    dtarnAddGroupedLayerItem(content, feature, &known);
  } else if (ZemFeatureIsShrinkwrap(&feature, &isShrinkwrap) == 0 && isShrinkwrap == 1) {
    dtarnAddShrinkwrapedLayerItem(content, feature);
  }
}

void addCurveMembers(const LayerContent& content, int32_t id) {
  ZemCurve curve = nullptr;
  int type = ZEM_CURVE_NONE;
  if (ZemCurveInit(content.model->model, id, &curve) == 0 && ZemCurveTypeGet(curve, &type) == 0 &&
      type == ZEM_CURVE_COMPOSITE) {
    // The host passes the content on as a plain `void*`, hence the cast. The action turns it back
    // into a pointer to const, so the content isn't modified.
    const int status = ZemCurveCompVisit(curve, dtarnCompCurveLayerItemAction, nullptr,
                                         const_cast<LayerContent*>(&content));
    dtarnVisitFailed(content.model, "ZemCurveCompVisit", status, "layers of curves");
  }
}

void addItem(const LayerContent& content, const ZemLayerItem& item, bool isShown) {
  // The item lies inside a component. Ids are unique only within one model, so it can't go into
  // this model's table.
  if (item.hasPath && item.path.count > 0) {
    // Of the items inside components, only components on a hidden layer are recorded. Their own id
    // completes the path: the path 5, 8 with item 12 is stored as {5, 8, 12}.
    if (isShown || item.type != ZEM_ITEM_COMPONENT_PATH) return;
    std::vector<int32_t> path(item.path.ids, item.path.ids + item.path.count);
    path.push_back(item.id);
    content.model->hiddenBelow.push_back(std::move(path));
    return;
  }
  if (item.type == ZEM_ITEM_FEATURE) addFeatureMembers(content, item.id);
  if (item.type == ZEM_ITEM_CURVE) addCurveMembers(content, item.id);
  content.add("", item.type, item.id);
}

// ---- Layers

// Owns the host's array of layer items, which must be freed with a special function.
struct LayerItems {
  ZemLayerItem* data = nullptr;
  int count = 0;

  LayerItems() = default;
  // A copy would free the same array a second time.
  LayerItems(const LayerItems&) = delete;
  ~LayerItems() {
    if (data) ZemLayeritemarrayFree(&data);
  }
};

void addLayer(dtarnFile* job, const ZemLayer* item) {
  dtarnModel* model = job->model;
  char16_t wide[ZEM_NAME_SIZE] = {};
  if (ZemModelitemNameGet(item, wide) != 0) {
    dpgWarning(1, "Layer %d of %s has no name and is left out\n", item->id,
               model->fileName.c_str());
    return;
  }
  std::string name = dtarnNarrow(wide);
  // The name is replaced before it is used for the layer and for the file's skip names, so both
  // know the layer as "Hidden Items".
  if (name == ".BLACK_HOLE") name = "Hidden Items";
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER, "Got Tarn Layer: %s\n", name.c_str());

  LayerItems items;
  const int populated = ZemLayerItemsPopulate(item, &items.data, &items.count);
  if (populated != 0 && populated != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "What is on layer %s of %s isn't known: the layer is left out\n", name.c_str(),
               model->fileName.c_str());
  }
  // A layer without items returns before anything is appended, so it gets no index and doesn't
  // affect the skip names.
  if (populated != 0 || !items.data || items.count <= 0) return;

  int status = ZEM_LAYER_SHOWN;
  const int failure = ZemLayerDisplaystatusGet(item, &status);
  const bool isKnown = failure == 0;
  if (!isKnown && failure != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "Layer %s of %s is shown: whether it's hidden isn't known (err = %d)\n",
               name.c_str(), model->fileName.c_str(), failure);
  }
  // A layer whose status can't be read counts as shown, so that a failure of the host doesn't hide
  // items. An isolated layer is shown too.
  const bool isShown = !isKnown || status == ZEM_LAYER_SHOWN || status == ZEM_LAYER_ISOLATED;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER, "    layer is %s\n",
             isShown ? "Visible" : "Invisible");
  // The layer has to be appended before its items are added, because they are assigned to
  // whichever layer is last. Nothing appends another layer until this function ends, so the
  // reference stays valid.
  dtarnLayer& layer = model->layers.emplace_back();
  layer.name = dpgStringShare(name.c_str());
  layer.flags = isShown ? DTARN_LAYER_SHOWN : 0;
  if (job->convLayerState && isKnown) {
    // The comparison must come before the call that sets the new state. The flag marks the layers
    // that really changed the file's state, and only those are undone by dtarnModelForgetLayers. A
    // layer with an unknown status leaves the file's state alone.
    if (dvfFileNameNotSkipped(job->file, layer.name) != isShown) {
      layer.flags |= DTARN_LAYER_SKIP_CHANGED;
    }
    dvfFileSetSkipName(job->file, layer.name, isShown);
  }
  const LayerContent content = {model};
  for (int i = 0; i < items.count; i++) addItem(content, items.data[i], isShown);
}

int dtarnModelLayerVisitAction(const ZemLayer* layer, int, void* data) {
  return dtarnVisitAnswer([=] { addLayer(static_cast<dtarnFile*>(data), layer); });
}

// ---- Detail options

bool getOption(const dtarnModel* model, const char16_t* option, std::string* value) {
  // `value` is written only on success, so after a failure it keeps what it had.
  char16_t line[ZEM_LINE_SIZE] = {};
  if (ZemMdlDetailOptionGet(model->model, option, line) != 0) return false;
  *value = dtarnNarrow(line);
  return true;
}

double getNumber(const dtarnModel* model, const char16_t* option, double defaultValue) {
  std::string value;
  return getOption(model, option, &value) ? atof(value.c_str()) : defaultValue;
}

// Returns the index of the first of the `names` that begins with `value`, or -1 if there is none.
// Upper and lower case don't matter. For an empty value the result is 0.
int findName(const std::string& value, std::initializer_list<const char*> names) {
  int index = 0;
  for (const char* name : names) {
    // Only as many characters as `value` has are compared, so "op" finds "OPEN". A value that is
    // longer than a name can't match it, because the comparison then reaches the end of the name.
    if (dpgStrnicmp(value.c_str(), name, value.size()) == 0) return index;
    index++;
  }
  return -1;
}

}  // namespace

int dtarnModelConvertLayers(dtarnFile* job) {
  dtarnModel* model = job->model;
  if (!model->model || model->unplaced) return 0;
  if (dtarnAttributeFlags(job, DTARN_ATTR_LAYER) == 0 && job->convInvisibleLayer) {
    // The output won't contain the layers, so they needn't be read. The exception is a part in an
    // older format, which may show items that the layers hide: dtarnFileTakesItem needs the layers
    // to print a warning about that.
    if (model->modelType == ZEM_MDL_PART && dtarnFileShowsHiddenLayers(job)) {
      // The status isn't examined, because in this case the layers serve only for a warning.
      ZemMdlLayerVisit(model->model, dtarnModelLayerVisitAction, nullptr, job);
    }
    return 0;
  }
  const int status = ZemMdlLayerVisit(model->model, dtarnModelLayerVisitAction, nullptr, job);
  if (dtarnVisitIsBroken(model, "layers", status)) {
    return dpgError(56271, 2, "ZemMdlLayerVisit returned a general error\n");
  }
  ZemModelitem solid = {};
  int hidden = 0;
  // The model counts as hidden only if both calls succeed and the host reports exactly 1. A
  // failure leaves it visible.
  model->modelHidden = ZemModelitemInit(model->model, -1, ZEM_ITEM_SOLID_GEOMETRY, &solid) == 0 &&
                       ZemModelitemIsHidden(&solid, &hidden) == 0 && hidden == 1;
  return 0;
}

// The result refers to the list inside the table and isn't a copy, so it must not be kept while
// dtarnModelPutOnLayer may add to the same item. An item without layers gives an empty span.
std::span<const uint32_t> dtarnLayersOf(const dtarnModel* model, int32_t type, int32_t id) {
  const auto found = model->layersOfItems.find(keyOf(type, id));
  if (found == model->layersOfItems.end()) return {};
  return found->second;
}

// Needs at least one layer in the model, since the index of the last one is the size minus 1.
// Layers are only appended while items are added, so each item's list is ascending and a look at
// its end is enough to prevent duplicates. If an item lies on layer 2 both directly and through a
// group, its list {0, 2} stays as it is.
void dtarnModelPutOnLayer(dtarnModel* model, int32_t type, int32_t id) {
  const auto last = static_cast<uint32_t>(model->layers.size() - 1);
  std::vector<uint32_t>& layers = model->layersOfItems[keyOf(type, id)];
  if (layers.empty() || layers.back() != last) layers.push_back(last);
}

// One hidden layer is enough, even if the component also lies on shown ones. The search stops at
// the hidden layer with the highest index.
bool dtarnComponentIsOnHiddenLayer(const dtarnModel* assembly, int32_t featureId) {
  for (const uint32_t i : layersOfComponent(assembly, featureId)) {
    const dtarnLayer& layer = assembly->layers[i];
    if (layer.flags & DTARN_LAYER_SHOWN) continue;
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_LAYER, "Got model layer: %d %d %s\n",
               static_cast<int>(i), layer.flags, layer.name);
    return true;
  }
  return false;
}

void dtarnComponentSetLayers(dtarnFile* job, int32_t featureId) {
  // The values of the component that was handled before would otherwise remain and mix with the
  // new ones.
  dvfFileDeleteAttributeValue(job->file, job->attributes[DTARN_ATTR_LAYER]);
  for (const uint32_t i : layersOfComponent(job->model, featureId)) {
    dvfFileAddAttributeValue(job->file, job->attributes[DTARN_ATTR_LAYER],
                             job->model->layers[i].name);
  }
}

void dtarnModelForgetLayers(dtarnFile* job, const dtarnModel* component) {
  // Goes backwards because two layers can have the same name. Suppose a shown name is hidden by
  // layer 0 and shown again by layer 1. Undoing layer 1 hides it and undoing layer 0 then shows
  // it, as at the start, whereas the opposite order would leave it hidden.
  for (size_t i = component->layers.size(); i-- > 0;) {
    const dtarnLayer& layer = component->layers[i];
    if (!(layer.flags & DTARN_LAYER_SKIP_CHANGED)) continue;
    // A flagged layer had found the opposite of its own state in the file, so the negation
    // restores the earlier state without a stored copy.
    dvfFileSetSkipName(job->file, layer.name, !(layer.flags & DTARN_LAYER_SHOWN));
  }
}

void dtarnModelGetDetailOptions(dtarnFile* job) {
  dtarnModel* model = job->model;
  std::string value;
  const int style =
      getOption(model, u"arrow_style", &value) ? findName(value, {"CLOSED", "OPEN", "FILLED"}) : 0;
  // A missing option and "CLOSED" both give 0, and the -1 for an unknown style is turned into 0 as
  // well. "OPEN" gives 1 and "FILLED" gives 2.
  model->arrowStyle = style > 0 ? style : 0;
  // The defaults of the ratios apply only if the host can't supply the option.
  model->arrowLengthRatio = getNumber(model, u"arrow_length_ratio", 0.6);
  model->arrowWidthRatio = getNumber(model, u"arrow_width_ratio", 0.1998);
  model->dotDiameterRatio = getNumber(model, u"dot_diameter_ratio", 0.1998);
}
