
/*
 * Turns the "datums" of a model file into Datum records and items, and answers the plug-in's
 * questions from them. readDatums comes first and appends each record to a list whose positions
 * are the indexes of the ZEM_ITEM_DATUM items. readDatumTags comes second, once the annotations
 * exist, and adds the layer items, the boxes and the tags. Planes and curves keep their form
 * elsewhere, as a face of the model and as a free curve. For axes, points and coordinate systems
 * the handle is the address of the record, which the functions at the end cast back.
 */
#include "host/standin/datums.h"
#include "host/standin/geometry/placement.h"

#include <deque>
#include <unordered_map>

#include "host/standin/curves.h"
#include "host/standin/geometry_data.h"
#include "host/standin/reference.h"

using namespace host;

namespace {

// The datums of a model: planes, axes, points, coordinate systems and curves that are no part of a
// solid. They never move in memory, since their addresses are handles.
struct Datums {
  // Only ever appended to: the position is stored as the index of the datum's item, and `of`
  // points into it.
  std::deque<Datum> list;
  std::unordered_map<int, std::vector<const Datum*>> of;  // by the id of the feature
};

// Ties the key that gives a datum away to the type of its item and to the type of the feature that
// is made when the entry names none.
struct Kind {
  const char* key;
  int type;
  int featureType;
};
constexpr Kind kPlane = {"plane", ZEM_ITEM_SURFACE, ZEM_FEAT_DATUM_PLANE};
// Not in the table below, because a curve is recognized by the keys of its form or by "composite",
// not by a key "curve".
constexpr Kind kCurve = {"curve", ZEM_ITEM_CURVE, ZEM_FEAT_CURVE};
constexpr Kind kKinds[] = {kPlane,
                           {"axis", ZEM_ITEM_AXIS, ZEM_FEAT_DATUM_AXIS},
                           {"point", ZEM_ITEM_POINT, ZEM_FEAT_DATUM_POINT},
                           {"csys", ZEM_ITEM_CSYS, ZEM_FEAT_CSYS}};

const Kind& kindOf(const JsonObject& json) {
  // The first key in the order of the table decides, so an entry with both "axis" and "point" is
  // an axis.
  for (const Kind& kind : kKinds) {
    if (json.has(kind.key)) return kind;
  }
  if (hasCurve(json) || json.has("composite")) return kCurve;
  json.fail("id", "belongs to a datum without a form: its keys are " + json.keys());
}

// Adds a datum plane, which the plug-in sees as a face that belongs to no solid. One corner of the
// face is the origin of its frame.
void addPlane(JsonObject& json, int id, Model* model) {
  const auto size = json.get<Parameters>("plane");
  if (!(size[0] > 0 && size[1] > 0)) json.fail("plane", "has no size");
  Surface surface;
  surface.frame = readFrame(json);
  Face face = {model, id, nullptr};
  // The face runs from 0 to the given size in both parameters of the surface, so "plane": [40, 20]
  // covers 0 to 40 and 0 to 20.
  face.exact = std::make_shared<ExactFace>(coverRange(surface, {0, 0}, size, false));
  // Gives each plane a body number of its own, made from its id.
  face.body = -id;
  // The size before the push is the index of the new face. It replaces the index that readDatum
  // copied into this item, which counts in the list of datums instead.
  model->items[ZEM_ITEM_SURFACE][id].index = model->faces.size();
  model->faces.push_back(std::move(face));
}

Datum readDatum(JsonObject& json, Model* model) {
  const Kind& kind = kindOf(json);
  Datum datum = {kind.type, 0, 0};
  const bool hasFeature = json.has("feature");
  if (!hasFeature) datum.feature = addFeature(json, kind.featureType, model).id;
  // The present length of the list becomes the index of the item, so the caller must append the
  // datum before it reads the next one.
  datum.id = addItem(json, ZEM_ITEM_DATUM, model->record<Datums>().list.size(), model);
  Item& item = model->items[ZEM_ITEM_DATUM][datum.id];
  // With the key "feature" the id comes from the item that addItem made. Without it, the id of the
  // new feature goes into the item instead.
  if (hasFeature) datum.feature = item.feature;
  item.feature = datum.feature;
  // Comes after the feature has been set, so that the copy under the datum's own type has it too,
  // and before addPlane, which changes that copy.
  model->items[datum.type].emplace(datum.id, item);
  if (datum.type == ZEM_ITEM_SURFACE) {
    addPlane(json, datum.id, model);
  } else if (datum.type == ZEM_ITEM_CURVE) {
    addCurve(json, datum.id, model);
  } else if (datum.type == ZEM_ITEM_AXIS) {
    datum.ends = json.get<std::array<Point, 2>>("axis");
    if (datum.ends[0] == datum.ends[1]) json.fail("axis", "has no direction");
  } else if (datum.type == ZEM_ITEM_POINT) {
    datum.ends[0] = json.get<Point>("point");
  } else {
    // The key only marks the entry as a coordinate system. Where it lies is read from the keys of
    // a placement.
    if (!json.get<bool>("csys")) json.fail("csys", "must be true");
    datum.placement = readPlacement(json);
  }
  return datum;
}

Datum* find(Model* model, int id) {
  const Item* item = model->findItem(ZEM_ITEM_DATUM, id);
  return item ? &model->record<Datums>().list[item->index] : nullptr;
}

template <class Handle>
ZemStatus init(ZemMdl model, int id, int type, Handle* handle) {
  const Datum* datum = findDatum(modelOf(model), id);
  // Datums of all types share one table of ids, so the type has to be compared as well. Asking for
  // an axis with the id of a point finds nothing.
  if (!datum || datum->type != type) return ZEM_TK_E_NOT_FOUND;
  *handle = handleTo<Handle>(*datum);
  return ZEM_TK_NO_ERROR;
}

template <class Handle>
const Datum& datumOf(Handle handle) {
  return *reinterpret_cast<const Datum*>(handle);
}

}  // namespace

int host::layerTypeOf(const Datum& datum) {
  switch (datum.type) {
    case ZEM_ITEM_SURFACE:
      return ZEM_ITEM_DATUM;
    case ZEM_ITEM_POINT:
      return ZEM_ITEM_POINT;
    default:
      return ZEM_ITEM_CURVE;
  }
}

const Datum* host::findDatum(Model* model, int id) { return find(model, id); }

void host::readDatums(JsonObject& json, Model* model) {
  json.forEach("datums", [&](JsonObject& item) {
    const Datum datum = readDatum(item, model);
    Datums& datums = model->record<Datums>();
    datums.list.push_back(datum);
    // The pointer is taken from the list and not from the local copy, which is gone after this
    // step.
    datums.of[datum.feature].push_back(&datums.list.back());
  });
}

// Completes the datums after the annotations have been read, because some keys of datums refer to
// annotations. Also enters each datum a second time, under the item type that layers use for it. An
// axis isn't entered there if a curve with the same id already is.
void host::readDatumTags(JsonObject& json, Model* model) {
  for (const Datum& datum : model->record<Datums>().list) {
    // emplace keeps an entry that is already there, and this matters for planes. Their layer type
    // is ZEM_ITEM_DATUM, whose index counts in the list of datums, while the item copied here has
    // the index of a face.
    model->items[layerTypeOf(datum)].emplace(datum.id, *model->findItem(datum.type, datum.id));
  }
  json.forEach("datums", [&](JsonObject& item) {
    if (!item.has("boxed")) return;
    Datum* datum = find(model, item.get<int>("id"));
    datum->isBoxed = true;
    // "boxed" is either true or false, or a text that names the dimension to which the datum
    // belongs. Such a text also makes the datum boxed.
    if (!item.at("boxed").is_string()) {
      datum->isBoxed = item.get<bool>("boxed");
      return;
    }
    const auto text = item.get<std::string>("boxed");
    const Reference dimension = readReference(text, item, "boxed", *model);
    if (dimension.type != ZEM_ITEM_DIMENSION) item.fail("boxed", "names no dimension: " + text);
    datum->dimension = dimension.id;
  });
  // In the file the tag names its datum; here the link is turned round, so that the datum knows
  // its tag. References with a path, or to something other than a datum, are passed over.
  json.forEach("tags", [&](JsonObject& item) {
    if (!item.has("datum") || !item.at("datum").is_string()) return;
    const Reference on = readReference(item.get<std::string>("datum"), item, "datum", *model);
    if (on.type != ZEM_ITEM_DATUM || !on.path.empty()) return;
    find(model, on.id)->tag = item.get<int>("id");
  });
}

namespace serve {

int ZemFeatureGeomitemVisit(const ZemFeature* feature, int itemType, ZemItemAction action,
                            ZemItemFilter filter, void* data) {
  const auto* own = lookUp(modelOf(feature->owner)->record<Datums>().of, feature->id);
  // A feature without datums isn't an error; there is just nothing to show.
  if (!own) return ZEM_TK_NO_ERROR;
  for (const Datum* datum : *own) {
    if (datum->type != itemType) continue;
    const ZemModelitem item = {datum->type, datum->id, feature->owner};
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemFeatureGeomitemWithOptionsVisit(const ZemFeature* feature, int itemType, int,
                                       ZemItemAction action, ZemItemFilter filter, void* data) {
  return ZemFeatureGeomitemVisit(feature, itemType, action, filter, data);
}

int ZemAxisInit(ZemMdl model, int id, ZemAxis* axis) {
  return init(model, id, ZEM_ITEM_AXIS, axis);
}

int ZemAxisDataGet(ZemAxis axis, ZemGeomitemdata** data) {
  const std::array<Point, 2>& ends = datumOf(axis).ends;
  *data = handOutCurveItem(lineBetween(ends[0], ends[1]));
  return ZEM_TK_NO_ERROR;
}

int ZemGeomitemIsGtolref(const ZemModelitem* item, int* isReference, int* hasDimension,
                         ZemModelitem* dimension) {
  // Goes by the id alone. An item that is no datum gets 0 for both flags, and `dimension` is
  // written only when there is one.
  const Datum* datum = findDatum(modelOf(item->owner), item->id);
  *isReference = datum && datum->isBoxed;
  *hasDimension = datum && datum->dimension != 0;
  if (*hasDimension) *dimension = {ZEM_ITEM_DIMENSION, datum->dimension, item->owner};
  return ZEM_TK_NO_ERROR;
}

int ZemGeomitemSetdatumtagGet(const ZemModelitem* item, ZemModelitem* tag) {
  const Datum* datum = findDatum(modelOf(item->owner), item->id);
  if (!datum || datum->tag == 0) return ZEM_TK_E_NOT_FOUND;
  *tag = {ZEM_ITEM_SET_DATUM_TAG, datum->tag, item->owner};
  return ZEM_TK_NO_ERROR;
}

int ZemCsysInit(ZemMdl model, int id, ZemCsys* csys) {
  return init(model, id, ZEM_ITEM_CSYS, csys);
}

int ZemCsysDataGet(ZemCsys csys, ZemCsysdata* data) {
  // The rows of the placement are the three axes and then the origin.
  copyRows(datumOf(csys).placement, data->xAxis, data->yAxis, data->zAxis, data->origin);
  return ZEM_TK_NO_ERROR;
}

int ZemPointInit(ZemMdl model, int id, ZemPoint* point) {
  return init(model, id, ZEM_ITEM_POINT, point);
}

int ZemPointCoordGet(ZemPoint point, double* coordinates) {
  return answer(datumOf(point).ends[0], coordinates);
}

}  // namespace serve
