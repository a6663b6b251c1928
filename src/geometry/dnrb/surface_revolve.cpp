// Exact surfaces of revolution: every circle is a rational quadratic arc.
#include <algorithm>
#include <cmath>

#include "foundation/dpg/error.h"
#include "geometry/dnrb/assemble.h"
#include "geometry/dnrb/homogeneous.h"
#include "geometry/dnrb/knot_vector_create.h"
#include "geometry/dnrb/surface.h"
#include "geometry/dnrb/surface_create.h"

namespace {

dnrbSurface* refuse(int32_t code, const char* function, const char* reason = "") {
  dpgError(code, 1, "Invalid input to %s%s\n", function, reason);
  return nullptr;
}

// Turns the profile about the local y axis, from z towards x, between the angles a0 and a1. Returns
// the control points of the surface. Takes ownership of the profile.
dnrbControlNet* revolve(dnrbControlPolygon* profile, double a0, double a1) {
  dnrbControlPolygon* arc = dnrbControlPolygonCreateArc(1, a0, a1);
  dnrbControlNet* net = dnrbControlNetCreate(arc->controlPointCount, profile->controlPointCount);
  for (int32_t i = 0; i < net->controlPointCountU; i++) {
    const double* turn = arc->controlPoints[i];  // weight * (cosine, sine)
    for (int32_t j = 0; j < net->controlPointCountV; j++) {
      const double* p = profile->controlPoints[j];
      double* point = net->rows[i][j];
      point[0] = turn[0] * p[0] + turn[1] * p[2];
      point[1] = turn[3] * p[1];
      point[2] = turn[0] * p[2] - turn[1] * p[0];
      point[3] = turn[3] * p[3];
    }
  }
  dnrbControlPolygonDelete(arc);
  dnrbControlPolygonDelete(profile);
  return net;
}

// Creates a cone or cylinder with the radius r0 at the height 0 of the local z axis and r1 at
// `height`.
dnrbSurface* createFrustum(const double origin[3], const double x[3], const double y[3],
                           const double z[3], double r0, double r1, double height, double a0,
                           double a1) {
  dnrbControlPolygon* arc = dnrbControlPolygonCreateArc(1, a0, a1);
  dnrbControlNet* net = dnrbControlNetCreate(arc->controlPointCount, 2);
  for (int32_t i = 0; i < net->controlPointCountU; i++) {
    const double* p = arc->controlPoints[i];
    for (int j = 0; j < 2; j++) {
      const double radius = j ? r1 : r0;
      const double point[4] = {radius * p[0], radius * p[1], j ? p[3] * height : 0, p[3]};
      std::copy_n(point, 4, net->rows[i][j]);
    }
  }
  dnrbControlPolygonDelete(arc);
  dnrbControlNetTransformFromLocal(net, origin, x, y, z);
  return dnrbSurfaceAssemble(dnrbKnotVectorCreateArc(a0, a1), dnrbKnotVectorCreateLine(), net,
                             true);
}

}  // namespace

dnrbSurface* dnrbSurfaceCreateCone(const double origin[3], const double x[3], const double y[3],
                                   const double z[3], double r0, double r1, double height,
                                   double a0, double a1) {
  if (a0 == a1 || (r0 == 0 && r1 == 0)) return refuse(8013, "dnrbSurfaceCreateCone");
  return createFrustum(origin, x, y, z, r0, r1, height, a0, a1);
}

dnrbSurface* dnrbSurfaceCreateCylinder(const double origin[3], const double x[3], const double y[3],
                                       const double z[3], double radius, double height, double a0,
                                       double a1) {
  if (a0 == a1) return refuse(8015, "dnrbSurfaceCreateCylinder");
  return createFrustum(origin, x, y, z, radius, radius, height, a0, a1);
}

dnrbSurface* dnrbSurfaceCreateSphere(const double origin[3], const double x[3], const double y[3],
                                     const double z[3], double radius, double longitude0,
                                     double longitude1, double latitude0, double latitude1) {
  if (longitude0 == longitude1 || latitude0 == latitude1) {
    return refuse(8014, "dnrbSurfaceCreateSphere");
  }
  dnrbControlNet* net =
      revolve(dnrbControlPolygonCreateArc(radius, latitude0, latitude1), longitude0, longitude1);
  // revolve() has turned the meridian about its local y axis, from x towards -z. This axis has to
  // become the z axis of the sphere, so the local axes x, y and z are placed on x, z and -y of the
  // sphere's frame.
  const double minusY[3] = {-y[0], -y[1], -y[2]};
  dnrbControlNetTransformFromLocal(net, origin, x, z, minusY);
  return dnrbSurfaceAssemble(dnrbKnotVectorCreateArc(longitude0, longitude1),
                             dnrbKnotVectorCreateArc(latitude0, latitude1), net, true);
}

dnrbSurface* dnrbSurfaceCreateRevolve(const double axisPoint[3], const double axis[3],
                                      const double reference[3], const dnrbCurve* profile,
                                      double a0, double a1) {
  constexpr char kName[] = "dnrbSurfaceCreateRevolve";
  if (a0 == a1 || length(axis) == 0 || length(reference) == 0) return refuse(8033, kName);
  const dmdVector y = unit(axis);
  const dmdVector side = cross(y, unit(reference));
  if (length(side) == 0) return refuse(8033, kName, " - parallel axes");
  // `reference` needn't be perpendicular to the axis or have length 1. The axes of the frame must
  // be perpendicular and equally long, because the circles round the axis would become ellipses
  // otherwise.
  const dmdVector x = unit(side);
  double frame[3][3];
  x.store(frame[0]);
  y.store(frame[1]);
  cross(x, y).store(frame[2]);

  dnrbControlPolygon* local = dnrbControlPolygonCopy(profile->polygon);
  if (dnrbControlPolygonTransformToLocal(local, axisPoint, frame[0], frame[1], frame[2])) {
    dnrbControlPolygonDelete(local);
    return nullptr;
  }
  dnrbControlNet* net = revolve(local, a0, a1);
  dnrbControlNetTransformFromLocal(net, axisPoint, frame[0], frame[1], frame[2]);
  return dnrbSurfaceAssemble(dnrbKnotVectorCreateArc(a0, a1),
                             dnrbKnotVectorCopy(profile->knotVector), net, true);
}

dnrbSurface* dnrbSurfaceCreateTorus(const double origin[3], const double major[3],
                                    const double xAxis[3], const double revolutionAxis[3],
                                    const double tubeU[3], const double tubeV[3],
                                    const double /*tubeW*/[3], double majorScale, double tubeRadius,
                                    double a0, double a1, double b0, double b1) {
  const double radius = length(major);
  if (radius == 0 || a0 == a1 || b0 == b1) return refuse(8016, "dnrbSurfaceCreateTorus");
  double outward[3], sideways[3];  // unit vectors of the local z and x axes
  (1 / radius * dmdVector(major)).store(outward);
  (1 / radius * dmdVector(xAxis)).store(sideways);
  const double centre[3] = {0, 0, radius * majorScale};
  const double u[3] = {0, dot(tubeU, revolutionAxis), dot(tubeU, outward)};
  const double v[3] = {0, dot(tubeV, revolutionAxis), dot(tubeV, outward)};
  dnrbControlNet* net =
      revolve(dnrbControlPolygonCreateArcInFrame(centre, u, v, tubeRadius, b0, b1), a0, a1);
  dnrbControlNetTransformFromLocal(net, origin, sideways, revolutionAxis, outward);
  return dnrbSurfaceAssemble(dnrbKnotVectorCreateArc(a0, a1), dnrbKnotVectorCreateArc(b0, b1), net,
                             true);
}
