// Converts what a combined state says about annotations and layers: which annotations it shows, and
// what its layer state hides.
#pragma once

#include <cstdint>
#include <span>

#include "converter/states/combined.h"

// Reads from the host which annotations are shown by `combined`, a view that the author has saved
// (combined state). Makes them visible in `state`, its converted form. `road` tells whether the job
// asks the host for each single state, or reads the host's description of all states together.
void dtarnCombStateAnnotationsProcess(dtarnFile* job, dtarnStateRoad road,
                                      const ZemModelitem& combined, dvfState* state);

// Makes `annotations` visible in the converted `state`, except those that the host hides there.
// `states` has the host's value for each of them: 1 means hidden, any other value shown. `road`
// tells whether the job asks the host for each single state, or reads the host's description of all
// states together.
void dtarnFileProcessASAnnotation(dtarnFile* job, dtarnStateRoad road,
                                  std::span<const ZemModelitem> annotations,
                                  std::span<const int> states, dvfState* state);

// A combined state, a view that the author has saved, may contain a layer state, which shows and
// hides layers. Adds what the layer state shows and hides to `state`, the converted form of the
// combined state with the id `combinedId`. Returns true on success, also when there is no layer
// state, and false after it has reported an error.
bool dtarnFileProcessCombStateLayerStates(dtarnFile* job, int32_t combinedId, dvfState* state);
