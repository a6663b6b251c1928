#include "geometry/dgl/loops/loop_seam.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "foundation/dpg/error.h"
#include "geometry/dgl/breaks.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/edge_split.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/pole.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/spaces/parameter_map.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/transform.h"
#include "geometry/dmd/vector.h"

// ---- Does a face need a seam?

bool dglLoopInfoGoesRound(const dglLoopInfo& info, int direction) {
  // Smallest gap between two edges of a loop that counts as a whole period; the loop then goes
  // round the surface. It is a little less than 1, as curves may miss each other.
  constexpr double kRound = 0.99;
  if (!info.plane->closed[direction] || std::fabs(info.maxGap[direction]) < kRound) return false;
  size_t behind = 0;  // index of the edge after the widest gap
  double widest = 0;
  for (size_t i = 0; i < info.edges.size(); i++) {
    const size_t before = (i + info.edges.size() - 1) % info.edges.size();
    const double gap = std::fabs(info.starts[i][direction] - info.ends[before][direction]);
    if (gap > widest) behind = i;
    widest = std::max(widest, gap);
  }
  return !info.plane->isPole(direction, info.starts[behind]);
}

namespace {

// Finds the whole periods by which the curve `from` has to be moved so that its ends are those of
// the curve `to`. False when the curves don't have the same ends.
bool findShift(const dglLoopPlane& plane, const dglCurve* from, const dglCurve* to,
               double shift[2]) {
  constexpr double kSame = 1e-3;  // in periods; projected curves miss each other by less
  for (int end = 0; end < 2; end++) {
    double a[3], b[3];
    if (dglCurveGetPoint(from, from->range[end], a) || dglCurveGetPoint(to, to->range[end], b)) {
      return false;
    }
    for (int i = 0; i < 2; i++) {
      const double periods = (b[i] - a[i]) / plane.unit[i];
      if (end == 0) shift[i] = plane.closed[i] ? std::round(periods) : 0;
      if (!(std::fabs(periods - shift[i]) < kSame)) return false;
    }
  }
  return true;
}

// In the parameter plane, an edge may have only a list of points. Between points that are far
// apart, the straight line leaves the edge's curve in space. Returns a new curve in the parameter
// plane that follows the edge in space, or null when the edge has no list or no such curve.
dglCurve* createFromSpace(const dglLoopPlane& plane, dglEdge* edge) {
  dglCurve* list = edge->primaryPSCurve;
  if (list->type != DGL_CURVE_PSLIST || !edge->edge || !edge->edge->curve) return nullptr;
  list->refCount++;
  dglCurve* created = nullptr;
  double shift[2];
  if (dglEdgeProjectAgain(edge->loop->face, edge, plane.limits.tolerance) &&
      findShift(plane, edge->primaryPSCurve, list, shift)) {
    double matrix[16];
    dglMatrixSetIdentity(matrix);
    for (int i = 0; i < 2; i++) matrix[12 + i] = shift[i] * plane.unit[i];
    created = edge->primaryPSCurve;
    created->refCount++;
    dglPSCurveTransform(created, matrix);
  }
  dglEdgeSetPSCurve(edge, list);
  dglCurveRelease(list);
  return created;
}

// Returns roughly twice the signed area of all loops: positive when they run counter-clockwise.
// With `fromSpace`, edges that have only a list of points are followed in space.
double findArea(const std::vector<dglLoopInfo>& infos, bool fromSpace) {
  double area = 0;
  for (const dglLoopInfo& info : infos) {
    std::vector<dmdVector> places;
    for (dglEdge* edge : info.edges) {
      dglCurve* created = fromSpace ? createFromSpace(*info.plane, edge) : nullptr;
      const dglCurve* curve = created ? created : edge->primaryPSCurve;
      for (const double t : dglCurveSampleParameters(curve)) {
        double place[3];
        if (dglCurveGetPoint(curve, t, place) == 0) places.push_back(place);
      }
      if (created) dglCurveRelease(created);
    }
    for (size_t i = 2; i < places.size(); i++) {
      area += cross(places[i - 1] - places[0], places[i] - places[0]).z;
    }
  }
  return area;
}

// Whether the face is a whole surface without boundary, such as a sphere, from which its loops only
// cut holes.
bool isRestOfSurface(const std::vector<dglLoopInfo>& infos) {
  const dglLoopPlane& plane = *infos.front().plane;
  for (int i = 0; i < 2; i++) {
    const bool isEndless =
        plane.closed[i] ||
        (plane.closed[1 - i] &&
         dglSurfaceFindPoles(plane.surface, 1 - i, plane.limits.tolerance).size() > 1);
    if (!isEndless) return false;
  }
  for (const dglLoopInfo& info : infos) {
    if (dglLoopInfoGoesRound(info, 0) || dglLoopInfoGoesRound(info, 1)) return false;
  }
  // Holes and outer loops run in opposite directions, so the sign of the area shows whether the
  // loops only cut holes. The areas of all loops are added, because that of a very narrow loop
  // alone may be rounded to 0. If there is an outer loop, its area is larger than that of all holes
  // in it.
  const bool isForward = dglSurfaceIsForward(plane.surface);
  const double area = findArea(infos, false);
  if (area != 0 && (area > 0) != isForward) return false;
  // Two edges of a narrow face may have the same list of points. The face would then become nearly
  // the whole surface, so their curves in space decide.
  return (findArea(infos, true) > 0) == isForward;
}

}  // namespace

bool dglFaceNeedsSeam(const std::vector<dglLoopInfo>& infos, int direction) {
  if (!infos.front().plane->closed[direction]) return false;
  const auto goesRound = [=](const dglLoopInfo& i) { return dglLoopInfoGoesRound(i, direction); };
  return std::any_of(infos.begin(), infos.end(), goesRound) || isRestOfSurface(infos);
}

// ---- Cutting edges

namespace {

// The line along which a closed surface is cut open: the parameter `direction` (0 for u, 1 for v)
// has the constant value `x` there, where 1 is a whole period. The seam repeats after each period,
// and between two repetitions lies one strip, the whole surface. periodsAt() returns how many
// periods a point of a curve is beyond the seam.
struct Seam {
  const dglLoopPlane& plane;
  int direction;
  double x;

  double periodsAt(const dglCurve* curve, double t) const {
    double place[3];
    if (dglCurveGetPoint(curve, t, place)) return 0;
    return (place[direction] - plane.origin[direction]) / plane.unit[direction] - x;
  }
};

// Finds the parameter `t` at which the curve first crosses the seam, the line along which a closed
// surface is cut open. False when it never does.
bool findCrossing(const Seam& seam, const dglCurve* curve, double* t) {
  constexpr int kHalvings = 60;  // a double has 53 binary digits
  bool isInStrip = false;
  double strip = 0, inside = 0;
  for (const double here : dglCurveSampleParameters(curve)) {
    const double periods = seam.periodsAt(curve, here);
    if (!(std::fabs(periods - std::round(periods)) >= kLoopNear)) continue;  // on the seam
    if (!isInStrip || std::floor(periods) == strip) {
      isInStrip = true;
      strip = std::floor(periods);
      inside = here;
      continue;
    }
    const bool isUp = periods > strip;
    double low = inside, high = here;
    for (int k = 0; k < kHalvings; k++) {
      const double middle = 0.5 * (low + high), there = seam.periodsAt(curve, middle);
      ((isUp ? there < strip + 1 : there > strip) ? low : high) = middle;
    }
    *t = 0.5 * (low + high);
    return curve->range[0] < *t && *t < curve->range[1];
  }
  return false;
}

// Replaces an edge's list of points by a curve that follows the edge in space, so that both can be
// cut at the same place.
void replaceList(const dglLoopPlane& plane, dglEdge* edge) {
  dglCurve* curve = createFromSpace(plane, edge);
  if (!curve) return;
  dglEdgeSetPSCurve(edge, curve);
  dglCurveRelease(curve);
}

// Whether a list of points runs nearly along the seam (the line along which a closed surface is cut
// open) and then ends at it. Between two of its points, the edge may then cross the seam unnoticed.
bool endsAlong(const Seam& seam, const dglCurve* list) {
  constexpr double kAlong = 0.01;  // in periods
  if (list->type != DGL_CURVE_PSLIST) return false;
  for (int end = 0; end < 2; end++) {
    const double corner = list->range[end];
    const double before =
        end == 0 ? std::min(corner + 1, list->range[1]) : std::max(corner - 1, list->range[0]);
    const double periods = seam.periodsAt(list, corner);
    if (std::fabs(periods - std::round(periods)) > kLoopNear) continue;
    const double way = std::fabs(seam.periodsAt(list, before) - periods);
    if (way > kLoopNear && way < kAlong) return true;
  }
  return false;
}

// Whether a curve should be cut at `t`, where it crosses the seam (the line along which a closed
// surface is cut open): both parts have to reach further away from the seam than triangles may be
// from the surface.
bool isWorthACut(const Seam& seam, const dglCurve* curve, double t) {
  const int k = seam.direction;
  return std::all_of(curve->range, curve->range + 2, [&](double end) {
    const double middle = 0.5 * (t + end), periods = seam.periodsAt(curve, middle);
    double place[3], point[3], beside[3];
    if (dglCurveGetPoint(curve, middle, place)) return false;
    if (dglSurfaceGetPoint(seam.plane.surface, place, point)) return false;
    place[k] += (std::round(periods) - periods) * seam.plane.unit[k];
    if (dglSurfaceGetPoint(seam.plane.surface, place, beside)) return false;
    return length(dmdVector(point) - beside) > seam.plane.limits.maxChordHeight;
  });
}

// Cuts an edge where it first crosses the seam, the line along which a closed surface is cut open.
// The rest becomes the next edge of the loop.
void cutEdge(const dglFace* face, const Seam& seam, dglEdge* edge) {
  double t;
  dglCurve* before = edge->primaryPSCurve;
  const bool passes = findCrossing(seam, before, &t);
  if (!passes && !endsAlong(seam, before)) return;
  before->refCount++;
  replaceList(seam.plane, edge);
  const dglCurve* curve = edge->primaryPSCurve;
  if (findCrossing(seam, curve, &t) && (passes || isWorthACut(seam, curve, t))) {
    dglEdgeSplit(face, edge, t, seam.plane.limits);
  } else if (!passes) {
    dglEdgeSetPSCurve(edge, before);
  }
  dglCurveRelease(before);
}

// Cuts all edges at the seam (the line along which a closed surface is cut open) and moves them
// into the first strip, between the seam at x and its repetition at x + 1. False after a reported
// error.
bool cutEdges(const dglFace* face, const Seam& seam, std::vector<dglLoopInfo>* infos) {
  for (const dglLoopInfo& info : *infos) {
    for (dglEdge* edge = info.loop->edges; edge; edge = edge->next) cutEdge(face, seam, edge);
  }
  for (dglLoopInfo& info : *infos) {
    if (!dglLoopInfoUpdate(&info)) return false;
    for (size_t i = 0; i < info.edges.size(); i++) {
      const dglCurve* curve = info.edges[i]->primaryPSCurve;
      const double periods = seam.periodsAt(curve, 0.5 * (curve->range[0] + curve->range[1]));
      dglLoopInfoShiftEdge(&info, i, seam.direction, -std::floor(periods));
    }
    dglLoopInfoCompute(&info);
  }
  return true;
}

// ---- Crossings

// A place where a loop crosses the seam, the line along which a closed surface is cut open. One
// edge ends at one side of the cut-open surface, and the next edge starts at the other side.
struct Crossing {
  size_t loop;  // index in the list of loops
  dglEdge* from;
  dglEdge* to;
  dglLoopPlace end;    // of `from`
  dglLoopPlace start;  // of `to`
  double height;       // along the seam
};

// What lies at the two ends of the seam (the line along which a closed surface is cut open): poles,
// or nothing when the seam itself goes round the surface.
struct Ends {
  bool isRound;
  double poles[2];  // heights of the poles below and above all crossings; NaN for no pole
};

std::vector<Crossing> findCrossings(const Seam& seam, const std::vector<dglLoopInfo>& infos) {
  const int direction = seam.direction, across = 1 - direction;
  std::vector<Crossing> crossings;
  for (size_t k = 0; k < infos.size(); k++) {
    const dglLoopInfo& info = infos[k];
    for (size_t i = 0; i < info.edges.size(); i++) {
      const size_t next = (i + 1) % info.edges.size();
      const dglLoopPlace &end = info.ends[i], &start = info.starts[next];
      if (std::fabs(start[direction] - end[direction]) < 0.5) continue;
      crossings.push_back({k, info.edges[i], info.edges[next], end, start, end[across]});
    }
  }
  return crossings;
}

// A loop crosses the seam, the line along which a closed surface is cut open. Returns true when the
// face lies below the loop there. The crossing is then the upper end of a stretch of the seam that
// lies in the face.
bool isUpper(const Seam& seam, const Crossing& crossing) {
  const int direction = seam.direction;
  return (crossing.end[direction] > crossing.start[direction]) == seam.plane.isBelow(direction);
}

// The seam is the line along which a closed surface is cut open. Finds the poles at its two ends;
// there are none when the seam itself goes round the surface. `crossings` are the places where
// loops cross the seam, and their heights are positions along it. Moves the heights into one period
// and sorts the crossings by them.
Ends findEnds(const Seam& seam, std::vector<Crossing>* crossings) {
  const int across = 1 - seam.direction;
  const bool closed = seam.plane.closed[across];
  const double first = crossings->empty() ? 0.5 : crossings->front().height;
  Ends ends = {closed, {std::nan(""), std::nan("")}};
  for (const double value :
       dglSurfaceFindPoles(seam.plane.surface, seam.direction, seam.plane.limits.tolerance)) {
    double pole = (value - seam.plane.origin[across]) / seam.plane.unit[across];
    ends.isRound = false;
    if (closed) pole -= std::ceil(pole - first);
    if (pole < first && !(ends.poles[0] > pole)) ends.poles[0] = pole;
    if (closed) pole += 1;
    if (pole > first && !(ends.poles[1] < pole)) ends.poles[1] = pole;
  }
  const double low = ends.isRound ? first : ends.poles[0];
  for (Crossing& crossing : *crossings) {
    if (closed) crossing.height -= std::floor(crossing.height - low + kLoopNear);
  }
  std::sort(crossings->begin(), crossings->end(),
            [](const Crossing& a, const Crossing& b) { return a.height < b.height; });
  // The face may already have been cut open along another line. The two sides of that cut then
  // cross the seam at the same height. The face ends there and begins again, so the crossing with
  // the face below it comes first.
  for (size_t i = 1; i < crossings->size(); i++) {
    Crossing &below = (*crossings)[i - 1], &above = (*crossings)[i];
    const bool isSame = above.height - below.height < kLoopNear;
    if (isSame && !isUpper(seam, below) && isUpper(seam, above)) std::swap(below, above);
  }
  return ends;
}

// The loops cross the seam (the line along which a closed surface is cut open) and divide it into
// stretches that lie by turns inside and outside the face. Finds out whether the lowest stretch is
// inside. The outline of the face follows the stretches inside. Loops that run the wrong way for
// this are reversed. False when no choice gives a closed outline.
bool settleSides(const Seam& seam, const Ends& ends, std::vector<dglLoopInfo>* infos,
                 std::vector<Crossing>* crossings, bool* reachesLower) {
  const bool isOdd = crossings->size() % 2;
  int fewest = -1;
  for (const bool reaches : {true, false}) {
    const bool reachesUpper = reaches != isOdd;
    const bool isPossible = ends.isRound ? !isOdd
                                         : !(reaches && std::isnan(ends.poles[0])) &&
                                               !(reachesUpper && std::isnan(ends.poles[1]));
    if (!isPossible) continue;
    int wrong = 0;
    for (size_t i = 0; i < crossings->size(); i++) {
      wrong += isUpper(seam, (*crossings)[i]) != (reaches == (i % 2 == 0));
    }
    if (fewest >= 0 && wrong >= fewest) continue;
    fewest = wrong;
    *reachesLower = reaches;
  }
  if (fewest < 0) return false;
  for (size_t i = 0; i < crossings->size(); i++) {
    const Crossing& crossing = (*crossings)[i];
    if (isUpper(seam, crossing) == (*reachesLower == (i % 2 == 0))) continue;
    const size_t loop = crossing.loop;
    dglLoopInfoReverse(&(*infos)[loop]);
    for (Crossing& c : *crossings) {
      if (c.loop != loop) continue;
      std::swap(c.from, c.to);
      std::swap(c.end, c.start);
    }
  }
  for (size_t i = 0; i < crossings->size(); i++) {
    if (isUpper(seam, (*crossings)[i]) != (*reachesLower == (i % 2 == 0))) return false;
  }
  return true;
}

// ---- The new outlines

// How a face's outline continues where a loop crosses the seam, the line along which a closed
// surface is cut open. It follows `edges` to the crossing with the index `target`. These edges run
// along the seam, or lead over a pole (the single point at which the seam ends) and back.
struct Link {
  std::vector<dglEdge*> edges;
  size_t target;
};

// Creates an edge that starts at `from` and is straight in the parameter plane. It leads by `round`
// periods round the closed surface, and by `way` along the seam, the line along which the surface
// is cut open.
dglEdge* createWay(const Seam& seam, const dglLoopPlace& from, double round, double way) {
  const int direction = seam.direction, across = 1 - direction;
  double start[3] = {}, step[3] = {};
  for (int i = 0; i < 2; i++) start[i] = seam.plane.toSurface(i, from[i]);
  step[direction] = round * seam.plane.unit[direction];
  step[across] = way * seam.plane.unit[across];
  return dglEdgeCreate(nullptr, 1, dglCurveCreateLine(start, step));
}

// When a closed surface is cut open, the outline follows the cut twice, there and back. Gives the
// edge `back` the same curve in space as `seamEdge`, in the opposite direction.
void shareCurve(const dglEdge* seamEdge, dglEdge* back) {
  if (!seamEdge->edge) return;
  dglEdgeSetMSCurve(back, seamEdge->edge);
  back->edgeSense = !seamEdge->edgeSense;
  back->prefer = DGL_PREFER_PS;
}

void linkCrossings(const dglFace* face, const Seam& seam, bool isRound,
                   const std::vector<Crossing>& all, size_t lower, size_t upper,
                   std::vector<Link>* links) {
  const int direction = seam.direction;
  const Crossing &low = all[lower], &high = all[upper];
  double way = high.height - low.height;
  if (isRound && way < kLoopNear) way += 1;
  dglEdge* down = createWay(seam, high.end, low.start[direction] - high.end[direction], -way);
  dglEdge* up = createWay(seam, low.end, high.start[direction] - low.end[direction], way);
  dglEdgeBuildMSCurve(face, down, seam.plane.limits.tolerance);
  shareCurve(down, up);
  (*links)[upper] = {{down}, lower};
  (*links)[lower] = {{up}, upper};
}

void linkToPole(const dglFace* face, const Seam& seam, const std::vector<Crossing>& all,
                size_t index, double pole, std::vector<Link>* links) {
  const int direction = seam.direction, across = 1 - direction;
  const Crossing& crossing = all[index];
  const double way = pole - crossing.height;
  dglLoopPlace end = crossing.end, start = crossing.start;
  dglEdge* there = createWay(seam, end, 0, way);
  end[across] += way;
  start[across] += way;
  dglEdge* along = createWay(seam, end, start[direction] - end[direction], 0);
  dglCurveMarkPole(along->primaryPSCurve, direction);
  dglEdge* back = createWay(seam, start, 0, -way);
  dglEdgeBuildMSCurve(face, there, seam.plane.limits.tolerance);
  shareCurve(there, back);
  (*links)[index] = {{there, along, back}, index};
}

// The seam is the line along which a closed surface is cut open. Returns the outlines of the
// cut-open surface when no loop crosses the seam. If the seam goes round the surface, as on a
// torus, there are two, one along each side of the cut. Otherwise, as on a sphere, a single outline
// runs from pole to pole and back.
std::vector<std::vector<dglEdge*>> outlineStrip(const dglFace* face, const Seam& seam,
                                                const Ends& ends) {
  const int direction = seam.direction, across = 1 - direction;
  // The closed surface was cut open at x, so it now lies between x and x + 1, where 1 is a whole
  // period. This is the side on which the outline runs upwards: 0 for x, 1 for x + 1.
  const double side = seam.plane.isBelow(across) ? 1 : 0;
  dglLoopPlace start, end;
  start[direction] = seam.x + side;
  end[direction] = seam.x + 1 - side;
  start[across] = ends.isRound ? 0 : ends.poles[0];
  const double way = ends.isRound ? 1 : ends.poles[1] - ends.poles[0];
  end[across] = start[across] + way;
  dglEdge *up = createWay(seam, start, 0, way), *down = createWay(seam, end, 0, -way);
  dglEdgeBuildMSCurve(face, up, seam.plane.limits.tolerance);
  shareCurve(up, down);
  if (ends.isRound) return {{up}, {down}};

  start[across] = end[across];
  dglEdge* upper = createWay(seam, start, 1 - 2 * side, 0);
  end[across] = ends.poles[0];
  dglEdge* lower = createWay(seam, end, 2 * side - 1, 0);
  dglCurveMarkPole(upper->primaryPSCurve, direction);
  dglCurveMarkPole(lower->primaryPSCurve, direction);
  return {{up, upper, down, lower}};
}

// Follows the loops from one crossing with the seam (the line along which the surface is cut open)
// to the next, inserts the edges along the seam, and returns the closed outlines.
std::vector<std::vector<dglEdge*>> collectOutlines(const std::vector<dglLoopInfo>& infos,
                                                   const std::vector<Crossing>& crossings,
                                                   const std::vector<Link>& links) {
  std::map<const dglEdge*, size_t> arrivals;
  for (size_t i = 0; i < crossings.size(); i++) arrivals[crossings[i].from] = i;
  std::map<const dglEdge*, dglEdge*> next;
  for (const Crossing& crossing : crossings) {
    const std::vector<dglEdge*>& edges = infos[crossing.loop].edges;
    for (size_t i = 0; i < edges.size(); i++) next[edges[i]] = edges[(i + 1) % edges.size()];
  }
  std::vector<std::vector<dglEdge*>> outlines;
  std::vector<bool> isDone(crossings.size());
  for (size_t first = 0; first < crossings.size(); first++) {
    std::vector<dglEdge*> outline;
    for (size_t at = first; !isDone[at];) {
      isDone[at] = true;
      dglEdge* edge = crossings[at].to;
      outline.push_back(edge);
      for (; !arrivals.count(edge); outline.push_back(edge)) edge = next[edge];
      const Link& link = links[arrivals[edge]];
      outline.insert(outline.end(), link.edges.begin(), link.edges.end());
      at = link.target;
    }
    if (!outline.empty()) outlines.push_back(outline);
  }
  return outlines;
}

// Replaces the loops that crossed the seam, along which the surface was cut open, by the new
// outlines of the face. False after a reported error.
bool replaceLoops(dglFace* face, std::vector<dglLoopInfo>* infos,
                  const std::vector<Crossing>& crossings,
                  const std::vector<std::vector<dglEdge*>>& outlines) {
  const dglLoopPlane* plane = infos->front().plane;
  std::vector<bool> isGone(infos->size());
  for (const Crossing& crossing : crossings) isGone[crossing.loop] = true;
  std::vector<dglLoop*> loops;
  std::vector<dglLoopInfo> kept;
  for (size_t i = 0; i < infos->size(); i++) {
    if (isGone[i]) {
      loops.push_back((*infos)[i].loop);
    } else {
      kept.push_back(std::move((*infos)[i]));
    }
  }
  while (loops.size() < outlines.size()) loops.push_back(dglLoopCreate());
  for (size_t i = 0; i < outlines.size(); i++) {
    for (dglEdge* edge : outlines[i]) dglLoopAddEdge(loops[i], edge);
  }
  *infos = std::move(kept);
  for (size_t i = 0; i < loops.size(); i++) {
    if (i >= outlines.size()) {
      dglLoopDelete(loops[i]);
      continue;
    }
    if (!loops[i]->face) dglFaceAddLoop(face, loops[i]);
    if (loops[i]->type == DGL_LOOP_INNER) loops[i]->type = DGL_LOOP_OUTER;
    dglLoopInfo info = {};
    info.plane = plane;
    info.loop = loops[i];
    if (!dglLoopInfoUpdate(&info)) return false;
    dglLoopInfoChainPSCurves(&info);
    infos->push_back(std::move(info));
  }
  return true;
}

}  // namespace

int dglFaceJoinSeamLoops(dglFace* face, std::vector<dglLoopInfo>* infos, int direction, double x) {
  constexpr double kMostPeriods = 100;  // edges are cut once in each; more only occur in bad data
  for (const dglLoopInfo& info : *infos) {
    if (info.box[direction + 2] - info.box[direction] <= kMostPeriods) continue;
    return dpgError(DGL_ERROR_GEOMETRY, 1, "An edge goes round its surface too often\n");
  }
  const Seam seam = {*infos->front().plane, direction, x};
  if (!cutEdges(face, seam, infos)) return -1;
  std::vector<Crossing> crossings = findCrossings(seam, *infos);
  const Ends ends = findEnds(seam, &crossings);
  bool reachesLower = false;
  if (!settleSides(seam, ends, infos, &crossings, &reachesLower)) {
    for (dglLoopInfo& info : *infos) dglLoopInfoChainPSCurves(&info);
    return dpgError(DGL_ERROR_GEOMETRY, 1, "The loops of a face leave it open\n");
  }
  const size_t count = crossings.size();
  if (count == 0) {
    return replaceLoops(face, infos, crossings, outlineStrip(face, seam, ends)) ? 0 : -1;
  }

  std::vector<Link> links(count);
  const bool reachesUpper = reachesLower != (count % 2 == 1);
  for (size_t i = reachesLower; i + 1 < count; i += 2) {
    linkCrossings(face, seam, ends.isRound, crossings, i, i + 1, &links);
  }
  if (reachesLower && ends.isRound) {
    linkCrossings(face, seam, true, crossings, count - 1, 0, &links);
  } else {
    if (reachesLower) linkToPole(face, seam, crossings, 0, ends.poles[0], &links);
    if (reachesUpper) linkToPole(face, seam, crossings, count - 1, ends.poles[1], &links);
  }
  const std::vector<std::vector<dglEdge*>> outlines = collectOutlines(*infos, crossings, links);
  return replaceLoops(face, infos, crossings, outlines) ? 0 : -1;
}
