// Combined states, and the explode, layer and appearance states that they combine. Each is an item.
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
// A section option above 1 flips the section.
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

// Statuses: -1 and 1 shown, 2 isolated, 3 and 5 hidden.
ZEM_FUNCTION(ZemLayerstatesGet, (ZemMdl, model), (ZemModelitem**, states))
ZEM_FUNCTION(ZemLayerstateNameGet, (const ZemModelitem*, state), (char16_t*, name))
ZEM_FUNCTION(ZemLayerstateLayersGet, (const ZemModelitem*, state), (int, unused),
             (ZemModelitem**, layers), (int**, statuses), (ZemModelitem**, hidden),
             (ZemModelitem**, shown), (void**, unknown))

// What the fourth array holds isn't known; a first entry other than 0 means that the state is as
// the model itself.
ZEM_FUNCTION(ZemApprnstateDataGet, (const ZemModelitem*, state), (ZemApprnstateData*, data))
ZEM_FUNCTION(ZemApprnstateDataPropsGet, (ZemApprnstateData, data), (ZemAppliedItem**, items),
             (ZemAppearanceProps**, properties), (ZemTexturePlacement**, placements),
             (int**, unknown))
ZEM_FUNCTION(ZemApprnstateIsDefault, (const ZemModelitem*, state), (int*, flag))
ZEM_FUNCTION(ZemApprnstateDataFree, (ZemApprnstateData, data))

#endif
