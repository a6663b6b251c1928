/*
 * Stores curves that look alike and finds such an array again in its container. An array holds one
 * counted reference for each entry: adding a curve takes it, removing the curve or deleting the
 * array gives it back. The search uses a hash of the appearance and attributes, then compares
 * these and the line style in full. Detaching therefore takes an array out of the index as well as
 * out of the list.
 */
#include "structure/dvf/shapes/curve_array.h"

#include <algorithm>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "geometry/dgl/curve.h"
#include "geometry/dgl/edge_style.h"
#include "geometry/dgl/ms_curve.h"
#include "mesh/dot/lod.h"
#include "structure/dvf/chain.h"
#include "structure/dvf/lookup.h"
#include "structure/dvf/shapes/body.h"
#include "structure/dvf/shapes/shape.h"

namespace {

constexpr int32_t kGrowth = 16;

// Returns a hash of an address. The address itself would be a bad one, since many addresses differ
// only in a few bits. The factor is 2^64 divided by the golden ratio.
size_t mix(const void* address) {
  const size_t product = reinterpret_cast<size_t>(address) * 0x9E3779B97F4A7C15u;
  // The low bits of a product depend only on the low bits of the factors: an address divisible by
  // 16 gives a product divisible by 16. Mixing in the upper half makes the low bits differ too.
  return product ^ product >> 32;
}

}  // namespace

dvfCurveArray* dvfCurveArrayCreate() { return dpgPoolNew<dvfCurveArray>(); }

void dvfCurveArrayDetach(dvfCurveArray* array) {
  if (!array->owner) return;
  // The key is computed anew from the present look, so the appearance and attributes must still be
  // those under which the array was indexed.
  dvfLookupForget(&array->owner->arraysByLook,
                  dvfCurveArrayKey(array->appearance, &array->attributes), array);
  dvfChainLeave(array, &dvfContainer::curveArrays);
}

void dvfCurveArrayDelete(dvfCurveArray* array) {
  // Must come before the attributes are freed, since detaching computes the key from them.
  dvfCurveArrayDetach(array);
  while (array->count > 0) dglMSCurveRelease(array->curves[--array->count]);
  free(array->curves);
  dpgAttrListFree(&array->attributes);
  dpgPoolDelete(array);
}

void dvfCurveArrayAdd(dvfCurveArray* array, dglMSCurve* curve) {
  if (!curve) return;
  // No capacity is stored. There is always room up to the next multiple of 16: the first curve
  // allocates 16 places, the 17th makes it 32. After removals the block may be larger than that,
  // which does no harm.
  if (array->count % kGrowth == 0) {
    array->curves = static_cast<dglMSCurve**>(
        dpgRealloc(array->curves, (array->count + kGrowth) * sizeof(dglMSCurve*)));
  }
  array->curves[array->count++] = curve;
  curve->refCount++;
}

void dvfCurveArrayRemove(dvfCurveArray* array, const dglMSCurve* curve) {
  dglMSCurve** end = array->curves + array->count;
  // Keeps the order of the other curves. What lies behind `kept` is unspecified, so the references
  // are released through `curve`, not through these entries.
  dglMSCurve** kept = std::remove(array->curves, end, curve);
  array->count = static_cast<int32_t>(kept - array->curves);
  // The array held a reference to the curve for each time it was in the array. Releases them.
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

// Returns the key by which a container finds its curve arrays. It is made only of sums, so it
// doesn't depend on the order of the attributes and their values.
size_t dvfCurveArrayKey(const dappAppearance* appearance, const dpgAttrList* attributes) {
  size_t key = mix(appearance);
  for (int32_t i = 0; i < attributes->count; i++) {
    const dpgAttrEntry* entry = attributes->entries[i];
    // Starts at 1 so that an attribute without values still counts. The product ties values to
    // their attribute: swapping the values of two attributes changes the key. Everything is hashed
    // by address, not by content.
    size_t values = 1;
    for (int32_t v = 0; v < entry->count; v++) values += mix(entry->values[v]);
    key += mix(entry->key) * values;
  }
  return key;
}

dvfCurveArray* dvfContainerFindCurveArray(dvfContainer* container, const dappAppearance* appearance,
                                          const dpgAttrList* attributes,
                                          const dglEdgeLineStyle* lineStyle) {
  const auto walk = [=](auto visit) {
    dvfCurveArray* array = container->curveArrays;
    while (array && !visit(array)) array = array->next;
  };
  const auto keyOf = [](const dvfCurveArray* array) {
    return dvfCurveArrayKey(array->appearance, &array->attributes);
  };
  // Different looks can have the same key, and the line style isn't part of it, so all three are
  // compared.
  const auto matches = [=](const dvfCurveArray* array) {
    return array->appearance == appearance &&
           dpgAttrListCompare(&array->attributes, attributes) == 0 &&
           dglEdgeLineStyleCompare(array->lineStyle, lineStyle) == 0;
  };
  return dvfLookupFind(&container->arraysByLook, dvfCurveArrayKey(appearance, attributes), walk,
                       keyOf, matches);
}

dglEdgeLineStyle* dvfCurveArrayGetStyle(const dvfCurveArray* array) { return array->lineStyle; }

void dvfCurveArraySetStyle(dvfCurveArray* array, dglEdgeLineStyle* style) {
  array->lineStyle = style;
}

void dvfMSCurveSetCurve(dglMSCurve* msCurve, dglCurve* curve) {
  // Counts the new curve before releasing the old one. If both are the same with a count of 1, it
  // goes to 2 and back instead of reaching 0.
  if (curve) curve->refCount++;
  dglCurveRelease(msCurve->curve);
  msCurve->curve = curve;
}

void dvfMSCurveSetTessellation(dglMSCurve* msCurve, dotLodSet* set) {
  // Sets have no reference count here: the former one is deleted, unless it is passed again.
  if (msCurve->tessellation && msCurve->tessellation != set) {
    dotLodSetDelete(msCurve->tessellation);
  }
  msCurve->tessellation = set;
}
