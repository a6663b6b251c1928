// Dimensions. This program doesn't measure anything: model files give the values and all that is
// drawn.

#include <algorithm>
#include <array>
#include <optional>

#include "host/standin/annotations.h"
#include "host/standin/geometry/vector.h"
#include "host/standin/inheritance.h"
#include "host/standin/session.h"
#include "host/standin/units.h"

using namespace host;

namespace {

// One step of a witness line that doesn't run straight. In the file it is a pair of a word and a
// point, such as ["jog", [1, 2, 0]].
struct PathPoint {
  Point place;
  int type;  // ZEM_WITNESS_...
};

// One of the two ends of a dimension, with its witness line and its arrow.
struct End {
  Point witness = {0, 0, 0}, arrow = {0, 0, 0};
  int arrowType = 1;
  bool isErased = false;
  std::vector<PathPoint> path;
  std::optional<Point> depth;
};

// The defaults are also what the getters answer for a dimension that has no tolerance: the type
// ZEM_TOLERANCE_NONE, deviations of 0 and no fit.
struct Tolerance {
  int type = ZEM_TOLERANCE_NONE;
  double upper = 0, lower = 0;
  std::optional<int> decimals, denominator;
  std::string fit;
  int grade = 0;
};

struct Ordinate {
  // `baseline` is the id of another dimension, or -1 when the file names none.
  int standard, baseline;
};

// What a model file says about one dimension. The optional members tell a key that is missing from
// one with a value, because some getters answer differently for the two. The place, the plane and
// the style of the text are in the Annotation with the same type and id.
struct Dimension {
  std::string symbol;
  int type;
  double value, nominal;
  int decimals;
  std::optional<int> denominator, angleUnits;
  std::optional<Tolerance> tolerance;
  std::optional<std::vector<std::string>> text;
  std::string prefix, suffix;
  bool isBasic, isInspection, isDriving;
  std::array<End, 2> ends;
  bool hasWitnessLines;
  std::optional<Ordinate> ordinate;
  int arrowState;
  std::vector<Pick> measures;
  // The plug-in gets the addresses of these entries as handles, so the list mustn't change after
  // it has been read.
  std::vector<Collection> further;
};

struct Dimensions {
  // A map doesn't move its entries, so pointers to a dimension stay valid while others are added.
  // Visits follow the order of the keys: by type first, then by id.
  std::map<std::pair<int, int>, Dimension> all;  // by type and id
};

// Returns null for an item that is no dimension. witnessLineNear tests for this; the getters below
// count on an item that was read as a dimension.
const Dimension* dimensionOf(const ZemModelitem* item) {
  return lookUp(modelOf(item->owner)->record<Dimensions>().all, {item->type, item->id});
}

// ---- Keys

Tolerance readTolerance(JsonObject json) {
  static constexpr std::pair<const char*, int> kTypes[] = {
      {"none", ZEM_TOLERANCE_NONE},
      {"deviations", ZEM_TOLERANCE_DEVIATIONS},
      {"limits", ZEM_TOLERANCE_LIMITS},
      {"plus-minus", ZEM_TOLERANCE_PLUS_MINUS},
      {"small plus-minus", ZEM_TOLERANCE_SMALL_PLUS_MINUS}};
  Tolerance tolerance;
  // Without this key the type stays ZEM_TOLERANCE_NONE, whatever deviations are given. The
  // tolerance still counts as displayed, because that depends on the object "tolerance" being
  // there.
  if (json.has("type")) tolerance.type = readCode(json, "type", kTypes);
  tolerance.upper = json.get("upper", 0.0);
  tolerance.lower = json.get("lower", 0.0);
  tolerance.decimals = json.getIf<int>("decimals");
  tolerance.denominator = json.getIf<int>("fraction");
  tolerance.fit = json.get<std::string>("fit", "");
  tolerance.grade = json.get("grade", 0);
  return tolerance;
}

// Reads a key whose value is a list with one entry for each of the dimension's two ends. Calls
// `read` with the end and its entry. An entry that is null in the file is skipped.
template <class Read>
void forEachEnd(JsonObject& json, const char* key, Dimension* dimension, Read read) {
  if (!json.has(key)) return;
  const nlohmann::json& values = json.at(key);
  if (!values.is_array() || values.size() != 2) json.fail(key, "isn't a list of two");
  for (size_t i = 0; i < 2; i++) {
    // A null keeps what the end already has: [null, 2] changes the second end alone.
    if (!values[i].is_null()) read(values[i], &dimension->ends[i]);
  }
}

void readEnds(JsonObject& json, const Annotation& annotation, Dimension* dimension) {
  static const std::map<std::string, int> kWords = {{"jog", ZEM_WITNESS_JOG},
                                                    {"break", ZEM_WITNESS_BREAK_START},
                                                    {"go on", ZEM_WITNESS_BREAK_END},
                                                    {"clip", ZEM_WITNESS_CLIP},
                                                    {"end", ZEM_WITNESS_END}};
  using Json = nlohmann::json;
  // Must come before "arrows" is read: an arrow that the file leaves out or gives as null stays at
  // the place of the text.
  for (End& end : dimension->ends) end.arrow = annotation.at;
  // The key itself decides, not its entries. With [null, null] the dimension has witness lines
  // that start at the origin.
  dimension->hasWitnessLines = json.has("witness");
  forEachEnd(json, "witness", dimension,
             [](const Json& value, End* end) { end->witness = value.get<Point>(); });
  forEachEnd(json, "arrows", dimension,
             [](const Json& value, End* end) { end->arrow = value.get<Point>(); });
  forEachEnd(json, "arrowtypes", dimension,
             [](const Json& value, End* end) { end->arrowType = value.get<int>(); });
  forEachEnd(json, "erased", dimension,
             [](const Json& value, End* end) { end->isErased = value.get<bool>(); });
  forEachEnd(json, "depths", dimension,
             [](const Json& value, End* end) { end->depth = value.get<Point>(); });
  forEachEnd(json, "paths", dimension, [&](const Json& value, End* end) {
    for (const Json& step : value) {
      const int* type = lookUp(kWords, step.at(0).get<std::string>());
      // Only the five words above are known. Any other one fails here, before the null pointer
      // would be used.
      if (!type) json.fail("paths", "have an unknown step");
      end->path.push_back({step.at(1).get<Point>(), *type});
    }
  });
}

// Returns a text as it stands in a group of a dimension's text, where "}" ends the group and "}}"
// is a brace.
std::string inGroup(const std::string& text) {
  std::string result;
  // Only the closing brace is doubled: "a}b" becomes "a}}b", and "{" stays single.
  for (const char c : text) result += c == '}' ? "}}" : std::string(1, c);
  return result;
}

// Puts the prefix and the suffix into the dimension's text, before and after the value, because the
// plug-in expects them there.
void addToText(Dimension* dimension) {
  const std::string prefix = inGroup(dimension->prefix), suffix = inGroup(dimension->suffix);
  // With nothing to add, a dimension without a text keeps none, and ZemDimensionTextGet reports
  // that it isn't found.
  if (prefix.empty() && suffix.empty()) return;
  // Gives the prefix and the suffix a line to go into. With the prefix "2x" and the suffix " TYP"
  // this becomes "{0:2x@D TYP}": " TYP" goes in at 5, behind the code, and then "2x" at 3, before
  // it.
  if (!dimension->text) dimension->text = {"{0:@D}"};
  for (std::string& line : *dimension->text) {
    const std::string code = "@D";
    const size_t value = line.find(code);
    if (value == std::string::npos) continue;
    const size_t behind = value + code.size();
    // Skip a prefix or suffix that the file has already written into the text.
    if (line.find(suffix, behind) == std::string::npos) line.insert(behind, suffix);
    // The prefix goes in after the suffix, because it moves the value and would make `behind`
    // wrong. An empty prefix is found at once, so nothing is inserted for it; the same holds for
    // an empty suffix above.
    if (line.rfind(prefix, value) == std::string::npos) line.insert(value, prefix);
    // Only the first line that shows the value gets the prefix and the suffix.
    return;
  }
}

Dimension readDimension(JsonObject& json, const Annotation& annotation, Model* model) {
  static constexpr std::pair<const char*, int> kTypes[] = {{"linear", 1},
                                                           {"radius", ZEM_DIM_RADIUS},
                                                           {"diameter", ZEM_DIM_DIAMETER},
                                                           {"angle", ZEM_DIM_ANGLE}};
  static constexpr std::pair<const char*, int> kUnits[] = {{"degrees", ZEM_ANGLE_DEGREES},
                                                           {"minutes", ZEM_ANGLE_MINUTES},
                                                           {"seconds", ZEM_ANGLE_SECONDS}};
  Dimension dimension = {};
  // The annotation with the id 12 is called "d12" unless the file gives a symbol.
  dimension.symbol = json.get("symbol", "d" + std::to_string(annotation.id));
  dimension.type = json.has("type") ? readCode(json, "type", kTypes) : 1;
  dimension.value = json.get("value", 0.0);
  // Follows the reading of the value, which is the nominal value too unless the file says
  // otherwise.
  dimension.nominal = json.get("nominal", dimension.value);
  dimension.decimals = json.get("decimals", 2);
  dimension.denominator = json.getIf<int>("fraction");
  if (json.has("angleunits")) dimension.angleUnits = readCode(json, "angleunits", kUnits);
  if (json.has("tolerance")) dimension.tolerance = readTolerance(json.object("tolerance"));
  dimension.text = json.getIf<std::vector<std::string>>("text");
  dimension.prefix = json.get<std::string>("prefix", "");
  dimension.suffix = json.get<std::string>("suffix", "");
  // Needs the text, the prefix and the suffix, so it has to follow all three.
  addToText(&dimension);
  dimension.isBasic = json.get("basic", false);
  dimension.isInspection = json.get("inspection", false);
  dimension.isDriving = json.get("driving", false);
  dimension.arrowState = json.get("arrowstate", 0);
  if (json.has("ordinate")) {
    JsonObject ordinate = json.object("ordinate");
    dimension.ordinate = {ordinate.get("standard", 0), ordinate.get("baseline", -1)};
  }
  readEnds(json, annotation, &dimension);
  for (const Reference& reference : readReferences(json, "measures", *model)) {
    dimension.measures.push_back({reference});
  }
  for (const Reference& reference : readReferences(json, "references", *model)) {
    // Every reference becomes a collection of its own with a single member, so the plug-in gets
    // one handle for each.
    dimension.further.push_back({model, ZEM_REFERENCE_SINGLE, {reference}});
  }
  return dimension;
}

// ---- Places

// Where a dimension is drawn: the data behind the handle ZemDimlocation.
struct Location {
  // The two pointers lead into the records of the model. A location is therefore only good for as
  // long as these are, and it owns neither of them.
  const Annotation* annotation;
  const Dimension* dimension;
  Matrix matrix;  // from the model to the points that are answered
};

const Location& locationOf(ZemDimlocation handle) {
  return *reinterpret_cast<const Location*>(handle);
}

// The points that a location answers pass through here, so that they are all in the coordinates
// chosen when the location was made.
ZemStatus answerPoint(const Location& location, const Point& point, double* result) {
  return answer(transform(location.matrix, point), result);
}

// Returns the matrix that converts coordinates of the model into those of the top assembly. If
// several components show the model, the first one counts.
Matrix placementInTop(Model* model) {
  // Climbs from the model to an assembly that shows it, and from there on by calling itself. For a
  // part in a subassembly, the placement of the part comes first and that of the subassembly
  // second. A model that no assembly shows is at the top and gets the identity.
  for (const auto& [name, assembly] : session.models) {
    for (const Feature& feature : assembly->features) {
      // A component that isn't loaded has no model and so never matches.
      if (!feature.component || feature.component->model != model) continue;
      return multiply(withUnits(feature.component->placement, model, assembly.get()),
                      placementInTop(assembly.get()));
    }
  }
  return identity();
}

}  // namespace

void host::readDimensions(JsonObject& json, Model* model) {
  forEachAnnotation(json, "dimensions", model, [&](JsonObject& item, const Annotation& annotation) {
    // The key has the annotation's type as well as its id, since ordinary and reference dimensions
    // are kept in the same map.
    model->record<Dimensions>().all[{annotation.type, annotation.id}] =
        readDimension(item, annotation, model);
  });
}

// Returns 1 or 2 for the witness line that is nearer to the point, which is also how
// ZemDimlocationWitnesslinepointsGet counts them, or 0 if the item has none. When both are equally
// near, the first one wins.
int host::witnessLineNear(const ZemModelitem& item, const Point& point) {
  const Dimension* dimension = dimensionOf(&item);
  if (!dimension || !dimension->hasWitnessLines) return 0;
  // Takes the distance to the stretch from the witness point to the arrow. From (0, 0, 0) to (0,
  // 10, 0), the point (3, 5, 0) has the share 50 / 100 = 0.5 and the distance 3. The point (0, 14,
  // 0) has the share 1.4, which is cut to 1, and the distance 4.
  const auto distanceTo = [&](const End& end) {
    const Point line = end.arrow - end.witness;
    const double size = dot(line, line);
    // When the arrow lies on the witness point, the line has no length. The share is then 0
    // instead of a division by zero, and the distance is that to the witness point.
    const double share = size > 0 ? dot(point - end.witness, line) / size : 0;
    return length(point - end.witness - std::clamp(share, 0.0, 1.0) * line);
  };
  return distanceTo(dimension->ends[0]) <= distanceTo(dimension->ends[1]) ? 1 : 2;
}

namespace serve {

int ZemSolidDimensionVisit(ZemMdl model, int kind, ZemItemAction action, ZemItemFilter filter,
                           void* data) {
  // Any kind other than 0 asks for the reference dimensions.
  const int type = kind == 0 ? ZEM_ITEM_DIMENSION : ZEM_ITEM_REF_DIMENSION;
  for (const auto& [key, dimension] : modelOf(model)->record<Dimensions>().all) {
    if (key.first != type) continue;
    const ZemModelitem item = {type, key.second, model};
    // A result other than 0 ends the visit and becomes the answer.
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemFeatureDimensionVisit(const ZemFeature* feature, ZemItemAction action, ZemItemFilter filter,
                             void* data) {
  Model* model = modelOf(feature->owner);
  for (const auto& [key, dimension] : model->record<Dimensions>().all) {
    // A Dimension doesn't know its feature; the model's item of the same type and id does. Both
    // ordinary and reference dimensions are shown.
    const Item* known = model->findItem(key.first, key.second);
    if (!known || known->feature != feature->id) continue;
    const ZemModelitem item = {key.first, key.second, feature->owner};
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemDimensionTypeGet(const ZemModelitem* item, int* type) {
  return answer(dimensionOf(item)->type, type);
}

int ZemDimensionSymbolGet(const ZemModelitem* item, char16_t* symbol) {
  return copyText(dimensionOf(item)->symbol, symbol, ZEM_NAME_SIZE);
}

int ZemDimensionPlaneGet(const ZemModelitem* item, ZemAnnotationPlane* plane) {
  *plane = itemOf(modelOf(item->owner), annotationOf(item)->plane);
  return ZEM_TK_NO_ERROR;
}

int ZemDimensionTextstyleGet(const ZemModelitem* item, ZemTextStyle* style) {
  return handOutStyle(annotationOf(item)->style, style);
}

int ZemDimensionIsBasic(const ZemModelitem* item, int* flag) {
  return answer(dimensionOf(item)->isBasic, flag);
}

int ZemDimensionIsInspection(const ZemModelitem* item, int* flag) {
  return answer(dimensionOf(item)->isInspection, flag);
}

int ZemDimensionIsDriving(const ZemModelitem* item, int* flag) {
  return answer(dimensionOf(item)->isDriving, flag);
}

// ---- The value

int ZemDimensionNomvalueGet(const ZemModelitem* item, double* value) {
  *value = dimensionOf(item)->nominal;
  return ZEM_TK_NO_ERROR;
}

int ZemDimensionValueGet(const ZemModelitem* item, double* value) {
  *value = dimensionOf(item)->value;
  return ZEM_TK_NO_ERROR;
}

int ZemDimensionDecimalsGet(const ZemModelitem* item, int* decimals) {
  return answer(dimensionOf(item)->decimals, decimals);
}

int ZemDimensionIsFractional(const ZemModelitem* item, int* flag) {
  // A dimension is fractional when its file has the key "fraction", which gives the denominator.
  return answer(dimensionOf(item)->denominator.has_value(), flag);
}

int ZemDimensionDenominatorGet(const ZemModelitem* item, int* denominator) {
  return answerIf(dimensionOf(item)->denominator, denominator);
}

int ZemDimensionAngularUnitsGet(const ZemModelitem* item, int, int* units) {
  return answerIf(dimensionOf(item)->angleUnits, units);
}

int ZemDimensionIsToleranceDisplayed(const ZemModelitem* item, int* flag) {
  // Asks only whether there is a tolerance, so this is true even for one of the type
  // ZEM_TOLERANCE_NONE.
  return answer(dimensionOf(item)->tolerance.has_value(), flag);
}

int ZemDimensionToltypeGet(const ZemModelitem* item, int* type) {
  return answer(dimensionOf(item)->tolerance.value_or(Tolerance()).type, type);
}

int ZemDimensionToleranceGet(const ZemModelitem* item, double* upper, double* lower) {
  const Tolerance tolerance = dimensionOf(item)->tolerance.value_or(Tolerance());
  *upper = tolerance.upper;
  *lower = tolerance.lower;
  return ZEM_TK_NO_ERROR;
}

int ZemDimensionTollabelGet(const ZemModelitem* item, int* table, char16_t* label, int* grade) {
  // The file names no table, so the table is told from the label: a tolerance with the fit "H" and
  // the grade 7 is from the table of fits, and one without a fit is from none.
  const Tolerance tolerance = dimensionOf(item)->tolerance.value_or(Tolerance());
  *table = tolerance.fit.empty() ? ZEM_TOLERANCE_TABLE_NONE : ZEM_TOLERANCE_TABLE_FITS;
  *grade = tolerance.grade;
  return copyText(tolerance.fit, label, ZEM_NAME_SIZE);
}

int ZemDimensionTolerancedecimalsGet(const ZemModelitem* item, int* decimals) {
  // These are the decimals of the tolerance alone. Those of the dimension aren't used in their
  // place.
  return answerIf(dimensionOf(item)->tolerance.value_or(Tolerance()).decimals, decimals);
}

int ZemDimensionTolerancedenominatorGet(const ZemModelitem* item, int* denominator) {
  return answerIf(dimensionOf(item)->tolerance.value_or(Tolerance()).denominator, denominator);
}

// ---- The text around it

int ZemDimensionTextGet(const ZemModelitem* item, ZemLine** lines) {
  // The lines already contain the prefix and the suffix, which addToText put in when the file was
  // read.
  const auto& text = dimensionOf(item)->text;
  if (!text) return ZEM_TK_E_NOT_FOUND;
  *lines = static_cast<ZemLine*>(newArray(static_cast<int>(text->size()), sizeof(ZemLine), 1));
  for (size_t i = 0; i < text->size(); i++) {
    // The first line that can't be copied ends the loop with its status. By then the array is
    // already in `lines`.
    if (int status = copyText((*text)[i], (*lines)[i], ZEM_LINE_SIZE)) return status;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemDimensionPrefixGet(const ZemModelitem* item, char16_t* prefix) {
  // Gives the prefix as it stands in the file. Only its copy within the dimension's text has
  // doubled braces.
  return copyText(dimensionOf(item)->prefix, prefix, ZEM_LINE_SIZE);
}

int ZemDimensionSuffixGet(const ZemModelitem* item, char16_t* suffix) {
  return copyText(dimensionOf(item)->suffix, suffix, ZEM_LINE_SIZE);
}

// Gives the model with this number. Models are numbered from 1 in the order of their names, as far
// as they are in memory.
int ZemPostfixIdToSolid(int id, ZemMdl* model) {
  for (const auto& [name, known] : session.models) {
    // Counts down to the wanted model: with the id 2, the first model leaves 1 and the second
    // leaves 0. An id of 0 or less never reaches 0 and finds nothing.
    if (--id != 0) continue;
    *model = handleOf(known.get());
    return ZEM_TK_NO_ERROR;
  }
  return ZEM_TK_E_NOT_FOUND;
}

// ---- What it measures

int ZemDimensionReferencesGet(const ZemModelitem* item, ZemSelection** selections) {
  std::vector<ZemSelection> found;
  for (const Pick& pick : dimensionOf(item)->measures) {
    found.push_back(handOutSelection(modelOf(item->owner), pick));
  }
  *selections = handOut(found);
  return ZEM_TK_NO_ERROR;
}

int ZemDimensionAttachmentsGet(const ZemModelitem* item, int* kind, ZemDimattachment** attachments,
                               int, int) {
  std::vector<ZemDimattachment> found;
  for (const Pick& pick : dimensionOf(item)->measures) {
    // An attachment has room for two selections. What is measured goes into the first, and the
    // second stays null, which ZemDimattachmentarrayFree allows for.
    found.push_back({{handOutSelection(modelOf(item->owner), pick), nullptr}});
  }
  *attachments = handOut(found);
  return answer(0, kind);
}

int ZemDimattachmentarrayFree(ZemDimattachment** attachments) {
  // The selections are freed before the array, because they can only be reached through it. The
  // caller's pointer is cleared at the end.
  for (int i = 0; i < arraySize(*attachments); i++) {
    for (ZemSelection selection : (*attachments)[i].selections) {
      if (selection) ZemSelectionFree(&selection);
    }
  }
  giveBack(*attachments);
  *attachments = nullptr;
  return ZEM_TK_NO_ERROR;
}

// Gives additional items that one side of a dimension refers to: the first side (0) or the second
// one. Model files only have such items for the first side.
int ZemDimensionAdditionalRefsGet(const ZemModelitem* item, int side,
                                  ZemAnnotationReference** references) {
  std::vector<ZemAnnotationReference> found;
  for (const Collection& reference : dimensionOf(item)->further) {
    // The handle is the address of the collection in the model's record, not of a copy. Any side
    // other than 0 gets an empty list.
    if (side == 0) found.push_back({reference.kind, handleTo<ZemReference>(reference)});
  }
  *references = handOut(found);
  return ZEM_TK_NO_ERROR;
}

// ---- Where it is drawn

int ZemDimensionLocationGet(const ZemModelitem* item, ZemView view, int, ZemDimlocation* location) {
  // Given a view, the points stay in the coordinates of the model. Without one, they are converted
  // into those of the top assembly.
  const Matrix matrix = view ? identity() : placementInTop(modelOf(item->owner));
  *location = reinterpret_cast<ZemDimlocation>(
      handOutOne(Location{annotationOf(item), dimensionOf(item), matrix}));
  return ZEM_TK_NO_ERROR;
}

int ZemDimlocationFree(ZemDimlocation location) {
  // Frees the location alone. The annotation and the dimension to which it points stay with the
  // model.
  giveBack(location);
  return ZEM_TK_NO_ERROR;
}

// Gives the point at which the dimension line meets the text. If there is an elbow (a short line
// beside the text), it is the point where the dimension line meets the elbow.
int ZemDimlocationTextGet(ZemDimlocation handle, double* point, int* hasElbow, double* length) {
  const Location& location = locationOf(handle);
  const auto& [at, elbow, plane] =
      std::tie(location.annotation->at, location.annotation->elbow, location.annotation->plane);
  *hasElbow = elbow.has_value();
  // Without an elbow, `length` isn't written. With one, its sign tells the side: an elbow of
  // length 5 along the plane's x axis gives -5, and one against it gives 5. If there is no plane,
  // the result is -5 as well.
  if (!elbow) return answerPoint(location, at, point);
  *length = -elbow->length * (plane ? dot(elbow->direction, unit(plane->x)) : 1);
  // The elbow starts at the place of the text, so its far end is where the dimension line arrives.
  return answerPoint(location, at + elbow->length * elbow->direction, point);
}

int ZemDimlocationWitnesslinesGet(ZemDimlocation handle, double* end1, double* end2) {
  const Location& location = locationOf(handle);
  // Without the key "witness" the ends have no witness points of their own, and neither point is
  // written.
  if (!location.dimension->hasWitnessLines) return ZEM_TK_INVALID_TYPE;
  answerPoint(location, location.dimension->ends[0].witness, end1);
  return answerPoint(location, location.dimension->ends[1].witness, end2);
}

int ZemDimlocationWitnesslinepointsGet(ZemDimlocation handle, int line, ZemPoint3d** points,
                                       int** types) {
  const Location& location = locationOf(handle);
  // `line` is 1 or 2, while the ends are counted from 0.
  const End& end = location.dimension->ends[line - 1];
  if (end.isErased) return ZEM_TK_BAD_CONTEXT;
  std::vector<int> codes;
  *points =
      static_cast<ZemPoint3d*>(newArray(static_cast<int>(end.path.size()), sizeof(ZemPoint3d), 1));
  for (const PathPoint& step : end.path) {
    // The number of codes so far is the index of this step, because its code is added only
    // afterwards. The two arrays therefore have the same length and order.
    answerPoint(location, step.place, (*points)[codes.size()]);
    codes.push_back(step.type);
  }
  *types = handOut(codes);
  return ZEM_TK_NO_ERROR;
}

int ZemDimlocationZExtensionlinesGet(ZemDimlocation handle, int* has1, double* end1, int* has2,
                                     double* end2) {
  const Location& location = locationOf(handle);
  const auto& [first, second] = location.dimension->ends;
  // A point is written only for an end that has a depth, so the caller has to look at the flags
  // before using the points.
  if (first.depth) answerPoint(location, *first.depth, end1);
  if (second.depth) answerPoint(location, *second.depth, end2);
  *has1 = first.depth.has_value();
  return answer(second.depth.has_value(), has2);
}

int ZemDimlocationArrowsGet(ZemDimlocation handle, double* end1, double* end2) {
  const Location& location = locationOf(handle);
  // Unlike witness lines, arrows have a place in any dimension: the file's, or else that of the
  // text.
  answerPoint(location, location.dimension->ends[0].arrow, end1);
  return answerPoint(location, location.dimension->ends[1].arrow, end2);
}

int ZemDimlocationArrowtypesGet(ZemDimlocation handle, int* type1, int* type2) {
  const auto& [first, second] = locationOf(handle).dimension->ends;
  *type1 = first.arrowType;
  return answer(second.arrowType, type2);
}

int ZemDimensionArrowstateGet(const ZemModelitem* item, int, int* state) {
  return answer(dimensionOf(item)->arrowState, state);
}

int ZemDimensionIsOrdinate(const ZemModelitem* item, int* flag, ZemModelitem* baseline) {
  const auto& ordinate = dimensionOf(item)->ordinate;
  // The baseline is written only for an ordinate dimension and is taken to be an ordinary
  // dimension. Its id is -1 when the file gives none.
  if (ordinate) *baseline = {ZEM_ITEM_DIMENSION, ordinate->baseline, item->owner};
  return answer(ordinate.has_value(), flag);
}

int ZemDimensionOrdinatestandardGet(const ZemModelitem* item, int* standard) {
  const auto& ordinate = dimensionOf(item)->ordinate;
  // A dimension without the key "ordinate" follows no such standard, so the question itself is
  // refused.
  return ordinate ? answer(ordinate->standard, standard) : ZEM_TK_INVALID_TYPE;
}

}  // namespace serve
