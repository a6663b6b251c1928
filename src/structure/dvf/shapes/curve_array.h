// Free-standing curves of a container that share appearance, line style and attributes.
#pragma once

#include <cstddef>
#include <cstdint>

#include "foundation/dpg/attributes.h"

struct dappAppearance;
struct dglCurve;
struct dglCurveCopies;
struct dglEdgeLineStyle;
struct dglMSCurve;
struct dotLodSet;
struct dvfContainer;
struct dvfShape;

struct dvfCurveArray {
  dvfCurveArray* next;
  dvfCurveArray* previous;
  dvfContainer* owner;
  dappAppearance* appearance;
  dglEdgeLineStyle* lineStyle;
  dglMSCurve** curves;  // holds a reference to each
  dpgAttrList attributes;
  int32_t count;
  bool cosmetic;
};

dvfCurveArray* dvfCurveArrayCreate();
void dvfCurveArrayDelete(dvfCurveArray* array);
void dvfCurveArrayDetach(dvfCurveArray* array);

void dvfCurveArrayAdd(dvfCurveArray* array, dglMSCurve* curve);
// Removes every occurrence of `curve`.
void dvfCurveArrayRemove(dvfCurveArray* array, const dglMSCurve* curve);

dvfCurveArray* dvfCurveArrayCopy(dvfShape* shape, const dvfCurveArray* array,
                                 const double transform[16], dglCurveCopies* copies);

dglEdgeLineStyle* dvfCurveArrayGetStyle(const dvfCurveArray* array);
void dvfCurveArraySetStyle(dvfCurveArray* array, dglEdgeLineStyle* style);

// Returns the container's first array with this appearance, these attributes and this line style,
// or null.
dvfCurveArray* dvfContainerFindCurveArray(dvfContainer* container, const dappAppearance* appearance,
                                          const dpgAttrList* attributes,
                                          const dglEdgeLineStyle* lineStyle);

// Inside the library: returns the key of an array in its container's `arraysByLook`.
size_t dvfCurveArrayKey(const dappAppearance* appearance, const dpgAttrList* attributes);

// These functions replace the exact curve or the meshes of `msCurve`. Null clears them.
void dvfMSCurveSetCurve(dglMSCurve* msCurve, dglCurve* curve);
void dvfMSCurveSetTessellation(dglMSCurve* msCurve, dotLodSet* set);
