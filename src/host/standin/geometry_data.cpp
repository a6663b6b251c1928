/*
 * Turns exact curves and faces into the plain records that the plug-in reads, and frees those
 * records again. A record is built as a local value that starts as all zeros; its arrays are
 * handed out first and the finished record last. The type stored in a record decides which members
 * are filled, and the freeing functions go by the same type, so both halves have to change
 * together.
 */
#include "host/standin/geometry_data.h"

#include <algorithm>

#include "host/standin/edges.h"
#include "host/standin/geometry/measure.h"
#include "host/standin/geometry/vector.h"
#include "host/standin/memory.h"

namespace host {

namespace {

void set(const Point& from, double* to) { std::copy(from.begin(), from.end(), to); }

// Gives the plug-in the control points of a spline or surface, as one array of points and one of
// weights. Without weights, the second array is null.
void handOutPoints(const std::vector<Weighted>& from, bool hasWeights, ZemPoint3d** points,
                   double** weights) {
  // The fourth number of a control point is its weight. Both arrays keep the order of the points,
  // so entry i of one belongs to entry i of the other.
  std::vector<Point> plain;
  std::vector<double> factors;
  for (const Weighted& point : from) {
    plain.push_back(pointOf(point));
    factors.push_back(point[3]);
  }
  *points = reinterpret_cast<ZemPoint3d*>(handOut(plain));
  *weights = hasWeights ? handOut(factors) : nullptr;
}

// Returns the record by value, so that the same code serves a curve handed out alone and the
// curves embedded in a surface's record. The arrays of a B-spline then belong to that record until
// giveBackArrays frees them.
ZemCurvedata dataOf(const Curve& curve) {
  ZemCurvedata data = {};
  data.type = curve.type;
  switch (curve.type) {
    case ZEM_CURVE_LINE:
      set(curve.ends[0], data.line.end1);
      set(curve.ends[1], data.line.end2);
      break;
    case ZEM_CURVE_ARC:
      set(curve.x, data.arc.vector1);
      set(curve.y, data.arc.vector2);
      set(curve.centre, data.arc.origin);
      data.arc.startAngle = curve.angles[0];
      data.arc.endAngle = curve.angles[1];
      data.arc.radius = curve.radii[0];
      break;
    // A circle has no angles here, so only the axis tells which way it runs: x (1, 0, 0) and y (0,
    // 1, 0) give (0, 0, 1), and with x and y swapped it is (0, 0, -1).
    case ZEM_CURVE_CIRCLE:
      set(curve.centre, data.circle.centre);
      set(cross(curve.x, curve.y), data.circle.axis);
      data.circle.radius = curve.radii[0];
      break;
    case ZEM_CURVE_ELLIPSE:
      set(curve.centre, data.ellipse.centre);
      set(curve.x, data.ellipse.xAxis);
      set(cross(curve.x, curve.y), data.ellipse.normal);
      data.ellipse.xRadius = curve.radii[0];
      data.ellipse.yRadius = curve.radii[1];
      data.ellipse.startAngle = curve.angles[0];
      data.ellipse.endAngle = curve.angles[1];
      break;
    case ZEM_CURVE_B_SPLINE:
      data.degree = curve.knots.degree;
      data.bspline.knots = handOut(curve.knots.values);
      data.bspline.knotCount = static_cast<int>(curve.knots.values.size());
      data.bspline.pointCount = static_cast<int>(curve.points.size());
      handOutPoints(curve.points, curve.hasWeights, &data.bspline.points, &data.bspline.weights);
      break;
    default:  // no data: the plug-in can only ask for the curve as a B-spline
      break;
  }
  return data;
}

// Leaves the record itself alone, because the curves of a surface lie within the surface's record
// and can't be freed singly.
void giveBackArrays(const ZemCurvedata& data) {
  if (data.type != ZEM_CURVE_B_SPLINE) return;
  giveBack(data.bspline.knots);
  giveBack(data.bspline.weights);
  giveBack(data.bspline.points);
}

bool hasCurves(int surfaceType) {
  return surfaceType == ZEM_SURFACE_RULED || surfaceType == ZEM_SURFACE_REVOLVED ||
         surfaceType == ZEM_SURFACE_TABULATED_CYLINDER;
}

void setNurbs(const Surface& surface, ZemSurfacedata* data) {
  auto& nurbs = data->nurbs;
  nurbs.uDegree = surface.knots[0].degree;
  nurbs.vDegree = surface.knots[1].degree;
  nurbs.uKnots = handOut(surface.knots[0].values);
  nurbs.vKnots = handOut(surface.knots[1].values);
  nurbs.uKnotCount = static_cast<int>(surface.knots[0].values.size());
  nurbs.vKnotCount = static_cast<int>(surface.knots[1].values.size());
  nurbs.pointCount = static_cast<int>(surface.points.size());
  handOutPoints(surface.points, surface.hasWeights, &nurbs.points, &nurbs.weights);
}

// The curves stay in the coordinates of the frame that is handed out beside them. The surface must
// not have more curves than frame.curves has room for.
void setFrame(const Surface& surface, ZemSurfacedata* data) {
  auto& frame = data->frame;
  copyRows(surface.frame, frame.e1, frame.e2, frame.e3, frame.origin);
  if (surface.curves.empty()) {
    std::copy_n(surface.values, 2, frame.values);
  } else {
    for (size_t i = 0; i < surface.curves.size(); i++) frame.curves[i] = dataOf(surface.curves[i]);
  }
}

// The type is a parameter because a NURBS form can be asked of a face of another type. If the type
// is neither NURBS nor the form of the surface, only the limits, the box and the orientation are
// filled, and the shape stays zero.
ZemSurfacedata* handOutSurface(const ExactFace& face, int type) {
  ZemSurfacedata data = {};
  data.type = type;
  for (int i = 0; i < 2; i++) {
    // The plug-in's parameters differ from those of the face by the shift: a low of 7 with a shift
    // of 6 is reported as 1.
    data.uvMin[i] = face.low[i] - face.shift[i];
    data.uvMax[i] = face.high[i] - face.shift[i];
  }
  const Box box = boxOf(face);
  set(box.low, data.xyzMin);
  set(box.high, data.xyzMax);
  data.orientation = face.isReversed ? -1 : 1;
  if (type == ZEM_SURFACE_NURBS) {
    setNurbs(asNurbs(face.surface, face.low, face.high), &data);
  } else if (type == face.surface.form) {
    setFrame(face.surface, &data);
  }
  return handOutOne(data);
}

}  // namespace

ZemCurvedata* handOutCurve(const Curve& curve) { return handOutOne(dataOf(curve)); }

ZemGeomitemdata* handOutCurveItem(const Curve& curve) {
  ZemGeomitemdata item = {};
  item.type = ZEM_ITEM_EDGE;
  item.curve = handOutCurve(curve);
  return handOutOne(item);
}

ZemSurfacedata* handOutNurbs(const ExactFace& face) {
  return handOutSurface(face, ZEM_SURFACE_NURBS);
}

ZemGeomitemdata* handOutFace(const ExactFace& face) {
  ZemGeomitemdata item = {};
  item.type = ZEM_ITEM_SURFACE;
  item.surface = handOutSurface(face, face.surface.type);
  std::vector<ZemContour> contours;
  for (const Contour& contour : face.contours) {
    constexpr int kOuter = 1, kInner = 2;
    std::vector<int> ids;
    for (const Side& side : contour) ids.push_back(side.edge->id);
    // The list is still empty only at the first contour, so a face with two holes gets 1, 2, 2.
    // The outer contour must therefore come first in the face.
    contours.push_back({contours.empty() ? kOuter : kInner, handOut(ids)});
  }
  item.contours = handOut(contours);
  return handOutOne(item);
}

void giveBackCurve(ZemCurvedata* data) {
  if (!data) return;
  giveBackArrays(*data);
  giveBack(data);
}

// Takes the surface of an item as well as one from handOutNurbs. The record goes last, since the
// pointers to its arrays are read from it.
void giveBackSurface(ZemSurfacedata* data) {
  if (!data) return;
  if (data->type == ZEM_SURFACE_NURBS) {
    // The arrays differ in their element types, so the list needs the casts to void* to have one
    // type.
    for (void* array :
         {static_cast<void*>(data->nurbs.uKnots), static_cast<void*>(data->nurbs.vKnots),
          static_cast<void*>(data->nurbs.weights), static_cast<void*>(data->nurbs.points)}) {
      giveBack(array);
    }
  } else if (hasCurves(data->type)) {
    for (const ZemCurvedata& curve : data->frame.curves) giveBackArrays(curve);
  }
  giveBack(data);
}

void giveBackItem(ZemGeomitemdata* data) {
  if (!data) return;
  if (data->type == ZEM_ITEM_SURFACE) {
    giveBackSurface(data->surface);
    // The record holds no count of contours; arraySize finds it from the array. The ids of each
    // contour have to go before the array that points to them.
    for (int i = 0; i < arraySize(data->contours); i++) giveBack(data->contours[i].edgeIds);
    giveBack(data->contours);
  } else {
    giveBackCurve(data->curve);
  }
  giveBack(data);
}

}  // namespace host
