#include <algorithm>
#include <cmath>
#include <map>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/value.h"
#include "geometry/dgl/curve.h"
#include "geometry/dm/matrix.h"
#include "geometry/dm/vector.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "structure/dvf/markup/markup.h"

namespace {

using GroupCopies = std::map<const dotGroup*, dotGroup*>;

// Copies the meshes of a markup and stores in `copies` which mesh group became which. dotLodCopy
// can't be used: it joins groups that look alike, but each leader needs its own arrow heads.
dotLodSet* copyMeshes(dotOctree* octree, const dotLodSet* source, const float* matrix,
                      GroupCopies* copies) {
  dotLodSet* set = dotLodSetCreate();
  dotOctreeAddLodSet(octree, set);
  for (const dotLod* lod = source->lods; lod; lod = lod->next) {
    dotLod* copy = dotLodCreate();
    copy->nearDist = lod->nearDist;
    copy->farDist = lod->farDist;
    copy->lodType = lod->lodType;
    copy->hasCentre = lod->hasCentre;
    // In the meshes of markups, the field `centre` holds the normal of the plane. It is copied
    // unchanged here, since dglMarkupTransform turns it later.
    std::copy_n(lod->centre, 3, copy->centre);
    dotLodSetAddLod(set, copy);
    for (dotGroup* group = lod->groups; group; group = group->next) {
      dotGroup* groupCopy = dotGroupCopy(octree, group, matrix);
      dotLodAddGroup(copy, groupCopy);
      copies->emplace(group, groupCopy);
    }
    dotListReverse(&copy->groups);
  }
  return set;
}

void copyLeaders(dvfMarkup* copy, const dvfMarkup* markup, const GroupCopies& groups) {
  dvfMarkupAddLeaders(copy, markup->leaders, markup->leaderCount);
  const auto copyOf = [&](const dotGroup* group) {
    const auto found = groups.find(group);
    return found == groups.end() ? nullptr : found->second;
  };
  for (int32_t i = 0; i < copy->leaderCount; i++) {
    dvfMarkupLeader* leader = &copy->leaders[i];
    leader->startArrowGroup = copyOf(markup->leaders[i].startArrowGroup);
    leader->endArrowGroup = copyOf(markup->leaders[i].endArrowGroup);
    if (leader->startArrowGroup || leader->endArrowGroup) leader->flags |= DVF_LEADER_ARROWS;
  }
}

// Transforms the position, the axes and the height of a text. The axes keep their lengths.
void transformText(dvfMarkupText* text, const float matrix[16]) {
  dmMatrixTransformPoint(text->point, text->point, matrix);
  float scale = 1;
  for (float* axis : {text->axisX, text->axisY}) {
    const float before = dmVectorLength(axis, 3);
    dmMatrixTransformDirection(axis, axis, matrix);
    const float after = dmVectorLength(axis, 3);
    if (!(before > 0 && after > 0)) continue;
    scale = after / before;
    for (int i = 0; i < 3; i++) axis[i] /= scale;
  }
  text->height *= scale;
}

dvfMarkupText* copyTexts(const dvfMarkupText* text, const float* matrix) {
  dvfMarkupText* first = nullptr;
  for (dvfMarkupText** link = &first; text; text = text->next, link = &(*link)->next) {
    *link = dpgPoolNew<dvfMarkupText>();
    **link = *text;
    (*link)->string = dpgStrdup(text->string);
    (*link)->next = nullptr;
    if (matrix) transformText(*link, matrix);
  }
  return first;
}

}  // namespace

dvfMarkup* dvfMarkupCopy(dotOctree* octree, const dvfMarkup* markup, const double matrix[16]) {
  // What has its place on the screen stays there, wherever its model is placed.
  if (dvfMarkupDrawType(markup) == DVF_MARKUP_SCREEN) matrix = nullptr;
  float singleMatrix[16];
  if (matrix) std::copy_n(matrix, 16, singleMatrix);
  const float* single = matrix ? singleMatrix : nullptr;

  dvfMarkup* copy = dpgPoolNew<dvfMarkup>();
  dpgAttrListCopy(&copy->attributes, &markup->attributes);
  dpgValueListCopy(&copy->properties, markup->properties);
  copy->kind = markup->kind;
  std::copy_n(markup->point, 3, copy->point);

  GroupCopies groups;
  if (dvfMarkupDrawType(markup) == DVF_MARKUP_FLOATING) {
    copy->name = dpgStrdup(markup->name);
  } else if (markup->lodSet && octree) {
    copy->lodSet = copyMeshes(octree, markup->lodSet, single, &groups);
  }
  dvfMarkupCopyReferences(copy, markup);
  copyLeaders(copy, markup, groups);
  copy->texts = copyTexts(markup->texts, single);
  if (matrix) dglMarkupTransform(copy, matrix, 0);
  return copy;
}
