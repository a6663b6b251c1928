// Points and normals of exact surfaces.
//
// Parameters aren't held to the surface's ranges. Surfaces that are closed in a direction take them
// round; open NURB surfaces end at their edges. The backward flag doesn't count: for the outward
// side of a face turn the normal over when dglSurfaceIsForward says no.
//
// How each kind runs with (u, v), angles in radians:
//   cone, cylinder  u from axisX towards axisY, v along axisZ
//   extrusion       u is the curve's parameter, v runs along the direction
//   plane           u along axisX, v along axisY
//   revolve         u turns the profile round the axis, v is the profile's parameter
//   ruled           u runs along both curves by the share of their ranges, v from the first curve
//                   to the second
//   sphere          longitude and latitude
//   torus           u round the axis, v round the tube
#pragma once

struct dglSurface;

// 0, or -1 after a report.
int dglSurfaceGetPoint(const dglSurface* surface, const double uv[2], double point[3]);

// Unit length, along (by u) x (by v), also in poles; zero where there is none. -1 when it can't be
// computed.
int dglSurfaceGetNormal(const dglSurface* surface, const double uv[2], double normal[3]);
