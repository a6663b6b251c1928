// Computes factors that convert a model's units to metres, kilograms, newtons and seconds.
#pragma once

#include <optional>
#include <string>

#include "host/interface/zem.h"

struct dtarnFile;
struct dtarnModel;

// Computes the factor that converts a unit of the model to metres, kilograms, newtons or seconds.
// `type` is the type of unit. `name` receives the name of the model's unit and may be null. Returns
// 0 on success, -1 after it has reported an error.
int dtarnUnitFactorGet(ZemMdl model, ZemUnitType type, double* factor, std::string* name);

// Returns the length unit of a component in metres. A model that isn't loaded is loaded for this
// and then erased again. Returns nothing if it can't be loaded. An empty path means `path.owner`.
std::optional<double> dtarnComponentUnitGet(const dtarnFile* job, const ZemAsmcomppath& path);

// Returns the model's unit of time in seconds, or 1.0 if the host can't tell.
double dtarnModelTimeFactorGet(ZemMdl model);

// Reads the model's unit of mass from the host. Sets `massScale` of the model to the mass of this
// unit in kilograms, and `massUnitCode` to the output's code for the unit. Both are unchanged if
// the host can't tell.
void dtarnModelMassFactorSet(dtarnModel* model);
