#include "host/standin/fineness.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>

#include "host/standin/edges.h"
#include "host/standin/geometry/vector.h"

namespace host {

namespace {

constexpr double kWidest = kPi / 2;  // of a step: a wider one would make a cylinder flat
constexpr int kMostSteps = 1024;

// ---- Steps along a curve

int stepsOfArc(double angle, double radius, const Fineness& fineness) {
  double step = fineness.angle > 0 ? std::min(fineness.angle, kWidest) : kWidest;
  if (fineness.chordHeight > 0 && fineness.chordHeight < radius) {
    step = std::min(step, 2 * std::acos(1 - fineness.chordHeight / radius));
  }
  constexpr double kRounding = 1e-9;  // so that an even division isn't rounded up
  const double steps = std::ceil(std::fabs(angle) / step - kRounding);
  return static_cast<int>(std::clamp(steps, 1.0, double(kMostSteps)));
}

// Whether a curve keeps the limits for triangles when it is divided into this many straight steps.
// at(share) returns the point at a share of the curve, from 0 to 1. To compare a step with the
// curve, the curve's part along the step is divided into four pieces.
bool isFineEnough(const std::function<Point(double share)>& at, int steps,
                  const Fineness& fineness) {
  constexpr int kPieces = 4;
  const double widest = fineness.angle > 0 ? std::min(fineness.angle, kWidest) : kWidest;
  for (int i = 0; i < steps; i++) {
    const Point start = at(double(i) / steps), way = at((i + 1.0) / steps) - start;
    Point last = start, lastPiece = {};
    double turning = 0;
    for (int k = 1; k <= kPieces; k++) {
      const Point next = at((i + double(k) / kPieces) / steps), piece = next - last;
      if (k > 1) turning += std::atan2(length(cross(lastPiece, piece)), dot(lastPiece, piece));
      const double away = length(cross(next - start, unit(way)));
      if (fineness.chordHeight > 0 && away > fineness.chordHeight) return false;
      last = next;
      lastPiece = piece;
    }
    // `turning` is the sum of the angles between neighbouring pieces of this step. It leaves out
    // how far the curve turns in the first half of the first piece and in the last half of the last
    // one, so it is scaled up.
    if (turning * kPieces / (kPieces - 1) > widest) return false;
  }
  return true;
}

int stepsOf(const std::function<Point(double share)>& at, const Fineness& fineness) {
  int steps = 1;
  while (steps < kMostSteps && !isFineEnough(at, steps, fineness)) steps += steps / 4 + 1;
  return steps;
}

int stepsOf(const Curve& curve, const Fineness& fineness) {
  if (curve.type == ZEM_CURVE_LINE) return 1;
  if (curve.type == ZEM_CURVE_ARC || curve.type == ZEM_CURVE_CIRCLE) {
    return stepsOfArc(curve.angles[1] - curve.angles[0], curve.radii[0], fineness);
  }
  return stepsOf([&](double share) { return pointAlong(curve, share); }, fineness);
}

// ---- Steps across a face

// Returns the number of steps along u (`direction` 0) or v (1) for a twisted face. Such a face
// consists of straight lines, but its normal turns from one end of a line to the other. `across` is
// the place of the line in the other direction, from 0 to 1.
int stepsOfTwist(const ExactFace& face, int direction, double across, const Fineness& fineness) {
  const auto place = [&](double along) {
    return direction == 0 ? placeIn(face, along, across) : placeIn(face, across, along);
  };
  const Point start = outsideAt(face, place(0));
  const Point end = outsideAt(face, place(1));
  const double angle = std::acos(std::clamp(dot(start, end), -1.0, 1.0));
  const Surface& s = face.surface;
  const double bulge = length(pointAt(s, placeIn(face, 0, 0)) - pointAt(s, placeIn(face, 1, 0)) +
                              pointAt(s, placeIn(face, 1, 1)) - pointAt(s, placeIn(face, 0, 1))) /
                       4;
  const double steps = fineness.chordHeight > 0 ? std::sqrt(bulge / fineness.chordHeight) : 1;
  return std::max(stepsOfArc(angle, 0, fineness),
                  static_cast<int>(std::ceil(std::min(steps, double(kMostSteps)))));
}

// Returns the share of the chord height that a division along u or v alone may use up. The chord
// height is the largest allowed distance between the triangles and the face. On a face that is bent
// in both directions, the distances due to both divisions add up, so each gets a little less than
// half.
double shareOfChordHeight(const ExactFace& face) {
  switch (face.surface.form) {
    case ZEM_SURFACE_TORUS:
    case ZEM_SURFACE_REVOLVED:
    case ZEM_SURFACE_RULED:
    case ZEM_SURFACE_NURBS:
      return 0.45;
    default:
      return 1;
  }
}

// Returns into how many steps the inside of the face has to be divided along u (`direction` 0) or v
// (1).
int stepsInside(const ExactFace& face, int direction, Fineness fineness) {
  fineness.chordHeight *= shareOfChordHeight(face);
  constexpr int kLines = 4;
  const bool isFree =
      face.surface.form == ZEM_SURFACE_RULED || face.surface.form == ZEM_SURFACE_NURBS;
  int steps = 1;
  for (int i = 0; i <= kLines; i++) {
    const double across = double(i) / kLines;
    const auto place = [&](double along) {
      return direction == 0 ? placeIn(face, along, across) : placeIn(face, across, along);
    };
    if (isFree) {
      const auto at = [&](double share) { return pointAt(face.surface, place(share)); };
      steps =
          std::max({steps, stepsOf(at, fineness), stepsOfTwist(face, direction, across, fineness)});
    } else {
      steps = std::max(steps, stepsOf(isolineOf(face.surface, place(0), place(1)), fineness));
    }
  }
  return steps;
}

// ---- Steps of neighbours

// Edges and faces are divided into steps, from which the triangles are made. A strip is a group of
// edges and faces that need the same number of steps: opposite sides of a rectangular face, and
// neighbouring faces at their common edge. So a strip can lead across many faces.
struct Strips {
  std::vector<int> byPlace;  // the strip of each edge, and then of each face along u and along v
  std::vector<int> steps;    // by strip, for `fineness`
  Fineness fineness;
};

size_t rootOf(std::vector<int>& parents, size_t at) {
  while (parents[at] != static_cast<int>(at)) {
    parents[at] = parents[parents[at]];
    at = parents[at];
  }
  return at;
}

std::vector<int> findStrips(Model* model) {
  const std::deque<Edge>& edges = model->record<Edges>().all;
  std::vector<int> parents(edges.size() + 2 * model->faces.size());
  std::iota(parents.begin(), parents.end(), 0);
  size_t across = edges.size();
  for (const Face& face : model->faces) {
    if (face.exact && isGrid(*face.exact)) {
      for (const Side& side : face.exact->contours[0]) {
        if (!side.edge) continue;
        const size_t a = rootOf(parents, side.edge->place);
        const size_t b = rootOf(parents, across + (runsAlongU(side) ? 0 : 1));
        parents[a] = static_cast<int>(b);
      }
    }
    across += 2;
  }
  for (size_t i = 0; i < parents.size(); i++) parents[i] = static_cast<int>(rootOf(parents, i));
  return parents;
}

const Strips& stripsOf(Model* model, const Fineness& fineness) {
  Strips& strips = model->record<Strips>();
  if (!strips.steps.empty() && strips.fineness == fineness) return strips;
  if (strips.byPlace.empty()) strips.byPlace = findStrips(model);
  strips.fineness = fineness;
  strips.steps.assign(strips.byPlace.size(), 1);
  size_t place = 0;
  const auto raise = [&](int steps) {
    int& most = strips.steps[strips.byPlace[place++]];
    most = std::max(most, steps);
  };
  for (const Edge& edge : model->record<Edges>().all) raise(stepsOf(edge.curve, fineness));
  for (const Face& face : model->faces) {
    for (int direction : {0, 1}) {
      raise(face.exact && isGrid(*face.exact) ? stepsInside(*face.exact, direction, fineness) : 1);
    }
  }
  return strips;
}

}  // namespace

int stepsAlong(const Curve& curve, const Fineness& fineness) { return stepsOf(curve, fineness); }

int stepsOn(Model* model, const Side& side, const Fineness& fineness) {
  if (!side.edge) return stepsOf(side.curve, fineness);
  const Strips& strips = stripsOf(model, fineness);
  return strips.steps[strips.byPlace[side.edge->place]];
}

std::array<int, 2> stepsAcross(const Face& face, const Fineness& fineness) {
  const Strips& strips = stripsOf(face.model, fineness);
  const size_t place = face.model->record<Edges>().all.size() +
                       2 * static_cast<size_t>(&face - face.model->faces.data());
  return {strips.steps[strips.byPlace[place]], strips.steps[strips.byPlace[place + 1]]};
}

}  // namespace host
