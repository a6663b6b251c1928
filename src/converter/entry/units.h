// Computes factors that convert a model's units to metres, kilograms, newtons and seconds, and
// transforms from the coordinates of components to those of their assemblies.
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

// Returns whether a unit of length, given in metres, is metric. In metric models, dimensions are
// written without zeros at the end, for example.
bool dtarnUnitIsMetric(double metres);

// Returns the length unit of a component in metres. A model that isn't loaded is loaded for this
// and then erased again. Returns nothing if it can't be loaded. An empty path means `path.owner`.
std::optional<double> dtarnComponentUnitGet(const dtarnFile* job, const ZemAsmcomppath& path);

// Gives the transform from the coordinates of a component to those of the assembly `path.owner`,
// with the scale between their units. Models that aren't loaded are loaded for this and then erased
// again. Returns false if an assembly on the way can't be loaded.
bool dtarnComponentTransformGet(const dtarnFile* job, const ZemAsmcomppath& path,
                                double toOwner[16]);

// Returns the model's unit of time in seconds, or 1.0 if the host can't tell.
double dtarnModelTimeFactorGet(ZemMdl model);

// Reads the model's unit of mass from the host. Sets `massScale` of the model to the mass of this
// unit in kilograms, and `massUnitCode` to the output's code for the unit. Both are unchanged if
// the host can't tell.
void dtarnModelMassFactorSet(dtarnModel* model);

// While an object of this class exists, the job's model has the unit of length of another model,
// whose content is converted into it. If the host can't tell that unit, nothing changes.
class dtarnUnitScope {
 public:
  dtarnUnitScope(dtarnFile* job, ZemMdl model);
  ~dtarnUnitScope();
  dtarnUnitScope(const dtarnUnitScope&) = delete;
  dtarnUnitScope& operator=(const dtarnUnitScope&) = delete;

  double relative() const;  // the unit of `model` in that of the job's model

 private:
  dtarnFile* job_;
  double former_;
  bool wasMetric_;
};
