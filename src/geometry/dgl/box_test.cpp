/*
 * Checks the bounding boxes of curves, point lists, loops and faces. The limits run minimum x, y,
 * z, then maximum x, y, z, and the measuring calls widen a box that the caller has cleared first.
 * Exact boxes are compared with dense samples of the same curve. The other modes are compared with
 * limits worked out by hand for small shapes. Failure is expected as -1, for a face or loop with
 * nothing to measure.
 */
#include "geometry/dgl/box.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/test_shapes.h"

using testing::ElementsAre;

namespace {

// A box that starts out cleared, so that the first point or shape added sets its limits. A cleared
// box has its minimum above its maximum, which the face test uses to see that failed calls added
// nothing.
struct Box {
  double limits[6];
  Box() { dglBoxClear(limits); }
};

bool contains(const double box[6], const dmdVector& p, double margin) {
  return p.x >= box[0] - margin && p.y >= box[1] - margin && p.z >= box[2] - margin &&
         p.x <= box[3] + margin && p.y <= box[4] + margin && p.z <= box[5] + margin;
}

}  // namespace

TEST(dglBox, ExactBoxesHoldTheWholeCurve) {
  for (const auto& [name, curve] : allCurves()) {
    SCOPED_TRACE(name);
    Box exact, samples;
    ASSERT_EQ(dglCurveGetBoundingBox(curve.get(), DGL_BOX_EXACT, exact.limits), 0);
    // The loop takes 1001 points, both ends included. The margin of 1e-12 only absorbs rounding.
    for (int i = 0; i <= 1000; i++) {
      const double t = curve->range[0] + i * (curve->range[1] - curve->range[0]) / 1000;
      EXPECT_TRUE(contains(exact.limits, at(curve.get(), t), 1e-12)) << t;
      double point[3];
      at(curve.get(), t).store(point);
      dglBoxAddPoint(samples.limits, point);
    }
    // Only circles and ellipses are also checked for tightness. With 1000 steps on a full circle,
    // a sample lies within half a step (0.00314) of an extreme point, so the sampled box falls
    // short by about 5e-6 times the radius, well below 1e-4.
    const bool isConic = curve->type == DGL_CURVE_CIRCLE || curve->type == DGL_CURVE_ELLIPSE;
    for (int k = 0; isConic && k < 6; k++) EXPECT_NEAR(exact.limits[k], samples.limits[k], 1e-4);
  }
}

TEST(dglBox, TheModeSaysHowMuchIsMeasured) {
  // The upper half of a circle of radius 2 runs from (2, 0) through (0, 2) to (-2, 0).
  // DGL_BOX_MIDDLE sees just (0, 2). DGL_BOX_ENDS must include the middle as well, or its maximum
  // y would be 0 instead of 2.
  const ExactCurve half(trimmed(dglCurveCreateCircle(kOrigin, kX, kY, kZ, 2), 0, kPi));
  const struct {
    uint32_t mode;
    double minX, minY, maxX, maxY;
  } cases[] = {
      {DGL_BOX_MIDDLE, 0, 2, 0, 2},  {DGL_BOX_ENDS, -2, 0, 2, 2},  {DGL_BOX_QUARTERS, -2, 0, 2, 2},
      {DGL_BOX_CONICS, -2, 0, 2, 2}, {DGL_BOX_EXACT, -2, 0, 2, 2},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.mode);
    Box box;
    EXPECT_EQ(dglCurveGetBoundingBox(half.get(), c.mode, box.limits), 0);
    EXPECT_NEAR(box.limits[0], c.minX, 1e-14);
    EXPECT_NEAR(box.limits[1], c.minY, 1e-14);
    EXPECT_NEAR(box.limits[3], c.maxX, 1e-14);
    EXPECT_NEAR(box.limits[4], c.maxY, 1e-14);
  }
  // The box of a trimmed point list holds the vertices around its range.
  const double points[4][3] = {{0, 0, 0}, {1, 5, 0}, {2, 0, 0}, {3, 0, 0}};
  // The range 0.5 to 1.5 touches the segments 0-1 and 1-2, so vertices 0, 1 and 2 count in full
  // and vertex 3 doesn't. The x limits are therefore 0 and 2, not 0.5 and 1.5.
  const ExactCurve list(trimmed(dglCurveCreatePolyline(4, points), 0.5, 1.5));
  Box box;
  dglBoxAddPointList(list.get(), box.limits);
  EXPECT_THAT(box.limits, ElementsAre(0, 0, 0, 2, 5, 0));
}

TEST(dglBox, FacesAreMeasuredByTheirLoopsOrTheirSurface) {
  dglFace* face = dglFaceCreate();
  Box box;
  EXPECT_EQ(dglFaceAddBox(face, DGL_BOX_ENDS, box.limits), -1);
  dglFaceSetSurface(face, dglSurfaceCreatePlane(nullptr, nullptr, nullptr, nullptr));
  EXPECT_EQ(dglFaceAddBox(face, DGL_BOX_ENDS, box.limits), -1);  // a plane without a frame
  EXPECT_GT(box.limits[0], box.limits[3]);

  dglFaceSetSurface(face, dglSurfaceCreatePlane(kOrigin, kX, kY, kZ));
  EXPECT_EQ(dglFaceAddBox(face, DGL_BOX_MIDDLE, box.limits), 0);
  EXPECT_THAT(box.limits, ElementsAre(0.5, 0.5, 0, 0.5, 0.5, 0));
  // The box isn't cleared between these two calls, so this one widens the single point (0.5, 0.5)
  // to the unit square.
  EXPECT_EQ(dglFaceAddBox(face, DGL_BOX_ENDS, box.limits), 0);
  EXPECT_THAT(box.limits, ElementsAre(0, 0, 0, 1, 1, 0));

  // Edges with a curve in space and with a parameter curve both count. A hole counts in exact boxes
  // only.
  const auto addLoop = [face](dglLoopType type, dglEdge* edge) {
    dglLoop* loop = dglLoopCreate();
    loop->type = type;
    dglLoopAddEdge(loop, edge);
    dglFaceAddLoop(face, loop);
    return loop;
  };
  // The outer edge has only a curve in space. The hole's edge has only a parameter curve, whose u
  // and v become x and y on this plane. Once the face has loops, the unit square no longer counts:
  // the minimum is 2, not 0.
  addLoop(DGL_LOOP_OUTER, dglEdgeCreate(dglMSCurveCreate(line({2, 2, 0}, {4, 3, 0})), 1, nullptr));
  dglLoop* hole = addLoop(DGL_LOOP_INNER, dglEdgeCreate(nullptr, 1, line({3, 3, 0}, {3, 9, 0})));
  Box rough, exact, empty;
  EXPECT_EQ(dglFaceAddBox(face, DGL_BOX_ENDS, rough.limits), 0);
  EXPECT_THAT(rough.limits, ElementsAre(2, 2, 0, 4, 3, 0));
  EXPECT_EQ(dglFaceAddBox(face, DGL_BOX_EXACT, exact.limits), 0);
  EXPECT_THAT(exact.limits, ElementsAre(2, 2, 0, 4, 9, 0));

  // The hole's edge now has neither kind of curve, so there is nothing to measure.
  dglEdgeSetPSCurve(hole->edges, nullptr);
  EXPECT_EQ(dglLoopAddBox(hole, DGL_BOX_EXACT, empty.limits), -1);
  dglFaceDelete(face);
}
