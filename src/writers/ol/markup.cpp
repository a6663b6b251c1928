// Writes the annotations of a body. A floating annotation has its own kind of record; other
// annotations are stored as faces.
#include "structure/dvf/markup/markup.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <deque>

#include "foundation/dpg/monitor.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/value.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "structure/dapp/appearance.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shapes/body.h"
#include "writers/ol/context.h"
#include "writers/ol/markup_text.h"
#include "writers/ol/records/markup.h"
#include "writers/ol/records/topology.h"

namespace ol {
namespace {

// The attributes that are written for an annotation: its own ones, and an additional one that tells
// its type and how it is drawn.
class Attributes {
 public:
  Attributes(const Context* context, const dvfMarkup* markup) {
    uint32_t mask = DVF_MARKUP_TYPE | DVF_MARKUP_DRAW_TYPE;
    if (context->mode >= MODE_V8) mask |= DVF_MARKUP_SECURITY;
    char kind[9];
    snprintf(kind, sizeof kind, "%x", markup->kind & mask);
    dpgAttrListCopy(&list_, &markup->attributes);
    dpgAttrListSetValue(&list_, dpgAttrKeyFromName("!ksType", true), dpgStringShare(kind));

    // The label of a reference point, axis or coordinate system has an attribute that says to which
    // one it belongs. Old files contain the label but not the point, axis or system itself, so they
    // don't get this attribute.
    const uint32_t type = markup->kind & DVF_MARKUP_TYPE;
    if (context->mode < MODE_V7A && type >= DVF_MARKUP_POINT_LABEL &&
        type <= DVF_MARKUP_CSYS_LABEL) {
      dpgAttrListRemove(&list_, dpgAttrKeyFromName("!ksPId", true));
    }
  }
  ~Attributes() { dpgAttrListFree(&list_); }
  Attributes(const Attributes&) = delete;
  const dpgAttrList& list() const { return list_; }

 private:
  dpgAttrList list_ = {};
};

bool isWritten(const dvfMarkupReference* reference) {
  return reference->flags & (DVF_REFERENCE_PATH | DVF_REFERENCE_IDS);
}

bool isWritten(const dvfMarkupLeader& leader) {
  return leader.geometryKind == DVF_LEADER_POINTS && leader.pointCount > 0;
}

// ---- Records that both kinds of markups contain

void writeProperties(Context* context, const dvfMarkup* markup) {
  for (const dpgValueNode* node = markup->properties; node; node = node->next) {
    const dpgValue* value = node->value;
    if (!value) continue;
    PropertyRecord record{.name = {text(node->name)}, .type = value->type, .text = {}};
    switch (value->type) {
      case DPG_VALUE_STRING:
        record.text.text = text(value->string);
        break;
      case DPG_VALUE_FLOAT:
        record.number = value->float32;
        break;
      case DPG_VALUE_DOUBLE:
        record.number = value->float64;
        break;
      case DPG_VALUE_BYTE:
        record.number = value->byte;
        break;
      case DPG_VALUE_SHORT:
        record.number = static_cast<int16_t>(value->short16);
        break;
      case DPG_VALUE_INTEGER:
        record.number = value->integer;
        break;
      case DPG_VALUE_BOOLEAN:
        record.number = value->boolean;
        break;
    }
    write(&context->output, std::move(record));
  }
}

void writeReferences(Context* context, const dvfMarkup* markup) {
  if (context->mode < MODE_V9) return;
  for (const dvfMarkupReference* r = markup->references; r; r = r->next) {
    if (!isWritten(r)) continue;
    write(&context->output, ReferenceRecord{.flags = r->flags,
                                            .path = {text(r->path)},
                                            .ids = {text(dvfMarkupReferenceGetIds(r).c_str())}});
  }
}

using GroupPlaces = std::unordered_map<const dotGroup*, int32_t>;

void setPen(const dappAppearance* appearance, LeaderLineRecord* record) {
  if (!appearance || !appearance->imageRef) return;
  const dappImageRef* pattern = appearance->imageRef;
  const auto width = std::bit_cast<float>(pattern->values[1]);
  record->weight = width >= 0.0015f ? 4 : width > 0.00075f ? 2 : 1;
  record->lineStyle = pattern->name && strcmp(pattern->name, "D1") != 0 ? 2 : 1;
}

// Writes the leaders, the lines from an annotation to the model. `heads` maps the triangles of each
// arrow head to the index of their mesh in the file.
void writeLeaders(Context* context, const dvfMarkup* markup, const GroupPlaces& heads) {
  const auto placeOf = [&](const dotGroup* head) {
    const auto found = heads.find(head);
    return found != heads.end() ? found->second : -1;
  };
  for (const dvfMarkupLeader& leader : std::span(markup->leaders, markup->leaderCount)) {
    if (!isWritten(leader)) continue;
    LeaderLineRecord record;
    record.startArrowStyle = leader.startArrow;
    record.endArrowStyle = leader.endArrow;
    setPen(leader.appearance, &record);
    record.points.assign(leader.points[0], leader.points[leader.pointCount]);
    record.flags = leader.flags;
    if (leader.appearance && leader.appearance->material) {
      record.flags |= LeaderLineRecord::APPEARANCE;
    }
    record.path.text = text(leader.path);
    record.id.text = text(leader.id);
    std::copy_n(leader.attachPoint, 3, record.attachPoint.begin());
    record.attachAppearance = reference(context, leader.secondAppearance);
    record.appearance = reference(context, leader.appearance);
    record.arrowMeshes = {placeOf(leader.startArrowGroup), placeOf(leader.endArrowGroup)};
    write(&context->output, std::move(record));
  }
}

// ---- Floating annotations

Tag tagOf(const dvfMarkup* annotation) {
  switch (annotation->kind & DVF_MARKUP_TYPE) {
    case DVF_MARKUP_SYMBOL:
    case DVF_MARKUP_SURFACE_FINISH:
    case DVF_MARKUP_MACHINED_FINISH:
    case DVF_MARKUP_UNMACHINED_FINISH:
      return Tag::surfaceFinish;
    case DVF_MARKUP_TOLERANCE:
      return Tag::tolerance;
    case DVF_MARKUP_DIMENSION:
      return Tag::dimension;
    case DVF_MARKUP_PLANE_LABEL:
      return Tag::datumFaceLabel;
    case DVF_MARKUP_CURVE_LABEL:
      return Tag::datumCurveLabel;
    case DVF_MARKUP_POINT_LABEL:
      return Tag::datumPointLabel;
    case DVF_MARKUP_AXIS_LABEL:
      return Tag::datumAxisLabel;
    case DVF_MARKUP_CSYS_LABEL:
      return Tag::datumCsysLabel;
  }
  return Tag::note;
}

Text textOf(const Context* context, const dvfMarkup* annotation) {
  if (!annotation->name) return std::nullopt;
  if (context->mode > MODE_V7) return text(annotation->name);
  const std::string old =
      context->mode == MODE_V7 ? textWithSigns(annotation->name) : textInOldCodes(annotation->name);
  dpgMonitor(dvfModule, DVF_MONITOR_MARKUP_TEXTS, "Converted Markup text [%s] -> [%s]\n",
             annotation->name, old.c_str());
  return text(old.c_str());
}

void writeFloating(Context* context, const dvfMarkup* annotation) {
  AnnotationRecord record;
  record.tag = tagOf(annotation);
  std::copy_n(annotation->point, 3, record.point.begin());
  record.placement = (annotation->kind & DVF_MARKUP_ANCHOR) >> DVF_MARKUP_ANCHOR_SHIFT;
  record.text = textOf(context, annotation);
  open(&context->output, std::move(record));
  context->attributes.writeUses(&context->output, Attributes(context, annotation).list());
  writeProperties(context, annotation);
  writeReferences(context, annotation);
  writeLeaders(context, annotation, {});
  close(&context->output);
}

// ---- Markups with meshes

// Merges the leaders (lines to the model), the text and the arrow heads of an annotation into one
// level of detail, as shape files need it. The levels and groups are copies, but their triangles
// and lines are those of the model.
class Meshes {
 public:
  explicit Meshes(const dvfMarkup* markup) {
    if (!markup->lodSet) return;
    const dotLod* leaders = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_LEADERS, false);
    const dotLod* texts = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_TEXT, false);
    const dotLod* heads = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_ARROWS, false);
    const dotLod* merged = leaders ? leaders : texts ? texts : heads;
    gatherGroups({leaders, texts, heads}, merged);
    for (const dotLod* lod = markup->lodSet->lods; lod; lod = lod->next) {
      if (lod != merged && (lod == texts || lod == heads)) continue;
      levels_.push_back(*lod);
      if (lod == merged) complete(&levels_.back(), markup);
    }
    set_.lods = link(&levels_);
  }
  Meshes(const Meshes&) = delete;

  const dotLodSet* set() const { return set_.lods ? &set_ : nullptr; }
  const GroupPlaces& places() const { return places_; }

 private:
  // Links the records of a vector to a list, as their members `next` need it, and returns the first
  // one.
  template <class Record>
  static Record* link(std::vector<Record>* records) {
    Record* next = nullptr;
    for (size_t i = records->size(); i-- > 0; next = &(*records)[i]) (*records)[i].next = next;
    return next;
  }

  void gatherGroups(std::initializer_list<const dotLod*> lods, const dotLod* merged) {
    std::deque<const dotGroup*> order;
    for (const dotLod* lod : lods) {
      for (const dotGroup* group = lod ? lod->groups : nullptr; group; group = group->next) {
        if (lod == merged) {
          order.push_back(group);
        } else {
          order.push_front(group);
        }
      }
    }
    for (const dotGroup* group : order) {
      places_.emplace(group, static_cast<int32_t>(groups_.size()));
      groups_.push_back(*group);
      const uint8_t content = group->lod->lodType;
      if (content != DVF_MARKUP_LOD_LEADERS) groups_.back().decalOffset = int8_t(content);
    }
  }

  // Completes `level`, into which the text, leaders and arrow heads of an annotation were merged.
  // In the file, the centre of a level is the point to which the annotation is anchored. In the
  // model, the same member holds the normal of the annotation's plane, so that isn't copied.
  void complete(dotLod* level, const dvfMarkup* markup) {
    const bool hangsOnLeaders =
        dvfMarkupDrawType(markup) == DVF_MARKUP_PLANAR && markup->leaderCount > 0;
    level->groups = link(&groups_);
    level->hasCentre = (markup->kind & DVF_MARKUP_HAS_POINT) && !hangsOnLeaders;
    if (level->hasCentre) std::copy_n(markup->point, 3, level->centre);
  }

  dotLodSet set_ = {};
  std::vector<dotLod> levels_;
  std::vector<dotGroup> groups_;
  GroupPlaces places_;
};

void writeTexts(Context* context, const dvfMarkup* markup) {
  for (const dvfMarkupText* t = markup->texts; t; t = t->next) {
    if (!t->string) continue;
    open(&context->output, MarkupTextRecord{.point = std::to_array(t->point),
                                            .axisX = std::to_array(t->axisX),
                                            .axisY = std::to_array(t->axisY),
                                            .height = t->height,
                                            .rotation = t->rotation,
                                            .appearance = reference(context, t->appearance),
                                            .placement = static_cast<uint8_t>(t->anchor),
                                            .text = text(t->string)});
    close(&context->output);
  }
}

void writeAsFace(Context* context, const dvfMarkup* markup) {
  open(&context->output, FaceRecord());
  context->attributes.writeUses(&context->output, Attributes(context, markup).list());
  if (dvfMarkupDrawType(markup) != DVF_MARKUP_PLACEMENT) {
    writeProperties(context, markup);
    const Meshes meshes(markup);
    writeReferences(context, markup);
    if (context->mode >= MODE_V9) writeLeaders(context, markup, meshes.places());
    writeMeshes(context, meshes.set());
    writeTexts(context, markup);
  }
  close(&context->output);
}

// ---- Preparation

void prepareTexts(Context* context, const dvfMarkup* markup) {
  for (const dpgValueNode* node = markup->properties; node; node = node->next) {
    if (!node->value) continue;
    share(context, text(node->name));
    if (node->value->type == DPG_VALUE_STRING) share(context, text(node->value->string));
  }
  if (context->mode < MODE_V9) return;
  for (const dvfMarkupReference* r = markup->references; r; r = r->next) {
    if (!isWritten(r)) continue;
    share(context, text(r->path));
    share(context, text(dvfMarkupReferenceGetIds(r).c_str()));
  }
  for (const dvfMarkupLeader& leader : std::span(markup->leaders, markup->leaderCount)) {
    if (!isWritten(leader)) continue;
    share(context, text(leader.path));
    share(context, text(leader.id));
  }
}

}  // namespace

void prepareMarkups(Context* context, const dvfContainer* container) {
  for (const dvfMarkup* markup = container->annotations; markup; markup = markup->next) {
    context->attributes.merge(Attributes(context, markup).list());
    prepareTexts(context, markup);
    for (const dvfMarkupLeader& leader : std::span(markup->leaders, markup->leaderCount)) {
      use(context, leader.appearance);
      use(context, leader.secondAppearance);
    }
    for (const dvfMarkupText* t = markup->texts; t; t = t->next) use(context, t->appearance);
  }
}

void writeMarkups(Context* context, const dvfContainer* container) {
  for (const dvfMarkup* markup = container->annotations; markup; markup = markup->next) {
    if (dvfMarkupDrawType(markup) == DVF_MARKUP_FLOATING) {
      writeFloating(context, markup);
    } else {
      writeAsFace(context, markup);
    }
  }
}

}  // namespace ol
