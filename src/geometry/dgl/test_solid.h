// Solids for tests: faces that share edges, given by nothing but their curves in space.
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/forms/nurb_form.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/test_shapes.h"
#include "geometry/dgl/test_triangles.h"
#include "mesh/dot/octree.h"

// An edge of the solid as a part of one face's boundary. Seen from outside the solid, the face lies
// to the right of the edge.
struct Use {
  dglMSCurve* edge;
  bool along = true;

  Use operator-() const { return {edge, !along}; }
};
using Way = std::vector<Use>;

inline Way operator-(const Way& way) {
  Way back;
  for (size_t i = way.size(); i-- > 0;) back.push_back(-way[i]);
  return back;
}

struct TestSolid {
  const dglSettings limits;
  dotOctree* octree = dotOctreeCreate();
  std::vector<dglFace*> faces;
  std::vector<dglMSCurve*> edges;
  bool asNurbs = false;   // all surfaces in NURB form
  int pieces = 1;         // into which each closed edge is cut
  bool isJoined = false;  // the pieces are members of one composite curve

  explicit TestSolid(const dglSettings& limits) : limits(limits) {}
  TestSolid(const TestSolid&) = delete;
  ~TestSolid() {
    for (dglFace* face : faces) dglFaceDelete(face);
    for (dglMSCurve* edge : edges) dglMSCurveRelease(edge);
    dotOctreeDelete(octree);
  }

  Use edge(dglCurve* curve) {
    edges.push_back(dglMSCurveCreate(curve));
    edges.back()->refCount++;
    return {edges.back()};
  }

  // Cuts a closed curve into edges. Every second edge runs against the curve.
  Way closedEdge(dglCurve* curve) {
    const ExactCurve whole(curve);
    const double start = curve->range[0], span = curve->range[1] - start;
    Way way;
    std::vector<dglCurve*> members;
    for (int i = 0; i < pieces; i++) {
      dglCurve* piece = dglCurveCopy(curve, nullptr);
      if (pieces > 1) trimmed(piece, start + i * span / pieces, start + (i + 1) * span / pieces);
      if (isJoined) {
        members.push_back(piece);
        continue;
      }
      if (i % 2) dglCurveFlipSense(piece);
      way.push_back({edge(piece).edge, i % 2 == 0});
    }
    if (isJoined) way = {edge(dglCurveCreateComposite(pieces, members.data()))};
    return way;
  }

  // Adds a face with the given boundaries. `isOutward` says that the surface's normal, (derivative
  // by u) x (derivative by v), points out of the solid.
  dglFace* face(dglSurface* surface, bool isOutward, const std::vector<Way>& loops) {
    if (asNurbs) setEnds(surface);
    if (dglSurface* nurb = asNurbs ? dglSurfaceToNurb(surface) : nullptr) {
      dglSurfaceRelease(surface);
      surface = nurb;
    }
    dglFace* face = dglFaceCreate();
    if (!isOutward) dglSurfaceFlipSense(surface);
    dglFaceSetSurface(face, surface);
    for (const Way& uses : loops) {
      dglLoop* loop = dglLoopCreate();
      for (const Use& use : uses) dglLoopAddEdge(loop, dglEdgeCreate(use.edge, use.along, nullptr));
      dglFaceAddLoop(face, loop);
    }
    faces.push_back(face);
    return face;
  }

  // Gives infinite surfaces, such as planes, finite ranges that are larger than the solid, because
  // a NURB surface can't be infinite. A torus that meets its own axis gets a range that ends there.
  static void setEnds(dglSurface* surface) {
    double wide[2] = {-9, 9};
    if (surface->type == DGL_SURFACE_TORUS) {
      const double axisCos = static_cast<dglSurfaceTorus*>(surface->data)->axisCos;
      double outer[2] = {-std::acos(axisCos), std::acos(axisCos)};
      if (axisCos <= 1) dglSurfaceSetRangeV(surface, outer);
    }
    if (surface->type == DGL_SURFACE_PLANE) dglSurfaceSetRangeU(surface, wide);
    if (surface->type == DGL_SURFACE_PLANE || surface->type == DGL_SURFACE_CYLINDER) {
      dglSurfaceSetRangeV(surface, wide);
    }
  }

  // Replaces the solid by its mirror image.
  void mirror() {
    constexpr double kMirror[16] = {-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    dglCurveCopies copies;
    for (dglFace*& face : faces) {
      dglFace* copy = dglFaceCopy(octree, face, kMirror, &copies);
      dglFaceDelete(face);
      face = copy;
    }
  }

  // check() prepares all faces of the solid with dglFaceCheck, and tessellate() makes their
  // triangles. When one of them fails, the test's message tells the index of the face.
  void check() {
    for (size_t i = 0; i < faces.size(); i++) {
      EXPECT_EQ(dglFaceCheck(faces[i], limits), 0) << "face " << i;
    }
  }
  void tessellate() {
    for (size_t i = 0; i < faces.size(); i++) {
      EXPECT_NE(dglFaceGetTessellation(octree, faces[i], limits, DGL_TESSELLATE_FACETS), nullptr)
          << "face " << i;
    }
  }
};
