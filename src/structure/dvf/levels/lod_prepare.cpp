// Cleans the meshes of a shape.
#include <optional>
#include <vector>

#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/duplicate.h"
#include "mesh/dot/stages/edge_weld.h"
#include "mesh/dot/stages/normal_weld.h"
#include "mesh/dot/stages/normals.h"
#include "mesh/dot/stages/orient.h"
#include "mesh/dot/stages/small_triangle.h"
#include "mesh/dot/stages/weld.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/walk.h"
#include "structure/dvf/levels/lod_generate.h"
#include "structure/dvf/levels/lod_settings.h"

namespace {

// Triangles that repeat those of another mesh, as happens when a face exists twice. The stages that
// close seams and correct the winding would go wrong with them. So the triangles are kept in a
// separate level of detail, which no stage changes, until these stages are done.
class Doubles {
 public:
  Doubles(dotOctree* octree, float distance) : octree_(octree) {
    constexpr float kAside = -4;  // a distance that no stage uses: lod.h has -1 to -3
    for (dotTriangle *t = dotOctreeGetFirstTriangle(octree, distance), *next; t; t = next) {
      next = dotOctreeGetNextTriangle(distance, t);
      if (!dotTriangleFindDuplicate(distance, t, true)) continue;
      if (!set_) dotOctreeAddLodSet(octree, set_ = dotLodSetCreate());
      if (homes_.empty() || homes_.back().lod != t->group->lod) {
        dotLod* lod = dotLodCreate();
        lod->nearDist = kAside;
        dotLodSetAddLod(set_, lod);
        homes_.push_back({t->group->lod, lod});
      }
      dotGroup* group = dotLodGetGroup(homes_.back().aside, t->group->appearance, t->group->kind);
      dotGroupAddTriangle(octree, group, t->corners[0], t->corners[1], t->corners[2]);
      dotTriangleDelete(t);
    }
  }
  Doubles(const Doubles&) = delete;

  void putBack() {
    for (const Home& home : homes_) dotLodMerge(octree_, home.lod, home.aside);
    dotLodSetDelete(set_);
  }

 private:
  struct Home {
    dotLod* lod;
    dotLod* aside;
  };
  dotOctree* octree_;
  dotLodSet* set_ = nullptr;
  std::vector<Home> homes_;
};

// Cleans the meshes of one level of detail: the one that is shown from the distance `distance` of
// the viewer on. Each stage relies on those before it: welding needs triangles that aren't thin,
// winding needs closed edges, and normals need the right winding.
void prepare(const dvfLodSettings& settings, dotOctree* octree, float distance) {
  dotOctreeDiscardStrips(octree, distance, DOT_RECORDS_TRIANGLES | DOT_RECORDS_LINES);
  if (settings.normRemove) doGroupRemoveTriangleNormals(octree, distance);
  std::optional<Doubles> doubles;
  if (settings.rdup && dotOctreeRemoveDuplicateTriangles(octree, distance)) {
    doubles.emplace(octree, distance);
  }
  if (settings.rtht || settings.rsmt) {
    dotGroupSetThinTriangleTolerance(settings.chordHeight * settings.rsmtSize,
                                     settings.rsmtMaxPerc);
  }
  if (settings.rtht) dotGroupRemoveThinTriangles(octree, distance);
  if (settings.rsmt) dotGroupRemoveSmallTriangles(octree, distance);
  if (settings.edgeWeld) {
    dotGroupSetEdgeWeldTolerance(settings.chordHeight * settings.edgeWeldDist);
    dotGroupEdgeWeldTriangles(octree, distance);
  }
  if (settings.weld) {
    dotGroupSetWeldParameters(settings.chordHeight * settings.weldDist,
                              settings.chordHeight * settings.weldJoinDist, settings.weldICos,
                              settings.weldCCos);
    dotGroupWeldTriangles(octree, distance);
  }
  if (settings.flip) {
    dotGroupSetLogicFlipMode(settings.flipConv);
    dotGroupLogicFlipTriangles(octree, distance);
  }
  if (doubles) doubles->putBack();
  if (settings.nwld) {
    dotGroupSetNormalWeldAngle(settings.nwldCos);
    dotGroupNormalWeldTriangles(octree, distance);
  }
  if (settings.normGenerate) {
    dotGroupSetNormaliseAngle(settings.normCos);
    dotGroupNormalise(octree, distance);
  }
  if (settings.rdup) dotGroupRemoveDuplicateLines(octree, distance);
}

}  // namespace

void dvfShapeRunPrepStages(const dvfLodSettings& settings, dotOctree* octree, float distance) {
  for (; distance != kLodNone; distance = dotOctreeGetNextLodDistance(octree, distance)) {
    prepare(settings, octree, distance);
  }
}
