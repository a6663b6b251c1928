// Turns the edges of a loop into the corners of its polygon.

#include <algorithm>
#include <cmath>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_part.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/pole.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/tessellation/curve_tess.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dgl/tessellation/trim_joint.h"
#include "geometry/dmd/vector.h"

namespace {

// Returns how many members of a composite curve its range covers, or 0 for other curves. Where the
// curve was cut between two members, it may reach a little into the second one. This member doesn't
// count.
int32_t countMembers(const dglCurve* curve) {
  constexpr double kMissed = 1e-6;  // of a member; more than the error of a cut
  if (curve->type != DGL_CURVE_COMPOSITE) return 0;
  const double range[2] = {curve->range[0] + kMissed, curve->range[1] - kMissed};
  const dglMemberSpan span = dglCompositeGetSpan(curve, range);
  return span.last - span.first + 1;
}

// Whether the polygon follows the edge's curve in the parameter plane instead of the one in space.
// The one in space is better: two faces that meet at the edge get the same points from it. But with
// DGL_PREFER_PS, `prefer` always selects the one in the parameter plane.
bool followsPsCurve(const dglEdge* edge, int32_t prefer) {
  constexpr int32_t kPreferPS = 1;
  const dglCurve *curve = edge->edge ? edge->edge->curve : nullptr, *psCurve = edge->primaryPSCurve;
  return !curve || prefer == kPreferPS || curve->flags & DGL_CURVE_POINT ||
         curve->range[0] == curve->range[1] || countMembers(curve) != countMembers(psCurve);
}

bool convertPsCurve(dglSurface* surface, dglCurve* curve, const dglSettings& limits,
                    std::vector<dglTrimSample>* samples) {
  dglCTessContext tessellation = {limits};
  tessellation.curve = curve;
  tessellation.sense = tessellation.onSurface = 1;
  tessellation.surface = surface;
  dglCTessClearBox(tessellation.uvBox);
  const bool converted = dglCTessConvertCurve(&tessellation, 1) == 0;
  for (const dglCTessPoint* p = tessellation.head; converted && p; p = p->next) {
    samples->push_back({{p->point[0], p->point[1]},
                        {p->surfacePoint[0], p->surfacePoint[1], p->surfacePoint[2]},
                        false});
  }
  dglCTessClear(&tessellation);
  return converted;
}

bool hasPoles(const dglSurface* surface, double tolerance) {
  return !dglSurfaceFindPoles(surface, 0, tolerance).empty() ||
         !dglSurfaceFindPoles(surface, 1, tolerance).empty();
}

// Whether the ends of two edges are the same corner. The curves may miss each other a little. On a
// surface with poles, places far apart in the parameter plane are different corners even if they
// are one point in space, since that may be a pole.
bool isSameCorner(const dglSurface* surface, bool hasPoles, const dglTrimSample& a,
                  const dglTrimSample& b, double tolerance) {
  // Up to this difference of their parameters, relative to the surface's ranges, two ends can be
  // the same corner. It is more than the error of searches on the surface, and less than the
  // shortest way along a pole (a side of the parameter rectangle that is one point in space).
  constexpr double kNear = 1e-3;
  const double *u = surface->rangeU, *v = surface->rangeV;
  return squaredLength(dmdVector(b.position) - dmdVector(a.position)) <= tolerance * tolerance &&
         (!hasPoles || (std::fabs(a.uv[0] - b.uv[0]) <= kNear * (u[1] - u[0]) &&
                        std::fabs(a.uv[1] - b.uv[1]) <= kNear * (v[1] - v[0])));
}

// The common point in space at which two neighbouring edges of the loop meet.
struct LoopJoint {
  bool isKnown;
  double position[3];

  // Moves a sample to the point where the two edges meet, unless it is further away than the chord
  // height, the largest error that the job allows for triangles.
  void take(double chordHeight, dglTrimSample* sample) const {
    const bool isHere = isKnown && squaredLength(dmdVector(position) - sample->position) <=
                                       chordHeight * chordHeight;
    if (!isHere) return;
    std::copy_n(position, 3, sample->position);
    sample->isShared = true;
  }
};

}  // namespace

std::vector<dglTrimSample> dglTrimLoopToPolygon(dglSurface* surface, const dglLoop* loop,
                                                const dglSettings& limits, double bend) {
  const double chordHeight = limits.maxChordHeight;
  std::vector<dglTrimSample> polygon, samples;
  std::vector<const dglEdge*> edges;
  for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
    if (edge->primaryPSCurve && !dglTrimIsPoint(edge, chordHeight)) edges.push_back(edge);
  }
  const bool mayBePole = hasPoles(surface, limits.tolerance);
  std::vector<LoopJoint> joints;
  for (const dglEdge* edge : edges) {
    joints.emplace_back();
    joints.back().isKnown = dglTrimFindJoint(edge, chordHeight, joints.back().position);
  }
  for (size_t i = 0; i < edges.size(); i++) {
    const dglEdge* edge = edges[i];
    samples.clear();
    const bool converted = followsPsCurve(edge, limits.coedgePrefer)
                               ? convertPsCurve(surface, edge->primaryPSCurve, limits, &samples)
                               : dglTrimProjectEdge(surface, edge, limits, bend, &samples);
    if (!converted || samples.empty()) return {};
    const LoopJoint &start = joints[i], &end = joints[(i + 1) % joints.size()];
    if (edge->primaryPSCurve->flags & DGL_CURVE_POLE) {
      for (dglTrimSample& sample : samples) start.take(chordHeight, &sample);
    } else {
      start.take(chordHeight, &samples.front());
      end.take(chordHeight, &samples.back());
    }
    const bool meets = !polygon.empty() && isSameCorner(surface, mayBePole, polygon.back(),
                                                        samples.front(), limits.tolerance);
    polygon.insert(polygon.end(), samples.begin() + meets, samples.end());
  }
  if (polygon.size() > 1 &&
      isSameCorner(surface, mayBePole, polygon.back(), polygon.front(), limits.tolerance)) {
    polygon.pop_back();
  }
  return polygon;
}
