/*
 * Turns a trimmed face into triangles, outlines or both, and stores the result with the face as a
 * set of levels of detail. A trim context carries the face, the limits, the target in the mesh and
 * the polygons from one step to the next. The boundaries become polygons first, since outlines,
 * grid and triangles all build on them. What triangulation learns about the polygons then goes
 * back to the loops as their type and direction. After a failure the new set is deleted and the
 * face stays without one, so a later call tries again.
 */
#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "geometry/dgl/dump.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/tessellation/facets.h"
#include "geometry/dgl/tessellation/trim.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"

namespace {

void monitor(const dglTrimContext* context, uint32_t flag, const char* text) {
  if (!dpgMonitorIsOn(dglModule, flag)) return;
  dpgMonitor(dglModule, flag, "%s", text);
  dglFaceDump(context->face, context->limits, 2);
}

// Adds the outlines of the face to the mesh as polylines. An outline is left out when the surface
// has no point at one of its corners.
dotGroup* addOutlines(const dglTrimContext* context) {
  dotGroup* group = dotLodGetGroup(context->lod, context->appearance, DOT_VERTEX_PLAIN);
  for (const dglTrimPolygon& polygon : context->polygons) {
    std::vector<dotVertex*> vertices;
    for (const dglPlace& place : polygon.points) {
      double uv[2], point[3];
      dglTrimParameters(context, place, uv);
      // A result other than 0 means that there is no point. Leaving the loop early makes
      // `vertices` shorter than the polygon, which is how the test below recognises an incomplete
      // outline.
      if (dglSurfaceGetPoint(context->surface, uv, point)) break;
      const float position[3] = {static_cast<float>(point[0]), static_cast<float>(point[1]),
                                 static_cast<float>(point[2])};
      dotVertex* vertex = dotOctreeInsertVertex(context->octree, DOT_VERTEX_PLAIN, position,
                                                nullptr, nullptr, nullptr, nullptr);
      if (!vertex) break;
      vertices.push_back(vertex);
    }
    if (vertices.size() < polygon.points.size()) continue;
    // A polygon doesn't repeat its first point, so the outline is closed here: 4 corners give a
    // polyline of 5 vertices.
    vertices.push_back(vertices.front());
    dotGroupAddPolyline(context->octree, group, static_cast<int32_t>(vertices.size()),
                        vertices.data());
  }
  return group;
}

// Gives a loop the type (outer loop or hole) that triangulation has found. Another type that the
// loop already has is only replaced with DGL_TESSELLATE_LOOP_TYPES in `mode`. Then reverses the
// loop when it runs the wrong way. Outer loops run clockwise and holes counter-clockwise. It is the
// reverse on a surface that is marked as backward, whose outside is the other one.
void setLoopType(dglTrimContext* context, const dglTrimPolygon& polygon, uint32_t mode) {
  dglLoop* loop = polygon.loop;
  if (!loop || polygon.side == dglTrimSide::UNKNOWN) return;
  const uint8_t found = polygon.side == dglTrimSide::INNER ? DGL_LOOP_INNER : DGL_LOOP_OUTER;
  // Taken from the address, so `polygon` must be a reference into context->polygons and not a
  // copy.
  const auto number = static_cast<int>(&polygon - context->polygons.data());
  if (loop->type == DGL_LOOP_UNKNOWN) {
    loop->type = found;
  } else if (mode & DGL_TESSELLATE_LOOP_TYPES && loop->type != found) {
    dpgWarning(2, "Loop %d type wrong: %x %x\n", number, loop->type == DGL_LOOP_OUTER, found);
    loop->type = found;
  }
  const bool forward = dglSurfaceIsForward(context->surface);
  // Uses the type that the loop now has, even where it differs from the one found. On a forward
  // surface a hole that runs clockwise gives true == false and is reversed; an outer loop that
  // runs clockwise gives true == true and stays.
  if ((polygon.clockwise == forward) == (loop->type == DGL_LOOP_OUTER)) return;
  dpgMonitor(dglModule, DGL_MONITOR_LOOPS, "Reversing loop %d of %srev face %p, type %d\n", number,
             forward ? "non-" : "", static_cast<void*>(context->face), context->surface->type);
  dglLoopReverse(loop);
}

}  // namespace

dotGroup* dglFaceTessellate(dglTrimContext* context, uint32_t mode) {
  if (!context || !context->octree) return nullptr;
  dglFace* face = context->face;
  if (!face) {
    dpgError(9032, 1, "Face has not been set - cannot tessellate\n");
    return nullptr;
  }
  monitor(context, DGL_MONITOR_TESSELLATION, "Tessellating face:\n");
  context->surface = face->surface;
  if (!context->surface) return nullptr;
  if (context->surface->flags & DGL_SURFACE_FRAMELESS) {
    dpgError(9033, 2, "Plane information has not been calculated\n");
    return nullptr;
  }
  if (!face->loops) {
    dpgError(9034, 1, "Face has no loop - cannot tessellate\n");
    return nullptr;
  }
  if (dglTrimBoundaries(context)) return nullptr;

  dotGroup* result = mode & DGL_TESSELLATE_OUTLINE ? addOutlines(context) : nullptr;
  if (mode & DGL_TESSELLATE_FACETS) {
    // With both modes the triangles decide: if they fail, the call fails, although the outlines
    // were added.
    result = nullptr;
    if (context->polygons.empty()) {
      // A face without polygons has nothing to fill. That counts as success, with the group as it
      // is.
      result = dotLodGetGroup(context->lod, context->appearance, DOT_VERTEX_NORMAL);
    } else if (dglGridCreate(context)) {
      monitor(context, DGL_MONITOR_FACETS, "About to tessellate face:\n");
      context->group = dotLodGetGroup(context->lod, context->appearance, DOT_VERTEX_NORMAL);
      if (dglTrimFacets(context) == 0) result = context->group;
    }
    for (const dglTrimPolygon& polygon : context->polygons) {
      // Only after success, because the sides of the polygons come from the triangulation.
      if (result) setLoopType(context, polygon, mode);
    }
  }
  dpgMonitor(dglModule, DGL_MONITOR_TESSELLATION,
             result ? "Tessellation complete\n" : "Tessellation failed\n");
  return result;
}

dotLodSet* dglFaceGetTessellation(dotOctree* octree, dglFace* face, const dglSettings& limits,
                                  uint32_t mode) {
  // A stored result is returned as it is, even if `limits` or `mode` differ from those it was made
  // with.
  if (face->tessellation || !face->surface) return face->tessellation;
  dotLodSet* set = dotLodSetCreate();
  dotOctreeAddLodSet(octree, set);
  dglTrimContext context(limits);
  context.face = face;
  context.octree = octree;
  context.lod = dotLodSetFindOrAddLod(set, 0, kLodNoFarLimit, nullptr);
  context.appearance = face->appearance;
  if (!dglFaceTessellate(&context, mode)) {
    dotLodSetDelete(set);
    return nullptr;
  }
  face->tessellation = set;
  return set;
}
