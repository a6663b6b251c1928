// Annotations that the model shows in some of its combined states only wait until one of these is
// active (dtarnDeferral, annotations/item.h). Two passes see to that (models/passes.inc):
//
//   dtarnFileSetupAllStateActivation   decides whether annotations wait, before any is converted
//   dtarnAnnotActivateCombState        activates the states and converts what waited
#pragma once

struct dtarnFile;

// How the host showed a view while the combined state was active.
struct dtarnCombStateView {
  double matrix[16];
  double panZoom[16];
};

// Null when the state wasn't active, or the host didn't say. Both names are those of the host.
const dtarnCombStateView* dtarnCombStateFindView(dtarnFile* job, const char* state,
                                                 const char* view);
