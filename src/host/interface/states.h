// Combined states, and the explode, layer and appearance states that they combine. Each state is a
// model item.
#ifndef ZEM_STATES_H
#define ZEM_STATES_H

#include "host/interface/appearances.h"
#include "host/interface/common.h"

using ZemApprnstateData = struct ZemApprnstateDataObject*;

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMdlCombstatesGet, (ZemMdl, model), (ZemModelitem**, states))
ZEM_FUNCTION(ZemCombstateIsPublished, (const ZemModelitem*, state), (int*, flag))
ZEM_FUNCTION(ZemCombstateIsDefault, (const ZemModelitem*, state), (int*, flag))
ZEM_FUNCTION(ZemCombstateActiveGet, (ZemMdl, model), (ZemModelitem*, state))
ZEM_FUNCTION(ZemCombstateActivate, (ZemMdl, model), (const ZemModelitem*, state))
ZEM_FUNCTION(ZemMdlCombStateCreate, (ZemMdl, model), (const char16_t*, name),
             (const ZemModelitem*, items), (int, unused1), (int, unused2), (ZemModelitem*, state))
ZEM_FUNCTION(ZemCombstateDelete, (const ZemModelitem*, state))
// The section is flipped when `sectionOption` is above 1.
ZEM_FUNCTION(ZemCombstateDataGet, (const ZemModelitem*, state), (char16_t*, name),
             (ZemModelitem**, items), (int*, sectionOption), (int*, explodeShown))
ZEM_FUNCTION(ZemCombstateAnnotationsGet, (const ZemModelitem*, state),
             (ZemModelitem**, annotations), (int**, annotationStates))
ZEM_FUNCTION(ZemCombstateAnnotationsAdd, (const ZemModelitem*, state),
             (const ZemModelitem*, annotations), (const int*, annotationStates))
ZEM_FUNCTION(ZemCombstateAnnotationsStateGet, (const ZemModelitem*, state), (int*, controlled))
ZEM_FUNCTION(ZemCombstateSupplGeomStateGet, (const ZemModelitem*, state), (int*, flag))

ZEM_FUNCTION(ZemSolidExpldstateVisit, (ZemMdl, model), (ZemItemAction, action),
             (ZemItemFilter, filter), (void*, data))
ZEM_FUNCTION(ZemExpldstateNameGet, (const ZemModelitem*, state), (char16_t*, name))
ZEM_FUNCTION(ZemExpldstateExplodedcomponentsGet, (const ZemModelitem*, state),
             (ZemAsmcomppath**, components))
ZEM_FUNCTION(ZemExpldstateAsmcomppathTrfGet, (const ZemModelitem*, state),
             (const ZemAsmcomppath*, component), (double*, matrix))

// The `statuses` of layers in a layer state: -1 and 1 mean shown, 2 isolated, 3 and 5 hidden.
ZEM_FUNCTION(ZemLayerstatesGet, (ZemMdl, model), (ZemModelitem**, states))
ZEM_FUNCTION(ZemLayerstateNameGet, (const ZemModelitem*, state), (char16_t*, name))
ZEM_FUNCTION(ZemLayerstateLayersGet, (const ZemModelitem*, state), (int, unused),
             (ZemModelitem**, layers), (int**, statuses), (ZemModelitem**, hidden),
             (ZemModelitem**, shown), (void**, unknown))

// The meaning of the array `unknown` isn't known, except that a first entry other than 0 belongs to
// a state that leaves the model's appearance unchanged.
ZEM_FUNCTION(ZemApprnstateDataGet, (const ZemModelitem*, state), (ZemApprnstateData*, data))
ZEM_FUNCTION(ZemApprnstateDataPropsGet, (ZemApprnstateData, data), (ZemAppliedItem**, items),
             (ZemAppearanceProps**, properties), (ZemTexturePlacement**, placements),
             (int**, unknown))
ZEM_FUNCTION(ZemApprnstateIsDefault, (const ZemModelitem*, state), (int*, flag))
ZEM_FUNCTION(ZemApprnstateDataFree, (ZemApprnstateData, data))

#endif
