/*
 * Creates, fills and deletes annotation records and the leaders and texts they own. The draw type
 * stored in `kind` at creation decides how the memory shared by `name` and `lodSet` is read, so
 * lookups and deletion test it before they use either. Leaders lie in one growing array and each
 * owns its points or holds a reference to a curve, while texts form a linked list. Deletion first
 * takes the record out of its container, then releases what it owns, and the record itself last.
 */
#include "structure/dvf/markup/markup.h"

#include <algorithm>
#include <cassert>
#include <cstring>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/text.h"
#include "foundation/dpg/value.h"
#include "geometry/dgl/curve.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "structure/dvf/assembly/annotation_ids.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/list.h"
#include "structure/dvf/markup/markup_stroke.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"

namespace {

constexpr uint32_t kMiddleAnchor = 5;
constexpr float kArrowRatioUnit = 64;

// With an octree, the markup gets an empty set of meshes that is registered there at once. Without
// one, no set is made, which is what floating annotations and placements need.
dvfMarkup* create(uint32_t kind, dotOctree* octree) {
  dvfMarkup* markup = dpgPoolNew<dvfMarkup>();
  markup->kind = kind;
  if (octree) {
    markup->lodSet = dotLodSetCreate();
    dotOctreeAddLodSet(octree, markup->lodSet);
  }
  return markup;
}

// Appends `count` leaders (lines from the annotation to the model) whose fields are all zero, and
// returns the first of them.
dvfMarkupLeader* appendLeaders(dvfMarkup* markup, int32_t count) {
  const size_t size = (markup->leaderCount + count) * sizeof(dvfMarkupLeader);
  markup->leaders = static_cast<dvfMarkupLeader*>(dpgRealloc(markup->leaders, size));
  dvfMarkupLeader* added = markup->leaders + markup->leaderCount;
  // Memory gained by reallocation has no defined content. Zeros make each new leader a point
  // leader without points, arrows or references, so callers set only what differs.
  std::fill_n(added, count, dvfMarkupLeader{});
  markup->leaderCount += count;
  return added;
}

dvfMarkupLeader* appendLeader(dvfMarkup* markup, uint8_t startArrow, uint8_t endArrow,
                              dappAppearance* appearance) {
  dvfMarkupLeader* leader = appendLeaders(markup, 1);
  leader->startArrow = startArrow;
  leader->endArrow = endArrow;
  leader->appearance = appearance;
  return leader;
}

double (*copyPoints(const double (*points)[3], int32_t count))[3] {
  auto* copy = static_cast<double(*)[3]>(dpgMalloc(count * sizeof *points));
  if (count) memcpy(copy, points, count * sizeof *points);
  return copy;
}

// Adds a reference for the leader, which dvfMarkupFreeLeaders gives back. The caller's own
// reference isn't taken over.
void hold(dvfMarkupLeader* leader, dglCurve* curve) {
  leader->curve = curve;
  if (curve) curve->refCount++;
}

}  // namespace

// Anchor 5 is the middle of the text's centre. Shifted by 16 bits it becomes 0x50000, within the
// mask DVF_MARKUP_ANCHOR.
dvfMarkup* dvfAnnotationCreate() {
  return create(DVF_MARKUP_FLOATING | kMiddleAnchor << DVF_MARKUP_ANCHOR_SHIFT, nullptr);
}

void dvfAnnotationSetName(dvfMarkup* annotation, const char* text) {
  // Only floating annotations have a text in `name`. In the others, the same memory holds `lodSet`,
  // the pointer to their meshes.
  assert(dvfMarkupDrawType(annotation) == DVF_MARKUP_FLOATING);
  dpgReplaceText(&annotation->name, text);
}

dvfMarkup* dvfMarkupCreatePlanar(dvfShape* shape) {
  return create(DVF_MARKUP_PLANAR, shape->octree);
}

dvfMarkup* dvfMarkupCreateScreen(dvfShape* shape) {
  return create(DVF_MARKUP_SCREEN, shape->octree);
}

dvfMarkup* dvfMarkupCreatePlacement() { return create(DVF_MARKUP_PLACEMENT, nullptr); }

dotLod* dvfMarkupGetLod(const dvfMarkup* markup, dvfMarkupLodType type, bool create) {
  // The draw type must be tested first: in a floating annotation, `lodSet` would be the pointer to
  // its text. Placements have no set and get null even if `create` is true.
  if (dvfMarkupDrawType(markup) == DVF_MARKUP_FLOATING || !markup->lodSet) return nullptr;
  for (dotLod* lod = markup->lodSet->lods; lod; lod = lod->next) {
    // Levels of the right type that start at a greater distance are passed over.
    if (lod->lodType == type && lod->nearDist == 0) return lod;
  }
  if (!create) return nullptr;
  dotLod* lod = dotLodCreate();
  lod->lodType = type;
  dotLodSetAddLod(markup->lodSet, lod);
  return lod;
}

// ---- Leaders

dvfMarkupLeader* dvfMarkupAddLeader(dvfMarkup* markup, uint8_t startArrow, uint8_t endArrow,
                                    dappAppearance* appearance, int32_t pointCount,
                                    const double (*points)[3]) {
  // The geometry kind stays 0, which is DVF_LEADER_POINTS. The points are copied, so the caller
  // keeps its array.
  dvfMarkupLeader* leader = appendLeader(markup, startArrow, endArrow, appearance);
  leader->pointCount = pointCount;
  leader->points = copyPoints(points, pointCount);
  return leader;
}

dvfMarkupLeader* dvfMarkupAddCurveLeader(dvfMarkup* markup, uint8_t startArrow, uint8_t endArrow,
                                         dappAppearance* appearance, dglCurve* curve) {
  dvfMarkupLeader* leader = appendLeader(markup, startArrow, endArrow, appearance);
  leader->geometryKind = DVF_LEADER_CURVE;
  hold(leader, curve);
  return leader;
}

void dvfMarkupAddLeaders(dvfMarkup* markup, const dvfMarkupLeader* leaders, int32_t count) {
  assert(!count || leaders != markup->leaders);  // appendLeaders may move the markup's own leaders
  bool haveHeads = false;
  dvfMarkupLeader* added = appendLeaders(markup, count);
  for (int32_t i = 0; i < count; i++) {
    // This also copies the pointer to the source's points or curve. It is replaced below, since
    // otherwise both leaders would release the same geometry.
    added[i] = leaders[i];
    haveHeads |= leaders[i].flags & DVF_LEADER_ARROWS;
    if (leaders[i].geometryKind == DVF_LEADER_CURVE) {
      hold(&added[i], leaders[i].curve ? dglCurveCopy(leaders[i].curve, nullptr) : nullptr);
    } else {
      added[i].points = copyPoints(leaders[i].points, leaders[i].pointCount);
    }
  }
  // The copies still point to the arrow heads of their source. This is checked once, after all
  // leaders are in place.
  if (haveHeads) dvfMarkupForgetLostHeads(markup);
}

// Paths and ids are shared strings and arrow heads belong to the markup's meshes, so neither is
// freed here.
void dvfMarkupFreeLeaders(dvfMarkupLeader* leaders, int32_t count) {
  for (int32_t i = 0; i < count; i++) {
    if (leaders[i].geometryKind == DVF_LEADER_CURVE) {
      dglCurveRelease(leaders[i].curve);
    } else {
      free(leaders[i].points);
    }
  }
  free(leaders);
}

// The length is kept as a ratio in 64ths of the width, rounded down to fit a byte. Length 3 and
// width 2 give 96, which reads back as 96 * 2 / 64 = 3. Length 10 and width 2 would give 320, are
// capped at 255 and read back as about 7.97. A negative length clears the size, as a width of 0
// does.
void dvfMarkupLeaderSetArrowSize(dvfMarkupLeader* leader, double length, double width) {
  const bool isSet = width > 0 && length >= 0;
  leader->arrowSize = isSet ? static_cast<float>(width) : 0;
  leader->arrowRatio =
      isSet ? static_cast<uint8_t>(std::min(length * kArrowRatioUnit / width, 255.0)) : 0;
}

double dvfMarkupLeaderArrowLength(const dvfMarkupLeader* leader) {
  return leader->arrowRatio * leader->arrowSize / kArrowRatioUnit;
}

void dvfMarkupLeaderSetReference(dvfMarkupLeader* leader, const char* path, const char* id) {
  if (path) {
    leader->flags |= DVF_LEADER_PATH;
    leader->path = dpgStringShare(path);
  }
  if (id) {
    leader->flags |= DVF_LEADER_ID;
    leader->id = dpgStringShare(id);
  }
}

// ---- Texts

dvfMarkupText* dvfMarkupTextCreate() {
  dvfMarkupText* text = dpgPoolNew<dvfMarkupText>();
  text->axisX[0] = 1;
  text->axisY[1] = 1;
  return text;
}

void dvfMarkupTextSetString(dvfMarkupText* text, const char* string) {
  dpgReplaceText(&text->string, string);
}

void dvfMarkupAddText(dvfMarkup* markup, dvfMarkupText* text) { dvfListPush(&markup->texts, text); }

// Frees the whole list from `first` on. The caller must not use its list head afterwards.
void dvfMarkupFreeTexts(dvfMarkupText* first) {
  while (first) {
    dvfMarkupText* next = first->next;
    free(first->string);
    dpgPoolDelete(first);
    first = next;
  }
}

// ---- The record as a whole

dvfMarkup* dvfContainerFindMarkup(const dvfContainer* container, const char* id) {
  dvfMarkup* markup = container->annotations;
  while (markup && dpgStrcmp(dpgAttrListGetId(&markup->attributes), id) != 0) {
    markup = markup->next;
  }
  return markup;
}

// The id is forgotten while the markup is still in its container's list. The markup keeps its
// contents.
void dvfMarkupUnlink(dvfMarkup* markup) {
  dvfAnnotationIdForget(markup);
  dvfChainLeave(markup, &dvfContainer::annotations);
}

void dvfMarkupDelete(dvfMarkup* markup) {
  dvfMarkupUnlink(markup);
  dvfMarkupFreeLeaders(markup->leaders, markup->leaderCount);
  // `kind` must still have the draw type of creation here. With another one, a text would be
  // deleted as a set of meshes or the reverse.
  if (dvfMarkupDrawType(markup) == DVF_MARKUP_FLOATING) {
    free(markup->name);
  } else {
    dotLodSetDelete(markup->lodSet);
  }
  dpgAttrListFree(&markup->attributes);
  dpgValueListFree(markup->properties);
  dvfMarkupFreeTexts(markup->texts);
  dvfMarkupFreeReferences(markup);
  dpgPoolDelete(markup);
}
