// Points and normals of exact surfaces.
//
// Parameters may lie outside the surface's ranges. In a closed direction they wrap round; an open
// NURB surface ends at its edges. The backward flag is ignored: for the outward normal of a face,
// reverse the normal when dglSurfaceIsForward returns false.
//
// Meaning of (u, v) for each kind of surface, with angles in radians:
//   cone, cylinder  u from axisX towards axisY, v along axisZ
//   extrusion       u is the curve's parameter, v runs along the direction
//   plane           u along axisX, v along axisY
//   revolve         u turns the profile round the axis, v is the profile's parameter
//   ruled           u from 0 to 1 along both curves, v from the first curve to the second
//   sphere          longitude and latitude
//   torus           u round the axis, v round the tube
#pragma once

struct dglSurface;

// Computes the point at the parameters `uv`. Returns 0, or -1 after it has reported an error.
int dglSurfaceGetPoint(const dglSurface* surface, const double uv[2], double point[3]);

// Computes the unit normal in the direction of (derivative by u) x (derivative by v). That also
// works at a pole, where a whole side of the surface is one point. The normal is zero where there
// is none. Returns 0, or -1 when a point can't be computed.
int dglSurfaceGetNormal(const dglSurface* surface, const double uv[2], double normal[3]);
