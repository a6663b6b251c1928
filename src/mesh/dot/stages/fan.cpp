#include "mesh/dot/stages/fan.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/stages/stage.h"

namespace {

using Mesh = dotLevelMesh;

// Whether both ends of an open fan are at the same position. Such a fan goes all the way round. It
// is open only because the triangles at its ends have different vertices at that position.
bool spansNothing(const Mesh& mesh, const dotFan& fan) {
  return mesh.vertices[fan.polygon.front()].coord == mesh.vertices[fan.polygon.back()].coord;
}

// A fan is a chain of triangles around a vertex; an open one doesn't go all the way round. Returns
// whether two open fans have their ends at the same two positions.
bool spanSameLine(const Mesh& mesh, const dotFan& a, const dotFan& b) {
  const auto at = [&](int32_t vertex) { return mesh.vertices[vertex].coord; };
  const int32_t start = at(a.polygon.front()), end = at(a.polygon.back());
  const int32_t otherStart = at(b.polygon.front()), otherEnd = at(b.polygon.back());
  return (start == otherStart && end == otherEnd) || (start == otherEnd && end == otherStart);
}

// Returns the sum of the normals of the fan's triangles, weighted by area.
dmdVector facingOf(const dotFan& fan) {
  const std::vector<dmdVector>& p = fan.corners;
  dmdVector facing = fan.closed ? cross(p.back(), p.front()) : dmdVector(0, 0, 0);
  for (size_t i = 1; i < p.size(); i++) facing = facing + cross(p[i - 1], p[i]);
  return facing;
}

dmdVector normalOf(const Mesh::Vertex& vertex) {
  return {vertex.normal[0], vertex.normal[1], vertex.normal[2]};
}

// A fan consists of triangles around a vertex, its centre. Returns whether the normals at all their
// other corners are within a third of the crease angle of the normal at the centre, so that there
// is certainly no crease. This quick test is enough at most positions.
bool isSmooth(const Mesh& mesh, const dotFan& fan, float cosine) {
  const float third = 1 - (1 - cosine) / 9;  // cosine of a third of the angle, for small angles
  const float* n = mesh.vertices[fan.centre].normal;
  return std::all_of(fan.polygon.begin(), fan.polygon.end(), [&](int32_t vertex) {
    const float* other = mesh.vertices[vertex].normal;
    return n[0] * other[0] + n[1] * other[1] + n[2] * other[2] >= third;
  });
}

// A fan consists of triangles around a vertex, its centre; their other corners are its outer
// vertices. Finds the outer vertices to which a crease runs from the centre, and stores their
// indices in fan.polygon in `creases`. Returns false if there are more than two.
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
  // `a`, `b` and `expected` are differences between a normal and `shade`, the normal at the centre.
  // Returns true if the normals shade + s * a + t * b and shade + expected have nearly the same
  // direction.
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

// A closed fan consists of triangles all round a vertex; their other corners are its outer
// vertices. Cuts it into two open fans, at the outer vertices with the indices `from` and `to`.
// `fan` keeps the part between them, `rest` gets the other part.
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

// A fan is a chain of triangles around a vertex; their other corners are its outer vertices.
// Returns the normal of the plane through the outer vertices, on the side that the triangles face.
// Zero if the vertices lie on a line.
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

// The triangles around a vertex form a fan, and this vertex is its centre. When the centre is
// removed, new triangles connect the outer vertices. Returns the cost: the distance of the centre
// from the plane through the outer vertices, divided by the tolerance.
double costToPlane(const dotFan& fan, const dotDecimateParameters& parameters) {
  dmdVector sum = {0, 0, 0};
  for (const dmdVector& corner : fan.corners) sum = sum + corner;
  const double height = -dot(sum, fan.normal) / static_cast<double>(fan.corners.size());
  return costOf(std::fabs(height), height > 0 ? parameters.above : parameters.below);
}

// An open fan is a chain of triangles that doesn't go all the way round its centre, for example at
// a boundary. When the centre is removed, the boundary becomes a straight line between the fan's
// ends. Returns the cost: roughly the distance of the centre from this line, divided by the
// tolerance.
double costToLine(const dotFan& fan, float tolerance) {
  const dmdVector &a = fan.corners.front(), &b = fan.corners.back();
  const double toA = length(a), toB = length(b);
  return costOf(length(a + toA / (toA + toB) * (b - a)), tolerance);
}

// A fan consists of triangles around a vertex, its centre; their other corners are its outer
// vertices. Computes the normal of the fan and what it costs to remove the centre. Returns false if
// the centre must stay: the cost is above 1 and the flags don't allow that, or the outer vertices
// lie on a line.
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

// Computes what it costs to remove the position in the middle of the last fan in the list, after
// splitting the fan in two at its creases. Stops early if the cost is above `limit`. Returns false
// if the position must stay, for example because the cost is above the tolerance.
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

// Computes what it costs to remove a position. Returns false if it must stay. A position always
// stays if a triangle there has coloured vertices.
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
