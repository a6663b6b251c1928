// What a combined state says apart from components: which annotations it shows, and what its layer
// state hides.
#pragma once

#include <cstdint>
#include <span>

#include "converter/states/combined.h"

// Adds the annotations of the combined state `combined`, as the host lists them, to `state`.
void dtarnCombStateAnnotationsProcess(dtarnFile* job, dtarnStateRoad road,
                                      const ZemModelitem& combined, dvfState* state);

// Adds the annotations that are shown to `state`. `states` has the host's value for each
// annotation: 1 means hidden.
void dtarnFileProcessASAnnotation(dtarnFile* job, dtarnStateRoad road,
                                  std::span<const ZemModelitem> annotations,
                                  std::span<const int> states, dvfState* state);

// Adds to `state` what its layer state hides and shows, as the host's functions tell. `combinedId`
// is the id of the combined state. Returns false after it has reported an error, and true when
// there is no layer state.
bool dtarnFileProcessCombStateLayerStates(dtarnFile* job, int32_t combinedId, dvfState* state);
