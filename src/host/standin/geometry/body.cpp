#include "host/standin/geometry/body.h"

#include <algorithm>
#include <tuple>

#include "host/standin/geometry/measure.h"
#include "host/standin/geometry/placement.h"
#include "host/standin/geometry/polygon.h"
#include "host/standin/geometry/vector.h"

namespace host {

namespace {

constexpr Point kX = {1, 0, 0}, kY = {0, 1, 0}, kZ = {0, 0, 1};

using Faces = std::vector<ExactFace>;
using Row = std::vector<Curve>;  // a row of curves, each of which starts where the one before ends

// ---- Outlines

// A closed row of curves in the xy plane, from which a body is extruded. With `isForward` the
// material is on its left, otherwise on its right.
struct Outline {
  Row row;
  bool isForward;
};

Row halvesOf(const Curve& circle) { return {partOf(circle, 0, 0.5), partOf(circle, 0.5, 1)}; }

Outline circleOutline(double radius) {
  Curve circle = {ZEM_CURVE_CIRCLE};
  circle.radii[0] = circle.radii[1] = radius;
  circle.angles[1] = 2 * kPi;
  return {halvesOf(circle), true};
}

// Reads an outline: either a list of points and curves, which are joined by straight lines, or a
// "circle".
Row readRow(JsonObject& json, const std::string& key, const nlohmann::json& value) {
  if (value.is_object()) {
    JsonObject item = json.object(key, value);
    if (!item.has("circle")) item.fail("circle", "is missing");
    return halvesOf(readCurve(item));
  }
  if (!value.is_array()) json.fail(key, "is neither a list nor a circle");
  std::vector<Curve> given;  // a point is stored as a line without length
  for (size_t i = 0; i < value.size(); i++) {
    const std::string place = key + "[" + std::to_string(i) + "]";
    if (value[i].is_object()) {
      JsonObject item = json.object(place, value[i]);
      if (item.has("circle")) json.fail(place, "is a circle: it stands alone, without a list");
      if (!hasCurve(item)) json.fail(place, "is no curve with two ends");
      given.push_back(readCurve(item));
    } else {
      try {
        const Point point = readPoint(json, place.c_str(), value[i].get<std::vector<double>>());
        given.push_back(lineBetween(point, point));
      } catch (const nlohmann::json::exception&) { json.fail(place, "is no point"); }
    }
  }
  Row row;
  for (size_t i = 0; i < given.size(); i++) {
    const Curve& next = given[(i + 1) % given.size()];
    if (given[i].type != ZEM_CURVE_LINE || given[i].ends[0] != given[i].ends[1]) {
      row.push_back(given[i]);
    }
    const Point from = pointAlong(given[i], 1), to = pointAlong(next, 0);
    if (distance(from, to) > kSame) row.push_back(lineBetween(from, to));
  }
  return row;
}

Outline readOutline(JsonObject& json, const std::string& key, const nlohmann::json& value,
                    bool isHole) {
  const Row row = readRow(json, key, value);
  if (row.size() < 2) json.fail(key, "encloses nothing");
  double area = 0, size = 0;
  forEachPiece(cutPlane(identity(), false, {row}), [&](const Piece& piece) {
    area += piece.area;
    size += std::fabs(piece.area);
    if (std::fabs(piece.point[2]) > 1e-6) json.fail(key, "leaves the xy plane");
  });
  if (std::fabs(area) <= 1e-9 * size) json.fail(key, "encloses nothing");
  return {row, (area > 0) != isHole};
}

// Returns the outline, moved up to `height`, as a contour of the flat face that closes the body
// there. The material is on the contour's left as seen from above or, when `isFromAbove` is false,
// as seen from below.
Row runRound(const Outline& outline, double height, bool isFromAbove) {
  Matrix up = identity();
  up[14] = height;
  Row row;
  for (const Curve& curve : outline.row) row.push_back(moved(curve, up));
  if (outline.isForward == isFromAbove) return row;
  std::reverse(row.begin(), row.end());
  for (Curve& curve : row) curve = reversed(curve);
  return row;
}

ExactFace capOf(const std::vector<Outline>& outlines, double height, bool isTop) {
  std::vector<Row> contours;
  for (const Outline& outline : outlines) contours.push_back(runRound(outline, height, isTop));
  return cutPlane(frameOf({0, 0, height}, kX, kY), !isTop, contours);
}

// ---- Forms

// Makes the wall of an extruded body: the face that a curve covers when it is moved upwards. The
// outside is on the curve's right.
ExactFace wallOn(const Curve& curve, double height) {
  Surface surface;
  Parameters low = {0, 0}, high = {1, height};
  bool isReversed = false;
  if (curve.type == ZEM_CURVE_LINE) {
    const Point way = curve.ends[1] - curve.ends[0];
    surface.frame = frameOf(curve.ends[0], unit(way), kZ);
    high[0] = length(way);
  } else if (curve.type == ZEM_CURVE_ARC) {
    const double turns = dot(cross(curve.x, curve.y), kZ);  // -1 for a mirrored arc
    surface.form = surface.type = ZEM_SURFACE_CYLINDER;
    surface.frame = frameOf(curve.centre, curve.x, cross(kZ, curve.x));
    surface.values[0] = curve.radii[0];
    std::tie(low[0], high[0]) = std::minmax(turns * curve.angles[0], turns * curve.angles[1]);
    isReversed = turns * (curve.angles[1] - curve.angles[0]) < 0;
  } else {
    surface.form = surface.type = ZEM_SURFACE_TABULATED_CYLINDER;
    surface.curves = {curve};
    low[0] = firstOf(curve);
    high[0] = lastOf(curve);
  }
  return coverRange(surface, low, high, isReversed);
}

Faces extrude(const std::vector<Outline>& outlines, double height) {
  Faces faces = {capOf(outlines, 0, false), capOf(outlines, height, true)};
  for (const Outline& outline : outlines) {
    for (const Curve& curve : outline.row) {
      faces.push_back(wallOn(outline.isForward ? curve : reversed(curve), height));
    }
  }
  return faces;
}

Faces makeCone(double radius, double topRadius, double height) {
  Faces faces;
  if (radius > 0) faces.push_back(capOf({circleOutline(radius)}, 0, false));
  if (topRadius > 0) faces.push_back(capOf({circleOutline(topRadius)}, height, true));
  const bool isTipUp = radius > topRadius;
  const double growth = std::fabs(radius - topRadius) / height;
  const double low = std::min(radius, topRadius) / growth;  // above the apex
  Surface surface;
  surface.form = surface.type = ZEM_SURFACE_CONE;
  surface.values[0] = std::atan(growth);
  // The z axis of a cone's surface has to point from the apex into the body, because v is the
  // height above the apex.
  surface.frame =
      isTipUp ? frameOf({0, 0, height + low}, kX, -1.0 * kY) : frameOf({0, 0, -low}, kX, kY);
  for (int half = 0; half < 2; half++) {
    const double start = (isTipUp ? 1 - half : half) * kPi;
    faces.push_back(coverRange(surface, {start, low}, {start + kPi, low + height}, false, isTipUp));
  }
  return faces;
}

// Makes a torus, or a sphere for a radius of 0.
Faces makeTorus(double radius, double tubeRadius) {
  Surface surface;
  surface.form = surface.type = ZEM_SURFACE_TORUS;
  surface.values[0] = radius;
  surface.values[1] = tubeRadius;
  Faces faces;
  for (double u : {0.0, kPi}) {
    if (radius == 0) {
      faces.push_back(coverRange(surface, {u, -kPi / 2}, {u + kPi, kPi / 2}, false));
      continue;
    }
    for (double v : {0.0, kPi}) {
      faces.push_back(coverRange(surface, {u, v}, {u + kPi, v + kPi}, false));
    }
  }
  return faces;
}

// ---- Model files

template <size_t N>
std::array<double, N> readSizes(JsonObject& json, const char* key, bool mayBeZero = false) {
  const auto sizes = json.get<std::array<double, N>>(key);
  constexpr double kLargest = 1e12;
  for (double size : sizes) {
    if (size > kLargest) json.fail(key, "has a size above 1e12");
    if (!(size > 0) && !(mayBeZero && size == 0)) json.fail(key, "has a size that isn't above 0");
  }
  return sizes;
}

// Returns points on an outline. The caller joins them by straight lines to find out whether two
// outlines cross. There are enough points for a correct answer when the distance between the
// outlines is at least a hundred-thousandth of their size.
std::vector<FlatPoint> pointsOf(const Row& row) {
  constexpr int kSteps = 256;
  std::vector<FlatPoint> points;
  for (const Curve& curve : row) {
    const int steps = curve.type == ZEM_CURVE_LINE ? 1 : kSteps;
    for (int i = 0; i < steps; i++) {
      const Point point = pointAlong(curve, double(i) / steps);
      points.push_back({point[0], point[1]});
    }
  }
  return points;
}

Faces readExtrusion(JsonObject json) {
  std::vector<Outline> outlines = {readOutline(json, "outline", json.at("outline"), false)};
  if (json.has("holes")) {
    const nlohmann::json& holes = json.at("holes");
    if (!holes.is_array()) json.fail("holes", "aren't a list");
    for (size_t i = 0; i < holes.size(); i++) {
      outlines.push_back(readOutline(json, "holes[" + std::to_string(i) + "]", holes[i], true));
    }
  }
  std::vector<std::vector<FlatPoint>> contours;
  for (const Outline& outline : outlines) contours.push_back(pointsOf(outline.row));
  if (const auto [place, problem] = findMisplaced(contours); problem) {
    json.fail(place == 0 ? "outline" : "holes[" + std::to_string(place - 1) + "]", problem);
  }
  return extrude(outlines, readSize(json, "height"));
}

constexpr const char* kSolidForms[] = {"box", "cylinder", "cone", "sphere", "torus", "extrusion"};

Faces readSolidForm(JsonObject& json) {
  const char* form = nullptr;
  for (const char* key : kSolidForms) {
    if (!json.has(key)) continue;
    if (form) json.fail(key, std::string("belongs to a solid that has a form: ") + form);
    form = key;
  }
  if (json.has("box")) {
    const auto [x, y, z] = readSizes<3>(json, "box");
    const Row row = {lineBetween({}, {x, 0, 0}), lineBetween({x, 0, 0}, {x, y, 0}),
                     lineBetween({x, y, 0}, {0, y, 0}), lineBetween({0, y, 0}, {})};
    return extrude({{row, true}}, z);
  }
  if (json.has("cylinder")) {
    const auto [radius, height] = readSizes<2>(json, "cylinder");
    return extrude({circleOutline(radius)}, height);
  }
  if (json.has("cone")) {
    const auto [radius, topRadius, height] = readSizes<3>(json, "cone", true);
    if (height == 0 || (radius == 0 && topRadius == 0)) json.fail("cone", "encloses nothing");
    if (radius == topRadius) return extrude({circleOutline(radius)}, height);
    return makeCone(radius, topRadius, height);
  }
  if (json.has("sphere")) return makeTorus(0, readSize(json, "sphere"));
  if (json.has("torus")) {
    const auto [radius, tubeRadius] = readSizes<2>(json, "torus");
    if (tubeRadius >= radius) json.fail("torus", "has a tube that fills its hole");
    return makeTorus(radius, tubeRadius);
  }
  if (json.has("extrusion")) return readExtrusion(json.object("extrusion"));
  std::string forms;
  for (const char* key : kSolidForms) forms += (forms.empty() ? "" : ", ") + std::string(key);
  json.fail("id", "belongs to a solid without a form, which is one of " + forms +
                      ": its keys are " + json.keys());
}

}  // namespace

Faces readBody(JsonObject& json) {
  Faces faces = readSolidForm(json);
  const Matrix frame = readFrame(json);
  for (ExactFace& face : faces) move(&face, frame);
  return faces;
}

}  // namespace host
