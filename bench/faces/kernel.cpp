// Tessellates the same shapes with this system's kernel. Their surfaces and curves are copied
// exactly.
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <GeomAPI.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <gp_Pln.hxx>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/face_check.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/test_shapes.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/surface.h"
#include "mesh/dot/octree.h"
#include "shapes.h"

namespace {

// Holds coordinates as an array, because the dgl functions take points and directions as pointers
// to double. A temporary Triple in an argument list lives until the call is over.
struct Triple {
  double at[3];

  explicit Triple(const gp_XYZ& p) : at{p.X(), p.Y(), p.Z()} {}
  operator const double*() const { return at; }
};

// Origin and axes of a curve or surface. The constructor is a template since circles have a gp_Ax2
// and elementary surfaces a gp_Ax3, which share these accessors.
struct Frame {
  Triple origin, x, y, z;

  template <class Axes>
  explicit Frame(const Axes& a)
      : origin(a.Location().XYZ()),
        x(a.XDirection().XYZ()),
        y(a.YDirection().XYZ()),
        z(a.Direction().XYZ()) {}
};

// Appends a control point in homogeneous form, with the coordinates already multiplied by the
// weight. For example, (2, 0, 6) with weight 0.5 becomes (1, 0, 3, 0.5).
void append(const gp_Pnt& p, double weight, std::vector<double>* points) {
  points->insert(points->end(), {weight * p.X(), weight * p.Y(), weight * p.Z(), weight});
}

// Views the flat list as points of four numbers, as `append` writes them. The pointer is valid
// only while the vector lives and doesn't grow.
const auto* asPoints(const std::vector<double>& points) {
  return reinterpret_cast<const double(*)[4]>(points.data());
}

dglCurve* convertNurb(const Handle(Geom_Curve) & any) {
  const Handle(Geom_BSplineCurve) curve = GeomConvert::CurveToBSplineCurve(any);
  // The curve is passed on as DNRB_OPEN, so a periodic one must first get explicit end knots and
  // poles. This has to precede the loop, because it changes the number of both.
  if (curve->IsPeriodic()) curve->SetNotPeriodic();
  std::vector<double> points;
  for (int i = 1; i <= curve->NbPoles(); i++) append(curve->Pole(i), curve->Weight(i), &points);
  // The sequence repeats each knot according to its multiplicity. A cubic curve with 4 poles has
  // order 4 and therefore 4 + 4 = 8 knots.
  const TColStd_Array1OfReal& knots = curve->KnotSequence();
  return dglCurveCreateNurb(dnrbCurveCreate(curve->Degree() + 1, knots.Length(), &knots.First(),
                                            curve->NbPoles(), asPoints(points), curve->IsRational(),
                                            DNRB_OPEN));
}

// Copies a curve and prepares it for the parameters from `first` to `last`. A trimmed curve is
// replaced by its basis curve. Its own limits can be dropped because the caller gives the range.
// Lines and circles keep their exact form, and all others become NURBs.
dglCurve* convert(const Handle(Geom_Curve) & any, double first, double last) {
  dglCurve* curve;
  if (const auto part = Handle(Geom_TrimmedCurve)::DownCast(any)) {
    return convert(part->BasisCurve(), first, last);
  }
  if (const auto line = Handle(Geom_Line)::DownCast(any)) {
    const gp_Ax1 axis = line->Position();
    curve = dglCurveCreateLine(Triple(axis.Location().XYZ()), Triple(axis.Direction().XYZ()));
  } else if (const auto circle = Handle(Geom_Circle)::DownCast(any)) {
    const Frame f(circle->Position());
    curve = dglCurveCreateCircle(f.origin, f.x, f.y, f.z, circle->Radius());
  } else {
    curve = convertNurb(any);
  }
  const double range[2] = {first, last};
  dglCurveCalculateInfo(curve, range);
  return curve;
}

dglSurface* convertNurb(const Handle(Geom_Surface) & any) {
  const Handle(Geom_BSplineSurface) surface = GeomConvert::SurfaceToBSplineSurface(any);
  if (surface->IsUPeriodic()) surface->SetUNotPeriodic();
  if (surface->IsVPeriodic()) surface->SetVNotPeriodic();
  // With degree 1 and two rows of poles, the surface consists of straight lines between two
  // curves. There are just two distinct v knots then, and the curves at these knots are the
  // borders.
  if (surface->VDegree() == 1 && surface->NbVPoles() == 2) {
    return dglSurfaceCreateRuled(convertNurb(surface->VIso(surface->VKnot(1))),
                                 convertNurb(surface->VIso(surface->VKnot(2))));
  }
  std::vector<double> points;
  // The u index runs fastest. With 3 poles along u, `Pole(2, 2)` lands at position 1 * 3 + 1 = 4,
  // counted from 0.
  for (int j = 1; j <= surface->NbVPoles(); j++) {
    for (int i = 1; i <= surface->NbUPoles(); i++) {
      append(surface->Pole(i, j), surface->Weight(i, j), &points);
    }
  }
  const TColStd_Array1OfReal &u = surface->UKnotSequence(), &v = surface->VKnotSequence();
  return dglSurfaceCreateNurb(
      dnrbSurfaceCreate(surface->UDegree() + 1, u.Length(), &u.First(), surface->VDegree() + 1,
                        v.Length(), &v.First(), surface->NbUPoles(), surface->NbVPoles(),
                        asPoints(points), surface->IsURational() || surface->IsVRational(), 0));
}

dglSurface* convert(const Handle(Geom_Surface) & any) {
  if (const auto part = Handle(Geom_RectangularTrimmedSurface)::DownCast(any)) {
    return convert(part->BasisSurface());
  }
  const auto elementary = Handle(Geom_ElementarySurface)::DownCast(any);
  if (elementary.IsNull()) return convertNurb(any);
  const Frame f(elementary->Position());
  if (const auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(any)) {
    return dglSurfaceCreateCylinder(f.origin, f.x, f.y, f.z, cylinder->Radius(), 1);
  }
  // A step of length 1 along the slanted line of the cone raises the height by the cosine of the
  // half angle and the radius by its sine. With 30 degrees and radius 2, this gives height 0.866
  // and radius 2.5.
  if (const auto cone = Handle(Geom_ConicalSurface)::DownCast(any)) {
    const double angle = cone->SemiAngle(), radius = cone->RefRadius();
    return dglSurfaceCreateCone(f.origin, f.x, f.y, f.z, 1, std::cos(angle), radius,
                                radius + std::sin(angle));
  }
  if (const auto sphere = Handle(Geom_SphericalSurface)::DownCast(any)) {
    return dglSurfaceCreateSphere(f.origin, f.x, f.y, f.z, sphere->Radius());
  }
  if (const auto torus = Handle(Geom_ToroidalSurface)::DownCast(any)) {
    return dglSurfaceCreateTorus(f.origin, f.x, f.y, f.z, torus->MajorRadius(), f.x, f.z, nullptr,
                                 torus->MinorRadius());
  }
  // The plane is the only elementary surface left after the cases above.
  return dglSurfaceCreatePlane(f.origin, f.x, f.y, nullptr);
}

class Converter {
 public:
  // Copies the shape for this system's kernel. Without `withPSCurves`, the bounding curves of the
  // faces are given only in space. Then dglFaceCheck must compute those in the parameter planes of
  // the surfaces.
  Converter(const TopoDS_Shape& shape, bool withPSCurves) : withPSCurves_(withPSCurves) {
    // The map numbers each edge once, starting at 1, whatever its orientation. So two faces that
    // meet at an edge find the same number, and thereby share one curve in space.
    TopExp::MapShapes(shape, TopAbs_EDGE, edges_);
    for (int i = 1; i <= edges_.Extent(); i++) {
      double first, last;
      const TopoDS_Edge& edge = TopoDS::Edge(edges_(i));
      const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
      // A pole has no curve in space. It still gets a null entry, so that edge number n stays at
      // index n - 1.
      msCurves_.push_back(curve.IsNull() ? nullptr : dglMSCurveCreate(convert(curve, first, last)));
      // This reference belongs to the converter and keeps the curve alive independently of the
      // faces. The destructor gives it back after deleting them.
      if (msCurves_.back()) msCurves_.back()->refCount++;
    }
    for (TopExp_Explorer i(shape, TopAbs_FACE); i.More(); i.Next()) {
      faces_.push_back(makeFace(TopoDS::Face(i.Current())));
    }
  }
  Converter(const Converter&) = delete;
  ~Converter() {
    for (dglFace* face : faces_) dglFaceDelete(face);
    for (dglMSCurve* curve : msCurves_) {
      if (curve) dglMSCurveRelease(curve);
    }
    dotOctreeDelete(octree_);
  }

  const std::vector<dglFace*>& faces() const { return faces_; }
  dotOctree* octree() const { return octree_; }

 private:
  // Copies a face with its loops, the closed borders. Seen from outside, a loop of the comparator
  // (the other kernel) has the face on its left, and a loop of this system's kernel has it on its
  // right. So loops are reversed where necessary.
  dglFace* makeFace(const TopoDS_Face& source) const {
    const bool isForward = source.Orientation() == TopAbs_FORWARD;
    // With the face taken as forward, the edges have their orientation relative to the surface
    // itself. The orientation of the face is then applied only once, through `isForward`.
    const TopoDS_Face onSurface = TopoDS::Face(source.Oriented(TopAbs_FORWARD));
    dglFace* face = dglFaceCreate();
    dglSurface* surface = convert(BRep_Tool::Surface(source));
    if (!isForward) dglSurfaceFlipSense(surface);
    dglFaceSetSurface(face, surface);
    for (TopExp_Explorer wires(onSurface, TopAbs_WIRE); wires.More(); wires.Next()) {
      std::vector<TopoDS_Edge> way;
      // This explorer follows the connection of the edges, so that each one starts where the one
      // before ends. The loop needs that order.
      BRepTools_WireExplorer edges(TopoDS::Wire(wires.Current()), onSurface);
      for (; edges.More(); edges.Next()) way.push_back(edges.Current());
      // On a forward face, the order is reversed here and `makeEdge` turns each edge, which
      // together reverse the loop. On a reversed face, the loop has the face on its left as seen
      // along the surface normal, hence on its right from outside, and stays as it is.
      if (isForward) std::reverse(way.begin(), way.end());
      // `link` points to the pointer that receives the next edge: first to `first`, then to the
      // `next` of the edge just added. So the first edge needs no special case.
      dglEdge *first = nullptr, **link = &first;
      for (const TopoDS_Edge& edge : way) {
        // Without curves in the parameter plane, an edge at a pole would have no curve at all.
        if (!withPSCurves_ && BRep_Tool::Degenerated(edge)) continue;
        *link = makeEdge(edge, onSurface, isForward);
        link = &(*link)->next;
      }
      dglFaceAddLoop(face, dglLoopCreateFromEdges(first));
    }
    return face;
  }

  dglEdge* makeEdge(const TopoDS_Edge& source, const TopoDS_Face& face, bool turned) const {
    // True if the loop runs along the curve in space. A forward edge in a turned loop gives false,
    // a reversed edge in a turned loop gives true.
    const bool isAlong = (source.Orientation() == TopAbs_FORWARD) != turned;
    dglMSCurve* msCurve = msCurves_[edges_.FindIndex(source) - 1];
    if (!withPSCurves_) return dglEdgeCreate(msCurve, isAlong, nullptr);
    // Curves in the parameter plane are placed in the plane z = 0, with u as x and v as y. So the
    // conversion for curves in space serves them too.
    static const gp_Pln kParameterPlane(gp::XOY());
    double first, last;
    // A seam occurs twice in its face, with opposite orientations and a different parameter curve
    // for each. The orientation of `source` selects the right one, so it must be passed unchanged.
    const Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(source, face, first, last);
    dglCurve* psCurve = convert(GeomAPI::To3d(curve, kParameterPlane), first, last);
    if (!isAlong) dglCurveFlipSense(psCurve);
    // At a pole the edge has a length in the parameter plane, but is a single point in space.
    if (!msCurve) psCurve->flags |= DGL_CURVE_POLE;
    return dglEdgeCreate(msCurve, isAlong, psCurve);
  }

  bool withPSCurves_;
  TopTools_IndexedMapOfShape edges_;
  std::vector<dglMSCurve*> msCurves_;  // for each edge; null at a pole
  std::vector<dglFace*> faces_;
  dotOctree* octree_ = dotOctreeCreate();
};

}  // namespace

// Converts the shape twice, because the two times need different input. The first copy has all
// parameter curves and is checked before the clock starts, so that `seconds` covers only the
// tessellation. The second copy has fresh faces without these curves, and `checkSeconds` is the
// time to check them. Neither time includes the conversion.
BenchMesh meshWithKernel(const TopoDS_Shape& shape, double chord) {
  const dglSettings limits = makeLimits(chord, kEdgeAngle, -1);
  BenchMesh mesh;
  {
    const Converter source(shape, true);
    for (dglFace* face : source.faces()) dglFaceCheck(face, limits);
    const double start = processorTime();
    for (dglFace* face : source.faces()) {
      dglFaceGetTessellation(source.octree(), face, limits, DGL_TESSELLATE_FACETS);
    }
    mesh.seconds = processorTime() - start;
    // The triangles must be copied within this block, since its end deletes the faces. Their order
    // is that of the face explorer, on which `measureError` relies.
    for (const dglFace* face : source.faces()) mesh.faces.push_back(trianglesOf(face));
  }
  const Converter inSpace(shape, false);
  const double start = processorTime();
  for (dglFace* face : inSpace.faces()) dglFaceCheck(face, limits);
  mesh.checkSeconds = processorTime() - start;
  return mesh;
}
