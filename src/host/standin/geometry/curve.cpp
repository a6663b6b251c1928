/*
 * Computes points, slopes, boxes and parts of curves, and reads curves from model files. A curve
 * counts as a spline as soon as it has points; otherwise its type tells whether its ends or its
 * centre, axes, radii and angles describe it. The search, the boxes and the conversions build on
 * pointAt and slopeAt. readCurve picks a reader by the key in the file and then moves the result
 * to its place. Where new spline points are needed, they are solved for, so that the spline meets
 * the curve at the supports of its knots.
 */
#include "host/standin/geometry/curve.h"

#include <algorithm>
#include <cmath>

#include "host/standin/geometry/placement.h"
#include "host/standin/geometry/vector.h"

namespace host {

namespace {

// Degree of the splines that follow arcs and curves with weights. The knot lists for them repeat
// their end knots one time more than this.
constexpr int kSmoothDegree = 5;

// The second angle may be below the first, and the curve then turns from y towards x. With the
// angles 0 and pi, parameter 0.25 gives pi / 4.
double angleAt(const Curve& curve, double parameter) {
  return std::lerp(curve.angles[0], curve.angles[1], parameter);
}

}  // namespace

Curve lineBetween(const Point& from, const Point& to) {
  Curve line = {ZEM_CURVE_LINE};
  line.ends[0] = from;
  line.ends[1] = to;
  return line;
}

// ---- Points

Point pointAt(const Curve& curve, double parameter) {
  if (isSpline(curve)) return pointOf(splineAt(curve.knots, curve.points, parameter));
  if (curve.type == ZEM_CURVE_LINE) return between(curve.ends[0], curve.ends[1], parameter);
  const double angle = angleAt(curve, parameter);
  return curve.centre + curve.radii[0] * std::cos(angle) * curve.x +
         curve.radii[1] * std::sin(angle) * curve.y;
}

Point slopeAt(const Curve& curve, double parameter) {
  if (isSpline(curve)) {
    // The weight can change along the spline too, so the slope needs both the weighted sum and the
    // derivative of this sum.
    return slopeOf(splineAt(curve.knots, curve.points, parameter),
                   sumOf(slopesAt(curve.knots, parameter), curve.points));
  }
  if (curve.type == ZEM_CURVE_LINE) return curve.ends[1] - curve.ends[0];
  const double angle = angleAt(curve, parameter);
  // The factor in front is the chain rule: the parameter runs from 0 to 1, not through the angles.
  // For a quarter circle of radius 2, the slope has the length pi / 2 * 2 = pi, which is the
  // length of the arc.
  return (curve.angles[1] - curve.angles[0]) *
         (curve.radii[1] * std::cos(angle) * curve.y - curve.radii[0] * std::sin(angle) * curve.x);
}

Point pointAlong(const Curve& curve, double share) {
  // On a spline with the range 2 to 6, the share 0.25 is parameter 3.
  return pointAt(curve, std::lerp(firstOf(curve), lastOf(curve), share));
}

// Returns the place on the curve that is nearest to the point: 0 is the curve's start, 1 its end.
// For curves without a formula, it begins at the nearest of some evenly spaced places and moves on
// in ever smaller steps.
double shareOf(const Curve& curve, const Point& point) {
  if (curve.type == ZEM_CURVE_LINE) {
    const Point way = curve.ends[1] - curve.ends[0];
    // Drops a perpendicular onto the line and clamps its foot to the ends. From (0, 0, 0) to (4,
    // 0, 0), the point (1, 3, 0) gives 4 / 16 = 0.25. The ends have to differ, since the squared
    // length is the divisor.
    return std::clamp(dot(way, point - curve.ends[0]) / dot(way, way), 0.0, 1.0);
  }
  constexpr int kSamples = 64;
  constexpr double kSmallest = 1e-12;
  double best = 0, least = HUGE_VAL;
  const auto improve = [&](double share) {
    const double way = distance(pointAlong(curve, share), point);
    // Only a strictly smaller distance counts. If equal ones did too, the loop below could step to
    // and fro without end.
    if (!(way < least)) return false;
    least = way;
    best = share;
    return true;
  };
  for (int i = 0; i <= kSamples; i++) improve(double(i) / kSamples);
  // The first step is half the distance between samples, 1 / 128. It is halved only when neither
  // direction helps, so about 33 halvings end the search.
  for (double step = 0.5 / kSamples; step > kSmallest;) {
    const bool isBetter =
        improve(std::min(best + step, 1.0)) || improve(std::max(best - step, 0.0));
    if (!isBetter) step /= 2;
  }
  return best;
}

// Returns the box around a curve. It contains the curve's ends and the points at which one of its
// coordinates turns back.
Box boxOf(const Curve& curve) {
  constexpr int kSamples = 32;
  Box box;
  box.add(pointAlong(curve, 0));
  box.add(pointAlong(curve, 1));
  // A line doesn't turn back, so its two ends are enough.
  if (curve.type == ZEM_CURVE_LINE) return box;
  const double first = firstOf(curve), step = (lastOf(curve) - first) / kSamples;
  for (int i = 0; i < 3; i++) {
    for (int k = 0; k < kSamples; k++) {
      double low = first + k * step, high = low + step;
      const bool isRising = slopeAt(curve, low)[i] > 0;
      // Equal signs at both ends of the interval mean that no turn was noticed in it. On a circle
      // around the origin with radius 1, y stops rising at parameter 0.25, and the search below
      // adds (0, 1, 0).
      if (isRising == (slopeAt(curve, high)[i] > 0)) continue;
      // Halving keeps the change of sign between `low` and `high`. After 52 rounds, the interval
      // is about as small as a double can resolve.
      for (int bit = 0; bit < 52; bit++) {
        const double middle = (low + high) / 2;
        ((slopeAt(curve, middle)[i] > 0) == isRising ? low : high) = middle;
      }
      box.add(pointAt(curve, low));
    }
  }
  return box;
}

// ---- Other curves from one

Curve moved(Curve curve, const Matrix& matrix) {
  for (Point& end : curve.ends) end = transform(matrix, end);
  curve.centre = transform(matrix, curve.centre);
  // Directions are only turned, not shifted. Radii and angles stay as they are, so the matrix has
  // to keep lengths and right angles for arcs.
  curve.x = turn(matrix, curve.x);
  curve.y = turn(matrix, curve.y);
  for (Weighted& point : curve.points) {
    // The matrix applies to the plain position, so the point is taken out of its weighted form and
    // put back with its old weight.
    point = weighted(transform(matrix, pointOf(point)), point[3]);
  }
  return curve;
}

// Axes, angles, knots and weights have no length in them and stay unchanged, so parameters keep
// their meaning.
void scale(Curve* curve, double factor) {
  for (Point& end : curve->ends) end = factor * end;
  curve->centre = factor * curve->centre;
  for (double& radius : curve->radii) radius *= factor;
  for (Weighted& point : curve->points) point = weighted(factor * pointOf(point), point[3]);
}

// Since this goes through partOf, a reversed circle has the type of an arc, with angles from 2 pi
// down to 0.
Curve reversed(const Curve& curve) { return partOf(curve, lastOf(curve), firstOf(curve)); }

Curve partOf(const Curve& curve, double from, double to) {
  Curve part = curve;
  if (curve.type == ZEM_CURVE_LINE) {
    part.ends[0] = pointAt(curve, from);
    part.ends[1] = pointAt(curve, to);
  } else if (!isSpline(curve)) {
    part.angles[0] = angleAt(curve, from);
    part.angles[1] = angleAt(curve, to);
    // A circle's type tells nothing about where it starts and ends, so even a full turn becomes an
    // arc here. An ellipse keeps its type.
    if (curve.type == ZEM_CURVE_CIRCLE) part.type = ZEM_CURVE_ARC;
  } else {
    part.type = ZEM_CURVE_B_SPLINE;
    const double low = std::min(from, to), high = std::max(from, to);
    // For the whole range, the old knots and points stay exact and no equations have to be solved.
    if (low != curve.knots.first() || high != curve.knots.last()) {
      part.knots = partOf(curve.knots, low, high);
      const std::vector<double> supports = supportsOf(part.knots);
      std::vector<Columns> rows;
      // The samples keep their weighted form, so the solution contains the weights of the new
      // points as well.
      for (double at : supports) rows.push_back({splineAt(curve.knots, curve.points, at)});
      rows = interpolate(part.knots, supports, std::move(rows));
      part.points.clear();
      for (const Columns& row : rows) part.points.push_back(row[0]);
    }
    if (from > to) {
      std::reverse(part.points.begin(), part.points.end());
      std::reverse(part.knots.values.begin(), part.knots.values.end());
      // Mirrors the knots within their range, so that they ascend again after the reversal. The
      // knots 0, 0, 1, 3, 3 become 0, 0, 2, 3, 3, and the range stays the same.
      for (double& knot : part.knots.values) knot = low + high - knot;
    }
  }
  return part;
}

// ---- Splines that follow a curve

Knots knotsForArc(double from, double to) {
  constexpr double kSpan = kPi / 16;
  // A quarter turn gets 8 spans, thus 6 + 7 + 6 = 19 knots for 13 points. Equal angles still get
  // one span.
  const int spans = std::max(1, static_cast<int>(std::ceil(std::fabs(to - from) / kSpan)));
  Knots knots = {kSmoothDegree, std::vector<double>(kSmoothDegree + 1, from)};
  for (int i = 1; i < spans; i++) knots.values.push_back(std::lerp(from, to, double(i) / spans));
  knots.values.insert(knots.values.end(), kSmoothDegree + 1, to);
  return knots;
}

Knots knotsFor(const Curve& curve) {
  if (curve.type == ZEM_CURVE_LINE) return {1, {0, 0, 1, 1}};
  if (!isSpline(curve)) {
    // The knots run from 0 to the difference of the angles. Dividing by the same difference brings
    // them to 0 to 1, and they ascend even when that difference is negative.
    Knots knots = knotsForArc(0, curve.angles[1] - curve.angles[0]);
    for (double& knot : knots.values) knot /= curve.angles[1] - curve.angles[0];
    return knots;
  }
  if (!curve.hasWeights) return curve.knots;
  // A spline without weights needs more knots to follow a curve with weights, so each knot interval
  // of the curve is divided into this many parts. The curve may have corners at its own knots, so
  // these are repeated as often as the degree allows.
  constexpr int kPieces = 8;
  // The first knot stands here once, and the loop adds it five times more, which makes the degree
  // + 1 that an end needs. For the knots 0, 0, 0, 1, 2, 2, 2, the result has 6 + 7 + 5 + 7 + 6 =
  // 31 knots.
  Knots knots = {kSmoothDegree, {curve.knots.first()}};
  double last = curve.knots.first();
  for (double knot : curve.knots.values) {
    // Skips repeated knots, which have no interval between them, and those outside the curve's
    // range.
    if (knot <= last || knot > curve.knots.last()) continue;
    knots.values.insert(knots.values.end(), kSmoothDegree, last);
    for (int i = 1; i < kPieces; i++) {
      knots.values.push_back(std::lerp(last, knot, double(i) / kPieces));
    }
    last = knot;
  }
  knots.values.insert(knots.values.end(), kSmoothDegree + 1, last);
  return knots;
}

Curve asSpline(const Curve& curve) {
  Curve spline = {ZEM_CURVE_B_SPLINE};
  // A spline keeps its knots, points and weights; only its type changes. The caller may therefore
  // get a spline with weights.
  if (isSpline(curve)) {
    spline = curve;
    spline.type = ZEM_CURVE_B_SPLINE;
    return spline;
  }
  spline.knots = knotsFor(curve);
  const std::vector<double> supports = supportsOf(spline.knots);
  std::vector<Columns> rows;
  for (double at : supports) rows.push_back({weighted(pointAt(curve, at))});
  for (const Columns& row : interpolate(spline.knots, supports, std::move(rows))) {
    spline.points.push_back(row[0]);
  }
  return spline;
}

// ---- Model files

namespace {

using Numbers = std::vector<double>;

// The keys that readCurveForm understands. A new form has to be added in both places, or hasCurve
// won't find it.
const char* const kCurveForms[] = {"line", "circle", "arc", "ellipse", "spline", "through"};

std::vector<Point> readPoints(JsonObject& json, const char* key) {
  std::vector<Point> points;
  for (const Numbers& numbers : json.get<std::vector<Numbers>>(key)) {
    points.push_back(readPoint(json, key, numbers));
  }
  return points;
}

// Reads an arc, a circle or an ellipse from a list: the centre, then `count` numbers. These are the
// radius (two for an ellipse) and, except for a circle, the first and the last angle in degrees.
Curve readArc(JsonObject& json, const char* key, int type, size_t count) {
  const nlohmann::json& list = json.at(key);
  Curve arc = {type};
  Numbers centre, rest;
  try {
    centre = list.at(0).get<Numbers>();
    for (size_t i = 1; i < list.size(); i++) rest.push_back(list[i].get<double>());
  } catch (const nlohmann::json::exception&) { json.fail(key, "has a wrong value"); }
  // This check comes before `rest` is read by index. An arc such as [[0, 0, 0], 5, 0, 90] leaves
  // the three numbers 5, 0 and 90.
  if (rest.size() != count) json.fail(key, "has too few or too many numbers");
  arc.centre = readPoint(json, key, centre);
  arc.radii[0] = rest[0];
  // Arcs and circles get their radius twice, so pointAt can treat them like ellipses.
  arc.radii[1] = type == ZEM_CURVE_ELLIPSE ? rest[1] : rest[0];
  if (!(arc.radii[0] > 0) || !(arc.radii[1] > 0)) json.fail(key, "has no radius above 0");
  arc.angles[1] = 2 * kPi;
  if (type != ZEM_CURVE_CIRCLE) {
    // The angles are the last two numbers: places 1 and 2 for an arc, 2 and 3 for an ellipse.
    for (int i = 0; i < 2; i++) arc.angles[i] = rest[count - 2 + i] * kPi / 180;
    // Equal angles would make knotsFor divide by 0.
    if (arc.angles[0] == arc.angles[1]) json.fail(key, "ends where it starts");
  }
  return arc;
}

Curve readSpline(JsonObject json) {
  Curve curve = {ZEM_CURVE_B_SPLINE};
  const std::vector<Point> points = readPoints(json, "points");
  curve.knots = {json.get<int>("degree"), json.get<Numbers>("knots")};
  checkKnots(json, curve.knots, points.size());
  const auto weights = json.get<Numbers>("weights", Numbers(points.size(), 1));
  if (weights.size() != points.size()) json.fail("weights", "aren't one for a point");
  for (size_t i = 0; i < points.size(); i++) {
    if (!(weights[i] > 0)) json.fail("weights", "aren't above 0");
    curve.points.push_back(weighted(points[i], weights[i]));
  }
  curve.hasWeights = json.has("weights");
  return curve;
}

// Reads "through": points that the curve passes. The parameters grow with the distance between the
// points. Each knot is the mean of the parameters around it, which guarantees a unique solution (de
// Boor).
Curve readThrough(JsonObject& json) {
  const std::vector<Point> points = readPoints(json, "through");
  std::vector<double> parameters = {0};
  for (size_t i = 1; i < points.size(); i++) {
    parameters.push_back(parameters.back() + distance(points[i - 1], points[i]));
    // Equal neighbours would get the same parameter, and one parameter can't lead to two
    // conditions that differ.
    if (parameters[i] == parameters[i - 1]) json.fail("through", "has the same point twice");
  }
  if (points.size() < 2) json.fail("through", "has too few points");
  // The total stays in the last element until the loop reaches it, so the others are divided by
  // the right value and the last becomes 1.
  for (double& parameter : parameters) parameter /= parameters.back();
  // Two points give a line, three a parabola, and more a cubic spline.
  const int count = static_cast<int>(points.size()), degree = std::min(3, count - 1);
  Curve curve = {ZEM_CURVE_SPLINE};
  curve.knots = {degree, Numbers(degree + 1, 0.0)};
  for (int i = 1; i < count - degree; i++) {
    double sum = 0;
    // With five evenly spaced points, the only inner knot is (0.25 + 0.5 + 0.75) / 3 = 0.5.
    // Together with four knots at each end, these are 9 = 5 + 3 + 1.
    for (int k = 0; k < degree; k++) sum += parameters[i + k];
    curve.knots.values.push_back(sum / degree);
  }
  curve.knots.values.insert(curve.knots.values.end(), degree + 1, 1.0);
  std::vector<Columns> rows;
  for (const Point& point : points) rows.push_back({weighted(point)});
  for (const Columns& row : interpolate(curve.knots, parameters, std::move(rows))) {
    curve.points.push_back(row[0]);
  }
  return curve;
}

Curve readCurveForm(JsonObject& json) {
  if (json.has("line")) {
    const std::vector<Point> ends = readPoints(json, "line");
    if (ends.size() != 2 || ends[0] == ends[1]) json.fail("line", "doesn't have two ends");
    return lineBetween(ends[0], ends[1]);
  }
  if (json.has("circle")) return readArc(json, "circle", ZEM_CURVE_CIRCLE, 1);
  if (json.has("arc")) return readArc(json, "arc", ZEM_CURVE_ARC, 3);
  if (json.has("ellipse")) return readArc(json, "ellipse", ZEM_CURVE_ELLIPSE, 4);
  if (json.has("spline")) return readSpline(json.object("spline"));
  // Without any of the keys above, "through" is required.
  return readThrough(json);
}

}  // namespace

void checkKnots(JsonObject& json, const Knots& knots, size_t pointCount) {
  if (knots.degree < 1) json.fail("degree", "is below 1");
  if (knots.values.size() != pointCount + knots.degree + 1) {
    json.fail("knots", "aren't as many as the points and the degree + 1");
  }
  if (!std::is_sorted(knots.values.begin(), knots.values.end())) {
    json.fail("knots", "don't ascend");
  }
  for (int i = 1; i < knots.count(); i++) {
    // At an inner knot that occurs degree + 1 times, the pieces on both sides share no point. With
    // degree 2, the knots 0, 0, 0, 1, 1, 1, 2, 2, 2 fail at the 1.
    if (knots.values[i] == knots.values[i + knots.degree]) {
      json.fail("knots", "tear the curve apart");
    }
  }
  if (!(knots.first() < knots.last())) json.fail("knots", "have an empty range");
}

bool hasCurve(const JsonObject& json) {
  return std::any_of(std::begin(kCurveForms), std::end(kCurveForms),
                     [&](auto key) { return json.has(key); });
}

// The form is read in the coordinates of its own frame and moved from there into those around it.
Curve readCurve(JsonObject& json) { return moved(readCurveForm(json), readFrame(json)); }

}  // namespace host
