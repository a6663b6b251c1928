// Notes: their lines, and how this program lays them out.

#include <algorithm>
#include <cmath>

#include "host/standin/annotations.h"
#include "host/standin/geometry/exact_face.h"
#include "host/standin/geometry/vector.h"
#include "platform/plat/text.h"

using namespace host;

// ---- Keys

namespace {

struct Callout {
  int kind;  // ZEM_CALLOUT_...
  Reference item;
};

struct Run {
  std::string text;
  std::vector<int> attributes;  // ZEM_TEXT_...
  const TextStyle* style = nullptr;
  std::optional<Callout> callout;
  Model* model = nullptr;
  int note = 0;  // id of the note that contains the run
};
using Line = std::vector<Run>;

struct Note {
  std::vector<Line> lines;
  std::optional<Pick> on;
  bool isInMiddle = false;  // `on` has no point, so the note stands in the middle of the face
  std::optional<Reference> owner;
  std::optional<Offset> normalLeader;
  std::string url;
  Selection carrier;  // the selection that `on` stands for
};

struct Notes {
  std::map<int, Note> byId;
  Box boxOfAnnotations;  // around annotations of all kinds, but not those on the screen
};

Callout readCallout(JsonObject& json, const Model& model) {
  static const std::map<int, int> kinds = {{ZEM_ITEM_DIMENSION, ZEM_CALLOUT_DIMENSION},
                                           {ZEM_ITEM_REF_DIMENSION, ZEM_CALLOUT_REF_DIMENSION},
                                           {ZEM_ITEM_GTOL, ZEM_CALLOUT_GTOL},
                                           {ZEM_ITEM_SYMBOL_INSTANCE, ZEM_CALLOUT_SYMBOL},
                                           {ZEM_ITEM_SURFACE_FINISH, ZEM_CALLOUT_FINISH},
                                           {ZEM_ITEM_NOTE, ZEM_CALLOUT_NOTE}};
  const auto item = readReference(json.get<std::string>("callout"), json, "callout", model);
  const int* kind = lookUp(kinds, item.type);
  if (!kind) json.fail("callout", "names nothing that texts can show");
  return {*kind, item};
}

std::vector<int> readAttributes(JsonObject& json) {
  static const std::map<std::string, int> words = {{"superscript", ZEM_TEXT_SUPERSCRIPT},
                                                   {"subscript", ZEM_TEXT_SUBSCRIPT},
                                                   {"underlined", ZEM_TEXT_UNDERLINED},
                                                   {"boxed", ZEM_TEXT_BOXED}};
  std::vector<int> attributes;
  for (const auto& value : json.get<std::vector<nlohmann::json>>("attributes", {})) {
    if (value.is_number_integer()) {
      attributes.push_back(value.get<int>());
      continue;
    }
    const int* attribute = lookUp(words, value.is_string() ? value.get<std::string>() : "");
    if (!attribute) json.fail("attributes", "hold an unknown one");
    attributes.push_back(*attribute);
  }
  return attributes;
}

Run readRun(JsonObject& json, Model* model) {
  Run run;
  run.text = json.get<std::string>("text", "");
  run.attributes = readAttributes(json);
  run.style = findTextStyle(json, model);
  if (json.has("callout")) run.callout = readCallout(json, *model);
  run.model = model;
  return run;
}

// Reads a run, a piece of text with the same style. It is an object or, without special properties,
// a plain text. `place` is its path in the file, such as "lines[2][0]".
Run readRun(JsonObject& json, const std::string& place, const nlohmann::json& run, Model* model) {
  if (run.is_string()) return {run.get<std::string>(), {}, nullptr, std::nullopt, model};
  JsonObject object = json.object(place, run);
  return readRun(object, model);
}

// Reads "lines". Each line is a run of text or a list of runs.
std::vector<Line> readLines(JsonObject& json, Model* model) {
  std::vector<Line> lines;
  for (const auto& line : json.at("lines")) {
    const std::string place = "lines[" + std::to_string(lines.size()) + "]";
    Line& runs = lines.emplace_back();
    if (!line.is_array()) {
      runs.push_back(readRun(json, place, line, model));
      continue;
    }
    for (const auto& run : line) {
      runs.push_back(readRun(json, place + "[" + std::to_string(runs.size()) + "]", run, model));
    }
  }
  return lines;
}

Note readNote(JsonObject& json, Model* model) {
  Note note;
  note.lines = readLines(json, model);
  if (json.has("on")) note.on = readPick(json, "on", *model);
  note.isInMiddle = !json.has("point");
  if (json.has("owner")) {
    note.owner = readReference(json.get<std::string>("owner"), json, "owner", *model);
  }
  note.normalLeader = readOffset(json, "normal");
  note.url = json.get<std::string>("url", "");
  return note;
}

// ---- Layout

// Returns the point where an annotation's leaders end. If it has an elbow (a short line beside the
// text), this is the elbow's start.
Point placeOf(const Annotation& annotation) {
  if (!annotation.elbow) return annotation.at;
  return annotation.at + annotation.elbow->length * annotation.elbow->direction;
}

Box boxOfAnnotations(Model* model) {
  Box box;
  for (const auto& [key, annotation] : model->record<Annotations>().all) {
    const AnnotationPlane* plane = annotation.plane;
    if (!plane || plane->type != ZEM_PLANE_SCREEN) box.add(placeOf(annotation));
  }
  return box;
}

// Returns the box of all that the model displays, including annotations outside its geometry.
Box displayedBox(ZemMdl model) {
  Box box = modelOf(model)->record<Notes>().boxOfAnnotations;
  ZemPoint3d corners[2];
  if (serve::ZemSolidOutlineGet(model, corners) == ZEM_TK_NO_ERROR) {
    for (const auto& corner : corners) box.add(Point{corner[0], corner[1], corner[2]});
  }
  return box;
}

// Width of a letter, relative to the text's height. All letters count as equally wide.
constexpr double kLetterWidth = 0.64;
constexpr double kLineSpacing = 0.5;  // between lines, unless the style says otherwise

size_t lengthOf(const Line& line) {
  size_t length = 0;
  for (const Run& run : line) length += plat::ToUtf16(run.text).size();
  return length;
}

// Returns how the text of a note is justified (ZEM_JUSTIFY_LEFT, ...). Its style decides, or else
// its elbow, a short line beside the text. Returns 0 when it has neither. `along` is the direction
// of the text's lines.
int justificationOf(const Annotation& annotation, const Point& along) {
  if (annotation.style && annotation.style->justification) return *annotation.style->justification;
  if (!annotation.elbow) return 0;
  // The elbow, a short line beside the text, leads from the text to the leaders. So the text is
  // justified on the elbow's side.
  return dot(annotation.elbow->direction, along) > 0 ? ZEM_JUSTIFY_RIGHT : ZEM_JUSTIFY_LEFT;
}

// Returns the corners of a line of text as a reader sees them, in the order of
// ZemNoteLineEnvelopeGet. The justification decides which corner or middle of the text is at the
// note's place. Leaders end at half the height of the first line.
std::array<Point, 4> layOut(Model* model, const Annotation& annotation, const Note& note,
                            size_t line) {
  const TextStyle style = annotation.style ? *annotation.style : TextStyle();
  const auto [along, up, isMirrored] = textAxesOf(annotation);

  const double height = textHeightOf(model, annotation.style);
  const double pitch = (1 + style.spacing.value_or(kLineSpacing)) * height;
  const double width = kLetterWidth * height * static_cast<double>(lengthOf(note.lines[line]));
  const double total = pitch * static_cast<double>(note.lines.size() - 1) + height;
  const double left[] = {0, 0, -width / 2, -width};  // by ZEM_JUSTIFY_LEFT, ...
  const double top[] = {0, total / 2, total};        // by ZEM_JUSTIFY_TOP, ...
  const double x = left[std::clamp(justificationOf(annotation, along), 0, 3)];
  double y = top[std::clamp(style.vertical.value_or(0), 0, 2)];
  if (!style.vertical && !annotation.leaders.empty()) y = height / 2;
  y -= pitch * static_cast<double>(line);

  Point first = annotation.at + x * along + y * up, last = first + width * along;
  if (isMirrored) std::swap(first, last);
  return {first, last, first - height * up, last - height * up};
}

// ---- Handles

// Where a note is placed: the data behind the handle ZemNotePlacement.
struct Placement {
  ZemModelitem item;
  const Annotation* annotation;
  Note* note;
};
const Placement& placementOf(ZemNotePlacement handle) {
  return *reinterpret_cast<const Placement*>(handle);
}

const Line& lineOf(ZemTextLine handle) { return *reinterpret_cast<const Line*>(handle); }
const Run& runOf(ZemTextRun handle) { return *reinterpret_cast<const Run*>(handle); }

// Returns a point on the face, in the middle of its parameter range. Returns the origin for another
// item.
Point middleOf(const ZemModelitem& item) {
  const Face* face =
      item.type == ZEM_ITEM_SURFACE ? modelOf(item.owner)->findFace(item.id) : nullptr;
  if (!face || !face->exact) return {0, 0, 0};
  const Parameters &low = face->exact->low, &high = face->exact->high;
  return pointAt(face->exact->surface, {(low[0] + high[0]) / 2, (low[1] + high[1]) / 2});
}

Note* noteOf(const ZemModelitem* item) {
  if (item->type != ZEM_ITEM_NOTE) return nullptr;
  return lookUp(modelOf(item->owner)->record<Notes>().byId, item->id);
}

ZemStatus answerOffset(const std::optional<Offset>& offset, double* length, double* direction) {
  if (!offset) return ZEM_TK_E_NOT_FOUND;
  *length = offset->length;
  return answer(offset->direction, direction);
}

// Collects the runs (pieces of text) of a line. A run that shows the text of another note is
// followed by the runs of that note. `path` holds the notes that are being collected, since a note
// may contain itself.
void collectRuns(const Line& line, std::vector<int>* path, std::vector<ZemTextRun>* runs) {
  for (const Run& run : line) {
    runs->push_back(handleTo<ZemTextRun>(run));
    if (!run.callout || run.callout->kind != ZEM_CALLOUT_NOTE) continue;
    const int id = run.callout->item.id;
    if (std::find(path->begin(), path->end(), id) != path->end()) continue;
    path->push_back(id);
    for (const Line& inner : run.model->record<Notes>().byId.at(id).lines) {
      collectRuns(inner, path, runs);
    }
    path->pop_back();
  }
}

}  // namespace

void host::readNotes(JsonObject& json, Model* model) {
  forEachAnnotation(json, "notes", model, [&](JsonObject& item, const Annotation& annotation) {
    Note note = readNote(item, model);
    for (Line& line : note.lines) {
      for (Run& run : line) run.note = annotation.id;
    }
    model->record<Notes>().byId[annotation.id] = std::move(note);
  });
  model->record<Notes>().boxOfAnnotations = boxOfAnnotations(model);
}

namespace serve {

int ZemSolidDispoutlineGet(ZemMdl model, ZemPoint3d* corners) {
  return answer(displayedBox(model), corners);
}

int ZemMdlNoteVisit(ZemMdl model, ZemItemAction action, ZemItemFilter filter, void* data) {
  for (const auto& [id, note] : modelOf(model)->record<Notes>().byId) {
    const ZemModelitem item = {ZEM_ITEM_NOTE, id, model};
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemNoteOwnerGet(const ZemModelitem* item, ZemModelitem* owner) {
  const Note* note = noteOf(item);
  if (!note) return ZEM_TK_BAD_INPUTS;
  if (!note->owner) return ZemAnnotationElementGet(item, owner);
  *owner = {note->owner->type, note->owner->id, item->owner};
  return ZEM_TK_NO_ERROR;
}

int ZemNoteTextStyleGet(const ZemModelitem* item, ZemTextStyle* style) {
  const Annotation* annotation = annotationOf(item);
  return annotation ? handOutStyle(annotation->style, style) : ZEM_TK_BAD_INPUTS;
}

int ZemNoteElbowlengthGet(const ZemModelitem* item, double* length, double* direction) {
  const Annotation* annotation = annotationOf(item);
  return annotation ? answerOffset(annotation->elbow, length, direction) : ZEM_TK_BAD_INPUTS;
}

int ZemNoteLineEnvelopeGet(const ZemModelitem* item, int line, ZemPoint3d* corners) {
  const Note* note = noteOf(item);
  if (!note || line < 0 || line >= static_cast<int>(note->lines.size())) return ZEM_TK_BAD_INPUTS;
  const auto points = layOut(modelOf(item->owner), *annotationOf(item), *note, line);
  for (int i = 0; i < 4; i++) answer(points[i], corners[i]);
  return ZEM_TK_NO_ERROR;
}

int ZemNoteURLWstringGet(const ZemModelitem* item, char16_t** url) {
  const Note* note = noteOf(item);
  if (!note) return ZEM_TK_BAD_INPUTS;
  *url = handOutWide(note->url);
  return ZEM_TK_NO_ERROR;
}

// ---- Placement

int ZemNotePlacementGet(const ZemModelitem* item, ZemNotePlacement* placement) {
  Note* note = noteOf(item);
  if (!note) return ZEM_TK_BAD_INPUTS;
  *placement =
      reinterpret_cast<ZemNotePlacement>(handOutOne(Placement{*item, annotationOf(item), note}));
  return ZEM_TK_NO_ERROR;
}

int ZemNoteAttachRelease(ZemNotePlacement placement) {
  giveBack(placement);
  return ZEM_TK_NO_ERROR;
}

int ZemNoteAttachPlaneGet(ZemNotePlacement placement, ZemAnnotationPlane* plane) {
  const auto& [item, annotation, note] = placementOf(placement);
  if (!annotation->plane) return ZEM_TK_E_NOT_FOUND;
  *plane = itemOf(modelOf(item.owner), annotation->plane);
  return ZEM_TK_NO_ERROR;
}

int ZemNoteAttachFreeGet(ZemNotePlacement placement, double* x, double* y, double* z) {
  const auto& [item, annotation, note] = placementOf(placement);
  if (note->on) return ZEM_TK_E_NOT_FOUND;
  Point place = placeOf(*annotation);
  if (!annotation->plane || annotation->plane->type != ZEM_PLANE_SCREEN) {
    const Box box = displayedBox(item.owner);
    for (int i = 0; i < 3; i++) {
      const double size = box.high[i] - box.low[i];
      place[i] = size > 0 ? (place[i] - box.low[i]) / size : 0;
    }
  }
  *x = place[0];
  *y = place[1];
  *z = place[2];
  return ZEM_TK_NO_ERROR;
}

int ZemNoteAttachOnitemGet(ZemNotePlacement placement, ZemSelection* selection) {
  const auto& [item, annotation, note] = placementOf(placement);
  if (!note->on) return ZEM_TK_E_NOT_FOUND;
  note->carrier = selectionOf(modelOf(item.owner), *note->on);
  if (note->isInMiddle && note->carrier.isLoaded)
    note->carrier.point = middleOf(note->carrier.item);
  *selection = handleOf(&note->carrier);
  return ZEM_TK_NO_ERROR;
}

int ZemNoteAttachLeadersGet(ZemNotePlacement placement, int** arrowTypes,
                            ZemSelection** selections) {
  const auto& [item, annotation, note] = placementOf(placement);
  if (annotation->leaders.empty()) return ZEM_TK_E_NOT_FOUND;
  std::vector<int> types;
  std::vector<ZemSelection> ends;
  for (const NoteLeader& leader : annotation->leaders) {
    types.push_back(leader.arrow);
    ends.push_back(handOutSelection(modelOf(item.owner), leader.to));
  }
  *arrowTypes = handOut(types);
  *selections = handOut(ends);
  return ZEM_TK_NO_ERROR;
}

int ZemNoteAttachNormtanleaderGet(ZemNotePlacement placement, double* length, double* direction) {
  return answerOffset(placementOf(placement).note->normalLeader, length, direction);
}

// ---- Texts

int ZemAnnotationLinesCollect(const ZemModelitem* item, ZemTextLine** lines) {
  const Note* note = noteOf(item);
  if (!note) return ZEM_TK_BAD_INPUTS;
  std::vector<ZemTextLine> handles;
  for (const Line& line : note->lines) handles.push_back(handleTo<ZemTextLine>(line));
  *lines = handOut(handles);
  return ZEM_TK_NO_ERROR;
}

int ZemAnnotationlineTextsCollect(ZemTextLine line, ZemTextRun** runs) {
  std::vector<ZemTextRun> found;
  if (!lineOf(line).empty()) {
    std::vector<int> path = {lineOf(line)[0].note};
    collectRuns(lineOf(line), &path, &found);
  }
  *runs = handOut(found);
  return ZEM_TK_NO_ERROR;
}

int ZemAnnotationtextStringGet(ZemTextRun run, char16_t** text) {
  *text = handOutWide(runOf(run).text);
  return ZEM_TK_NO_ERROR;
}

int ZemAnnotationtextAttributesGet(ZemTextRun run, int** attributes) {
  *attributes = handOut(runOf(run).attributes);
  return ZEM_TK_NO_ERROR;
}

int ZemAnnotationtextCalloutGet(ZemTextRun run, int* kind, ZemModelitem* item) {
  const auto& callout = runOf(run).callout;
  if (!callout) return ZEM_TK_E_NOT_FOUND;
  *kind = callout->kind;
  *item = {callout->item.type, callout->item.id, handleOf(runOf(run).model)};
  return ZEM_TK_NO_ERROR;
}

int ZemAnnotationTextTextStyleGet(ZemTextRun run, ZemTextStyle* style) {
  return handOutStyle(runOf(run).style, style);
}

}  // namespace serve
