// What a combined state shows apart from components: annotations, each with the component that
// holds it, and what its layer state hides.
#pragma once

#include <cstdint>
#include <span>

#include "converter/states/combined.h"

// All that the host says about the annotations of a combined state.
void dtarnCombStateAnnotationsProcess(dtarnFile* job, dtarnStateRoad road,
                                      const ZemModelitem& combined, dvfState* state);

// `states` has one value for each annotation; those of 1 aren't shown.
void dtarnFileProcessASAnnotation(dtarnFile* job, dtarnStateRoad road,
                                  std::span<const ZemModelitem> annotations,
                                  std::span<const int> states, dvfState* state);

// Hides and shows what the layer state among the items of a combined state says, by the host's
// functions. False when the host can't tell (reported); true also without a layer state.
bool dtarnFileProcessCombStateLayerStates(dtarnFile* job, int32_t combinedId, dvfState* state);
