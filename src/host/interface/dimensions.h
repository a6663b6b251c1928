// Dimensions, and where the CAD program draws them.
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

// Tables from which the tolerance of a dimension can come; ZemDimensionTollabelGet gives them. From
// ZEM_TOLERANCE_TABLE_FITS on, the dimension shows a label and a grade from the table, such as "H"
// and 7 in "H7".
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

// Visits all dimensions of a model: the normal ones when `kind` is 0; when it is 1, the reference
// dimensions, which only inform about a size and don't control it.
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
// Gives the unit in which an angle is shown. Returns ZEM_TK_E_NOT_FOUND when the CAD program's
// options decide about it.
ZEM_FUNCTION(ZemDimensionAngularUnitsGet, (const ZemModelitem*, dimension), (int, unused),
             (int*, units))

ZEM_FUNCTION(ZemDimensionIsToleranceDisplayed, (const ZemModelitem*, dimension), (int*, flag))
ZEM_FUNCTION(ZemDimensionToltypeGet, (const ZemModelitem*, dimension), (int*, type))
// Gives by how much the real size may differ from a dimension's value: `upper` is how much larger
// it may be, and `lower` how much smaller, so 0.1 means 0.1 less.
ZEM_FUNCTION(ZemDimensionToleranceGet, (const ZemModelitem*, dimension), (double*, upper),
             (double*, lower))
ZEM_FUNCTION(ZemDimensionTollabelGet, (const ZemModelitem*, dimension), (int*, table),
             (char16_t*, label), (int*, grade))
ZEM_FUNCTION(ZemDimensionTolerancedecimalsGet, (const ZemModelitem*, dimension), (int*, decimals))
// Gives the denominator of a tolerance that is shown as a fraction. Returns ZEM_TK_E_NOT_FOUND when
// the value of the dimension has the same denominator.
ZEM_FUNCTION(ZemDimensionTolerancedenominatorGet, (const ZemModelitem*, dimension),
             (int*, denominator))

// ---- The text around it

// Gives the lines of a dimension's text. Returns ZEM_TK_E_NOT_FOUND when the dimension shows its
// value alone.
ZEM_FUNCTION(ZemDimensionTextGet, (const ZemModelitem*, dimension), (ZemLine**, lines))
ZEM_FUNCTION(ZemDimensionPrefixGet, (const ZemModelitem*, dimension), (char16_t*, prefix))
ZEM_FUNCTION(ZemDimensionSuffixGet, (const ZemModelitem*, dimension), (char16_t*, suffix))
// Gives the model that has the number `id`. The texts of dimensions refer to models by such
// numbers.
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

// Gives a handle for the functions that tell where a dimension is drawn. The coordinates are those
// of `view` or, when that is null, of the top assembly.
ZEM_FUNCTION(ZemDimensionLocationGet, (const ZemModelitem*, dimension), (ZemView, view),
             (int, unused), (ZemDimlocation*, location))
ZEM_FUNCTION(ZemDimlocationFree, (ZemDimlocation, location))
ZEM_FUNCTION(ZemDimlocationTextGet, (ZemDimlocation, location), (double*, point), (int*, hasElbow),
             (double*, elbowLength))
// Gives the points at which the two witness lines of a dimension touch the model. Returns
// ZEM_TK_INVALID_TYPE for a dimension without witness lines.
ZEM_FUNCTION(ZemDimlocationWitnesslinesGet, (ZemDimlocation, location), (double*, end1),
             (double*, end2))
// Gives the points along one of the two witness lines, which lead from the model to the dimension
// line. `line` is 1 or 2. `types` tells for each point whether the witness line bends, breaks or
// ends there (ZEM_WITNESS_...). Returns ZEM_TK_BAD_CONTEXT when the user has erased this witness
// line, so that it isn't drawn.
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
