// Inside the library: a trimmed face on its way to triangles.
//
// dglFaceGetTessellation (face_check.h) is the entrance. The steps, with all of their working data
// in one dglTrimContext:
//
//   trim.h         the loops become polygons in the parameter plane
//   trim_repair.h  polygons that cross are taken apart
//   grid.h         a lattice covers the surface, finer where that is curved
//   facets.h       the polygons cut the squares of the lattice into triangles
//
// From the first polygon on, parameters are whole numbers of quanta. So two places are equal or
// they aren't, and on which side of a line a place lies is decided exactly (exact.h).
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "geometry/dgl/tessellation/exact.h"
#include "geometry/dgl/tessellation/grid.h"

struct dappAppearance;
struct dglEdge;
struct dglFace;
struct dglLoop;
struct dglSettings;
struct dglSurface;
struct dotGroup;
struct dotLod;
struct dotOctree;

// In quanta, of which a face has 10^10 to 10^11 in each direction. Places as near as kTrimSame are
// one; rounding moves them by far less. What is narrower than kTrimNarrow isn't worth places of its
// own: that is a few steps of the single precision in which meshes keep their points.
constexpr int64_t kTrimSame = 100;
constexpr int64_t kTrimNarrow = 10000;

enum class dglTrimSide : uint8_t { UNKNOWN, OUTER, INNER };  // INNER: the polygon is a hole

struct dglTrimPolygon {
  std::vector<dglPlace> points;  // counter-clockwise; the first one isn't repeated at the end
  dglPlace low;                  // of the box
  dglPlace high;
  dglLoop* loop;                            // null for one that the repair made
  bool clockwise;                           // the loop runs against the points
  dglTrimSide side = dglTrimSide::UNKNOWN;  // found by the facets
};

struct dglTrimContext {
  explicit dglTrimContext(const dglSettings& limits) : limits(limits) {}

  const dglSettings& limits;
  dglFace* face = nullptr;  // set by the caller, like the three that follow
  dotOctree* octree = nullptr;
  dotLod* lod = nullptr;  // takes the groups
  dappAppearance* appearance = nullptr;

  dglSurface* surface = nullptr;  // the face's
  dotGroup* group = nullptr;      // takes the triangles
  double quantum[2] = {};         // of u and v
  std::vector<dglTrimPolygon> polygons;
  // Of the corners that neighbouring faces have too: the common place in space, next to the
  // surface.
  std::unordered_map<dglPlace, std::array<double, 3>, dglPlaceHash> positions;
  // Corners between those, where an edge that is straight in space bends in the parameter plane.
  // They go when the face has its triangles.
  std::unordered_set<dglPlace, dglPlaceHash> bends;
  std::vector<int64_t> corners[2];  // the values of u and of v at which they have any, ascending
  dglGrid grid;
};

// Makes the triangles (DGL_TESSELLATE_FACETS) or the outlines (DGL_TESSELLATE_OUTLINE) of the
// face, as a group of the LOD; with both, the result is the group of the triangles. On the way the
// surface gets the ranges that the loops cover, loops without a polygon go behind the others, and
// the other loops get their type and direction. Null after a report; no triangle is left then.
dotGroup* dglFaceTessellate(dglTrimContext* context, uint32_t mode);

// ---- Polygons

// All of them, from the loops. 0, or -1 after a report when there is none.
int dglTrimBoundaries(dglTrimContext* context);

struct dglTrimSample {
  double uv[2];
  double position[3];
  bool isShared;        // the neighbouring face has it too
  bool isBend = false;  // it doesn't, as the edge is straight in space
};

// The corners of a loop, without the first one again at the end. None after a report.
std::vector<dglTrimSample> dglTrimLoopToPolygon(dglSurface* surface, const dglLoop* loop,
                                                const dglSettings& limits);

// Its step for an edge by its curve in space: the places on the surface next to the curve's
// polyline. False after a report.
bool dglTrimProjectEdge(dglSurface* surface, const dglEdge* edge, const dglSettings& limits,
                        std::vector<dglTrimSample>* samples);

// The quanta for a face that covers this box: minimum u, v, maximum u, v.
void dglTrimSetQuanta(dglTrimContext* context, const double box[4]);

dglPlace dglTrimQuantise(const dglTrimContext* context, const double uv[2]);
void dglTrimParameters(const dglTrimContext* context, const dglPlace& place, double uv[2]);

// A place for a line of the lattice: a corner's, when there is one within `reach`, else `value`.
// Lines that just miss a corner make slivers.
int64_t dglTrimSnapLine(const dglTrimContext* context, int direction, int64_t value, int64_t reach);

// Drops repeated points and those where the outline turns back on itself. False when fewer than
// three are left.
bool dglTrimRemoveSpikes(dglTrimPolygon* polygon);

// Sets the box and makes the polygon counter-clockwise. False for one without area.
bool dglTrimOrientLoop(dglTrimPolygon* polygon);
