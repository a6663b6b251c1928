// Inside the library: loops of a face while their curves in the parameter plane are brought
// together (dglFaceResolveLoops).
//
// Directions are 0 (u) and 1 (v). Places are normalised: 1 is a period where the surface is closed,
// and the whole range where it isn't. Whatever changes a record changes the loop with it.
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

// Places as near as that are one. With a greater value short edges would count as points, with a
// smaller one the errors of curves that were projected one by one as gaps.
constexpr double kLoopNear = 1e-5;

// The parameter plane that all loops of a face share.
struct dglLoopPlane {
  const dglSurface* surface;
  double origin[2];  // what 0 stands for in the surface's parameters
  double unit[2];    // ... and the way from 0 to 1
  bool closed[2];
  const dglSettings& limits;  // the job's

  dglLoopPlane(const dglSurface* surface, const dglSettings& limits);

  double toSurface(int direction, double value) const {
    return origin[direction] + value * unit[direction];
  }

  // Whether the place is a pole: moving in the direction doesn't change the point in space.
  bool isPole(int direction, const dglLoopPlace& place) const;

  // Whether the face lies below a boundary that runs upwards in `direction`, else above it. Outer
  // loops run clockwise on forward surfaces.
  bool isBelow(int direction) const;
};

// Always: every edge has a primary curve in the parameter plane, for itself alone.
struct dglLoopInfo {
  const dglLoopPlane* plane;
  dglLoop* loop;
  std::vector<dglEdge*> edges;       // in the loop's order
  std::vector<dglLoopPlace> starts;  // of the edges
  std::vector<dglLoopPlace> ends;

  // From the last dglLoopInfoCompute.
  double box[4];     // minimum u, v, maximum u, v
  double maxGap[2];  // the greatest step from an edge to the next one
};

// Gives the loop what it lacks: edges, and their curves in the parameter plane and in space.
// Afterwards edges meet in the parameter plane, except at poles, and except for one gap of a period
// in a loop that goes round the surface. 0, or -1 after a report.
int dglLoopInfoCreate(const dglFace* face, const dglLoopPlane* plane, dglLoop* loop,
                      dglLoopInfo* info);

// Reads the loop's edges again, after some were added. False after a report.
bool dglLoopInfoUpdate(dglLoopInfo* info);
void dglLoopInfoCompute(dglLoopInfo* info);

void dglLoopInfoReverse(dglLoopInfo* info);

// By whole periods, in a closed direction. Only the second one moves the box.
void dglLoopInfoShiftEdge(dglLoopInfo* info, size_t index, int direction, double periods);
void dglLoopInfoShift(dglLoopInfo* info, int direction, double periods);

// Whether an edge of the loop has a partner, and the type of the partner's loop, or 0.
bool dglLoopInfoFindPartnerType(const dglLoopInfo& info, uint8_t* type);

// Two steps of dglLoopInfoCreate. The first is for curves that were projected one by one: some may
// run against the loop. The second moves edges by whole periods to where they meet.
void dglLoopInfoOrient(dglLoopInfo* info);
void dglLoopInfoChainPSCurves(dglLoopInfo* info);

// Adds edges where consecutive ones don't meet.
void dglLoopInfoCloseGaps(const dglFace* face, dglLoopInfo* info);

// Puts a curve that follows the edge's curve in space in the place of the one in the parameter
// plane. False after a report; nothing has changed then.
bool dglEdgeProjectAgain(const dglFace* face, dglEdge* edge, double tolerance);

// The other edge at the same curve in space; null when there is none.
dglEdge* dglEdgeGetPartner(const dglEdge* edge);

// The curve runs along a pole in the given direction.
void dglCurveMarkPole(dglCurve* curve, int direction);
