/*
 * Finds how far the points and datums of a shape reach, as a box with the three minima first and
 * the three maxima after them. dvfShapeGetBox starts with an inverted box, then the call goes down
 * through bodies, levels and containers, which all widen the same array. Each level returns 0 if
 * something below it was added and -1 if not, so that a caller can tell a real box from an
 * untouched one.
 */
#include "structure/dvf/shape_box.h"

#include <algorithm>

#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/body.h"
#include "structure/dvf/curve_array.h"
#include "structure/dvf/datum.h"
#include "structure/dvf/module.h"
#include "structure/dvf/shape.h"

namespace {

// An empty list gives false and leaves the box as it is.
template <class Record>
bool addPoints(const Record* record, double box[6]) {
  if (!record) return false;
  for (; record; record = record->next) {
    for (int axis = 0; axis < 3; axis++) {
      box[axis] = std::min(box[axis], record->point[axis]);
      box[axis + 3] = std::max(box[axis + 3], record->point[axis]);
    }
  }
  return true;
}

template <class List>
bool hasExactCurve(const List* list) {
  const auto isExact = [](const dglMSCurve* curve) { return curve->curve != nullptr; };
  for (; list; list = list->next) {
    if (std::any_of(list->curves, list->curves + list->count, isExact)) return true;
  }
  return false;
}

bool hasExactGeometry(const dvfContainer* container, uint32_t mode) {
  for (const dglFace* face = container->faces; face; face = face->next) {
    if (face->surface) return true;
  }
  return hasExactCurve(container->edgeLists) ||
         (!(mode & DVF_BOX_NO_CURVES) && hasExactCurve(container->curveArrays));
}

// Doesn't stop at the first success, since later records can still widen the box.
template <class Record>
int addAll(const Record* record, uint32_t mode, double box[6],
           int (*add)(const Record*, uint32_t, double*)) {
  int status = -1;
  for (; record; record = record->next) {
    if (add(record, mode, box) == 0) status = 0;
  }
  return status;
}

}  // namespace

int dvfContainerAddBox(const dvfContainer* container, uint32_t mode, double box[6]) {
  if (hasExactGeometry(container, mode)) dvfNotBuilt("Boxes of exact geometry");
  if (mode & DVF_BOX_NO_DATUMS) return -1;
  // Three separate calls, because a single || expression would skip the axes once a point was
  // found.
  const bool points = addPoints(container->points, box);
  const bool axes = addPoints(container->datumAxes, box);
  const bool csyses = addPoints(container->datumCsyses, box);
  return points || axes || csyses ? 0 : -1;
}

int dvfBodyLodAddBox(const dvfBodyLod* lod, uint32_t mode, double box[6]) {
  return addAll(lod->containers, mode, box, dvfContainerAddBox);
}

int dvfBodyAddBox(const dvfBody* body, uint32_t mode, double box[6]) {
  return addAll(body->lods, mode, box, dvfBodyLodAddBox);
}

int dvfShapeAddBox(const dvfShape* shape, uint32_t mode, double box[6]) {
  return addAll(shape->bodies, mode, box, dvfBodyAddBox);
}

int dvfShapeGetBox(const dvfShape* shape, uint32_t mode, double box[6]) {
  // Inverted limits let the first point set both ends: (1, 2, 3) alone gives the minima 1, 2, 3
  // and the maxima 1, 2, 3.
  std::fill_n(box, 3, double{DVF_BOX_LIMIT});
  std::fill_n(box + 3, 3, -double{DVF_BOX_LIMIT});
  return dvfShapeAddBox(shape, mode, box);
}
