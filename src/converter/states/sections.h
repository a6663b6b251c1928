// Converts the cross sections of a model to states.
#pragma once

#include "converter/states/combined.h"

// Converts all cross sections of the model and adds them to its states, in the reverse order of the
// host's. `road` tells whether the job asks the host for each single state, or reads the host's
// description of all states together. This only matters if the recipe asks for sections whose names
// match patterns, but has no patterns: then either all or none are converted.
void dtarnSectionsConvert(dtarnFile* job, dtarnStateRoad road);
