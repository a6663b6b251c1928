// Annotations that the model shows only in some of its combined states are deferred: they are
// converted while one of these states is active (dtarnDeferral, annotations/item.h). Two passes do
// this (models/passes.inc):
//
//   dtarnFileSetupAllStateActivation   decides beforehand whether annotations are deferred
//   dtarnAnnotActivateCombState        activates the states and converts the deferred annotations
#pragma once

struct dtarnFile;

// The matrices of a view as the host had them while a combined state was active.
struct dtarnCombStateView {
  double matrix[16];
  double panZoom[16];
};

// Returns null when the state wasn't activated or the host didn't give the matrices. `state` and
// `view` are names in the host.
const dtarnCombStateView* dtarnCombStateFindView(dtarnFile* job, const char* state,
                                                 const char* view);
