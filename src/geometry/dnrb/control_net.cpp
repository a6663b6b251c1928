/*
 * Stores the control points of a surface as a grid and copies, reads and transforms them. A net
 * has three allocations: the record, a table of row pointers and one block with all points, row
 * after row. Work on the whole net can therefore treat rows[0] as a flat array of pointCount()
 * points. A row is also contiguous, but a column has to be gathered point by point.
 */
#include "geometry/dnrb/control_net.h"

#include <algorithm>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "geometry/dnrb/control_polygon.h"
#include "geometry/dnrb/homogeneous.h"

namespace {

int32_t pointCount(const dnrbControlNet* net) {
  return net->controlPointCountU * net->controlPointCountV;
}

}  // namespace

dnrbControlNet* dnrbControlNetCreate(int32_t countU, int32_t countV) {
  auto* net = static_cast<dnrbControlNet*>(dpgMalloc(sizeof(dnrbControlNet)));
  net->controlPointCountU = countU;
  net->controlPointCountV = countV;
  net->rows = static_cast<double(**)[4]>(dpgMalloc(sizeof(net->rows[0]) * countU));
  auto* block = static_cast<double(*)[4]>(dpgMalloc(sizeof(double[4]) * countU * countV));
  // With countV = 4, row 2 begins at point 8 of the block. The index is widened before the
  // multiplication, so the offset isn't limited to 32 bits. Only rows[0] keeps the address of the
  // block, so countU must be at least 1.
  for (int32_t i = 0; i < countU; i++) net->rows[i] = block + static_cast<ptrdiff_t>(i) * countV;
  return net;
}

dnrbControlNet* dnrbControlNetCopy(const dnrbControlNet* net) {
  if (!net) return nullptr;
  dnrbControlNet* copy = dnrbControlNetCreate(net->controlPointCountU, net->controlPointCountV);
  // Copies doubles, four for each point: 24 for a net of 2 by 3. The row pointers aren't copied,
  // because those of the copy must point into its own block.
  std::copy_n(net->rows[0][0], 4 * pointCount(net), copy->rows[0][0]);
  return copy;
}

void dnrbControlNetDelete(dnrbControlNet* net) {
  // The block goes first, since its address is read from the table that is freed next.
  if (net && net->rows) free(net->rows[0]);
  if (net) free(net->rows);
  free(net);
}

int dnrbControlNetCheck(const dnrbControlNet* net) {
  if (!net || !net->rows) return -1;
  const auto end = net->rows + net->controlPointCountU;
  // One null row pointer is enough to fail. The points themselves aren't examined.
  return std::find(net->rows, end, nullptr) == end ? 0 : -1;
}

bool dnrbControlNetIsRational(const int32_t counts[2], const double (*points)[4]) {
  return dnrbControlPolygonIsRational(counts[0] * counts[1], points);
}

dnrbControlPolygon* dnrbControlNetGetRow(const dnrbControlNet* net, int32_t u) {
  dnrbControlPolygon* polygon = dnrbControlPolygonCreate(net->controlPointCountV);
  std::copy_n(net->rows[u][0], 4 * net->controlPointCountV, polygon->controlPoints[0]);
  return polygon;
}

dnrbControlPolygon* dnrbControlNetGetColumn(const dnrbControlNet* net, int32_t v) {
  dnrbControlPolygon* polygon = dnrbControlPolygonCreate(net->controlPointCountU);
  for (int32_t i = 0; i < net->controlPointCountU; i++) {
    // Neighbours in a column are controlPointCountV points apart in memory, so a single copy can't
    // fetch them.
    std::copy_n(net->rows[i][v], 4, polygon->controlPoints[i]);
  }
  return polygon;
}

void dnrbControlNetTransformFromLocal(dnrbControlNet* net, const double origin[3],
                                      const double x[3], const double y[3], const double z[3]) {
  double matrix[16];
  dnrbFrameFromLocal(matrix, origin, x, y, z);
  dnrbPointsTransform(pointCount(net), net->rows[0], matrix);
}

int dnrbControlNetTransformLocal(dnrbControlNet* net, const double origin[3], const double x[3],
                                 const double y[3], const double z[3]) {
  double matrix[16];
  // This direction needs the inverse of the frame, which may not exist. The test comes before any
  // point is touched.
  if (!dnrbFrameToLocal(matrix, origin, x, y, z)) {
    return dpgError(8024, 1, "Invalid input to dnrbControlNetTransformLocal\n");
  }
  dnrbPointsTransform(pointCount(net), net->rows[0], matrix);
  return 0;
}

int dnrbControlNetTransform(dnrbControlNet* net, const double targetOrigin[3],
                            const double targetX[3], const double targetY[3],
                            const double targetZ[3], const double sourceOrigin[3],
                            const double sourceX[3], const double sourceY[3],
                            const double sourceZ[3]) {
  double matrix[16];
  if (!dnrbFrameChange(matrix, targetOrigin, targetX, targetY, targetZ, sourceOrigin, sourceX,
                       sourceY, sourceZ)) {
    return dpgError(8025, 1, "Invalid input to dnrbControlNetTransform\n");
  }
  dnrbPointsTransform(pointCount(net), net->rows[0], matrix);
  return 0;
}
