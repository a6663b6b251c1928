#include "structure/dvf/curve_array.h"

#include <algorithm>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/ms_curve.h"
#include "mesh/dot/lod.h"
#include "structure/dvf/body.h"
#include "structure/dvf/list.h"
#include "structure/dvf/shape.h"

namespace {

constexpr int32_t kGrowth = 16;

}  // namespace

dvfCurveArray* dvfCurveArrayCreate() { return dpgPoolNew<dvfCurveArray>(); }

void dvfCurveArrayDetach(dvfCurveArray* array) { dvfListLeave(array, &dvfContainer::curveArrays); }

void dvfCurveArrayDelete(dvfCurveArray* array) {
  dvfCurveArrayDetach(array);
  while (array->count > 0) dglMSCurveRelease(array->curves[--array->count]);
  free(array->curves);
  dpgAttrListFree(&array->attributes);
  dpgPoolDelete(array);
}

void dvfCurveArrayAdd(dvfCurveArray* array, dglMSCurve* curve) {
  if (!curve) return;
  if (array->count % kGrowth == 0) {
    array->curves = static_cast<dglMSCurve**>(
        dpgRealloc(array->curves, (array->count + kGrowth) * sizeof(dglMSCurve*)));
  }
  array->curves[array->count++] = curve;
  curve->refCount++;
}

void dvfCurveArrayRemove(dvfCurveArray* array, const dglMSCurve* curve) {
  dglMSCurve** end = array->curves + array->count;
  dglMSCurve** kept = std::remove(array->curves, end, curve);
  array->count = static_cast<int32_t>(kept - array->curves);
  // Each of the entries that are gone held a reference.
  for (auto gone = end - kept; gone > 0; gone--) dglMSCurveRelease(const_cast<dglMSCurve*>(curve));
}

dvfCurveArray* dvfCurveArrayCopy(dvfShape* shape, const dvfCurveArray* array,
                                 const double transform[16], dglCurveCopies* copies) {
  dvfCurveArray* copy = dvfCurveArrayCreate();
  copy->appearance = array->appearance;
  copy->lineStyle = array->lineStyle;
  copy->cosmetic = array->cosmetic;
  dpgAttrListCopy(&copy->attributes, &array->attributes);
  for (int32_t i = 0; i < array->count; i++) {
    dvfCurveArrayAdd(copy, dglMSCurveCopy(shape->octree, array->curves[i], transform, copies));
  }
  return copy;
}

dglEdgeLineStyle* dvfCurveArrayGetStyle(const dvfCurveArray* array) { return array->lineStyle; }

void dvfCurveArraySetStyle(dvfCurveArray* array, dglEdgeLineStyle* style) {
  array->lineStyle = style;
}

void dvfMSCurveSetCurve(dglMSCurve* msCurve, dglCurve* curve) {
  if (curve) curve->refCount++;
  dglCurveRelease(msCurve->curve);
  msCurve->curve = curve;
}

void dvfMSCurveSetTessellation(dglMSCurve* msCurve, dotLodSet* set) {
  if (msCurve->tessellation && msCurve->tessellation != set) {
    dotLodSetDelete(msCurve->tessellation);
  }
  msCurve->tessellation = set;
}
