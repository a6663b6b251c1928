// What the files say of annotations of all kinds: planes, text styles, elements, leaders.
//
// annotations.cpp reads these keys of every list, "notes" as well as "dimensions". The topic of a
// list reads the rest, and may refer to annotations of any list:
//
//   forEachAnnotation(json, "notes", model, [&](JsonObject& item, const Annotation& note) {
//     notes[note.id].url = item.get<std::string>("url", "");
//   });
#pragma once

#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "host/standin/reference.h"
#include "host/standin/serve.h"

namespace host {

// Something of the model, and a point of it in the coordinates of the model that holds it.
struct Pick {
  Reference to;
  Point point = {0, 0, 0};
};

// What is missing in a style is left open: the host doesn't answer for it.
struct TextStyle {
  std::optional<double> height, angle, spacing, slant;  // angles in degrees
  std::optional<int> justification;                     // ZEM_JUSTIFY_LEFT, ...
  std::optional<int> vertical;                          // ZEM_JUSTIFY_TOP, ...
  std::optional<bool> isUnderlined, isMirrored;
  std::optional<ZemColor> color;
  std::string font, fontStyle;
};

struct AnnotationPlane {
  int id;
  int type = ZEM_PLANE_FIXED;
  Point x = {1, 0, 0}, y = {0, 1, 0}, origin = {0, 0, 0};
  double angle = 0;          // of a screen plane, in degrees
  bool forcesTexts = false;  // leaders and dimensions are moved into the plane
  std::optional<Pick> follows;
};

// What ZemReference points at: one thing, or those of a collection.
struct Collection {
  Model* model;
  int kind;  // ZEM_REFERENCE_...
  std::vector<Reference> members;
};

struct AnnotationElement {
  int id;
  int uniqueId = -1;
  int designation = ZEM_DESIGNATION_NONE;
  bool lacksReferences = false;
  std::vector<Collection> references;
};

struct NoteLeader {
  Pick to;
  int arrow = 0;  // the host's type
};

// A line that leads on from somewhere.
struct Offset {
  double length;
  Point direction;
};

struct Stroke {
  std::vector<Point> points;  // two: a line; three: a filled triangle
  std::optional<ZemColor> color;
};

struct Annotation {
  int type, id;
  const AnnotationPlane* plane = nullptr;  // null for none, as the style
  const TextStyle* style = nullptr;
  Point at = {0, 0, 0};
  std::vector<NoteLeader> leaders;
  std::optional<Offset> elbow;
  std::optional<AnnotationElement> element;
  bool isOrphaned = false, isInactive = false, usesSection = false;
  int security = 0;
  std::vector<Stroke> graphics;  // how the host draws it
};

struct Annotations {
  std::map<std::pair<int, int>, Annotation> all;  // by type and id
  std::map<int, const Annotation*> elements;      // those that have one, by its id
  std::map<std::string, AnnotationPlane> planes;
  std::map<std::string, TextStyle> styles;
  std::map<std::string, std::string> details;  // options of the model's texts and arrows
  double textHeight = 3.5;
};

// Null when it isn't there.
const Annotation* annotationOf(const ZemModelitem* item);

// A plane as an item of its model; the id is -1 for null.
ZemAnnotationPlane itemOf(Model* model, const AnnotationPlane* plane);

// The thing itself, when the component that holds it is loaded.
std::optional<ZemModelitem> itemOf(Model* model, const Reference& reference);

// How high the letters of a text are.
double textHeightOf(Model* model, const TextStyle* style);

// Where its lines and the top of its letters point, of length 1. A mirrored text covers the same place
// as another one, but reads against `along`.
struct TextAxes {
  Point along, up;
  bool isMirrored;
};
TextAxes textAxesOf(const Annotation& annotation);

// The nearer witness line of a dimension, 1 or 2; 0 for an item without them.
int witnessLineNear(const ZemModelitem& item, const Point& point);

// ---- What goes to the plug-in. Both count as held until they come back.

ZemSelection handOutSelection(Model* model, const Pick& pick);
ZemStatus handOutStyle(const TextStyle* style,
                       ZemTextStyle* handle);  // a status: there may be none

// A selection that stays with the thing that names it, which keeps `place` for it.
struct Selection {
  ZemModelitem item;
  ZemAsmcomppath path;
  Point point;
  bool isLoaded;  // the model that holds the item
};
Selection selectionOf(Model* model, const Pick& pick);
inline ZemSelection handleOf(Selection* place) { return reinterpret_cast<ZemSelection>(place); }

// ---- For the readers of lists

Pick readPick(JsonObject& json, const char* key, const Model& model);  // with "point" beside it
const TextStyle* findTextStyle(JsonObject& json, Model* model);        // "style": a name
std::optional<Offset> readOffset(JsonObject& json, const char* key);
// "colour": a number of the colour map, or red, green and blue.
std::optional<ZemColor> readColor(JsonObject& json);
// The keys that annotations of all lists have.
void readAnnotation(JsonObject& json, Model* model, Annotation* annotation);

// Keys of the files, and the types of what they list. Reference dimensions have another type.
inline constexpr std::pair<const char*, int> kAnnotationLists[] = {
    {"notes", ZEM_ITEM_NOTE},
    {"dimensions", ZEM_ITEM_DIMENSION},
    {"tolerances", ZEM_ITEM_GTOL},
    {"tags", ZEM_ITEM_SET_DATUM_TAG},
    {"symbols", ZEM_ITEM_SYMBOL_INSTANCE},
    {"finishes", ZEM_ITEM_SURFACE_FINISH}};
int annotationType(const std::string& list, JsonObject& item);

template <class Read>
void forEachAnnotation(JsonObject& json, const char* list, Model* model, Read read) {
  json.forEach(list, [&](JsonObject& item) {
    const std::pair key(annotationType(list, item), item.get<int>("id"));
    read(item, model->record<Annotations>().all.at(key));
  });
}

}  // namespace host
