/*
 * Makes triangles and lines from the leaders of a markup. dvfMarkupStrokeLeaders turns curves into
 * points, adds heads and lines to one level, moves the targets of the leaders into the references
 * of the markup and then drops the records. dvfMarkupStrokeArrows keeps the records and gives each
 * head a group of its own, to which the leader points. These pointers don't own the groups, so
 * dvfMarkupForgetLostHeads has to run after groups have been deleted. Both ways can move the end
 * points of a leader, so the heads must be made before the line.
 */
#include "structure/dvf/markup/markup_stroke.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/ms_curve.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/text/leader_arrow.h"
#include "structure/dvf/markup/markup.h"

namespace {

// Values of `end`, which are handed on to dotLeaderStrokeArrow unchanged.
constexpr int32_t kStart = 0, kEnd = 1;

// Replaces the curve of a leader (a line from an annotation to the model) by points along the
// curve. If that fails, the leader has no points afterwards.
void straighten(dvfMarkupLeader* leader, const dglSettings& limits) {
  if (leader->geometryKind != DVF_LEADER_CURVE) return;
  // The curve is kept in a local variable, because from here on the leader counts as a list of
  // points and the curve must still be released below.
  dglCurve* curve = leader->curve;
  leader->geometryKind = DVF_LEADER_POINTS;
  leader->points = nullptr;
  dglMSCurve* msCurve = dglMSCurveCreate(curve);
  // A negative result means failure and becomes a count of 0, so that loops over the points do
  // nothing.
  leader->pointCount = std::max(dglMSCurveTessellate(msCurve, limits, &leader->points), 0);
  dglMSCurveRelease(msCurve);
  dglCurveRelease(curve);
}

// Adds the leader as a line to a mesh group. Points that repeat or aren't finite are left out.
void addLine(dotOctree* octree, dotGroup* group, const dvfMarkupLeader& leader) {
  // The octree returns the same vertex for equal positions, so comparing pointers finds repeated
  // points. Only neighbours are compared: A, A, B becomes A, B, but A, B, A stays. If fewer than
  // two vertices remain, nothing is added.
  std::vector<dotVertex*> vertices;
  for (int32_t i = 0; i < leader.pointCount; i++) {
    float position[3];
    std::copy_n(leader.points[i], 3, position);
    dotVertex* vertex =
        dotOctreeInsertVertex(octree, 0, position, nullptr, nullptr, nullptr, nullptr);
    if (vertex && (vertices.empty() || vertices.back() != vertex)) vertices.push_back(vertex);
  }
  if (vertices.size() == 2) {
    dotGroupAddLine(octree, group, vertices[0], vertices[1]);
  } else if (vertices.size() > 2) {
    dotGroupAddPolyline(octree, group, static_cast<int32_t>(vertices.size()), vertices.data());
  }
}

void strokeLeader(dvfMarkup* markup, dotLod* lod, dvfMarkupLeader* leader,
                  const dglSettings& limits) {
  straighten(leader, limits);
  if (leader->pointCount < 2) return;
  dotOctree* octree = markup->lodSet->octree;
  dotGroup* group = dotLodGetGroup(lod, leader->appearance, 0);
  // The heads come before the line, since making a head can move the end point of the leader back
  // to the base of the head. A line added earlier would run on to the tip.
  for (const int32_t end : {kStart, kEnd}) {
    if (!(end == kStart ? leader->startArrow : leader->endArrow)) continue;
    dvfMarkupStrokeLeaderArrow(markup, octree, group, leader, end, leader->pointCount,
                               leader->points);
  }
  addLine(octree, group, *leader);
}

// Returns false as soon as one wanted head has its mesh. The end point may have been moved for it
// already, and a second run would shorten the line again.
bool needsArrows(const dvfMarkupLeader& leader) {
  if (leader.geometryKind != DVF_LEADER_POINTS || leader.pointCount < 2) return false;
  // Written as a negation so that a size that is NaN is refused too.
  if (!(leader.arrowSize > 0)) return false;
  return !(leader.startArrow && leader.startArrowGroup) &&
         !(leader.endArrow && leader.endArrowGroup);
}

}  // namespace

void dvfMarkupStrokeLeaders(dvfMarkup* markup, const dglSettings& limits) {
  // Floating and placement markups have no levels even if one is requested. They keep their
  // leaders as they are.
  dotLod* lod =
      markup->leaderCount ? dvfMarkupGetLod(markup, DVF_MARKUP_LOD_LEADERS, true) : nullptr;
  if (!lod) return;
  // References are added at the front of the list, so going backwards leaves new ones in the order
  // of the leaders.
  for (int32_t i = markup->leaderCount - 1; i >= 0; i--) {
    dvfMarkupLeader* leader = &markup->leaders[i];
    strokeLeader(markup, lod, leader, limits);
    // This must happen before the records are freed below, as they hold the path and the id.
    if (leader->flags & (DVF_LEADER_PATH | DVF_LEADER_ID)) {
      dvfAnnotationAddReference(markup, leader->path, leader->id, false);
    }
  }
  dvfMarkupFreeLeaders(markup->leaders, markup->leaderCount);
  markup->leaders = nullptr;
  markup->leaderCount = 0;
}

void dvfMarkupStrokeArrows(dvfMarkup* markup) {
  dotLod* lod =
      markup->leaderCount ? dvfMarkupGetLod(markup, DVF_MARKUP_LOD_ARROWS, true) : nullptr;
  if (!lod) return;
  for (int32_t i = markup->leaderCount - 1; i >= 0; i--) {
    dvfMarkupLeader* leader = &markup->leaders[i];
    if (!needsArrows(*leader)) continue;
    for (const int32_t end : {kStart, kEnd}) {
      if (!(end == kStart ? leader->startArrow : leader->endArrow)) continue;
      // dotLodGetGroup would return a group shared by all heads of the same appearance. A separate
      // group lets the leader point to exactly one head.
      dotGroup* group = dotGroupCreate();
      group->appearance = leader->appearance;
      dotLodAddGroup(lod, group);
      dvfMarkupStrokeLeaderArrow(markup, markup->lodSet->octree, group, leader, end,
                                 leader->pointCount, leader->points);
      leader->flags |= DVF_LEADER_ARROWS;
      (end == kStart ? leader->startArrowGroup : leader->endArrowGroup) = group;
    }
  }
}

void dvfMarkupForgetLostHeads(dvfMarkup* markup) {
  std::unordered_set<const dotGroup*> groups;
  // Addresses of the groups that still exist are collected first. The pointers in the leaders are
  // only compared with them and not followed, because their groups may be gone. A floating markup
  // counts as having no meshes, so all its pointers are cleared.
  const bool hasMeshes = dvfMarkupDrawType(markup) != DVF_MARKUP_FLOATING && markup->lodSet;
  for (const dotLod* lod = hasMeshes ? markup->lodSet->lods : nullptr; lod; lod = lod->next) {
    for (const dotGroup* group = lod->groups; group; group = group->next) groups.insert(group);
  }
  for (int32_t i = 0; i < markup->leaderCount; i++) {
    dvfMarkupLeader* leader = &markup->leaders[i];
    for (dotGroup** head : {&leader->startArrowGroup, &leader->endArrowGroup}) {
      if (!groups.count(*head)) *head = nullptr;
    }
    // The flag stays as long as at least one head is left.
    if (!leader->startArrowGroup && !leader->endArrowGroup) leader->flags &= ~DVF_LEADER_ARROWS;
  }
}

bool dvfMarkupStrokeArrow(dvfMarkup* markup, int32_t end, double width, double length,
                          uint8_t arrowType, dappAppearance* appearance, int32_t pointCount,
                          double (*points)[3]) {
  dotLod* lod = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_LEADERS, true);
  if (!lod) return false;
  return dotLeaderStrokeArrow(lod, markup->lodSet->octree, dotLodGetGroup(lod, appearance, 0), end,
                              arrowType, width, length, pointCount, points);
}

// The head goes into `group`, which may be in another level, as in dvfMarkupStrokeArrows. The
// level of the leaders is passed too, and is made if it is missing.
bool dvfMarkupStrokeLeaderArrow(dvfMarkup* markup, dotOctree* octree, dotGroup* group,
                                const dvfMarkupLeader* leader, int32_t end, int32_t pointCount,
                                double (*points)[3]) {
  const dotLod* lod = dvfMarkupGetLod(markup, DVF_MARKUP_LOD_LEADERS, true);
  if (!lod) return false;
  return dotLeaderStrokeArrow(
      lod, octree, group, end, end == kStart ? leader->startArrow : leader->endArrow,
      leader->arrowSize, dvfMarkupLeaderArrowLength(leader), pointCount, points);
}
