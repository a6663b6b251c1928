/*
 * Copies and releases reference-counted curves in space and turns them into polylines for the
 * mesh. Creating a curve doesn't raise its own refCount: whoever keeps it does that, and later
 * calls dglMSCurveRelease, which also gives up the dglCurve and deletes the polyline.
 * dglMSCurveBuildTessellation gets points from dglMSCurveTessellate, turns them into octree
 * vertices and stores the resulting set in the curve, where later calls find it.
 */
#include "geometry/dgl/ms_curve.h"

#include <algorithm>
#include <cassert>
#include <vector>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/dump.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/tessellation/curve_tess.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"

dglMSCurve* dglMSCurveAlloc() { return dpgPoolNew<dglMSCurve>(); }

dglMSCurve* dglMSCurveCreate(dglCurve* curve) {
  dglMSCurve* msCurve = dglMSCurveAlloc();
  msCurve->curve = curve;
  if (curve) curve->refCount++;
  return msCurve;
}

dglCurveCopies::~dglCurveCopies() {
  for (const auto& [original, copy] : made) dglMSCurveRelease(copy);
}

dglMSCurve* dglMSCurveCopy(dotOctree* octree, const dglMSCurve* msCurve, const double matrix[16],
                           dglCurveCopies* copies) {
  if (copies) {
    dglMSCurve*& copy = copies->made[msCurve];
    if (!copy) {
      // Without `copies`, the inner call makes a real copy instead of looking in the map again.
      copy = dglMSCurveCopy(octree, msCurve, matrix);
      // This reference belongs to the map. The caller gets none, and must raise refCount itself if
      // the copy is to outlive `copies`.
      copy->refCount++;
    }
    return copy;
  }
  dglMSCurve* copy =
      dglMSCurveCreate(msCurve->curve ? dglCurveCopy(msCurve->curve, matrix) : nullptr);
  // DGL_MSCURVE_LISTED isn't carried over, and neither are the links to edges: the copy is in no
  // list and no face yet.
  copy->flags = msCurve->flags & DGL_MSCURVE_FROM_PS;
  dpgAttrListCopy(&copy->attributes, &msCurve->attributes);
  if (msCurve->tessellation && octree) {
    float single[16];
    if (matrix) std::copy_n(matrix, 16, single);
    copy->tessellation = dotLodSetCopy(octree, msCurve->tessellation, matrix ? single : nullptr);
  }
  return copy;
}

void dglMSCurveRelease(dglMSCurve* msCurve) {
  assert(!msCurve || msCurve->refCount >= 0);
  // Counts of 0 and 1 both lead to deletion, so a new curve that nobody has counted can be
  // released directly.
  if (!msCurve || --msCurve->refCount > 0) return;
  dpgAttrListFree(&msCurve->attributes);
  dglCurveRelease(msCurve->curve);
  dotLodSetDelete(msCurve->tessellation);
  dpgPoolDelete(msCurve);
}

int32_t dglMSCurveTessellate(const dglMSCurve* msCurve, const dglSettings& limits,
                             double (**points)[3]) {
  if (!msCurve->curve) return -1;
  dglCTessContext context = {limits};
  context.curve = msCurve->curve;
  context.sense = 1;
  // Stays -1 when converting or merging fails. The context is cleared either way.
  int32_t count = -1;
  if (dglCTessConvert(&context) == 0 && dglCTessMerge(&context) == 0) {
    count = dglCTessGetPoints(&context, nullptr, nullptr, points);
  }
  dglCTessClear(&context);
  return count;
}

namespace {

// Adds a vertex for each point, except for repeated ones. Returns an empty list when a point
// doesn't fit into single precision.
std::vector<dotVertex*> addVertices(dotOctree* octree, int32_t count, const double (*points)[3]) {
  std::vector<dotVertex*> vertices;
  for (int32_t i = 0; i < count; i++) {
    float position[3];
    std::copy_n(points[i], 3, position);
    uint32_t bad = 0;
    dotVertex* vertex = dotOctreeAddVertexEx(octree, 0, position, nullptr, nullptr, nullptr, &bad);
    if (!vertex) return {};
    // Different points can end up as one vertex. Only neighbours are compared, so A, A, B, A
    // becomes A, B, A, and a closed curve still returns to its first vertex.
    if (vertices.empty() || vertices.back() != vertex) vertices.push_back(vertex);
  }
  return vertices;
}

}  // namespace

dotLodSet* dglMSCurveBuildTessellation(dotOctree* octree, dappAppearance* appearance,
                                       dglMSCurve* msCurve, const dglSettings& limits) {
  // An existing polyline is returned even when `limits` or `appearance` differ from those it was
  // built with.
  if (msCurve->tessellation || !msCurve->curve) return msCurve->tessellation;
  if (dpgMonitorIsOn(dglModule, DGL_MONITOR_MS_CURVES)) dglMSCurveDump(msCurve, limits, 4);

  double(*points)[3] = nullptr;
  const int32_t count = dglMSCurveTessellate(msCurve, limits, &points);
  const dpgOwned<void> owned(points);
  if (count == 1) return nullptr;
  if (count < 1) {
    dpgError(9025, 3, "Failed to convert curve to points (%d)\n", count);
    return nullptr;
  }
  const std::vector<dotVertex*> vertices = addVertices(octree, count, points);
  if (vertices.size() < 2) {
    // Two points that share a vertex mean a curve too short to show, which isn't reported. More
    // points that shrink to one vertex are.
    if (count != 2 || vertices.empty()) dpgError(9025, 3, "Failed to convert curve to points\n");
    return nullptr;
  }
  dotLodSet* set = dotLodSetCreate();
  dotOctreeAddLodSet(octree, set);
  dotLod* lod = dotLodCreate();
  dotLodSetAddLod(set, lod);
  dotGroup* group = dotGroupCreate();
  group->appearance = appearance ? appearance : dotDefaultAppearance;
  dotLodAddGroup(lod, group);
  dotGroupAddPolyline(octree, group, static_cast<int32_t>(vertices.size()), vertices.data());
  msCurve->tessellation = set;
  return set;
}
