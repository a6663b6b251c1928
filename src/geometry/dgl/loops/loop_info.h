// Inside the library: the loops of a face while dglFaceResolveLoops connects their curves in the
// parameter plane.
//
// `direction` is 0 for u and 1 for v. Places are normalised: 1 is a period where the surface is
// closed, and the whole range where it isn't. Functions that change a dglLoopInfo also change the
// edges of its loop.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

struct dglCurve;
struct dglEdge;
struct dglFace;
struct dglLoop;
struct dglSettings;
struct dglSurface;

using dglLoopPlace = std::array<double, 2>;

// Places in the parameter plane that are nearer to each other than this share of the surface's
// range count as the same. With a larger value, short edges would count as points; with a smaller
// one, the errors of separately projected curves would count as gaps.
constexpr double kLoopNear = 1e-5;

// The parameter plane that all loops of a face share.
struct dglLoopPlane {
  const dglSurface* surface;
  double origin[2];  // the surface's parameters at the place (0, 0)
  double unit[2];    // length of 1 in the surface's parameters
  bool closed[2];
  // Poles, where a line of the parameter plane is one point in space: the values of v at which all
  // u lead to the same point, then the values of u at which all v do.
  std::vector<double> poles[2];
  const dglSettings& limits;  // of the job

  dglLoopPlane(const dglSurface* surface, const dglSettings& limits);

  double toSurface(int direction, double value) const {
    return origin[direction] + value * unit[direction];
  }

  // Whether the point in space stays the same when the place is moved along u (`direction` 0) or v
  // (1). That is so at a pole, a line of the parameter plane that is one point in space.
  bool isPole(int direction, const dglLoopPlace& place) const;

  // Tells the side of a boundary on which the face lies. Along the boundary, the parameter
  // `direction` (u or v) rises. Returns true when the face is where the other parameter is smaller.
  // This follows from the flag that marks a surface as forward or backward: on forward surfaces,
  // outer loops run clockwise.
  bool isBelow(int direction) const;
};

// A loop with the places where its edges start and end. Every edge has a curve in the parameter
// plane, which no other edge shares.
struct dglLoopInfo {
  const dglLoopPlane* plane;
  dglLoop* loop;
  std::vector<dglEdge*> edges;       // in the loop's order
  std::vector<dglLoopPlace> starts;  // of the edges
  std::vector<dglLoopPlace> ends;

  // The next fields are set by dglLoopInfoCompute.
  double box[4];     // minimum u, v, maximum u, v
  double maxGap[2];  // largest step from the end of an edge to the start of the next
};

// Fills `info` and gives the loop what it lacks: edges, and their curves in the parameter plane and
// in space. Afterwards consecutive edges meet in the parameter plane, with two exceptions: at a
// pole, where a whole side of the surface is one point, and at one gap of a period in a loop that
// goes round the surface. Returns 0, or -1 after it has reported an error.
int dglLoopInfoCreate(const dglFace* face, const dglLoopPlane* plane, dglLoop* loop,
                      dglLoopInfo* info);

// To be called after edges were added to the loop: fills `info` again from the loop's edges. False
// after a reported error.
bool dglLoopInfoUpdate(dglLoopInfo* info);
void dglLoopInfoCompute(dglLoopInfo* info);

void dglLoopInfoReverse(dglLoopInfo* info);

// Moves one edge by whole periods along u (`direction` 0) or v (1). The surface must be closed in
// this direction; after a period, the parameter returns to the same point. The loop's bounding box
// `info->box` isn't updated.
void dglLoopInfoShiftEdge(dglLoopInfo* info, size_t index, int direction, double periods);
// Moves the whole loop and its `box` by whole periods along u (`direction` 0) or v (1). The surface
// must be closed in this direction; after a period, the parameter returns to the same point.
void dglLoopInfoShift(dglLoopInfo* info, int direction, double periods);

// Whether an edge of the loop shares its curve in space with another edge, mostly one of a
// neighbouring face. Sets `type` to the type of the other edge's loop (outer loop or hole,
// DGL_LOOP_...), or to 0 when there is none.
bool dglLoopInfoFindPartnerType(const dglLoopInfo& info, uint8_t* type);

// To be called before edges are cut at a pole, since the pieces follow each other in the direction
// of the edge: reverses edges whose ends in space don't meet those of their neighbours. Does
// nothing if any edge has a curve in the parameter plane, since directions can be relied on then.
void dglLoopOrientInSpace(dglLoop* loop, double tolerance);
// First step of dglLoopInfoCreate: reverses edges that run against the loop, as may happen when
// their curves were projected one by one.
void dglLoopInfoOrient(dglLoopInfo* info);
// Second step of dglLoopInfoCreate, for closed surfaces. There, an edge may lie a whole period of u
// or v away from the end of the previous one, although both meet in space. Moves such edges by
// whole periods to where they meet.
void dglLoopInfoChainPSCurves(dglLoopInfo* info);

// Adds an edge wherever two consecutive edges don't meet.
void dglLoopInfoCloseGaps(const dglFace* face, dglLoopInfo* info);

// Replaces the edge's curve in the parameter plane by a new one, which is computed from its curve
// in space and stays within `tolerance` of that. False after a reported error; the edge is
// unchanged then.
bool dglEdgeProjectAgain(const dglFace* face, dglEdge* edge, double tolerance);

// Returns the other edge that uses the same curve in space, or null.
dglEdge* dglEdgeGetPartner(const dglEdge* edge);

// Sets the pole flags of a curve that runs along a pole (a line of the parameter plane that is one
// point in space) in the given direction (0 for u, 1 for v).
void dglCurveMarkPole(dglCurve* curve, int direction);
