#include "geometry/dnrb/surface_lines.h"

#include <algorithm>
#include <vector>

#include "foundation/dpg/memory.h"
#include "geometry/dnrb/basis.h"
#include "geometry/dnrb/homogeneous.h"
#include "geometry/dnrb/polyline.h"
#include "geometry/dnrb/surface.h"

namespace {

// The parameters at which the surface is sampled in one direction, and the basis functions there.
struct Line {
  const dnrbKnotVector* vector;
  double* parameters;
  uint32_t count;
  std::vector<double> values;
  std::vector<int32_t> spans;

  Line(const dnrbKnotVector* knots, const double* lengths) : vector(knots) {
    const auto order = static_cast<int32_t>(knots->order);
    const int32_t room = (knots->knotCount - 2 * order + 1) * (order - 1) + 1;
    parameters = static_cast<double*>(dpgMalloc(sizeof(double) * room));
    dnrbKnotVectorSampleParameters(knots->order, knots->knotCount, knots->knots, lengths, &count,
                                   parameters);
    values.resize(count * knots->order);
    for (uint32_t i = 0; i < count; i++) {
      spans.push_back(dnrbKnotVectorFindSpan(knots, parameters[i]));
      dnrbBasisFunctions(knots, parameters[i], spans[i], values.data() + i * knots->order);
    }
  }

  // Computes the point at parameters[i]: the sum of the control points, each multiplied by its
  // basis function there. `points` are the control points, and each is a block of `width` numbers.
  void sum(uint32_t i, int64_t width, const double* points, double* out) const {
    const double* weights = values.data() + i * vector->order;
    const double* point = points + (spans[i] - static_cast<int32_t>(vector->order) + 1) * width;
    std::fill_n(out, width, 0.0);
    for (uint32_t j = 0; j < vector->order; j++, point += width) {
      for (int64_t k = 0; k < width; k++) out[k] += weights[j] * point[k];
    }
  }

  // Removes parameters at which the surface needn't be sampled. `points` is a grid of samples, and
  // each of its `polylines` lines in this direction has one point for each parameter. All lines
  // must stay within `tolerance` of their removed points. Point i of line j has the index i *
  // stride + j * step.
  void thin(const double (*points)[3], int32_t stride, int32_t polylines, int32_t step,
            double tolerance) {
    std::vector<uint32_t> flags(count);
    dnrbSampleMarkBreakpoints(vector->order, vector->knotCount, vector->knots, count, parameters,
                              flags.data());
    for (int32_t j = 0; j < polylines; j++) {
      dnrbPolylineThin(static_cast<int32_t>(count), points + static_cast<ptrdiff_t>(j) * step,
                       flags.data(), tolerance, -1, -1, stride);
      // All polylines keep the same samples. So a sample that this polyline needs must not be
      // removed for the polylines that follow.
      for (uint32_t& flag : flags) {
        if (flag != DNRB_POINT_REMOVED) flag = DNRB_POINT_FIXED;
      }
    }
    uint32_t kept = 0;
    for (uint32_t i = 0; i < count; i++) {
      if (flags[i] != DNRB_POINT_REMOVED) parameters[kept++] = parameters[i];
    }
    count = kept;
  }
};

}  // namespace

void dnrbControlNetChordLengthsU(int32_t countU, int32_t countV, const double (*const rows[])[4],
                                 double* lengths) {
  double total = 0;
  for (int32_t i = 1; i < countU; i++) {
    for (int32_t j = 0; j < countV; j++) {
      total += length(dnrbCartesian(rows[i][j]) - dnrbCartesian(rows[i - 1][j]));
    }
    lengths[i] += total;
  }
}

void dnrbControlNetChordLengthsV(int32_t countU, int32_t countV, const double (*const rows[])[4],
                                 double* lengths) {
  double total = 0;
  for (int32_t j = 1; j < countV; j++) {
    for (int32_t i = 0; i < countU; i++) {
      total += length(dnrbCartesian(rows[i][j]) - dnrbCartesian(rows[i][j - 1]));
    }
    lengths[j] += total;
  }
}

void dnrbSurfaceGetTessellationParameters(const dnrbSurface* surface, double tolerance,
                                          uint32_t* countU, double** uParameters, uint32_t* countV,
                                          double** vParameters) {
  const dnrbControlNet* net = surface->net;
  const int32_t netU = net->controlPointCountU;
  const int32_t netV = net->controlPointCountV;
  std::vector<double> lengths(std::max(netU, netV));
  dnrbControlNetChordLengthsU(netU, netV, net->rows, lengths.data());
  Line u(surface->knotsU, lengths.data());
  std::fill(lengths.begin(), lengths.end(), 0.0);
  dnrbControlNetChordLengthsV(netU, netV, net->rows, lengths.data());
  Line v(surface->knotsV, lengths.data());

  // The point with the indices i in u and j in v is number i * v.count + j of the grid.
  std::vector<double> grid(size_t{3} * u.count * v.count);
  auto* points = reinterpret_cast<double(*)[3]>(grid.data());
  std::vector<double> row(size_t{4} * netV);
  double* out = grid.data();
  for (uint32_t i = 0; i < u.count; i++) {
    u.sum(i, int64_t{4} * netV, net->rows[0][0], row.data());
    for (uint32_t j = 0; j < v.count; j++, out += 3) {
      double point[4];
      v.sum(j, 4, row.data(), point);
      const double weight = surface->rational ? point[3] : 1;
      for (int k = 0; k < 3; k++) out[k] = point[k] / weight;
    }
  }

  const auto gridU = static_cast<int32_t>(u.count);
  const auto gridV = static_cast<int32_t>(v.count);
  u.thin(points, gridV, gridV, 1, tolerance);
  v.thin(points, 1, gridU, gridV, tolerance);
  *countU = u.count;
  *uParameters = u.parameters;
  *countV = v.count;
  *vParameters = v.parameters;
}
