/*
 * Creates, copies and deletes the datum points, axes and coordinate systems of a container. The
 * records keep their own coordinates, so the arrays passed in are needed only during the call. A
 * copy first takes over attributes, flags and position, then is transformed in place, which leaves
 * the original as it was. Deleting a record detaches it first, so that its owner's list doesn't
 * lead to freed memory.
 */
#include "structure/dvf/shapes/datum.h"

#include <algorithm>
#include <cassert>

#include "foundation/dpg/pool.h"
#include "geometry/dgl/frame.h"
#include "geometry/dgl/transform.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/shapes/body.h"

namespace {

void copyTriple(double target[3], const double source[3]) { std::copy_n(source, 3, target); }

// Returns a new datum point, axis or coordinate system with the attributes and flags of the given
// one, but without its position.
template <class T>
T* copyRecord(const T* record) {
  T* copy = dpgPoolNew<T>();
  dpgAttrListCopy(&copy->attributes, &record->attributes);
  // This includes DVF_DATUM_CONVERTED, so a copy of a converted datum counts as converted too.
  copy->flags = record->flags;
  return copy;
}

// Frees only what the record owns. The appearance and line style are merely referred to and stay.
template <class T>
void freeRecord(T* record) {
  dpgAttrListFree(&record->attributes);
  dpgPoolDelete(record);
}

}  // namespace

dvfPoint* dvfPointCreate(const double point[3]) {
  dvfPoint* record = dpgPoolNew<dvfPoint>();
  copyTriple(record->point, point);
  return record;
}

dvfDatumAxis* dvfDatumAxisCreate(const double point[3], const double direction[3], bool hasLength) {
  dvfDatumAxis* axis = dpgPoolNew<dvfDatumAxis>();
  copyTriple(axis->point, point);
  copyTriple(axis->axis, direction);
  // With point (1, 0, 0) and direction (0, 0, 5), the axis ends at (1, 0, 5) if the flag is set.
  // Without it, the 5 has no meaning.
  if (hasLength) axis->flags = DVF_DATUM_HAS_LENGTH;
  return axis;
}

dvfDatumCsys* dvfDatumCsysCreate(const double origin[3], const double axisX[3],
                                 const double axisY[3], const double axisZ[3], bool hasLength) {
  // One of the two is enough to find Z. The Y axis itself isn't stored.
  assert(axisY || axisZ);
  dvfDatumCsys* csys = dpgPoolNew<dvfDatumCsys>();
  copyTriple(csys->point, origin);
  copyTriple(csys->axisX, axisX);
  // For X = (2, 0, 0) and Y = (0, 3, 0) without a given Z, the new Z has the length 2 of X, not
  // the 6 of the cross product.
  dglFrameFromAxes(csys->axisZ, axisZ, 1, axisX, axisY, DGL_FRAME_KEEP | DGL_FRAME_TIMES_A);
  if (hasLength) csys->flags = DVF_DATUM_HAS_LENGTH;
  return csys;
}

dvfPoint* dvfPointCopy(const dvfPoint* point, const double transform[16]) {
  dvfPoint* copy = copyRecord(point);
  copyTriple(copy->point, point->point);
  // Passes 0 instead of DGL_PASS_UNITS, since placing a copy isn't the conversion to the units of
  // the file.
  if (transform) dglPointTransform(copy->point, &copy->flags, transform, 0);
  return copy;
}

dvfDatumAxis* dvfDatumAxisCopy(const dvfDatumAxis* axis, const double transform[16]) {
  dvfDatumAxis* copy = copyRecord(axis);
  copyTriple(copy->point, axis->point);
  copyTriple(copy->axis, axis->axis);
  if (transform) dglDatumAxisTransform(copy->point, copy->axis, &copy->flags, transform, 0);
  return copy;
}

dvfDatumCsys* dvfDatumCsysCopy(const dvfDatumCsys* csys, const double transform[16]) {
  dvfDatumCsys* copy = copyRecord(csys);
  copyTriple(copy->point, csys->point);
  copyTriple(copy->axisX, csys->axisX);
  copyTriple(copy->axisZ, csys->axisZ);
  if (transform) {
    dglDatumCsysTransform(copy->point, copy->axisX, copy->axisZ, &copy->flags, transform, 0);
  }
  return copy;
}

// These three differ only in the list of the container that the record leaves. Unlike curve
// arrays, datums have no index to update.
void dvfPointDetach(dvfPoint* point) { dvfChainLeave(point, &dvfContainer::points); }
void dvfDatumAxisDetach(dvfDatumAxis* axis) { dvfChainLeave(axis, &dvfContainer::datumAxes); }
void dvfDatumCsysDetach(dvfDatumCsys* csys) { dvfChainLeave(csys, &dvfContainer::datumCsyses); }

void dvfPointDelete(dvfPoint* point) {
  dvfPointDetach(point);
  freeRecord(point);
}

void dvfDatumAxisDelete(dvfDatumAxis* axis) {
  dvfDatumAxisDetach(axis);
  freeRecord(axis);
}

void dvfDatumCsysDelete(dvfDatumCsys* csys) {
  dvfDatumCsysDetach(csys);
  freeRecord(csys);
}

dglEdgeLineStyle* dvfDatumAxisGetStyle(const dvfDatumAxis* axis) { return axis->lineStyle; }

void dvfDatumAxisSetStyle(dvfDatumAxis* axis, dglEdgeLineStyle* style) {
  // A style can be replaced but not removed, whereas dvfCurveArraySetStyle also stores null.
  if (style) axis->lineStyle = style;
}
