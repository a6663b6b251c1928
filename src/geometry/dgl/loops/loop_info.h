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

// Places that are nearer to each other are the same place. With a larger value, short edges would
// count as points; with a smaller one, the errors of separately projected curves would count as
// gaps.
constexpr double kLoopNear = 1e-5;

// The parameter plane that all loops of a face share.
struct dglLoopPlane {
  const dglSurface* surface;
  double origin[2];  // the surface's parameters at the place (0, 0)
  double unit[2];    // length of 1 in the surface's parameters
  bool closed[2];
  const dglSettings& limits;  // of the job

  dglLoopPlane(const dglSurface* surface, const dglSettings& limits);

  double toSurface(int direction, double value) const {
    return origin[direction] + value * unit[direction];
  }

  // Whether the place is a pole, where moving in `direction` doesn't change the point in space.
  bool isPole(int direction, const dglLoopPlace& place) const;

  // Takes a boundary along which the parameter `direction` rises. Returns whether the face is on
  // the side where the other parameter is smaller. Outer loops run clockwise on forward surfaces.
  bool isBelow(int direction) const;
};

// Always: every edge has a primary curve in the parameter plane, which no other edge shares.
struct dglLoopInfo {
  const dglLoopPlane* plane;
  dglLoop* loop;
  std::vector<dglEdge*> edges;       // in the loop's order
  std::vector<dglLoopPlace> starts;  // of the edges
  std::vector<dglLoopPlace> ends;

  // Set by dglLoopInfoCompute:
  double box[4];     // minimum u, v, maximum u, v
  double maxGap[2];  // largest step from the end of an edge to the start of the next
};

// Fills `info` and gives the loop what it lacks: edges, and their curves in the parameter plane and
// in space. Afterwards consecutive edges meet in the parameter plane, except at poles and for one
// gap of a period in a loop that goes round the surface. Returns 0, or -1 after it has reported an
// error.
int dglLoopInfoCreate(const dglFace* face, const dglLoopPlane* plane, dglLoop* loop,
                      dglLoopInfo* info);

// Reads the loop's edges again after some were added. False after a reported error.
bool dglLoopInfoUpdate(dglLoopInfo* info);
void dglLoopInfoCompute(dglLoopInfo* info);

void dglLoopInfoReverse(dglLoopInfo* info);

// Moves one edge by whole periods in a closed direction. `box` isn't updated.
void dglLoopInfoShiftEdge(dglLoopInfo* info, size_t index, int direction, double periods);
// Moves the whole loop and its `box` by whole periods in a closed direction.
void dglLoopInfoShift(dglLoopInfo* info, int direction, double periods);

// Whether an edge of the loop has a partner on another loop. Sets `type` to the type of that loop,
// or to 0.
bool dglLoopInfoFindPartnerType(const dglLoopInfo& info, uint8_t* type);

// First step of dglLoopInfoCreate: reverses edges that run against the loop, as may happen when
// their curves were projected one by one.
void dglLoopInfoOrient(dglLoopInfo* info);
// Second step of dglLoopInfoCreate: moves edges by whole periods to where they meet.
void dglLoopInfoChainPSCurves(dglLoopInfo* info);

// Adds an edge wherever two consecutive edges don't meet.
void dglLoopInfoCloseGaps(const dglFace* face, dglLoopInfo* info);

// Replaces the edge's curve in the parameter plane by a new projection of its curve in space. False
// after a reported error; the edge is unchanged then.
bool dglEdgeProjectAgain(const dglFace* face, dglEdge* edge, double tolerance);

// Returns the other edge that uses the same curve in space, or null.
dglEdge* dglEdgeGetPartner(const dglEdge* edge);

// Marks a curve that runs along a pole in the given direction.
void dglCurveMarkPole(dglCurve* curve, int direction);
