// Sections through the model, as states.
#pragma once

#include "converter/states/combined.h"

// Converts all sections of the model and appends them to its states, the last section first.
void dtarnSectionsConvert(dtarnFile* job, dtarnStateRoad road);
