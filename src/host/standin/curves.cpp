// Reads the list "curves" of a model file, and answers the plug-in's questions about curves, also
// about those that are datums (reference geometry).

#include "host/standin/curves.h"

#include <unordered_set>

#include "host/standin/appearances.h"
#include "host/standin/geometry_data.h"
#include "host/standin/serve.h"

using namespace host;

namespace {

// A handle is the address of a FreeCurve in the model's record, so it must be one that findCurve
// returned, and not null.
const FreeCurve& curveOf(ZemCurve handle) { return *reinterpret_cast<const FreeCurve*>(handle); }

// Having members is what marks a composite. This is enough because addCurve refuses a composite
// with an empty list.
bool isComposite(const FreeCurve& curve) { return !curve.members.empty(); }

// Checks the composite curves of a model, which consist of other curves, their members. Fails when
// a member doesn't exist, or when a curve contains itself.
void checkMembers(JsonObject& json, Model* model) {
  const FreeCurves& curves = model->record<FreeCurves>();
  for (const FreeCurve& curve : curves.all) {
    const auto fail = [&](int member, const char* problem) {
      json.fail("curves", "have a composite, " + std::to_string(curve.id) + ", with the member " +
                              std::to_string(member) + ", which " + problem);
    };
    // Walks down through members of members, with the ids still to be checked in `open`. If curve
    // 7 has the members 3 and 4, and 4 has the member 7, then 4 is taken first, 7 is put in its
    // place, and taking that 7 reports the loop.
    std::vector<int> open = curve.members;
    std::unordered_set<int> seen;
    while (!open.empty()) {
      const int id = open.back();
      open.pop_back();
      const auto* member = lookUp(curves.byId, id);
      if (!member) fail(id, "isn't there");
      if (id == curve.id) fail(id, "is itself");
      // Without this the walk wouldn't end on a loop that leaves out the curve itself. With 1 made
      // of 2, 2 of 3 and 3 of 2, the walk from 1 stops at the second 2, and the walk from 2
      // reports the loop.
      if (!seen.insert(id).second) continue;
      open.insert(open.end(), (*member)->members.begin(), (*member)->members.end());
    }
  }
}

}  // namespace

void host::addCurve(JsonObject& json, int id, Model* model) {
  FreeCurves& curves = model->record<FreeCurves>();
  // Adding at the end of a deque leaves the other curves where they are, so the pointers in byId
  // and the handles stay valid.
  FreeCurve& curve = curves.all.emplace_back();
  curve.model = model;
  curve.id = id;
  if (json.has("composite")) {
    curve.members = json.get<std::vector<int>>("composite");
    if (curve.members.empty()) json.fail("composite", "names no curves");
  } else if (hasCurve(json)) {
    curve.curve = readCurve(json);
  } else {
    json.fail("id", "belongs to a curve without a form: its keys are " + json.keys());
  }
  if (json.has("colour")) curve.color = readColor(json, "colour");
  curves.byId[id] = &curve;
}

ZemCurve host::findCurve(Model* model, int id) {
  const auto* found = lookUp(model->record<FreeCurves>().byId, id);
  return found ? handleTo<ZemCurve>(**found) : nullptr;
}

void host::readCurves(JsonObject& json, Model* model) {
  json.forEach("curves", [&](JsonObject& item) {
    addCurve(item, addItem(item, ZEM_ITEM_CURVE, 0, model), model);
  });
  // Waits until the whole list has been read, because a composite may name curves that come after
  // it.
  checkMembers(json, model);
}

namespace serve {

int ZemCurveInit(ZemMdl model, int id, ZemCurve* curve) {
  *curve = findCurve(modelOf(model), id);
  return *curve ? ZEM_TK_NO_ERROR : ZEM_TK_E_NOT_FOUND;
}

int ZemCurveIdGet(ZemCurve curve, int* id) { return answer(curveOf(curve).id, id); }

int ZemCurveToGeomitem(ZemMdl model, ZemCurve curve, ZemModelitem* item) {
  *item = {ZEM_ITEM_CURVE, curveOf(curve).id, model};
  return ZEM_TK_NO_ERROR;
}

int ZemCurveTypeGet(ZemCurve curve, int* type) {
  // A composite leaves its own `curve` unset, so its type has to be told from the members.
  return answer(isComposite(curveOf(curve)) ? ZEM_CURVE_COMPOSITE : curveOf(curve).curve.type,
                type);
}

int ZemCurveCompVisit(ZemCurve curve, ZemCurveAction action, ZemCurveFilter filter, void* data) {
  // Shows the direct members in the order of the file. A member that is a composite is shown as
  // one curve, not taken apart. The first result other than 0 ends the visit and is returned.
  for (int id : curveOf(curve).members) {
    if (int result = show(findCurve(curveOf(curve).model, id), action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemCurveDataGet(ZemCurve curve, ZemGeomitemdata** data) {
  if (isComposite(curveOf(curve))) return ZEM_TK_INVALID_TYPE;
  *data = handOutCurveItem(curveOf(curve).curve);
  return ZEM_TK_NO_ERROR;
}

int ZemCurveToNURBS(ZemCurve curve, ZemCurvedata** data) {
  // A composite has no form of its own that could be converted.
  if (isComposite(curveOf(curve))) return ZEM_TK_INVALID_TYPE;
  *data = handOutCurve(asSpline(curveOf(curve).curve));
  return ZEM_TK_NO_ERROR;
}

int ZemCurvedataFree(ZemCurvedata* data) {
  giveBackCurve(data);
  return ZEM_TK_NO_ERROR;
}

int ZemCurveColorGet(ZemCurve curve, ZemColor* color) {
  const std::optional<Color>& own = curveOf(curve).color;
  // A curve has a color only if its entry has the key "colour"; otherwise `color` isn't touched.
  if (!own) return ZEM_TK_E_NOT_FOUND;
  color->method = 2;
  return answer(*own, color->rgb);
}

}  // namespace serve
