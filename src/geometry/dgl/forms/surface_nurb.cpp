/*
 * Converts planes, cylinders, cones, spheres, tori and swept surfaces to NURB surfaces.
 * `dglSurfaceToNurb` picks the converter by type and afterwards carries over the sense and the
 * offset, which the converters leave out, so a converter called directly gives the plain surface
 * without them. Converters of surfaces that turn round an axis build at most one turn and let
 * `wrap` extend the parameter range beyond it.
 */
#include <cmath>
#include <memory>
#include <numbers>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/forms/nurb_form.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/surface_create.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;

// Returns the end of a range of angles (in radians) as the NURB surface has it. Such a surface
// covers at most one turn, so the range is cut there if it is `closed`, a whole turn or more.
double endAngle(const double range[2], bool closed) { return closed ? range[0] + kTurn : range[1]; }

double endU(const dglSurface* surface) {
  return endAngle(surface->rangeU, surface->flags & DGL_SURFACE_CLOSED_U);
}

// Makes the NURB form of `surface` from `nurb`, which it takes ownership of. Returns null when
// `nurb` is null. When a range of `surface` is more than one turn, the new range continues beyond
// the end of the closed NURB surface.
dglSurface* wrap(const dglSurface* surface, dnrbSurface* nurb) {
  if (!nurb) return nullptr;
  constexpr double kRounding = 1e-10;  // rounding errors of added angles
  dglSurface* result = dglSurfaceCreateNurb(nurb);
  // Measures a range in turns, because the closed NURB surface runs from 0 to 1 in one turn. A
  // range from 0 to 3 pi gives 0 to 1.5. `wide` is filled in either way, but is to be used only
  // when the result is true, for a closed range of more than one turn.
  const auto widen = [](const double range[2], uint32_t closed, double wide[2]) {
    wide[0] = 0;
    wide[1] = (range[1] - range[0]) / kTurn;
    return closed && range[1] > range[0] + kTurn + kRounding;
  };
  double wide[2];
  if (widen(surface->rangeU, surface->flags & DGL_SURFACE_CLOSED_U, wide)) {
    dglSurfaceSetRangeU(result, wide);
  }
  // Of the surfaces that come here, only the torus is widened in v. For a cylinder or cone v runs
  // along the axis, and for a surface of revolution along the profile, so dividing by a turn would
  // make no sense.
  if (surface->type == DGL_SURFACE_TORUS &&
      widen(surface->rangeV, surface->flags & DGL_SURFACE_CLOSED_V, wide)) {
    dglSurfaceSetRangeV(result, wide);
  }
  return result;
}

// The cylinder and the cone are built from a start point and a height. With v from 2 to 5 the
// start is the frame's point plus 2 * axisZ, and the height is 3.
void pointOnAxis(const dglSurfaceFrame& frame, double v, double point[3]) {
  (dmdVector(frame.point) + v * dmdVector(frame.axisZ)).store(point);
}

// Whether the normals of a surface and of its NURB form point to the same side. They may not when
// the axes of the surface are a left-handed system.
bool normalsAgree(const dglSurface* surface, const dglSurface* nurb) {
  const auto normalInTheMiddle = [](const dglSurface* s) {
    const double uv[2] = {0.5 * (s->rangeU[0] + s->rangeU[1]), 0.5 * (s->rangeV[0] + s->rangeV[1])};
    double normal[3];
    // Where there is no normal, the zero vector makes the dot product 0, which counts as
    // agreement, so the surface isn't turned.
    return dglSurfaceGetNormal(s, uv, normal) ? dmdVector(0, 0, 0) : dmdVector(normal);
  };
  return dot(normalInTheMiddle(surface), normalInTheMiddle(nurb)) >= 0;
}

// Gives null for a type that isn't listed, and also when the converter fails.
dglSurface* convert(const dglSurface* surface) {
  switch (surface->type) {
    case DGL_SURFACE_CONE:
      return dglSurfaceConeToNurb(surface);
    case DGL_SURFACE_CYLINDER:
      return dglSurfaceCylinderToNurb(surface);
    case DGL_SURFACE_EXTRUSION:
      return dglSurfaceExtrusionToNurb(surface);
    case DGL_SURFACE_PLANE:
      return dglSurfacePlaneToNurb(surface);
    case DGL_SURFACE_REVOLVE:
      return dglSurfaceRevolveToNurb(surface);
    case DGL_SURFACE_RULED:
      return dglSurfaceRuledToNurb(surface);
    case DGL_SURFACE_SPHERE:
      return dglSurfaceSphereToNurb(surface);
    case DGL_SURFACE_TORUS:
      return dglSurfaceTorusToNurb(surface);
  }
  return nullptr;
}

}  // namespace

dglSurface* dglSurfaceToNurb(const dglSurface* surface) {
  if (!surface || !surface->data) return nullptr;
  dglSurface* nurb = convert(surface);
  if (!nurb) return nullptr;
  const uint8_t type = surface->type;
  // For swept surfaces the normals aren't compared but taken to agree, so `turned` stays false.
  const bool swept = type == DGL_SURFACE_EXTRUSION || type == DGL_SURFACE_REVOLVE ||
                     type == DGL_SURFACE_RULED;  // their middles aren't the same point
  const bool turned = !swept && !normalsAgree(surface, nurb);
  // The new surface starts out forward. A forward source needs a flip if the normals are turned,
  // and a backward source needs one if they aren't. For a backward source with turned normals the
  // two cancel out.
  if (dglSurfaceIsForward(surface) == turned) dglSurfaceFlipSense(nurb);
  if (surface->flags & DGL_SURFACE_OFFSET) {
    // An offset is measured along the surface's own normals, so 0.5 must become -0.5 when these
    // point the other way.
    dglSurfaceSetOffset(nurb, turned ? -surface->offset : surface->offset);
  }
  return nurb;
}

// The size of the cone changes linearly with v. With scaleZ 2, slope -0.5 and v from 0 to 2, it
// goes from 2 to 1 over a height of 2.
dglSurface* dglSurfaceConeToNurb(const dglSurface* surface) {
  const auto* cone = static_cast<const dglSurfaceCone*>(surface->data);
  const double *u = surface->rangeU, *v = surface->rangeV;
  double start[3];
  pointOnAxis(cone->frame, v[0], start);
  return wrap(surface, dnrbSurfaceCreateCone(start, cone->frame.axisX, cone->frame.axisY,
                                             cone->frame.axisZ, cone->scaleZ + cone->slope * v[0],
                                             cone->scaleZ + cone->slope * v[1], v[1] - v[0], u[0],
                                             endU(surface)));
}

// The size is 1 because the lengths of the frame's axes already hold the radius. The height
// likewise counts in lengths of axisZ.
dglSurface* dglSurfaceCylinderToNurb(const dglSurface* surface) {
  const auto* frame = static_cast<const dglSurfaceFrame*>(surface->data);
  const double *u = surface->rangeU, *v = surface->rangeV;
  double start[3];
  pointOnAxis(*frame, v[0], start);
  return wrap(surface, dnrbSurfaceCreateCylinder(start, frame->axisX, frame->axisY, frame->axisZ, 1,
                                                 v[1] - v[0], u[0], endU(surface)));
}

// The curve is cut to the range in u before it is swept, so `wrap` has nothing to widen here. The
// range in v gives multiples of the direction.
dglSurface* dglSurfaceExtrusionToNurb(const dglSurface* surface) {
  const auto* extrusion = static_cast<const dglSurfaceExtrusion*>(surface->data);
  dglCurve* curve = dglCurveToNurb(extrusion->curve, surface->rangeU);
  if (!curve) return nullptr;
  dnrbSurface* nurb =
      dnrbSurfaceCreateExtrusion(static_cast<const dnrbCurve*>(curve->data), extrusion->direction,
                                 surface->rangeV[0], surface->rangeV[1]);
  // The curve owns the NURB data that the call above reads, so it can't be released earlier.
  dglCurveRelease(curve);
  return nurb ? dglSurfaceCreateNurb(nurb) : nullptr;
}

dglSurface* dglSurfacePlaneToNurb(const dglSurface* surface) {
  // Clears the offset in a shallow copy, which shares `data` with the source and mustn't be
  // released. With the flag left on, the corners would contain the offset and `dglSurfaceToNurb`
  // would add it a second time.
  dglSurface base = *surface;
  base.flags &= ~DGL_SURFACE_OFFSET;
  double corners[12];
  for (int i = 0; i < 4; i++) {
    // The order of the corners is (u0, v0), (u1, v0), (u0, v1), (u1, v1), with u changing fastest.
    const double uv[2] = {surface->rangeU[i % 2], surface->rangeV[i / 2]};
    if (dglSurfaceGetPoint(&base, uv, corners + 3 * i)) return nullptr;
  }
  return dglSurfaceCreateNurb(dnrbSurfaceCreateBilinear(corners));
}

// The profile runs in v and the turn in u, so the curve is cut to the range in v, while the range
// in u gives the angles.
dglSurface* dglSurfaceRevolveToNurb(const dglSurface* surface) {
  const auto* revolve = static_cast<const dglSurfaceRevolve*>(surface->data);
  dglCurve* profile = dglCurveToNurb(revolve->curve, surface->rangeV);
  if (!profile) return nullptr;
  dnrbSurface* nurb = dnrbSurfaceCreateRevolve(revolve->point, revolve->axis, revolve->planeNormal,
                                               static_cast<const dnrbCurve*>(profile->data),
                                               surface->rangeU[0], endU(surface));
  dglCurveRelease(profile);
  return wrap(surface, nurb);
}

// Only u can exceed a turn and is cut by `endU`. The range in v is passed on as it is.
dglSurface* dglSurfaceSphereToNurb(const dglSurface* surface) {
  const auto* frame = static_cast<const dglSurfaceFrame*>(surface->data);
  return wrap(surface, dnrbSurfaceCreateSphere(frame->point, frame->axisX, frame->axisY,
                                               frame->axisZ, 1, surface->rangeU[0], endU(surface),
                                               surface->rangeV[0], surface->rangeV[1]));
}

// Both parameters are angles here, so each is cut to one turn on its own and `wrap` may widen
// both.
dglSurface* dglSurfaceTorusToNurb(const dglSurface* surface) {
  const auto* t = static_cast<const dglSurfaceTorus*>(surface->data);
  const double* v = surface->rangeV;
  return wrap(surface, dnrbSurfaceCreateTorus(t->point, t->majorAxisX, t->majorAxisY, t->majorAxisZ,
                                              t->minorAxisX, t->minorAxisY, t->minorAxisZ, 1, 1,
                                              surface->rangeU[0], endU(surface), v[0],
                                              endAngle(v, surface->flags & DGL_SURFACE_CLOSED_V)));
}
