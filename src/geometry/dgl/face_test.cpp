/*
 * Checks against hand-worked numbers how a face gets its plane and its parameter ranges, how a
 * default loop runs, how a curve becomes a polyline and what a dump prints. The faces come from
 * faceOf, and Face deletes them when the scope ends. Tables hold the cases, and SCOPED_TRACE names
 * the one that fails. The last error code lives outside the objects and outlasts a case, so a test
 * that expects zero has to clear it first.
 */
#include "geometry/dgl/face.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "foundation/dpg/error.h"
#include "geometry/dgl/dump.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/test_shapes.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/vertex.h"

using testing::ElementsAre;

namespace {

// Sends the end of a Face through dglFaceDelete, also when an ASSERT leaves the test early.
struct DeleteFace {
  void operator()(dglFace* face) const { dglFaceDelete(face); }
};
using Face = std::unique_ptr<dglFace, DeleteFace>;

// A face with a loop of the given curves in space, every second one used against its sense.
Face faceOf(dglSurface* surface, std::initializer_list<dglCurve*> curves) {
  Face face(dglFaceCreate());
  dglFaceSetSurface(face.get(), surface);
  dglLoop* loop = dglLoopCreate();
  uint8_t sense = 1;
  for (dglCurve* curve : curves) {
    dglLoopAddEdge(loop, dglEdgeCreate(dglMSCurveCreate(curve), sense, nullptr));
    sense = !sense;
  }
  // The loop is added even for an empty list: faceOf(surface, {}) has one loop without edges. Its
  // type stays as dglLoopCreate left it, which the dump prints as unknown.
  dglFaceAddLoop(face.get(), loop);
  return face;
}

dglSurface* framelessPlane() { return dglSurfaceCreatePlane(nullptr, nullptr, nullptr, nullptr); }

}  // namespace

TEST(dglFace, APlaneTakesItsFrameFromAPolygon) {
  const double square[5][3] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 0}};
  // These points lie on one line, so no normal can be found: the fit returns -1 and the plane must
  // stay frameless.
  const double straight[4][3] = {{0, 0, 0}, {1, 1, 1}, {2, 2, 2}, {0, 0, 0}};
  const ExactSurface plane(framelessPlane());
  EXPECT_EQ(dglPlaneFitPolygon(plane.get(), 4, straight), -1);
  EXPECT_NE(plane->flags & DGL_SURFACE_FRAMELESS, 0u);
  EXPECT_EQ(dglPlaneFitPolygon(plane.get(), 5, square), 0);
  const auto* frame = static_cast<const dglSurfaceFrame*>(plane->data);
  EXPECT_THAT(frame->point, ElementsAre(0, 0, 0));
  // The axes in the plane aren't unit vectors. X is the diagonal from the first corner to the
  // third, and Y is Z x X = (0, 0, 1) x (1, 1, 0) = (-1, 1, 0).
  EXPECT_THAT(frame->axisX, ElementsAre(1, 1, 0));
  EXPECT_THAT(frame->axisY, ElementsAre(testing::DoubleEq(-1), testing::DoubleEq(1), 0));
  EXPECT_THAT(frame->axisZ, ElementsAre(0, 0, 1));
  EXPECT_EQ(plane->flags & DGL_SURFACE_FRAMELESS, 0u);
}

// The normal is on the side from which the loop runs counter-clockwise.
TEST(dglFace, APlaneIsRecoveredFromItsBoundary) {
  // The normal is x x kY. The arc starts at centre + 2x = (2.2, 2, 4.6) and ends at centre - 2x =
  // (-0.2, 2, 1.4). The straight line is given from that same start to that same end, because
  // faceOf uses the second curve backwards, which closes the half disc.
  const double centre[3] = {1, 2, 3}, x[3] = {0.6, 0, 0.8}, normal[3] = {-0.8, 0, 0.6};
  const struct {
    const char* name;
    Face face;
    int status;
  } cases[] = {
      {"half disc",
       faceOf(framelessPlane(), {trimmed(dglCurveCreateCircle(centre, x, kY, nullptr, 2), 0, kPi),
                                 line({2.2, 2, 4.6}, {-0.2, 2, 1.4})}),
       0},
      {"circle", faceOf(framelessPlane(), {dglCurveCreateCircle(centre, x, kY, nullptr, 2)}), 0},
      {"line there and back",
       faceOf(framelessPlane(), {line({0, 0, 0}, {1, 0, 0}), line({0, 0, 0}, {1, 0, 0})}), -1},
  };
  for (const double height : {kNoLimit, 0.01}) {
    const dglSettings limits = makeLimits(height, 0.5, -1);
    for (const auto& c : cases) {
      SCOPED_TRACE(c.name);
      // The faces serve both heights. Without the flag, the second pass could find the frame that
      // the first one had fitted.
      c.face->surface->flags |= DGL_SURFACE_FRAMELESS;
      ASSERT_EQ(dglFaceFitPlane(c.face.get(), limits), c.status);
      if (c.status == 0) {
        expectNear(static_cast<dglSurfaceFrame*>(c.face->surface->data)->axisZ, normal, 1e-12);
      }
    }
  }
  // This is the line there and back, which surrounds nothing; the check must refuse it as the fit
  // did.
  EXPECT_EQ(dglFaceCheck(cases[2].face.get(), {}), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 9063);
}

TEST(dglFace, TheSurfaceTakesTheRangesOfItsOuterLoops) {
  double parameters[5];
  // The curve passes through these points and is highest at the middle one, so v ends at 0.9.
  const double arch[5][3] = {{1, 0.1, 0}, {2, 0.6, 0}, {3, 0.9, 0}, {4, 0.6, 0}, {5, 0.1, 0}};
  const struct {
    const char* name;
    dglCurve* curve;
    double u[2], v[2];
  } cases[] = {
      {"circle", dglCurveCreateCircle(kX, kX, kY, kZ, 0.5), {0.5, 1.5}, {-0.5, 0.5}},
      {"circle that starts behind its top",
       [] {
         // The start lies at about 106 degrees, so the top at 90 degrees is reached only near the
         // end of the turn, after about 344 degrees. The ranges must be those of the plain circle.
         const double x[3] = {-0.28, 0.96, 0}, y[3] = {-0.96, -0.28, 0};
         return dglCurveCreateCircle(kX, x, y, kZ, 0.5);
       }(),
       {0.5, 1.5},
       {-0.5, 0.5}},
      {"turned ellipse",
       [] {
         // Along the curve u = 0.6 cos t - 0.4 sin t and v = 0.8 cos t + 0.3 sin t. The greatest
         // value of a cos t + b sin t is hypot(a, b), here about 0.721 and 0.854.
         const double x[3] = {0.6, 0.8, 0}, y[3] = {-0.8, 0.6, 0};
         return dglCurveCreateEllipse(kOrigin, x, y, kZ, 1, 0.5);
       }(),
       {-std::hypot(0.6, 0.4), std::hypot(0.6, 0.4)},
       {-std::hypot(0.8, 0.3), std::hypot(0.8, 0.3)}},
      {"line", line({1, 0.25, 0}, {3, 0.75, 0}), {1, 3}, {0.25, 0.75}},
      // The control points rise above the curve itself.
      {"nurb",
       dglCurveCreateNurb(dnrbCurveCreateFromPoints(4, 5, arch, parameters)),
       {1, 5},
       {0.1, 0.9}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Face face = faceOf(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1), {});
    EXPECT_EQ(dglFaceSetSurfacePSRange(face.get(), kNoLimit), 0);  // nothing to do
    EXPECT_EQ(face->surface->flags & DGL_SURFACE_FITTED, 0u);
    for (const dglLoopType type : {DGL_LOOP_OUTER, DGL_LOOP_INNER}) {
      dglLoop* loop = dglLoopCreate();
      loop->type = type;
      // The inner line reaches from -50 to 50, far beyond the curves of the table, so the ranges
      // below would show it if inner loops counted.
      dglCurve* curve = type == DGL_LOOP_OUTER ? c.curve : line({-50, -50, 0}, {50, 50, 0});
      dglLoopAddEdge(loop, dglEdgeCreate(nullptr, 1, curve));
      dglFaceAddLoop(face.get(), loop);
    }
    EXPECT_EQ(dglFaceSetSurfacePSRange(face.get(), kNoLimit), 0);
    EXPECT_NE(face->surface->flags & DGL_SURFACE_FITTED, 0u);
    for (int i = 0; i < 2; i++) {
      EXPECT_NEAR(face->surface->rangeU[i], c.u[i], 1e-9);
      EXPECT_NEAR(face->surface->rangeV[i], c.v[i], 1e-9);
    }
  }
  // This edge has a curve in space but none in the parameters, so there is nothing to take a range
  // from.
  const Face face =
      faceOf(dglSurfaceCreateCylinder(kOrigin, kX, kY, kZ, 1, 1), {line({0, 0, 0}, {1, 0, 0})});
  EXPECT_EQ(dglFaceSetSurfacePSRange(face.get(), kNoLimit), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 9028);
}

TEST(dglFace, RangesOnASharedSurfaceAreTheFacesOwn) {
  dglSurface* shared = dglSurfaceCreatePlane(kOrigin, kX, kY, kZ);
  Face faces[2];
  for (int i = 0; i < 2; i++) {
    faces[i] = faceOf(shared, {});
    dglLoop* loop = dglLoopCreate();
    dglLoopAddEdge(loop, dglEdgeCreate(nullptr, 1, line({5.0 * i, 0, 0}, {5.0 * i + 1, 2, 0})));
    dglFaceAddLoop(faces[i].get(), loop);
  }
  // Both calls come before the checks: if the faces still wrote to one surface, the first would
  // now show 5 to 6 instead of 0 to 1.
  for (const Face& face : faces) EXPECT_EQ(dglFaceSetSurfacePSRange(face.get(), kNoLimit), 0);
  for (int i = 0; i < 2; i++) {
    EXPECT_THAT(faces[i]->surface->rangeU, ElementsAre(5 * i, 5 * i + 1));
    EXPECT_THAT(faces[i]->surface->rangeV, ElementsAre(0, 2));
  }
}

TEST(dglLoop, TheRectangleRunsWithTheSurface) {
  for (const bool isForward : {true, false}) {
    SCOPED_TRACE(isForward);
    const Face face = faceOf(dglSurfaceCreateSphere(kOrigin, kX, kY, kZ, 1), {});
    if (!isForward) dglSurfaceFlipSense(face->surface);
    for (const bool isDefault : {false, true}) {
      dglLoop* loop = dglLoopCreate();
      ASSERT_EQ(isDefault ? dglLoopBuildDefault(face.get(), loop, kNoLimit)
                          : dglLoopCreateFromRange(face.get(), loop),
                0);
      double area = 0;
      int poles = 0;
      for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
        // After the last edge comes the first, so the check for gaps also covers the place where
        // the loop closes.
        const dglCurve* next = (edge->next ? edge->next : loop->edges)->primaryPSCurve;
        const dmdVector a = at(edge->primaryPSCurve, 0), b = at(edge->primaryPSCurve, 1);
        expectNear(at(next, 0), b, 1e-15);
        // Half the cross products add up to the signed area, positive when the loop runs
        // counter-clockwise. The rectangle is 2 pi by pi, hence 2 pi² with the sign telling the
        // direction.
        area += cross(a, b).z / 2;
        if (edge->primaryPSCurve->flags & DGL_CURVE_POLE) {
          // A pole is one point in space while u runs on, so v has to be constant along this edge.
          EXPECT_EQ(a.y, b.y);
          poles++;
        }
      }
      EXPECT_NEAR(area, isForward ? -2 * kPi * kPi : 2 * kPi * kPi, 1e-12);
      EXPECT_EQ(poles, isDefault ? 2 : 0);
      dglLoopDelete(loop);
    }
  }
}

TEST(dglMSCurve, ItsPolylineIsMadeOnce) {
  const dglSettings limits = makeLimits(0.1, 0.5, -1);
  dotOctree* octree = dotOctreeCreate();
  dglMSCurve* msCurve = dglMSCurveCreate(line({1, 2, 3}, {4, 5, 6}));
  dotLodSet* set = dglMSCurveBuildTessellation(octree, nullptr, msCurve, limits);
  ASSERT_NE(set, nullptr);
  const dotGroup* group = set->lods->groups;
  ASSERT_NE(group->polylines, nullptr);
  EXPECT_THAT(group->lines->ends[0]->coord->pos, ElementsAre(1, 2, 3));
  EXPECT_THAT(group->lines->ends[1]->coord->pos, ElementsAre(4, 5, 6));
  EXPECT_EQ(group->lines->next, nullptr);
  // The same pointer shows that the second call made nothing new.
  EXPECT_EQ(dglMSCurveBuildTessellation(octree, nullptr, msCurve, limits), set);
  dglMSCurveRelease(msCurve);

  const double tooFar[3] = {1e300, 0, 0};
  const struct {
    const char* name;
    dglCurve* curve;
    int32_t code;
  } cases[] = {
      {"point", dglCurveCreateDegenerate(kX), 0},
      {"shorter than single precision", line({1, 0, 0}, {1 + 1e-12, 0, 0}), 0},
      {"beyond single precision", dglCurveCreateLine(kX, tooFar), 9025},
      {"no curve", nullptr, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // Otherwise the 9025 of one case would still be there in the next, which expects 0.
    dpgErrorClearLast();
    msCurve = dglMSCurveCreate(c.curve);
    EXPECT_EQ(dglMSCurveBuildTessellation(octree, nullptr, msCurve, limits), nullptr);
    EXPECT_EQ(dpgErrorGetLastCode(), c.code);
    dglMSCurveRelease(msCurve);
  }
  // Releasing the first curve took its set out of the octree, and the cases without a result left
  // none behind.
  EXPECT_EQ(octree->lodSets, nullptr);
  dotOctreeDelete(octree);
}

TEST(dglDump, PrintsAFace) {
  const Face face = faceOf(dglSurfaceCreateCone(kOrigin, kX, kY, kZ, 1, 2, 1, 0.5),
                           {line({1, 0, 0}, {1.5, 0, 2})});
  dglEdgeSetPSCurve(face->loops->edges, dglCurveCreatePSList(1, &kX));
  dpgAttrListSetId(&face->attributes, "F7");
  // The dump goes to stderr, so the capture has to start before it.
  testing::internal::CaptureStderr();
  dglFaceDump(face.get(), {}, 0);
  // The raw string starts with the line break after its bracket, so the dump must begin with one
  // too. Spaces count as well. The direction is end minus start: (1.5, 0, 2) - (1, 0, 0) = (0.5,
  // 0, 2).
  EXPECT_EQ(testing::internal::GetCapturedStderr(), R"(
 face {
  resolution : 0, 0, 1.309, -1
  defaultLoop  : 0
  surface {
    type       : cone
    flags      : 0x1250 (forward)
    rangeU     : 0 to 6.283185307179586
    rangeV     : 0 to 1
    point      : 0, 0, 0
    axisX      : 1, 0, 0
    axisY      : 0, 1, 0
    axisZ      : 0, 0, 2
    scaleZ     : 1, 0.5
  }
  loop {
    type       : unknown
    coedge {
      edgeSense  : 1
      edge {
        resolution : 0, 0, 1.309, -1
        curve {
          type       : line
          flags      : 0x14 (forward)
          range      : 0 to 1
          point      : 1, 0, 0
          direction  : 0.5, 0, 2
        }
      }
      primaryPSCurve {
        type       : pslist
        flags      : 0x6 (forward)
        range      : 0 to 0
        pointCount : 1
          [0] { 1, 0, 0 }
      }
    }
  }
  attribute {
    name       : "!ksId"
    valueCount : 1
      [0] : "F7"
  }
 }
)");
}
