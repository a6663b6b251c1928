// What model files say about annotations of all kinds: their planes, text styles, elements and
// leaders.
//
// annotations.cpp reads the keys that annotations in all lists ("notes", "dimensions", ...) have in
// common. The source file for a list, such as notes.cpp, reads the other keys of its annotations,
// and can refer to annotations in any list:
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

// A place on a model that a model file gives: an item, and a point on it in the coordinates of the
// model that holds the item.
struct Pick {
  Reference to;
  Point point = {0, 0, 0};
};

// A text style. A property that the model file doesn't give has no value here. The function of the
// interface for it then returns ZEM_TK_E_NOT_FOUND.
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
  double angle = 0;          // by which a screen plane is turned, in degrees
  bool forcesTexts = false;  // leaders and dimensions are moved into the plane
  std::optional<Pick> follows;
};

// What an annotation refers to: one item, or the items of a collection. This is the data behind the
// handle ZemReference.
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
  int arrow = 0;  // the host's number for the type of arrow
};

// A line with a given length and direction, such as an elbow, the short line between a text and its
// leaders.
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
  const AnnotationPlane* plane = nullptr;  // null for none
  const TextStyle* style = nullptr;        // null for none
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
  std::map<int, const Annotation*> elements;      // annotations that have an element, by its id
  std::map<std::string, AnnotationPlane> planes;
  std::map<std::string, TextStyle> styles;
  std::map<std::string, std::string> details;  // the host's options for texts and arrows
  double textHeight = 3.5;
};

// Returns what is known about an annotation, or null when the model has no such annotation.
const Annotation* annotationOf(const ZemModelitem* item);

// Returns the annotation plane as an item of `model`, in the form that the plug-in gets. Its id is
// -1 when `plane` is null.
ZemAnnotationPlane itemOf(Model* model, const AnnotationPlane* plane);

// Returns the type (ZEM_ITEM_...) of the item that `reference` names. Model files call planes,
// axes, points and other datums alike, but the plug-in gets a type for each of these kinds.
int itemTypeOf(const Model& model, const Reference& reference);
// Returns the item that `reference` names, or no value when the component that holds the item isn't
// loaded.
std::optional<ZemModelitem> itemOf(Model* model, const Reference& reference);

// Returns the height of the style's letters, or of the model's texts when the style is null or has
// no height.
double textHeightOf(Model* model, const TextStyle* style);

// The directions of an annotation's text, as unit vectors: `along` its lines, and `up` from the
// foot to the top of its letters. A mirrored text covers the same area as any other, but is read
// against `along`.
struct TextAxes {
  Point along, up;
  bool isMirrored;
};
TextAxes textAxesOf(const Annotation& annotation);

// Returns which witness line of a dimension is nearer to the point, 1 or 2. Returns 0 for an item
// without witness lines.
int witnessLineNear(const ZemModelitem& item, const Point& point);

// ---- What goes to the plug-in

// Returns a handle to a selection that the plug-in doesn't have to free. So the report of memory
// that the plug-in forgot to free doesn't mention it.
ZemSelection handOutSelection(Model* model, const Pick& pick);
// Sets `handle` to the text style. Returns ZEM_TK_E_NOT_FOUND when `style` is null.
ZemStatus handOutStyle(const TextStyle* style, ZemTextStyle* handle);

// A selected item, the path to its component, and the selected point: the data behind the handle
// ZemSelection. An annotation that keeps a selection of its own stores this record and gives the
// plug-in handleOf(&record).
struct Selection {
  ZemModelitem item;
  ZemAsmcomppath path;
  Point point;
  bool isLoaded;  // whether the model that holds the item is loaded
};
Selection selectionOf(Model* model, const Pick& pick);
inline ZemSelection handleOf(Selection* place) { return reinterpret_cast<ZemSelection>(place); }

// ---- For the readers of lists

// Reads the item to which `key` refers, such as "face 12", and the selected "point" beside it.
Pick readPick(JsonObject& json, const char* key, const Model& model);
// Returns the text style that "style" names, or null when the key is missing.
const TextStyle* findTextStyle(JsonObject& json, Model* model);
std::optional<Offset> readOffset(JsonObject& json, const char* key);
// Reads "colour": either the number of a colour in this program's colour map, or a list of red,
// green and blue.
std::optional<ZemColor> readColor(JsonObject& json);
// Reads the keys that all kinds of annotations in a model file have in common, whether they are
// notes, dimensions or others.
void readAnnotation(JsonObject& json, Model* model, Annotation* annotation);

// The lists of annotations in a model file, and the type of the items in each. Only reference
// dimensions, which are in "dimensions", too, have another type.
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
