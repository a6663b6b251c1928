// Computes factors that convert a model's units to metres, kilograms, newtons and seconds.
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnModel;

// Computes the factor for one type of unit. `name` receives the name of the model's unit and may be
// null. Returns 0 on success, -1 after it has reported an error.
int dtarnUnitFactorGet(ZemMdl model, ZemUnitType type, double* factor, std::string* name);

// Returns the model's unit of time in seconds, or 1.0 if the host can't tell.
double dtarnModelTimeFactorGet(ZemMdl model);

// Sets the mass factor and unit code in the model's record. They are unchanged if the host can't
// tell.
void dtarnModelMassFactorSet(dtarnModel* model);
