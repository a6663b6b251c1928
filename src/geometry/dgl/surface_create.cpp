/*
 * Builds each kind of surface from axes, radii, curves or NURB data. A constructor fills the
 * struct for its kind, wraps it with newSurface, assigns the flags that hold for the kind and then
 * has the natural ranges computed. Surfaces made from curves leave that last step to their
 * ...SetCurve functions, which put it off until the curves they need are there. These functions
 * also serve to exchange curves later.
 */
#include <cassert>
#include <cmath>

#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/curve_eval.h"
#include "geometry/dgl/frame.h"
#include "geometry/dgl/init.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface.h"
#include "geometry/dmd/vec3.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/surface.h"
#include "geometry/dnrb/surface_create.h"

namespace {

// For axes whose length carries a size: the given vector is multiplied by the scale and isn't
// normalised first.
constexpr uint32_t kScaled = DGL_FRAME_SCALE | DGL_FRAME_KEEP;

// Takes over `data`, which must be the struct that belongs to `type`, because copying and
// releasing cast it by type alone. Flags and ranges are left to the caller.
dglSurface* newSurface(dglSurfaceType type, void* data, const char* message) {
  assert(data);
  dpgMonitor(dglModule, DGL_MONITOR_SURFACES, "%s", message);
  dglSurface* surface = dpgPoolNew<dglSurface>();
  surface->type = type;
  surface->data = data;
  return surface;
}

// Constructors must assign their own flags before this call. It sets the flags for closed
// directions and poles in the same field, so a later assignment with `=` would wipe them out.
dglSurface* withNaturalRanges(dglSurface* surface) {
  dglSurfaceCalculateInfo(surface, DGL_RANGE_U | DGL_RANGE_V, nullptr, nullptr);
  return surface;
}

// Sets the axes x and y of a frame. When one of them isn't given, it is computed and gets the
// length of the other.
void setAxesXy(double outX[3], double outY[3], const double x[3], const double y[3],
               const double z[3], double scale, uint32_t flags) {
  // At most one of the three axes may be missing, since it is computed from the other two.
  assert(dglFrameIsDefined(x, y, z));
  // The other axes are passed in cyclic order, so that a computed axis completes a right-handed
  // frame. The partner whose length is borrowed is therefore A (y) in the first call and B (x) in
  // the second. With x null, y of length 2 and a scale of 5, both results have length 10.
  dglFrameFromAxes(outX, x, scale, y, z, flags | DGL_FRAME_TIMES_A);
  dglFrameFromAxes(outY, y, scale, z, x, flags | DGL_FRAME_TIMES_B);
}

// The axis z has a scale of its own and borrows no length from x or y, because its length is the
// distance from v = 0 to v = 1, not a radius.
void setAxialFrame(dglSurfaceFrame* frame, const double origin[3], const double x[3],
                   const double y[3], const double z[3], double radialScale, double axialScale) {
  vec3::copy(frame->point, origin);
  setAxesXy(frame->axisX, frame->axisY, x, y, z, radialScale, kScaled);
  dglFrameFromAxes(frame->axisZ, z, axialScale, x, y, kScaled);
}

// Turns the tube's circle, which lies in its x-y plane, into the x-z plane of the sphere. The
// sphere's y is the tube's z reversed, which keeps the frame right-handed: tube axes (1,0,0),
// (0,1,0), (0,0,1) become x = (1,0,0), y = (0,0,-1), z = (0,1,0). A missing z is passed on as a
// missing y and computed there.
dglSurface* createSphereFromTube(const double centre[3], const double x[3], const double y[3],
                                 const double z[3], double radius) {
  const double back[3] = {z ? -z[0] : 0, z ? -z[1] : 0, z ? -z[2] : 0};
  return dglSurfaceCreateSphere(centre, x, z ? back : nullptr, y, radius);
}

}  // namespace

dglSurface* dglSurfaceCreateCone(const double origin[3], const double x[3], const double y[3],
                                 const double z[3], double radialScale, double axialScale,
                                 double s0, double s1) {
  auto* cone = dpgPoolNew<dglSurfaceCone>();
  setAxialFrame(&cone->frame, origin, x, y, z, radialScale, axialScale);
  cone->scaleZ = s0;
  cone->slope = s1 - s0;
  // The factor of the radius is scaleZ + slope * v, and the apex is where it becomes 0. With s0 =
  // 1 and s1 = 0.5, the slope is -0.5 and the apex lies at v = 2. Equal factors give no apex, and
  // the division by 0 is avoided.
  cone->apexV = cone->slope == 0 ? -kNoLimit : -s0 / cone->slope;
  dglSurface* surface = newSurface(DGL_SURFACE_CONE, cone, "Creating cone surface\n");
  surface->flags = DGL_SURFACE_STRAIGHT_V;
  return withNaturalRanges(surface);
}

dglSurface* dglSurfaceCreateCylinder(const double origin[3], const double x[3], const double y[3],
                                     const double z[3], double radialScale, double axialScale) {
  auto* frame = dpgPoolNew<dglSurfaceFrame>();
  setAxialFrame(frame, origin, x, y, z, radialScale, axialScale);
  dglSurface* surface = newSurface(DGL_SURFACE_CYLINDER, frame, "Creating cylinder surface\n");
  surface->flags = DGL_SURFACE_STRAIGHT_V;
  return withNaturalRanges(surface);
}

dglSurface* dglSurfaceCreatePlane(const double origin[3], const double x[3], const double y[3],
                                  const double z[3]) {
  auto* frame = dpgPoolNew<dglSurfaceFrame>();
  // Without an origin the frame isn't filled in, and DGL_SURFACE_FRAMELESS below marks the plane
  // as waiting for it. The axes aren't looked at then, so they may all be null.
  if (origin) {
    vec3::copy(frame->point, origin);
    setAxesXy(frame->axisX, frame->axisY, x, y, z, 1, DGL_FRAME_KEEP);
    dglFrameFromAxes(frame->axisZ, z, 1, x, y, 0);
  }
  dglSurface* surface = newSurface(DGL_SURFACE_PLANE, frame, "Creating plane surface\n");
  surface->flags = DGL_SURFACE_PLANAR | DGL_SURFACE_STRAIGHT_V;
  if (!origin) surface->flags |= DGL_SURFACE_FRAMELESS;
  return withNaturalRanges(surface);
}

dglSurface* dglSurfaceCreateSphere(const double centre[3], const double x[3], const double y[3],
                                   const double z[3], double radius) {
  auto* frame = dpgPoolNew<dglSurfaceFrame>();
  vec3::copy(frame->point, centre);
  setAxesXy(frame->axisX, frame->axisY, x, y, z, radius, kScaled);
  // A computed z borrows the length of x, so that it gets the radius just like the other two axes.
  dglFrameFromAxes(frame->axisZ, z, radius, x, y, kScaled | DGL_FRAME_TIMES_A);
  return withNaturalRanges(newSurface(DGL_SURFACE_SPHERE, frame, "Creating sphere surface\n"));
}

dglSurface* dglSurfaceCreateTorus(const double centre[3], const double majorX[3],
                                  const double majorY[3], const double majorZ[3],
                                  double majorRadius, const double minorX[3],
                                  const double minorY[3], const double minorZ[3],
                                  double minorRadius) {
  // This has to come first: a radius of 0 would shrink the major axes to nothing, and they
  // couldn't be normalised below.
  if (majorRadius == 0) return createSphereFromTube(centre, minorX, minorY, minorZ, minorRadius);
  auto* torus = dpgPoolNew<dglSurfaceTorus>();
  vec3::copy(torus->point, centre);
  setAxesXy(torus->majorAxisX, torus->majorAxisY, majorX, majorY, majorZ, majorRadius, kScaled);
  dglFrameFromAxes(torus->majorAxisZ, majorZ, 1, majorX, majorY, 0);
  setAxesXy(torus->minorAxisX, torus->minorAxisY, minorX, minorY, minorZ, minorRadius, kScaled);
  dglFrameFromAxes(torus->minorAxisZ, minorZ, 1, minorX, minorY, 0);
  vec3::copy(torus->unitMajorAxisX, torus->majorAxisX);
  vec3::copy(torus->unitMajorAxisY, torus->majorAxisY);
  vec3::normalise(torus->unitMajorAxisX);
  vec3::normalise(torus->unitMajorAxisY);

  // The radii are measured on the finished axes, since given axes that aren't unit vectors change
  // them. The mean evens out a difference between x and y.
  const double major = (vec3::length(torus->majorAxisX) + vec3::length(torus->majorAxisY)) / 2;
  const double minor = (vec3::length(torus->minorAxisX) + vec3::length(torus->minorAxisY)) / 2;
  const bool startsOutside = vec3::dot(torus->minorAxisX, torus->unitMajorAxisX) >= 0;
  // The tube's distance from the axis is major + minor * cos v when v = 0 lies on the outer side,
  // and major - minor * cos v when it lies on the inner side. Setting it to 0 gives the cosine:
  // radii 3 and 5 give -0.6 or 0.6. A tube that only touches the axis (equal radii) also gets 2,
  // which no cosine reaches.
  torus->axisCos = major >= minor ? 2 : startsOutside ? -major / minor : major / minor;

  dglSurface* surface = newSurface(DGL_SURFACE_TORUS, torus, "Creating torus surface\n");
  // The sign tells which way round the tube v runs. With major axes x and y, minor axes (1,0,0)
  // and (0,0,1) have the normal (0,-1,0), and the flag stays off. With (0,0,-1) as the second
  // minor axis, v runs the other way and the flag is set.
  if (vec3::dot(torus->minorAxisZ, torus->unitMajorAxisY) > 0) {
    surface->flags = DGL_SURFACE_NORMAL_REVERSED;
  }
  return withNaturalRanges(surface);
}

dglSurface* dglSurfaceCreateExtrusion(dglCurve* curve, const double direction[3], double length) {
  auto* extrusion = dpgPoolNew<dglSurfaceExtrusion>();
  vec3::copy(extrusion->direction, direction);
  // The stored vector spans the whole sweep, and `direction` needn't be a unit vector: (0,0,2)
  // with length 3 becomes (0,0,6).
  vec3::scale(extrusion->direction, length);
  dglSurface* surface =
      newSurface(DGL_SURFACE_EXTRUSION, extrusion, "Creating extrusion surface\n");
  surface->flags = DGL_SURFACE_STRAIGHT_V;
  dglSurfaceExtrusionSetCurve(surface, curve);
  return surface;
}

dglSurface* dglSurfaceCreateRevolve(dglCurve* profile, const double point[3],
                                    const double axis[3]) {
  auto* revolve = dpgPoolNew<dglSurfaceRevolve>();
  vec3::copy(revolve->point, point);
  vec3::copy(revolve->axis, axis);
  // dglSurfaceRevolveCalcPlane measures distances from the axis by cross products with it, which
  // is only right for a unit vector.
  vec3::normalise(revolve->axis);
  dglSurface* surface = newSurface(DGL_SURFACE_REVOLVE, revolve, "Creating revolve surface\n");
  dglSurfaceRevolveSetCurve(surface, profile);
  return surface;
}

dglSurface* dglSurfaceCreateRuled(dglCurve* curve1, dglCurve* curve2) {
  auto* ruled = dpgPoolNew<dglSurfaceRuled>();
  dglSurface* surface = newSurface(DGL_SURFACE_RULED, ruled, "Creating ruled surface\n");
  surface->flags = DGL_SURFACE_STRAIGHT_V;
  dglSurfaceRuledSetCurves(surface, 0x3, curve1, curve2);
  return surface;
}

dglSurface* dglSurfaceCreateNurb(dnrbSurface* nurb) {
  if (!nurb) {
    dpgError(9053, 2, "Failed to create dnrb surface!\n");
    return nullptr;
  }
  return withNaturalRanges(newSurface(DGL_SURFACE_NURB, nurb, "Creating nurb surface\n"));
}

dglSurface* dglSurfaceCreateNurbFromDNM(int32_t rationalMode, const int32_t degrees[2],
                                        const int32_t counts[2], const double (*points)[4],
                                        const int32_t knotTypes[2],
                                        const int32_t knotValueCounts[2],
                                        const int32_t* multiplicitiesU,
                                        const int32_t* multiplicitiesV, const double* knotValuesU,
                                        const double* knotValuesV) {
  dnrbSurface* nurb =
      dnrbSurfaceCreateFromDNM(rationalMode, degrees, counts, points, knotTypes, knotValueCounts,
                               multiplicitiesU, multiplicitiesV, knotValuesU, knotValuesV);
  // Null is caught here so that a failed build reports only error 9052, and not 9053 from
  // dglSurfaceCreateNurb.
  if (nurb) return dglSurfaceCreateNurb(nurb);
  dpgError(9052, 2, "Failed to create dnrb surface!\n");
  return nullptr;
}

// ---- Curves of surfaces that are made from them

int dglSurfaceExtrusionSetCurve(dglSurface* surface, dglCurve* curve) {
  if (surface->type != DGL_SURFACE_EXTRUSION) return -1;
  // The surface holds a counted reference to its curve, so the pointer is exchanged through
  // dglCurveReplace and not by plain assignment.
  dglCurveReplace(&static_cast<dglSurfaceExtrusion*>(surface->data)->curve, curve);
  // Taking the curve away leaves the ranges as they were, since there is nothing to derive them
  // from.
  if (curve) withNaturalRanges(surface);
  return 0;
}

int dglSurfaceRevolveSetCurve(dglSurface* surface, dglCurve* profile) {
  if (surface->type != DGL_SURFACE_REVOLVE) return -1;
  dglCurveReplace(&static_cast<dglSurfaceRevolve*>(surface->data)->curve, profile);
  // The steps below read the profile without checking for null.
  if (!profile) return 0;
  dglSurfaceRevolveCalcPlane(surface);
  withNaturalRanges(surface);
  return 0;
}

int dglSurfaceRuledSetCurve1(dglSurface* surface, dglCurve* curve) {
  return dglSurfaceRuledSetCurves(surface, 0x1, curve, nullptr);
}

int dglSurfaceRuledSetCurve2(dglSurface* surface, dglCurve* curve) {
  return dglSurfaceRuledSetCurves(surface, 0x2, nullptr, curve);
}

// The mask tells a curve that is to be cleared from one that is to be left alone: with mask 0x2, a
// null `curve1` changes nothing, while with 0x1 it removes the first curve.
int dglSurfaceRuledSetCurves(dglSurface* surface, uint32_t mask, dglCurve* curve1,
                             dglCurve* curve2) {
  if (surface->type != DGL_SURFACE_RULED) return -1;
  auto* ruled = static_cast<dglSurfaceRuled*>(surface->data);
  if (mask & 0x1) dglCurveReplace(&ruled->curve1, curve1);
  if (mask & 0x2) dglCurveReplace(&ruled->curve2, curve2);
  // While either curve is missing, the ranges wait for the call that completes the pair.
  if (ruled->curve1 && ruled->curve2) withNaturalRanges(surface);
  return 0;
}

// Finds out whether the profile of a surface of revolution lies in a plane through the axis. Each
// point of the profile has a direction in which it turns round the axis. In a plane through the
// axis, all these directions are normal to the plane.
void dglSurfaceRevolveCalcPlane(dglSurface* surface) {
  constexpr int kSamples = 8;
  // The profile is the curve that turns round the axis of a surface of revolution. It counts as
  // flat up to this distance from a plane, relative to its largest distance from the axis. That is
  // more than the rounding of a profile in a file, and less than a visible bend.
  constexpr double kFlat = 1e-6;
  // The caller makes sure that this is a surface of revolution and that its profile is set.
  auto* revolve = static_cast<dglSurfaceRevolve*>(surface->data);
  const dglCurve* profile = revolve->curve;
  const dmdVector axis = revolve->axis;
  dmdVector turns[kSamples], best(0, 0, 0);
  revolve->crossesPlane = 0;
  for (int i = 0; i < kSamples; i++) {
    // The samples include both ends of the profile: a range from 0 to 7 is sampled at 0, 1, 2 and
    // so on up to 7.
    const double t =
        profile->range[0] + i * (profile->range[1] - profile->range[0]) / (kSamples - 1);
    double point[3];
    // A sample that can't be computed keeps this zero vector, as does a point on the axis. Neither
    // can then affect the two results, because its products with `best` are 0.
    turns[i] = {0, 0, 0};
    if (dglCurveGetPoint(profile, t, point) == -1) continue;
    // The length of this vector is the point's distance from the axis. For the z axis through the
    // origin, the point (3,0,5) gives (0,3,0).
    turns[i] = cross(axis, dmdVector(point) - dmdVector(revolve->point));
    // Points on opposite sides of the axis turn in opposite directions: after (0,3,0), the point
    // (-2,0,1) gives (0,-2,0), and the product is -6.
    if (dot(turns[i], best) < 0) revolve->crossesPlane = 1;
    // The sample furthest from the axis fixes the plane, since rounding disturbs its direction
    // least.
    if (squaredLength(turns[i]) > squaredLength(best)) best = turns[i];
  }
  const double distance = length(best);
  // `best` is still zero when no sample could be computed at a distance from the axis. There is no
  // direction to normalise then.
  if (!(distance > 0)) {
    dpgWarning(2, "Failed to calc revolve plane normal\n");
    dmdVector(axis.y, axis.z, axis.x).store(revolve->planeNormal);
    return;
  }
  best = 1 / distance * best;
  best.store(revolve->planeNormal);
  revolve->leavesPlane = 0;
  for (const dmdVector& turn : turns) {
    // With `best` now a unit vector, this length is the distance of the sample from the plane, on
    // whichever side of the axis it lies. When the furthest sample is 100 from the axis,
    // deviations up to 0.0001 still count as flat.
    if (length(cross(best, turn)) > kFlat * distance) revolve->leavesPlane = 1;
  }
}
