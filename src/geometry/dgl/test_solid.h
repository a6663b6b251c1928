// Solids for tests: faces that share edges, given by nothing but their curves in space.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <string>
#include <vector>

#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/forms/nurb_form.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/test_shapes.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

// One use of an edge. With the face's outward side up, the material is on the right of the way.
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
  dotOctree* octree = dotOctreeCreate();
  std::vector<dglFace*> faces;
  std::vector<dglMSCurve*> edges;
  bool asNurbs = false;   // all surfaces in NURB form
  int pieces = 1;         // of each closed edge
  bool isJoined = false;  // ... which are members of one composite curve then

  TestSolid() = default;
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

  // Every second edge is a curve that runs the other way.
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

  // `isOutward`: the surface's normal, along (by u) x (by v), is that of the solid.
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

  // NURB surfaces end somewhere: beyond the solid, or where a torus meets its own axis.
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

  // Takes the place of the original. The faces' edges aren't shared any more.
  void mirror() {
    constexpr double kMirror[16] = {-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    for (dglFace*& face : faces) {
      dglFace* copy = dglFaceCopy(octree, face, kMirror);
      dglFaceDelete(face);
      face = copy;
    }
  }

  // Both name the faces that fail.
  void check() {
    for (size_t i = 0; i < faces.size(); i++) EXPECT_EQ(dglFaceCheck(faces[i]), 0) << "face " << i;
  }
  void tessellate() {
    for (size_t i = 0; i < faces.size(); i++) {
      EXPECT_NE(dglFaceGetTessellation(octree, faces[i], DGL_TESSELLATE_FACETS), nullptr)
          << "face " << i;
    }
  }
};

using Corners = std::array<dmdVector, 3>;

inline std::vector<Corners> trianglesOf(const dglFace* face) {
  std::vector<Corners> triangles;
  const dotLodSet* set = face->tessellation;
  for (const dotLod* lod = set ? set->lods : nullptr; lod; lod = lod->next) {
    for (const dotGroup* group = lod->groups; group; group = group->next) {
      for (const dotTriangle* t = group->triangles; t; t = t->next) {
        Corners corners;
        for (int i = 0; i < 3; i++) {
          const float* p = t->corners[i]->coord->pos;
          corners[i] = {p[0], p[1], p[2]};
        }
        triangles.push_back(corners);
      }
    }
  }
  return triangles;
}

inline double areaOf(const std::vector<Corners>& triangles) {
  double area = 0;
  for (const auto& [a, b, c] : triangles) area += 0.5 * length(cross(b - a, c - a));
  return area;
}

inline double volumeOf(const std::vector<Corners>& triangles) {
  double volume = 0;
  for (const auto& [a, b, c] : triangles) volume += dot(a, cross(b, c)) / 6;
  return volume;
}

// How many sides of triangles have no counterpart when corners nearer than `tolerance` are one.
inline size_t countOpenSides(const std::vector<Corners>& triangles, double tolerance,
                             std::string* where) {
  std::vector<dmdVector> places;
  std::map<std::array<int64_t, 3>, std::vector<int>> cells;
  const auto find = [&](const dmdVector& p) {
    std::array<int64_t, 3> cell;
    const double at[3] = {p.x, p.y, p.z};
    for (int i = 0; i < 3; i++) cell[i] = std::llround(at[i] / tolerance);
    for (int k = 0; k < 27; k++) {
      const auto near =
          cells.find({cell[0] + k % 3 - 1, cell[1] + k / 3 % 3 - 1, cell[2] + k / 9 - 1});
      if (near == cells.end()) continue;
      for (const int known : near->second) {
        if (length(places[known] - p) <= tolerance) return known;
      }
    }
    places.push_back(p);
    cells[cell].push_back(static_cast<int>(places.size()) - 1);
    return static_cast<int>(places.size()) - 1;
  };
  std::map<std::pair<int, int>, int> sides;
  for (const Corners& corners : triangles) {
    const int a = find(corners[0]), b = find(corners[1]), c = find(corners[2]);
    if (a == b || b == c || c == a) continue;
    sides[{a, b}]++;
    sides[{b, c}]++;
    sides[{c, a}]++;
  }
  size_t open = 0;
  for (const auto& [side, count] : sides) {
    const auto back = sides.find({side.second, side.first});
    if (back != sides.end() && back->second == count) continue;
    if (open++ > 5) continue;
    for (const dmdVector& p : {places[side.first], places[side.second]}) {
      *where +=
          "(" + std::to_string(p.x) + " " + std::to_string(p.y) + " " + std::to_string(p.z) + ") ";
    }
    *where += "\n";
  }
  return open;
}
