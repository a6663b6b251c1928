/*
 * Builds curves from knots and points, as lines, arcs and fits, and compares them with tables of
 * expected values, closed formulas or a direct sum of basis functions. Refused input shows as a
 * null curve, mostly with a code that stays behind as the last error. Tests that read this code
 * therefore clear it first, or a code left by an earlier call would count as the result.
 * Parameters of fitted curves come back through arrays of the caller, so they are read only after
 * the call.
 */
#include "geometry/dnrb/curve.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "foundation/dpg/error.h"
#include "geometry/dnrb/curve_create.h"
#include "geometry/dnrb/test_shapes.h"

namespace {

constexpr double kPi = std::numbers::pi;
using List = std::vector<double>;

// Points on a zigzag, so that no two agree.
Curve create(uint32_t order, const List& knots, int32_t count) {
  // Four numbers per point, the last being the weight 1. `count` is independent of the number of
  // knots, so that a case can also pass counts that don't fit together.
  std::vector<double> points;
  for (int32_t i = 0; i < count; i++) {
    points.insert(points.end(), {double(i), double(i % 2), double(i % 3), 1});
  }
  return Curve(dnrbCurveCreate(order, static_cast<int32_t>(knots.size()), knots.data(), count,
                               reinterpret_cast<double(*)[4]>(points.data()), 0, 0));
}

TEST(dnrbCurve, TakesKnotsThatMakeACurve) {
  const double nan = std::nan("");
  // The domain runs from knots[order - 1] to knots[points]. For {0, 1, 2, 3, 4, 5} with order 3
  // and 3 points, that is 2 to 3, and each end is then repeated three times. In "rounding is
  // ironed out", the drop of 1e-6 is raised to the knot before it, while the drop of 0.1 in
  // "falling" is an error. The 102 knots of "order 51" are all zero, yet 8002 is expected and not
  // the 8001 of equal knots, so the order must be checked before the knots.
  const struct {
    const char* name;
    uint32_t order;
    List knots;
    int32_t points;
    int32_t error;
    List expected;
  } cases[] = {
      {"clamped", 2, {0, 0, 1, 1}, 2, 0, {0, 0, 1, 1}},
      {"rounding is ironed out",
       3,
       {0, 0, 0, 0.5, 0.499999, 1, 1, 1},
       5,
       0,
       {0, 0, 0, 0.5, 0.5, 1, 1, 1}},
      {"cut to its domain", 3, {0, 1, 2, 3, 4, 5}, 3, 0, {2, 2, 2, 3, 3, 3}},
      {"cut at one end", 3, {0, 0, 0, 1, 2, 3, 4}, 4, 0, {0, 0, 0, 1, 2, 2, 2}},
      {"a knot too often at the start", 3, {0, 0, 0, 0, 1, 2, 3}, 4, 0, {0, 0, 0, 1, 1, 1}},
      {"a knot too often at both ends", 3, {0, 0, 0, 0, 1, 1, 1, 1}, 5, 0, {0, 0, 0, 1, 1, 1}},
      {"falling", 3, {0, 0, 0, 0.5, 0.4, 1, 1, 1}, 5, 8002, {}},
      {"all equal", 2, {1, 1, 1, 1}, 2, 8001, {}},
      {"no domain", 3, {0, 1, 1, 1, 1, 2}, 3, 8003, {}},
      {"no number", 2, {0, 0, nan, 1, 1}, 3, 8002, {}},
      {"no end", 2, {0, 0, 1, std::numeric_limits<double>::infinity()}, 2, 8002, {}},
      {"order 1", 1, {0, 1, 2}, 2, 8002, {}},
      {"order 51", 51, List(102), 51, 8002, {}},
      {"one knot short", 3, {0, 0, 0, 1, 1}, 3, 8002, {}},
      {"fewer points than the order", 3, {0, 0, 0, 1, 1}, 2, 8002, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dpgErrorClearLast();
    const Curve curve = create(c.order, c.knots, c.points);
    EXPECT_EQ(dpgErrorGetLastCode(), c.error);
    // Null and an error code must come together. This also catches a null curve without a code,
    // which the next line would skip silently.
    ASSERT_EQ(!curve, c.error != 0);
    if (!curve) continue;
    // Compares exactly. This works because the knots at a cut are copies of existing knots and not
    // results of arithmetic.
    EXPECT_EQ(list(curve->knotVector), c.expected);
    EXPECT_EQ(dnrbCurveCheck(curve.get()), 0);
  }
}

// Order, knots and counts fit together here, so the NaN in the second point is the only reason to
// refuse.
TEST(dnrbCurve, RefusesPointsThatAreNoNumbers) {
  const double knots[] = {0, 0, 1, 1};
  const double points[][4] = {{0, 0, 0, 1}, {0, std::nan(""), 0, 1}};
  EXPECT_EQ(dnrbCurveCreate(2, 4, knots, 2, points, 0, 0), nullptr);
}

// The clamped copy is the unclamped curve, evaluated by definition.
TEST(dnrbCurve, ClampingKeepsTheShape) {
  Random random(1);
  for (int round = 0; round < 50; round++) {
    const int32_t order = random.whole(2, 6);
    const int32_t count = order + random.whole(0, 5);
    Knots vector(dnrbKnotVectorCreate(order, order + count));
    double knot = 0;
    // Each knot is at least 0.1 above the one before, so no knot repeats and neither end is
    // clamped. The curve made from them must be cut to its domain.
    for (int32_t i = 0; i < vector->knotCount; i++)
      vector->knots[i] = knot += random.number(0.1, 1);
    std::vector<double> points(4 * count);
    auto* p = reinterpret_cast<double(*)[4]>(points.data());
    for (int32_t i = 0; i < count; i++) random.controlPoint(true, p[i]);
    const Curve curve(dnrbCurveCreate(order, order + count, vector->knots, count, p, 1, DNRB_OPEN));
    ASSERT_TRUE(curve);
    for (int i = 0; i < 20; i++) {
      // Taken from the clamped knots, which span just the domain. Outside it, fewer than `order`
      // basis functions overlap and the sum below would not be the curve.
      const double u = random.parameter(curve->knotVector);
      if (u == vector->knots[count]) continue;  // belongs to the next interval by definition
      double sum[4] = {};
      for (int32_t j = 0; j < count; j++) {
        // Sums over all control points, even those with weight 0 at u, so the result doesn't
        // depend on a search for the right span.
        const double weight = basisByDefinition(vector.get(), j, order - 1, u);
        for (int k = 0; k < 4; k++) sum[k] += weight * p[j][k];
      }
      expectNear(at(curve.get(), u), 1 / sum[3] * dmdVector(sum), 1e-11);
    }
  }
}

TEST(dnrbCurve, KnowsWhetherItIsClosed) {
  const double origin[3] = {}, one[3] = {1, 0, 0};
  const struct {
    const char* name;
    dnrbCurve* curve;
    uint8_t closure;
  } cases[] = {
      {"circle", dnrbCurveCreateBaseCircularArc(3, 0, 2 * kPi), DNRB_CLOSED},
      {"arc", dnrbCurveCreateBaseCircularArc(3, 0, 6.28), DNRB_OPEN},
      {"line", dnrbCurveCreateLine(origin, one), DNRB_OPEN},
      {"point", dnrbCurveCreateLine(one, one), DNRB_POINT},
  };
  for (const auto& c : cases) { EXPECT_EQ(Curve(c.curve)->closure, c.closure) << c.name; }
}

// With order 3, a knot that occurs twice inside the curve lets the direction jump there, so 0.5 is
// listed. A single inner knot keeps the tangent continuous, and only the two ends remain.
TEST(dnrbCurve, ListsItsCorners) {
  const struct {
    List knots;
    int32_t points;
    List expected;
  } cases[] = {
      {{0, 0, 0, 0.5, 0.5, 1, 1, 1}, 5, {0, 0.5, 1}},
      {{0, 0, 0, 0.5, 1, 1, 1}, 4, {0, 1}},
  };
  for (const auto& c : cases) {
    uint32_t count;
    double* values;
    // The temporary curve is gone after this statement. The values are an array of their own,
    // which the caller frees.
    dnrbCurveGetBreakpoints(create(3, c.knots, c.points).get(), &count, &values);
    EXPECT_EQ(List(values, values + count), c.expected);
    free(values);
  }
}

// The knot counts equal 4 + 2 * n for n pieces of at most a quarter turn. From 3 to 1 + 2 * pi the
// sweep is about 4.28, which takes three pieces and so 10 knots. An excess of 1e-9 over a quarter
// already takes a second piece. An end angle below the start means that the arc passes through 0,
// so `last` is then one turn larger than `end`.
TEST(dnrbCurveCreate, ArcsAreExact) {
  const struct {
    const char* name;
    double start, end, last;
    size_t knots;
  } cases[] = {
      {"quarter", 0, kPi / 2, kPi / 2, 6},
      {"just above", 0, kPi / 2 + 1e-9, kPi / 2 + 1e-9, 8},
      {"through 0", 3, 1, 1 + 2 * kPi, 10},
      {"full", 0, 2 * kPi, 2 * kPi, 12},
      {"half through 0", 1.5 * kPi, kPi / 2, 2.5 * kPi, 8},
  };
  const double centre[3] = {1, 2, 3};
  // Perpendicular unit vectors, as 0.36 + 0.64 = 1. So the placed arc is the base arc turned and
  // moved, without distortion.
  const double x[3] = {0, 0.6, 0.8}, y[3] = {1, 0, 0};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Curve arc(dnrbCurveCreateBaseCircularArc(2, c.start, c.end));
    const Curve placed(dnrbCurveCreateCircularArc(centre, x, y, 2, c.start, c.end));
    EXPECT_EQ(list(arc->knotVector).size(), c.knots);
    // 1/64 is a power of two, so the sum has no rounding error and the loop reaches u = 1 exactly.
    for (double u = 0; u <= 1; u += 1.0 / 64) {
      const dmdVector p = at(arc.get(), u);
      EXPECT_NEAR(length(p), 2, 1e-14);
      expectNear(at(placed.get(), u), dmdVector(centre) + p.x * dmdVector(x) + p.y * dmdVector(y),
                 1e-14);
    }
    expectNear(at(arc.get(), 0), {2 * std::cos(c.start), 2 * std::sin(c.start), 0}, 1e-14);
    expectNear(at(arc.get(), 1), {2 * std::cos(c.last), 2 * std::sin(c.last), 0}, 1e-14);
  }
}

TEST(dnrbCurveCreate, PassesThroughItsPoints) {
  Random random(2);
  for (int round = 0; round < 60; round++) {
    const int32_t count = random.whole(2, 12);
    // The order can't exceed the number of points, since a curve needs at least `order` control
    // points.
    const int32_t order = random.whole(2, std::min(count, 6));
    std::vector<double> numbers(3 * count), parameters(count);
    for (double& n : numbers) n = random.number();
    auto* points = reinterpret_cast<double(*)[3]>(numbers.data());
    std::vector<double> given(count);
    for (double& s : given) s = random.number(0, 1);
    std::sort(given.begin(), given.end());

    const Curve fitted(dnrbCurveCreateFromPoints(order, count, points, parameters.data()));
    for (int32_t i = 0; i < count; i++)
      expectNear(at(fitted.get(), parameters[i]), points[i], 1e-9);
    // Overwrites the parameters of the fitted curve, so that curve has to be checked before this
    // call.
    const Curve smooth(dnrbCurveCreateFromCatmullRom(count, points, parameters.data()));
    for (int32_t i = 0; i < count; i++)
      expectNear(at(smooth.get(), parameters[i]), points[i], 1e-9);
    const Curve placed(dnrbCurveCreateFromPointsAndSValues(order, count, points, given.data()));
    // The call changes `given`: its last entry was a random number and must now be 1. The loop
    // below needs the changed values. Random values can lie very close together, which amplifies
    // rounding errors, and the tolerance there is wider.
    EXPECT_EQ(given[count - 1], 1);
    for (int32_t i = 0; i < count; i++) expectNear(at(placed.get(), given[i]), points[i], 1e-7);
  }
}

TEST(dnrbCurveCreate, UsesChordLengths) {
  const double points[][3] = {{0, 0, 0}, {1, 0, 0}, {3, 0, 0}, {4, 0, 0}};
  double parameters[4];
  const Curve fitted(dnrbCurveCreateFromPoints(3, 4, points, parameters));
  // The chords are 1, 2 and 1 long, 4 in total, which gives 0, 1/4, 3/4 and 1. The inner knot 0.5
  // is the mean of 0.25 and 0.75.
  EXPECT_EQ(List(parameters, parameters + 4), (List{0, 0.25, 0.75, 1}));
  EXPECT_EQ(list(fitted->knotVector), (List{0, 0, 0, 0.5, 1, 1, 1}));

  // The first handle comes from the mirror image one unit before the start.
  const double far[][3] = {{0, 0, 0}, {10, 0, 0}, {20, 0, 0}};
  const Curve smooth(dnrbCurveCreateFromCatmullRom(3, far, parameters));
  // Two cubic pieces that share a point have 2 * 3 + 1 = 7 control points.
  EXPECT_EQ(smooth->polygon->controlPointCount, 7);
  // The mirrored point is at x = -1, so the handle is at 0 + (10 - (-1)) / 6 = 11/6.
  EXPECT_NEAR(smooth->polygon->controlPoints[1][0], 11.0 / 6, 1e-15);
}

TEST(dnrbCurveCreate, ReportsWhatItCannotUse) {
  const double same[][3] = {{1, 2, 3}, {1, 2, 3}, {1, 2, 3}};
  const double points[][3] = {{0, 0, 0}, {1, 0, 0}, {2, 1, 0}};
  double parameters[3];
  double falling[3] = {0.5, 0.2, 0};
  const double holes[][3] = {{0, 0, 0}, {std::nan(""), 0, 0}, {2, 1, 0}};
  double rising[3] = {0, 0.5, 1};
  // Clears the code after reading it, so that each call in the table starts from 0. Without this,
  // the case that expects no report would return the 8029 of the case before it.
  const auto error = [](dnrbCurve* curve) {
    EXPECT_EQ(curve, nullptr);
    const int32_t code = dpgErrorGetLastCode();
    dpgErrorClearLast();
    return code;
  };
  dpgErrorClearLast();
  const struct {
    const char* name;
    int32_t found;
    int32_t expected;
  } cases[] = {
      {"one point", error(dnrbCurveCreateFromCatmullRom(1, points, parameters)), 8006},
      {"all one point", error(dnrbCurveCreateFromCatmullRom(3, same, parameters)), 8006},
      {"too few points", error(dnrbCurveCreateFromPoints(4, 3, points, parameters)), 8028},
      {"through one point", error(dnrbCurveCreateFromPoints(3, 3, same, parameters)), 8028},
      {"no number", error(dnrbCurveCreateFromPoints(2, 3, holes, parameters)), 8028},
      {"falling", error(dnrbCurveCreateFromPointsAndSValues(2, 3, points, falling)), 8029},
      {"unsolvable: no report", error(dnrbCurveCreateFromPointsAndSValues(2, 3, holes, rising)), 0},
      {"no angle", error(dnrbCurveCreateBaseCircularArc(2, 1, 1)), 8004},
  };
  for (const auto& c : cases) EXPECT_EQ(c.found, c.expected) << c.name;
}

TEST(dnrbCurveCreate, WeighsThePointsOfADefinition) {
  double points[][4] = {{1, 0, 0, 1}, {2, 4, 6, 1}, {5, 0, 0, 1}};
  const Curve plain(dnrbCurveCreateFromDNM(-1, 2, 3, points, 2, 0, nullptr, nullptr));
  EXPECT_FALSE(plain->rational);
  points[1][3] = 2;
  const Curve weighted(dnrbCurveCreateFromDNM(-1, 2, 3, points, 2, 0, nullptr, nullptr));
  EXPECT_TRUE(weighted->rational);
  // The z coordinate 6 times the weight 2, as control points are stored multiplied by their
  // weight. At 0.5, x is then (1 + 2 * 2 * 2 + 5) / (2 + 2 * 2) = 14/6.
  EXPECT_EQ(weighted->polygon->controlPoints[1][2], 12);
  // (p0 + 2 w p1 + p2) / (2 + 2 w)
  expectNear(at(weighted.get(), 0.5), {14.0 / 6, 16.0 / 6, 4}, 1e-15);
  EXPECT_EQ(dnrbCurveCreateFromDNM(-1, 2, 3, points, 0, 0, nullptr, nullptr), nullptr);
}

}  // namespace
