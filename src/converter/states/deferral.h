// Annotations that the model shows only in some of its combined states are deferred: they are
// converted while one of these states is active (dtarnDeferral, annotations/item.h). Two passes do
// this (models/passes.inc):
//
//   dtarnFileSetupAllStateActivation   decides beforehand whether annotations are deferred
//   dtarnAnnotActivateCombState        activates the states and converts the deferred annotations
#pragma once

struct dtarnFile;

// Returns whether the annotations of the job's model were converted in its combined states. Then the
// result also contains those that aren't active in the state that the host shows now.
bool dtarnAnnotationsWereDeferred(dtarnFile* job);

// What the host knew of a view while it showed a combined state: `matrix` turns the model into the
// view, and `panZoom` shifts and scales it on the screen.
struct dtarnCombStateView {
  double matrix[16];
  double panZoom[16];
};

// The host may shift and scale a view differently in each combined state. Returns the matrices that
// the view had while the host showed the state. `state` and `view` are their names in the host.
// Returns null when the host didn't show the state or didn't give the matrices.
const dtarnCombStateView* dtarnCombStateFindView(dtarnFile* job, const char* state,
                                                 const char* view);
