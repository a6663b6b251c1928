#include "host/standin/geometry/measure.h"

#include <algorithm>

#include "host/standin/geometry/vector.h"

namespace host {

namespace {

// Returns the point of the face that lies furthest in a direction. The search begins at the best of
// 17 x 17 evenly spaced places and moves on in ever smaller steps.
Point furthest(const ExactFace& face, const Point& direction) {
  constexpr int kSamples = 16;
  constexpr double kSmallest = 1e-9;
  double u = 0, v = 0, most = -HUGE_VAL;
  const auto improve = [&](double newU, double newV) {
    newU = std::clamp(newU, 0.0, 1.0);
    newV = std::clamp(newV, 0.0, 1.0);
    const double reach = dot(direction, pointAt(face.surface, placeIn(face, newU, newV)));
    if (reach <= most) return false;
    most = reach;
    u = newU;
    v = newV;
    return true;
  };
  for (int i = 0; i <= kSamples; i++) {
    for (int j = 0; j <= kSamples; j++) improve(double(i) / kSamples, double(j) / kSamples);
  }
  for (double step = 0.5 / kSamples; step > kSmallest;) {
    const bool isBetter = improve(u + step, v) || improve(u - step, v) || improve(u, v + step) ||
                          improve(u, v - step);
    if (!isBetter) step /= 2;
  }
  return pointAt(face.surface, placeIn(face, u, v));
}

// A place between 0 and 1 at which an integral samples its function, and the weight of this sample.
struct Node {
  double at, weight;
};

// Returns the places for an integral from 0 to 1, which is divided into `parts` equal parts. Each
// part has the five places of Gauss-Legendre integration.
std::vector<Node> nodesOf(int parts) {
  constexpr Node kNodes[] = {{-0.9061798459386640, 0.2369268850561891},
                             {-0.5384693101056831, 0.4786286704993665},
                             {0, 0.5688888888888889},
                             {0.5384693101056831, 0.4786286704993665},
                             {0.9061798459386640, 0.2369268850561891}};
  std::vector<Node> nodes;
  for (int i = 0; i < parts; i++) {
    for (const Node& node : kNodes) {
      nodes.push_back({(i + (1 + node.at) / 2) / parts, node.weight / 2 / parts});
    }
  }
  return nodes;
}

}  // namespace

Box boxOf(const ExactFace& face) {
  Box box;
  for (const Contour& contour : face.contours) {
    for (const Side& side : contour) box.add(boxOf(side.curve));
  }
  if (face.surface.form == ZEM_SURFACE_PLANE || !face.isWhole) return box;
  for (int i = 0; i < 3; i++) {
    for (double sign : {-1.0, 1.0}) {
      Point direction = {};
      direction[i] = sign;
      box.add(furthest(face, direction));
    }
  }
  return box;
}

void forEachPiece(const ExactFace& face, const std::function<void(const Piece&)>& add) {
  constexpr int kParts = 8;
  static const std::vector<Node> nodes = nodesOf(kParts), few = nodesOf(1);
  if (face.surface.form != ZEM_SURFACE_PLANE) {
    for (const Node& u : nodes) {
      for (const Node& v : nodes) {
        const Parameters at = placeIn(face, u.at, v.at);
        const double size = (face.high[0] - face.low[0]) * (face.high[1] - face.low[1]);
        add({pointAt(face.surface, at), outsideAt(face, at),
             stretchAt(face.surface, at) * size * u.weight * v.weight});
      }
    }
    return;
  }
  // Divide a plane into triangles. Each has one corner at the same fixed point, and its opposite
  // side is a short piece of a contour.
  const Point normal = outsideAt(face, face.low);
  const Point tip = pointAlong(face.contours[0][0].curve, 0);
  for (const Contour& contour : face.contours) {
    for (const Side& side : contour) {
      for (const Node& along : side.curve.type == ZEM_CURVE_LINE ? few : nodes) {
        const double parameter = std::lerp(firstOf(side.curve), lastOf(side.curve), along.at);
        const Point way = pointAt(side.curve, parameter) - tip;
        const double across = (lastOf(side.curve) - firstOf(side.curve)) *
                              dot(normal, cross(way, slopeAt(side.curve, parameter)));
        for (const Node& out : few) {
          add({tip + out.at * way, normal, out.at * across * along.weight * out.weight});
        }
      }
    }
  }
}

}  // namespace host
