// Dimensions, and where the host draws them.
#ifndef ZEM_DIMENSIONS_H
#define ZEM_DIMENSIONS_H

#include "host/interface/annotations.h"
#include "host/interface/texts.h"
#include "host/interface/views.h"

// The dimension types that are drawn in a special way. Any other type is drawn as a linear
// dimension.
enum ZemDimensionType : int { ZEM_DIM_RADIUS = 3, ZEM_DIM_DIAMETER = 4, ZEM_DIM_ANGLE = 21 };

enum ZemToleranceType : int {
  ZEM_TOLERANCE_NONE = 1,
  ZEM_TOLERANCE_DEVIATIONS = 2,
  ZEM_TOLERANCE_LIMITS = 3,  // the limits are shown in place of the value
  ZEM_TOLERANCE_PLUS_MINUS = 4,
  ZEM_TOLERANCE_SMALL_PLUS_MINUS = 8,
};

// Results of ZemDimensionTollabelGet. From ZEM_TOLERANCE_TABLE_FITS on, label and grade are shown,
// such as "H7".
enum ZemToleranceTable : int { ZEM_TOLERANCE_TABLE_NONE = 0, ZEM_TOLERANCE_TABLE_FITS = 3 };

enum ZemAngularUnits : int { ZEM_ANGLE_DEGREES = 0, ZEM_ANGLE_MINUTES = 1, ZEM_ANGLE_SECONDS = 2 };

enum ZemArrowState : int {
  ZEM_ARROWS_ONE_LEADER = 7,  // the first arrow's leader runs on to the text
  ZEM_ARROWS_OUTSIDE_JOINED = 8,
  ZEM_ARROWS_OUTSIDE = 11,
};

enum ZemOrdinateStandard : int { ZEM_ORDINATE_ANSI = 1 };  // without a dimension line

enum ZemWitnessPointType : int {
  ZEM_WITNESS_JOG = 0,
  ZEM_WITNESS_BREAK_START = 1,
  ZEM_WITNESS_BREAK_END = 2,
  ZEM_WITNESS_CLIP = 3,  // the visible part of the witness line begins here
  ZEM_WITNESS_END = 4,
};

struct ZemDimattachment {
  ZemSelection selections[2];  // null where fewer are needed
};

using ZemDimlocation = struct ZemDimlocationObject*;

#endif
#ifdef ZEM_FUNCTION

// `kind`: 0 for dimensions, 1 for reference dimensions.
ZEM_FUNCTION(ZemSolidDimensionVisit, (ZemMdl, model), (int, kind), (ZemItemAction, action),
             (ZemItemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemFeatureDimensionVisit, (const ZemFeature*, feature), (ZemItemAction, action),
             (ZemItemFilter, filter), (void*, data))

ZEM_FUNCTION(ZemDimensionTypeGet, (const ZemModelitem*, dimension), (int*, type))
ZEM_FUNCTION(ZemDimensionSymbolGet, (const ZemModelitem*, dimension), (char16_t*, symbol))
ZEM_FUNCTION(ZemDimensionPlaneGet, (const ZemModelitem*, dimension), (ZemAnnotationPlane*, plane))
ZEM_FUNCTION(ZemDimensionTextstyleGet, (const ZemModelitem*, dimension), (ZemTextStyle*, style))
ZEM_FUNCTION(ZemDimensionIsBasic, (const ZemModelitem*, dimension), (int*, flag))
ZEM_FUNCTION(ZemDimensionIsInspection, (const ZemModelitem*, dimension), (int*, flag))
ZEM_FUNCTION(ZemDimensionIsDriving, (const ZemModelitem*, dimension), (int*, flag))

// ---- The value, in model units or degrees

ZEM_FUNCTION(ZemDimensionNomvalueGet, (const ZemModelitem*, dimension), (double*, value))
ZEM_FUNCTION(ZemDimensionValueGet, (const ZemModelitem*, dimension), (double*, value))
ZEM_FUNCTION(ZemDimensionDecimalsGet, (const ZemModelitem*, dimension), (int*, decimals))
ZEM_FUNCTION(ZemDimensionIsFractional, (const ZemModelitem*, dimension), (int*, flag))
ZEM_FUNCTION(ZemDimensionDenominatorGet, (const ZemModelitem*, dimension), (int*, denominator))
// Returns ZEM_TK_E_NOT_FOUND when the host's options decide about the unit.
ZEM_FUNCTION(ZemDimensionAngularUnitsGet, (const ZemModelitem*, dimension), (int, unused),
             (int*, units))

ZEM_FUNCTION(ZemDimensionIsToleranceDisplayed, (const ZemModelitem*, dimension), (int*, flag))
ZEM_FUNCTION(ZemDimensionToltypeGet, (const ZemModelitem*, dimension), (int*, type))
// `lower` is counted downwards: 0.1 means that the value may be 0.1 less.
ZEM_FUNCTION(ZemDimensionToleranceGet, (const ZemModelitem*, dimension), (double*, upper),
             (double*, lower))
ZEM_FUNCTION(ZemDimensionTollabelGet, (const ZemModelitem*, dimension), (int*, table),
             (char16_t*, label), (int*, grade))
ZEM_FUNCTION(ZemDimensionTolerancedecimalsGet, (const ZemModelitem*, dimension), (int*, decimals))
// Returns ZEM_TK_E_NOT_FOUND when the tolerance has the same denominator as the value.
ZEM_FUNCTION(ZemDimensionTolerancedenominatorGet, (const ZemModelitem*, dimension),
             (int*, denominator))

// ---- The text around it

// Returns ZEM_TK_E_NOT_FOUND when the dimension shows its value alone.
ZEM_FUNCTION(ZemDimensionTextGet, (const ZemModelitem*, dimension), (ZemLine**, lines))
ZEM_FUNCTION(ZemDimensionPrefixGet, (const ZemModelitem*, dimension), (char16_t*, prefix))
ZEM_FUNCTION(ZemDimensionSuffixGet, (const ZemModelitem*, dimension), (char16_t*, suffix))
// Texts of dimensions refer to models by numbers. Gives the model that has the number `id`.
ZEM_FUNCTION(ZemPostfixIdToSolid, (int, id), (ZemMdl*, model))

// ---- What it measures

ZEM_FUNCTION(ZemDimensionReferencesGet, (const ZemModelitem*, dimension),
             (ZemSelection**, selections))
ZEM_FUNCTION(ZemDimensionAttachmentsGet, (const ZemModelitem*, dimension), (int*, kind),
             (ZemDimattachment**, attachments), (int, unused1), (int, unused2))
ZEM_FUNCTION(ZemDimattachmentarrayFree, (ZemDimattachment**, attachments))
ZEM_FUNCTION(ZemDimensionAdditionalRefsGet, (const ZemModelitem*, dimension), (int, side),
             (ZemAnnotationReference**, references))

// ---- Where it is drawn

// When `view` is null, the location is in the coordinates of the top assembly.
ZEM_FUNCTION(ZemDimensionLocationGet, (const ZemModelitem*, dimension), (ZemView, view),
             (int, unused), (ZemDimlocation*, location))
ZEM_FUNCTION(ZemDimlocationFree, (ZemDimlocation, location))
ZEM_FUNCTION(ZemDimlocationTextGet, (ZemDimlocation, location), (double*, point), (int*, hasElbow),
             (double*, elbowLength))
// Gives the ends of the witness lines on the model. Returns ZEM_TK_INVALID_TYPE for a dimension
// without witness lines.
ZEM_FUNCTION(ZemDimlocationWitnesslinesGet, (ZemDimlocation, location), (double*, end1),
             (double*, end2))
// `line` is 1 or 2. `types` tells for each point what happens there: ZEM_WITNESS_... Returns
// ZEM_TK_BAD_CONTEXT when the witness line is erased.
ZEM_FUNCTION(ZemDimlocationWitnesslinepointsGet, (ZemDimlocation, location), (int, line),
             (ZemPoint3d**, points), (int**, types))
ZEM_FUNCTION(ZemDimlocationZExtensionlinesGet, (ZemDimlocation, location), (int*, has1),
             (double*, end1), (int*, has2), (double*, end2))
ZEM_FUNCTION(ZemDimlocationArrowsGet, (ZemDimlocation, location), (double*, end1), (double*, end2))
ZEM_FUNCTION(ZemDimlocationArrowtypesGet, (ZemDimlocation, location), (int*, type1), (int*, type2))
ZEM_FUNCTION(ZemDimensionArrowstateGet, (const ZemModelitem*, dimension), (int, unused),
             (int*, state))
ZEM_FUNCTION(ZemDimensionIsOrdinate, (const ZemModelitem*, dimension), (int*, flag),
             (ZemModelitem*, baseline))
ZEM_FUNCTION(ZemDimensionOrdinatestandardGet, (const ZemModelitem*, dimension), (int*, standard))

#endif
