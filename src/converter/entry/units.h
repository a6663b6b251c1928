// Factors from a model's units to metres, kilograms, newtons and seconds.
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnModel;

// 0, or -1 after a report. `name` (of the model's unit) may be null.
int dtarnUnitFactorGet(ZemMdl model, ZemUnitType type, double* factor, std::string* name);

// Seconds; 1.0 when the host can't say.
double dtarnModelTimeFactorGet(ZemMdl model);

// Sets the record's mass factor and code, or leaves them when the host can't say.
void dtarnModelMassFactorSet(dtarnModel* model);
