// Geometric tolerances, and how this program lays out their frames.

#include <algorithm>
#include <sstream>
#include <utility>

#include "host/standin/annotations.h"
#include "host/standin/geometry/vector.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

using Text = std::optional<std::string>;  // nothing: a null entry in the interface's array

struct Indicator {
  int kind;
  std::string symbol, datum;
};

// A text beside the tolerance's frame, or in a box that continues the frame.
struct FrameText {
  std::string text;
  bool isBoxed;
  std::optional<int> justification;
};

// A leader, which is a line from a tolerance's frame to the model: the data behind the handle
// ZemGtolLeader.
struct Leader {
  int arrow;
  Selection selection;
};

struct Tolerance {
  int type;
  std::vector<std::vector<Text>> rows;  // each row is a value and its datums
  std::vector<Indicator> indicators;
  std::optional<FrameText> top, bottom, left, right;
  bool hasBoundary, isAllAround, isAllOver;
  std::vector<int> attributes;
  std::optional<Reference> on;
  std::optional<Pick> from;  // the item to which the tolerance keeps its distance
  std::vector<Collection> references;
  std::vector<Leader> leaders;  // filled when the plug-in asks for them
};

struct Tolerances {
  std::map<int, Tolerance> byId;
};

// How a tolerance is attached to the model: the data behind the handle ZemGtolAttachment.
struct Attachment {
  Model* model;
  const Annotation* annotation;
  Tolerance* tolerance;
  Selection from;
};

// ---- Keys

std::optional<FrameText> readText(JsonObject& json, const char* key) {
  static constexpr std::pair<const char*, int> kWords[] = {
      {"left", ZEM_JUSTIFY_LEFT}, {"centre", ZEM_JUSTIFY_CENTRE}, {"right", ZEM_JUSTIFY_RIGHT}};
  if (!json.has(key)) return std::nullopt;
  if (json.at(key).is_string()) return FrameText{json.get<std::string>(key), false, {}};
  JsonObject item = json.object(key);
  FrameText text = {item.get<std::string>("text"), item.get("boxed", false), {}};
  if (item.has("justify")) text.justification = readCode(item, "justify", kWords);
  return text;
}

std::vector<Text> readRow(const JsonObject& json, const nlohmann::json& row) {
  std::vector<Text> texts;
  for (const auto& text : row) {
    if (!text.is_string() && !text.is_null()) json.fail("rows", "hold something else than texts");
    texts.push_back(text.is_null() ? Text() : text.get<std::string>());
  }
  if (texts.empty() || !texts[0]) json.fail("rows", "have one without a value");
  return texts;
}

Tolerance readTolerance(JsonObject& json, Model* model) {
  static constexpr std::pair<const char*, int> kTypes[] = {
      {"straightness", ZEM_GTOL_STRAIGHTNESS},
      {"flatness", ZEM_GTOL_FLATNESS},
      {"circularity", ZEM_GTOL_CIRCULARITY},
      {"cylindricity", ZEM_GTOL_CYLINDRICITY},
      {"line profile", ZEM_GTOL_LINE_PROFILE},
      {"surface profile", ZEM_GTOL_SURFACE_PROFILE},
      {"angularity", ZEM_GTOL_ANGULARITY},
      {"perpendicularity", ZEM_GTOL_PERPENDICULARITY},
      {"parallelism", ZEM_GTOL_PARALLELISM},
      {"position", ZEM_GTOL_POSITION},
      {"concentricity", ZEM_GTOL_CONCENTRICITY},
      {"symmetry", ZEM_GTOL_SYMMETRY},
      {"circular runout", ZEM_GTOL_CIRCULAR_RUNOUT},
      {"total runout", ZEM_GTOL_TOTAL_RUNOUT}};
  static constexpr std::pair<const char*, int> kIndicators[] = {
      {"direction feature", ZEM_GTOL_DIRECTION_FEATURE},
      {"collection plane", ZEM_GTOL_COLLECTION_PLANE},
      {"intersection plane", ZEM_GTOL_INTERSECTION_PLANE},
      {"orientation plane", ZEM_GTOL_ORIENTATION_PLANE}};
  Tolerance tolerance = {};
  tolerance.type = readCode(json, "type", kTypes);
  for (const auto& row : json.at("rows")) tolerance.rows.push_back(readRow(json, row));
  json.forEach("indicators", [&](JsonObject& item) {
    tolerance.indicators.push_back({readCode(item, "kind", kIndicators),
                                    item.get<std::string>("symbol", ""),
                                    item.get<std::string>("datum", "")});
  });
  tolerance.top = readText(json, "top");
  tolerance.bottom = readText(json, "bottom");
  tolerance.left = readText(json, "left");
  tolerance.right = readText(json, "right");
  tolerance.hasBoundary = json.get("boundary", false);
  tolerance.isAllAround = json.get("around", false);
  tolerance.isAllOver = json.get("over", false);
  if (json.get("drawingonly", false)) tolerance.attributes.push_back(0);
  if (json.has("on")) {
    tolerance.on = readReference(json.get<std::string>("on"), json, "on", *model);
  }
  if (json.has("offset")) tolerance.from = readPick(json, "offset", *model);
  for (const Reference& reference : readReferences(json, "references", *model)) {
    tolerance.references.push_back({model, ZEM_REFERENCE_SINGLE, {reference}});
  }
  return tolerance;
}

// ---- Layout
// The functions below compute where a tolerance is drawn. Its position is the upper left corner of
// its frame. In a mirrored annotation, the frame covers the same area, but is read from its right
// end to its left.

Tolerance* toleranceOf(const ZemModelitem* item) {
  if (item->type != ZEM_ITEM_GTOL) return nullptr;
  return lookUp(modelOf(item->owner)->record<Tolerances>().byId, item->id);
}

size_t lengthOf(const std::string& text) {
  const std::u16string wide = plat::ToUtf16(text);
  return wide.size() - static_cast<size_t>(std::count_if(wide.begin(), wide.end(), [](char16_t c) {
           return c < ' ';  // control characters around symbols
         }));
}

// Returns how many rows a text above or below the frame adds to it: none without a box.
double boxedRowsOf(const std::optional<FrameText>& text) {
  return text && text->isBoxed ? 1 + std::count(text->text.begin(), text->text.end(), '\n') : 0;
}

struct Frame {
  Point start, along, up;
  double width, rowHeight;
  double top;  // height of the boxed text above the first row
};

Frame layOut(const ZemModelitem* item) {
  const Annotation& annotation = *annotationOf(item);
  const auto [along, up, isMirrored] = textAxesOf(annotation);
  const double height = textHeightOf(modelOf(item->owner), annotation.style);
  constexpr double kLetterWidth = 0.9;  // of the text's height
  const Tolerance& tolerance = *toleranceOf(item);
  size_t behind = 0;  // letters of the indicators, which stand behind the first row
  for (const Indicator& indicator : tolerance.indicators) {
    constexpr size_t kSigns = 4;  // a gap, a sign before the box, a bar in it and its end
    behind += kSigns + lengthOf(indicator.symbol) + lengthOf(indicator.datum);
  }
  size_t widest = 0;
  for (const auto& row : tolerance.rows) {
    size_t letters = 2 + std::exchange(behind, 0);  // 2 for the characteristic
    for (const Text& text : row) letters += 1 + lengthOf(text.value_or(""));
    widest = std::max(widest, letters);
  }
  const double width = kLetterWidth * height * static_cast<double>(widest);
  const double rowHeight = 2 * height, top = boxedRowsOf(tolerance.top) * rowHeight;
  if (isMirrored) return {annotation.at + width * along, -1 * along, up, width, rowHeight, top};
  return {annotation.at, along, up, width, rowHeight, top};
}

ZemStatus answerText(const std::optional<FrameText>& text, char16_t** wide) {
  if (!text) return ZEM_TK_E_NOT_FOUND;
  *wide = handOutWide(text->text);
  return ZEM_TK_NO_ERROR;
}

// Gives a text beside the tolerance's frame, and the lower left end of its first line. That point
// is `right` and `up` away from the start of the frame.
ZemStatus answerText(const std::optional<FrameText>& text, const ZemModelitem* item, double right,
                     double up, char16_t** wide, double* point) {
  const Frame frame = layOut(item);
  if (text) answer(frame.start + right * frame.along + up * frame.up, point);
  return answerText(text, wide);
}

struct Block {
  double width = 0;   // of the widest line
  double indent = 0;  // distance from the left side of the block to its first line
  double rise = 0;    // distance from the last line up to the first one
};

Block measure(const std::optional<FrameText>& text, double height, int justification) {
  constexpr double kLetterWidth = 0.75, kPitch = 1.5;  // of the text's height
  if (!text) return {};
  Block block;
  std::optional<double> first;
  std::istringstream lines(text->text);
  for (std::string line; std::getline(lines, line);) {
    const double width = kLetterWidth * height * static_cast<double>(lengthOf(line));
    block.width = std::max(block.width, width);
    if (first) {
      block.rise += kPitch * height;
    } else {
      first = width;
    }
  }
  const double slack = block.width - first.value_or(0);
  if (justification == ZEM_JUSTIFY_RIGHT) block.indent = slack;
  if (justification == ZEM_JUSTIFY_CENTRE) block.indent = slack / 2;
  return block;
}

// Measures a text above or below a tolerance's frame. The text is right-justified unless it has a
// justification of its own.
Block measure(const std::optional<FrameText>& text, const Frame& frame) {
  const int justification = text ? text->justification.value_or(ZEM_JUSTIFY_RIGHT) : 0;
  return measure(text, frame.rowHeight / 2, justification);
}

// Returns the point at which the leaders of a tolerance end. Without an elbow (a short line beside
// the frame), that is beside the first row of the frame, at half its height, with room for the text
// on that side. With an elbow, they end at the elbow's far end.
Point anchorOf(const ZemModelitem* item) {
  const Frame frame = layOut(item);
  const Annotation& annotation = *annotationOf(item);
  const auto [along, up, isMirrored] = textAxesOf(annotation);
  const auto& elbow = annotation.elbow;
  const bool isOnRight = elbow && dot(elbow->direction, along) > 0;
  const Tolerance& tolerance = *toleranceOf(item);
  const auto& beside = isOnRight != isMirrored ? tolerance.right : tolerance.left;
  const double height = frame.rowHeight / 2;
  const double space = beside ? measure(beside, height, ZEM_JUSTIFY_LEFT).width + 1.5 * height : 0;
  const Point side = annotation.at + (isOnRight ? frame.width + space : -space) * along -
                     (frame.top + height) * up;
  return elbow ? side + elbow->length * elbow->direction : side;
}

ZemStatus answerJustification(const std::optional<FrameText>& text, int* justification) {
  return text ? answerIf(text->justification, justification) : ZEM_TK_E_NOT_FOUND;
}

char16_t** handOutTexts(const std::vector<Text>& texts) {
  std::vector<char16_t*> wide;
  for (const Text& text : texts) wide.push_back(text ? handOutWide(*text) : nullptr);
  return handOut(wide);
}

// The frame of a geometric tolerance is a table. Returns the texts in one of its columns, one for
// each row. Column 0 has the values of the tolerance, and the others have the names of datums, the
// places from which it is measured.
char16_t** handOutColumn(const Tolerance& tolerance, size_t column) {
  std::vector<Text> texts;
  for (const auto& row : tolerance.rows) texts.push_back(column < row.size() ? row[column] : "");
  return handOutTexts(texts);
}

const Attachment& attachmentOf(ZemGtolAttachment handle) {
  return *reinterpret_cast<const Attachment*>(handle);
}

int typeOf(const Attachment& attachment) {
  if (attachment.tolerance->on) {
    const int type = attachment.tolerance->on->type;
    const bool isDatum = type == ZEM_ITEM_SET_DATUM_TAG || type == ZEM_ITEM_DATUM;
    return isDatum ? ZEM_GTOL_ON_DATUM : ZEM_GTOL_ON_ANNOTATION;
  }
  if (attachment.tolerance->from) return ZEM_GTOL_OFFSET;
  return attachment.annotation->leaders.empty() ? ZEM_GTOL_FREE : ZEM_GTOL_ON_LEADERS;
}

ZemModelitem itemOf(const Attachment& attachment) {
  return {ZEM_ITEM_GTOL, attachment.annotation->id, handleOf(attachment.model)};
}

ZemStatus answerCarrier(ZemGtolAttachment handle, int type, ZemModelitem* item) {
  const Attachment& attachment = attachmentOf(handle);
  if (typeOf(attachment) != type) return ZEM_TK_INVALID_TYPE;
  const Reference& on = *attachment.tolerance->on;
  *item = {on.type, on.id, handleOf(attachment.model)};
  return ZEM_TK_NO_ERROR;
}

}  // namespace

void host::readTolerances(JsonObject& json, Model* model) {
  forEachAnnotation(json, "tolerances", model, [&](JsonObject& item, const Annotation& annotation) {
    model->record<Tolerances>().byId[annotation.id] = readTolerance(item, model);
  });
}

namespace serve {

int ZemMdlGtolVisit(ZemMdl model, ZemItemAction action, ZemItemFilter filter, void* data) {
  for (const auto& [id, tolerance] : modelOf(model)->record<Tolerances>().byId) {
    const ZemModelitem item = {ZEM_ITEM_GTOL, id, model};
    if (int result = show(&item, action, filter, data)) return result;
  }
  return ZEM_TK_NO_ERROR;
}

int ZemGtolTypeGet(const ZemModelitem* item, int* type) {
  return answer(toleranceOf(item)->type, type);
}

int ZemGtolAttributesGet(const ZemModelitem* item, int** attributes) {
  *attributes = handOut(toleranceOf(item)->attributes);
  return ZEM_TK_NO_ERROR;
}

int ZemGtolReferencesGet(const ZemModelitem* item, ZemAnnotationReference** references) {
  std::vector<ZemAnnotationReference> found;
  for (const Collection& reference : toleranceOf(item)->references) {
    found.push_back({reference.kind, handleTo<ZemReference>(reference)});
  }
  *references = handOut(found);
  return ZEM_TK_NO_ERROR;
}

int ZemGtolTextstyleGet(const ZemModelitem* item, ZemTextStyle* style) {
  return handOutStyle(annotationOf(item)->style, style);
}

// ---- Attachments

int ZemGtolAttachGet(const ZemModelitem* item, ZemGtolAttachment* attachment) {
  Model* model = modelOf(item->owner);
  Attachment result = {model, annotationOf(item), toleranceOf(item), {}};
  if (result.tolerance->from) result.from = selectionOf(model, *result.tolerance->from);
  *attachment = reinterpret_cast<ZemGtolAttachment>(handOutOne(result));
  return ZEM_TK_NO_ERROR;
}

int ZemGtolAttachFree(ZemGtolAttachment attachment) {
  giveBack(attachment);
  return ZEM_TK_NO_ERROR;
}

int ZemGtolAttachTypeGet(ZemGtolAttachment attachment, int* type) {
  return answer(typeOf(attachmentOf(attachment)), type);
}

int ZemGtolAttachOnDatumGet(ZemGtolAttachment attachment, ZemModelitem* datum) {
  return answerCarrier(attachment, ZEM_GTOL_ON_DATUM, datum);
}

int ZemGtolAttachOnAnnotationGet(ZemGtolAttachment attachment, ZemModelitem* annotation) {
  return answerCarrier(attachment, ZEM_GTOL_ON_ANNOTATION, annotation);
}

int ZemGtolAttachFreeGet(ZemGtolAttachment handle, ZemAnnotationPlane* plane, double* point) {
  const Attachment& attachment = attachmentOf(handle);
  if (typeOf(attachment) != ZEM_GTOL_FREE) return ZEM_TK_INVALID_TYPE;
  *plane = itemOf(attachment.model, attachment.annotation->plane);
  return answer(attachment.annotation->at, point);
}

int ZemGtolAttachLeadersGet(ZemGtolAttachment handle, ZemAnnotationPlane* plane, int* kind,
                            ZemGtolLeader** leaders, double* point) {
  const Attachment& attachment = attachmentOf(handle);
  if (typeOf(attachment) != ZEM_GTOL_ON_LEADERS) return ZEM_TK_INVALID_TYPE;
  *plane = itemOf(attachment.model, attachment.annotation->plane);
  *kind = 0;
  std::vector<Leader>& ends = attachment.tolerance->leaders;
  ends.clear();
  for (const NoteLeader& leader : attachment.annotation->leaders) {
    ends.push_back({leader.arrow, selectionOf(attachment.model, leader.to)});
  }
  std::vector<ZemGtolLeader> handles;
  for (const Leader& leader : ends) handles.push_back(handleTo<ZemGtolLeader>(leader));
  *leaders = handOut(handles);
  const ZemModelitem item = itemOf(attachment);
  return answer(anchorOf(&item), point);
}

int ZemGtolAttachOffsetItemGet(ZemGtolAttachment handle, ZemSelection* selection, double* offset) {
  Attachment& attachment = *reinterpret_cast<Attachment*>(handle);
  if (typeOf(attachment) != ZEM_GTOL_OFFSET) return ZEM_TK_INVALID_TYPE;
  *selection = handleOf(&attachment.from);
  return answer(attachment.annotation->at - attachment.from.point, offset);
}

int ZemGtolleaderGet(ZemGtolLeader handle, int* arrowType, ZemSelection* selection) {
  Leader& leader = *reinterpret_cast<Leader*>(handle);
  *selection = handleOf(&leader.selection);
  return answer(leader.arrow, arrowType);
}

int ZemGtolElbowlengthGet(const ZemModelitem* item, double* length, double* direction) {
  const auto& elbow = annotationOf(item)->elbow;
  if (!elbow) return ZEM_TK_E_NOT_FOUND;
  *length = elbow->length;
  return answer(elbow->direction, direction);
}

// ---- The frame

int ZemGtolCompositeStringsGet(const ZemModelitem* item, int, char16_t*** values,
                               char16_t*** primary, char16_t*** secondary, char16_t*** tertiary) {
  size_t column = 0;
  for (char16_t*** texts : {values, primary, secondary, tertiary}) {
    *texts = handOutColumn(*toleranceOf(item), column++);
  }
  return ZEM_TK_NO_ERROR;
}

int ZemGtolIndicatorsGet(const ZemModelitem* item, int** kinds, char16_t*** symbols,
                         char16_t*** datums) {
  const std::vector<Indicator>& indicators = toleranceOf(item)->indicators;
  if (indicators.empty()) return ZEM_TK_NO_ERROR;
  std::vector<int> codes;
  std::vector<Text> signs, letters;
  for (const Indicator& indicator : indicators) {
    codes.push_back(indicator.kind);
    signs.push_back(indicator.symbol);
    letters.push_back(indicator.datum);
  }
  *kinds = handOut(codes);
  *symbols = handOutTexts(signs);
  *datums = handOutTexts(letters);
  return ZEM_TK_NO_ERROR;
}

int ZemGtolLineEnvelopeGet(const ZemModelitem* item, int, double* start, double* end) {
  const Frame frame = layOut(item);
  answer(frame.start, start);
  return answer(frame.start + frame.width * frame.along, end);
}

int ZemGtolBoundaryDisplayGet(const ZemModelitem* item, int* flag) {
  return answer(toleranceOf(item)->hasBoundary, flag);
}

int ZemGtolAllAroundGet(const ZemModelitem* item, int* flag) {
  return answer(toleranceOf(item)->isAllAround, flag);
}

int ZemGtolAllOverGet(const ZemModelitem* item, int* flag) {
  return answer(toleranceOf(item)->isAllOver, flag);
}

// ---- Texts around it

int ZemGtolAddlTextBoxedGet(const ZemModelitem* item, int side, int* flag) {
  const Tolerance& tolerance = *toleranceOf(item);
  const auto& text = side == ZEM_GTOL_TOP ? tolerance.top : tolerance.bottom;
  return answer(text && text->isBoxed, flag);
}

int ZemGtolTopTextGet(const ZemModelitem* item, char16_t** text) {
  return answerText(toleranceOf(item)->top, text);
}

int ZemGtolBottomTextGet(const ZemModelitem* item, char16_t** text) {
  return answerText(toleranceOf(item)->bottom, text);
}

int ZemGtolTopTextAndPositionGet(const ZemModelitem* item, char16_t** text, double* point) {
  const Frame frame = layOut(item);
  const auto& top = toleranceOf(item)->top;
  const Block block = measure(top, frame);
  return answerText(top, item, block.indent, frame.rowHeight / 4 + block.rise, text, point);
}

int ZemGtolBottomTextAndPositionGet(const ZemModelitem* item, char16_t** text, double* point) {
  const Frame frame = layOut(item);
  const auto& bottom = toleranceOf(item)->bottom;
  const Tolerance& tolerance = *toleranceOf(item);
  const double rows = static_cast<double>(tolerance.rows.size()) + tolerance.hasBoundary;
  return answerText(bottom, item, measure(bottom, frame).indent,
                    -frame.top - (rows + 0.75) * frame.rowHeight, text, point);
}

// Gives the text to the left of the frame. The middle of the text is at the height of the middle of
// the frame's first row.
int ZemGtolLeftTextAndPositionGet(const ZemModelitem* item, char16_t** text, double* point) {
  const Frame frame = layOut(item);
  const double height = frame.rowHeight / 2;
  const auto& left = toleranceOf(item)->left;
  const Block block = measure(left, height, ZEM_JUSTIFY_RIGHT);
  return answerText(left, item, block.indent - block.width - height,
                    block.rise / 2 - 1.5 * height - frame.top, text, point);
}

int ZemGtolRightTextAndPositionGet(const ZemModelitem* item, char16_t** text, double* point) {
  const Frame frame = layOut(item);
  const double height = frame.rowHeight / 2;
  const auto& right = toleranceOf(item)->right;
  const Block block = measure(right, height, ZEM_JUSTIFY_LEFT);
  return answerText(right, item, frame.width + height, block.rise / 2 - 1.5 * height - frame.top,
                    text, point);
}

int ZemGtolTopTextHorizJustificationGet(const ZemModelitem* item, int* justification) {
  return answerJustification(toleranceOf(item)->top, justification);
}

int ZemGtolBottomTextHorizJustificationGet(const ZemModelitem* item, int* justification) {
  return answerJustification(toleranceOf(item)->bottom, justification);
}

}  // namespace serve
