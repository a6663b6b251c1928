/*
 * Converts exact curves to polylines and compares them with the curves themselves. Two helpers,
 * one for curves in space and one for curves in the parameters of a surface, convert a curve, copy
 * the samples to vectors and clear the context. The tests then walk along the segments and measure
 * how far the curve strays between two neighbouring parameters, or count points and check lengths.
 * The fixture compares the number of live samples before and after a test, so a context that isn't
 * cleared makes the test fail.
 */
#include "geometry/dgl/tessellation/curve_tess.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "foundation/dpg/error.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/test_shapes.h"

namespace {

struct Polyline {
  std::vector<double> parameters;
  std::vector<dmdVector> points;
};

// Entry i of both vectors describes the same sample, which is what lets largestError evaluate the
// curve between two points. Merging has to come before the copy, since the arrays don't change
// with the context afterwards.
Polyline convert(const dglSettings& limits, dglCurve* curve, bool merge, uint8_t sense = 1) {
  dglCTessContext context(limits);
  context.curve = curve;
  context.sense = sense;
  Polyline polyline;
  EXPECT_EQ(dglCTessConvert(&context), 0);
  if (merge) dglCTessMerge(&context);
  double* parameters;
  double(*points)[3];
  const int32_t count = dglCTessGetPoints(&context, &parameters, nullptr, &points);
  for (int32_t i = 0; i < count; i++) {
    polyline.parameters.push_back(parameters[i]);
    polyline.points.push_back(points[i]);
  }
  free(parameters);
  free(points);
  dglCTessClear(&context);
  return polyline;
}

// Projects p on the chord and clamps the share, so that beyond an end the distance to that end
// counts. For p = (5, 4, 0) and a chord from the origin to (2, 0, 0) the share is 10 / 4, clamped
// to 1, and the result is |(3, 4, 0)| = 5. A chord without length gets the share 0, which avoids 0
// / 0.
double distanceFromSegment(const dmdVector& p, const dmdVector& a, const dmdVector& b) {
  const dmdVector chord = b - a;
  const double size = squaredLength(chord);
  const double share = size > 0 ? std::clamp(dot(p - a, chord) / size, 0.0, 1.0) : 0;
  return length(p - a - share * chord);
}

// Returns the largest distance of the curve from the segment that replaces it.
double largestError(const Polyline& polyline, const auto& pointAt) {
  constexpr int kSamples = 50;
  double error = 0;
  for (size_t i = 1; i < polyline.points.size(); i++) {
    // The span is negative when the polyline runs against the curve; the samples then go from the
    // higher parameter to the lower one. A polyline of one point has no segment and gives the
    // error 0.
    const double start = polyline.parameters[i - 1], span = polyline.parameters[i] - start;
    for (int s = 0; s <= kSamples; s++) {
      const dmdVector point = pointAt(start + span * s / kSamples);
      error =
          std::max(error, distanceFromSegment(point, polyline.points[i - 1], polyline.points[i]));
    }
  }
  return error;
}

struct dglCurveTess : testing::Test {
  // Taken before the test body runs. The destructor compares with this number and not with 0, so
  // samples that were live earlier don't matter.
  uint32_t live = dpgPoolLiveCount(dpgPoolWords<dglCTessPoint>());
  ~dglCurveTess() override { EXPECT_EQ(dpgPoolLiveCount(dpgPoolWords<dglCTessPoint>()), live); }
};

}  // namespace

// Samples may miss the top of a bump, so a tenth more is accepted.
TEST_F(dglCurveTess, EveryKindStaysWithinTheChordHeight) {
  for (const double height : {0.1, 1e-4}) {
    for (const auto& [name, curve] : allCurves()) {
      for (const bool merge : {false, true}) {
        SCOPED_TRACE(name + (merge ? ", merged, " : ", ") + std::to_string(height));
        const dglSettings limits = makeLimits(height, 0.7, -1);
        const Polyline polyline = convert(limits, curve.get(), merge);
        const auto pointAt = [&c = curve](double t) { return at(c.get(), t); };
        EXPECT_LE(largestError(polyline, pointAt), 1.1 * height);
        // Compared without a tolerance: the first and last samples must carry the very ends of the
        // range, also after merging.
        EXPECT_EQ(polyline.parameters.front(), curve->range[0]);
        EXPECT_EQ(polyline.parameters.back(), curve->range[1]);
        EXPECT_TRUE(std::is_sorted(polyline.parameters.begin(), polyline.parameters.end()));

        const Polyline reversed = convert(limits, curve.get(), merge, 0);
        EXPECT_EQ(reversed.parameters.front(), polyline.parameters.back());
        EXPECT_LE(largestError(reversed, pointAt), 1.1 * height);
      }
    }
  }
}

TEST_F(dglCurveTess, LimitsGiveTheseNumbersOfPoints) {
  // The second corner is 0.01 away from the line between its neighbours. A height of 0.1 drops it
  // and leaves 3 points; 0.001 keeps all 4.
  const double zigzag[4][3] = {{0, 0, 0}, {5, 0.01, 0}, {10, 0, 0}, {10, 5, 0}};
  const double corner[3][4] = {{0, 0, 0, 1}, {1, 0, 0, 1}, {1, 1, 0, 1}},
               knots[5] = {0, 0, 1, 2, 2};
  // A negative length means no limit. The circles follow from the turn at the middle of a piece:
  // over half a circle it is 1.571, above 1.309, but over a quarter only 0.785, so 4 pieces and 5
  // points remain. With 0.4 an eighth is needed, which turns by 0.393, hence 9 points. A line of
  // length 10 with the limit 3 needs 4 pieces, as 3 would be 3.33 long.
  const struct {
    const char* name;
    dglCurve* curve;
    double height, angle, length;
    size_t points;
  } cases[] = {
      {"circle by angle alone", dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1), kNoLimit, 1.309, -1,
       5},
      {"circle by a smaller angle", dglCurveCreateCircle(kOrigin, kX, kY, kZ, 1), kNoLimit, 0.4, -1,
       9},
      {"slender ellipse by angle alone", dglCurveCreateEllipse(kOrigin, kX, kY, kZ, 100, 1),
       kNoLimit, 1.309, -1, 5},
      {"line", line({0, 0, 0}, {10, 0, 0}), 0.1, 0.5, -1, 2},
      {"line by length", line({0, 0, 0}, {10, 0, 0}), 0.1, 0.5, 2.5, 5},
      {"line by a length that doesn't fit", line({0, 0, 0}, {10, 0, 0}), 0.1, 0.5, 3, 5},
      {"polyline", dglCurveCreatePolyline(4, zigzag), 0.1, 0.5, -1, 3},
      {"exact polyline", dglCurveCreatePolyline(4, zigzag), 0.001, 0.5, -1, 4},
      {"corner of a nurb", dglCurveCreateNurb(dnrbCurveCreate(2, 5, knots, 3, corner, 0, 0)),
       kNoLimit, 1.309, -1, 3},
      {"point", dglCurveCreateDegenerate(kX), 0.1, 0.5, -1, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ExactCurve owner(c.curve);
    const dglSettings limits = makeLimits(c.height, c.angle, c.length);
    for (const bool merge : {false, true}) {
      const Polyline polyline = convert(limits, c.curve, merge);
      EXPECT_EQ(polyline.points.size(), c.points);
      for (size_t i = 1; c.length > 0 && i < polyline.points.size(); i++) {
        // Pieces cut by length are equal: 5 points on a line give steps of 1 / 4 in the parameter.
        EXPECT_NEAR(polyline.parameters[i] - polyline.parameters[i - 1], 1.0 / (c.points - 1),
                    1e-14);
      }
    }
  }
}

// Curves that end where they start and pass there half-way don't collapse.
TEST_F(dglCurveTess, AFigureEightIsSeen) {
  const dglSettings limits = makeLimits(0.01, 0.5, -1);
  // The fifth point is the origin again, like the first and the last. Looking at the ends and the
  // middle alone finds one single place, as in DGL_TURN_AT_BOTH, so the search must go on from
  // there.
  const double eight[9][3] = {{0, 0, 0},  {1, 1, 0},  {2, 0, 0},   {1, -1, 0}, {0, 0, 0},
                              {-1, 1, 0}, {-2, 0, 0}, {-1, -1, 0}, {0, 0, 0}};
  double parameters[9];
  const ExactCurve curve(dglCurveCreateNurb(dnrbCurveCreateFromPoints(4, 9, eight, parameters)));
  const Polyline polyline = convert(limits, curve.get(), true);
  EXPECT_LE(largestError(polyline, [&](double t) { return at(curve.get(), t); }), 0.011);
  EXPECT_GT(polyline.points.size(), 20u);
}

// No piece of an unevenly running curve is longer than the limit.
TEST_F(dglCurveTess, LengthsHold) {
  // Height and angle are generous here, so that the length is the limit that mostly decides.
  const dglSettings limits = makeLimits(0.5, 1, 0.3);
  for (const auto& [name, curve] : allCurves()) {
    SCOPED_TRACE(name);
    for (const bool merge : {false, true}) {
      const Polyline polyline = convert(limits, curve.get(), merge);
      for (size_t i = 1; i < polyline.points.size(); i++) {
        // Must hold after merging too: two short pieces on a straight line may not be joined when
        // the sum is too long. The small factor allows for rounding.
        EXPECT_LE(length(polyline.points[i] - polyline.points[i - 1]), 0.3 * (1 + 1e-8));
      }
    }
  }
}

// ---- On surfaces

namespace {

Polyline convertOn(const dglSettings& limits, dglSurface* surface, dglCurve* curve, uint8_t closed,
                   double uvBox[4]) {
  dglCTessContext context(limits);
  context.curve = curve;
  context.sense = 1;
  context.closed = closed;
  context.onSurface = 1;
  context.surface = surface;
  // Samples widen this box. Its default of four zeros would count as a box around the point (0, 0)
  // and stay in the result.
  dglCTessClearBox(context.uvBox);
  Polyline polyline;
  EXPECT_EQ(dglCTessConvert(&context), 0);
  double* parameters;
  double(*uv)[2];
  const int32_t count = dglCTessGetPoints(&context, &parameters, &uv, nullptr);
  for (int32_t i = 0; i < count; i++) {
    polyline.parameters.push_back(parameters[i]);
    // Evaluates the surface again at the copied parameters, so that the points are in space while
    // `parameters` still belong to the curve.
    polyline.points.push_back(at(surface, uv[i][0], uv[i][1]));
  }
  std::copy_n(context.uvBox, 4, uvBox);
  free(parameters);
  free(uv);
  dglCTessClear(&context);
  return polyline;
}

}  // namespace

TEST_F(dglCurveTess, CurvesInParametersFollowTheSurface) {
  constexpr double kHeight = 0.002;
  const double slope[3] = {0, 0, 1};
  const double kinks[4][3] = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}};
  Random random(3);
  const Named<dglSurface*> surfaces[] = {
      {"plane", dglSurfaceCreatePlane(kOrigin, kX, kY, kZ)},
      {"cylinder", dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 2, 5)},
      {"sphere", dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 2)},
      {"extruded wave", dglSurfaceCreateExtrusion(wave(4, 10, 1), slope, 2)},
      {"extruded kinks", dglSurfaceCreateExtrusion(dglCurveCreatePolyline(4, kinks), slope, 2)},
      {"revolved wave", dglSurfaceCreateRevolve(wave(3, 10, 1), kY, kX)},
      {"ruled", dglSurfaceCreateRuled(wave(2, 10, 1), line({0, 0, 5}, {10, 0, 5}))},
      {"bumpy nurb", dglSurfaceCreateNurb(random.surface(4, 12, 3, 9, true).release())},
  };
  for (const auto& [name, surface] : surfaces) {
    const ExactSurface owner(surface);
    double u[2], v[2], uvBox[4];
    dglSurfaceGetRange(surface, u, v);
    const dmdVector a(u[0], v[0], 0), b(u[1], v[0], 0), c(u[1], v[1], 0), d(u[0], v[1], 0);
    double corners[5][3];
    a.store(corners[0]);
    b.store(corners[1]);
    c.store(corners[2]);
    d.store(corners[3]);
    a.store(corners[4]);
    const Named<dglCurve*> curves[] = {
        {"diagonal", line(a, c)},
        {"other diagonal", backward(line(b, d))},
        {"rectangle", dglCurveCreatePSList(5, corners)},
        {"backward rectangle", backward(dglCurveCreatePSList(5, corners))},
    };
    for (const auto& [curveName, curve] : curves) {
      SCOPED_TRACE(name + ", " + curveName);
      const ExactCurve curveOwner(curve);
      const dglSettings limits = makeLimits(kHeight, 0.7, -1);
      const Polyline polyline = convertOn(limits, surface, curve, 0, uvBox);
      // Goes from the curve's parameter over (u, v) to space, so the error includes the bending of
      // the surface under a straight line.
      const auto pointAt = [&, on = surface, c = curve](double t) {
        const dmdVector uv = at(c, t);
        return at(on, uv.x, uv.y);
      };
      EXPECT_LE(largestError(polyline, pointAt), 1.1 * kHeight);
      // Each of the four curves touches the lowest u and the highest v, whatever its direction, so
      // these two sides of the box are known.
      EXPECT_NEAR(uvBox[0], u[0], 1e-12);
      EXPECT_NEAR(uvBox[3], v[1], 1e-12);
    }
  }
}

// A surface that was moved outwards has a step where its profile has a corner. No piece can be
// shorter than the step.
TEST_F(dglCurveTess, AStepOfTheSurfaceEndsTheSearchForShorterPieces) {
  double profile[3][3] = {{1, 0, 0}, {2, 0, 1}, {1, 0, 2}};
  const ExactSurface surface(
      dglSurfaceCreateRevolve(dglCurveCreatePolyline(3, profile), kOrigin, kZ));
  // The normals on both sides of the profile's corner are at a right angle. Moving by 0.5 along
  // each of them tears the corner open by 0.5 * sqrt(2) = 0.71, more than the length limit of 0.3.
  dglSurfaceSetOffset(surface.get(), 0.5);
  const ExactCurve curve(line({1, 0, 0}, {1, 2, 0}));
  double uvBox[4];
  const Polyline polyline =
      convertOn(makeLimits(0.01, 0.3, 0.3), surface.get(), curve.get(), 0, uvBox);
  int steps = 0;
  for (size_t i = 1; i < polyline.points.size(); i++) {
    steps += length(polyline.points[i] - polyline.points[i - 1]) > 0.3 * (1 + 1e-8);
  }
  // Only the piece across the step may be too long. The bound on the number of points shows that
  // halving stops there.
  EXPECT_EQ(steps, 1);
  EXPECT_LT(polyline.points.size(), 200u);
}

TEST_F(dglCurveTess, AChainOfCurvesIsOneClosedPolygon) {
  const dglSettings limits = makeLimits(0.1, 0.5, -1);
  const ExactCurve sides[] = {ExactCurve(line({0, 0, 0}, {1, 0, 0})),
                              ExactCurve(line({1, 1, 0}, {1, 0, 0})),  // used against its sense
                              ExactCurve(line({1, 1, 0}, {0, 0, 0}))};
  const struct {
    const char* name;
    int sides;
    int32_t points;  // the last one repeats the first
  } cases[] = {{"closed by its last curve", 3, 4}, {"left open", 2, 4}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dglCTessContext context(limits);
    context.closed = 1;
    for (int i = 0; i < c.sides; i++) {
      // The context isn't cleared between the sides, so their samples form one chain. Side 1 is
      // stored from (1, 1, 0) to (1, 0, 0) and must run backward to start where side 0 ends.
      context.curve = sides[i].get();
      EXPECT_EQ(dglCTessConvertCurve(&context, i != 1), 0);
    }
    double(*points)[3];
    // Three sides end at the first point by themselves and give 4 entries. Two sides give 3
    // samples, and the copy of the first one closes the polygon.
    ASSERT_EQ(dglCTessGetPoints(&context, nullptr, nullptr, &points), c.points);
    expectNear(points[2], {1, 1, 0}, 0);
    expectNear(points[3], {0, 0, 0}, 0);
    free(points);
    dglCTessClear(&context);
  }
}

// ---- What comes from outside

TEST_F(dglCurveTess, BadCurvesFailAndComeBackAsTheyWere) {
  const double nan[3] = {NAN, 0, 0}, far[3] = {1e200, 0, 0};
  dglCurve* itself = line({0, 0, 0}, {1, 0, 0});
  dglCurve* const members[] = {line({0, 0, 0}, {1, 0, 0}), itself, dglCurveCreateLine(kX, nan)};
  const Named<dglCurve*> curves[] = {
      {"centre nowhere", dglCurveCreateCircle(nan, kX, kY, kZ, 1)},
      {"range without end", trimmed(line({0, 0, 0}, {1, 0, 0}), 0, INFINITY)},
      {"composite with a bad member", dglCurveCreateComposite(3, members)},
      {"composite of itself", dglCurveCreateComposite(2, members)},
      {"line of too many pieces", dglCurveCreateLine(kOrigin, far)},
  };
  dglCurve* composite = curves[3].shape;
  // Makes the composite its own member, so that a descent into members has no natural end.
  // `itself` still points to the line that stood there.
  static_cast<dglCurveComposite*>(composite->data)->curves[1] = composite;
  // The length limit of 1 would cut the line of length 1e200 into far more than the million
  // samples that a curve may need.
  const dglSettings limits = makeLimits(0.1, 0.5, 1);
  for (const auto& [name, curve] : curves) {
    SCOPED_TRACE(name);
    const uint32_t flags = curve->flags;
    dglCTessContext context(limits);
    context.curve = curve;
    context.sense = 1;
    EXPECT_EQ(dglCTessConvert(&context), -1);
    EXPECT_EQ(dpgErrorGetLastCode(), 9020);
    EXPECT_EQ(curve->flags, flags);
    dglCTessClear(&context);
  }
  // Undoes the cycle before the release, which then meets an ordinary composite.
  static_cast<dglCurveComposite*>(composite->data)->curves[1] = itself;
  for (const auto& [name, curve] : curves) dglCurveRelease(curve);
}
