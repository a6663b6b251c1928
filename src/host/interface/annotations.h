// What all kinds of annotations have in common: the planes in which they are drawn, the parts of
// features (elements) to which they belong, and how the CAD program draws them.
#ifndef ZEM_ANNOTATIONS_H
#define ZEM_ANNOTATIONS_H

#include "host/interface/common.h"

// ZemAnnotationElement is the element that an annotation belongs to (a part of a feature), and
// ZemAnnotationPlane the plane in which it is drawn. An id below 0 means that there is none.
using ZemAnnotationElement = ZemModelitem;
using ZemAnnotationPlane = ZemModelitem;

enum ZemPlaneType : int {
  ZEM_PLANE_FIXED = 0,  // in the model; unless it is frozen, it follows the item that it refers to
  ZEM_PLANE_FIXED_2 = 1,
  ZEM_PLANE_FLOATING = 2,  // always faces the viewer
  ZEM_PLANE_SCREEN = 3,    // stays in place on the screen
  ZEM_PLANE_FLOATING_2 = 4,
};

// Position of an annotation plane in model coordinates: its origin and axes.
struct ZemPlaneFrame {
  double xAxis[3];
  double yAxis[3];
  double normal[3];
  double origin[3];
};

enum ZemReferenceKind : int {
  ZEM_REFERENCE_SINGLE = 0,
  ZEM_REFERENCE_CURVES = 1,
  ZEM_REFERENCE_SURFACES = 2,
};

using ZemReference = struct ZemReferenceObject*;  // one item, or a collection of curves or surfaces

// What an annotation refers to: one item, or a collection of curves or surfaces. The CAD program
// owns the handle, so it isn't freed.
struct ZemAnnotationReference {
  int32_t kind;  // ZEM_REFERENCE_...
  ZemReference handle;
};

enum ZemDesignation : int {
  ZEM_DESIGNATION_NONE = 0,
  ZEM_DESIGNATION_CRITICAL = 2
};  // any other value: a simple designation

// Handle of a line or a triangle that the CAD program draws for an annotation.
using ZemGraphicentity = struct ZemGraphicentityObject*;
enum ZemGraphicentityType : int { ZEM_ENTITY_LINE = 1, ZEM_ENTITY_TRIANGLE = 2 };

static_assert(sizeof(ZemPlaneFrame) == 96);

#endif
#ifdef ZEM_FUNCTION

// Both functions give the element (a part of a feature) that an annotation belongs to, and fail
// when it belongs to none. ZemAnnotationElementOrSAElementGet returns ZEM_TK_NOT_EXIST when the
// element doesn't exist any more. Such an annotation must not be converted.
ZEM_FUNCTION(ZemAnnotationElementGet, (const ZemModelitem*, annotation),
             (ZemAnnotationElement*, element))
ZEM_FUNCTION(ZemAnnotationElementOrSAElementGet, (const ZemModelitem*, annotation),
             (ZemAnnotationElement*, element))
ZEM_FUNCTION(ZemAnnotationelemHasMissingrefs, (const ZemAnnotationElement*, element),
             (int, references), (int, source), (int, activity), (int*, flag))
ZEM_FUNCTION(ZemAnnotationelemFeatureGet, (const ZemAnnotationElement*, element),
             (ZemFeature*, feature))
ZEM_FUNCTION(ZemAnnotationelemReferencesCollect, (const ZemAnnotationElement*, element),
             (const void*, filter), (const void*, options), (ZemAnnotationReference**, references))
ZEM_FUNCTION(ZemDesignateInfoGet, (const ZemAnnotationElement*, element), (int, option),
             (int*, designation), (char16_t*, name))

ZEM_FUNCTION(ZemAnnotationIsInactive, (const ZemModelitem*, annotation), (int*, flag))
ZEM_FUNCTION(ZemAnnotationUsesXsecReference, (const ZemModelitem*, annotation), (int*, flag))
ZEM_FUNCTION(ZemAnnotationSecuritymarkingGet, (const ZemModelitem*, annotation), (int*, marking))
ZEM_FUNCTION(ZemAnnotationUpdate, (const ZemModelitem*, annotation))

ZEM_FUNCTION(ZemAnnotationplaneTypeGet, (const ZemAnnotationPlane*, plane), (int*, type))
ZEM_FUNCTION(ZemAnnotationplanePlaneGet, (const ZemAnnotationPlane*, plane),
             (ZemPlaneFrame*, frame))
ZEM_FUNCTION(ZemAnnotationplaneForcetoplaneflagGet, (const ZemAnnotationPlane*, plane),
             (int*, flag))
ZEM_FUNCTION(ZemAnnotationplaneFrozenGet, (const ZemAnnotationPlane*, plane), (int*, flag))
ZEM_FUNCTION(ZemAnnotationplaneReferenceGet, (const ZemAnnotationPlane*, plane),
             (ZemSelection*, selection))
ZEM_FUNCTION(ZemAnnotationplaneAngleGet, (const ZemAnnotationPlane*, plane), (double*, degrees))

// Gives the lines and triangles that the CAD program draws for an annotation, as an array of
// arrays. The caller frees each entity, each inner array and the outer array. Returns
// ZEM_TK_E_AMBIGUOUS for an annotation that is drawn together with another one.
ZEM_FUNCTION(ZemAnnotationGraphiceEntitiesArrayCollect, (const ZemModelitem*, annotation),
             (int, options), (ZemGraphicentity***, entities))
ZEM_FUNCTION(ZemGraphicentityTypeGet, (ZemGraphicentity, entity), (int*, type))
ZEM_FUNCTION(ZemGraphicentityColorGet, (ZemGraphicentity, entity), (ZemColor*, color))
ZEM_FUNCTION(ZemGraphicentityEndpointsGet, (ZemGraphicentity, entity), (double*, end1),
             (double*, end2))
ZEM_FUNCTION(ZemGraphicentityVerticesGet, (ZemGraphicentity, entity), (ZemPoint3d*, vertices))
ZEM_FUNCTION(ZemGraphicentityFree, (ZemGraphicentity, entity))

#endif
