// States are saved ways to show a model: explode states move components apart, layer states show
// and hide layers, and appearance states set colours. A combined state refers to at most one state
// of each kind. Each state is a model item.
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
// Gives the name of a combined state, the states that it combines, and how it shows them. The
// section is flipped when `sectionOption` is above 1, and not flipped when it is 0 or 1.
// `explodeShown` is 1 when the explode state is shown, otherwise 0.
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

// Gives the layer states of a model. Each state says which layers are shown. ZemLayerstateLayersGet
// gives a status for each layer: -1 and 1 mean shown, and 3 and 5 hidden. 2 means isolated: items
// that are on no isolated layer are hidden.
ZEM_FUNCTION(ZemLayerstatesGet, (ZemMdl, model), (ZemModelitem**, states))
ZEM_FUNCTION(ZemLayerstateNameGet, (const ZemModelitem*, state), (char16_t*, name))
ZEM_FUNCTION(ZemLayerstateLayersGet, (const ZemModelitem*, state), (int, unused),
             (ZemModelitem**, layers), (int**, statuses), (ZemModelitem**, hidden),
             (ZemModelitem**, shown), (void**, unknown))

// Gives a handle to the appearances that an appearance state sets. ZemApprnstateDataPropsGet reads
// them from it. The meaning of its array `unknown` isn't known, with one exception: when the first
// entry isn't 0, the state leaves the model's appearance unchanged.
ZEM_FUNCTION(ZemApprnstateDataGet, (const ZemModelitem*, state), (ZemApprnstateData*, data))
ZEM_FUNCTION(ZemApprnstateDataPropsGet, (ZemApprnstateData, data), (ZemAppliedItem**, items),
             (ZemAppearanceProps**, properties), (ZemTexturePlacement**, placements),
             (int**, unknown))
ZEM_FUNCTION(ZemApprnstateIsDefault, (const ZemModelitem*, state), (int*, flag))
ZEM_FUNCTION(ZemApprnstateDataFree, (ZemApprnstateData, data))

#endif
