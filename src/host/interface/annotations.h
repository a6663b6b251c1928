// What annotations of all kinds have in common: planes, elements and the host's own drawing.
#ifndef ZEM_ANNOTATIONS_H
#define ZEM_ANNOTATIONS_H

#include "host/interface/common.h"

// An annotation may belong to an element, which belongs to a feature.
using ZemAnnotationElement = ZemModelitem;
using ZemAnnotationPlane = ZemModelitem;  // for both: no item of that kind when the id is below 0

enum ZemPlaneType : int {
  ZEM_PLANE_FIXED = 0,  // unless frozen, it follows something of the model
  ZEM_PLANE_FIXED_2 = 1,
  ZEM_PLANE_FLOATING = 2,  // always faces the viewer
  ZEM_PLANE_SCREEN = 3,    // stays in place on the screen
  ZEM_PLANE_FLOATING_2 = 4,
};

// In model coordinates.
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

using ZemReference = struct ZemReferenceObject*;  // a single thing or a collection

// What an annotation speaks of. The handle stays the host's.
struct ZemAnnotationReference {
  int32_t kind;  // ZEM_REFERENCE_...
  ZemReference handle;
};

enum ZemDesignation : int {
  ZEM_DESIGNATION_NONE = 0,
  ZEM_DESIGNATION_CRITICAL = 2
};  // else simple

// A piece of the host's own drawing.
using ZemGraphicentity = struct ZemGraphicentityObject*;
enum ZemGraphicentityType : int { ZEM_ENTITY_LINE = 1, ZEM_ENTITY_TRIANGLE = 2 };

static_assert(sizeof(ZemPlaneFrame) == 96);

#endif
#ifdef ZEM_FUNCTION

// Both fail for an annotation that stands alone; the second one answers ZEM_TK_NOT_EXIST for an
// orphan, which isn't to be converted.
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

// An array of arrays; each of them and each entity goes back. ZEM_TK_E_AMBIGUOUS: drawn together with
// another annotation.
ZEM_FUNCTION(ZemAnnotationGraphiceEntitiesArrayCollect, (const ZemModelitem*, annotation),
             (int, options), (ZemGraphicentity***, entities))
ZEM_FUNCTION(ZemGraphicentityTypeGet, (ZemGraphicentity, entity), (int*, type))
ZEM_FUNCTION(ZemGraphicentityColorGet, (ZemGraphicentity, entity), (ZemColor*, color))
ZEM_FUNCTION(ZemGraphicentityEndpointsGet, (ZemGraphicentity, entity), (double*, end1),
             (double*, end2))
ZEM_FUNCTION(ZemGraphicentityVerticesGet, (ZemGraphicentity, entity), (ZemPoint3d*, vertices))
ZEM_FUNCTION(ZemGraphicentityFree, (ZemGraphicentity, entity))

#endif
