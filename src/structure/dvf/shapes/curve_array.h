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
// Removes a curve from the array, even if the array contains it several times.
void dvfCurveArrayRemove(dvfCurveArray* array, const dglMSCurve* curve);

dvfCurveArray* dvfCurveArrayCopy(dvfShape* shape, const dvfCurveArray* array,
                                 const double transform[16], dglCurveCopies* copies);

dglEdgeLineStyle* dvfCurveArrayGetStyle(const dvfCurveArray* array);
void dvfCurveArraySetStyle(dvfCurveArray* array, dglEdgeLineStyle* style);

// A curve array is a list of curves that look alike. Returns the first one in the container that
// has this appearance, these attributes and this line style, or null if there is none.
dvfCurveArray* dvfContainerFindCurveArray(dvfContainer* container, const dappAppearance* appearance,
                                          const dpgAttrList* attributes,
                                          const dglEdgeLineStyle* lineStyle);

// Only for code in structure/dvf: returns the key by which a container finds its curve arrays,
// which are lists of curves that look alike (`arraysByLook`). It is a hash of the appearance and
// the attributes.
size_t dvfCurveArrayKey(const dappAppearance* appearance, const dpgAttrList* attributes);

// These functions replace the exact curve of `msCurve`, or its lines and points. Null removes them.
void dvfMSCurveSetCurve(dglMSCurve* msCurve, dglCurve* curve);
void dvfMSCurveSetTessellation(dglMSCurve* msCurve, dotLodSet* set);
