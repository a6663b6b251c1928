// Symbol definitions: curves and notes in a plane of their own.

#include "host/standin/geometry/curve.h"
#include "host/standin/geometry/placement.h"
#include "host/standin/geometry/vector.h"
#include "host/standin/geometry_data.h"
#include "host/standin/symbols.h"
#include "host/standin/units.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

// ---- Keys

// Converts a curve into the record for the plug-in, which can read it as long as the symbol's
// definition exists.
std::shared_ptr<ZemCurvedata> keepCurve(const Curve& curve) {
  // The returned pointer calls giveBackCurve when its last copy goes, so copies of an entity share
  // one record. The arrays of a B-spline are passed to `keep` one by one, and its weights may be
  // null.
  ZemCurvedata* data = handOutCurve(curve);
  if (data->type == ZEM_CURVE_B_SPLINE) {
    keep(data->bspline.knots);
    keep(data->bspline.points);
    if (data->bspline.weights) keep(data->bspline.weights);
  }
  keep(data);
  return {data, giveBackCurve};
}

// Reads an entity in one of three forms: a curve, a polygon or, without either, a bare type code
// with the rest of the record zero. All three set `entity.curve`, which ZemDtlentitydataCurveGet
// passes on.
SymbolEntity readEntity(JsonObject& json) {
  SymbolEntity entity = {json.get<int>("id"), nullptr, {}, readColor(json)};
  if (hasCurve(json)) {
    entity.curve = keepCurve(readCurve(json));
    return entity;
  }
  entity.curve = std::make_shared<ZemCurvedata>();
  if (!json.has("polygon")) {
    entity.curve->type = json.get<int>("type");
    return entity;
  }
  for (const auto& point : json.get<std::vector<std::vector<double>>>("polygon")) {
    entity.polygon.push_back(readPoint(json, "polygon", point));
  }
  entity.curve->type = ZEM_CURVE_POLYGON;
  // The record refers to the entity's own points. It is filled in after the last one was added,
  // because a growing vector moves its elements. The cast needs Point to have the same layout as
  // ZemPoint3d.
  entity.curve->polygon = {reinterpret_cast<ZemPoint3d*>(entity.polygon.data()),
                           static_cast<int>(entity.polygon.size())};
  return entity;
}

// `inches` is the length of the model's unit in inches, by which places and heights are
// multiplied. For millimetres it is about 0.0394, so a height of 5 becomes about 0.197.
SymbolNote readNote(JsonObject& json, double inches) {
  static constexpr std::pair<const char*, int> kWords[] = {
      {"left", ZEM_DTLNOTE_LEFT}, {"centre", ZEM_DTLNOTE_CENTRE}, {"right", ZEM_DTLNOTE_RIGHT}};
  SymbolNote note = {json.get<int>("id"), {}, 0, {}, readColor(json)};
  note.at = inches * readPoint(json, "at", json.get<std::vector<double>>("at", {0, 0}));
  const double height = inches * json.get("height", 0.0);
  if (json.has("justify")) note.justification = readCode(json, "justify", kWords);
  for (const auto& line : json.at("lines")) {
    SymbolLine& texts = note.lines.emplace_back();
    // A line is a text or a list of texts, and a single text is treated as a list of one. For
    // ["A", ["B", "C"]], the first line has one text and the second has two.
    for (const auto& text : line.is_array() ? line : nlohmann::json::array({line})) {
      if (!text.is_string()) json.fail("lines", "hold something else than texts");
      texts.push_back({text.get<std::string>(), height});
    }
  }
  return note;
}

SymbolGroup readGroup(const std::string& name, const std::vector<int>& ids,
                      const SymbolDefinition& definition, Model* model) {
  // The number counts on through all definitions of the model. ZemDtlsymgroupDataGet relies on
  // this, since it looks for a group by its id alone.
  SymbolGroup group = {model->record<SymbolDefinitions>().groupCount++, name, {}};
  for (int id : ids) {
    // The file doesn't say what kind of item an id means. One that no note of the definition has
    // is taken as a curve's.
    const int type = findById(definition.notes, id) ? ZEM_ITEM_NOTE : ZEM_ITEM_CURVE;
    group.items.push_back({type, id, handleOf(model)});
  }
  return group;
}

SymbolDefinition readDefinition(JsonObject& json, Model* model) {
  SymbolDefinition definition = {};
  definition.id = addItem(json, kSymbolDefinition, 0, model);
  definition.path = json.get<std::string>("path", "");
  definition.height = readSize(json, "height");
  definition.heightType = json.get("heighttype", int{ZEM_SYMBOL_HEIGHT_FIXED});
  // The id of the entity to which the symbol attaches, or -1 for none.
  definition.rim = json.get("rim", -1);
  json.forEach("entities",
               [&](JsonObject& item) { definition.entities.push_back(readEntity(item)); });
  json.forEach("notes", [&](JsonObject& item) {
    definition.notes.push_back(readNote(item, lengthUnitOf(model).metres / kInch));
  });
  // The map sorts the groups by name, so they are numbered in that order and not in the file's.
  // This loop has to follow the one over the notes, because readGroup searches them.
  for (const auto& [name, ids] : json.get<std::map<std::string, std::vector<int>>>("groups", {})) {
    definition.groups.push_back(readGroup(name, ids, definition, model));
  }
  return definition;
}

// The notes that stand on a drawing itself and not in a definition. Their handles are addresses of
// the elements, so they hold only as long as the list doesn't grow.
struct DrawingNotes {
  std::vector<SymbolNote> list;
};

// ---- Handles

const SymbolDefinition* definitionOf(const ZemModelitem* item) {
  for (const auto& [name, definition] : modelOf(item->owner)->record<SymbolDefinitions>().byName) {
    if (definition.id == item->id) return &definition;
  }
  return nullptr;
}

// A handle is the address of the object itself, so these conversions look nothing up and can't
// tell a wrong handle from a right one. It lasts as long as the object stays in place.
const SymbolDefinition& definitionOf(ZemDtlsymdefdata handle) {
  return *reinterpret_cast<const SymbolDefinition*>(handle);
}
const SymbolEntity& entityOf(ZemDtlentitydata handle) {
  return *reinterpret_cast<const SymbolEntity*>(handle);
}
const SymbolNote& noteOf(ZemDtlnotedata handle) {
  return *reinterpret_cast<const SymbolNote*>(handle);
}

// Shows things to the plug-in in the order of their list. ZEM_TK_CONTINUE from the filter skips a
// thing, while another answer is handed to the action as its status. The first action that returns
// something other than 0 ends the visit, and its result is returned.
template <class Thing>
int visit(const std::vector<Thing>& things, int type, const ZemModelitem* definition,
          ZemDtlitemAction action, ZemDtlitemFilter filter, void* data) {
  for (const Thing& thing : things) {
    const ZemModelitem item = {type, thing.id, definition->owner};
    const int status = filter ? filter(definition, &item, data) : ZEM_TK_NO_ERROR;
    if (status == ZEM_TK_CONTINUE) continue;
    if (int result = action(definition, &item, status, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

}  // namespace

// Returns the notes on a drawing. Its file gives them as "texts" by their ids.
std::vector<SymbolNote>& host::drawingNotesOf(ZemMdl drawing) {
  return modelOf(drawing)->record<DrawingNotes>().list;
}

// Turns each entry of "texts" into a note with one line of one text. The map sorts the ids as
// strings, so note "10" comes before note "9" in the list.
void host::readDrawingNotes(JsonObject& json, Model* model) {
  for (const auto& [id, text] : json.get("texts", std::map<std::string, std::string>())) {
    SymbolNote note = {};
    // A key that doesn't begin with a number gives the id 0.
    note.id = atoi(id.c_str());
    SymbolText line = {};
    line.text = text;
    note.lines.push_back({line});
    drawingNotesOf(handleOf(model)).push_back(note);
  }
}

void host::readSymbolDefinitions(JsonObject& json, Model* model) {
  if (!json.has("definitions")) return;
  JsonObject members = json.object("definitions");
  // The names come from this loop, and `members` gives the same values as the JsonObjects that
  // readDefinition needs.
  for (const auto& [name, value] : json.at("definitions").items()) {
    JsonObject member = members.object(name.c_str());
    model->record<SymbolDefinitions>().byName.emplace(name, readDefinition(member, model));
  }
}

namespace serve {

// ---- A definition

int ZemDtlsymdefDataGet(const ZemModelitem* item, ZemDtlsymdefdata* data) {
  const SymbolDefinition* definition = definitionOf(item);
  if (!definition) return ZEM_TK_BAD_INPUTS;
  *data = handleTo<ZemDtlsymdefdata>(*definition);
  return ZEM_TK_NO_ERROR;
}

int ZemDtlsymdefdataPathGet(ZemDtlsymdefdata data, char16_t* path) {
  return copyText(definitionOf(data).path, path, ZEM_PATH_SIZE);
}

int ZemDtlsymdefdataHeighttypeGet(ZemDtlsymdefdata data, int* type) {
  return answer(definitionOf(data).heightType, type);
}

int ZemDtlsymdefdataScaledheightGet(ZemDtlsymdefdata data, double* height) {
  *height = definitionOf(data).height;
  return ZEM_TK_NO_ERROR;
}

// A definition has a single attachment, whose handle is the address of the definition.
// ZemDtlsymdefattachGet casts it back to read the rim.
int ZemDtlsymdefdataAttachGet(ZemDtlsymdefdata data, ZemDtlsymdefattach** attachments) {
  *attachments = handOut(std::vector{handleTo<ZemDtlsymdefattach>(definitionOf(data))});
  return ZEM_TK_NO_ERROR;
}

int ZemDtlsymdefattachGet(ZemDtlsymdefattach attachment, int* type, int* entity) {
  *entity = reinterpret_cast<const SymbolDefinition*>(attachment)->rim;
  // With a rim of 4, the answer is ZEM_ATTACH_ON_CURVE and entity 4. With -1 it is
  // ZEM_ATTACH_FREE, and `entity` gets the -1.
  return answer(*entity >= 0 ? ZEM_ATTACH_ON_CURVE : ZEM_ATTACH_FREE, type);
}

int ZemSolidDtlsymdefEntityVisit(ZemMdl, const ZemModelitem* item, ZemDtlitemAction action,
                                 ZemDtlitemFilter filter, void* data) {
  return visit(definitionOf(item)->entities, ZEM_ITEM_CURVE, item, action, filter, data);
}

int ZemSolidDtlsymdefNoteVisit(ZemMdl, const ZemModelitem* item, ZemDtlitemAction action,
                               ZemDtlitemFilter filter, void* data) {
  return visit(definitionOf(item)->notes, ZEM_ITEM_NOTE, item, action, filter, data);
}

int ZemDtlentityDataGet(const ZemModelitem* item, const ZemModelitem* definition,
                        ZemDtlentitydata* data) {
  const SymbolEntity* entity = findById(definitionOf(definition)->entities, item->id);
  if (!entity) return ZEM_TK_BAD_INPUTS;
  *data = handleTo<ZemDtlentitydata>(*entity);
  return ZEM_TK_NO_ERROR;
}

int ZemDtlentitydataColorGet(ZemDtlentitydata data, ZemColor* color) {
  return answerIf(entityOf(data).color, color);
}

// Lends the record that the entity owns. Nothing is made for the call, so the pointer is good as
// long as the entity keeps its curve.
int ZemDtlentitydataCurveGet(ZemDtlentitydata data, ZemCurvedata** curve) {
  *curve = entityOf(data).curve.get();
  return ZEM_TK_NO_ERROR;
}

// ---- Its notes

int ZemDtlnoteDataGet(const ZemModelitem* item, const void* owner, int, ZemDtlnotedata* data) {
  const auto* definition = static_cast<const ZemModelitem*>(owner);
  // Without an owner, the id is looked up among the notes on the drawing.
  const SymbolNote* note = findById(
      definition ? definitionOf(definition)->notes : drawingNotesOf(item->owner), item->id);
  if (!note) return ZEM_TK_BAD_INPUTS;
  *data = handleTo<ZemDtlnotedata>(*note);
  return ZEM_TK_NO_ERROR;
}

int ZemDtlnotedataColorGet(ZemDtlnotedata data, ZemColor* color) {
  return answerIf(noteOf(data).color, color);
}

int ZemDtlnotedataAttachmentGet(ZemDtlnotedata data, ZemDtlattach* attachment) {
  *attachment = handOutAttachment({ZEM_ATTACH_FREE, noteOf(data).at, {}, 0});
  return ZEM_TK_NO_ERROR;
}

// The file gives a horizontal justification alone, so the vertical one is 0 for all notes.
int ZemDtlnotedataJustifGet(ZemDtlnotedata data, int* horizontal, int* vertical) {
  *vertical = 0;
  return answer(noteOf(data).justification, horizontal);
}

// The list is made for this call, but its handles are addresses of lines within the note. A line
// is a list of texts, which ZemDtlnotelineTextsCollect hands out in the same way.
int ZemDtlnotedataLinesCollect(ZemDtlnotedata data, ZemDtlnoteline** lines) {
  std::vector<ZemDtlnoteline> handles;
  for (const auto& line : noteOf(data).lines) handles.push_back(handleTo<ZemDtlnoteline>(line));
  *lines = handOut(handles);
  return ZEM_TK_NO_ERROR;
}

int ZemDtlnotelineTextsCollect(ZemDtlnoteline line, ZemDtlnotetext** texts) {
  std::vector<ZemDtlnotetext> handles;
  for (const SymbolText& text : *reinterpret_cast<const SymbolLine*>(line)) {
    handles.push_back(handleTo<ZemDtlnotetext>(text));
  }
  *texts = handOut(handles);
  return ZEM_TK_NO_ERROR;
}

int ZemDtlnotetextHeightGet(ZemDtlnotetext text, double* height) {
  *height = reinterpret_cast<const SymbolText*>(text)->height;
  return ZEM_TK_NO_ERROR;
}

int ZemDtlnotetextStringGet(ZemDtlnotetext text, char16_t* line) {
  return copyText(reinterpret_cast<const SymbolText*>(text)->text, line, ZEM_LINE_SIZE);
}

// Changes the text in the note itself, so ZemDtlnotetextStringGet returns the new one from then
// on, also through handles that were collected earlier.
int ZemDtlnotetextStringSet(ZemDtlnotetext text, const char16_t* line) {
  reinterpret_cast<SymbolText*>(text)->text = plat::ToUtf8(line);
  return ZEM_TK_NO_ERROR;
}

// Does nothing, since texts change as soon as they are set and nothing is drawn.
int ZemDtlnoteModify(const ZemModelitem*, const void*, ZemDtlnotedata) { return ZEM_TK_NO_ERROR; }
// The note stays in its list, where ZemDrawingDtlnotesCollect still finds it.
int ZemDtlnoteErase(const ZemModelitem*) { return ZEM_TK_NO_ERROR; }
int ZemDtlnoteShow(const ZemModelitem*) { return ZEM_TK_NO_ERROR; }

int ZemDrawingDtlnotesCollect(ZemMdl drawing, ZemModelitem** notes) {
  std::vector<ZemModelitem> items;
  for (const SymbolNote& note : drawingNotesOf(drawing)) {
    items.push_back({ZEM_ITEM_NOTE, note.id, drawing});
  }
  *notes = handOut(items);
  return ZEM_TK_NO_ERROR;
}

// ---- Groups

int ZemDtlsymgroupDataGet(const ZemModelitem* item, ZemDtlsymgroupdata* data) {
  // The item doesn't tell which definition the group belongs to, so they are searched in turn. The
  // first match is the right one, because readGroup gives no number twice in a model.
  for (const auto& [name, definition] : modelOf(item->owner)->record<SymbolDefinitions>().byName) {
    if (const SymbolGroup* group = findById(definition.groups, item->id)) {
      *data = handleTo<ZemDtlsymgroupdata>(*group);
      return ZEM_TK_NO_ERROR;
    }
  }
  return ZEM_TK_BAD_INPUTS;
}

int ZemDtlsymgroupdataGroupitemsCollect(ZemDtlsymgroupdata data, ZemModelitem** items) {
  *items = handOut(reinterpret_cast<const SymbolGroup*>(data)->items);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
