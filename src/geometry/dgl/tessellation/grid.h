// Inside the library: the lattice by which a face is cut into triangles.
//
// It consists of points of the parameter plane, edges along u and v that join them, and squares
// between the edges. Cutting a square in two also adds points to the edges of its neighbours, so a
// side of a square may have more points than its two corners: follow `links`.
//
// The outermost lines lie a little outside the surface's ranges, so no polygon touches them.
#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "geometry/dgl/tessellation/exact.h"
#include "geometry/dgl/tessellation/grid_line.h"

struct dglCurve;
struct dglSurface;
struct dglTrimContext;

// The direction in which an edge or a link of the lattice, the lines that divide the surface into
// squares, leads. The opposite direction is `direction ^ 2`.
enum dglGridDirection : int { DGL_UP_U = 0, DGL_UP_V = 1, DGL_DOWN_U = 2, DGL_DOWN_V = 3 };

struct dglGridEdge;

struct dglGridPoint {
  dglPlace place;
  double position[3];
  dglGridEdge* links[4];  // by dglGridDirection; null at the border
  int32_t vertex = -1;    // its number in dglFacetMesh, or -1
};

// An edge of the lattice that divides the surface into squares: it leads from the point `start` to
// the next one in the direction of u or v.
struct dglGridEdge {
  dglGridPoint* start;
  dglGridPoint* end;

  // The crossings of polygons with this edge, as indices in the list of all crossings on such
  // lines: from `first` to the one before `last`. [0] is for the squares below the edge, [1] for
  // those above it.
  int32_t first[2] = {};
  int32_t last[2] = {};
};

struct dglGridSquare {
  dglGridSquare* next;
  dglGridPoint* corners[4];  // counter-clockwise from the lowest
  int32_t cutsU;             // number of cuts across u that led to this square
  int32_t cutsV;
  int32_t polygon;  // index of a polygon that lies alone in the square, or -1
  bool done;        // no polygon is near, so the square stays empty
};

// Largest number of squares for one face. They and their triangles take some hundred MB; a face
// that needs more has a wrong limit.
constexpr size_t kMostGridSquares = 1 << 20;

struct dglGrid {
  std::deque<dglGridPoint> gridPoints;
  std::deque<dglGridEdge> edges[2];  // along u, along v
  std::deque<dglGridSquare> store;
  dglGridSquare* squares = nullptr;  // a list; a cut inserts the new square after the old one

  // Places where polygons cross the lines of the lattice, which divide the surface into squares.
  // The first index is 0 for lines along u and 1 for lines along v. The second index is 0 for the
  // squares below these lines and 1 for those above (grid_line.h).
  std::vector<dglGridCrossing> crossings[2][2];
};

// Creates the lattice, which divides the surface into squares. They are so small that triangles in
// them stay within the chord height, the largest distance from the surface that the job allows.
// False after a reported error.
bool dglGridCreate(dglTrimContext* context);

// Cuts the squares into which the surface is divided until no side is longer than the job's length
// limit, if there is one. False after it has reported that there are too many squares.
bool dglGridSplitLong(dglTrimContext* context);

// Cuts a square of the lattice in two across u (`direction` 0) or v (1) at `value`, in whole steps
// of the parameter. The square keeps the lower part. Returns the upper part, which follows it in
// the list, or null when the value isn't inside the square or the surface has no point there. Make
// all cuts before dglGridLineIntersect, which numbers the crossings of each edge.
dglGridSquare* dglGridSquareSubDivide(dglTrimContext* context, dglGridSquare* square, int direction,
                                      int64_t value);

// Cuts the squares of the lattice, which divides the surface of the face. Afterwards none of them
// contains a whole polygon together with anything else. Also sets `polygon` and `done` of all
// squares. Returns 0, or -1 when that isn't possible.
int dglGridSquareClassify(dglTrimContext* context);

// ---- Steps

// Creates the lattice, which divides the surface into squares, from the values of u and v of its
// lines, at least two in each direction, ascending. Returns 0, or -1 when the surface has no point
// somewhere or there are too many squares.
int dglGridCreateLattice(dglTrimContext* context, const std::vector<double>& u,
                         const std::vector<double>& v);

// Creates a point of the lattice, the lines along u and v that divide the surface into squares.
// Returns null where the surface has no point.
dglGridPoint* dglGridPointCreate(dglTrimContext* context, const dglPlace& place);
dglGridEdge* dglGridEdgeCreate(dglTrimContext* context, int direction, dglGridPoint* start,
                               dglGridPoint* end);

// The lattice divides the surface into squares. Returns its point on the line from `a` to `b`,
// which runs along u (`direction` 0) or v (1), where this parameter equals `value`. Creates the
// point when there is none yet.
dglGridPoint* dglGridEdgeSubDivide(dglTrimContext* context, int direction, dglGridPoint* a,
                                   dglGridPoint* b, int64_t value);

// Divides a NURB surface by lines along u and v into squares that are nearly flat. At the call,
// there must be a single square, which covers the whole surface.
void dglGridRefineNurbLattice(dglTrimContext* context);

enum dglGridCut : int { DGL_CUT_U = 0x1, DGL_CUT_V = 0x2 };

// Returns in which directions (DGL_CUT_...) a square should be cut to bring it closer to the
// surface, or 0 when it is close enough.
int dglGridSquareTestNurb(const dglTrimContext* context, const dglGridSquare* square);
