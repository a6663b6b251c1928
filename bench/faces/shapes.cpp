/*
 * Builds faces and solids for meshing, from plain cylinders to blocks with many holes. Most faces
 * begin as a rectangle in the parameter plane of a surface, either an analytic one placed in the
 * common frame or a B-spline over a net of poles. Holes are then added as circles in the same
 * parameter plane. The solids come from filleting and cutting boxes instead. makeShapes() gathers
 * all of this in one table, while the star, the sieve and the wave can also be built alone.
 */
#include "shapes.h"

#include <BRepAlgoAPI_Cut.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFilletAPI_MakeFillet.hxx>
#include <BRepLib.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakeCylinder.hxx>
#include <Geom2d_Circle.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <cmath>
#include <numbers>

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kPrecision = 1e-7;

const gp_Ax3 kFrame(gp_Pnt(0, 0, 0), gp_Dir(0, 0, 1), gp_Dir(1, 0, 0));

struct Circle {
  double u, v, radius;
};

// Returns the face with circular holes. The circles are given in the parameter plane of its
// surface.
TopoDS_Shape withHoles(const TopoDS_Face& face, const std::vector<Circle>& circles) {
  // The circles use the parameters of this surface, so on a curved face they are round only in the
  // parameter plane, not in space.
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  BRepBuilderAPI_MakeFace maker(face);
  for (const Circle& c : circles) {
    const gp_Ax2d axis(gp_Pnt2d(c.u, c.v), gp_Dir2d(1, 0));
    const Handle(Geom2d_Circle) circle = new Geom2d_Circle(axis, c.radius);
    const TopoDS_Edge edge = BRepBuilderAPI_MakeEdge(circle, surface, 0, 2 * kPi);
    // The edge was made from a curve in the parameter plane only. This adds its curve in space.
    BRepLib::BuildCurves3d(edge);
    const TopoDS_Wire wire = BRepBuilderAPI_MakeWire(edge);
    // The circle runs counterclockwise, as the outline of the rectangle does. A hole must run the
    // other way, or the material would lie on its wrong side.
    maker.Add(TopoDS::Wire(wire.Reversed()));
  }
  return maker.Face();
}

TopoDS_Face rectangle(const Handle(Geom_Surface) & surface, double u0, double u1, double v0,
                      double v1) {
  // The precision decides when a side counts as shrunk to a point, as at the poles of a sphere or
  // the apex of a cone.
  return BRepBuilderAPI_MakeFace(surface, u0, u1, v0, v1, kPrecision);
}

// Returns a B-spline surface over the unit square, with evenly spaced knots.
Handle(Geom_BSplineSurface) patch(const TColgp_Array2OfPnt& poles, int degree) {
  // The multiplicities must add up to poles + degree + 1. With 8 poles and degree 3 there are 6
  // knots, 0, 0.2 … 1, with multiplicities 4, 1, 1, 1, 1, 4, together 12. Both directions share
  // these knots, so the net must be square, with more poles than the degree.
  const int knots = poles.ColLength() - degree + 1;
  TColStd_Array1OfReal values(1, knots);
  TColStd_Array1OfInteger multiplicities(1, knots);
  for (int i = 1; i <= knots; i++) {
    values(i) = double(i - 1) / (knots - 1);
    multiplicities(i) = i == 1 || i == knots ? degree + 1 : 1;
  }
  return new Geom_BSplineSurface(poles, values, values, multiplicities, multiplicities, degree,
                                 degree);
}

// Returns a surface that consists of straight lines between two edges, which are far from parallel.
TopoDS_Shape makeSkewPatch() {
  TColgp_Array2OfPnt poles(1, 2, 1, 2);
  poles(1, 1) = gp_Pnt(0, 0, 0);
  poles(2, 1) = gp_Pnt(40, 0, 0);
  poles(1, 2) = gp_Pnt(5, 30, -10);
  poles(2, 2) = gp_Pnt(35, 30, 20);
  return rectangle(patch(poles, 1), 0, 1, 0, 1);
}

TopoDS_Shape makeRoundedBox() {
  const TopoDS_Shape box = BRepPrimAPI_MakeBox(40, 30, 20);
  BRepFilletAPI_MakeFillet fillet(box);
  for (TopExp_Explorer edges(box, TopAbs_EDGE); edges.More(); edges.Next()) {
    // The explorer reaches each edge twice, once from each face beside it, so this is also called
    // for edges already added. Two radii of 4 fit into the shortest side of 20.
    fillet.Add(4, TopoDS::Edge(edges.Current()));
  }
  return fillet.Shape();
}

TopoDS_Shape makeDrilledBlock() {
  TopoDS_Shape block = BRepPrimAPI_MakeBox(60, 40, 20);
  for (int i = 0; i < 6; i++) {
    // The axes stand 20 apart, and the radii grow from 3 to 8, so even the holes of 7 and 8 leave
    // 5 between them. The cylinders reach from -1 to 21, beyond both faces of the block, so no end
    // face coincides with one of the block's.
    const gp_Ax2 axis(gp_Pnt(10 + 20 * (i % 3), 10 + 20 * (i / 3), -1), gp_Dir(0, 0, 1));
    block = BRepAlgoAPI_Cut(block, BRepPrimAPI_MakeCylinder(axis, 3 + i, 22));
  }
  return block;
}

}  // namespace

TopoDS_Shape makeWave() {
  TColgp_Array2OfPnt poles(1, 8, 1, 8);
  for (int i = 0; i < 8; i++) {
    for (int j = 0; j < 8; j++) {
      poles(i + 1, j + 1) =
          gp_Pnt(10 * i, 10 * j, 8 * std::sin(1.3 * i + 0.5) * std::cos(1.1 * j + 0.3));
    }
  }
  return withHoles(rectangle(patch(poles, 3), 0, 1, 0, 1),
                   {{0.25, 0.3, 0.1}, {0.7, 0.35, 0.15}, {0.45, 0.75, 0.12}});
}

TopoDS_Shape makeStar(int corners) {
  BRepBuilderAPI_MakePolygon polygon;
  for (int i = 0; i < corners; i++) {
    const double angle = 2 * kPi * i / corners;
    // Neighbouring corners alternate by 4, on top of seven broad waves. The radius stays between
    // 36 and 60 while the angle only grows, so the outline cannot cross itself.
    const double radius = (i % 2 ? 46 : 50) + 10 * std::sin(7 * angle);
    polygon.Add(gp_Pnt(radius * std::cos(angle), radius * std::sin(angle), 0));
  }
  polygon.Close();
  return BRepBuilderAPI_MakeFace(gp_Pln(kFrame), polygon.Wire());
}

TopoDS_Shape makeSieve(int holes) {
  constexpr double kApart = 20;
  // The rows are rounded up: 10 holes give 3 columns and 4 rows, the last with one hole. At least
  // one hole is needed, since the columns are a divisor.
  const int columns = static_cast<int>(std::sqrt(holes)), rows = (holes + columns - 1) / columns;
  std::vector<Circle> circles;
  for (int i = 0; i < holes; i++) {
    circles.push_back({kApart * (i % columns + 0.5), kApart * (i / columns + 0.5), 7});
  }
  return withHoles(rectangle(new Geom_Plane(kFrame), 0, kApart * columns, 0, kApart * rows),
                   circles);
}

std::vector<BenchShape> makeShapes() {
  const Handle(Geom_Surface) cylinder = new Geom_CylindricalSurface(kFrame, 10);
  // The radius at parameter v is 10 + v * sin(-30°), which reaches 0 at v = 20, the upper limit
  // used below.
  const Handle(Geom_Surface) cone = new Geom_ConicalSurface(kFrame, -kPi / 6, 10);
  const Handle(Geom_Surface) sphere = new Geom_SphericalSurface(kFrame, 10);
  const Handle(Geom_Surface) torus = new Geom_ToroidalSurface(kFrame, 20, 5);
  return {
      {"cylinder R10 H40", rectangle(cylinder, 0, 2 * kPi, 0, 40), false},
      {"cone R10 to its apex", rectangle(cone, 0, 2 * kPi, 0, 20), false},
      {"sphere R10", rectangle(sphere, 0, 2 * kPi, -kPi / 2, kPi / 2), true},
      {"torus 20/5", rectangle(torus, 0, 2 * kPi, 0, 2 * kPi), true},
      {"sphere patch, round hole",
       withHoles(rectangle(sphere, 0, 1.5, -0.7, 0.7), {{0.75, 0, 0.4}}), false},
      {"bicubic 8x8 net, 3 holes", makeWave(), false},
      {"skew ruled patch", makeSkewPatch(), false},
      {"plane, 400 round holes", makeSieve(400), false, {0.1}},
      {"plane, 2000-point outline", makeStar(2000), false},
      {"box, all edges rounded R4", makeRoundedBox(), true},
      {"block, 6 through-holes", makeDrilledBlock(), true},
  };
}
