// What all kinds of annotations have in common: the planes in which they are drawn, the parts of
// features (elements) to which they belong, and how this program draws them.

#include "host/standin/annotations.h"

#include <algorithm>
#include <cassert>

#include "host/standin/appearances.h"
#include "host/standin/datums.h"
#include "host/standin/geometry/vector.h"
#include "host/standin/states.h"
#include "platform/plat/text.h"

using namespace host;

// ---- Keys

namespace {

// Keeps a missing key apart from a key with a value: the first gives nullopt, so that the caller
// can choose a default or leave a property unset. A key that is present goes through readCode with
// the same table.
template <size_t count>
std::optional<int> readCodeIf(JsonObject& json, const char* key,
                              const std::pair<const char*, int> (&words)[count]) {
  if (!json.has(key)) return std::nullopt;
  return readCode(json, key, words);
}

// Reads an object of the model file in which the author has chosen the names of the members, such
// as the names of text styles. The object is the value of `key`. Calls read(member, name) for each
// member, which is an object, too. Does nothing when the key is missing.
template <class Read>
void forEachNamed(JsonObject& json, const char* key, Read read) {
  // The raw JSON value supplies the names, and `members` opens the same entries as JsonObject,
  // which the reading functions need.
  if (!json.has(key)) return;
  JsonObject members = json.object(key);
  for (const auto& [name, value] : json.at(key).items()) {
    JsonObject member = members.object(name.c_str());
    read(member, name);
  }
}

// A key that is missing keeps the default of AnnotationPlane. The plane is also entered as an item
// of the model, and the id from there is what handles carry and planeOf searches for.
AnnotationPlane readPlane(JsonObject& json, Model* model) {
  static constexpr std::pair<const char*, int> kTypes[] = {
      {"planar", ZEM_PLANE_FIXED}, {"floating", ZEM_PLANE_FLOATING}, {"screen", ZEM_PLANE_SCREEN}};
  AnnotationPlane plane;
  plane.id = addItem(json, ZEM_ITEM_ANNOTATION_PLANE, 0, model);
  plane.type = readCodeIf(json, "type", kTypes).value_or(plane.type);
  plane.x = json.get("x", plane.x);
  plane.y = json.get("y", plane.y);
  plane.origin = json.get("origin", plane.origin);
  plane.angle = json.get("angle", plane.angle);
  plane.forcesTexts = json.get("force", plane.forcesTexts);
  if (json.has("follows")) plane.follows = readPick(json, "follows", *model);
  // Checked after the defaults are filled in, so a file that gives just one axis is tested against
  // the default of the other. The axes {1, 0, 0} and {2, 0, 0} have the cross product {0, 0, 0}
  // and are refused: they span no plane, and no normal could be derived from them.
  if (cross(plane.x, plane.y) == Point{0, 0, 0}) json.fail("x", "and y lie in one line");
  return plane;
}

// Properties that the file doesn't mention stay empty instead of getting a default here. This lets
// textHeightOf fall back to the model's standard height, and textAxesOf to an angle of 0.
TextStyle readTextStyle(JsonObject& json) {
  static constexpr std::pair<const char*, int> kWords[] = {
      {"left", ZEM_JUSTIFY_LEFT}, {"centre", ZEM_JUSTIFY_CENTRE}, {"right", ZEM_JUSTIFY_RIGHT}};
  // The word "centre" is used in both tables but stands for different codes: 2 across the line, 1
  // in the vertical direction. The tables can't be merged.
  static constexpr std::pair<const char*, int> kVertical[] = {
      {"top", ZEM_JUSTIFY_TOP}, {"centre", ZEM_JUSTIFY_MIDDLE}, {"bottom", ZEM_JUSTIFY_BOTTOM}};
  TextStyle style;
  style.height = json.getIf<double>("height");
  style.angle = json.getIf<double>("angle");
  style.spacing = json.getIf<double>("spacing");
  style.slant = json.getIf<double>("slant");
  style.justification = readCodeIf(json, "justify", kWords);
  style.vertical = readCodeIf(json, "vertical", kVertical);
  style.isUnderlined = json.getIf<bool>("underline");
  style.isMirrored = json.getIf<bool>("mirror");
  style.color = readColor(json);
  const auto font = json.get<std::vector<std::string>>("font", {"", ""});
  if (font.size() != 2) json.fail("font", "isn't a name and a style");
  style.font = font[0];
  style.fontStyle = font[1];
  return style;
}

// A single text gives a single reference. An array gives a collection of surfaces or curves, even
// when it has one member, because the form of the value decides and not the number of members.
Collection readCollection(JsonObject& json, const nlohmann::json& value, Model* model) {
  Collection collection = {model, ZEM_REFERENCE_SINGLE, {}};
  const auto texts = value.is_array() ? value.get<std::vector<std::string>>()
                                      : std::vector{value.get<std::string>()};
  for (const std::string& text : texts) {
    collection.members.push_back(readReference(text, json, "references", *model));
  }
  if (collection.members.empty()) json.fail("references", "hold an empty collection");
  if (value.is_array()) {
    // The first member decides for the whole collection: a surface there makes it a collection of
    // surfaces, anything else one of curves. The check for an empty collection has to come before
    // this access.
    const bool hasFaces = collection.members[0].type == ZEM_ITEM_SURFACE;
    collection.kind = hasFaces ? ZEM_REFERENCE_SURFACES : ZEM_REFERENCE_CURVES;
  }
  return collection;
}

// Takes the JsonObject by value because readAnnotation passes a temporary, which can't bind to a
// non-const reference.
AnnotationElement readElement(JsonObject json, Model* model) {
  AnnotationElement element;
  element.id = addItem(json, ZEM_ITEM_ANNOTATION_ELEMENT, 0, model);
  json.get<int>("feature");  // an element must have one
  element.uniqueId = json.get("unique", element.uniqueId);
  element.lacksReferences = json.get("incomplete", false);
  const auto designated = json.get<std::string>("designated", "");
  if (designated == "critical") {
    element.designation = ZEM_DESIGNATION_CRITICAL;
  } else if (designated == "simple") {
    element.designation = 1;
  } else if (!designated.empty()) {
    json.fail("designated", "is neither critical nor simple");
  }
  if (json.has("references")) {
    for (const auto& value : json.at("references")) {
      element.references.push_back(readCollection(json, value, model));
    }
  }
  return element;
}

// A stroke has two points (a line) or three (a triangle). ZemGraphicentityTypeGet relies on this:
// it takes whatever doesn't have two points for a triangle.
Stroke readStroke(JsonObject& json) {
  Stroke stroke = {json.get<std::vector<Point>>("points"), readColor(json)};
  if (stroke.points.size() != 2 && stroke.points.size() != 3) {
    json.fail("points", "are neither a line nor a triangle");
  }
  return stroke;
}

}  // namespace

// The list "dimensions" holds two types of items, so the type can depend on the item and not just
// on its list. An entry with "reference": true becomes a ZEM_ITEM_REF_DIMENSION. `list` must be
// one of the names in kAnnotationLists.
int host::annotationType(const std::string& list, JsonObject& item) {
  if (list == "dimensions" && item.get("reference", false)) return ZEM_ITEM_REF_DIMENSION;
  const auto known = std::find_if(std::begin(kAnnotationLists), std::end(kAnnotationLists),
                                  [&](const auto& entry) { return list == entry.first; });
  assert(known != std::end(kAnnotationLists));
  return known->second;
}

// The point is read from the key "point" beside `key`, whatever `key` is, and is the origin when
// missing. One JSON object can therefore hold one pick with a point of its own.
Pick host::readPick(JsonObject& json, const char* key, const Model& model) {
  return {readReference(json.get<std::string>(key), json, key, model),
          json.get<Point>("point", {0, 0, 0})};
}

// Null means that the annotation names no style; a name that is unknown is an error in the file.
// The styles must have been read before, and the result points into the model's record.
const TextStyle* host::findTextStyle(JsonObject& json, Model* model) {
  if (!json.has("style")) return nullptr;
  const auto name = json.get<std::string>("style");
  const TextStyle* style = lookUp(model->record<Annotations>().styles, name);
  if (!style) json.fail("style", "names what isn't there: " + name);
  return style;
}

std::optional<ZemColor> host::readColor(JsonObject& json) {
  if (!json.has("colour")) return std::nullopt;
  ZemColor color = {};
  // An integer such as 3 is stored as an index with method 1. Any other form is read as red, green
  // and blue with method 2. Callers must look at the method before they use either field.
  if (json.at("colour").is_number_integer()) {
    color.method = 1;
    color.index = json.get<int>("colour");
  } else {
    color.method = 2;
    answer(readColor(json, "colour"), color.rgb);
  }
  return color;
}

std::optional<Offset> host::readOffset(JsonObject& json, const char* key) {
  if (!json.has(key)) return std::nullopt;
  JsonObject offset = json.object(key);
  return Offset{offset.get<double>("length"), offset.get<Point>("direction")};
}

// Fills in an annotation that readAnnotations has already entered. The planes and styles must be
// there too, since they are looked up by name and kept as pointers into the model's record.
void host::readAnnotation(JsonObject& json, Model* model, Annotation* annotation) {
  Annotations& common = model->record<Annotations>();
  if (json.has("plane")) {
    const auto name = json.get<std::string>("plane");
    annotation->plane = lookUp(common.planes, name);
    if (!annotation->plane) json.fail("plane", "names what isn't there: " + name);
  }
  annotation->style = findTextStyle(json, model);
  annotation->at = json.get("at", annotation->at);
  annotation->elbow = readOffset(json, "elbow");
  annotation->isOrphaned = json.get("orphaned", false);
  annotation->isInactive = json.get("inactive", false);
  annotation->usesSection = json.get("xsec", false);
  annotation->security = json.get("security", 0);
  if (json.has("element")) {
    annotation->element = readElement(json.object("element"), model);
    // Lets the functions that get an element's handle find its annotation. The element is stored
    // first, so an entry in this map always leads to an annotation that has one. The address stays
    // the right one because the second pass of readAnnotations adds no annotations.
    common.elements[annotation->element->id] = annotation;
  }
  json.forEach("leaders", [&](JsonObject& item) {
    annotation->leaders.push_back({readPick(item, "to", *model), item.get("arrow", 0)});
  });
  json.forEach("graphics",
               [&](JsonObject& item) { annotation->graphics.push_back(readStroke(item)); });
}

// The order matters: planes and text styles come first, because annotations look them up by name,
// then the ids of all annotations, and their details last.
void host::readAnnotations(JsonObject& json, Model* model) {
  Annotations& common = model->record<Annotations>();
  common.textHeight = json.get("textheight", common.textHeight);
  common.details = json.get<std::map<std::string, std::string>>("details", {});
  forEachNamed(json, "planes", [&](JsonObject& item, const std::string& name) {
    common.planes[name] = readPlane(item, model);
  });
  forEachNamed(json, "textstyles", [&](JsonObject& item, const std::string& name) {
    common.styles[name] = readTextStyle(item);
  });
  // Enter all annotations first, before their details are read, because they can refer to each
  // other.
  for (const auto& [list, listType] : kAnnotationLists) {
    // `list` is copied into a capture of its own because C++17 doesn't let a lambda capture a
    // structured binding directly.
    json.forEach(list, [&, list = list](JsonObject& item) {
      const int type = annotationType(list, item);
      const int id = addItem(item, type, 0, model);
      // Type and id together are the key, so equal ids of different types don't collide.
      // annotationOf uses the same pair: a reference dimension isn't found under the type of an
      // ordinary dimension.
      Annotation& annotation = common.all[{type, id}];
      annotation.type = type;
      annotation.id = id;
    });
  }
  for (const auto& [list, listType] : kAnnotationLists) {
    forEachAnnotation(json, list, model, [&](JsonObject& item, Annotation& annotation) {
      readAnnotation(item, model, &annotation);
    });
  }
}

// ---- For all topics

const Annotation* host::annotationOf(const ZemModelitem* item) {
  // Gives null when the item isn't an annotation of its model. The functions below depend on this
  // to tell wrong input from a missing property.
  return lookUp(modelOf(item->owner)->record<Annotations>().all, {item->type, item->id});
}

// An annotation without a plane still gets a handle with type and owner; the id -1 marks that
// there is no plane.
ZemAnnotationPlane host::itemOf(Model* model, const AnnotationPlane* plane) {
  return {ZEM_ITEM_ANNOTATION_PLANE, plane ? plane->id : -1, handleOf(model)};
}

// References to datums carry the general type ZEM_ITEM_DATUM, whereas the datum itself knows its
// specific type. When the model at the path or the datum can't be found, the general type remains.
int host::itemTypeOf(const Model& model, const Reference& reference) {
  if (reference.type != ZEM_ITEM_DATUM) return reference.type;
  const Model* owner = savedModelAt(model, reference.path);
  const Datum* datum = owner ? findDatum(const_cast<Model*>(owner), reference.id) : nullptr;
  return datum ? datum->type : reference.type;
}

std::optional<ZemModelitem> host::itemOf(Model* model, const Reference& reference) {
  Model* owner = modelAt(model, reference.path);
  if (!owner) return std::nullopt;
  // The owner is the model at the end of the path, not the one where the path starts. itemTypeOf
  // gets the starting model nevertheless, because it follows the path itself.
  return ZemModelitem{itemTypeOf(*model, reference), reference.id, handleOf(owner)};
}

double host::textHeightOf(Model* model, const TextStyle* style) {
  const double standard = model->record<Annotations>().textHeight;
  return style ? style->height.value_or(standard) : standard;
}

// Turns the unit axes of the plane by the style's angle. With x = {1, 0, 0}, y = {0, 1, 0} and 90
// degrees, the text runs along {0, 1, 0} and its upward direction is {-1, 0, 0}. A missing style
// or plane is replaced by a default one. Mirroring is passed on as a flag and doesn't change the
// axes.
TextAxes host::textAxesOf(const Annotation& annotation) {
  const TextStyle style = annotation.style ? *annotation.style : TextStyle();
  const AnnotationPlane plane = annotation.plane ? *annotation.plane : AnnotationPlane();
  const double angle = style.angle.value_or(0) * kPi / 180;
  const Point x = unit(plane.x), y = unit(plane.y);
  return {cos(angle) * x + sin(angle) * y, cos(angle) * y + -sin(angle) * x,
          style.isMirrored.value_or(false)};
}

namespace {

// Planes are stored by name, but a handle carries the id, hence the search. Null when the model
// has no plane with this id.
const AnnotationPlane* planeOf(const ZemAnnotationPlane* item) {
  for (const auto& [name, plane] : modelOf(item->owner)->record<Annotations>().planes) {
    if (plane.id == item->id) return &plane;
  }
  return nullptr;
}

// The map holds pointers, so lookUp gives a pointer to a pointer, which must be tested before it
// is followed.
const Annotation* annotationOfElement(const ZemAnnotationElement* item) {
  const auto* found = lookUp(modelOf(item->owner)->record<Annotations>().elements, item->id);
  return found ? *found : nullptr;
}

const AnnotationElement* elementOf(const ZemAnnotationElement* item) {
  const Annotation* annotation = annotationOfElement(item);
  return annotation ? &*annotation->element : nullptr;
}

// A line or a triangle that is drawn for an annotation: the data behind the handle
// ZemGraphicentity.
struct Entity {
  // Belongs to the model's annotation, not to the entity. Freeing a handle therefore leaves the
  // drawing intact.
  const Stroke* stroke;
};

const Stroke& strokeOf(ZemGraphicentity handle) {
  return *reinterpret_cast<const Entity*>(handle)->stroke;
}

// The number of targets says which shape the caller expects. Asking for the two ends of a triangle
// gives ZEM_TK_INVALID_TYPE and writes nothing.
ZemStatus copyPoints(const Stroke& stroke, std::initializer_list<double*> targets) {
  if (stroke.points.size() != targets.size()) return ZEM_TK_INVALID_TYPE;
  size_t i = 0;
  for (double* target : targets) answer(stroke.points[i++], target);
  return ZEM_TK_NO_ERROR;
}

}  // namespace

// ---- Host functions

namespace serve {

int ZemAnnotationElementGet(const ZemModelitem* item, ZemAnnotationElement* element) {
  const Annotation* annotation = annotationOf(item);
  if (!annotation || !annotation->element) return ZEM_TK_E_NOT_FOUND;
  *element = {ZEM_ITEM_ANNOTATION_ELEMENT, annotation->element->id, item->owner};
  return ZEM_TK_NO_ERROR;
}

int ZemAnnotationElementOrSAElementGet(const ZemModelitem* item, ZemAnnotationElement* element) {
  const Annotation* annotation = annotationOf(item);
  // Tested before the element is looked for, so an orphaned annotation is reported as
  // ZEM_TK_NOT_EXIST even when it has an element.
  if (annotation && annotation->isOrphaned) return ZEM_TK_NOT_EXIST;
  return ZemAnnotationElementGet(item, element);
}

int ZemAnnotationelemHasMissingrefs(const ZemAnnotationElement* item, int, int, int, int* flag) {
  const Annotation* annotation = annotationOfElement(item);
  if (!annotation) return ZEM_TK_BAD_INPUTS;
  // The state is asked about the annotation, not the element, so its item is put together from the
  // annotation's type and id. An annotation that a state shows doesn't count as lacking
  // references.
  const bool isShown = isShownByState({annotation->type, annotation->id, item->owner});
  return answer(annotation->element->lacksReferences && !isShown, flag);
}

int ZemAnnotationelemFeatureGet(const ZemAnnotationElement* item, ZemFeature* feature) {
  return ZemGeomitemFeatureGet(item, feature);
}

int ZemAnnotationelemReferencesCollect(const ZemAnnotationElement* item, const void*, const void*,
                                       ZemAnnotationReference** references) {
  const AnnotationElement* element = elementOf(item);
  // An element without references is answered like an unknown one, so the caller never gets an
  // empty array.
  if (!element || element->references.empty()) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemAnnotationReference> found;
  for (const Collection& collection : element->references) {
    found.push_back({collection.kind, handleTo<ZemReference>(collection)});
  }
  *references = handOut(found);
  return ZEM_TK_NO_ERROR;
}

int ZemDesignateInfoGet(const ZemAnnotationElement* item, int, int* designation, char16_t* name) {
  const AnnotationElement* element = elementOf(item);
  if (!element) return ZEM_TK_BAD_INPUTS;
  *designation = element->designation;
  return copyText("", name, ZEM_NAME_SIZE);
}

int ZemAnnotationIsInactive(const ZemModelitem* item, int* flag) {
  const Annotation* annotation = annotationOf(item);
  if (!annotation) return ZEM_TK_BAD_INPUTS;
  // A state that shows the annotation outweighs the mark "inactive" from the model file.
  return answer(annotation->isInactive && !isShownByState(*item), flag);
}

// Tells whether an annotation refers to a section. The plug-in also asks this about items that
// aren't annotations; the answer is then no.
int ZemAnnotationUsesXsecReference(const ZemModelitem* item, int* flag) {
  const Annotation* annotation = annotationOf(item);
  return answer(annotation && annotation->usesSection, flag);
}

int ZemAnnotationSecuritymarkingGet(const ZemModelitem* item, int* marking) {
  const Annotation* annotation = annotationOf(item);
  return annotation ? answer(annotation->security, marking) : ZEM_TK_BAD_INPUTS;
}

int ZemAnnotationUpdate(const ZemModelitem*) { return ZEM_TK_NO_ERROR; }

// The unique id is kept in the element, so an annotation without an element has none.
int ZemModelitemUniqueIdGet(const ZemModelitem* item, int* id) {
  const Annotation* annotation = annotationOf(item);
  if (!annotation || !annotation->element) return ZEM_TK_E_NOT_FOUND;
  return answer(annotation->element->uniqueId, id);
}

int ZemMdlDetailOptionGet(ZemMdl model, const char16_t* option, char16_t* line) {
  const auto& details = modelOf(model)->record<Annotations>().details;
  // The options come from the model file as UTF-8, so the wide name is converted before the
  // search. `line` stays unchanged when the option isn't set.
  const std::string* value = lookUp(details, plat::ToUtf8(option));
  return value ? copyText(*value, line, ZEM_LINE_SIZE) : ZEM_TK_E_NOT_FOUND;
}

int ZemSolidDefaulttextheightGet(ZemMdl model, double* height) {
  *height = textHeightOf(modelOf(model), nullptr);
  return ZEM_TK_NO_ERROR;
}

// ---- Planes

int ZemAnnotationplaneTypeGet(const ZemAnnotationPlane* item, int* type) {
  const AnnotationPlane* plane = planeOf(item);
  return plane ? answer(plane->type, type) : ZEM_TK_BAD_INPUTS;
}

int ZemAnnotationplanePlaneGet(const ZemAnnotationPlane* item, ZemPlaneFrame* frame) {
  const AnnotationPlane* plane = planeOf(item);
  if (!plane) return ZEM_TK_BAD_INPUTS;
  copyRows(frameOf(plane->origin, plane->x, plane->y), frame->xAxis, frame->yAxis, frame->normal,
           frame->origin);
  return ZEM_TK_NO_ERROR;
}

int ZemAnnotationplaneForcetoplaneflagGet(const ZemAnnotationPlane* item, int* flag) {
  const AnnotationPlane* plane = planeOf(item);
  return plane ? answer(plane->forcesTexts, flag) : ZEM_TK_BAD_INPUTS;
}

int ZemAnnotationplaneFrozenGet(const ZemAnnotationPlane* item, int* flag) {
  const AnnotationPlane* plane = planeOf(item);
  // A plane is frozen when it follows no item. For such a plane, ZemAnnotationplaneReferenceGet
  // gives ZEM_TK_E_NOT_FOUND.
  return plane ? answer(!plane->follows, flag) : ZEM_TK_BAD_INPUTS;
}

int ZemAnnotationplaneReferenceGet(const ZemAnnotationPlane* item, ZemSelection* selection) {
  const AnnotationPlane* plane = planeOf(item);
  if (!plane || !plane->follows) return ZEM_TK_E_NOT_FOUND;
  *selection = handOutSelection(modelOf(item->owner), *plane->follows);
  return ZEM_TK_NO_ERROR;
}

int ZemAnnotationplaneAngleGet(const ZemAnnotationPlane* item, double* degrees) {
  const AnnotationPlane* plane = planeOf(item);
  if (!plane) return ZEM_TK_BAD_INPUTS;
  *degrees = plane->angle;
  return ZEM_TK_NO_ERROR;
}

// ---- The host's own drawing

int ZemAnnotationGraphiceEntitiesArrayCollect(const ZemModelitem* item, int,
                                              ZemGraphicentity*** entities) {
  const Annotation* annotation = annotationOf(item);
  if (!annotation || annotation->graphics.empty()) return ZEM_TK_E_NOT_FOUND;
  std::vector<ZemGraphicentity> drawn;
  // Has to be a reference: the entities keep the address of the stroke, and a copy would be gone
  // after each turn of the loop.
  for (const Stroke& stroke : annotation->graphics) {
    drawn.push_back(reinterpret_cast<ZemGraphicentity>(handOutOne(Entity{&stroke})));
  }
  *entities = handOutOne(handOut(drawn));
  return ZEM_TK_NO_ERROR;
}

int ZemGraphicentityTypeGet(ZemGraphicentity entity, int* type) {
  return answer(strokeOf(entity).points.size() == 2 ? ZEM_ENTITY_LINE : ZEM_ENTITY_TRIANGLE, type);
}

int ZemGraphicentityColorGet(ZemGraphicentity entity, ZemColor* color) {
  // A stroke without a colour of its own is reported as not found, and `color` is left alone.
  if (!strokeOf(entity).color) return ZEM_TK_E_NOT_FOUND;
  *color = *strokeOf(entity).color;
  return ZEM_TK_NO_ERROR;
}

int ZemGraphicentityEndpointsGet(ZemGraphicentity entity, double* end1, double* end2) {
  return copyPoints(strokeOf(entity), {end1, end2});
}

// `vertices` must have room for three points. A line is refused by copyPoints before anything is
// written.
int ZemGraphicentityVerticesGet(ZemGraphicentity entity, ZemPoint3d* vertices) {
  return copyPoints(strokeOf(entity), {vertices[0], vertices[1], vertices[2]});
}

// Gives back just the small record behind the handle. It is needed once for each entity, since
// every handle was allocated separately.
int ZemGraphicentityFree(ZemGraphicentity entity) {
  giveBack(entity);
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
