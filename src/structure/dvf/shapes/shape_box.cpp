/*
 * Computes bounding boxes at each level from container to shape, and a separate one in single
 * precision for the meshes alone. A box is three minima followed by three maxima. The functions
 * that add to a box only extend what the caller passes in, so it must be initialised first, and
 * they return 0 if anything contributed and -1 if not. Bodies are measured in their own
 * coordinates, and their transforms are applied only when they are joined to the box of the shape.
 */
#include "structure/dvf/shapes/shape_box.h"

#include <algorithm>
#include <utility>

#include "geometry/dgl/box.h"
#include "geometry/dgl/edge_list.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/ms_curve.h"
#include "geometry/dm/matrix.h"
#include "geometry/dmd/matrix.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/curve_array.h"
#include "structure/dvf/shapes/datum.h"
#include "structure/dvf/shapes/shape.h"
#include "structure/dvf/shapes/shape_walk.h"

namespace {

// Only the position of each record counts, so a datum axis adds one point, whatever its direction.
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

// Computes the bounding box of a container (body.h). Once the box contains anything, further curves
// are measured less exactly, because they are mostly inside it.
struct ContainerBox {
  // A working copy that contribute() changes. The options of the caller are tested on the original
  // mode.
  uint32_t mode;
  double* box;
  bool hasAny = false;

  void contribute() {
    // Only the first contribution lowers the precision; later ones return here.
    if (std::exchange(hasAny, true)) return;
    if (mode & DVF_BOX_ENDS) {
      mode &= ~DVF_BOX_ENDS;
    } else if (mode & DVF_BOX_CONICS) {
      // DVF_BOX_ENDS is known to be clear here, so the exclusive or swaps the two flags: conics go
      // off and ends come on.
      mode ^= DVF_BOX_CONICS | DVF_BOX_ENDS;
    }
  }

  template <class List>
  void addCurves(const List* list) {
    for (; list; list = list->next) {
      // Runs from the last curve to the first, so the last one may be measured at the higher
      // precision.
      for (int32_t i = list->count - 1; i >= 0; i--) {
        if (dglMSCurveAddBox(list->curves[i], mode, box) == 0) contribute();
      }
    }
  }
};

template <class Record>
bool addAll(const Record* record, uint32_t mode, double box[6],
            int (*add)(const Record*, uint32_t, double*)) {
  bool hasAny = false;
  // `|=` evaluates its right side each time. A short-circuiting `||` would stop extending the box
  // after the first success.
  for (; record; record = record->next) hasAny |= add(record, mode, box) == 0;
  return hasAny;
}

}  // namespace

int dvfContainerAddBox(const dvfContainer* container, uint32_t mode, double box[6]) {
  ContainerBox work = {mode, box};
  for (const dglFace* face = container->faces; face; face = face->next) {
    if (dglFaceAddBox(face, work.mode, box) == 0) work.contribute();
  }
  if (!work.hasAny) work.addCurves(container->edgeLists);  // edges of faces can't extend the box
  if (!(mode & DVF_BOX_NO_CURVES)) work.addCurves(container->curveArrays);
  if (!(mode & DVF_BOX_NO_DATUMS)) {
    if (addPoints(container->points, box)) work.contribute();
    if (addPoints(container->datumAxes, box)) work.contribute();
    if (addPoints(container->datumCsyses, box)) work.contribute();
  }
  if (mode & DVF_BOX_ANNOTATIONS) {
    for (const dvfMarkup* markup = container->annotations; markup; markup = markup->next) {
      if (dglMarkupAddToBox(markup, box) == 0) work.contribute();
    }
  }
  return work.hasAny ? 0 : -1;
}

int dvfBodyLodAddBox(const dvfBodyLod* lod, uint32_t mode, double box[6]) {
  return addAll(lod->containers, mode, box, dvfContainerAddBox) ? 0 : -1;
}

int dvfBodyAddBox(const dvfBody* body, uint32_t mode, double box[6]) {
  return addAll(body->lods, mode, box, dvfBodyLodAddBox) ? 0 : -1;
}

namespace {

// The box is inside out, with minima above maxima, so the first point added sets both.
void clear(double box[6]) {
  std::fill_n(box, 3, double{DVF_BOX_LIMIT});
  std::fill_n(box + 3, 3, -double{DVF_BOX_LIMIT});
}

// Calls `add` for each corner of a box. A rotated box has its extreme points at any of them.
template <class T, class Add>
void forEachCorner(const T box[6], Add add) {
  for (int corner = 0; corner < 8; corner++) {
    T point[3];
    // Bit `axis` of `corner` selects minimum or maximum. Corner 5, binary 101, takes the elements
    // 3, 1 and 5: greatest x, least y, greatest z.
    for (int axis = 0; axis < 3; axis++) point[axis] = box[corner >> axis & 1 ? axis + 3 : axis];
    add(point);
  }
}

// Extends `box` by that of a body at the body's place.
int addPlacedBox(const dvfBody* body, uint32_t mode, double box[6]) {
  double matrix[16], own[6];
  std::copy_n(body->transform, 16, matrix);
  if (dmdMatrixIsIdentity(matrix)) return dvfBodyAddBox(body, mode, box);
  clear(own);
  // An empty box must not reach the corners below, because its limits would be taken for real
  // points.
  if (dvfBodyAddBox(body, mode, own) != 0) return -1;
  forEachCorner(own, [&](double point[3]) {
    // The corners are moved, not the geometry, so the result can be too large. A cylinder of
    // radius 1, turned by 45 degrees about its axis, gets about 1.414 instead of 1.
    dmdMatrixTransformPoint(point, point, matrix);
    for (int axis = 0; axis < 3; axis++) {
      box[axis] = std::min(box[axis], point[axis]);
      box[axis + 3] = std::max(box[axis + 3], point[axis]);
    }
  });
  return 0;
}

}  // namespace

int dvfShapeAddBox(const dvfShape* shape, uint32_t mode, double box[6]) {
  return addAll(shape->bodies, mode, box, addPlacedBox) ? 0 : -1;
}

int dvfShapeGetBox(const dvfShape* shape, uint32_t mode, double box[6]) {
  clear(box);
  return dvfShapeAddBox(shape, mode, box);
}

namespace {

// Computes the box of all triangles and lines of a body, in the body's own coordinates.
void getMeshBox(const dvfBody* body, float box[6]) {
  dotBoxClear(box);
  // The capture copies the pointer `box`, not the six values, so the caller's array is extended.
  const auto add = [=](const dotLodSet* set) { dotLodSetAddBox(set, box); };
  if (body->lodSet) add(body->lodSet);
  dvfForEachElementMesh(body, add);
  dvfForEachContainer(body, [=](const dvfContainer* container) {
    for (const dvfMarkup* markup = container->annotations; markup; markup = markup->next) {
      if (dvfMarkupDrawType(markup) != DVF_MARKUP_FLOATING && markup->lodSet) add(markup->lodSet);
    }
  });
}

// Compares exactly, without a tolerance. A shape with one body or none counts as moved alike.
bool isMovedAlike(const dvfShape* shape) {
  for (const dvfBody* body = shape->bodies; body; body = body->next) {
    if (!std::equal(body->transform, body->transform + 16, shape->bodies->transform)) return false;
  }
  return true;
}

}  // namespace

// `part` is in the body's coordinates and `box` in those of the shape. `part` mustn't be empty.
void dvfBodyExtendBox(const dvfBody* body, const float part[6], float box[6]) {
  forEachCorner(part, [=](float point[3]) {
    dmMatrixTransformPoint(point, point, body->transform);
    dotBoxExtend(box, point);
  });
}

void dvfShapeGetMeshBox(const dvfShape* shape, float box[6]) {
  dotBoxClear(box);
  const bool isOne = isMovedAlike(shape);
  for (const dvfBody* body = shape->bodies; body; body = body->next) {
    float own[6];
    if (isOne) {
      // The bodies share the octree, so with equal transforms its box can stand for all of them
      // together.
      std::copy_n(shape->octree->bbox, 6, own);
    } else {
      getMeshBox(body, own);
    }
    if (own[0] > own[3]) continue;
    dvfBodyExtendBox(body, own, box);
    // Another body would only add the same box at the same place again.
    if (isOne) return;
  }
}
