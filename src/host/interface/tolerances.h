// Geometric tolerances and datum tags.
#ifndef ZEM_TOLERANCES_H
#define ZEM_TOLERANCES_H

#include "host/interface/annotations.h"
#include "host/interface/common.h"
#include "host/interface/texts.h"

using ZemGtolAttachment = struct ZemGtolAttachmentObject*;
using ZemGtolLeader = struct ZemGtolLeaderObject*;

enum ZemGtolAttachType : int {
  ZEM_GTOL_ON_DATUM = 0,
  ZEM_GTOL_ON_ANNOTATION = 1,
  ZEM_GTOL_ON_ANNOTATION_2 = 2,
  ZEM_GTOL_FREE = 3,
  ZEM_GTOL_ON_LEADERS = 4,
  ZEM_GTOL_OFFSET = 5,  // at a distance from an item
};

// What a geometric tolerance limits, such as flatness or position.
enum ZemGtolType : int {
  ZEM_GTOL_STRAIGHTNESS = 1,
  ZEM_GTOL_FLATNESS = 2,
  ZEM_GTOL_CIRCULARITY = 3,
  ZEM_GTOL_CYLINDRICITY = 4,
  ZEM_GTOL_LINE_PROFILE = 11,
  ZEM_GTOL_SURFACE_PROFILE = 12,
  ZEM_GTOL_ANGULARITY = 21,
  ZEM_GTOL_PERPENDICULARITY = 22,
  ZEM_GTOL_PARALLELISM = 23,
  ZEM_GTOL_POSITION = 31,
  ZEM_GTOL_CONCENTRICITY = 32,
  ZEM_GTOL_SYMMETRY = 35,
  ZEM_GTOL_CIRCULAR_RUNOUT = 41,
  ZEM_GTOL_TOTAL_RUNOUT = 42,
};

// Indicators: additional boxes to the right of the first row of a tolerance's frame. Each names a
// plane or a direction to which the tolerance refers.
enum ZemGtolIndicator : int {
  ZEM_GTOL_DIRECTION_FEATURE = 0,
  ZEM_GTOL_COLLECTION_PLANE = 1,
  ZEM_GTOL_INTERSECTION_PLANE = 2,
  ZEM_GTOL_ORIENTATION_PLANE = 3,
};

enum ZemGtolSide : int { ZEM_GTOL_TOP = 1, ZEM_GTOL_BOTTOM = 2 };

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMdlGtolVisit, (ZemMdl, model), (ZemItemAction, action), (ZemItemFilter, filter),
             (void*, data))
ZEM_FUNCTION(ZemGtolTypeGet, (const ZemModelitem*, gtol), (int*, type))
ZEM_FUNCTION(ZemGtolAttributesGet, (const ZemModelitem*, gtol), (int**, attributes))
ZEM_FUNCTION(ZemGtolReferencesGet, (const ZemModelitem*, gtol),
             (ZemAnnotationReference**, references))
ZEM_FUNCTION(ZemGtolTextstyleGet, (const ZemModelitem*, gtol), (ZemTextStyle*, style))

// These functions give how a tolerance is attached to the model. There is one for each type of
// attachment, which fails for all other types. The handles that they give belong to the attachment;
// only the array `leaders` has to be freed.
ZEM_FUNCTION(ZemGtolAttachGet, (const ZemModelitem*, gtol), (ZemGtolAttachment*, attachment))
ZEM_FUNCTION(ZemGtolAttachFree, (ZemGtolAttachment, attachment))
ZEM_FUNCTION(ZemGtolAttachTypeGet, (ZemGtolAttachment, attachment), (int*, type))
ZEM_FUNCTION(ZemGtolAttachOnDatumGet, (ZemGtolAttachment, attachment), (ZemModelitem*, datum))
ZEM_FUNCTION(ZemGtolAttachOnAnnotationGet, (ZemGtolAttachment, attachment),
             (ZemModelitem*, annotation))
ZEM_FUNCTION(ZemGtolAttachFreeGet, (ZemGtolAttachment, attachment), (ZemAnnotationPlane*, plane),
             (double*, point))
ZEM_FUNCTION(ZemGtolAttachLeadersGet, (ZemGtolAttachment, attachment), (ZemAnnotationPlane*, plane),
             (int*, kind), (ZemGtolLeader**, leaders), (double*, point))
ZEM_FUNCTION(ZemGtolAttachOffsetItemGet, (ZemGtolAttachment, attachment),
             (ZemSelection*, selection), (double*, offset))
ZEM_FUNCTION(ZemGtolleaderGet, (ZemGtolLeader, leader), (int*, arrowType),
             (ZemSelection*, selection))
ZEM_FUNCTION(ZemGtolElbowlengthGet, (const ZemModelitem*, gtol), (double*, length),
             (double*, direction))

// Gives the texts in the tolerance's frame. Each row has a value and up to three datums, which are
// in `primary`, `secondary` and `tertiary`. These three arrays may be shorter than `values`, and
// their entries may be null. The caller frees each text, then the arrays. `option` is always 1.
ZEM_FUNCTION(ZemGtolCompositeStringsGet, (const ZemModelitem*, gtol), (int, option),
             (char16_t***, values), (char16_t***, primary), (char16_t***, secondary),
             (char16_t***, tertiary))
// Gives the indicators of a tolerance, the boxes behind the first row of its frame. Leaves the
// arrays unchanged when it has none.
ZEM_FUNCTION(ZemGtolIndicatorsGet, (const ZemModelitem*, gtol), (int**, kinds),
             (char16_t***, symbols), (char16_t***, datums))
// Gives the two ends of the tolerance's frame, in the direction of its text. `line` is always 0.
ZEM_FUNCTION(ZemGtolLineEnvelopeGet, (const ZemModelitem*, gtol), (int, line), (double*, start),
             (double*, end))
ZEM_FUNCTION(ZemGtolBoundaryDisplayGet, (const ZemModelitem*, gtol), (int*, flag))
ZEM_FUNCTION(ZemGtolAllAroundGet, (const ZemModelitem*, gtol), (int*, flag))
ZEM_FUNCTION(ZemGtolAllOverGet, (const ZemModelitem*, gtol), (int*, flag))

// These functions give the texts above, below and beside the tolerance's frame. They return
// ZEM_TK_E_NOT_FOUND when there is no such text. ZemGtolAddlTextBoxedGet tells whether the text at
// `side` (ZEM_GTOL_TOP or ZEM_GTOL_BOTTOM) has a box around it.
ZEM_FUNCTION(ZemGtolAddlTextBoxedGet, (const ZemModelitem*, gtol), (int, side), (int*, flag))
ZEM_FUNCTION(ZemGtolTopTextGet, (const ZemModelitem*, gtol), (char16_t**, text))
ZEM_FUNCTION(ZemGtolBottomTextGet, (const ZemModelitem*, gtol), (char16_t**, text))
ZEM_FUNCTION(ZemGtolTopTextAndPositionGet, (const ZemModelitem*, gtol), (char16_t**, text),
             (double*, point))
ZEM_FUNCTION(ZemGtolBottomTextAndPositionGet, (const ZemModelitem*, gtol), (char16_t**, text),
             (double*, point))
ZEM_FUNCTION(ZemGtolLeftTextAndPositionGet, (const ZemModelitem*, gtol), (char16_t**, text),
             (double*, point))
ZEM_FUNCTION(ZemGtolRightTextAndPositionGet, (const ZemModelitem*, gtol), (char16_t**, text),
             (double*, point))
ZEM_FUNCTION(ZemGtolTopTextHorizJustificationGet, (const ZemModelitem*, gtol),
             (int*, justification))
ZEM_FUNCTION(ZemGtolBottomTextHorizJustificationGet, (const ZemModelitem*, gtol),
             (int*, justification))

ZEM_FUNCTION(ZemSolidSetdatumtagVisit, (ZemMdl, model), (ZemItemAction, action),
             (ZemItemFilter, filter), (void*, data))
// A datum tag is a label for an item, such as a face, from which tolerances are measured. Gives
// this item. The id of `datum` is -1 when the tag labels several items; ZemSetdatumtagReferencesGet
// lists these.
ZEM_FUNCTION(ZemSetdatumtagReferenceGet, (const ZemModelitem*, tag), (ZemModelitem*, datum))
ZEM_FUNCTION(ZemSetdatumtagReferencesGet, (const ZemModelitem*, tag),
             (ZemAnnotationReference**, references))
ZEM_FUNCTION(ZemSetdatumtagLabelGet, (const ZemModelitem*, tag), (char16_t**, label))
// A datum tag is drawn as a triangle on the model and a label. `origin` gets the position of the
// triangle's tip, and `offset` the vector from there to the label.
ZEM_FUNCTION(ZemSetdatumtagLocationGet, (const ZemModelitem*, tag), (double*, origin),
             (double*, offset))
ZEM_FUNCTION(ZemSetdatumtagElbowGet, (const ZemModelitem*, tag), (int*, flag))
ZEM_FUNCTION(ZemSetdatumtagElbowlengthGet, (const ZemModelitem*, tag), (int, unused1),
             (int, unused2), (double*, length), (double*, direction))
ZEM_FUNCTION(ZemSetdatumtagPlaneGet, (const ZemModelitem*, tag), (ZemAnnotationPlane*, plane))
ZEM_FUNCTION(ZemSetdatumtagTextstyleGet, (const ZemModelitem*, tag), (ZemTextStyle*, style))
ZEM_FUNCTION(ZemSetdatumtagAttachmentGet, (const ZemModelitem*, tag), (ZemSelection*, selection))

#endif
