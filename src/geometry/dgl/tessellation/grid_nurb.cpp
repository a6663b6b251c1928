// Refines the lattice, which divides a NURB surface into squares. The control net determines the
// first lines; then each square is compared with the tangent plane in its middle and cut until it
// is flat.

#include <cmath>
#include <cstdlib>
#include <memory>

#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/tessellation/curve_tess.h"
#include "geometry/dgl/tessellation/grid.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/surface_lines.h"
#include "platform/plat/env.h"

namespace {

// Limits for the number of successive cuts that lead from the whole surface to one square.
struct Levels {
  uint8_t least, most;
};

// A surface is divided into squares by cuts, one after another. Returns the smallest and the
// largest number of cuts that may lead from the whole surface to one square. The environment
// variables "dglSURFACE_MIN" and "dglSURFACE_MAX" can change them and are read once.
const Levels& getLevels() {
  static const Levels levels = [] {
    const auto read = [](const char* name, uint8_t usual) {
      const char* text = plat::GetEnv(name);
      return text ? static_cast<uint8_t>(strtol(text, nullptr, 10)) : usual;
    };
    return Levels{read("dglSURFACE_MIN", 0), read("dglSURFACE_MAX", 30)};
  }();
  return levels;
}

// Cuts the square at the `count` given values of u (`direction` 0) or v (1), except for the first
// and the last one, which are the ends of the surface. Returns the part with the largest values.
dglGridSquare* cutAtLines(dglTrimContext* context, dglGridSquare* square, int direction,
                          uint32_t count, const double* values) {
  for (uint32_t i = 1; i + 1 < count; i++) {
    const int64_t value = dglTrimSnapLine(
        context, direction, std::llround(values[i] / context->quantum[direction]), kTrimNarrow);
    dglGridSquare* upper = dglGridSquareSubDivide(context, square, direction, value);
    if (upper) square = upper;
  }
  return square;
}

// Whether the surface normal turns unevenly along a line across the square, which shows a hidden
// bend. `a`, `middle` and `b` are the normals at the start, middle and end of the line.
bool turnsUnevenly(const dmdVector& a, const dmdVector& middle, const dmdVector& b,
                   double maxAngle) {
  const double toA = angleBetween(a, middle), toB = angleBetween(b, middle),
               whole = angleBetween(b, a);
  return std::fabs(toA - toB) >= maxAngle || std::fabs(whole - (toA + toB)) >= maxAngle;
}

// The surface is divided into squares. Returns in which directions (DGL_CUT_...) a twisted square
// should be cut, or 0. A narrow strip may stay close to the surface while the surface turns over
// along it, and the triangles of such a strip would face in any direction.
int findTwist(const dglGridSquare* square, double chordHeight) {
  constexpr double kMostTurn = 0.5;  // cosine of 60 degrees, which isn't seen in a single strip
  dmdVector sides[4], normals[4];
  for (int k = 0; k < 4; k++) {
    sides[k] = dmdVector(square->corners[(k + 1) % 4]->position) - square->corners[k]->position;
  }
  for (int k = 0; k < 4; k++) normals[k] = cross(sides[(k + 3) % 4], sides[k]);
  const auto turns = [&](int a, int b) {
    return dot(normals[a], normals[b]) < kMostTurn * length(normals[a]) * length(normals[b]);
  };
  const auto isWide = [&](int a, int b) {
    return std::max(squaredLength(sides[a]), squaredLength(sides[b])) > chordHeight * chordHeight;
  };
  return (isWide(1, 3) && (turns(0, 1) || turns(3, 2)) ? DGL_CUT_U : 0) |
         (isWide(0, 2) && (turns(0, 3) || turns(1, 2)) ? DGL_CUT_V : 0);
}

}  // namespace

int dglGridSquareTestNurb(const dglTrimContext* context, const dglGridSquare* square) {
  const dglSettings& limits = context->limits;
  double low[2], high[2];
  dglTrimParameters(context, square->corners[0]->place, low);
  dglTrimParameters(context, square->corners[2]->place, high);

  // Returns the parameters of a place in the square. `i` and `j` count quarters of its sides, from
  // 0 to 4.
  const auto parameters = [&](int i, int j, double uv[2]) {
    uv[0] = low[0] + i * 0.25 * (high[0] - low[0]);
    uv[1] = low[1] + j * 0.25 * (high[1] - low[1]);
  };
  const auto pointAt = [&](int i, int j) {
    double uv[2], point[3] = {};
    parameters(i, j, uv);
    dglSurfaceGetPoint(context->surface, uv, point);
    return dmdVector(point);
  };
  const auto normalAt = [&](int i, int j, dmdVector* normal) {
    double uv[2], value[3] = {};
    parameters(i, j, uv);
    const bool found = dglSurfaceGetNormal(context->surface, uv, value) == 0;
    *normal = value;
    return found;
  };

  const dmdVector middle = pointAt(2, 2);
  dmdVector normal;
  const bool hasNormal = normalAt(2, 2, &normal);
  const auto height = [&](const dmdVector& point) {
    return std::fabs(dot(point - middle, normal));
  };

  // The places that are tested first, in quarters of the square: four on its middle line along v,
  // then four on its middle line along u.
  constexpr int kSamples[8][2] = {{2, 0}, {2, 4}, {2, 3}, {2, 1}, {0, 2}, {4, 2}, {1, 2}, {3, 2}};
  dmdVector samples[8];
  double heights[8] = {};
  for (int i = 0; i < 8; i++) {
    const int cut = i < 4 ? DGL_CUT_V : DGL_CUT_U;
    samples[i] = pointAt(kSamples[i][0], kSamples[i][1]);
    if (hasNormal) heights[i] = height(samples[i]);
    if (heights[i] >= limits.maxChordHeight) return cut;
    if (i % 2 == 0) continue;
    double ends[2][3], centre[3];
    samples[i - 1].store(ends[0]);
    samples[i].store(ends[1]);
    middle.store(centre);
    if (dglCTessTurnCheck(ends[0], ends[1], centre, limits.maxEdgeAngleCos) == DGL_TURN_SHARP) {
      return cut;
    }
  }
  if (!hasNormal) return 0;

  // The middle lines of the square have been tested and gave no reason to cut it. Now its corners
  // and the places halfway to them are tested. The direction in which the surface bends more
  // towards such a place is cut. When most of the distance comes from a twist, both directions are
  // cut, as they help equally.
  const auto cutTowards = [&](double high, int alongU, int alongV) -> int {
    const double bendU = heights[alongU], bendV = heights[alongV];
    if (bendU == bendV || high > 2 * (bendU + bendV)) return DGL_CUT_U | DGL_CUT_V;
    return bendV < bendU ? DGL_CUT_U : DGL_CUT_V;
  };
  constexpr int kCornerU[4] = {4, 5, 5, 4}, kCornerV[4] = {0, 0, 1, 1};
  for (int k = 0; k < 4; k++) {
    const double high = height(square->corners[k]->position);
    if (high >= limits.maxChordHeight) return cutTowards(high, kCornerU[k], kCornerV[k]);
  }
  constexpr int kQuarters[4][2] = {{1, 1}, {3, 1}, {3, 3}, {1, 3}};
  constexpr int kQuarterU[4] = {6, 7, 7, 6}, kQuarterV[4] = {3, 3, 2, 2};
  for (int k = 0; k < 4; k++) {
    const double high = height(pointAt(kQuarters[k][0], kQuarters[k][1]));
    if (high >= limits.maxChordHeight) return cutTowards(high, kQuarterU[k], kQuarterV[k]);
  }

  int cuts = findTwist(square, limits.maxChordHeight);
  dmdVector a, b;
  if (square->cutsU == 0 && normalAt(0, 2, &a) && normalAt(4, 2, &b) &&
      turnsUnevenly(a, normal, b, limits.maxEdgeAngle)) {
    cuts |= DGL_CUT_U;
  }
  if (square->cutsV == 0 && normalAt(2, 0, &a) && normalAt(2, 4, &b) &&
      turnsUnevenly(a, normal, b, limits.maxEdgeAngle)) {
    cuts |= DGL_CUT_V;
  }
  return cuts;
}

namespace {

void refineSquare(dglTrimContext* context, dglGridSquare* square) {
  const Levels& levels = getLevels();
  const auto halve = [&](dglGridSquare* part, int direction) {
    const int64_t low = part->corners[0]->place[direction];
    const int64_t high = part->corners[2]->place[direction];
    // A square is cut near its middle. To avoid very thin triangles, the cut may be away from the
    // middle by the length of the square divided by this.
    constexpr int64_t kShare = 50;
    const int64_t middle =
        dglTrimSnapLine(context, direction, low + (high - low) / 2, (high - low) / kShare);
    return dglGridSquareSubDivide(context, part, direction, middle);
  };
  for (;;) {
    const int level = square->cutsU + square->cutsV;
    if (level >= levels.most) return;
    const int cuts =
        level < levels.least ? DGL_CUT_U | DGL_CUT_V : dglGridSquareTestNurb(context, square);
    dglGridSquare* right = cuts & DGL_CUT_U ? halve(square, 0) : nullptr;
    const bool cutAcrossV = cuts & DGL_CUT_V && halve(square, 1);
    if (cutAcrossV && right) halve(right, 1);
    if (!right && !cutAcrossV) return;
  }
}

}  // namespace

void dglGridRefineNurbLattice(dglTrimContext* context) {
  struct Free {
    void operator()(double* values) const { free(values); }
  };
  uint32_t counts[2];
  double* lines[2];
  dnrbSurfaceGetTessellationParameters(static_cast<const dnrbSurface*>(context->surface->data),
                                       context->limits.maxChordHeight, &counts[0], &lines[0],
                                       &counts[1], &lines[1]);
  const std::unique_ptr<double, Free> owners[2] = {std::unique_ptr<double, Free>(lines[0]),
                                                   std::unique_ptr<double, Free>(lines[1])};
  cutAtLines(context, context->grid.squares, 0, counts[0], lines[0]);
  for (dglGridSquare *square = context->grid.squares, *next; square; square = next) {
    next = square->next;
    cutAtLines(context, square, 1, counts[1], lines[1]);
  }
  // The cuts made so far count as a single one, so that they don't use up the number of cuts that a
  // square may have.
  for (dglGridSquare* square = context->grid.squares; square; square = square->next) {
    square->cutsU = square->cutsU > 0;
    square->cutsV = square->cutsV > 0;
  }
  for (dglGridSquare* square = context->grid.squares; square; square = square->next) {
    refineSquare(context, square);
  }
}
