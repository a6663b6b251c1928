/*
 * Checks curve copies by evaluating original and copy at equal parameters, and checks fitted
 * planes against point sets whose answer is known. A copy goes through the local helper, which
 * flattens two frames into the arrays the library takes; a null result means the copy was refused.
 * Error codes are read right after the failing call, as they describe only the latest failure.
 */
#include "geometry/dgl/spaces/frame_copy.h"

#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "geometry/dgl/forms/plane_fit.h"
#include "geometry/dgl/spaces/curve_space.h"
#include "geometry/dgl/test_surfaces.h"

namespace {

// Any affine frame.
struct Frame {
  dmdVector origin, x, y, z;

  dmdVector at(const dmdVector& c) const { return origin + c.x * x + c.y * y + c.z * z; }
};

// The target frame comes before the source frame, in the argument list as well as in the library
// call.
ExactCurve copy(int32_t mode, const ExactCurve& curve, const Frame& to, const Frame& from) {
  double frames[8][3];
  const dmdVector vectors[8] = {to.origin, to.x, to.y, to.z, from.origin, from.x, from.y, from.z};
  for (int i = 0; i < 8; i++) vectors[i].store(frames[i]);
  return ExactCurve(dglCurveTransformCopy(mode, curve.get(), frames[0], frames[1], frames[2],
                                          frames[3], frames[4], frames[5], frames[6], frames[7]));
}

const Frame kSpace = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
// Neither orthogonal nor of unit length, so a copy that assumes a rigid motion fails: coordinates
// (1, 1, 1) become (3, 5, 5.5).
const Frame kSkew = {{1, 2, 3}, {2, 0, 1}, {0, 3, 1}, {0, 0, 0.5}};
// Here y is twice x, so the frame spans only a plane and points have no unique coordinates in it.
const Frame kFlat = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {0, 0, 1}};

}  // namespace

TEST(dglFrameCopy, KeepsCoordinatesInAnotherFrame) {
  for (const auto& [name, curve] : allCurves()) {
    SCOPED_TRACE(name);
    const ExactCurve there = copy(DGL_PS_TO_MS, curve, kSkew, kSpace);
    const ExactCurve back = copy(DGL_PS_TO_MS, there, kSpace, kSkew);
    // This direction also drops the third coordinate, hence the expected z of 0 below.
    const ExactCurve flat = copy(DGL_MS_TO_PS, curve, kSpace, kSpace);
    ASSERT_TRUE(there && back && flat);
    for (int i = 0; i <= 20; i++) {
      const double t = curve->range[0] + i * (curve->range[1] - curve->range[0]) / 20;
      const dmdVector point = at(curve.get(), t);
      expectNear(at(there.get(), t), kSkew.at(point), 1e-12);
      expectNear(at(back.get(), t), point, 1e-12);
      expectNear(at(flat.get(), t), {point.x, point.y, 0}, 1e-12);
    }
    EXPECT_EQ(there->flags & DGL_CURVE_BACKWARD, curve->flags & DGL_CURVE_BACKWARD);
    EXPECT_FALSE(copy(DGL_PS_TO_MS, curve, kSpace, kFlat));
    EXPECT_EQ(dpgErrorGetLastCode(), 9009);
  }
}

TEST(dglFrameCopy, FailsForWhatIsSeenEdgeOn) {
  const double slant[3] = {0.6, 0, 0.8};
  const ExactCurve upright(dglCurveCreateCircle(kOrigin, kX, kZ, nullptr, 1));
  // Without z, both directions still have a length but are parallel, so looking for a vanished
  // axis wouldn't be enough to notice this circle.
  const ExactCurve uprightToo(dglCurveCreateCircle(kOrigin, slant, kX, nullptr, 1));
  // The line alone could be flattened; one edge-on member must make the whole chain fail.
  dglCurve* const members[] = {line({0, 0, 0}, {1, 0, 0}),
                               dglCurveCreateCircle(kOrigin, kX, kZ, nullptr, 1)};
  const ExactCurve chain(dglCurveCreateComposite(2, members));
  for (const ExactCurve* curve : {&upright, &uprightToo, &chain}) {
    EXPECT_FALSE(copy(DGL_MS_TO_PS, *curve, kSpace, kSpace));
    // The opposite mode keeps all three coordinates, so the same curves can be copied.
    EXPECT_TRUE(copy(DGL_PS_TO_MS, *curve, kSpace, kSpace));
  }
}

TEST(dglPlaneFit, FindsThePlaneOfNoisyPoints) {
  constexpr double kNoise = 1e-3;
  Random random(80);
  for (int round = 0; round < 50; round++) {
    const RandomFrame plane(random);
    double points[40][3], frame[12];
    for (auto& point : points) {
      plane.at(random.number(-2, 2), random.number(-1, 1), random.number(-kNoise, kNoise))
          .store(point);
    }
    ASSERT_EQ(dglPlaneLeastSquares(points, 40, frame), 0);
    const dmdVector x = frame + 3, y = frame + 6, z = frame + 9;
    // The origin is exactly the first point, noise included, and not the centre of the points.
    expectNear(frame, points[0], 0);
    // The length of this product is the sine of the angle between the normals, so either sign of
    // the normal passes.
    EXPECT_LT(length(cross(z, plane.z)), 2 * kNoise);
    expectNear(cross(x, y), z, 1e-14);
    EXPECT_NEAR(length(x), 1, 1e-14);
  }
}

TEST(dglPlaneFit, KnowsWhatIsNoPlane) {
  const double level[4][3] = {{1, 2, 5}, {3, 2, 5}, {3, 4, 5}, {1, 4, 5}};
  const double upright[4][3] = {{7, 0, 0}, {7, 1, 0}, {7, 1, 2}, {7, 0, 2}};
  // Multiples 0, 1, 2 and 7 of one step, which are collinear only up to rounding.
  const double straight[4][3] = {{0, 0, 0}, {0.1, 0.2, 0.3}, {0.2, 0.4, 0.6}, {0.7, 1.4, 2.1}};
  double frame[12];
  ASSERT_EQ(dglPlaneLeastSquares(level, 4, frame), 0);
  EXPECT_EQ(std::vector<double>(frame, frame + 12),
            std::vector<double>({1, 2, 5, 1, 0, 0, 0, 1, 0, 0, 0, 1}));
  ASSERT_EQ(dglPlaneLeastSquares(upright, 4, frame), 0);
  expectNear(frame + 9, {1, 0, 0}, 1e-15);
  EXPECT_EQ(dglPlaneLeastSquares(straight, 4, frame), -1);
  EXPECT_EQ(dglPlaneLeastSquares(level, 2, frame), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 9008);
}
