// Inside the library: the lattice on which a face is turned into triangles.
//
// Points of the parameter plane, joined by edges along u and v, with squares between them. Squares
// are cut in two; a cut also puts its new points onto the edges of the neighbours, so a side of a
// square may hold more points than its corners: follow `links`.
//
// The outermost lines lie a little outside of the surface's ranges, so no polygon touches them.
#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "geometry/dgl/tessellation/exact.h"
#include "geometry/dgl/tessellation/grid_line.h"

struct dglCurve;
struct dglSurface;
struct dglTrimContext;

// Where an edge or a link leads to. The opposite direction is `direction ^ 2`.
enum dglGridDirection : int { DGL_UP_U = 0, DGL_UP_V = 1, DGL_DOWN_U = 2, DGL_DOWN_V = 3 };

struct dglGridEdge;

struct dglGridPoint {
  dglPlace place;
  double position[3];
  dglGridEdge* links[4];  // by dglGridDirection; null at the border
  int32_t vertex = -1;    // in the facets (facets.h)
};

// From `start` to the next point in the direction u or v.
struct dglGridEdge {
  dglGridPoint* start;
  dglGridPoint* end;

  // The crossings from `first` to before `last` lie between the ends, for the squares below (0) and
  // above (1) the line.
  int32_t first[2] = {};
  int32_t last[2] = {};
};

struct dglGridSquare {
  dglGridSquare* next;
  dglGridPoint* corners[4];  // counter-clockwise from the lowest
  int32_t cutsU;             // how many cuts across u made it
  int32_t cutsV;
  int32_t polygon;  // the one that lies in it alone, or -1
  bool done;        // no polygon comes near it
};

// They and their triangles take some hundred MB. A face that wants more has a wrong limit.
constexpr size_t kMostGridSquares = 1 << 20;

struct dglGrid {
  std::deque<dglGridPoint> gridPoints;
  std::deque<dglGridEdge> edges[2];  // along u, along v
  std::deque<dglGridSquare> store;
  dglGridSquare* squares = nullptr;  // in order; a cut puts the new one behind the old one

  // Of the lines along u and along v, for the squares below and above them (grid_line.h).
  std::vector<dglGridCrossing> crossings[2][2];
};

// The lattice that the surface needs to stay within the chord height. False after a report.
bool dglGridCreate(dglTrimContext* context);

// Cuts all squares until no side is longer than the limit, where there is one. False, after a
// report, when the lattice has too many squares, before or by that.
bool dglGridSplitLong(dglTrimContext* context);

// Cuts across u (0) or v (1) at a value, in quanta. The square keeps the lower part; the other one
// is the result and follows it. Null when the value isn't inside or the surface has no point there.
// All cuts come before dglGridLineIntersect, which numbers the crossings of each edge.
dglGridSquare* dglGridSquareSubDivide(dglTrimContext* context, dglGridSquare* square, int direction,
                                      int64_t value);

// Cuts squares that hold a whole polygon and something else, and sets `polygon` and `done`. -1 when
// that can't be done.
int dglGridSquareClassify(dglTrimContext* context);

// ---- Steps

// At least two ascending values each. -1 where the surface has no point, and for too many squares.
int dglGridCreateLattice(dglTrimContext* context, const std::vector<double>& u,
                         const std::vector<double>& v);

dglGridPoint* dglGridPointCreate(dglTrimContext* context, const dglPlace& place);  // or null
dglGridEdge* dglGridEdgeCreate(dglTrimContext* context, int direction, dglGridPoint* start,
                               dglGridPoint* end);

// The point on a side from a to b, which is made when there is none yet.
dglGridPoint* dglGridEdgeSubDivide(dglTrimContext* context, int direction, dglGridPoint* a,
                                   dglGridPoint* b, int64_t value);

// For a lattice of one square.
void dglGridRefineNurbLattice(dglTrimContext* context);

enum dglGridCut : int { DGL_CUT_U = 0x1, DGL_CUT_V = 0x2 };

// Which cuts bring a square closer to the surface; 0 when it is close enough.
int dglGridSquareTestNurb(const dglTrimContext* context, const dglGridSquare* square);
