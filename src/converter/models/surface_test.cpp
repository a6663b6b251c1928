// Compares converted surfaces with the formulas of the host's surfaces.
#include "converter/models/surface.h"

#include <functional>
#include <numbers>

#include "converter/client/host_data.h"
#include "converter/models/test_convert.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dmd/vector.h"

using testing::HasSubstr;

namespace {

// Converts surfaces and compares points of the result with points known from elsewhere. The first
// tests fill the host's records by hand and check them against formulas written here, or check
// that bad records are refused with a message. The last test loads a model and takes the expected
// points from the host itself. In both ways a parameter pair passes through dtarnMapParameters
// before the kernel evaluates it, because the kernel may parametrise the surface differently. The
// mapping therefore has to come from the same conversion as the surface.
constexpr double kPi = std::numbers::pi;

void set(double out[3], const dmdVector& v) { v.store(out); }

// In the formulas below, the curve's parameter is 0 at `end1` and 1 at `end2`.
ZemCurvedata line(const dmdVector& end1, const dmdVector& end2) {
  ZemCurvedata curve = {};
  curve.type = ZEM_CURVE_LINE;
  set(curve.line.end1, end1);
  set(curve.line.end2, end2);
  return curve;
}

// The point at angle a is centre + radius * (cos(a) * x + sin(a) * y), with angles in radians.
// Parameters 0 to 1 run from `start` to `end`. `start` may be the greater one, and then the arc
// runs backwards.
ZemCurvedata arc(const dmdVector& centre, const dmdVector& x, const dmdVector& y, double radius,
                 double start, double end) {
  ZemCurvedata curve = {};
  curve.type = ZEM_CURVE_ARC;
  set(curve.arc.origin, centre);
  set(curve.arc.vector1, x);
  set(curve.arc.vector2, y);
  curve.arc.radius = radius;
  curve.arc.startAngle = start;
  curve.arc.endAngle = end;
  return curve;
}

// Describes a surface in a rotated and moved frame. In a left-handed frame the z axis is reversed.
ZemSurfacedata surface(int type, const double (&range)[4], bool isLeftHanded) {
  // Fields that aren't set here stay zero. The axes e1 and e2 are perpendicular unit vectors (0.36
  // + 0.64 = 1) whose cross product is (0, 0, 1), so an e3 of (0, 0, -1) makes the frame
  // left-handed.
  ZemSurfacedata data = {};
  data.type = type;
  data.uvMin[0] = range[0];
  data.uvMax[0] = range[1];
  data.uvMin[1] = range[2];
  data.uvMax[1] = range[3];
  data.orientation = 1;
  set(data.frame.e1, {0.6, 0.8, 0});
  set(data.frame.e2, {-0.8, 0.6, 0});
  set(data.frame.e3, {0, 0, isLeftHanded ? -1.0 : 1.0});
  set(data.frame.origin, {10, 20, 30});
  return data;
}

// Takes a point from the surface's own coordinates to those of the model. For example, (1, 2, 3)
// becomes (10 + 0.6 - 1.6, 20 + 0.8 + 1.2, 33) = (9, 22, 33), or (9, 22, 27) in the left-handed
// frame.
dmdVector inFrame(const ZemSurfacedata& data, const dmdVector& p) {
  return dmdVector(data.frame.origin) + p.x * dmdVector(data.frame.e1) +
         p.y * dmdVector(data.frame.e2) + p.z * dmdVector(data.frame.e3);
}

// Supplies what a conversion needs besides the record: a job and a handle of a real surface. The
// handle belongs to the one face of the wedge model and has nothing to do with the shape under
// test, so results must come from the record alone. `part_` keeps the model loaded while the
// handle is in use.
class Surfaces : public ConvertTest {
 protected:
  Surfaces() {
    part_->useTarnEdge = 0;
    const auto note = [](ZemSurface surface, int, void* data) {
      *static_cast<ZemSurface*>(data) = surface;
      return 0;
    };
    ZemSolidSurfaceVisit(part_->model->model, note, nullptr, &host_);
    // Both functions fail until the test ends. A record that the converter can't use directly thus
    // ends in an error instead of being replaced by the wedge's own surface.
    fail("ZemSurfaceNeedsreparamGet", ZEM_TK_GENERAL_ERROR);
    fail("ZemSurfaceToNURBS", ZEM_TK_GENERAL_ERROR);
  }

  // Overwrites `mapping_`, so pointAt() fits only the surface that was converted last.
  dglSurface* convert(const ZemSurfacedata& data) {
    return dtarnConvertSurface(part_.job, host_, &data, &mapping_);
  }
  dmdVector pointAt(const dglSurface* surface, double u, double v) const {
    const double uv[2] = {u, v};
    // The point starts as NaN. If the kernel writes no result, comparisons with it are false and
    // the test fails, rather than passing on leftover numbers.
    double mapped[2], point[3] = {NAN, NAN, NAN};
    dtarnMapParameters(host_, mapping_, uv, mapped);
    dglSurfaceGetPoint(surface, mapped, point);
    return point;
  }

  const PartJob part_;
  ZemSurface host_ = nullptr;
  dtarnMapping mapping_;
};

// Runs nine shapes in two frames with two orientations, which makes 36 conversions. Each is
// checked at 25 points, for its outward side and for the upper ends of its range.
TEST_F(Surfaces, HaveTheHostsPointsAndSides) {
  const double angle = 0.4;
  const struct {
    const char* name;
    int type;
    double range[4];
    std::vector<double> values;
    std::vector<ZemCurvedata> curves;
    std::function<dmdVector(double u, double v)> point;
  } cases[] = {
      {"plane",
       ZEM_SURFACE_PLANE,
       {-1, 2, 0, 3},
       {},
       {},
       [](double u, double v) { return dmdVector(u, v, 0); }},
      {"cylinder",
       ZEM_SURFACE_CYLINDER,
       {0, kPi, -2, 3},
       {2},
       {},
       [](double u, double v) { return dmdVector(2 * cos(u), 2 * sin(u), v); }},
      {"cone",
       ZEM_SURFACE_CONE,
       {1, 3, 0, 3},
       {angle},
       {},
       [=](double u, double v) {
         // v is the height above the apex, and the radius is v * tan(0.4), about 1.27 at v = 3.
         // The range begins at v = 0, so the apex itself is tested, where all u give the same
         // point.
         return dmdVector(v * tan(angle) * cos(u), v * tan(angle) * sin(u), v);
       }},
      {"torus",
       ZEM_SURFACE_TORUS,
       {0, 2, 1, 4},
       {5, 2},
       {},
       [](double u, double v) {
         // The distance from the axis is the major radius 5 plus the share of the minor radius 2:
         // about 6.08 at v = 1, and 3 at v = pi.
         const double r = 5 + 2 * cos(v);
         return dmdVector(r * cos(u), r * sin(u), 2 * sin(v));
       }},
      {"sphere",
       ZEM_SURFACE_TORUS,
       {0, kPi, -kPi / 2, kPi / 2},
       {0, 3},
       {},
       [](double u, double v) {
         // A sphere is described as a torus whose major radius is 0. The range of v includes both
         // poles, where u has no effect.
         return dmdVector(3 * cos(v) * cos(u), 3 * cos(v) * sin(u), 3 * sin(v));
       }},
      {"ruled",
       ZEM_SURFACE_RULED,
       {0, 1, 0, 1},
       {},
       {line({0, 0, 0}, {4, 0, 0}), arc({0, 0, 5}, {1, 0, 0}, {0, 1, 0}, 2, 0, kPi / 2)},
       [](double u, double v) {
         // Points with the same u on both curves are joined by straight lines. At u = v = 0.5 the
         // point lies halfway between (2, 0, 0) and (1.41, 1.41, 5), at about (1.71, 0.71, 2.5).
         const double a = u * kPi / 2;
         return (1 - v) * dmdVector(4 * u, 0, 0) + v * dmdVector(2 * cos(a), 2 * sin(a), 5);
       }},
      {"revolved line",
       ZEM_SURFACE_REVOLVED,
       {0, 2, 0, 1},
       {},
       {line({1, 0, 0}, {3, 0, 5})},
       [](double u, double v) {
         // u is the angle of rotation and v the parameter of the line, whose distance from the
         // axis grows from 1 to 3.
         const double r = 1 + 2 * v;
         return dmdVector(r * cos(u), r * sin(u), 5 * v);
       }},
      {"revolved arc",
       ZEM_SURFACE_REVOLVED,
       {0, 2, 0.25, 1},
       {},
       {arc({6, 0, 0}, {1, 0, 0}, {0, 0, 1}, 2, 0.5, 2.5)},
       [](double u, double v) {
         // The arc's angle is 0.5 + 2 * v. As v begins at 0.25, the face covers only the angles
         // from 1 to 2.5.
         const double r = 6 + 2 * cos(0.5 + 2 * v);
         return dmdVector(r * cos(u), r * sin(u), 2 * sin(0.5 + 2 * v));
       }},
      {"extruded arc",
       ZEM_SURFACE_TABULATED_CYLINDER,
       {0, 1, -1, 4},
       {},
       {arc({1, 1, 0}, {1, 0, 0}, {0, 1, 0}, 3, 2, 0.5)},
       [](double u, double v) {
         // Here u belongs to the curve and v is the distance along the z axis. The arc runs
         // backwards, from angle 2 at u = 0 to 0.5 at u = 1.
         return dmdVector(1 + 3 * cos(2 - 1.5 * u), 1 + 3 * sin(2 - 1.5 * u), v);
       }},
  };
  for (const auto& c : cases) {
    for (const bool isLeftHanded : {false, true}) {
      for (const int orientation : {1, -1}) {
        SCOPED_TRACE(std::string(c.name) + (isLeftHanded ? ", left-handed" : "") +
                     (orientation < 0 ? ", reversed" : ""));
        ZemSurfacedata data = surface(c.type, c.range, isLeftHanded);
        std::copy(c.values.begin(), c.values.end(), data.frame.values);
        std::copy(c.curves.begin(), c.curves.end(), data.frame.curves);
        data.orientation = orientation;
        dglSurface* converted = convert(data);
        ASSERT_TRUE(converted);
        const double step = 1e-4;
        for (int i = 0; i <= 4; i++) {
          for (int j = 0; j <= 4; j++) {
            // Five values that include both ends of the range. For the plane, u is -1, -0.25, 0.5,
            // 1.25 and 2.
            const double u = c.range[0] + i * (c.range[1] - c.range[0]) / 4;
            const double v = c.range[2] + j * (c.range[3] - c.range[2]) / 4;
            // The formula is placed in the same frame as the record, so the expected side below
            // also takes the frame's handedness into account.
            const auto at = [&](double u, double v) { return inFrame(data, c.point(u, v)); };
            EXPECT_LT(length(pointAt(converted, u, v) - at(u, v)), 1e-12 * 100) << u << " " << v;
            // The side is checked only in the middle. At the apex or a pole the derivative by u
            // vanishes and there is no cross product to compare with.
            if (i != 2 || j != 2) continue;
            // The outward normal is the cross product of the derivatives by u and by v.
            const dmdVector side = cross(at(u + step, v) - at(u, v), at(u, v + step) - at(u, v));
            double mapped[2], normal[3];
            const double uv[2] = {u, v};
            dtarnMapParameters(host_, mapping_, uv, mapped);
            ASSERT_EQ(dglSurfaceGetNormal(converted, mapped, normal), 0);
            // Only signs count here, so the differences needn't be divided by `step`. Each of the
            // two flags can turn the outward side round. With orientation -1 and a forward
            // surface, for example, the kernel's normal must point against `side`.
            EXPECT_GT(orientation * (dglSurfaceIsForward(converted) ? 1 : -1) * dot(side, normal),
                      0);
          }
        }
        double rangeU[2], rangeV[2];
        dglSurfaceGetRange(converted, rangeU, rangeV);
        const double corner[2] = {c.range[1], c.range[3]};
        double mapped[2];
        // The face's upper corner must land on the upper ends of the kernel's range. A mapping
        // that reversed a direction or kept another scale than the range would fail here.
        dtarnMapParameters(host_, mapping_, corner, mapped);
        EXPECT_NEAR(rangeU[1], mapped[0], 1e-9);
        EXPECT_NEAR(rangeV[1], mapped[1], 1e-9);
        dglSurfaceRelease(converted);
      }
    }
  }
}

// A quarter of a cylinder of radius 2 and height 5.
struct QuarterCylinder {
  // Knot counts must equal points + degree + 1 in each direction: 3 + 2 + 1 = 6 for u and 2 + 1 +
  // 1 = 4 for v.
  double knotsU[6] = {0, 0, 0, 1, 1, 1}, knotsV[4] = {0, 0, 1, 1};
  // The weights and points are ordered with v running fastest, so each weight appears twice. The
  // middle weight, cos(45 degrees), is what turns the parabola into a circle.
  double weights[6] = {1, 1, sqrt(0.5), sqrt(0.5), 1, 1};
  ZemPoint3d points[6] = {{2, 0, 0}, {2, 0, 5}, {2, 2, 0}, {2, 2, 5}, {0, 2, 0}, {0, 2, 5}};
  ZemSurfacedata data = {};

  QuarterCylinder() {
    data.type = ZEM_SURFACE_NURBS;
    // The face is smaller than the surface, whose knots run from 0 to 1. This shows whether the
    // limits are taken from the face or from the knots.
    data.uvMin[0] = data.uvMin[1] = 0.2;
    data.uvMax[0] = data.uvMax[1] = 0.8;
    data.nurbs.uDegree = 2;
    data.nurbs.vDegree = 1;
    // These pointers lead into this same object. A copy of the struct would still refer to the
    // arrays of the original, so pass it by pointer.
    data.nurbs.uKnots = knotsU;
    data.nurbs.vKnots = knotsV;
    data.nurbs.weights = weights;
    data.nurbs.points = points;
    data.nurbs.uKnotCount = 6;
    data.nurbs.vKnotCount = 4;
    data.nurbs.pointCount = 6;
  }
};

TEST_F(Surfaces, TakeWeightsAndTheRangeOfTheFace) {
  const QuarterCylinder quarter;
  dglSurface* converted = convert(quarter.data);
  ASSERT_TRUE(converted);
  for (const double u : {0.2, 0.3, 0.8}) {
    const dmdVector point = pointAt(converted, u, 0.5);
    // If the weights were ignored, the distance at u = 0.3 would be about 2.09 instead of 2.
    EXPECT_NEAR(std::hypot(point.x, point.y), 2, 1e-14);
    EXPECT_NEAR(point.z, 2.5, 1e-14);
  }
  EXPECT_EQ(converted->rangeU[0], 0.2);
  EXPECT_EQ(converted->rangeV[1], 0.8);
  dglSurfaceRelease(converted);
}

TEST_F(Surfaces, AreRefusedWhenTheirDataIsWrong) {
  // Each change spoils one thing in a valid record. Five points can't fill the grid of 3 by 2, and
  // 1.1 lies beyond the last knot, 1. In that last case the converter turns to ZemSurfaceToNURBS,
  // which the fixture makes fail.
  const struct {
    const char* name;
    std::function<void(QuarterCylinder*)> change;
    const char* message;
  } cases[] = {
      {"no number", [](QuarterCylinder* q) { q->points[3][1] = NAN; }, "Bad Vertex data"},
      {"too few points", [](QuarterCylinder* q) { q->data.nurbs.pointCount = 5; },
       "failed to convert Surface"},
      {"degree", [](QuarterCylinder* q) { q->data.nurbs.uDegree = -3; },
       "failed to convert Surface"},
      {"no knots", [](QuarterCylinder* q) { q->data.nurbs.vKnots = nullptr; },
       "failed to convert Surface"},
      {"empty range", [](QuarterCylinder* q) { q->data.uvMax[0] = 0.2; }, "an empty range"},
      {"beyond its knots", [](QuarterCylinder* q) { q->data.uvMax[1] = 1.1; },
       "ZemSurfaceToNURBS failed"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // A new record for each case keeps the changes from adding up.
    QuarterCylinder quarter;
    c.change(&quarter);
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    // This check doesn't end the test, so the captured output is collected even if a surface is
    // returned.
    EXPECT_FALSE(convert(quarter.data));
    EXPECT_THAT(testing::internal::GetCapturedStdout() + testing::internal::GetCapturedStderr(),
                HasSubstr(c.message));
  }
}

// Unlike Surfaces, this fixture leaves the host's functions working, since two of the three
// variants of each surface depend on them.
class SurfacesOfModels : public ConvertTest {};

// Tests every kind of surface of a model file, including generating curves that run backwards or
// whose normal points down. Each surface is requested in its own form, as a NURB surface, and with
// parameters that only the host can convert.
TEST_F(SurfacesOfModels, AgreeWithTheHostsOwnPoints) {
  constexpr char kArc[] =
      R"({"arc": [[9, 0], 3, -60, 200], "axes": [[1, 0, 0], [0, 0, 1], [0, -1, 0]]})";
  // Each text begins inside the "surface" object and closes it itself. The loop below puts the id
  // and the opening brace before it, and the position and axes after it.
  const std::string forms[] = {
      R"("plane": true}, "range": [-3, 4, 1, 2])",
      R"("cylinder": 5}, "range": [30, 330, -2, 9])",
      R"("cone": 25}, "range": [-100, 100, 2, 9])",
      R"("torus": [9, 2]}, "range": [10, 200, -170, 100])",
      R"("sphere": 6}, "range": [-90, 200, -90, 90])",
      R"("ruled": [{"line": [[0, 0, 0], [5, 0, 0]]}, {"arc": [[0, 9], 3, 200, 10]}]}, "range": [0, 1, 0.2, 1])",
      R"("ruled": [{"line": [[0, 0, 0], [5, 0, 1]]}, {"ellipse": [[0, 9], 3, 5, 20, 90]}]}, "range": [0, 1, 0, 1])",
      std::string(R"("revolved": )") + kArc + R"(}, "range": [20, 300, 0.1, 0.9])",
      R"("revolved": {"line": [[3, 1, 0], [8, 0, 4]]}}, "range": [20, 300, 0, 0.5])",
      R"("revolved": {"through": [[3, 0, 0], [5, 0, 2], [4, 0, 6]]}}, "range": [0, 90, 0, 1])",
      R"("revolved": {"ellipse": [[9, 0], 3, 2, 0, 180], "axes": [[1, 0, 0], [0, 0, 1], [0, -1, 0]]}},
         "range": [0, 90, 0, 1])",
      R"("extruded": {"arc": [[1, 2], 4, 30, 290]}}, "range": [0.1, 0.8, -3, 5])",
      R"("extruded": {"arc": [[1, 2], 4, 290, 30]}}, "range": [0.1, 0.8, -3, 5])",
      R"("extruded": {"arc": [[1, 2], 4, 30, 290], "axes": [[1, 0, 0], [0, -1, 0], [0, 0, -1]]}},
         "range": [0.1, 0.8, -3, 5])",
      R"("extruded": {"ellipse": [[1, 2], 4, 2, 30, 290], "axes": [[1, 0, 0], [0, -1, 0], [0, 0, -1]]}},
         "range": [0.1, 0.8, -3, 5])",
      R"("extruded": {"circle": [[1, 2], 4]}}, "range": [0.1, 0.4, -3, 5])",
      R"("extruded": {"spline": {"degree": 2, "knots": [0, 0, 0, 2, 3, 3, 3],
          "points": [[0, 0, 0], [3, 1, 0], [4, 5, 0], [9, 5, 0]], "weights": [1, 2, 1, 0.5]}}},
         "range": [0.5, 2.5, 0, 1])",
      R"("nurbs": {"degrees": [1, 2], "knots": [[0, 0, 1, 2, 2], [5, 5, 5, 7, 7, 7]],
          "points": [[[0, 0, 0], [0, 4, 1], [0, 9, 0]], [[3, 0, 0], [3, 4, 2], [3, 9, 0]],
                     [[7, 0, 1], [7, 4, 0], [7, 9, 3]]],
          "weights": [[1, 2, 1], [1, 1, 3], [2, 1, 1]]}}, "range": [0.5, 1.5, 5, 6.5])"};
  std::string faces;
  int id = 0;
  for (const std::string& form : forms) {
    for (const auto& [kind, shift] :
         {std::pair{"", ""}, {R"("type": 46, )", ""}, {"", R"(, "shift": [0.1, -0.2])"}}) {
      faces += std::string(id ? "," : "") + R"({"id": )" + std::to_string(id + 1) +
               R"(, "surface": {)" + kind + form +
               R"(, "at": [3, -2, 7], "axes": [[0.6, 0.8, 0], [-0.8, 0.6, 0], [0, 0, 1]])" + shift +
               "}";
      id++;
    }
  }
  for (const int useTarnEdge : {0, 1}) {
    PartJob part(R"({"units": "mm", "faces": [)" + faces + "]}");
    part->useTarnEdge = useTarnEdge;
    for (int i = 1; i <= id; i++) {
      // Ids begin at 1 and each form has three faces in a row, so faces 4 to 6 belong to the form
      // with index 1.
      SCOPED_TRACE(forms[(i - 1) / 3] + (useTarnEdge ? ", edges of the host" : ""));
      ZemSurface surface = nullptr;
      ASSERT_EQ(ZemSurfaceInit(part->model->model, i, &surface), 0);
      dtarnHostData<ZemGeomitemdata> data;
      ASSERT_EQ(ZemSurfaceDataGet(surface, &data.record), 0);
      // `record` refers to memory held by `data`, which must therefore outlive its use.
      const ZemSurfacedata& record = *data.record->surface;
      dtarnMapping mapping;
      dglSurface* converted = dtarnConvertSurface(part.job, surface, &record, &mapping);
      ASSERT_TRUE(converted);
      double worst = 0;
      for (int j = 0; j < 25; j++) {
        // Splits j into a column and a row of a 5 by 5 grid: j = 7 gives u = 0.5 and v = 0.25.
        const double u = (j % 5) / 4.0, v = (j / 5) / 4.0;
        const double uv[2] = {std::lerp(record.uvMin[0], record.uvMax[0], u),
                              std::lerp(record.uvMin[1], record.uvMax[1], v)};
        double mapped[2], expected[3], point[3] = {NAN, NAN, NAN};
        // The host gets its own parameters, and the kernel gets the mapped ones.
        ASSERT_EQ(ZemSurfaceXyzdataEval(surface, uv, expected), 0);
        dtarnMapParameters(surface, mapping, uv, mapped);
        dglSurfaceGetPoint(converted, mapped, point);
        const double away = length(dmdVector(point) - expected);
        worst = away <= worst ? worst : away;
      }
      EXPECT_LT(worst, 1e-6) << "surface " << i;
      dglSurfaceRelease(converted);
    }
  }
}

}  // namespace
