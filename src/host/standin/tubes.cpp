#include "host/standin/tubes.h"

#include "host/standin/annotations.h"
#include "host/standin/geometry/placement.h"
#include "host/standin/geometry/vector.h"

namespace host {

namespace {

struct Tubes {
  Box box;
};

Curve circleAround(const Point& centre, const Point& axis, double radius) {
  const Point other = std::fabs(axis[2]) < 0.9 ? Point{0, 0, 1} : Point{1, 0, 0};
  Curve circle;
  circle.type = ZEM_CURVE_CIRCLE;
  circle.centre = centre;
  circle.x = unit(cross(other, axis));
  circle.y = cross(axis, circle.x);
  circle.radii[0] = circle.radii[1] = radius;
  circle.angles[1] = 2 * kPi;
  return circle;
}

Face::Mesh pieceBetween(const Point& from, const Point& to, double radius,
                        const Fineness& fineness) {
  const Curve circle = circleAround(from, unit(to - from), radius);
  const int steps = stepsAlong(circle, fineness);
  Face::Mesh mesh;
  for (int i = 0; i < steps; i++) {
    const Point point = pointAlong(circle, double(i) / steps);
    const int a = 2 * i, b = a + 1, nextA = (a + 2) % (2 * steps), nextB = nextA + 1;
    mesh.points.insert(mesh.points.end(), {point, point + (to - from)});
    mesh.normals.insert(mesh.normals.end(), 2, unit(point - from));
    mesh.triangles.insert(mesh.triangles.end(), {{a, nextA, nextB}, {a, nextB, b}});
  }
  return mesh;
}

}  // namespace

Tube readTube(JsonObject& json, Model* model) {
  Tube tube = {json.get<std::vector<Point>>("points"), readSize(json, "radius"), readColor(json)};
  if (tube.points.size() < 2) json.fail("points", "are fewer than 2");
  for (size_t i = 1; i < tube.points.size(); i++) {
    if (distance(tube.points[i - 1], tube.points[i]) < kSame) {
      json.fail("points", "have two at one place");
    }
  }
  const Point thickness = {tube.radius, tube.radius, tube.radius};
  for (const Point& point : tube.points) {
    model->record<Tubes>().box.add(point - thickness);
    model->record<Tubes>().box.add(point + thickness);
  }
  return tube;
}

Box boxOfTubes(Model* model) { return model->record<Tubes>().box; }

double lengthOf(const Tube& tube) {
  double sum = 0;
  for (size_t i = 1; i < tube.points.size(); i++) {
    sum += distance(tube.points[i - 1], tube.points[i]);
  }
  return sum;
}

std::vector<Face::Mesh> piecesOf(const Tube& tube, const Fineness& fineness) {
  std::vector<Face::Mesh> pieces;
  for (size_t i = 1; i < tube.points.size(); i++) {
    pieces.push_back(pieceBetween(tube.points[i - 1], tube.points[i], tube.radius, fineness));
  }
  return pieces;
}

}  // namespace host
