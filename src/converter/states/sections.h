// Sections through the model, as states.
#pragma once

#include "converter/states/combined.h"

// All of them, at the end of the model's states and the last one first.
void dtarnSectionsConvert(dtarnFile* job, dtarnStateRoad road);
