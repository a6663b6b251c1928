// Layers: the items on them, and whether these are shown.

#include "host/standin/layers.h"

#include <set>
#include <tuple>

#include "host/standin/annotations.h"
#include "host/standin/datums.h"
#include "host/standin/states.h"

using namespace host;

namespace {

constexpr std::pair<const char*, int> kStatuses[] = {{"shown", 1}, {"isolated", 2}, {"hidden", 3}};

// Converts a reference to an item on a layer into the record that the plug-in gets. A component of
// the model itself is given by its id alone. For a component deeper in the assembly, the record
// also has the path to the assembly that contains it.
ZemLayerItem layerItemOf(const Reference& reference, Model* model) {
  ZemLayerItem item = {reference.type, reference.id, 0, {handleOf(model)}};
  Path path = reference.path;
  const Datum* datum =
      reference.type == ZEM_ITEM_DATUM && path.empty() ? findDatum(model, reference.id) : nullptr;
  if (datum) item.type = layerTypeOf(*datum);
  if (reference.type == ZEM_ITEM_COMPONENT_PATH) {
    item.id = path.back();
    path.pop_back();
    if (path.empty()) item.type = ZEM_ITEM_PART;
  }
  if (!path.empty()) {
    item.hasPath = 1;
    item.path = pathOf(model, path);
  }
  return item;
}

const Layer* layerOf(const ZemLayer* item) {
  return findById(modelOf(item->owner)->record<Layers>().layers, item->id);
}

// Identifies an item on a layer by its type, its id and the path to its component. A component can
// be listed under several item types. Its type is always ZEM_ITEM_FEATURE here, so that the same
// component has the same key.
using Key = std::tuple<int, int, Path>;

Key keyOf(const ZemLayerItem& item) {
  const bool isComponent = item.type == ZEM_ITEM_PART || item.type == ZEM_ITEM_COMPONENT_PATH;
  return {isComponent ? int{ZEM_ITEM_FEATURE} : item.type, item.id,
          item.hasPath ? idsOf(item.path) : Path()};
}

struct HiddenItems {
  std::set<Key> keys;
  bool isKnown = false;  // true after the first search
};

const std::set<Key>& hiddenItems(Model* model) {
  HiddenItems& hidden = model->record<HiddenItems>();
  if (hidden.isKnown) return hidden.keys;
  for (const Layer& layer : model->record<Layers>().layers) {
    if (layer.status == 1 || layer.status == 2) continue;
    for (const Reference& item : layer.items) hidden.keys.insert(keyOf(layerItemOf(item, model)));
  }
  hidden.isKnown = true;
  return hidden.keys;
}

}  // namespace

void host::readLayers(JsonObject& json, Model* model) {
  std::vector<Layer>& layers = model->record<Layers>().layers;
  json.forEach("layers", [&](JsonObject& item) {
    Layer layer;
    layer.id = addItem(item, ZEM_ITEM_LAYER, layers.size(), model);
    layer.name = item.get<std::string>("name");
    if (item.has("status")) layer.status = readCode(item, "status", kStatuses);
    layer.items = readReferences(item, "items", *model);
    layers.push_back(std::move(layer));
  });
}

namespace serve {

int ZemMdlLayerVisit(ZemMdl model, ZemItemAction action, ZemItemFilter filter, void* data) {
  for (const Layer& layer : modelOf(model)->record<Layers>().layers) {
    const ZemLayer item = {ZEM_ITEM_LAYER, layer.id, model};
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemLayerItemsPopulate(const ZemLayer* item, ZemLayerItem** items, int* count) {
  const Layer* layer = layerOf(item);
  if (!layer) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemLayerItem> list;
  for (const Reference& reference : layer->items) {
    list.push_back(layerItemOf(reference, modelOf(item->owner)));
  }
  *items = handOut(list);
  *count = static_cast<int>(list.size());
  return ZEM_TK_NO_ERROR;
}

int ZemLayeritemarrayFree(ZemLayerItem** items) {
  giveBack(*items);
  *items = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemLayerDisplaystatusGet(const ZemLayer* item, int* status) {
  const Layer* layer = layerOf(item);
  return layer ? answer(layer->status, status) : ZEM_TK_E_NOT_FOUND;
}

int ZemLayerItemInit(int type, int id, ZemMdl owner, ZemLayerItem* item) {
  *item = {type, id, 0, {owner}};
  return ZEM_TK_NO_ERROR;
}

// Gives 0 for an item on a hidden layer, otherwise 1.
int ZemLayeritemStatusGet(const ZemLayerItem* item, const void*, int* status) {
  Model* model = modelOf(item->hasPath ? item->path.owner : item->owner);
  return answer(!hiddenItems(model).contains(keyOf(*item)), status);
}

}  // namespace serve
