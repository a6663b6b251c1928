// Symbols: where they show their definitions in the model.

#include "host/standin/symbols.h"

#include <cmath>

#include "host/standin/geometry/vector.h"
#include "host/standin/units.h"

using namespace host;

namespace {

// Keeps the symbols of a model and answers questions about them. readSymbols stores the symbols
// from the JSON input in the model's SymbolInstances record, symbolOf finds one by the type and id
// of its annotation, and ZemDtlsyminstDataGet turns it into the handle that the ZemDtlsyminstdata
// functions take. instanceOf reads that handle as the address of a SymbolInstance, so it is good
// only while the symbol exists. Attachments and texts are handed out one by one and go back
// through ZemDtlattachFree and ZemDtlvartextFree.
const SymbolInstance& instanceOf(ZemDtlsyminstdata handle) {
  return *reinterpret_cast<const SymbolInstance*>(handle);
}

// ---- Places

bool isOnScreen(const SymbolInstance& symbol) {
  return symbol.place.plane && symbol.place.plane->type == ZEM_PLANE_SCREEN;
}

// Returns the matrix that converts the coordinates of the notes in a symbol's definition, which are
// in inches. It converts them to those of the screen for a symbol that is placed on the screen,
// otherwise to those of the model.
Matrix placementOf(const SymbolInstance& symbol) {
  const AnnotationPlane plane = symbol.place.plane ? *symbol.place.plane : AnnotationPlane();
  const double angle = symbol.angle * kPi / 180;
  // Turns the plane's axes by the angle within the plane. At 90 degrees the cosine is 0 and the
  // sine 1, so x becomes plane.y and y becomes the reverse of plane.x.
  const Point x = std::cos(angle) * plane.x + std::sin(angle) * plane.y;
  const Point y = std::cos(angle) * plane.y - std::sin(angle) * plane.x;
  Matrix matrix = frameOf(symbol.place.at, x, y);
  // Size of the model's length unit in inches, the unit of the notes. On the screen, a unit of the
  // definition counts as one of the 1000 units of the screen's width.
  const double unit = isOnScreen(symbol) ? 0.8 * lengthUnitOf(symbol.model).metres / 0.001
                                         : lengthUnitOf(symbol.model).metres / kInch;
  // In a model in millimetres, unit is 0.001 / 0.0254, about 0.0394, so a symbol of scale 1 gets
  // the factor 25.4: an inch of the definition covers 25.4 units of the model. On the screen, unit
  // is 0.8 for the same model and the factor 1.25.
  const double scale = symbol.scale / unit;
  // Scales the three axes only. The symbol's place, from element 12 on, must stay as it is, or the
  // symbol would move.
  for (int row = 0; row < 3; row++) {
    for (int i = 0; i < 3; i++) matrix[4 * row + i] *= scale;
  }
  return matrix;
}

// Returns the point near the symbol at which its leaders end, the lines that come from the model.
Point anchorOf(const SymbolInstance& symbol) {
  const auto& elbow = symbol.place.elbow;
  return elbow ? symbol.place.at + elbow->length * elbow->direction : symbol.place.at;
}

}  // namespace

ZemDtlattach host::handOutAttachment(const SymbolAttachment& attachment) {
  return reinterpret_cast<ZemDtlattach>(handOutOne(attachment));
}

SymbolInstance host::readSymbol(JsonObject& json, const Annotation& place, Model* model) {
  // The values must follow the order of the fields. The 1 and the 0 are scale and angle, which
  // serve as defaults for the reads below.
  SymbolInstance symbol = {model, nullptr, place, 1, 0, {}, {}, {}, {}, false};
  const auto definition = json.get<std::string>("definition");
  // Definitions must be in the model's record before its symbols are read. The symbol keeps a
  // pointer to the definition, which later code follows without a check, so an unknown name has to
  // end the reading here.
  symbol.definition = lookUp(model->record<SymbolDefinitions>().byName, definition);
  if (!symbol.definition) json.fail("definition", "names what isn't there: " + definition);
  symbol.scale = json.get("scale", symbol.scale);
  symbol.angle = json.get("angle", symbol.angle);
  symbol.isDatumTarget = json.get("target", false);
  symbol.color = readColor(json);
  if (json.has("on")) symbol.on = readPick(json, "on", *model);
  // The map sorts the texts by prompt, so ZemDtlsyminstdataVartextsCollect gives them in that
  // order, not in that of the input.
  for (const auto& [prompt, value] : json.get<std::map<std::string, std::string>>("texts", {})) {
    symbol.texts.emplace_back(prompt, value);
  }
  symbol.groups = json.get<std::vector<std::string>>("groups", {});
  for (const std::string& name : symbol.groups) {
    // ZemDtlsyminstSymgroupsCollect walks the definition's groups, so a misspelt name would go
    // unnoticed there.
    if (!findByName(symbol.definition->groups, name)) json.fail("groups", "name what isn't there");
  }
  return symbol;
}

SymbolInstance* host::symbolOf(const ZemModelitem* annotation) {
  return lookUp(modelOf(annotation->owner)->record<SymbolInstances>().all,
                {annotation->type, annotation->id});
}

void host::readSymbols(JsonObject& json, Model* model) {
  forEachAnnotation(json, "symbols", model, [&](JsonObject& item, const Annotation& annotation) {
    // If the type and id are taken, emplace keeps the symbol that is there. Adding to a std::map
    // doesn't move its other entries, so pointers to them stay valid.
    model->record<SymbolInstances>().all.emplace(std::pair(annotation.type, annotation.id),
                                                 readSymbol(item, annotation, model));
  });
}

namespace serve {

int ZemSolidDtlsyminstVisit(ZemMdl model, ZemItemAction action, ZemItemFilter filter, void* data) {
  for (const auto& [key, symbol] : modelOf(model)->record<SymbolInstances>().all) {
    // The record can also hold symbols of other types of annotation, which this visit leaves out.
    if (key.first != ZEM_ITEM_SYMBOL_INSTANCE) continue;
    const ZemModelitem item = {key.first, key.second, model};
    // The first result other than 0 ends the visit and becomes its result. The item lives for this
    // round of the loop only, so an action that needs it later must copy it.
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemDatumTargetIsLegacy(const ZemModelitem*, int* flag) { return answer(false, flag); }

int ZemDtlsyminstIsDatumTarget(const ZemModelitem* item, int* flag) {
  const SymbolInstance* symbol = symbolOf(item);
  return symbol ? answer(symbol->isDatumTarget, flag) : ZEM_TK_BAD_INPUTS;
}

// ---- An instance

int ZemDtlsyminstDataGet(const ZemModelitem* item, int, ZemDtlsyminstdata* data) {
  const SymbolInstance* symbol = symbolOf(item);
  if (!symbol) return ZEM_TK_BAD_INPUTS;
  *data = handleTo<ZemDtlsyminstdata>(*symbol);
  return ZEM_TK_NO_ERROR;
}

int ZemDtlsyminstdataPlaneGet(ZemDtlsyminstdata data, ZemAnnotationPlane* plane) {
  *plane = itemOf(instanceOf(data).model, instanceOf(data).place.plane);
  return ZEM_TK_NO_ERROR;
}

int ZemDtlsyminstdataDefGet(ZemDtlsyminstdata data, ZemModelitem* definition) {
  *definition = {kSymbolDefinition, instanceOf(data).definition->id,
                 handleOf(instanceOf(data).model)};
  return ZEM_TK_NO_ERROR;
}

int ZemDtlsyminstdataTransformGet(ZemDtlsyminstdata data, double* matrix) {
  return answer(placementOf(instanceOf(data)), matrix);
}

int ZemDtlsyminstdataAttachtypeGet(ZemDtlsyminstdata data, int* type) {
  // Index 0 is a valid rim, the first entity, so only a negative index means that leaders end
  // freely.
  return answer(instanceOf(data).definition->rim >= 0 ? ZEM_ATTACH_ON_CURVE : ZEM_ATTACH_FREE,
                type);
}

int ZemDtlsyminstdataAttachmentGet(ZemDtlsyminstdata data, ZemDtlattach* attachment) {
  const SymbolInstance& symbol = instanceOf(data);
  // Starts as a free attachment at the anchor. A symbol that sits on an item changes the type and
  // adds the selection, but the location stays the anchor.
  SymbolAttachment result = {ZEM_ATTACH_FREE, anchorOf(symbol), {}, 0};
  if (symbol.on) {
    result.type = ZEM_ATTACH_PARAMETRIC;
    result.selection = selectionOf(symbol.model, *symbol.on);
  }
  *attachment = handOutAttachment(result);
  return ZEM_TK_NO_ERROR;
}

int ZemDtlsyminstdataLeadersCollect(ZemDtlsyminstdata data, ZemDtlattach** leaders) {
  const SymbolInstance& symbol = instanceOf(data);
  if (symbol.place.leaders.empty()) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemDtlattach> handles;
  for (const NoteLeader& leader : symbol.place.leaders) {
    // The location is the point in the model to which the leader leads, not the anchor near the
    // symbol.
    handles.push_back(handOutAttachment({ZEM_ATTACH_PARAMETRIC, leader.to.point,
                                         selectionOf(symbol.model, leader.to), leader.arrow}));
  }
  *leaders = handOut(handles);
  return ZEM_TK_NO_ERROR;
}

int ZemDtlsyminstdataElbowlengthGet(ZemDtlsyminstdata data, double* length) {
  const Annotation& place = instanceOf(data).place;
  // The length gets a sign from the plane's x axis, made a unit vector so that its own length
  // doesn't count. An elbow of length 2 that runs against x gives -2 * -1 = 2, one that runs along
  // x gives -2, and one at right angles to x gives 0.
  const Point x = place.plane ? unit(place.plane->x) : Point{1, 0, 0};
  *length = place.elbow ? -place.elbow->length * dot(place.elbow->direction, x) : 0;
  return ZEM_TK_NO_ERROR;
}

int ZemDtlsyminstdataScaledheightGet(ZemDtlsyminstdata data, double* height) {
  *height = instanceOf(data).scale * instanceOf(data).definition->height;
  return ZEM_TK_NO_ERROR;
}

int ZemDtlsyminstdataColorGet(ZemDtlsyminstdata data, ZemColor* color) {
  return answerIf(instanceOf(data).color, color);
}

int ZemDtlsyminstdataVartextsCollect(ZemDtlsyminstdata data, ZemDtlvartext** texts) {
  if (instanceOf(data).texts.empty()) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemDtlvartext> handles;
  for (const auto& text : instanceOf(data).texts) {
    // The handle leads to a pointer to the symbol's own pair. The loop must therefore take each
    // text by reference, since a copy would be gone after its round.
    handles.push_back(reinterpret_cast<ZemDtlvartext>(handOutOne(&text)));
  }
  *texts = handOut(handles);
  return ZEM_TK_NO_ERROR;
}

int ZemDtlvartextDataGet(ZemDtlvartext handle, char16_t** prompt, char16_t** value) {
  const auto& [name, text] =
      **reinterpret_cast<const std::pair<std::string, std::string>**>(handle);
  *prompt = handOutWide(name);
  *value = handOutWide(text);
  return ZEM_TK_NO_ERROR;
}

int ZemDtlvartextFree(ZemDtlvartext text) {
  // Gives back the pointer only; the prompt and value remain in the symbol.
  giveBack(text);
  return ZEM_TK_NO_ERROR;
}

int ZemDtlsyminstSymgroupsCollect(const ZemModelitem* item, int which, ZemModelitem** groups) {
  const SymbolInstance* symbol = symbolOf(item);
  if (!symbol) return ZEM_TK_BAD_INPUTS;
  std::vector<ZemModelitem> found;
  for (const SymbolGroup& group : symbol->definition->groups) {
    const bool isActive =
        std::find(symbol->groups.begin(), symbol->groups.end(), group.name) != symbol->groups.end();
    // Any value of `which` other than ZEM_GROUPS_ACTIVE asks for the hidden groups. If the
    // definition has A, B and C and the symbol shows B, the active ones are B and the others A and
    // C.
    if (isActive == (which == ZEM_GROUPS_ACTIVE))
      found.push_back({kSymbolGroup, group.id, item->owner});
  }
  *groups = handOut(found);
  return ZEM_TK_NO_ERROR;
}

// ---- Attachments

int ZemDtlattachGet(ZemDtlattach handle, int* type, ZemView* view, double* location,
                    ZemSelection* selection) {
  // The selection is taken from inside the attachment, so it must not be used after
  // ZemDtlattachFree.
  SymbolAttachment& attachment = *reinterpret_cast<SymbolAttachment*>(handle);
  *view = nullptr;
  *selection = attachment.selection ? handleOf(&*attachment.selection) : nullptr;
  answer(attachment.location, location);
  return answer(attachment.type, type);
}

int ZemDtlattachArrowtypeGet(ZemDtlattach handle, int* type) {
  return answer(reinterpret_cast<const SymbolAttachment*>(handle)->arrow, type);
}

int ZemDtlattachFree(ZemDtlattach attachment) {
  giveBack(attachment);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
