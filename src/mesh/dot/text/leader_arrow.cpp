/*
 * Draws an arrow head or another mark at one end of a leader line. The type number selects an
 * entry of kTypes, which combines an outline in relative coordinates with flags and possibly a
 * further type to draw. dotLeaderStrokeArrow checks its input, builds two perpendicular vectors
 * that scale the outline, and follows the chain of types; Stroker turns each outline into vertices
 * and adds lines or triangles to the group. The result is true only if the end point in `points`
 * was moved behind the mark.
 */
#include "mesh/dot/text/leader_arrow.h"

#include <algorithm>
#include <span>
#include <vector>

#include "foundation/dpg/error.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"

namespace {

// A point in the drawing of an arrow head or another mark: x runs from the tip along the leader
// line, relative to the length of the mark; y runs across, relative to its width.
using Point = double[2];
using Shape = std::span<const Point>;

// The tip is the middle point, so the open outline gives just the two barbs, and closing it adds
// the back edge.
constexpr Point kArrow[] = {{1, 0.5}, {0, 0}, {1, -0.5}};
constexpr Point kReverseArrow[] = {{0, -0.5}, {1, 0}, {0, 0.5}};
constexpr Point kCircle[] = {{0, 0}, {0.14645, -0.35355}, {0.5, -0.5}, {0.85355, -0.35355},
                             {1, 0}, {0.85355, 0.35355},  {0.5, 0.5},  {0.14645, 0.35355}};
constexpr Point kSquare[] = {{0, 0.5}, {0, -0.5}, {1, -0.5}, {1, 0.5}};
constexpr Point kPlus[] = {{0, 0}, {1, 0}, {0.5, 0.5}, {0.5, -0.5}};
// The two diagonals end at points of kCircle, so a cross drawn with the same origin and scale fits
// into the circle exactly.
constexpr Point kCross[] = {
    {0.14645, 0.35355}, {0.85355, -0.35355}, {0.14645, -0.35355}, {0.85355, 0.35355}};
// This shape and kStep already have their middle at (0, 0), so their types don't need kCentre.
constexpr Point kSlash[] = {{-0.5, -0.5}, {0.5, 0.5}};
constexpr Point kStep[] = {{-0.25, -0.5}, {0, -0.25}, {0, 0.25}, {0.25, 0.5}};
constexpr Point kUpperHalf[] = {{1, 0.5}, {0, 0}, {1, 0}};
constexpr Point kLowerHalf[] = {{1, 0}, {0, 0}, {1, -0.5}};
// Two opposite quarters of a circle, for a mark in which they are filled.
constexpr Point kFirstQuarter[] = {{0, 0}, {0.14645, -0.35355}, {0.5, -0.5}, {0.5, 0}};
constexpr Point kSecondQuarter[] = {{0.5, 0}, {1, 0}, {0.85355, 0.35355}, {0.5, 0.5}};

// No type combines kFill with kClose: closing repeats the first point, so a filled triangle would
// be passed on as a fan of four vertices.
enum Flag : uint8_t {
  kFill = 1,
  kClose = 2,
  kPairs = 4,     // each pair of points is a line
  kCentre = 8,    // the tip is the centre of the mark, not its end
  kMoveTip = 16,  // the leader ends behind the mark
  kAdvance = 32,  // the type in `next` is drawn behind this mark
};

// The chain through `next` must end at 0, or drawing would not end. Type 5, for example, draws
// itself and then type 1.
struct Type {
  Shape shape;
  uint8_t flags = 0;
  uint8_t next = 0;  // another type that is drawn as well, or 0
};

constexpr uint8_t kCrossType = 31;

// The index is the type number. kCrossType and the three functions below refer to entries by
// number, so inserting or moving one means changing them too.
constexpr Type kTypes[kArrowTypes] = {
    {},
    {kArrow, kClose},
    {kArrow},
    {kArrow, kClose | kMoveTip},
    {kArrow, kFill},
    {kArrow, kClose | kAdvance, 1},
    {kArrow, kAdvance, 2},
    {kArrow, kClose | kMoveTip | kAdvance, 3},
    {kArrow, kFill | kAdvance, 4},
    {kReverseArrow, kClose},
    {kReverseArrow, kClose | kMoveTip},
    {kReverseArrow, kFill},
    {kCircle, kClose | kCentre},  // type 12
    {kCircle, kClose | kCentre | kMoveTip},
    {kCircle, kFill | kCentre},
    {kCircle, kClose | kCentre, kCrossType},
    {kCircle, kClose | kCentre, kCrossType},
    {kCircle, kClose | kCentre},
    {kCircle, kClose | kCentre},  // types 18 to 23 look like 12 to 17
    {kCircle, kClose | kCentre | kMoveTip},
    {kCircle, kFill | kCentre},
    {kCircle, kClose | kCentre, kCrossType},
    {kCircle, kClose | kCentre, kCrossType},
    {kCircle, kClose | kCentre},
    {kSquare, kClose},  // type 24
    {kSquare, kClose | kMoveTip},
    {kSquare, kFill},
    {kSquare, kClose | kCentre},
    {kSquare, kClose | kCentre | kMoveTip},
    {kSquare, kFill | kCentre},
    {kPlus, kPairs | kCentre},  // type 30
    {kCross, kPairs | kCentre},
    {kSlash},
    {kStep},
    {kUpperHalf, kClose},
    {kUpperHalf},
    {kUpperHalf, kFill},
    {kLowerHalf, kClose},
    {kLowerHalf},
    {kLowerHalf, kFill},
    {kArrow, kClose, kCrossType},  // type 40
    {kArrow, 0, kCrossType},
    {kArrow, kFill, kCrossType},
    {},
};

bool hasQuarters(int32_t type) { return type == 17 || type == 23; }
bool hasCrossOnTip(int32_t type) { return type >= 40 && type <= 42; }
// These marks use the width for both directions; the other arrows and the half arrows use the
// given length.
bool isAsLongAsWide(int32_t type) { return type >= 9 && type <= 33; }

class Stroker {
 public:
  Stroker(dotOctree* octree, dotGroup* group, dmdVector along, dmdVector across)
      : octree_(octree), group_(group), along_(along), across_(across) {}

  // All vertices are made before the first primitive, so a shape with a point that isn't finite
  // adds no lines or triangles.
  void stroke(dmdVector origin, Shape shape, uint8_t flags) {
    std::vector<dotVertex*> vertices;
    for (const Point& p : shape) {
      const dmdVector place = origin + p[0] * along_ + p[1] * across_;
      const float position[3] = {static_cast<float>(place.x), static_cast<float>(place.y),
                                 static_cast<float>(place.z)};
      vertices.push_back(dotOctreeInsertVertex(octree_, DOT_VERTEX_PLAIN, position, nullptr,
                                               nullptr, nullptr, nullptr));
      if (!vertices.back()) return;  // not finite
    }
    if (flags & kClose) vertices.push_back(vertices.front());

    const int32_t count = static_cast<int32_t>(vertices.size());
    if (flags & kPairs) {
      for (int32_t i = count - 2; i >= 0; i -= 2) {
        dotGroupAddLine(octree_, group_, vertices[i], vertices[i + 1]);
      }
    } else if (!(flags & kFill)) {
      dotGroupAddPolyline(octree_, group_, count, vertices.data());
    } else if (count < 4) {
      dotGroupAddTriangle(octree_, group_, vertices[0], vertices[1], vertices[2]);
    } else {
      // A fan spreads from the first vertex, so filled outlines have to be convex, or at least
      // fully visible from that point.
      dotGroupAddTrifan(octree_, group_, count, vertices.data());
    }
  }

 private:
  dotOctree* octree_;
  dotGroup* group_;
  dmdVector along_;
  dmdVector across_;
};

}  // namespace

bool dotLeaderStrokeArrow(const dotLod* plane, dotOctree* octree, dotGroup* group, int32_t end,
                          int32_t type, double width, double length, int32_t pointCount,
                          double (*points)[3]) {
  if (!plane->hasCentre) {
    dpgWarning(1, "Planar markup normal has not been set - cannot stroke leader arrow\n");
    return false;
  }
  if (!(width > 0)) {
    dpgWarning(1, "Planar markup leader size has not been set - cannot stroke leader arrow\n");
    return false;
  }
  if (type < 0 || type >= kArrowTypes || kTypes[type].shape.empty() || pointCount < 2) return false;

  // Any `end` other than 0 means the last point. With five points, the tip is then point 4 and the
  // reference point 3, so `along` leads from the tip into the leader.
  double* tip = points[end ? pointCount - 1 : 0];
  const double* reference = points[end ? pointCount - 2 : 1];
  dmdVector along = dmdVector(reference) - dmdVector(tip);
  if (!(squaredLength(along) > 0)) {
    dpgWarning(1, "Planar markup leader end points are the same - cannot stroke arrow\n");
    return false;
  }
  // The cross product is perpendicular to both the leader and the plane's normal, so the mark lies
  // in the plane. Its length doesn't matter, as it is rescaled below.
  dmdVector across = cross(along, dmdVector(plane->centre[0], plane->centre[1], plane->centre[2]));
  if (!(squaredLength(across) > 0)) {
    dpgWarning(1, "Planar markup normal and leader end are parallel - cannot stroke arrow\n");
    return false;
  }
  // The parameter `length` hides the function of that name, hence the `::`.
  along = (isAsLongAsWide(type) ? width : length) / ::length(along) * along;
  across = width / ::length(across) * across;

  Stroker stroker(octree, group, along, across);
  dmdVector origin(tip);
  // Moves the origin back by half a mark, so that x = 0.5 of the outline falls on the tip.
  if (kTypes[type].flags & kCentre) origin = origin - 0.5 * along;
  for (int32_t drawn = type; drawn; drawn = kTypes[drawn].next) {
    // For types 40 to 42 the arrow starts at the tip, but the cross that follows must have its
    // centre there. In circles with a cross, the shift for kCentre has already done this.
    if (drawn != type && hasCrossOnTip(type)) origin = origin - 0.5 * along;
    stroker.stroke(origin, kTypes[drawn].shape, kTypes[drawn].flags);
    if (kTypes[drawn].flags & kAdvance) origin = origin + along;
    if (hasQuarters(drawn)) {
      stroker.stroke(origin, kFirstQuarter, kFill);
      stroker.stroke(origin, kSecondQuarter, kFill);
    }
  }
  // The flags of the requested type decide, not those of the last one drawn. Type 3 moves the end
  // by one length; type 7 moves it by two, since kAdvance has already shifted the origin once.
  // Type 13 is centred, so its end moves by only half a length.
  if (!(kTypes[type].flags & kMoveTip)) return false;
  (origin + along).store(tip);
  return true;
}
