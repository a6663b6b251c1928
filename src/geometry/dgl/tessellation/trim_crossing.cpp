#include "geometry/dgl/tessellation/trim_crossing.h"

#include <cmath>

#include "geometry/dgl/search/find.h"
#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dmd/vector.h"

bool dmdSegmentIntersect2D(const dglTrimSide2D& a, const dglTrimSide2D& b, dglPlace* crossing) {
  const dglWide atStart = dglTurn(a.start, a.end, b.start), atEnd = dglTurn(a.start, a.end, b.end);
  if (dglSign(atStart) * dglSign(atEnd) >= 0) return false;
  if (dglSign(dglTurn(b.start, b.end, a.start)) * dglSign(dglTurn(b.start, b.end, a.end)) >= 0) {
    return false;
  }
  const dglPlace way = b.end - b.start;
  for (int i = 0; i < 2; i++) {
    (*crossing)[i] = b.start[i] + dglDivideRounded(atStart * way[i], atStart - atEnd);
  }
  return true;
}

namespace {

// A side of a polygon stands for a straight line in space between its ends. Takes the point of this
// line that belongs to `near`, a place on the side, and sets `foot` to the place on the surface
// that is nearest to the point. False when there is no such place, or more than one.
bool findFoot(const dglTrimContext* context, const dglTrimSide2D& side, const dglPlace& near,
              dglPlace* foot) {
  const dglPlace way = side.end - side.start, part = near - side.start;
  const int longer = std::abs(way[0]) <= std::abs(way[1]);
  const double share = static_cast<double>(part[longer]) / way[longer];
  double uv[2][2], ends[2][3], point[3], guess[2], found[2], onSurface[3];
  dglTrimParameters(context, side.start, uv[0]);
  dglTrimParameters(context, side.end, uv[1]);
  dglTrimParameters(context, near, guess);
  for (int i = 0; i < 2; i++) {
    if (dglSurfaceGetPoint(context->surface, uv[i], ends[i])) return false;
  }
  ((1 - share) * dmdVector(ends[0]) + share * dmdVector(ends[1])).store(point);
  const int32_t result =
      dglSurfaceFindPoint(context->surface, guess, point, context->limits.tolerance, found,
                          onSurface, nullptr, nullptr);
  constexpr int32_t kPlaces = DGL_FIND_FOUND | DGL_FIND_SECOND;
  if (result < 0 || (result & kPlaces) != DGL_FIND_FOUND) return false;
  *foot = dglTrimQuantise(context, found);
  return true;
}

}  // namespace

void dglTrimRefineCrossing(const dglTrimContext* context, dglTrimSide2D a, dglTrimSide2D b,
                           dglPlace* crossing) {
  constexpr int kMostRounds = 5;  // each moves the place about a quarter as far as the last one
  if (context->surface->type == DGL_SURFACE_PLANE) return;
  for (int round = 0; round < kMostRounds; round++) {
    dglPlace footA, footB, place;
    if (!findFoot(context, a, *crossing, &footA) || !findFoot(context, b, *crossing, &footB)) {
      return;
    }
    // footA and footB are the places on the surface through which the two sides really pass near
    // the crossing. Bend both sides there, and look which of their halves cross now.
    const dglTrimSide2D halvesA[2] = {{a.start, footA}, {footA, a.end}};
    const dglTrimSide2D halvesB[2] = {{b.start, footB}, {footB, b.end}};
    bool crosses = false;
    for (int i = 0; i < 4 && !crosses; i++) {
      crosses = dmdSegmentIntersect2D(halvesA[i / 2], halvesB[i % 2], &place);
      if (!crosses) continue;
      a = halvesA[i / 2];
      b = halvesB[i % 2];
    }
    if (!crosses || place == *crossing) return;
    *crossing = place;
  }
}
