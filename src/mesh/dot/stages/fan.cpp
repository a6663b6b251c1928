#include "mesh/dot/stages/fan.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <compare>
#include <cstdlib>
#include <vector>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "mesh/dot/stages/coord_edit.h"
#include "mesh/dot/stages/decimate.h"
#include "mesh/dot/stages/stage.h"

namespace {

int cornerAt(const dotTriangle* triangle, const dotVertex* vertex) {
  int i = 0;
  while (i < 2 && triangle->corners[i] != vertex) i++;
  return i;
}

// Seen from the centre, a triangle runs counter-clockwise from one outer vertex to another.
enum Side { START = 1, END = 2 };
dotVertex* outer(const dotTriangle* triangle, const dotVertex* centre, Side side) {
  return triangle->corners[(cornerAt(triangle, centre) + side) % 3];
}

// The triangles of a group at one vertex, to be found by an outer vertex. This is faster than the
// way over their neighbours, which lie all over the memory.
class Spokes {
 public:
  Spokes(const dotVertex* centre, const dotGroup* group, Side side) {
    for (const dmAttribute* ref = centre->refs; ref; ref = ref->next) {
      auto* triangle = static_cast<dotTriangle*>(ref->value);
      if (ref->tag != DOT_REF_TRIANGLE || triangle->group != group) continue;
      const Spoke spoke = {outer(triangle, centre, side), count_, triangle};
      if (count_ < kFew) {
        few_[count_] = spoke;
      } else {
        if (count_ == kFew) many_.assign(few_, few_ + kFew);
        many_.push_back(spoke);
      }
      count_++;
    }
    std::sort(many_.begin(), many_.end());
  }

  // The first one that is in no fan, or null.
  dotTriangle* find(const dotVertex* outer) const {
    const Spoke* spoke = few_;
    const Spoke* end = few_ + count_;
    if (!many_.empty()) {
      end = many_.data() + count_;
      spoke = std::lower_bound<const Spoke*>(many_.data(), end, Spoke{outer, 0, nullptr});
    }
    for (; spoke != end; spoke++) {
      const bool isThere = spoke->outer == outer;
      if (isThere && spoke->triangle->mark == DOT_FAN_FREE) return spoke->triangle;
      if (!isThere && !many_.empty()) return nullptr;  // behind the last one
    }
    return nullptr;
  }

 private:
  struct Spoke {
    const dotVertex* outer;
    size_t order;
    dotTriangle* triangle;
    auto operator<=>(const Spoke&) const = default;
  };
  static constexpr size_t kFew = 16;

  Spoke few_[kFew];
  std::vector<Spoke> many_;  // all, sorted, when they aren't few
  size_t count_ = 0;
};

bool spanSameLine(const dotFan* a, const dotFan* b) {
  const dotCoord *start = a->boundaryStart->coord, *end = a->boundaryEnd->coord;
  const dotCoord *otherStart = b->boundaryStart->coord, *otherEnd = b->boundaryEnd->coord;
  return (start == otherStart && end == otherEnd) || (start == otherEnd && end == otherStart);
}

dmdVector positionOf(const dotVertex* vertex) { return dotCoordPosition(vertex->coord); }

// Whether the smooth shading of a triangle, continued to a vertex beyond it, gives its normal.
bool continues(const dotVertex* a, const dotVertex* b, const dotVertex* c, const dotVertex* beyond,
               float cosine) {
  float normal[3], colour[4], uv[2];
  if (!dotVertexInterpolate(a, b, c, beyond->coord->pos, normal, colour, uv)) return false;
  const float* other = beyond->normal;
  return normal[0] * other[0] + normal[1] * other[1] + normal[2] * other[2] >= cosine;
}

void buildPolygon(dotFan* fan) {
  dpgPoolFree(fan->polygon, fan->polygonRoom);
  fan->polygonRoom = fan->polyCount;
  fan->polygon = static_cast<dotVertex**>(dpgPoolAlloc(fan->polygonRoom, false));
  dotVertex** next = fan->polygon;
  for (const dotTriangle* t = fan->first; t; t = t->stripNext) {
    *next++ = outer(t, fan->centre, START);
  }
  if (!fan->closed) *next = fan->boundaryEnd;
}

// Whether all normals lie within a third of the angle from that at the centre: then none is a crease
// to its neighbours. That is so at most vertices, and quickly found out.
bool isSmooth(const dotFan* fan, float cosine) {
  const float third = 1 - (1 - cosine) / 9;  // its cosine, for small angles
  const float* n = fan->centre->normal;
  return std::all_of(fan->polygon, fan->polygon + fan->polyCount, [=](const dotVertex* vertex) {
    const float* other = vertex->normal;
    return n[0] * other[0] + n[1] * other[1] + n[2] * other[2] >= third;
  });
}

// Creases through the outer vertices of a fan, as their indices: at most two. False for more.
bool findCreases(const dotFan* fan, float cosine, int32_t creases[2], int* count) {
  const int32_t n = fan->polyCount;
  const int32_t begin = fan->closed ? 0 : 1, end = fan->closed ? n : n - 1;
  *count = 0;
  if (isSmooth(fan, cosine)) return true;
  for (int32_t i = begin; i < end; i++) {
    const dotVertex* before = fan->polygon[i > 0 ? i - 1 : n - 1];
    const dotVertex* at = fan->polygon[i];
    const dotVertex* after = fan->polygon[i < n - 1 ? i + 1 : 0];
    if (continues(fan->centre, before, at, after, cosine) ||
        continues(fan->centre, after, at, before, cosine)) {
      continue;
    }
    if (*count == 2) return false;
    creases[(*count)++] = i;
  }
  return true;
}

// Cuts a closed fan at two outer vertices. The part between them stays, the rest becomes a fan of
// its own behind it.
void split(dotFan* fan, int32_t from, int32_t to) {
  dotFan* rest = dpgPoolNew<dotFan>();
  rest->next = fan->next;
  fan->next = rest;
  rest->centre = fan->centre;
  dotVertex** polygon = fan->polygon;
  fan->boundaryStart = rest->boundaryEnd = polygon[from];
  fan->boundaryEnd = rest->boundaryStart = polygon[to];

  // Triangle i lies between the outer vertices i and i + 1.
  fan->last->stripNext = fan->first;
  dotTriangle* before = fan->last;
  for (int32_t i = 0; i < from; i++) before = before->stripNext;
  dotTriangle* last = before;
  for (int32_t i = from; i < to; i++) last = last->stripNext;
  fan->first = before->stripNext;
  fan->last = last;
  rest->first = last->stripNext;
  rest->last = before;
  fan->last->stripNext = rest->last->stripNext = nullptr;

  rest->count = fan->count - (to - from);
  fan->count = to - from;
  fan->polyCount = fan->count + 1;
  fan->closed = false;
  std::move(polygon + from, polygon + to + 1, polygon);
}

// Of the plane through the outer vertices, on the side that the triangles face. Zero for a line.
dmdVector polygonNormal(const dotFan* fan) {
  dmdVector facing = {0, 0, 0};
  for (const dotTriangle* t = fan->first; t; t = t->stripNext) {
    const dmdVector a = positionOf(t->corners[0]);
    facing = facing + cross(positionOf(t->corners[1]) - a, positionOf(t->corners[2]) - a);
  }
  if (!(fan->centre->format & DOT_VERTEX_NORMAL)) return facing;

  const float* n = fan->centre->normal;
  const dmdVector shade = {n[0], n[1], n[2]};
  const auto at = [fan](int32_t i) { return positionOf(fan->polygon[i % fan->polyCount]); };
  dmdVector sum = {0, 0, 0};
  dmdVector edge = at(1) - at(0);
  for (int32_t i = 1; i <= fan->polyCount; i++) {
    const dmdVector next = at(i + 1) - at(i);
    const dmdVector corner = cross(edge, next);
    sum = dot(corner, shade) >= 0 ? sum + corner : sum - corner;
    edge = next;
  }
  return dot(sum, facing) >= 0 ? sum : -1 * sum;
}

double costOf(double error, double tolerance) {
  if (error == 0 || tolerance < 0) return 0;
  return tolerance > 0 ? error / tolerance : error + 2;
}

// Of leaving the plane through the outer vertices.
double costToPlane(const dotFan* fan, const dotDecimateParameters& parameters) {
  dmdVector sum = {0, 0, 0};
  for (int32_t i = 0; i < fan->polyCount; i++) sum = sum + positionOf(fan->polygon[i]);
  const dmdVector centre = (1.0 / fan->polyCount) * sum;
  const double height = dot(positionOf(fan->centre) - centre, fan->normal);
  return costOf(std::fabs(height), height > 0 ? parameters.above : parameters.below);
}

// Of leaving the line between the ends of an open fan.
double costToLine(const dotFan* fan, float tolerance) {
  const dmdVector p = positionOf(fan->centre);
  const dmdVector a = positionOf(fan->boundaryStart), b = positionOf(fan->boundaryEnd);
  const double toA = length(p - a), toB = length(p - b);
  const dmdVector foot = a + toA / (toA + toB) * (b - a);
  return costOf(length(p - foot), tolerance);
}

}  // namespace

int dotFanEvaluate(dotFan* fan, uint32_t flags, const dotDecimateParameters& parameters) {
  fan->polyCount = fan->closed ? fan->count : fan->count + 1;
  const bool isTriangle = !fan->closed && fan->count == 1;
  if (fan->polyCount < 3 && !isTriangle) return 0;

  double cost = 0;
  if (!isTriangle) {
    buildPolygon(fan);
    if ((fan->centre->format & DOT_VERTEX_NORMAL) && parameters.cosine > 0) {
      int32_t creases[2];
      int count;
      if (!findCreases(fan, parameters.cosine, creases, &count)) return 0;
      if (fan->closed ? count == 1 : count > 0) return 0;
      if (count == 2) split(fan, creases[0], creases[1]);
    }
    if (fan->polyCount > 2) {
      const dmdVector normal = polygonNormal(fan);
      const double size = length(normal);
      if (!(size > 0)) return 0;
      (1 / size * normal).store(fan->normal);
      cost = costToPlane(fan, parameters);
    }
  }
  if (!fan->closed) cost = std::max(cost, costToLine(fan, parameters.above));
  fan->cost = static_cast<float>(cost);
  return (flags & DOT_DECIMATE_ANY_COST) || fan->cost <= 1;
}

int dotTriangleBuildFan(dotTriangle* triangle, dotCoord* coord, uint32_t flags,
                        const dotDecimateParameters& parameters, dotFan** fans) {
  dotGroupClearRecords(triangle->group, DOT_RECORDS_TRIANGLES);  // they use stripNext, too
  dotFan* previous = *fans;
  dotFan* fan = dpgPoolNew<dotFan>();
  fan->next = previous;
  *fans = fan;
  fan->centre = triangle->corners[dotTriangleCornerAt(triangle, coord)];
  fan->first = fan->last = triangle;
  fan->boundaryStart = outer(triangle, fan->centre, START);
  fan->boundaryEnd = outer(triangle, fan->centre, END);
  const auto take = [fan](dotTriangle* t) {
    t->mark = DOT_FAN_TAKEN;
    t->stripNext = nullptr;
    fan->count++;
  };
  take(triangle);

  const Spokes byStart(fan->centre, triangle->group, START);
  while (fan->boundaryEnd != fan->boundaryStart) {
    dotTriangle* next = byStart.find(fan->boundaryEnd);
    if (!next) break;
    take(next);
    fan->last = fan->last->stripNext = next;
    fan->boundaryEnd = outer(next, fan->centre, END);
  }
  fan->closed = fan->boundaryEnd == fan->boundaryStart;
  if (!fan->closed) {
    const Spokes byEnd(fan->centre, triangle->group, END);
    while (dotTriangle* next = byEnd.find(fan->boundaryStart)) {
      take(next);
      next->stripNext = fan->first;
      fan->first = next;
      fan->boundaryStart = outer(next, fan->centre, START);
    }
    // All round, but for a seam.
    if (fan->boundaryEnd->coord == fan->boundaryStart->coord) return 0;
  }
  if (previous && !spanSameLine(fan, previous)) return 0;
  if (!dotFanEvaluate(fan, flags, parameters)) return 0;
  return fan->next == previous || dotFanEvaluate(fan->next, flags, parameters);
}

namespace {

[[maybe_unused]] bool areFree(float distance, const dotCoord* coord) {
  for (const dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    if (triangle->mark != DOT_FAN_FREE) return false;
  }
  return true;
}

}  // namespace

// A triangle on a vertex with a colour keeps its position.
dotFan* dotCoordDecimateCost(float distance, dotCoord* coord, uint32_t flags,
                             const dotDecimateParameters& parameters, float* cost) {
  assert(areFree(distance, coord));
  dotFan* fans = nullptr;
  for (dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    if (triangle->mark != DOT_FAN_FREE) continue;
    const dotVertex* corner = triangle->corners[dotTriangleCornerAt(triangle, coord)];
    if ((corner->format & DOT_VERTEX_COLOUR) ||
        !dotTriangleBuildFan(triangle, coord, flags, parameters, &fans)) {
      dotFanListReset(&fans);
      return nullptr;
    }
  }
  *cost = 0;
  for (const dotFan* fan = fans; fan; fan = fan->next) *cost = std::max(*cost, fan->cost);
  return fans;
}

double dotTriangleArea(const dotTriangle* triangle) {
  const dmdVector a = positionOf(triangle->corners[0]);
  const dmdVector normal =
      cross(positionOf(triangle->corners[1]) - a, positionOf(triangle->corners[2]) - a);
  return length(normal) / 2;
}
