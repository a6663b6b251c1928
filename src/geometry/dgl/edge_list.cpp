/*
 * Keeps arrays of curves in space for the bodies that own them. An entry stands for one counted
 * reference and for the flag DGL_MSCURVE_LISTED on the curve; append sets up both and releaseCurve
 * undoes both. The lists of one owner form a chain, and each list remembers the address of the
 * chain's head so that it can take itself out.
 */
#include "geometry/dgl/edge_list.h"

#include <cassert>
#include <cstdlib>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge.h"
#include "geometry/dgl/face.h"
#include "geometry/dgl/loop.h"
#include "geometry/dgl/ms_curve.h"

dglEdgeList* (*dglContainerGetEdgeList)(dvfContainer* container);

dglEdgeList* dglFaceGetEdgeList(const dglFace* face) {
  return face->owner && dglContainerGetEdgeList ? dglContainerGetEdgeList(face->owner) : nullptr;
}

dglEdgeList* dglEdgeListCreate() { return dpgPoolNew<dglEdgeList>(); }

namespace {

// Removes a curve from its edge list, the list of curves that are written to the output as edges of
// a body. Clears the flag that marks the curve as listed and releases the list's reference. Loops
// may still use the curve, and it may be added to a list again.
void releaseCurve(dglMSCurve* curve) {
  // The flag goes first, as the release may drop the last reference.
  curve->flags &= ~DGL_MSCURVE_LISTED;
  dglMSCurveRelease(curve);
}

}  // namespace

void dglEdgeListDelete(dglEdgeList* list) {
  // Leaves the owner's chain while `next` can still be read, so that the chain never points to
  // freed memory.
  dglEdgeListDetach(list);
  while (list->count > 0) releaseCurve(list->curves[--list->count]);
  free(list->curves);
  dpgPoolDelete(list);
}

void dglEdgeListLink(dglEdgeList** head, dvfContainer* owner, dglEdgeList* list) {
  // This also clears `next`, so the list ends its new chain. Linking it again to the same head
  // moves it to the end.
  dglEdgeListDetach(list);
  dglEdgeList** link = head;
  while (*link) link = &(*link)->next;
  *link = list;
  // Detaching starts from this address, so the head must stay where it is while the list is
  // linked.
  list->list = head;
  list->owner = owner;
}

void dglEdgeListDetach(dglEdgeList* list) {
  if (list->list) {
    dglEdgeList** link = list->list;
    while (*link && *link != list) link = &(*link)->next;
    if (*link) *link = list->next;
  }
  list->next = nullptr;
  list->list = nullptr;
  list->owner = nullptr;
}

namespace {

constexpr int32_t kBlock = 128;

void resize(dglEdgeList* list, int32_t entries) {
  list->curves = static_cast<dglMSCurve**>(dpgRealloc(list->curves, entries * sizeof(dglMSCurve*)));
}

void append(dglEdgeList* list, dglMSCurve* curve) {
  assert(!(curve->flags & DGL_MSCURVE_LISTED));
  // Without a reserve, the size of the array follows from the count: it grows at 0, 128, 256 and
  // so on, so the 129th curve makes room for 256. After a reserve, `capacity` holds the size and
  // grows by 128 when it is used up.
  if (!list->capacity) {
    if (list->count % kBlock == 0) resize(list, list->count + kBlock);
  } else if (list->capacity <= list->count) {
    list->capacity += kBlock;
    resize(list, list->capacity);
  }
  list->curves[list->count++] = curve;
  curve->flags |= DGL_MSCURVE_LISTED;
  curve->refCount++;
}

}  // namespace

void dglEdgeListAdd(dglEdgeList* list, dglMSCurve* curve) {
  if (curve && !(curve->flags & DGL_MSCURVE_LISTED)) append(list, curve);
}

void dglEdgeListAddFaceEdges(dglEdgeList* list, const dglFace* face) {
  for (const dglLoop* loop = face->loops; loop; loop = loop->next) {
    dglEdgeListAddLoopEdges(list, loop);
  }
}

void dglEdgeListAddLoopEdges(dglEdgeList* list, const dglLoop* loop) {
  for (const dglEdge* edge = loop->edges; edge; edge = edge->next) {
    dglMSCurve* curve = edge->edge;
    // A curve counts if it has a polyline, or a shape that isn't flagged as a point.
    const bool visible = curve && (curve->tessellation ||
                                   (curve->curve && !(curve->curve->flags & DGL_CURVE_POINT)));
    if (visible) dglEdgeListAdd(list, curve);
  }
}

void dglEdgeListRemove(dglEdgeList* list, const dglMSCurve* curve) {
  // Closes the gaps in place and keeps the order: removing B from A, B, C moves C to index 1. The
  // array keeps its size.
  int32_t kept = 0;
  for (int32_t i = 0; i < list->count; i++) {
    if (list->curves[i] == curve) {
      releaseCurve(list->curves[i]);
    } else {
      list->curves[kept++] = list->curves[i];
    }
  }
  list->count = kept;
}

void dglEdgeListReserve(dglEdgeList* list, int32_t more) {
  // A second call adds to the capacity, not to the count. With 5 curves, reserving 10 gives 15,
  // and reserving 10 more gives 25.
  list->capacity = (list->capacity ? list->capacity : list->count) + more;
  resize(list, list->capacity);
}

dglEdgeList* dglEdgeListCopy(dotOctree* octree, const dglEdgeList* list, const double matrix[16],
                             dglCurveCopies* copies) {
  dglEdgeList* copy = dglEdgeListCreate();
  for (int32_t i = 0; i < list->count; i++) {
    append(copy, dglMSCurveCopy(octree, list->curves[i], matrix, copies));
  }
  return copy;
}
