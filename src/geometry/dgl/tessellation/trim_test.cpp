/*
 * Checks the preparation of trim polygons in the parameter plane: the choice of the integer grid,
 * the removal of spikes, the separation of polygons that meet, and the placing of crossings on a
 * curved surface. Most cases are tables of small integer corners, which makePolygon scales up to
 * grid places. The tests of the separation put such polygons into a context with a surface and
 * call dglTrimOrientLoop on each before dmdTrimLoopsResolve. The results are then judged by their
 * number, their signed areas and the loops they still carry.
 */
#include "geometry/dgl/tessellation/trim.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/tessellation/trim_crossing.h"
#include "geometry/dgl/tessellation/trim_repair.h"
#include "geometry/dgl/test_shapes.h"

namespace {

using Corners = std::vector<std::array<int, 2>>;

// Spreads the small numbers of the tables over the grid, so that a crossing between whole numbers,
// such as 4/3, can be rounded to a place with an error of less than a millionth of a unit.
constexpr int64_t kStep = 1000000;
const dglSettings kLimits;
// Two squares of side 2 in one outline, which passes their common corner (2, 2) twice.
const Corners kTouchingSquares = {{0, 0}, {2, 0}, {2, 2}, {4, 2}, {4, 4}, {2, 4}, {2, 2}, {0, 2}};

// Leaves the loop null and the box and direction unset. dglTrimOrientLoop has to follow where
// these are needed.
dglTrimPolygon makePolygon(const Corners& corners) {
  dglTrimPolygon polygon = {};
  for (const auto& [u, v] : corners) polygon.points.push_back({{u * kStep, v * kStep}});
  return polygon;
}

// Adds up the fan of triangles around the first corner, in units of the tables. A unit square
// gives two turns of 1e12 each, so 0.5 * 2e12 / 1e12 = 1. A clockwise polygon would give a
// negative area, so the expected areas check the direction too.
double areaOf(const dglTrimPolygon& polygon) {
  double twice = 0;
  for (size_t i = 2; i < polygon.points.size(); i++) {
    twice +=
        static_cast<double>(dglTurn(polygon.points[0], polygon.points[i - 1], polygon.points[i]));
  }
  return 0.5 * twice / (double(kStep) * kStep);
}

TEST(dglTrim, QuantaFollowTheSizeOfTheFace) {
  // The quantum is a power of ten that follows the extent: 250 gives 1e-8 and 0.002 gives 1e-13.
  // Near 1e6 neighbouring doubles are about 1.2e-10 apart, so the 1e-11 that an extent of 0.5 gets
  // elsewhere would be finer than the input.
  const struct {
    double low, high, quantum;
  } cases[] = {
      {0, 0.5, 1e-11},
      {-125, 125, 1e-8},
      {0, 0.002, 1e-13},
      {1e6, 1e6 + 0.5, 1e-8},  // limited by the precision of a double
  };
  for (const auto& c : cases) {
    dglTrimContext context(kLimits);
    // Low u, low v, high u, high v. Only v varies, so the quantum of u must stay the same in each
    // case.
    const double box[4] = {0, c.low, 1, c.high};
    dglTrimSetQuanta(&context, box);
    EXPECT_DOUBLE_EQ(context.quantum[0], 1e-11);
    EXPECT_DOUBLE_EQ(context.quantum[1], c.quantum) << c.high;
  }
}

TEST(dglTrim, PolygonsLoseSpikes) {
  const struct {
    const char* name;
    Corners corners;
    // Zero when nothing with an area remains. The function then returns false, and the corners
    // left over aren't checked.
    size_t left;
  } cases[] = {
      {"square", {{0, 0}, {1, 0}, {1, 1}, {0, 1}}, 4},
      {"repeated corners", {{0, 0}, {0, 0}, {1, 0}, {1, 1}, {1, 1}, {0, 1}, {0, 0}}, 4},
      {"spike", {{0, 0}, {2, 0}, {2, 5}, {2, 2}, {0, 2}}, 4},
      {"wedge", {{0, 0}, {4000, 0}, {4000, 5}, {3999, 0}, {3999, -5}, {0, -5}}, 6},
      {"spike at the joint", {{5, 0}, {2, 0}, {2, 2}, {0, 2}, {0, 0}}, 4},
      {"spike with a knee", {{0, 0}, {2, 0}, {2, 2}, {5, 2}, {5, 5}, {5, 2}, {2, 2}, {0, 2}}, 4},
      {"there and back", {{0, 0}, {1, 0}, {2, 1}, {1, 0}}, 0},
  };
  // Only sides that run back exactly over themselves count as spikes. In "wedge" the sides at
  // (4000, 5) go by (0, 5) and (-1, -5), so all six corners stay. In "spike with a knee" removing
  // (5, 5) brings two corners (5, 2) together, which are the next spike, back to (2, 2).
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dglTrimPolygon polygon = makePolygon(c.corners);
    EXPECT_EQ(dglTrimRemoveSpikes(&polygon), c.left > 0);
    if (!c.left) continue;
    EXPECT_EQ(polygon.points.size(), c.left);
  }
}

TEST(dmdTrimLoopsResolve, GivesSimplePolygons) {
  const struct {
    const char* name;
    std::vector<Corners> polygons;
    std::vector<double> areas;  // first of polygons that keep their loop, then of the others
    size_t kept;
  } cases[] = {
      {"apart", {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}, {{2, 0}, {3, 0}, {3, 1}, {2, 1}}}, {1, 1}, 2},
      {"hole that touches the outline",
       {{{0, 0}, {2, 0}, {4, 0}, {4, 4}, {0, 4}}, {{2, 0}, {3, 1}, {1, 1}}},
       {16, 1},
       2},
      {"hole with a corner on a side",
       {{{0, 0}, {4, 0}, {4, 4}, {0, 4}}, {{2, 0}, {3, 1}, {1, 1}}},
       {16, 1},
       2},
      {"outline that touches itself", {kTouchingSquares}, {8}, 1},
      {"figure of eight", {{{0, 0}, {4, 4}, {4, 0}, {0, 2}}}, {4.0 / 3, 16.0 / 3}, 1},
      {"hole across the outline",
       {{{0, 0}, {4, 0}, {4, 4}, {0, 4}}, {{1, 1}, {1, -1}, {3, -1}, {3, 1}}},
       {2, 14},
       0},
      {"hole with a side on the outline",
       {{{0, 0}, {4, 0}, {4, 4}, {0, 4}}, {{1, 0}, {3, 0}, {3, 1}, {1, 1}}},
       {14},
       0},
  };
  // A place counts as inside when an odd number of polygons surrounds it. The hole across the
  // outline has an area of 4, half of it outside: that half becomes a polygon of area 2, and the
  // outline keeps 16 - 2 = 14.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ExactSurface plane(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ));
    dglFace* face = dglFaceCreate();
    dglTrimContext context(kLimits);
    context.face = face;
    context.surface = plane.get();
    for (const Corners& corners : c.polygons) {
      context.polygons.push_back(makePolygon(corners));
      context.polygons.back().loop = dglLoopCreate();
      dglTrimOrientLoop(&context.polygons.back());
    }
    // Resolving may replace the polygons and set loops to null, so this copy holds the pointers
    // for the comparison and for deleting each loop once.
    const std::vector<dglTrimPolygon> given = context.polygons;
    EXPECT_EQ(dmdTrimLoopsResolve(&context), 0);

    std::vector<double> areas;
    size_t kept = 0;
    for (const dglTrimPolygon& polygon : context.polygons) {
      areas.push_back(areaOf(polygon));
      if (!polygon.loop) continue;
      EXPECT_EQ(polygon.loop, given[kept++].loop);
    }
    EXPECT_EQ(kept, c.kept);
    // Pieces without a loop may come in any order, so they are sorted to match the ascending areas
    // in the table.
    std::sort(areas.begin() + kept, areas.end());
    ASSERT_EQ(areas.size(), c.areas.size());
    for (size_t i = 0; i < areas.size(); i++) EXPECT_NEAR(areas[i], c.areas[i], 1e-5);
    for (const dglTrimPolygon& polygon : given) dglLoopDelete(polygon.loop);
    dglFaceDelete(face);
  }
}

// Of a face with one loop of that type.
size_t countResolved(const Corners& corners, dglLoopType type) {
  const ExactSurface plane(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ));
  dglTrimContext context(kLimits);
  context.surface = plane.get();
  context.polygons.push_back(makePolygon(corners));
  // Kept apart from the polygon, since resolving may change the context's list.
  dglLoop* loop = context.polygons.back().loop = dglLoopCreate();
  loop->type = type;
  dglTrimOrientLoop(&context.polygons.back());
  EXPECT_EQ(dmdTrimLoopsResolve(&context), 0);
  dglLoopDelete(loop);
  return context.polygons.size();
}

// The environment variable is read only once, so the test runs in a process of its own.
TEST(dmdTrimLoopsResolveDeathTest, LeastAngleCutsAnOutlineWhereItTouchesItselfButNoHole) {
  // This style starts the program afresh for the child, whereas a plain fork would inherit the
  // setting as read by earlier tests.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto resolve = [] {
    setenv("KSTEL_USE_LEAST_ANGLE", "", 1);
    const bool isOutlineCut = countResolved(kTouchingSquares, DGL_LOOP_OUTER) == 2;
    const bool isHoleCut = countResolved(kTouchingSquares, DGL_LOOP_INNER) != 1;
    // The child can report only through its exit code, so both findings are combined in it.
    exit(isOutlineCut && !isHoleCut ? 0 : 1);
  };
  EXPECT_EXIT(resolve(), testing::ExitedWithCode(0), "");
}

// Two combs across each other.
TEST(dmdTrimLoopsResolve, NamesAFaceThatIsTooEntangled) {
  // Each comb has 359 long sides, and each of them crosses all those of the other comb: 359 * 359
  // = 128881 crossings. That is above both limits, a hundred thousand and two for each of the 720
  // segments. With far fewer teeth the polygons would be resolved.
  constexpr int kTeeth = 180;
  const ExactSurface plane(dglSurfaceCreatePlane(kOrigin, kX, kY, kZ));
  dglFace* face = dglFaceCreate();
  dpgAttrListSetId(&face->attributes, "A12");
  dglTrimContext context(kLimits);
  context.face = face;
  context.surface = plane.get();
  for (const bool isUpright : {false, true}) {
    Corners comb;
    for (int i = 0; i < kTeeth; i++) {
      // The teeth reach to 540 while the combs are only 360 wide, so the long sides pass right
      // through the other comb.
      for (const auto& [along, across] : {std::pair(0, 2 * i + 1), {3 * kTeeth, 2 * i + 2}}) {
        comb.push_back(isUpright ? std::array{across, along} : std::array{along, across});
      }
    }
    context.polygons.push_back(makePolygon(comb));
    dglTrimOrientLoop(&context.polygons.back());
  }
  testing::internal::CaptureStderr();
  EXPECT_EQ(dmdTrimLoopsResolve(&context), -1);
  EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("Bad face (id: A12)"));
  dglFaceDelete(face);
}

// Between two great circles the straight way in space isn't the straight one in the parameters.
TEST(dglTrimRefineCrossing, FindsWhereSidesPassInSpace) {
  const ExactSurface sphere(dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1));
  dglTrimContext context(kLimits);
  context.surface = sphere.get();
  context.quantum[0] = context.quantum[1] = 1e-11;
  // The first side rises and the second falls, so they cross in the parameter plane, near (0.53,
  // 0.68).
  const double ends[4][2] = {{0, 0.5}, {1.2, 0.9}, {0.1, 1}, {0.9, 0.4}};
  dglPlace places[4];
  dmdVector points[4];
  for (int i = 0; i < 4; i++) {
    places[i] = dglTrimQuantise(&context, ends[i]);
    points[i] = at(sphere.get(), ends[i][0], ends[i][1]);
  }
  dglPlace crossing;
  ASSERT_TRUE(dmdSegmentIntersect2D({places[0], places[1]}, {places[2], places[3]}, &crossing));
  // Starts from the crossing in the parameter plane and moves it in place.
  dglTrimRefineCrossing(&context, {places[0], places[1]}, {places[2], places[3]}, &crossing);

  // The exact crossing lies in both planes that contain a side and the centre.
  dmdVector exact = cross(cross(points[0], points[1]), cross(points[2], points[3]));
  exact = 1 / length(exact) * exact;
  double uv[2];
  dglTrimParameters(&context, crossing, uv);
  const dmdVector found = at(sphere.get(), uv[0], uv[1]);
  // The line common to both planes meets the sphere at two opposite points, and the order of the
  // cross products decides which one `exact` is. The nearer one counts.
  EXPECT_LT(std::min(length(found - exact), length(found + exact)), 1e-4);
}

}  // namespace
