/*
 * Copies a curve by moving its defining data, such as points, axes and control points, through one
 * affine matrix. The entry function builds that matrix from the two frames, and a recursive copy
 * then picks a routine by curve type and calls itself for the members of composites. An affine map
 * keeps lines straight and turns ellipses into ellipses, so no curve is approximated. Null from a
 * routine passes up unchanged, so one member that can't be copied makes the whole result null.
 */
#include "geometry/dgl/spaces/frame_copy.h"

#include <cmath>
#include <vector>

#include "foundation/dpg/error.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/spaces/curve_space.h"
#include "geometry/dmd/matrix.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/curve.h"

namespace {

// Lays the frame out for row vectors: the axes fill the first three rows, the origin the fourth,
// and the last column is 0, 0, 0, 1.
void fillFrame(double matrix[16], const double origin[3], const double x[3], const double y[3],
               const double z[3]) {
  const double* const rows[4] = {x, y, z, origin};
  for (int i = 0; i < 4; i++) {
    for (int k = 0; k < 3; k++) matrix[4 * i + k] = rows[i][k];
    matrix[4 * i + 3] = i == 3;
  }
}

struct Map {
  double matrix[16];
  bool flat;

  void point(double out[3], const double p[3]) const {
    dmdMatrixTransformPoint(out, p, matrix);
    if (flat) out[2] = 0;
  }
  // Leaves out the translation, as axes and line directions don't depend on the origin.
  void direction(double out[3], const double v[3]) const {
    dmdMatrixTransformDirection(out, v, matrix);
    if (flat) out[2] = 0;
  }
};

dglCurve* copy(const Map& map, const dglCurve* curve, int32_t depth);

dglCurve* copyEllipse(const Map& map, const dglCurve* curve) {
  constexpr double kEdgeOn = 1e-12;  // sine between the axes: no more than rounding
  const auto* e = static_cast<const dglCurveEllipse*>(curve->data);
  double centre[3], x[3], y[3], z[3] = {0, 0, 1};
  map.point(centre, e->point);
  map.direction(x, e->axisX);
  map.direction(y, e->axisY);
  // In a flat copy the normal stays (0, 0, 1). Mapping it would set its z to 0 and could leave a
  // zero vector.
  if (!map.flat) map.direction(z, e->axisZ);
  // The negated comparison also catches axes of length zero and NaN. For example, x = (1, 0, 0)
  // and y = (0, 0, 1) flatten to (1, 0, 0) and (0, 0, 0). Then 0 > 0 is false, and the result is
  // null.
  const bool isEdgeOn = !(length(cross(x, y)) > kEdgeOn * length(x) * length(y));
  return isEdgeOn ? nullptr : dglCurveCreateEllipse(centre, x, y, z, 1, 1);
}

dglCurve* copyComposite(const Map& map, const dglCurve* curve, int32_t depth) {
  if (depth >= DGL_MAX_NESTING) return nullptr;
  const auto* composite = static_cast<const dglCurveComposite*>(curve->data);
  std::vector<dglCurve*> members;
  bool complete = true;
  // Stops at the first member that fails. The copies made until then are released below, since no
  // composite will hold them.
  for (int32_t i = 0; i < composite->curveCount && complete; i++) {
    const dglCurve* member = composite->curves[i];
    members.push_back(member ? copy(map, member, depth + 1) : nullptr);
    complete = members.back();
  }
  if (complete) return dglCurveCreateComposite(composite->curveCount, members.data());
  for (dglCurve* member : members) dglCurveRelease(member);
  return nullptr;
}

dglCurve* copyNurb(const Map& map, const dglCurve* curve) {
  dnrbCurve* nurb = dnrbCurveCopy(static_cast<const dnrbCurve*>(curve->data));
  const double* m = map.matrix;
  // Changes the duplicate in place, so the source curve stays as it was. The offsets 12, 0, 4 and
  // 8 are the origin and axis rows written by fillFrame.
  dnrbControlPolygonTransformFromLocal(nurb->polygon, m + 12, m, m + 4, m + 8);
  for (int32_t i = 0; i < nurb->polygon->controlPointCount && map.flat; i++) {
    nurb->polygon->controlPoints[i][2] = 0;
  }
  return dglCurveCreateNurb(nurb);
}

dglCurve* copyPoints(const Map& map, const dglCurve* curve) {
  const auto* list = static_cast<const dglCurvePolyline*>(curve->data);
  std::vector<double> points(3 * static_cast<size_t>(list->pointCount));
  auto* p = reinterpret_cast<double(*)[3]>(points.data());
  for (int32_t i = 0; i < list->pointCount; i++) map.point(p[i], list->points[i]);
  // The type follows the source curve, not the mode.
  return curve->type == DGL_CURVE_PSLIST ? dglCurveCreatePSList(list->pointCount, p)
                                         : dglCurveCreatePolyline(list->pointCount, p);
}

dglCurve* copyGeometry(const Map& map, const dglCurve* curve, int32_t depth) {
  switch (curve->type) {
    case DGL_CURVE_CIRCLE:
    case DGL_CURVE_ELLIPSE:
      return copyEllipse(map, curve);
    case DGL_CURVE_COMPOSITE:
      return copyComposite(map, curve, depth);
    case DGL_CURVE_DEGENERATE: {
      double point[3];
      map.point(point, static_cast<const dglCurvePoint*>(curve->data)->point);
      return dglCurveCreateDegenerate(point);
    }
    case DGL_CURVE_LINE: {
      const auto* line = static_cast<const dglCurveLine*>(curve->data);
      double point[3], direction[3];
      map.point(point, line->point);
      map.direction(direction, line->direction);
      return dglCurveCreateLine(point, direction);
    }
    case DGL_CURVE_NURB:
      return copyNurb(map, curve);
    case DGL_CURVE_POLYLINE:
    case DGL_CURVE_PSLIST:
      return copyPoints(map, curve);
  }
  dpgError(9009, 1, "dglCurveTransformCopy - unknown curve type!\n");
  return nullptr;
}

dglCurve* copy(const Map& map, const dglCurve* curve, int32_t depth) {
  dglCurve* copy = copyGeometry(map, curve, depth);
  if (!copy) return nullptr;
  // The creating functions aren't told the sense or the range, so both are carried over here, for
  // nested members too.
  copy->flags |= curve->flags & DGL_CURVE_BACKWARD;
  dglCurveCalculateInfo(copy, curve->range);
  return copy;
}

}  // namespace

dglCurve* dglCurveTransformCopy(int32_t mode, const dglCurve* curve, const double toOrigin[3],
                                const double toX[3], const double toY[3], const double toZ[3],
                                const double fromOrigin[3], const double fromX[3],
                                const double fromY[3], const double fromZ[3]) {
  double from[16], to[16], inverse[16];
  fillFrame(from, fromOrigin, fromX, fromY, fromZ);
  fillFrame(to, toOrigin, toX, toY, toZ);
  if (!dmdMatrixInvert(inverse, from)) {
    dpgError(9009, 1, "Invalid input to dglCurveTransformCopy\n");
    return nullptr;
  }
  Map map;
  // Row vectors meet the left factor first: `inverse` gives the coordinates in `from`, and `to`
  // places them. If `from` has its origin at (1, 0, 0) and an x axis of length 2, and `to` is the
  // standard frame, the point (5, 0, 0) has the coordinate 2 and lands on (2, 0, 0).
  dmdMatrixMultiply(map.matrix, inverse, to);
  map.flat = mode != DGL_PS_TO_MS;
  return copy(map, curve, 0);
}
