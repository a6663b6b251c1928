// Whole solids, from their edges in space to a closed mesh.
#include <algorithm>
#include <array>
#include <functional>
#include <map>

#include "geometry/dgl/forms/nurb_form.h"
#include "geometry/dgl/test_solid.h"
#include "geometry/dgl/test_surfaces.h"
#include "geometry/dgl/transform.h"
#include "geometry/dmd/matrix.h"
#include "geometry/dnrb/surface_curves.h"

namespace {

constexpr double kChord = 0.01;

// Lets loops choose an axis by number. With i = (k + 1) % 3 and j = (k + 2) % 3, axis i cross axis
// j gives axis k.
const dmdVector kAxes[3] = {kX, kY, kZ};

// Surfaces in frames of vectors.
struct Frame {
  double origin[3], x[3], y[3], z[3];

  // z follows from the other two, so the frame is right-handed. It has unit length only if a and b
  // are perpendicular unit vectors; cylinders, spheres and circles need that, since they pass z
  // on.
  Frame(const dmdVector& o, const dmdVector& a, const dmdVector& b) {
    o.store(origin);
    a.store(x);
    b.store(y);
    cross(a, b).store(z);
  }
};

// x and y may have any length here, as z is not passed on: makePlate hands over whole sides of 6
// and 2. Their order matters, because x cross y is the normal that the flag of TestSolid::face
// refers to: true where it points out of the solid.
dglSurface* plane(const dmdVector& origin, const dmdVector& x, const dmdVector& y) {
  const Frame f(origin, x, y);
  return dglSurfaceCreatePlane(f.origin, f.x, f.y, nullptr);
}

// The last argument stays 1 however long the face is: in makeCylinder the upper rim is at z = 3.
// The loops decide where the face ends, not the surface.
dglSurface* cylinder(const dmdVector& origin, const dmdVector& x, const dmdVector& y,
                     double radius) {
  const Frame f(origin, x, y);
  return dglSurfaceCreateCylinder(f.origin, f.x, f.y, f.z, radius, 1);
}

dglSurface* sphere(const dmdVector& centre, const dmdVector& x, const dmdVector& y, double radius) {
  const Frame f(centre, x, y);
  return dglSurfaceCreateSphere(f.origin, f.x, f.y, f.z, radius);
}

// Parameter 0 lies on the side of x, and the circle turns towards y. The trimmed arcs below rely
// on that: from 0 to kPi / 2 they lead from x to y.
dglCurve* circle(const dmdVector& centre, const dmdVector& x, const dmdVector& y, double radius) {
  const Frame f(centre, x, y);
  return dglCurveCreateCircle(f.origin, f.x, f.y, f.z, radius);
}

// Round the z axis.
dglCurve* ring(double z, double radius, double start = 0) {
  // Turns the frame instead of trimming the circle, so parameters count from `start`. For example,
  // ring(1, R, -half) trimmed to 0 and 2 * half covers the angles from -half to half. Rims with
  // different starts have no corners above each other.
  return circle({0, 0, z}, {std::cos(start), std::sin(start), 0},
                {-std::sin(start), std::cos(start), 0}, radius);
}

// A closed curve through the points that `at` returns for angles of a full turn.
dglCurve* closedCurve(const std::function<dmdVector(double)>& at) {
  constexpr int32_t kCount = 129;
  // The parameters are an output of the call below that nobody reads.
  double points[kCount][3], parameters[kCount];
  // 129 points make 128 steps. The remainder sends the last index back to angle 0, so the first
  // and last points are equal to the bit; at(2 * kPi) could differ from at(0) by rounding.
  for (int32_t i = 0; i < kCount; i++)
    at(2 * kPi * (i % (kCount - 1)) / (kCount - 1)).store(points[i]);
  return dglCurveCreateNurb(dnrbCurveCreateFromPoints(4, kCount, points, parameters));
}

// The midpoint rule: from 0 to 2 the steps are 0.01 wide and the first sample is at 0.005. The
// ends themselves are not evaluated, so an integrand may have its root of zero there, as w does at
// the top of makeAppleTop.
double integral(double low, double high, const std::function<double(double)>& f) {
  constexpr int kSteps = 200;
  double sum = 0;
  for (int i = 0; i < kSteps; i++) sum += f(low + (i + 0.5) * (high - low) / kSteps);
  return sum * (high - low) / kSteps;
}

// What the exact solid has, worked out by formula or integral independently of the mesh. The area
// also scales both tolerances in expectSolid.
struct Measures {
  double area, volume;
};

// Shows the rules that the other solids follow too. An edge serves two faces, in opposite
// directions: the floor takes low, the wall -low. Seen from outside the solid, a face's outer loop
// runs clockwise and a hole in it counter-clockwise. A ring runs counter-clockwise seen from
// above, which is clockwise seen from below, so the floor takes it as it is and the lid reversed.
Measures makeCylinder(TestSolid* solid) {
  const Way low = solid->closedEdge(ring(0, 2)), high = solid->closedEdge(ring(3, 2, 1));
  solid->face(cylinder(kOrigin, kX, kY, 2), true, {-low, high});
  solid->face(plane(kOrigin, kX, kY), false, {low});
  solid->face(plane({0, 0, 3}, kX, kY), true, {-high});
  // 2 pi r (h + r) = 20 pi covers the wall and both discs; the volume is 12 pi.
  return {2 * kPi * 2 * (2 + 3), kPi * 4 * 3};
}

Measures makeCone(TestSolid* solid) {
  const Way low = solid->closedEdge(ring(0, 2));
  // The radii at the two ends are the radius times the last two arguments: 2 * 1 at the floor and
  // 2 * 0 at the apex. The apex has neither an edge nor a loop, so the side is bounded by a single
  // rim.
  solid->face(dglSurfaceCreateCone(kOrigin, kX, kY, kZ, 2, 3, 1, 0), true, {-low});
  solid->face(plane(kOrigin, kX, kY), false, {low});
  return {kPi * 4 + kPi * 2 * std::hypot(2, 3), kPi * 4};
}

Measures makeFrustum(TestSolid* solid) {
  const Way low = solid->closedEdge(ring(0, 2)), high = solid->closedEdge(ring(3, 1, 2));
  // Radii 1 * 2 at the floor and 1 * 1 at the top, over a height of 3.
  solid->face(dglSurfaceCreateCone(kOrigin, kX, kY, kZ, 1, 3, 2, 1), true, {-low, high});
  solid->face(plane(kOrigin, kX, kY), false, {low});
  solid->face(plane({0, 0, 3}, kX, kY), true, {-high});
  // The slanted side has the area pi (2 + 1) sqrt(1 + 9). The volume is pi * 3 / 3 * (4 + 2 + 1) =
  // 7 pi.
  return {kPi * (4 + 1 + 3 * std::hypot(1, 3)), kPi * 7};
}

Measures makeSphere(TestSolid* solid) {
  // Without loops the face is the whole surface. The solid has no edges at all, so the mesh has to
  // close by itself at the seam and at the poles.
  solid->face(sphere(kOrigin, kX, kY, 2), true, {});
  return {16 * kPi, 32.0 / 3 * kPi};
}

Measures makeTorus(TestSolid* solid) {
  solid->face(dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, 3, kX, kZ, nullptr, 1), true, {});
  // 4 pi^2 R r and 2 pi^2 R r^2 with R = 3 and r = 1.
  return {12 * kPi * kPi, 6 * kPi * kPi};
}

// A ball with a round hole along the z axis. The sphere's poles lie along x cross y.
Measures makeRing(TestSolid* solid, const dmdVector& x, const dmdVector& y) {
  // Where the sphere of radius 2 meets the hole of radius 1: sqrt(4 - 1).
  const double half = std::sqrt(3);
  const Way low = solid->closedEdge(ring(-half, 1, 1)), high = solid->closedEdge(ring(half, 1, 4));
  solid->face(sphere(kOrigin, x, y, 2), true, {-low, high});
  // The cylinder's normal points away from its axis, here into the material, hence false. The rims
  // run opposite to those of the sphere.
  solid->face(cylinder(kOrigin, kX, kY, 1), false, {low, -high});
  // The belt of the sphere has the area 2 pi * 2 * 2 half and the wall of the hole 2 pi * 1 * 2
  // half. The volume of such a ring depends on its half height alone.
  return {2 * kPi * (2 + 1) * 2 * half, 4.0 / 3 * kPi * half * half * half};
}

Measures makeHalfBall(TestSolid* solid, const dmdVector& x, const dmdVector& y) {
  // The rim starts at 0.7, so that poles on the x axis, at the angles 0 and pi of the rim, do not
  // fall on its start.
  const Way rim = solid->closedEdge(ring(0, 2, 0.7));
  solid->face(sphere(kOrigin, x, y, 2), true, {-rim});
  solid->face(plane(kOrigin, kX, kY), false, {rim});
  // Half a sphere, 8 pi, and the disc, 4 pi.
  return {12 * kPi, 16.0 / 3 * kPi};
}

// A disc with a rounded upper edge.
Measures makeButton(TestSolid* solid) {
  const Way low = solid->closedEdge(ring(0, 3)), middle = solid->closedEdge(ring(1, 3, 2));
  const Way high = solid->closedEdge(ring(2, 2, 3));
  const double centre[3] = {0, 0, 1};
  solid->face(plane(kOrigin, kX, kY), false, {low});
  solid->face(cylinder(kOrigin, kX, kY, 3), true, {-low, middle});
  // The quarter of the tube from its outermost line, radius 3 at z = 1, to its top, radius 2 at z
  // = 2. It touches the wall and the lid without a crease.
  solid->face(dglSurfaceCreateTorus(centre, kX, kY, kZ, 2, kX, kZ, nullptr, 1), true,
              {-middle, high});
  solid->face(plane({0, 0, 2}, kX, kY), true, {-high});
  // In units of pi, the area is 9 for the floor, 6 for the wall, 2 (pi + 1) for the rounding and 4
  // for the lid. The upper layer's volume is the integral of (2 + sqrt(1 - z^2))^2 from 0 to 1: 4
  // + pi + 2/3.
  return {kPi * (9 + 6 + 2 * (kPi + 1) + 4), kPi * (9 + 4 + kPi + 2.0 / 3)};
}

// A box with the given half sides and a round hole along z.
Measures makePlate(TestSolid* solid) {
  constexpr double a = 3, b = 2, c = 1, r = 1;
  const dmdVector low[4] = {{-a, -b, -c}, {a, -b, -c}, {a, b, -c}, {-a, b, -c}};
  const dmdVector up = {0, 0, 2 * c};
  Use bottom[4], top[4], side[4];
  // Edge i leads from corner i to the next one, below and above, and side i leads up from corner
  // i. The signs in the loops below depend on these directions.
  for (int i = 0; i < 4; i++) {
    bottom[i] = solid->edge(line(low[i], low[(i + 1) % 4]));
    top[i] = solid->edge(line(low[i] + up, low[(i + 1) % 4] + up));
    side[i] = solid->edge(line(low[i], low[i] + up));
  }
  const Way holeLow = solid->closedEdge(ring(-c, r)), holeHigh = solid->closedEdge(ring(c, r, 1));
  for (int i = 0; i < 4; i++) {
    const int next = (i + 1) % 4;
    // Up at corner i, along the top, down at the next corner and back along the bottom: clockwise
    // seen from outside.
    solid->face(plane(low[i], low[next] - low[i], up), true,
                {{side[i], top[i], -side[next], -bottom[i]}});
  }
  solid->face(plane(low[0], kX, kY), false,
              {{bottom[0], bottom[1], bottom[2], bottom[3]}, -holeLow});
  // The lid needs the opposite way round to the floor, so both the order and the signs of its
  // edges are turned; turning only the signs would leave edges that do not join.
  solid->face(plane(low[0] + up, kX, kY), true, {{-top[3], -top[2], -top[1], -top[0]}, holeHigh});
  solid->face(cylinder({0, 0, -c}, kX, kY, r), false, {holeLow, -holeHigh});
  // A box of 6 by 4 by 2 has an area of 88. The hole takes two discs, 2 pi, and adds its wall, 4
  // pi. The volume is 48 - 2 pi.
  return {8 * (a * b + b * c + c * a) - 2 * kPi * r * r + 4 * kPi * r * c,
          8 * a * b * c - 2 * kPi * r * r * c};
}

// A box with all edges rounded: planes, quarters of cylinders and eighths of spheres.
Measures makeRoundedBox(TestSolid* solid) {
  // Half the distances between the centres of the corner spheres, not half the size of the box:
  // the rounding adds r on each side, which makes it 7 by 5 by 3.
  constexpr double kHalf[3] = {3, 2, 1}, r = 0.5;
  const auto centre = [&](const int(&s)[3]) {
    return dmdVector(s[0] * kHalf[0], s[1] * kHalf[1], s[2] * kHalf[2]);
  };
  // Keys: the signs of the corner, then the axis of the arc, which runs from the next axis to the
  // one after it.
  std::map<std::array<int, 4>, Use> arcs;
  // Keys: the axis, the signs along the next two axes, and which of these two faces the line
  // borders.
  std::map<std::array<int, 4>, Use> lines;
  for (int x = -1; x <= 1; x += 2) {
    for (int y = -1; y <= 1; y += 2) {
      for (int z = -1; z <= 1; z += 2) {
        const int s[3] = {x, y, z};
        for (int k = 0; k < 3; k++) {
          // The axes after k in cyclic order. The keys of both maps use this order, so the lookups
          // further down must too.
          const int i = (k + 1) % 3, j = (k + 2) % 3;
          // A quarter circle about axis k, from the side of axis i to that of axis j. At corners
          // where s[i] * s[j] is negative it turns the other way about the axis, which is why the
          // loops below choose by the product of the signs.
          arcs[{x, y, z, k}] = solid->edge(
              trimmed(circle(centre(s), s[i] * kAxes[i], s[j] * kAxes[j], r), 0, kPi / 2));
          // A line joins two corners that differ in the sign along k. It is made from the lower
          // one, or it would exist twice.
          if (s[k] > 0) continue;
          const dmdVector along = 2 * kHalf[k] * kAxes[k];
          for (int side = 0; side < 2; side++) {
            const int out = side == 0 ? i : j;
            // Side 0 begins where the arc of this corner begins, side 1 where the arc ends. So the
            // lines and arcs round a quarter cylinder meet in its corners.
            const dmdVector start = centre(s) + r * s[out] * kAxes[out];
            lines[{k, s[i], s[j], side}] = solid->edge(line(start, start + along));
          }
        }
        // a leads from y to z, b from z to x and c from x to y, as c, a, b in a closed chain. It
        // runs counter-clockwise from outside where the product of the signs is positive, so there
        // it is taken backwards.
        const Use a = arcs[{x, y, z, 0}], b = arcs[{x, y, z, 1}], c = arcs[{x, y, z, 2}];
        solid->face(sphere(centre(s), kX, kY, r), true,
                    {x * y * z > 0 ? Way{-b, -a, -c} : Way{c, a, b}});
      }
    }
  }
  for (int k = 0; k < 3; k++) {
    const int i = (k + 1) % 3, j = (k + 2) % 3;
    for (int si = -1; si <= 1; si += 2) {
      for (int sj = -1; sj <= 1; sj += 2) {
        // The corners at the two ends of the rounded edge; they differ only in the sign along k.
        int low[3], high[3];
        low[i] = high[i] = si;
        low[j] = high[j] = sj;
        low[k] = -1;
        high[k] = 1;
        const Use first = lines[{k, si, sj, 0}], second = lines[{k, si, sj, 1}];
        const Use end = arcs[{high[0], high[1], high[2], k}],
                  start = arcs[{low[0], low[1], low[2], k}];
        // Up the line on the side of axis i, over the arc to axis j, down the second line and back
        // over the arc at the lower end. Where one of the signs si and sj is turned, the same
        // chain would run the wrong way.
        const Way clockwise = {first, end, -second, -start};
        const Way other = {start, second, -end, -first};
        solid->face(cylinder(centre(low), kAxes[i], kAxes[j], r), true,
                    {si * sj > 0 ? clockwise : other});
      }
    }
    for (int sk = -1; sk <= 1; sk += 2) {
      // In the keys the signs follow the axis cyclically: after j come k and i, after i come j and
      // k. So the sign of this face is second in the first pair of keys and third in the other,
      // and the last number picks the line that is moved out along k.
      const Use left = lines[{j, sk, -1, 0}], right = lines[{j, sk, 1, 0}];
      const Use low = lines[{i, -1, sk, 1}], high = lines[{i, 1, sk, 1}];
      int corner[3];
      corner[i] = corner[j] = -1;
      corner[k] = sk;
      solid->face(plane(centre(corner) + r * sk * kAxes[k], kAxes[i], kAxes[j]), sk > 0,
                  {sk > 0 ? Way{left, high, -right, -low} : Way{low, right, -high, -left}});
    }
  }
  // The sum of the three full lengths, 12. The faces have an area of 88.
  const double sides = 2 * (kHalf[0] + kHalf[1] + kHalf[2]);
  const double faces = 8 * (kHalf[0] * kHalf[1] + kHalf[1] * kHalf[2] + kHalf[2] * kHalf[0]);
  // A body grown by r on all sides: the flat faces stay, the four quarter cylinders along each
  // axis make one whole cylinder, and the eight corners make one sphere. The volume adds a layer
  // of r over the faces to the inner box of 48.
  return {faces + 2 * kPi * r * sides + 4 * kPi * r * r, 8 * kHalf[0] * kHalf[1] * kHalf[2] +
                                                             r * faces + kPi * r * r * sides +
                                                             4.0 / 3 * kPi * r * r * r};
}

// A cylinder along z with a narrower hole across it, along x.
Measures makeCrossDrilled(TestSolid* solid) {
  constexpr double R = 2, r = 1;
  const auto rim = [solid](double side) {
    return solid->closedEdge(closedCurve([=](double t) {
      // The circle of the hole in the yz plane, lifted onto the outer cylinder: x follows from x^2
      // + y^2 = R^2.
      const double y = r * std::cos(t), z = r * std::sin(t);
      return dmdVector(side * std::sqrt(R * R - y * y), y, z);
    }));
  };
  const Way low = solid->closedEdge(ring(-3, R)), high = solid->closedEdge(ring(3, R));
  const Way left = rim(-1), right = rim(1);
  // Four loops on one face: two rims and two holes. Seen from +x the right rim runs
  // counter-clockwise, as a hole must; from -x the left one looks clockwise, so it is reversed.
  solid->face(cylinder({0, 0, -3}, kX, kY, R), true, {-low, high, right, -left});
  solid->face(cylinder(kOrigin, kY, kZ, r), false, {-right, left});
  solid->face(plane({0, 0, -3}, kX, kY), false, {low});
  solid->face(plane({0, 0, 3}, kX, kY), true, {-high});
  const auto depth = [](double y) { return 2 * std::sqrt(R * R - y * y); };
  const auto width = [](double y) { return 2 * std::sqrt(r * r - y * y); };
  // The area that the hole takes out of the wall. A strip of width dy on the cylinder is R /
  // sqrt(R^2 - y^2) = 2 R / depth(y) times wider than its shadow, and there are two such openings.
  const double missing = integral(-r, r, [=](double y) { return 4 * R / depth(y) * width(y); });
  // The wall of the hole: at angle t it is depth(r cos t) long.
  const double inside = integral(0, 2 * kPi, [=](double t) { return r * depth(r * std::cos(t)); });
  return {2 * kPi * R * (6 + R) - missing + inside,
          6 * kPi * R * R - integral(-r, r, [=](double y) { return depth(y) * width(y); })};
}

// A torus with a hole along z through its tube.
Measures makeDrilledTorus(TestSolid* solid, const dmdVector& x, const dmdVector& y) {
  constexpr double R = 3, r = 1, hole = 0.5;
  // Half the height of the tube above a point of the xy plane. Over the hole the point is at most
  // 0.5 from the middle of the tube, so the root stays at least sqrt(0.75).
  const auto half = [](double px, double py) {
    const double out = std::hypot(px, py) - R;
    return std::sqrt(r * r - out * out);
  };
  const auto rim = [=](double side) {
    return solid->closedEdge(closedCurve([=](double t) {
      const double px = R + hole * std::cos(t), py = hole * std::sin(t);
      return dmdVector(px, py, side * half(px, py));
    }));
  };
  const Way low = rim(-1), high = rim(1);
  // The frame is turned about z, which moves the seam and leaves the shape as it is. With kX the
  // hole lies on the side where the frame begins; in the turned case it lies elsewhere.
  const Frame f(kOrigin, x, y);
  solid->face(dglSurfaceCreateTorus(f.origin, f.x, f.y, f.z, R, f.x, f.z, nullptr, r), true,
              {-low, high});
  solid->face(cylinder({R, 0, 0}, kX, kY, hole), false, {low, -high});
  // Integrates over the disc of the hole in polar coordinates; the factor d is the width of a ring
  // element.
  const auto overHole = [=](const std::function<double(double, double)>& g) {
    return integral(0, hole, [=](double d) {
      return d * integral(0, 2 * kPi,
                          [=](double t) { return g(R + d * std::cos(t), d * std::sin(t)); });
    });
  };
  // The surface above and below the hole is r / half times larger than its shadow, which gives 2 r
  // / half for both sides together. The wall of the hole is added, and the volume loses a column
  // of 2 half.
  return {
      4 * kPi * kPi * R * r - overHole([=](double px, double py) { return 2 * r / half(px, py); }) +
          integral(0, 2 * kPi,
                   [=](double t) {
                     return 2 * hole * half(R + hole * std::cos(t), hole * std::sin(t));
                   }),
      2 * kPi * kPi * R * r * r - overHole([=](double px, double py) { return 2 * half(px, py); })};
}

// The part of a torus above a plane, whose tube goes beyond the axis.
Measures makeAppleTop(TestSolid* solid) {
  constexpr double R = 1, r = 2, cut = 1;
  const auto w = [](double z) { return std::sqrt(r * r - z * z); };
  // The rim has the radius 1 + sqrt(3). The tube's circle crosses the z axis at sqrt(4 - 1), about
  // 1.73, and its top is at z = 2, so the apple has a dimple between these heights.
  const double radius = R + w(cut), axis = std::sqrt(r * r - R * R);
  const Way rim = solid->closedEdge(ring(cut, radius));
  solid->face(dglSurfaceCreateTorus(kOrigin, kX, kY, kZ, R, kX, kZ, nullptr, r), true, {-rim});
  solid->face(plane({0, 0, cut}, kX, kY), false, {rim});
  // The angle round the tube runs from the cut, asin(1/2), to the axis, where R + r cos v is zero.
  // Below the crossing a slice is a full disc. Above it the slice is a ring from R - w to R + w,
  // whose area is 4 pi R w.
  return {kPi * radius * radius +
              integral(std::asin(cut / r), std::acos(-R / r),
                       [=](double v) { return 2 * kPi * r * (R + r * std::cos(v)); }),
          integral(cut, axis, [=](double z) { return kPi * (R + w(z)) * (R + w(z)); }) +
              integral(axis, r, [=](double z) { return 4 * kPi * R * w(z); })};
}

// A turned body: its outline is a curve beside the z axis or from it to it.
Measures makeTurned(TestSolid* solid, double low, double high) {
  constexpr int32_t kCount = 33;
  const auto radius = [](double z) { return std::sin(z) * (1 + 0.2 * std::sin(2 * z)); };
  double points[kCount][3], parameters[kCount];
  for (int32_t i = 0; i < kCount; i++) {
    const double z = low + i * (high - low) / (kCount - 1);
    dmdVector(0, std::max(radius(z), 0.0), z).store(points[i]);
  }
  // In floating point sin(kPi) is about 1.2e-16, not zero, so the outline would end beside the
  // axis. The comparison is exact because the caller passes kPi itself.
  if (high == kPi) points[kCount - 1][1] = 0;
  const ExactCurve profile(
      dglCurveCreateNurb(dnrbCurveCreateFromPoints(4, kCount, points, parameters)));
  // The curve is held twice, by this local handle and by the surface made from it below, so it
  // needs a second reference.
  profile->refCount++;
  std::vector<Way> loops;
  double area = 0;
  for (const double z : {low, high}) {
    const double r = radius(z);
    // An outline that begins or ends on the axis has no rim and no disc there. From 0 to 2 that
    // leaves the upper disc, from 0 to kPi none, and the turned face then gets no loops.
    if (r < 1e-9) continue;
    const Way rim = solid->closedEdge(ring(z, r, 2));
    loops.push_back(z == low ? -rim : rim);
    solid->face(plane({0, 0, z}, kX, kY), z == high, {z == low ? rim : -rim});
    area += kPi * r * r;
  }
  solid->face(dglSurfaceCreateRevolve(profile.get(), kOrigin, kZ), true, loops);
  // A central difference, for the factor sqrt(1 + r'^2) in the area of a turned surface.
  const auto slope = [=](double z) { return (radius(z + 1e-6) - radius(z - 1e-6)) / 2e-6; };
  return {area + integral(low, high,
                          [=](double z) { return 2 * kPi * radius(z) * std::hypot(1, slope(z)); }),
          integral(low, high, [=](double z) { return kPi * radius(z) * radius(z); })};
}

// A block under a wavy NURB surface, with a round hole down through it.
Measures makeRelief(TestSolid* solid) {
  constexpr int32_t kOrder = 4, kCount = 7;
  constexpr double kSize = 4, r = 0.8;
  const double knots[kCount + kOrder] = {0, 0, 0, 0, 1, 2, 3, 4, 4, 4, 4};
  double points[kCount * kCount][4];
  // The fixed seed gives the same relief in each call, so different forms of this solid can be
  // compared. Heights lie between 1 and 2, which keeps the surface well above the floor.
  Random random(3);
  for (int32_t i = 0; i < kCount * kCount; i++) {
    // The mean of three neighbouring knots: 0, 1/3, 1, 2, 3, 11/3 and 4. With control points at
    // these places, x equals u and y equals v all over the surface.
    const auto place = [&](int32_t k) { return (knots[k + 1] + knots[k + 2] + knots[k + 3]) / 3; };
    dmdVector(place(i % kCount), place(i / kCount), random.number(1, 2)).store(points[i]);
    points[i][3] = 1;
  }
  dnrbSurface* top = dnrbSurfaceCreate(kOrder, kCount + kOrder, knots, kOrder, kCount + kOrder,
                                       knots, kCount, kCount, points, 0, 0);
  // Takes x and y as parameters, which holds because of the places of the control points above.
  const auto on = [top](double x, double y) { return at(top, x, y); };
  const dmdVector low[4] = {{0, 0, 0}, {kSize, 0, 0}, {kSize, kSize, 0}, {0, kSize, 0}};
  // The border curves run with growing u or v. The last two are reversed so that high[i] leads
  // from corner i to the next, as bottom[i] does.
  const Use high[4] = {solid->edge(dglCurveCreateNurb(dnrbSurfaceCreateCurveVMin(top))),
                       solid->edge(dglCurveCreateNurb(dnrbSurfaceCreateCurveUMax(top))),
                       -solid->edge(dglCurveCreateNurb(dnrbSurfaceCreateCurveVMax(top))),
                       -solid->edge(dglCurveCreateNurb(dnrbSurfaceCreateCurveUMin(top)))};
  Use bottom[4], side[4];
  for (int i = 0; i < 4; i++) {
    bottom[i] = solid->edge(line(low[i], low[(i + 1) % 4]));
    side[i] = solid->edge(line(low[i], on(low[i].x, low[i].y)));
  }
  const dmdVector middle(2, 2, 0);
  const Way rim = solid->closedEdge(closedCurve(
      [&](double t) { return on(middle.x + r * std::cos(t), middle.y + r * std::sin(t)); }));
  const Way hole = solid->closedEdge(circle(middle, kX, kY, r));
  for (int i = 0; i < 4; i++) {
    const int next = (i + 1) % 4;
    solid->face(plane(low[i], low[next] - low[i], kZ), true,
                {{side[i], high[i], -side[next], -bottom[i]}});
  }
  solid->face(plane(kOrigin, kX, kY), false, {{bottom[0], bottom[1], bottom[2], bottom[3]}, -hole});
  solid->face(cylinder(middle, kX, kY, r), false, {hole, -rim});
  // The square without the hole: samples inside the circle count as zero.
  const auto inBlock = [=](const std::function<double(double, double)>& f) {
    return integral(0, kSize, [=](double x) {
      return integral(0, kSize,
                      [=](double y) { return std::hypot(x - 2, y - 2) < r ? 0 : f(x, y); });
    });
  };
  const auto height = [=](double x, double y) { return on(x, y).z; };
  // How much larger the surface is than its shadow. The outermost samples are 0.01 from the
  // border, so the steps of 1e-5 stay inside the surface.
  const auto slant = [=](double x, double y) {
    return std::hypot(1, (height(x + 1e-5, y) - height(x - 1e-5, y)) / 2e-5,
                      (height(x, y + 1e-5) - height(x, y - 1e-5)) / 2e-5);
  };
  const auto wall = [=](const dmdVector& from, const dmdVector& to) {
    return integral(0, kSize, [=](double t) {
      const dmdVector p = from + t / kSize * (to - from);
      return height(p.x, p.y);
    });
  };
  // Floor, upper surface and the wall of the hole; the four outer walls follow in the loop below.
  Measures measures = {
      kSize * kSize - kPi * r * r + inBlock(slant) +
          integral(0, 2 * kPi,
                   [=](double t) { return r * height(2 + r * std::cos(t), 2 + r * std::sin(t)); }),
      inBlock(height)};
  for (int i = 0; i < 4; i++) measures.area += wall(low[i], low[(i + 1) % 4]);
  // Comes last, because the curves and integrals above read `top` directly, and here it is handed
  // over to the face.
  solid->face(dglSurfaceCreateNurb(top), true, {{-high[3], -high[2], -high[1], -high[0]}, rim});
  return measures;
}

// At one corner the longest edge goes a little too far, and a tiny one leads back: a fold to the
// upper face, but not to the one in front.
Measures makeBlockWithSplinter(TestSolid* solid) {
  // The last point is less than 0.0004 from corner 4. It lies in the plane of the front face, y =
  // 0, but past the left side and above the lid.
  const dmdVector corners[] = {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0},           {0, 0, 1},
                               {3, 0, 1}, {3, 2, 1}, {0, 2, 1}, {-0.0003, 0, 1.0002}};
  std::map<std::pair<int, int>, Use> edges;
  const auto add = [&](const std::vector<int>& way) {  // counter-clockwise from outside
    Way uses;
    // Walks the corners backwards, since loops run clockwise from outside: {0, 3, 2, 1} becomes 0
    // to 1, 1 to 2, 2 to 3, 3 to 0.
    for (size_t i = way.size(); i-- > 0;) {
      const int from = way[(i + 1) % way.size()], to = way[i];
      // The smaller number comes first in the key, so the two faces at an edge find the same
      // entry. The first one creates the line, from the lower number to the higher, and the sign
      // below tells which way a face uses it.
      const auto [edge, isNew] = edges.try_emplace(std::minmax(from, to), Use{});
      const auto [low, high] = edge->first;
      if (isNew) edge->second = solid->edge(line(corners[low], corners[high]));
      uses.push_back(from == low ? edge->second : -edge->second);
    }
    // The first corner and its two neighbours give the plane, so a way must not begin beside the
    // splinter: there the tiny edge would decide the direction. The upper face therefore starts at
    // 6.
    const dmdVector &o = corners[way[0]], x = unit(corners[way[1]] - o);
    const dmdVector y = unit(corners[way.back()] - o);
    solid->face(plane(o, x, y), true, {uses});
  };
  add({0, 3, 2, 1});
  add({6, 7, 4, 8, 5});
  add({0, 1, 5, 8, 4});
  add({1, 2, 6, 5});
  add({2, 3, 7, 6});
  add({3, 0, 4, 7});
  // The plain box of 3 by 2 by 1; the splinter is far below the tolerances.
  return {22, 6};
}

// Its edges miss each other at the corners, by less than a mesh may miss.
Measures makeLooseBlock(TestSolid* solid) {
  // Each coordinate is off by up to half of this, 0.002. Two edges at a corner can thus end up to
  // sqrt(3) * 0.004, about 0.007, apart, less than kChord.
  constexpr double kLoose = 0.4 * kChord;
  Random random(7);
  const double size[3] = {3, 2, 1};
  std::map<std::pair<int, int>, Use> edges;
  // The bits of the number choose the far side along x, y and z: corner 5 is (3, 0, 1).
  const auto cornerAt = [&](int i) {
    return dmdVector(i & 1 ? size[0] : 0, i & 2 ? size[1] : 0, i & 4 ? size[2] : 0);
  };
  // Draws anew in each call, so the edges that share a corner end at different points.
  const auto near = [&](int i) {
    const auto off = [&] { return random.number(-0.5, 0.5) * kLoose; };
    // Two draws have statements of their own, because the order in which arguments are evaluated
    // is up to the compiler.
    const double x = off(), y = off();
    return cornerAt(i) + dmdVector(x, y, off());
  };
  for (const std::array<int, 4>& way : std::initializer_list<std::array<int, 4>>{
           {0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}}) {
    Way uses;
    for (int i = 4; i-- > 0;) {
      const int from = way[(i + 1) % 4], to = way[i];
      const auto [edge, isNew] = edges.try_emplace(std::minmax(from, to), Use{});
      if (isNew)
        edge->second = solid->edge(line(near(edge->first.first), near(edge->first.second)));
      uses.push_back(from < to ? edge->second : -edge->second);
    }
    // The planes go through the exact corners, so the edges do not quite lie in them either.
    const dmdVector o = cornerAt(way[0]);
    solid->face(plane(o, unit(cornerAt(way[1]) - o), unit(cornerAt(way[3]) - o)), true, {uses});
  }
  return {22, 6};
}

// A slice of a round block under a roof that hardly rises. The roof's edge over the cut is straight
// but for half a chord height: in the cone's parameters it has no straight way at all.
Measures makeFlatRoof(TestSolid* solid) {
  constexpr double R = 2, cut = 1, rise = kChord;
  constexpr int32_t kCount = 21;
  const double half = std::acos(cut / R), side = std::sqrt(R * R - cut * cut);
  double ridge[kCount][3], parameters[kCount];
  for (int32_t i = 0; i < kCount; i++) {
    const double y = side * (2.0 * i / (kCount - 1) - 1);
    // The height of the cone above the cut: 0 at the ends, where hypot is R, and rise / 2 = 0.005
    // in the middle.
    dmdVector(cut, y, rise * (1 - std::hypot(cut, y) / R)).store(ridge[i]);
  }
  const dmdVector left(cut, -side, 0), right(cut, side, 0), down(0, 0, -1);
  const Use low = solid->edge(trimmed(ring(-1, R), -half, half));
  const Use high = solid->edge(trimmed(ring(0, R), -half, half));
  const Use over =
      solid->edge(dglCurveCreateNurb(dnrbCurveCreateFromPoints(4, kCount, ridge, parameters)));
  const Use under = solid->edge(line(left + down, right + down));
  const Use start = solid->edge(line(left + down, left)),
            end = solid->edge(line(right + down, right));
  solid->face(dglSurfaceCreateCone(kOrigin, kX, kY, kZ, R, rise, 1, 0), true, {{-high, over}});
  solid->face(plane(down, kX, kY), false, {{low, -under}});
  solid->face(cylinder(down, kX, kY, R), true, {{start, high, -end, -low}});
  solid->face(plane(right, -1 * dmdVector(kY), kZ), true, {{end, -over, -start, under}});
  // The circular segment beyond x = 1, with a half angle of 60 degrees: about 2.46. The block is 1
  // high, so this is its volume too; the rise of the roof is neglected.
  const double slice = R * R * (half - std::sin(half) * std::cos(half));
  return {2 * slice + 2 * R * half + 2 * side, slice};
}

// A small cube whose lid lies above its edges, by more than a mesh may miss.
Measures makeCubeWithHighLid(TestSolid* solid) {
  // The lid's plane is 0.013 above the edges that bound it. The measures are those of the cube up
  // to the edges; the layer in between, 0.04 * 0.013, is well within the volume's tolerance.
  constexpr double kSize = 0.2, kHigh = 1.3 * kChord;
  const dmdVector corners[4] = {{0, 0, 0}, {kSize, 0, 0}, {kSize, kSize, 0}, {0, kSize, 0}};
  const dmdVector up(0, 0, kSize);
  Way low, high, sides;
  for (int i = 0; i < 4; i++) {
    low.push_back(solid->edge(line(corners[i], corners[(i + 1) % 4])));
    high.push_back(solid->edge(line(corners[i] + up, corners[(i + 1) % 4] + up)));
    sides.push_back(solid->edge(line(corners[i], corners[i] + up)));
  }
  for (int i = 0; i < 4; i++) {
    const int next = (i + 1) % 4;
    solid->face(plane(corners[i], unit(corners[next] - corners[i]), kZ), true,
                {{sides[i], high[i], -sides[next], -low[i]}});
  }
  solid->face(plane(kOrigin, kX, kY), false, {low});
  solid->face(plane(up + dmdVector(0, 0, kHigh), kX, kY), true, {-high});
  return {6 * kSize * kSize, kSize * kSize * kSize};
}

// A cylinder without a slice of its upper part: next to all of its corners an edge runs upwards, so
// that there is none for the seam.
Measures makeNotchedCylinder(TestSolid* solid) {
  constexpr double R = 2, notch = 1, floor = 2, top = 3;
  // Without the notch's angle: the points of side i are at angle i * notch, so 0 and 1 radian.
  const auto rim = [=](double angle, double z) {
    return dmdVector(R * std::cos(angle), R * std::sin(angle), z);
  };
  const dmdVector under(0, 0, floor), over(0, 0, top);
  const Way low = solid->closedEdge(ring(0, R));
  // The rest of the upper rim, from the notch round to angle 0 again; arcLow fills the gap one
  // step lower.
  const Use arcHigh = solid->edge(trimmed(ring(top, R), notch, 2 * kPi));
  const Use arcLow = solid->edge(trimmed(ring(floor, R), 0, notch));
  const Use axis = solid->edge(line(under, over));
  Use side[2], inFloor[2], inTop[2];
  for (int i = 0; i < 2; i++) {
    const dmdVector below = rim(i * notch, floor), above = rim(i * notch, top);
    side[i] = solid->edge(line(below, above));
    inFloor[i] = solid->edge(line(under, below));
    inTop[i] = solid->edge(line(over, above));
  }
  solid->face(plane(kOrigin, kX, kY), false, {low});
  // The upper loop follows the rim to angle 0, goes down into the notch, along its floor and up
  // again.
  solid->face(cylinder(kOrigin, kX, kY, R), true, {-low, {arcHigh, -side[0], arcLow, side[1]}});
  solid->face(plane(over, kX, kY), true, {{inTop[0], -arcHigh, -inTop[1]}});
  solid->face(plane(under, kX, kY), true, {{inFloor[1], -arcLow, -inFloor[0]}});
  solid->face(plane(under, kZ, kX), true, {{inFloor[0], side[0], -inTop[0], -axis}});
  // The radius cross z points towards smaller angles, into the notch, and so out of the material.
  solid->face(plane(under, 1 / R * rim(notch, 0), kZ), true,
              {{axis, inTop[1], -side[1], -inFloor[1]}});
  // The notch takes R * notch from the round wall and adds two walls of R * 1. Its floor replaces
  // the piece missing from the lid.
  return {2 * kPi * R * (R + top) - R * notch + 2 * R, kPi * R * R * top - 0.5 * R * R * notch};
}

// A shaft with a flat that is less deep than the chord height. So the two steps at its ends have no
// triangles: the cylinder and the flat have the same side there.
Measures makeFlattenedShaft(TestSolid* solid) {
  constexpr double R = 2, depth = 0.3 * kChord, top = 3;
  // About 0.055 radians: the flat is some 0.22 wide and 0.003 deep.
  const double half = std::acos(1 - depth / R);
  const Way low = solid->closedEdge(ring(0, R)), high = solid->closedEdge(ring(top, R));
  Use arcs[2], chords[2], sides[2];
  // side 1 is towards +y; end 0 and 1 are at z = 1 and z = 2.
  const auto corner = [=](int side, int end) {
    return dmdVector(R - depth, (side ? R : -R) * std::sin(half), 1 + end);
  };
  for (int i = 0; i < 2; i++) {
    arcs[i] = solid->edge(trimmed(ring(1 + i, R, -half), 0, 2 * half));
    chords[i] = solid->edge(line(corner(0, i), corner(1, i)));
    sides[i] = solid->edge(line(corner(i, 0), corner(i, 1)));
  }
  solid->face(plane(kOrigin, kX, kY), false, {low});
  solid->face(plane({0, 0, top}, kX, kY), true, {-high});
  // The third loop is a window in the wall, counter-clockwise from outside, which the flat closes
  // from behind with a clockwise one.
  solid->face(cylinder(kOrigin, kX, kY, R), true,
              {-low, high, {arcs[0], sides[1], -arcs[1], -sides[0]}});
  solid->face(plane({R - depth, 0, 0}, kY, kZ), true,
              {{sides[0], chords[1], -sides[1], -chords[0]}});
  solid->face(plane({0, 0, 1}, kX, kY), true, {{chords[0], -arcs[0]}});
  solid->face(plane({0, 0, 2}, kX, kY), false, {{arcs[1], -chords[1]}});
  // The measures of the full cylinder: the flat removes about 0.0004 of the volume.
  return {2 * kPi * R * (R + top), kPi * R * R * top};
}

// An oval tube whose wall is thinner than the chord height. The corners along its inner edges are
// beside those of the outer ones, so the polylines of the edges cross.
Measures makeOvalTube(TestSolid* solid) {
  constexpr double A = 3, B = 2, wall = 0.2 * kChord, top = 1;
  const auto oval = [=](bool isInner, double z) {
    return closedCurve([=](double angle) {
      // Both half axes lose the wall's thickness. The inner curve also starts 0.2 radians further
      // on, which puts its points between those of the outer one.
      const double shrunk = isInner ? wall : 0, t = angle + (isInner ? 0.2 : 0);
      return dmdVector((A - shrunk) * std::cos(t), (B - shrunk) * std::sin(t), z);
    });
  };
  Way low[2], high[2];
  for (int i = 0; i < 2; i++) {
    low[i] = solid->closedEdge(oval(i, 0));
    high[i] = solid->closedEdge(oval(i, top));
  }
  const double up[3] = {0, 0, 1};
  // The surface gets a curve of its own. It is computed exactly as the edge's was, so the two
  // coincide.
  solid->face(dglSurfaceCreateExtrusion(oval(false, 0), up, top), true, {-low[0], high[0]});
  solid->face(dglSurfaceCreateExtrusion(oval(true, 0), up, top), false, {low[1], -high[1]});
  solid->face(plane(kOrigin, kX, kY), false, {low[0], -low[1]});
  solid->face(plane({0, 0, top}, kX, kY), true, {-high[0], high[1]});
  const double around =
      integral(0, 2 * kPi, [=](double t) { return std::hypot(A * std::sin(t), B * std::cos(t)); });
  // Two walls and two end rings, all with the length of the outer oval, since the wall is only
  // 0.002 thick.
  return {2 * around * (top + wall), around * top * wall};
}

// A solid added here goes through all forms of AreClosedAndRight and through
// MoveWithTheirSharedEdges. The function fills an empty TestSolid and returns its exact measures.
const struct {
  const char* name;
  std::function<Measures(TestSolid*)> make;
} kSolids[] = {
    {"cylinder", makeCylinder},
    {"cone", makeCone},
    {"frustum", makeFrustum},
    {"sphere", makeSphere},
    {"torus", makeTorus},
    {"ring, poles in the hole", [](TestSolid* s) { return makeRing(s, kX, kY); }},
    {"ring, poles outside", [](TestSolid* s) { return makeRing(s, kY, kZ); }},
    {"ring, aslant",
     [](TestSolid* s) {
       // The poles point along (0, -0.6, 0.8), a unit vector. On the sphere they are 1.2 from the
       // z axis, just outside the hole of radius 1, so they lie within the face.
       return makeRing(s, kX, {0, 0.8, 0.6});
     }},
    {"half ball, pole on top", [](TestSolid* s) { return makeHalfBall(s, kX, kY); }},
    {"half ball, poles on the rim", [](TestSolid* s) { return makeHalfBall(s, kY, kZ); }},
    {"half ball, aslant",
     [](TestSolid* s) {
       return makeHalfBall(s, kX, {0, 0.8, 0.6});
     }},
    {"button", makeButton},
    {"plate with a hole", makePlate},
    {"rounded box", makeRoundedBox},
    {"cross-drilled cylinder", makeCrossDrilled},
    {"drilled torus", [](TestSolid* s) { return makeDrilledTorus(s, kX, kY); }},
    {"drilled torus, turned",
     [](TestSolid* s) {
       // Still a right-handed frame about z, so the torus is the same and only its parameters
       // begin elsewhere.
       return makeDrilledTorus(s, {-0.6, -0.8, 0}, {0.8, -0.6, 0});
     }},
    {"top of an apple", makeAppleTop},
    {"relief with a hole", makeRelief},
    {"block with a splinter", makeBlockWithSplinter},
    {"block with loose corners", makeLooseBlock},
    {"notched cylinder", makeNotchedCylinder},
    {"shaft with a shallow flat", makeFlattenedShaft},
    {"thin oval tube", makeOvalTube},
    {"slice under a flat roof", makeFlatRoof},
    {"cube with a high lid", makeCubeWithHighLid},
    {"turned ring", [](TestSolid* s) { return makeTurned(s, 0.5, 2); }},
    {"turned cup", [](TestSolid* s) { return makeTurned(s, 0, 2); }},
    {"turned drop", [](TestSolid* s) { return makeTurned(s, 0, kPi); }},
};

// The checks of the exact solid come before the mesh. A mirror image must have the same area and
// volume, so one set of expected values serves both.
void expectSolid(TestSolid* solid, const Measures& expected, bool isMirrored = false) {
  solid->check();
  if (isMirrored) solid->mirror();
  solid->tessellate();
  std::vector<Corners> triangles;
  // The triangles of all faces go into one list, since a side at the border of a face finds its
  // partner in the neighbouring face.
  for (const dglFace* face : solid->faces) {
    const std::vector<Corners> some = trianglesOf(face);
    triangles.insert(triangles.end(), some.begin(), some.end());
  }
  // Equal corners have equal coordinates; different floats of this size differ by more.
  constexpr double kEqual = 1e-9;
  std::string where;
  EXPECT_EQ(countOpenSides(triangles, kEqual, &where), 0u) << where;
  EXPECT_NEAR(areaOf(triangles), expected.area, 2 * kChord * expected.area);
  // A surface that is off by the chord height everywhere changes the volume by chord height times
  // area. For the cylinder that allows 0.63 of 37.7.
  EXPECT_NEAR(volumeOf(triangles), expected.volume, kChord * expected.area);
}

}  // namespace

TEST(Solids, AreClosedAndRight) {
  const dglSettings limits = makeLimits(kChord, 0.3, -1);
  const struct {
    const char* name;
    bool asNurbs;
    int pieces;
    bool isJoined;
    bool isMirrored;
  } forms[] = {
      {"as it is", false, 1, false, false},
      {"edges in pieces", false, 3, false, false},
      {"composite edges", false, 3, true, false},
      {"NURB surfaces", true, 2, false, false},
      {"NURB surfaces, composite edges", true, 2, true, false},
      {"mirror image", false, 2, false, true},
  };
  for (const auto& c : kSolids) {
    for (const auto& form : forms) {
      SCOPED_TRACE(std::string(c.name) + ", " + form.name);
      // Needs a new solid each time, with its options set before make runs, because make creates
      // the edges and faces.
      TestSolid solid(limits);
      solid.asNurbs = form.asNurbs;
      solid.pieces = form.pieces;
      solid.isJoined = form.isJoined;
      expectSolid(&solid, c.make(&solid), form.isMirrored);
    }
  }
}

// Each face is moved, brought to the file's units and stored before the next one is made.
TEST(Solids, MoveWithTheirSharedEdges) {
  // Turned, mirrored, twice as large and moved. The conversion of units undoes the scaling.
  constexpr double kPlacement[16] = {0, 2, 0, 0, 0, 0, -2, 0, 2, 0, 0, 0, 5, -3, 1, 1};
  constexpr double kUnits = 0.5;
  const dglSettings limits = makeLimits(kChord, 0.3, -1);
  for (const auto& c : kSolids) {
    SCOPED_TRACE(c.name);
    TestSolid solid(limits);
    solid.pieces = 2;
    const Measures measures = c.make(&solid);
    // Reads the range afresh in each call, so before and after can be compared even if a transform
    // changes it. The sample at 0.3 is off the middle, which tells a curve from its reverse.
    const auto pointsOfEdges = [&solid] {
      std::vector<dmdVector> points;
      for (const dglMSCurve* edge : solid.edges) {
        const double* range = edge->curve->range;
        for (const double share : {0.0, 0.3, 1.0}) {
          points.push_back(at(edge->curve, range[0] + share * (range[1] - range[0])));
        }
      }
      return points;
    };
    const std::vector<dmdVector> before = pointsOfEdges();
    // Every second edge is transformed before its faces, as happens to edges that are listed early.
    for (size_t i = 0; i < solid.edges.size(); i += 2) {
      dglMSCurveTransform(solid.edges[i], kPlacement, DGL_PASS_PLACEMENT);
      dglMSCurveScale(solid.edges[i], kUnits, DGL_PASS_UNITS);
    }
    // Two faces share an edge, and half of the edges have been moved already. The comparison below
    // holds only if each edge moves once per pass, however often it is reached.
    for (dglFace* face : solid.faces) {
      dglFaceTransform(face, kPlacement, DGL_PASS_PLACEMENT);
      dglFaceScale(face, kUnits, DGL_PASS_UNITS);
    }
    const std::vector<dmdVector> after = pointsOfEdges();
    for (size_t i = 0; i < before.size(); i++) {
      double expected[3];
      before[i].store(expected);
      // For example (1, 0, 0) goes to (5, -1, 1), and the units make that (2.5, -0.5, 0.5).
      dmdMatrixTransformPoint(expected, expected, kPlacement);
      expectNear(after[i], kUnits * dmdVector(expected), 1e-12);
    }
    // Twice as large and then half: the original measures still apply.
    expectSolid(&solid, measures);
  }
}

// Round holes anywhere: over poles and seams, and so many that no seam finds its way between them.
TEST(Solids, BallsWithManyFlats) {
  constexpr double R = 2;
  const dglSettings limits = makeLimits(kChord, 0.3, -1);
  struct Flat {
    dmdVector normal;
    double angle;  // of its rim, seen from the centre
  };
  for (uint32_t seed = 0; seed < 40; seed++) {
    SCOPED_TRACE(seed);
    Random random(seed);
    const RandomFrame frame(random);
    std::vector<Flat> flats;
    // Keeps a random flat if its rim is at least 0.05 radians from the others; the number of flats
    // so differs by seed.
    for (int tries = 0; tries < 50; tries++) {
      const RandomFrame direction(random);
      const Flat flat = {direction.x, random.number(0.1, 0.9)};
      const auto isApart = [&](const Flat& other) {
        // Rounding can take the product of two unit vectors a little past 1, where acos gives no
        // number.
        const double between = std::acos(std::clamp(dot(flat.normal, other.normal), -1.0, 1.0));
        return between > flat.angle + other.angle + 0.05;
      };
      if (std::all_of(flats.begin(), flats.end(), isApart)) flats.push_back(flat);
    }
    TestSolid solid(limits);
    solid.pieces = random.whole(1, 3);
    Measures measures = {4 * kPi * R * R, 4.0 / 3 * kPi * R * R * R};
    std::vector<Way> rims;
    for (const Flat& flat : flats) {
      // For an angle of 0.9 the rim's radius is about 1.57 and the cap 0.76 high.
      const double r = R * std::sin(flat.angle), height = R * (1 - std::cos(flat.angle));
      const dmdVector middle = dmdVector(frame.origin) + (R - height) * flat.normal;
      // Takes the axis that is not nearly parallel to the normal, or the cross product could
      // vanish. It is shorter than 1 as a rule, hence the scaling below.
      dmdVector x = cross(flat.normal, std::fabs(flat.normal.x) < 0.6 ? kX : kY);
      x = 1 / length(x) * x;
      // x cross y is the normal again, so the rim runs counter-clockwise from outside: right for a
      // hole in the sphere, and reversed for the flat.
      const dmdVector y = cross(flat.normal, x);
      rims.push_back(solid.closedEdge(circle(middle, x, y, r)));
      solid.face(plane(middle, x, y), true, {-rims.back()});
      // The disc replaces the cap, whose area is 2 pi R h and whose volume is pi h^2 (R - h / 3).
      measures.area += kPi * r * r - 2 * kPi * R * height;
      measures.volume -= kPi * height * height * (R - height / 3);
    }
    solid.face(sphere(frame.origin, frame.x, frame.y, R), true, rims);
    expectSolid(&solid, measures);
  }
}

// A band whose ends run opposite ways: half of it shows its back, and its sides meet in the middle.
TEST(Solids, TwistedBandsEndWhereTheirSidesCross) {
  const dglSettings limits = makeLimits(kChord, 0.3, -1);
  for (const bool asNurb : {false, true}) {
    SCOPED_TRACE(asNurb);
    dglSurface* band =
        dglSurfaceCreateRuled(line({0, 0, 0}, {1, 0, 0}), line({1, 10, 0.1}, {0, 10, 0.1}));
    if (asNurb) {
      // The conversion returns a new surface, so the ruled one is released before the pointer is
      // replaced.
      dglSurface* nurb = dglSurfaceToNurb(band);
      dglSurfaceRelease(band);
      band = nurb;
    }
    dglFace* face = wholeFace(band, limits.tolerance);
    dotOctree* octree = dotOctreeCreate();
    ASSERT_NE(dglFaceGetTessellation(octree, face, limits, DGL_TESSELLATE_FACETS), nullptr);
    // The width shrinks from 1 to 0 at the middle and grows again, over a length of 10: area 5.
    // The 22 is roughly the length of the border, two ends of 1 and two sides of 10.
    EXPECT_NEAR(areaOf(trianglesOf(face)), 5, kChord * 22);  // differences arise along its sides
    dglFaceDelete(face);
    dotOctreeDelete(octree);
  }
}

// A modeller may miss the place where a rim begins, and next to an apex that is a large part of the
// way round. In space the rim is closed.
TEST(Solids, RimsMayMissTheirStartInTheParameterPlane) {
  constexpr double top = 0.1, missed = 0.3;  // radians
  const dglSettings limits = makeLimits(kChord, 0.3, -1);
  TestSolid solid(limits);
  const Way low = solid.closedEdge(ring(0, 2)), high = solid.closedEdge(ring(3, top));
  dglFace* side =
      solid.face(dglSurfaceCreateCone(kOrigin, kX, kY, kZ, 1, 3, 2, top), true, {-low, high});
  solid.face(plane(kOrigin, kX, kY), false, {low});
  solid.face(plane({0, 0, 3}, kX, kY), true, {-high});
  for (dglLoop* loop = side->loops; loop; loop = loop->next) {
    dglEdge* edge = loop->edges;
    const bool isHigh = edge->edge == high[0].edge;
    // The upper rim stops at about 5.98 instead of 2 pi. At a radius of 0.1 this gap is 0.03 long
    // in space.
    const double end = 2 * kPi - (isHigh ? missed : 0), height = isHigh ? 1 : 0;
    double list[9][3];
    for (int i = 0; i < 9; i++) {
      // The lower rim is used backwards on this face, so its u falls from 2 pi to 0 while that of
      // the upper one grows.
      dmdVector(end * (isHigh ? i : 8 - i) / 8, height, 0).store(list[i]);
    }
    dglEdgeSetPSCurve(edge, dglCurveCreatePSList(9, list));
  }
  const double slope = std::hypot(3, 2 - top);
  expectSolid(&solid, {kPi * (4 + top * top + (2 + top) * slope), kPi * (4 + 2 * top + top * top)});
}

// At the pole of a sphere, every u leads to the same point, so a modeller may name any.
TEST(Solids, HalvesOfABallMeetAtItsPoles) {
  const dglSettings limits = makeLimits(kChord, 0.3, -1);
  for (const int count : {2, 3, 9}) {
    for (const double atPole : {0.0, 1.0, -2.0}) {
      SCOPED_TRACE(std::to_string(count) + " points, u at the poles " + std::to_string(atPole));
      TestSolid solid(limits);
      Use meridians[2];  // at u = 0 and pi, from the lower pole to the upper one
      for (const int i : {0, 1}) {
        const dmdVector x = {i ? -1.0 : 1.0, 0, 0};
        // Starts at the lower pole, passes through x at a quarter turn and ends at the upper pole.
        meridians[i] = solid.edge(trimmed(circle(kOrigin, {0, 0, -1}, x, 1), 0, kPi));
      }
      for (const int i : {0, 1}) {
        // Up one meridian and down the other; the second face takes them in exchanged roles.
        const Way way = {meridians[i], -meridians[1 - i]};
        dglFace* half = solid.face(sphere(kOrigin, kX, kY, 1), true, {way});
        for (dglEdge* edge = half->loops->edges; edge; edge = edge->next) {
          const bool isFirst = edge->edge == way[0].edge;
          double list[9][3];
          for (int k = 0; k < count; k++) {
            // Both ends of the list are poles, so with two points nothing but atPole is left. The
            // way down lies at (i + 1) * kPi: for the second half that is 2 pi, not 0, so that its
            // u runs on from pi.
            const double u = k % (count - 1) == 0 ? atPole : isFirst ? i * kPi : (i + 1) * kPi;
            const double v = kPi * (double(k) / (count - 1) - 0.5);
            dmdVector(u, isFirst ? v : -v, 0).store(list[k]);
          }
          dglEdgeSetPSCurve(edge, dglCurveCreatePSList(count, list));
        }
      }
      expectSolid(&solid, {4 * kPi, 4 * kPi / 3});
    }
  }
}
