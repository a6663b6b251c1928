// Inside the library: a trimmed face on its way to triangles.
//
// dglFaceGetTessellation (face_check.h) takes these steps. All of their working data is in one
// dglTrimContext:
//
//   trim.h         the loops become polygons in the parameter plane
//   trim_repair.h  polygons that cross are taken apart
//   grid.h         a lattice covers the surface, finer where that is curved
//   facets.h       the polygons cut the squares of the lattice into triangles
//
// From the first polygon on, parameters are whole numbers of quanta, the smallest steps. So two
// places are either equal or not, and on which side of a line a place lies is decided exactly
// (exact.h).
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

// Distances in quanta, the very small steps in which parameters are counted. A face has 10^10 to
// 10^11 of them in each direction. Places that are nearer than kTrimSame are the same; rounding
// moves them by far less. Details narrower than kTrimNarrow get no places of their own, since that
// is only a few steps of the single precision in which meshes keep their points.
constexpr int64_t kTrimSame = 100;
constexpr int64_t kTrimNarrow = 10000;

enum class dglTrimSide : uint8_t { UNKNOWN, OUTER, INNER };  // INNER: the polygon is a hole

struct dglTrimPolygon {
  std::vector<dglPlace> points;  // counter-clockwise; the first one isn't repeated at the end
  dglPlace low;                  // corners of the bounding box
  dglPlace high;
  dglLoop* loop;                            // null for a polygon that the repair made
  bool clockwise;                           // the loop runs against the points
  dglTrimSide side = dglTrimSide::UNKNOWN;  // set by dglTrimFacets
};

struct dglTrimContext {
  explicit dglTrimContext(const dglSettings& limits) : limits(limits) {}

  const dglSettings& limits;
  dglFace* face = nullptr;  // the caller sets face, octree, lod and appearance
  dotOctree* octree = nullptr;
  dotLod* lod = nullptr;  // gets the new groups
  dappAppearance* appearance = nullptr;

  dglSurface* surface = nullptr;  // of the face
  dotGroup* group = nullptr;      // gets the triangles
  double quantum[2] = {};         // size of a quantum of u and of v
  std::vector<dglTrimPolygon> polygons;
  // Positions in space that neighbouring faces share, for corners of the polygons. They may lie a
  // little beside the surface.
  std::unordered_map<dglPlace, std::array<double, 3>, dglPlaceHash> positions;
  // Corners that a polygon has only to follow its edge in the parameter plane, and that the
  // neighbouring face doesn't have. They are removed once the face has its triangles.
  std::unordered_set<dglPlace, dglPlaceHash> bends;
  std::vector<int64_t> corners[2];  // all values of u and of v at polygon corners, ascending
  dglGrid grid;
};

// As `mode` says, makes the face's triangles (DGL_TESSELLATE_FACETS) or its outlines
// (DGL_TESSELLATE_OUTLINE), and returns the mesh group with them; with both flags, the group of the
// triangles. Also sets the surface's ranges to what the loops cover, moves loops without a polygon
// behind the others, and sets the type and direction of the other loops. Returns null after it has
// reported an error; no triangles are left then.
dotGroup* dglFaceTessellate(dglTrimContext* context, uint32_t mode);

// ---- Polygons

// Makes a polygon in the parameter plane from each loop of the face. Returns 0, or -1 after it has
// reported that no loop gives one. A face that is so narrow that each loop runs along one straight
// line, there and back, gets no polygons. It needs no triangles, since its neighbours meet there.
int dglTrimBoundaries(dglTrimContext* context);

struct dglTrimSample {
  double uv[2];
  double position[3];
  bool isShared;        // the neighbouring face has the same position
  bool isBend = false;  // only the parameter plane needs it; the neighbouring face doesn't have it
};

// Returns the corners of a loop, without repeating the first one at the end. Empty after a reported
// error. Between two corners, the straight line in the parameter plane may be beside the edge, even
// where the edge is straight in space. If it is further away than `bend`, a distance in space, the
// edge gets additional corners there.
std::vector<dglTrimSample> dglTrimLoopToPolygon(dglSurface* surface, const dglLoop* loop,
                                                const dglSettings& limits, double bend);

// Adds the samples of an edge that has a curve in space: the points on the surface that are nearest
// to the corners of the curve's polyline, and the additional corners for `bend` (see above). False
// after a reported error.
bool dglTrimProjectEdge(dglSurface* surface, const dglEdge* edge, const dglSettings& limits,
                        double bend, std::vector<dglTrimSample>* samples);

// Chooses the size of the whole steps (quanta) in which parameters are counted, for a face that
// covers this box: minimum u, v, maximum u, v.
void dglTrimSetQuanta(dglTrimContext* context, const double box[4]);

dglPlace dglTrimQuantise(const dglTrimContext* context, const double uv[2]);
void dglTrimParameters(const dglTrimContext* context, const dglPlace& place, double uv[2]);

// Returns the value of u (`direction` 0) or v (1) for a line by which the surface will be cut: that
// of a polygon corner within `reach` of `value` if there is one, else `value`. Lines that just miss
// a corner would make very thin triangles.
int64_t dglTrimSnapLine(const dglTrimContext* context, int direction, int64_t value, int64_t reach);

// Removes repeated points and spikes, where the outline turns back on itself. False when fewer than
// three points are left.
bool dglTrimRemoveSpikes(dglTrimPolygon* polygon);

// Computes the polygon's bounding box and makes the polygon counter-clockwise. False for a polygon
// without area.
bool dglTrimOrientLoop(dglTrimPolygon* polygon);
