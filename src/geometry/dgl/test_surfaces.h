// Seeded random surfaces of every kind for tests, trimmed or whole.
#pragma once

#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/test_shapes.h"

// Builds exact surfaces of random shape and place from one Random, and can wrap a surface in a
// face. randomSurface first draws a RandomFrame, then creates the requested type in that frame,
// taking profile curves from randomCurve where the type needs them. Each draw advances the shared
// Random, so adding or reordering draws changes the surfaces that follow for the same seed.
// wholeFace is independent of this and accepts any surface.
constexpr dglSurfaceType kSurfaceTypes[] = {
    DGL_SURFACE_CONE,  DGL_SURFACE_CYLINDER, DGL_SURFACE_EXTRUSION,
    DGL_SURFACE_NURB,  DGL_SURFACE_PLANE,    DGL_SURFACE_REVOLVE,
    DGL_SURFACE_RULED, DGL_SURFACE_SPHERE,   DGL_SURFACE_TORUS};

// A random frame: an origin and three unit axes at right angles.
struct RandomFrame {
  double origin[3], x[3], y[3], z[3];

  explicit RandomFrame(Random& random) {
    random.vector().store(origin);
    dmdVector a;
    // Very short vectors are drawn again, since the division by the length would magnify their
    // rounding errors or divide by zero.
    do { a = random.vector(); } while (length(a) < 0.1);
    a = 1 / length(a) * a;
    // The helper axis is never nearly parallel to `a`: with |a.x| < 0.5 the cross product is
    // longer than 0.86, otherwise |a.y| is at most 0.87 and it is at least 0.5 long.
    dmdVector b = cross(a, std::fabs(a.x) < 0.5 ? dmdVector(1, 0, 0) : dmdVector(0, 1, 0));
    b = 1 / length(b) * b;
    a.store(x);
    b.store(y);
    cross(a, b).store(z);
  }
  dmdVector at(double a, double b, double c) const {
    return dmdVector(origin) + a * dmdVector(x) + b * dmdVector(y) + c * dmdVector(z);
  }
};

inline dglSurface* withRange(dglSurface* surface, double u0, double u1, double v0, double v1) {
  double u[2] = {u0, u1}, v[2] = {v0, v1};
  dglSurfaceSetRange(surface, u, v);
  return surface;
}

// Creates an open random curve in the frame's xy plane that rises along x and doesn't meet itself.
inline dglCurve* randomCurve(Random& random, const RandomFrame& frame, double height) {
  constexpr int32_t kCount = 6;
  double points[kCount][3], parameters[kCount];
  for (int32_t i = 0; i < kCount; i++) {
    // With height 1.5, the points have x = 0, 1, ... 5 and y between 1.1 and 1.9.
    frame.at(i, height + random.number(-0.4, 0.4), 0).store(points[i]);
  }
  if (random.whole(0, 3) == 0) return dglCurveCreatePolyline(kCount, points);
  return dglCurveCreateNurb(dnrbCurveCreateFromPoints(4, kCount, points, parameters));
}

inline ExactSurface randomSurface(Random& random, dglSurfaceType type) {
  const RandomFrame f(random);
  // The range in u is at most 6 long, just below a full turn of about 6.28.
  const double u = random.number(-3, 3), uEnd = u + random.number(0.5, 6);
  const bool whole = random.whole(0, 1);
  const auto trim = [&](dglSurface* surface, double v0, double v1) {
    return ExactSurface(whole ? surface : withRange(surface, u, uEnd, v0, v1));
  };
  switch (type) {
    case DGL_SURFACE_CONE:
      return trim(
          dglSurfaceCreateCone(f.origin, f.x, f.y, f.z, random.number(0.5, 3),
                               random.number(0.5, 3), random.number(0, 2), random.number(0, 2)),
          0, 1);
    case DGL_SURFACE_CYLINDER:
      return trim(dglSurfaceCreateCylinder(f.origin, f.x, f.y, f.z, random.number(0.5, 3), 2), -1,
                  3);
    case DGL_SURFACE_EXTRUSION: {
      // unused
      double direction[3];  // across the curve's plane, or aslant
      (dmdVector(f.z) + (whole ? 0.7 : 0) * dmdVector(f.x)).store(direction);
      return ExactSurface(dglSurfaceCreateExtrusion(randomCurve(random, f, 0), direction, 2));
    }
    case DGL_SURFACE_NURB:
      return ExactSurface(dglSurfaceCreateNurb(
          random.surface(random.whole(3, 4), 6, random.whole(3, 4), 5, whole, 0.2).release()));
    case DGL_SURFACE_REVOLVE:
      // The curve's points stay at least 1.1 away from the axis, which runs through the origin
      // along x.
      return ExactSurface(dglSurfaceCreateRevolve(randomCurve(random, f, 1.5), f.origin, f.x));
    case DGL_SURFACE_RULED: {
      RandomFrame above = f;
      // Only the origin moves, by 2 along z, so the two curves lie in parallel planes and can't
      // meet.
      f.at(0, 0, 2).store(above.origin);
      return ExactSurface(
          dglSurfaceCreateRuled(randomCurve(random, f, 0), randomCurve(random, above, 0)));
    }
    case DGL_SURFACE_SPHERE:
      return trim(dglSurfaceCreateSphere(f.origin, f.x, f.y, f.z, random.number(0.5, 3)), -1, 1.2);
    case DGL_SURFACE_TORUS:
      return trim(dglSurfaceCreateTorus(f.origin, f.x, f.y, f.z, 3, f.x, f.z, nullptr,
                                        random.number(0.5, 2)),
                  -2, 2);
    default:
      // A plane gets these finite ranges even when `whole` is set, because it is infinite by
      // itself. A type without a case of its own also ends up here.
      return ExactSurface(
          withRange(dglSurfaceCreatePlane(f.origin, f.x, f.y, nullptr), -2, 5, 1, 3));
  }
}

// Creates a face whose boundary is that of the whole surface.
inline dglFace* wholeFace(dglSurface* surface, double tolerance = kNoLimit) {
  dglFace* face = dglFaceCreate();
  // The surface must be set before dglLoopBuildDefault, which is given only the face and the empty
  // loop to work from.
  dglFaceSetSurface(face, surface);
  dglLoop* loop = dglLoopCreate();
  dglLoopBuildDefault(face, loop, tolerance);
  loop->type = DGL_LOOP_OUTER;
  dglFaceAddLoop(face, loop);
  return face;
}
