// Reads annotations. Floating annotations have records of their own; the file stores the others as
// faces.
#include "structure/dvf/markup/markup.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "foundation/dpg/error.h"
#include "foundation/dpg/value.h"
#include "geometry/dgl/face.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "readers/ol/markup_text.h"
#include "readers/ol/shell.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/finite.h"

namespace ol {
namespace {

constexpr char kCodeName[] = "!ksType";

// Returns the value of the attribute "!ksType", which only annotations in files have. Like
// dvfMarkup::kind, it combines the annotation's type, how it is drawn and whether it is a security
// mark. Returns -1 when there is no such attribute.
int64_t codeOf(const dpgAttrList& attributes) {
  const dpgAttrEntry* entry = dpgAttrListGetValue(&attributes, kCodeName);
  return entry && entry->count > 0 ? strtoll(entry->values[0], nullptr, 16) : -1;
}

// Sets an annotation's type, and whether it is a security mark, from the attribute "!ksType". Then
// removes this attribute, which annotations have only in files.
void takeCode(dvfMarkup* markup) {
  constexpr uint32_t kMask = DVF_MARKUP_TYPE | DVF_MARKUP_SECURITY;
  const int64_t code = codeOf(markup->attributes);
  if (code >= 0) markup->kind = (markup->kind & ~kMask) | (static_cast<uint32_t>(code) & kMask);
  dpgAttrListRemove(&markup->attributes, dpgAttrKeyFromName(kCodeName, true));
}

// ---- Parts of both kinds of records

void addLeader(const Reader* reader, dvfMarkup* markup, const LeaderLineRecord& record) {
  if (!dvfAreFinite(record.points, record.attachPoint)) {
    dpgWarning(1, "A leader without finite positions - ignored\n");
    return;
  }
  std::vector<std::array<double, 3>> points(record.points.size() / 3);
  for (size_t i = 0; i < points.size(); i++) std::copy_n(&record.points[3 * i], 3, &points[i][0]);
  dvfMarkupLeader* leader = dvfMarkupAddLeader(markup, record.startArrowStyle, record.endArrowStyle,
                                               appearanceAt(reader, record.appearance, "Leader"),
                                               static_cast<int32_t>(points.size()),
                                               reinterpret_cast<const double(*)[3]>(points.data()));
  leader->flags = record.flags & ~(DVF_LEADER_PATH | DVF_LEADER_ID);
  dvfMarkupLeaderSetReference(leader, shareText(reader, record.path.text),
                              shareText(reader, record.id.text));
  std::copy(record.attachPoint.begin(), record.attachPoint.end(), leader->attachPoint);
  leader->secondAppearance = appearanceAt(reader, record.attachAppearance, "Leader");
}

// Adds references to items in the model to an annotation. `parts` has what was read from the
// annotation's records. The last reference is added first, since each new one is put at the front
// of the list.
void addReferences(const Reader* reader, dvfMarkup* markup, const MarkupParts& parts) {
  for (auto record = parts.references.rbegin(); record != parts.references.rend(); record++) {
    if (!(record->flags & (ReferenceRecord::PATH | ReferenceRecord::ID))) continue;
    dvfAnnotationAddReference(markup, shareText(reader, record->path.text),
                              shareText(reader, record->ids.text),
                              record->flags & DVF_REFERENCE_MARKED);
  }
}

void addTexts(const Reader* reader, dvfMarkup* markup, const MarkupParts& parts) {
  for (auto record = parts.texts.rbegin(); record != parts.texts.rend(); record++) {
    if (!dvfAreFinite(record->point, record->axisX, record->axisY)) {
      dpgWarning(1, "A text without a finite position - ignored\n");
      continue;
    }
    dvfMarkupText* text = dvfMarkupTextCreate();
    std::copy(record->point.begin(), record->point.end(), text->point);
    std::copy(record->axisX.begin(), record->axisX.end(), text->axisX);
    std::copy(record->axisY.begin(), record->axisY.end(), text->axisY);
    text->height = record->height;
    text->rotation = record->rotation;
    text->anchor = record->placement;
    text->appearance = appearanceAt(reader, record->appearance, "Text");
    dvfMarkupTextSetString(text, shareText(reader, record->text));
    dvfMarkupAddText(markup, text);
  }
}

void takeProperties(dvfMarkup* markup, MarkupParts* parts) {
  markup->properties = std::exchange(parts->properties, nullptr);
}

// ---- Floating annotations

uint32_t typeOf(Tag tag) {
  switch (tag) {
    case Tag::surfaceFinish:
      return DVF_MARKUP_SURFACE_FINISH;
    case Tag::tolerance:
      return DVF_MARKUP_TOLERANCE;
    case Tag::dimension:
      return DVF_MARKUP_DIMENSION;
    case Tag::datumFaceLabel:
      return DVF_MARKUP_PLANE_LABEL;
    case Tag::datumCurveLabel:
      return DVF_MARKUP_CURVE_LABEL;
    case Tag::datumPointLabel:
      return DVF_MARKUP_POINT_LABEL;
    case Tag::datumAxisLabel:
      return DVF_MARKUP_AXIS_LABEL;
    case Tag::datumCsysLabel:
      return DVF_MARKUP_CSYS_LABEL;
    default:
      return DVF_MARKUP_NOTE;
  }
}

void setText(const Reader* reader, dvfMarkup* annotation, const Text& text) {
  constexpr int kFirstWithCodes = 7;
  const char* shared = shareText(reader, text);
  if (!shared || !*shared) return;
  if (reader->version >= kFirstWithCodes) {
    dvfAnnotationSetName(annotation, shared);
  } else {
    dvfAnnotationSetName(annotation, markupTextConvert(shared).c_str());
  }
}

}  // namespace

void readAnnotation(Reader* reader, dvfContainer* shell) {
  Input& input = reader->input;
  AnnotationRecord record{.tag = input.tag(), .text = {}};
  if (!input.read(&record)) return;
  dvfMarkup* annotation = dvfAnnotationCreate();
  std::copy(record.point.begin(), record.point.end(), annotation->point);
  const uint32_t anchor = record.placement << DVF_MARKUP_ANCHOR_SHIFT & DVF_MARKUP_ANCHOR;
  annotation->kind = typeOf(record.tag) | DVF_MARKUP_HAS_POINT | anchor;
  setText(reader, annotation, record.text);
  MarkupParts parts;
  while (input.next() != Tag::end) {
    if (input.tag() == Tag::attributeUse) {
      readAttributeUse(reader, &annotation->attributes);
    } else if (!readMarkupPart(reader, &parts)) {
      input.skipUnexpected();
    }
  }
  if (!dvfAreFinite(record.point)) {
    dpgWarning(1, "An annotation without a finite position - ignored\n");
    dvfMarkupDelete(annotation);
    return;
  }
  takeCode(annotation);  // the tag alone doesn't determine the type
  takeProperties(annotation, &parts);
  addReferences(reader, annotation, parts);
  for (const LeaderLineRecord& leader : parts.leaders) addLeader(reader, annotation, leader);
  dvfContainerAddAnnotation(shell, annotation);
}

MarkupParts::~MarkupParts() { dpgValueListFree(properties); }

bool readMarkupPart(Reader* reader, MarkupParts* parts) {
  switch (reader->input.tag()) {
    case Tag::leaderLine:
      reader->input.read(&parts->leaders.emplace_back());
      return true;
    case Tag::reference:
      reader->input.read(&parts->references.emplace_back());
      return true;
    case Tag::markupText:
      reader->input.read(&parts->texts.emplace_back());
      while (reader->input.next() != Tag::end) reader->input.skipUnexpected();
      return true;
    case Tag::property:
      readProperty(reader, &parts->properties);
      return true;
    default:
      return false;
  }
}

// ---- Markups with meshes

namespace {

std::vector<dotGroup*> groupsOf(const dotLod* lod) {
  std::vector<dotGroup*> groups;
  for (dotGroup* group = lod->groups; group; group = group->next) groups.push_back(group);
  return groups;
}

// In the file, the texts and arrow heads of an annotation share one level of detail with its leader
// lines. Moves them from `level` to separate levels, as the model needs them. The order of the
// moved groups is reversed.
void divideLevel(const dvfMarkup* markup, dotLod* level, const std::vector<dotGroup*>& groups) {
  const bool onlyTexts = std::all_of(groups.begin(), groups.end(), [](const dotGroup* group) {
    return group->decalOffset == DVF_MARKUP_LOD_TEXT;
  });
  level->lodType = onlyTexts ? DVF_MARKUP_LOD_TEXT : DVF_MARKUP_LOD_LEADERS;
  if (onlyTexts) return;
  for (dotGroup* group : groups) {
    if (group->decalOffset != DVF_MARKUP_LOD_TEXT && group->decalOffset != DVF_MARKUP_LOD_ARROWS) {
      continue;
    }
    const auto type = static_cast<dvfMarkupLodType>(group->decalOffset);
    dotLodAddGroup(dvfMarkupGetLod(markup, type, true), group);
  }
  if (!level->groups) dotLodDelete(level);
}

// The file stores the annotation `markup` as a face. Moves the meshes of this face to the
// annotation. Returns their groups in the order of the file, since leaders refer to arrow heads by
// index.
std::vector<dotGroup*> takeMeshes(dvfMarkup* markup, dglFace* face) {
  if (!face->tessellation || !face->tessellation->lods) return {};
  dotLodSetDelete(markup->lodSet);
  markup->lodSet = std::exchange(face->tessellation, nullptr);
  dotLod* level = markup->lodSet->lods;
  if (level->hasCentre) {
    std::copy_n(level->centre, 3, markup->point);
    markup->kind |= DVF_MARKUP_HAS_POINT;
    std::fill_n(level->centre, 3, 0.f);
    level->hasCentre = false;
  }
  std::vector<dotGroup*> groups = groupsOf(level);
  if (!groups.empty()) divideLevel(markup, level, groups);
  return groups;
}

void addLeadersWithHeads(const Reader* reader, dvfMarkup* markup, const MarkupParts& parts,
                         const std::vector<dotGroup*>& groups) {
  const auto groupAt = [&](int32_t place) {
    return place >= 0 && place < static_cast<int32_t>(groups.size()) ? groups[place] : nullptr;
  };
  for (const LeaderLineRecord& record : parts.leaders) {
    const int32_t count = markup->leaderCount;
    addLeader(reader, markup, record);
    if (markup->leaderCount == count) continue;
    markup->leaders[count].startArrowGroup = groupAt(record.arrowMeshes[0]);
    markup->leaders[count].endArrowGroup = groupAt(record.arrowMeshes[1]);
    markup->kind |= DVF_MARKUP_LEADER_RECORDS;
  }
}

void fill(const Reader* reader, dvfMarkup* markup, dglFace* face, const MarkupParts& parts) {
  const std::vector<dotGroup*> groups = takeMeshes(markup, face);
  if (groups.empty() && parts.texts.empty() && parts.leaders.empty()) {
    dpgWarning(1, "Problem in reading Markup\n");
  }
  addTexts(reader, markup, parts);
  addReferences(reader, markup, parts);
  addLeadersWithHeads(reader, markup, parts, groups);
}

// Returns a new annotation of the type that `code` says, the number in the face's attribute
// "!ksType". Returns null when the face isn't an annotation but a real face.
dvfMarkup* createFor(const Reader* reader, int64_t code) {
  switch (code < 0 ? 0 : code & DVF_MARKUP_DRAW_TYPE) {
    case DVF_MARKUP_PLANAR:
      return dvfMarkupCreatePlanar(reader->shape);
    case DVF_MARKUP_PLACEMENT:
      return dvfMarkupCreatePlacement();
    case DVF_MARKUP_SCREEN:
      return dvfMarkupCreateScreen(reader->shape);
  }
  return nullptr;
}

bool isWanted(const Reader* reader, const dvfMarkup* markup) {
  switch (dvfMarkupDrawType(markup)) {
    case DVF_MARKUP_PLANAR:
      return wants(reader, DVF_OUTPUT_ANNOT_PLANAR);
    case DVF_MARKUP_SCREEN:
      return wants(reader, DVF_OUTPUT_ANNOT_SCREEN);
    default:
      return true;
  }
}

}  // namespace

bool becomeMarkup(Reader* reader, dvfContainer* shell, dglFace* face, MarkupParts* parts) {
  dvfMarkup* markup = createFor(reader, codeOf(face->attributes));
  if (!markup) return false;
  if (isWanted(reader, markup)) {
    std::swap(markup->attributes, face->attributes);
    takeCode(markup);
    takeProperties(markup, parts);
    if (dvfMarkupDrawType(markup) != DVF_MARKUP_PLACEMENT) fill(reader, markup, face, *parts);
    dvfContainerAddAnnotation(shell, markup);
  } else {
    dvfMarkupDelete(markup);
  }
  dglFaceDelete(face);
  return true;
}

}  // namespace ol
