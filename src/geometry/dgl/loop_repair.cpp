/*
 * Completes the loops of a face by adding edges in the parameters of its surface. Places in a
 * dglLoopInfo use units in which one turn of a closed direction is 1. To join two loops that go
 * round, or to lead one to a pole, a loop is turned, cut open at a seam position and extended by
 * lines; these go to the loop only, so the info is brought up to date last. Faces with nothing but
 * holes get an outer loop, and gaps between edges are bridged.
 */
#include "geometry/dgl/loop_repair.h"

#include <algorithm>
#include <cmath>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/loop_seam.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/pole.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dmd/vector.h"

static constexpr double kNear = 1e-5;

// ---- New edges

static dglEdge* AddLine(const dglLoopInfo& info, const dglLoopPlace& from, const dglLoopPlace& to) {
  const dglLoopPlane& plane = *info.plane;
  const double start[3] = {plane.toSurface(0, from[0]), plane.toSurface(1, from[1]), 0};
  const double way[3] = {plane.toSurface(0, to[0]) - start[0], plane.toSurface(1, to[1]) - start[1],
                         0};
  dglEdge* edge = dglEdgeCreate(nullptr, 1, dglCurveCreateLine(start, way));
  // Appended at the end, so lines must be added in the order in which the loop runs.
  dglLoopAddEdge(info.loop, edge);
  return edge;
}

// The way back along a seam: the same curve in space.
static void AddLineBack(const dglLoopInfo& info, const dglEdge* seam, const dglLoopPlace& from,
                        const dglLoopPlace& to) {
  dglEdge* edge = AddLine(info, from, to);
  if (!seam->edge) return;
  dglEdgeSetMSCurve(edge, seam->edge);
  edge->edgeSense = !seam->edgeSense;
  edge->prefer = DGL_PREFER_PS;
}

// A pole line along direction 0 runs at constant v, so it takes the flags for v, and the other way
// round.
static void MarkPole(dglCurve* curve, int direction) {
  curve->flags |= DGL_CURVE_POLE | (direction == 0 ? DGL_CURVE_POLE_V_START | DGL_CURVE_POLE_V_END
                                                   : DGL_CURVE_POLE_U_START | DGL_CURVE_POLE_U_END);
}

// What was a hole for its maker is an outline now.
static void Finish(dglLoopInfo* info) {
  if (info->loop->type == DGL_LOOP_INNER) info->loop->type = DGL_LOOP_OUTER;
  dglLoopInfoUpdate(info);
  dglLoopInfoCompute(info);
}

// ---- Loops that go round

static bool GoesRound(const dglLoopInfo& info, int direction) {
  // The gap is in turns: a circle round a cylinder from 0.3 to 1.3 leaves a gap of 1 along
  // `direction` and 0 across, and so goes round.
  constexpr double kRound = 0.99, kFlat = 1e-5;
  if (!info.plane->closed[direction] || std::fabs(info.maxGap[direction]) < kRound) return false;
  if (std::fabs(info.maxGap[1 - direction]) > kFlat) return false;
  size_t after = 0;  // the edge behind the gap
  const auto gap = [&](size_t i) {
    const size_t count = info.edges.size();
    return std::fabs(info.starts[i][direction] - info.ends[(i + count - 1) % count][direction]);
  };
  for (size_t i = 1; i < info.edges.size(); i++) {
    if (gap(i) > gap(after)) after = i;
  }
  // Along a pole a gap of a whole turn is a single point in space, so that loop is closed already.
  return !info.plane->isPole(direction, info.starts[after]);
}

// Whether the face lies below the loop. Afterwards the loop goes upwards in its direction.
static bool TurnUpwards(dglLoopInfo* info, int direction) {
  const bool isUpwards = info->travel[direction] > 0;
  if (!isUpwards) dglLoopInfoReverse(info);
  // Uses the sense from before the reversal: a loop that was turned has its face on the other side
  // from one that already went upwards.
  return isUpwards == info->plane->isBelow(direction);
}

static double Middle(const dglLoopInfo& info, int direction) {
  return 0.5 * (info.box[direction] + info.box[direction + 2]);
}

// Turns two loops into one: the upper, a seam, the lower, and the seam back. The lower loop's info
// is erased, so pointers into `infos` don't hold after a call that returns true.
bool dglFaceJoinSeamLoops(dglFace* face, std::vector<dglLoopInfo>* infos, int direction) {
  const auto goesRound = [=](const dglLoopInfo& info) { return GoesRound(info, direction); };
  const auto a = std::find_if(infos->begin(), infos->end(), goesRound);
  if (a == infos->end()) return false;
  const auto b = std::find_if(a + 1, infos->end(), goesRound);
  if (b == infos->end()) return false;

  const int across = 1 - direction;
  const bool isBelowA = TurnUpwards(&*a, direction), isBelowB = TurnUpwards(&*b, direction);
  const double x = dglLoopInfoFindSeamPosition(*infos, &*a, &*b, direction);
  dglLoopInfoOpenAtSeam(face, infos, &*a, direction, x, Middle(*b, across));
  dglLoopInfoOpenAtSeam(face, infos, &*b, direction, x, Middle(*a, across));

  // The face lies between the two. On a torus that could be either part, and the senses tell.
  double height = a->starts[0][across] - b->starts[0][across];
  // When both loops claim the face on the same side the senses can't tell, and the height decides.
  const bool isUpperA = isBelowA == isBelowB ? height > 0 : isBelowA;
  dglLoopInfo *upper = isUpperA ? &*a : &*b, *lower = isUpperA ? &*b : &*a;
  if (!isUpperA) height = -height;
  if (a->plane->closed[across]) {
    // Puts the upper loop within one turn above the lower: a height of -0.3 is shifted by 1 to
    // 0.7, and 1.4 by -1 to 0.4. With `kNear`, equal heights become a full turn rather than none.
    dglLoopInfoShift(upper, across, 1 - std::ceil(height - kNear));
  } else if (height < 0) {
    // Without a turn to add, the actual heights overrule the senses.
    std::swap(upper, lower);
  }
  // Both go upwards here, but the two sides of one outline must run in opposite directions.
  dglLoopInfoReverse(a->plane->isBelow(direction) ? lower : upper);

  const dglEdge* seam = AddLine(*upper, upper->ends.back(), lower->starts.front());
  dglEdgeBuildMSCurve(face, const_cast<dglEdge*>(seam));
  while (lower->loop->edges) dglLoopAddEdge(upper->loop, lower->loop->edges);
  // Both infos still hold the places from before the edges moved, which this line needs, so Finish
  // has to wait.
  AddLineBack(*upper, seam, lower->ends.back(), upper->starts.front());
  Finish(upper);
  dglLoopDelete(lower->loop);
  // Erased last because `upper` may lie behind `lower` in the vector and would then move.
  infos->erase(infos->begin() + (lower - infos->data()));
  return true;
}

// The pole that ends the face: the next one on the given side of a loop, or else on the other side.
static double FindPole(const dglLoopInfo& info, int direction, bool isBelow) {
  const int across = 1 - direction;
  const double middle = Middle(info, across);
  double best[2] = {std::nan(""), std::nan("")};  // below, above
  for (const double value : dglSurfaceFindPoles(info.plane->surface, direction)) {
    double pole = (value - info.plane->origin[across]) / info.plane->unit[across];
    // Puts the pole less than one turn below the middle, or on it, so that the next turn lies
    // above: with the middle at 0.2, a pole at 0.7 becomes -0.3, and both -0.3 and 0.7 are tried.
    if (info.plane->closed[across]) pole -= std::ceil(pole - middle);
    for (int turn = 0; turn <= info.plane->closed[across]; turn++) {
      double& side = best[pole + turn > middle];
      // Negated so that the NaN of a side without a pole yet counts as farther away and is
      // replaced.
      if (!(std::fabs(side - middle) <= std::fabs(pole + turn - middle))) side = pole + turn;
    }
  }
  return std::isnan(best[!isBelow]) ? best[isBelow] : best[!isBelow];
}

// Extends the first loop that goes round and has a pole to go to. If it ends up running from (0.3,
// 0.5) to (1.3, 0.5) with the pole at 0, it gets a seam to (1.3, 0), a line along the pole to
// (0.3, 0), and the seam back to (0.3, 0.5).
bool dglFaceCloseSeamLoop(dglFace* face, std::vector<dglLoopInfo>* infos, int direction) {
  const int across = 1 - direction;
  for (dglLoopInfo& info : *infos) {
    if (!GoesRound(info, direction)) continue;
    // The test of TurnUpwards without the turn, since a loop without a pole must stay as it is.
    const bool isBelow = (info.travel[direction] > 0) == info.plane->isBelow(direction);
    const double pole = FindPole(info, direction, isBelow);
    if (std::isnan(pole)) continue;
    // FindPole may have fallen back to the other side, so the place of the pole decides, not
    // `isBelow`.
    const bool isUpper = pole < Middle(info, across);
    TurnUpwards(&info, direction);
    const double x = dglLoopInfoFindSeamPosition(*infos, &info, nullptr, direction);
    dglLoopInfoOpenAtSeam(face, infos, &info, direction, x, pole);
    if (isUpper != info.plane->isBelow(direction)) dglLoopInfoReverse(&info);

    const dglLoopPlace start = info.starts.front(), end = info.ends.back();
    dglLoopPlace poleEnd = end, poleStart = start;
    poleEnd[across] = poleStart[across] = pole;
    dglEdge* seam = AddLine(info, end, poleEnd);
    dglEdgeBuildMSCurve(face, seam);
    MarkPole(AddLine(info, poleEnd, poleStart)->primaryPSCurve, direction);
    AddLineBack(info, seam, poleStart, start);
    Finish(&info);
    return true;
  }
  return false;
}

// ---- Loops round what is missing

// Twice the signed area, roughly: positive for a loop that runs counter-clockwise.
static double FindArea(const dglLoopInfo& info) {
  constexpr int kSamples = 32;
  std::vector<dmdVector> places;
  for (const dglEdge* edge : info.edges) {
    const dglCurve* curve = edge->primaryPSCurve;
    for (int i = 0; i <= kSamples; i++) {
      double place[3];
      const double t = curve->range[0] + i * (curve->range[1] - curve->range[0]) / kSamples;
      if (dglCurveGetPoint(curve, t, place) == 0) places.push_back(place);
    }
  }
  // A fan of triangles from the first place: for the unit square the cross products add up to 2.
  // Fewer than three places give 0.
  double area = 0;
  for (size_t i = 2; i < places.size(); i++) {
    area += cross(places[i - 1] - places[0], places[i] - places[0]).z;
  }
  return area;
}

// Adds an outline to a face that has only holes, provided each direction of the surface is closed
// or runs from pole to pole. `infos` must not be empty, since its first entry gives the plane.
bool dglFaceAddWholeLoop(dglFace* face, std::vector<dglLoopInfo>* infos) {
  const dglLoopPlane& plane = *infos->front().plane;
  dglSurface* surface = face->surface;
  double ranges[2][2];
  for (int i = 0; i < 2; i++) {
    if (plane.closed[i]) continue;
    // Between two poles there is no end either.
    const std::vector<double> poles = dglSurfaceFindPoles(surface, 1 - i);
    if (!plane.closed[1 - i] || poles.size() < 2) return false;
    ranges[i][0] = std::min(poles[0], poles[1]);
    ranges[i][1] = std::max(poles[0], poles[1]);
  }
  for (const dglLoopInfo& info : *infos) {
    // Outer loops run clockwise on a forward surface, so there a counter-clockwise loop is a hole.
    const bool isHole = (FindArea(info) > 0) == dglSurfaceIsForward(surface);
    if (!isHole || GoesRound(info, 0) || GoesRound(info, 1)) return false;
  }
  for (int i = 0; i < 2; i++) {
    if (!plane.closed[i]) continue;
    const double x = dglLoopInfoFindFreePosition(*infos, nullptr, nullptr, i, 0);
    if (std::isnan(x)) return false;
    ranges[i][0] = plane.toSurface(i, x);
    ranges[i][1] = plane.toSurface(i, x + 1);
  }

  uint32_t flags;
  double rangeU[2], rangeV[2];
  dglSurfaceGetInfo(surface, &flags, rangeU, rangeV);
  // A loop without edges stands for the surface's range, so the range is changed for
  // dglLoopInfoCreate and set back whether that succeeds or not.
  dglSurfaceSetRange(surface, ranges[0], ranges[1]);
  dglLoop* loop = dglLoopCreate();
  loop->type = DGL_LOOP_OUTER;
  dglLoopInfo info;
  const int status = dglLoopInfoCreate(face, &plane, loop, &info);
  dglSurfaceSetInfo(surface, flags, rangeU, rangeV);
  if (status) {
    dglLoopDelete(loop);
    return false;
  }
  for (const dglLoopInfo& hole : *infos) hole.loop->type = DGL_LOOP_INNER;
  dglFaceAddLoop(face, loop);
  infos->push_back(std::move(info));
  return true;
}

// ---- Gaps

// Whether the gap is too small to matter.
static bool IsClosed(const dglSurface* surface, const dglLoopPlace& gap, const double from[3],
                     const double to[3]) {
  constexpr double kSmall = 0.01;
  const double size = std::max(std::fabs(gap[0]), std::fabs(gap[1]));
  if (size <= kNear) return true;
  double a[3], b[3];
  // Up to 0.01 the distance in space decides, at most two tolerances (4 when squared); a larger
  // gap stays a gap even where its ends meet in space.
  return size <= kSmall && dglSurfaceGetPoint(surface, from, a) == 0 &&
         dglSurfaceGetPoint(surface, to, b) == 0 &&
         squaredLength(dmdVector(b) - dmdVector(a)) <= 4 * dglLimits.toleranceSquared;
}

// An edge that is one point can fill the gap beside it: it becomes the way along the pole.
static bool Stretch(dglCurve* list, bool atEnd, const double place[3]) {
  if (list->type != DGL_CURVE_PSLIST || !(list->flags & DGL_CURVE_POLE)) return false;
  const auto* data = static_cast<const dglCurvePolyline*>(list->data);
  // A reversed curve ends at the first of its stored points.
  const bool isLast = atEnd == dglCurveIsForward(list);
  std::copy_n(place, 3, data->points[isLast ? data->pointCount - 1 : 0]);
  list->flags &= ~DGL_CURVE_POINT;
  return true;
}

void dglLoopInfoCloseGaps(const dglFace* face, const dglLoopInfo& info) {
  const size_t count = info.edges.size();
  // The edges form a ring, so the last gap lies before the first edge. `info` is only read and
  // doesn't learn of the new edges.
  for (size_t i = 0; i < count; i++) {
    dglEdge *edge = info.edges[i], *next = info.edges[(i + 1) % count];
    dglCurve *curve = edge->primaryPSCurve, *nextCurve = next->primaryPSCurve;
    const dglLoopPlace &end = info.ends[i], &start = info.starts[(i + 1) % count];
    double points[2][3];
    if (dglCurveGetPoint(curve, curve->range[1], points[0]) ||
        dglCurveGetPoint(nextCurve, nextCurve->range[0], points[1])) {
      continue;
    }
    if (IsClosed(face->surface, {start[0] - end[0], start[1] - end[1]}, points[0], points[1])) {
      continue;
    }
    int pole = -1;
    for (int k = 0; k < 2; k++) {
      if (info.plane->isPole(k, end) && info.plane->isPole(k, start)) pole = k;
    }
    if (pole >= 0 && (Stretch(curve, true, points[1]) || Stretch(nextCurve, false, points[0]))) {
      continue;
    }
    dglEdge* bridge = dglEdgeCreate(nullptr, 1, dglCurveCreatePSList(2, points));
    bridge->loop = edge->loop;
    // Spliced in by hand, because dglLoopAddEdge would put it at the end of the loop.
    bridge->next = edge->next;
    edge->next = bridge;
    if (pole >= 0) {
      MarkPole(bridge->primaryPSCurve, pole);
    } else if (dglMSCurve* made = dglEdgeBuildMSCurve(face, bridge)) {
      made->flags |= DGL_MSCURVE_FROM_PS;
    }
  }
}
