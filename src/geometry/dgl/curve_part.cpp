/*
 * Finds which unit pieces of a composite curve a parameter range covers, and cuts a member to its
 * covered part. The index passed to dglCompositeGetPart has to come from such a span, as it is
 * only asserted.
 */
#include "geometry/dgl/curve_part.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "foundation/dpg/error.h"
#include "geometry/dgl/init.h"

dglMemberSpan dglGetSpan(int32_t count, const double range[2]) {
  if (!(range[0] <= range[1])) return {0, -1};
  const double first = std::clamp<double>(std::floor(range[0]), 0, count);
  // The range 1.5 to 3 gives pieces 1 and 2: an end on a joint doesn't reach the next piece.
  // Clamping precedes the cast, which huge values would overflow.
  const double end = std::clamp<double>(std::ceil(range[1]), 0, count);
  return {static_cast<int32_t>(first), static_cast<int32_t>(end) - 1};
}

dglMemberSpan dglCompositeGetSpan(const dglCurve* composite, const double range[2]) {
  return dglGetSpan(static_cast<const dglCurveComposite*>(composite->data)->curveCount, range);
}

bool dglCompositeGetPart(const dglCurve* composite, const double range[2], int32_t index,
                         dglMemberPart* part) {
  const auto* members = static_cast<const dglCurveComposite*>(composite->data);
  assert(0 <= index && index < members->curveCount);
  const dglCurve* member = members->curves[index];
  if (!member) {
    dpgError(DGL_ERROR_GEOMETRY, 2, "A composite curve lacks curve %d\n", index);
    return false;
  }
  part->curve = *member;
  part->shift = 0;
  const double start = member->range[0], length = member->range[1] - start;
  double covered[2] = {member->range[0], member->range[1]};
  // For member 2 with the range 0.5 to 1, a start at 2.5 becomes 0.75.
  if (range[0] > index) covered[0] = start + (range[0] - index) * length;
  if (range[1] < index + 1) covered[1] = start + (range[1] - index) * length;
  if (covered[0] == member->range[0] && covered[1] == member->range[1]) return true;

  double own[2];
  dglCurveTurnRange(member, covered, own);
  dglCurveCalculateInfo(&part->curve, own);
  // If a backward member from 0 to 1 is covered up to 0.25, `own` is 0.75 to 1 and the shift
  // -0.75.
  part->shift = covered[0] - own[0];
  return true;
}
