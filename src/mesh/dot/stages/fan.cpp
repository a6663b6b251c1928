#include "mesh/dot/stages/fan.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/stages/stage.h"

namespace {

using Mesh = dotLevelMesh;

// Whether an open fan goes all the way round and is open only because of a seam.
bool spansNothing(const Mesh& mesh, const dotFan& fan) {
  return mesh.vertices[fan.polygon.front()].coord == mesh.vertices[fan.polygon.back()].coord;
}

// Whether the ends of two fans are at the same two positions.
bool spanSameLine(const Mesh& mesh, const dotFan& a, const dotFan& b) {
  const auto at = [&](int32_t vertex) { return mesh.vertices[vertex].coord; };
  const int32_t start = at(a.polygon.front()), end = at(a.polygon.back());
  const int32_t otherStart = at(b.polygon.front()), otherEnd = at(b.polygon.back());
  return (start == otherStart && end == otherEnd) || (start == otherEnd && end == otherStart);
}

// The sum of the triangles' normals, weighted by area.
dmdVector facingOf(const dotFan& fan) {
  const std::vector<dmdVector>& p = fan.corners;
  dmdVector facing = fan.closed ? cross(p.back(), p.front()) : dmdVector(0, 0, 0);
  for (size_t i = 1; i < p.size(); i++) facing = facing + cross(p[i - 1], p[i]);
  return facing;
}

dmdVector normalOf(const Mesh::Vertex& vertex) {
  return {vertex.normal[0], vertex.normal[1], vertex.normal[2]};
}

// A quick test that succeeds at most positions: if all normals are within a third of the crease
// angle of the normal at the centre, there is no crease.
bool isSmooth(const Mesh& mesh, const dotFan& fan, float cosine) {
  const float third = 1 - (1 - cosine) / 9;  // cosine of a third of the angle, for small angles
  const float* n = mesh.vertices[fan.centre].normal;
  return std::all_of(fan.polygon.begin(), fan.polygon.end(), [&](int32_t vertex) {
    const float* other = mesh.vertices[vertex].normal;
    return n[0] * other[0] + n[1] * other[1] + n[2] * other[2] >= third;
  });
}

// Finds the outer vertices of a fan at which a crease leaves the centre, and stores their indices
// in the polygon. Returns false if there are more than two.
//
// A vertex `at` is on a crease if the normals change abruptly there: neither the normals of the
// triangle (centre, before, at), extrapolated to `after`, nor those of (centre, at, after),
// extrapolated to `before`, come close to the actual normal. Positions are projected along the
// normal of the fan.
bool findCreases(const Mesh& mesh, const dotFan& fan, float cosine, size_t creases[2],
                 size_t* count) {
  *count = 0;
  if (isSmooth(mesh, fan, cosine)) return true;
  const dmdVector &facing = fan.facing, shade = normalOf(mesh.vertices[fan.centre]);
  const auto turn = [&](const dmdVector& a, const dmdVector& b) {
    return dot(cross(a, b), facing);
  };
  const auto difference = [&](size_t i) { return normalOf(mesh.vertices[fan.polygon[i]]) - shade; };
  // Whether the normal at the centre plus s a + t b is close to the expected one.
  const auto leadsTo = [&](double s, const dmdVector& a, double t, const dmdVector& b,
                           const dmdVector& expected) {
    const dmdVector normal = shade + s * a + t * b;
    const double along = dot(normal, shade + expected);
    return along > 0 && along * along >= cosine * cosine * squaredLength(normal);
  };

  const size_t n = fan.polygon.size();
  const size_t begin = fan.closed ? 0 : 1, end = fan.closed ? n : n - 1;
  size_t before = fan.closed ? n - 1 : 0;
  dmdVector normalBefore = difference(before), normalAt = difference(begin);
  double turnIn = turn(fan.corners[before], fan.corners[begin]);
  for (size_t i = begin; i < end; i++) {
    const size_t after = i + 1 < n ? i + 1 : 0;
    const dmdVector normalAfter = difference(after);
    const double turnOut = turn(fan.corners[i], fan.corners[after]);
    const double turnBoth = turn(fan.corners[before], fan.corners[after]);
    const bool isCrease = !(turnIn != 0 && leadsTo(-turnOut / turnIn, normalBefore,
                                                   turnBoth / turnIn, normalAt, normalAfter)) &&
                          !(turnOut != 0 && leadsTo(-turnIn / turnOut, normalAfter,
                                                    turnBoth / turnOut, normalAt, normalBefore));
    if (isCrease) {
      if (*count == 2) return false;
      creases[(*count)++] = i;
    }
    before = i;
    normalBefore = normalAt;
    normalAt = normalAfter;
    turnIn = turnOut;
  }
  return true;
}

// Cuts a closed fan into two open ones at two outer vertices. `fan` keeps the part between them,
// `rest` gets the other part.
void split(dotFan* fan, size_t from, size_t to, dotFan* rest) {
  rest->centre = fan->centre;
  rest->group = fan->group;
  rest->format = fan->format;
  rest->closed = fan->closed = false;
  const auto cut = [=](auto* all, auto* others) {
    others->assign(all->begin() + to, all->end());
    others->insert(others->end(), all->begin(), all->begin() + from + 1);
    all->erase(all->begin() + to + 1, all->end());
    all->erase(all->begin(), all->begin() + from);
  };
  cut(&fan->polygon, &rest->polygon);
  cut(&fan->corners, &rest->corners);
  fan->facing = facingOf(*fan);
  rest->facing = facingOf(*rest);
}

// The normal of the plane through the outer vertices, on the side that the triangles face. Zero if
// they lie on a line.
dmdVector polygonNormal(const Mesh& mesh, const dotFan& fan) {
  if (!(fan.format & DOT_VERTEX_NORMAL)) return fan.facing;

  const dmdVector shade = normalOf(mesh.vertices[fan.centre]);
  const std::vector<dmdVector>& p = fan.corners;
  dmdVector sum = {0, 0, 0};
  dmdVector edge = p.front() - p.back();
  for (size_t i = 0; i < p.size(); i++) {
    const dmdVector next = p[i + 1 < p.size() ? i + 1 : 0] - p[i];
    const dmdVector corner = cross(edge, next);
    sum = dot(corner, shade) >= 0 ? sum + corner : sum - corner;
    edge = next;
  }
  return dot(sum, fan.facing) >= 0 ? sum : -1 * sum;
}

double costOf(double error, double tolerance) {
  if (error == 0 || tolerance < 0) return 0;
  return tolerance > 0 ? error / tolerance : error + 2;
}

// Cost of replacing the centre by the plane through the outer vertices.
double costToPlane(const dotFan& fan, const dotDecimateParameters& parameters) {
  dmdVector sum = {0, 0, 0};
  for (const dmdVector& corner : fan.corners) sum = sum + corner;
  const double height = -dot(sum, fan.normal) / static_cast<double>(fan.corners.size());
  return costOf(std::fabs(height), height > 0 ? parameters.above : parameters.below);
}

// Cost of replacing the centre by the line between the ends of an open fan.
double costToLine(const dotFan& fan, float tolerance) {
  const dmdVector &a = fan.corners.front(), &b = fan.corners.back();
  const double toA = length(a), toB = length(b);
  return costOf(length(a + toA / (toA + toB) * (b - a)), tolerance);
}

// Sets the normal and the cost of a fan. Returns false if the position must stay.
bool measure(const Mesh& mesh, uint32_t flags, const dotDecimateParameters& parameters,
             dotFan* fan) {
  double cost = 0;
  if (fan->polygon.size() > 2) {
    const dmdVector normal = polygonNormal(mesh, *fan);
    const double size = length(normal);
    if (!(size > 0)) return false;
    fan->normal = 1 / size * normal;
    cost = costToPlane(*fan, parameters);
  }
  if (!fan->closed) cost = std::max(cost, costToLine(*fan, parameters.above));
  fan->cost = static_cast<float>(cost);
  return (flags & DOT_DECIMATE_ANY_COST) || fan->cost <= 1;
}

void placeCorners(const Mesh& mesh, dotFan* fan) {
  const auto positionOf = [&](int32_t vertex) {
    const float* pos = mesh.vertices[vertex].pos;
    return dmdVector(pos[0], pos[1], pos[2]);
  };
  const dmdVector centre = positionOf(fan->centre);
  fan->corners.resize(fan->polygon.size());
  for (size_t i = 0; i < fan->corners.size(); i++) {
    fan->corners[i] = positionOf(fan->polygon[i]) - centre;
  }
  fan->facing = facingOf(*fan);
}

// Measures the last fan in the list, after splitting it at its creases. Returns early if its cost
// is above `limit`. Returns false if the position must stay.
bool dotFanEvaluate(const Mesh& mesh, bool isSmooth, uint32_t flags,
                    const dotDecimateParameters& parameters, float limit, dotFanList* fans,
                    float* cost) {
  dotFan* fan = fans->end() - 1;
  const bool isTriangle = !fan->closed && fan->polygon.size() == 2;
  if (fan->polygon.size() < 3 && !isTriangle) return false;

  // A fan without creases seldom gets one later. So its cost is computed first, and the search for
  // creases is skipped if the cost is above the limit.
  bool isMeasured = fan->closed && isSmooth;
  if (isMeasured) {
    if (!measure(mesh, flags, parameters, fan)) return false;
    if (fan->cost > limit) {
      *cost = std::max(*cost, fan->cost);
      return true;
    }
  }
  if (fan->format & DOT_VERTEX_NORMAL && parameters.cosine > 0 && !isTriangle) {
    size_t creases[2], count;
    if (!findCreases(mesh, *fan, parameters.cosine, creases, &count)) return false;
    if (fan->closed ? count == 1 : count > 0) return false;
    if (count == 2) {
      dotFan* rest = fans->add();
      fan = rest - 1;
      split(fan, creases[0], creases[1], rest);
      isMeasured = false;
      if (!measure(mesh, flags, parameters, rest)) return false;
      *cost = std::max(*cost, rest->cost);
    }
  }
  if (!isMeasured && !measure(mesh, flags, parameters, fan)) return false;
  *cost = std::max(*cost, fan->cost);
  return true;
}

}  // namespace

// A position is never removed if one of its triangles has a colour there.
bool dotCoordDecimateCost(const dotLevelMesh& mesh, int32_t coord, uint32_t flags,
                          const dotDecimateParameters& parameters, float limit, dotFanList* fans,
                          float* cost) {
  const Mesh::Coord& place = mesh.coords[coord];
  fans->clear();
  *cost = 0;
  for (int32_t v = place.begin; v < place.end; v++) {
    for (int32_t f = mesh.vertices[v].fan; f != Mesh::kNone; f = mesh.fan(f).next) {
      const Mesh::Fan& source = mesh.fan(f);
      if (source.format & DOT_VERTEX_COLOUR) return false;
      dotFan* fan = fans->add();
      fan->centre = v;
      fan->group = source.group;
      fan->format = source.format;
      fan->closed = source.isClosed;
      fan->polygon.assign(source.outer().begin(), source.outer().end());
      if (fans->end() - fans->begin() > 1) {
        const dotFan& before = *(fan - 1);
        if (fan->closed || before.closed || !spanSameLine(mesh, *fan, before)) return false;
      } else if (!fan->closed && spansNothing(mesh, *fan)) {
        return false;
      }
      placeCorners(mesh, fan);
      if (!dotFanEvaluate(mesh, place.isSmooth, flags, parameters, limit, fans, cost)) return false;
    }
  }
  return fans->begin() != fans->end();
}

double dotTriangleArea(const dotTriangle* triangle) {
  const dmdVector a = dotCoordPosition(triangle->corners[0]->coord);
  const dmdVector normal = cross(dotCoordPosition(triangle->corners[1]->coord) - a,
                                 dotCoordPosition(triangle->corners[2]->coord) - a);
  return length(normal) / 2;
}
