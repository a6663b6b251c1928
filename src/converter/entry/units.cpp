#include "converter/entry/units.h"

#include <map>
#include <span>
#include <unordered_map>
#include <vector>

#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/retrieve.h"
#include "converter/entry/work_folder.h"
#include "converter/models/model.h"
#include "foundation/dpg/error.h"
#include "structure/dvf/units.h"

namespace {

constexpr int kMassBased = 1;  // type of a unit system; any other has a unit of force instead

const char16_t* const siUnits[] = {u"m", u"kg", u"N", u"sec"};  // indexed by ZemUnitType

// Returns `name` if the debug log is on, and null otherwise. Only the log shows the names of units,
// so the host needn't be asked for them without it.
std::string* nameWanted(std::string* name) {
  return dpgMonitorIsOn(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB) ? name : nullptr;
}

bool getFactor(ZemMdl model, ZemUnitsystem system, ZemUnitType type, double* factor,
               std::string* name) {
  ZemUnit si = nullptr, unit = nullptr;
  ZemUnitConversion conversion = {};
  if (ZemUnitInit(model, siUnits[type], &si) != 0) {
    dpgError(56284, 1, "call to ZemUnitInit failed\n");
    return false;
  }
  if (ZemUnitsystemUnitGet(system, type, &unit) != 0) {
    dpgError(56284, 1, "call to ZemUnitsystemUnitGet failed\n");
    return false;
  }
  // A scale of 0 or less would flatten or invert the model, so it counts as a failure.
  if (ZemUnitConversionCalculate(unit, si, &conversion) != 0 || !(conversion.scale > 0)) {
    dpgError(56284, 1, "call to ZemUnitConversionCalculate failed\n");
    return false;
  }
  *factor = conversion.scale;
  if (name) {
    char16_t wide[ZEM_NAME_SIZE] = {};
    *name = ZemUnitNameGet(unit, wide) == 0 ? dtarnNarrow(wide) : "";
  }
  return true;
}

// Returns whether a system of units defines a unit of mass. Other systems define a unit of force
// instead. If the host doesn't know the type of the system, asks it whether the system has a unit
// of mass.
bool hasUnitOfMass(ZemUnitsystem system) {
  int type = 0;
  ZemUnit unit = nullptr;
  return ZemUnitsystemTypeGet(system, &type) == 0
             ? type == kMassBased
             : ZemUnitsystemUnitGet(system, ZEM_UNIT_MASS, &unit) == 0 && unit;
}

// Length units of components in metres.
struct ComponentUnits {
  std::unordered_map<ZemMdl, double> factors;
  // Units of components that aren't loaded, by the path to the component. There is no value if it
  // can't be loaded.
  std::map<std::vector<int32_t>, std::optional<double>> ofUnloaded;
};

double unitOf(ZemMdl model) {
  double factor = 0.0254;
  dtarnUnitFactorGet(model, ZEM_UNIT_LENGTH, &factor, nullptr);
  return factor;
}

// Returns the length unit of a component in metres. Its model isn't loaded, for example because the
// job keeps only one model in memory, so it is loaded for this and then erased again. `ids` are the
// components that lead to it from the assembly `above`. Returns nothing if it can't be loaded.
std::optional<double> unitOfUnloaded(ZemMdl above, std::span<const int32_t> ids) {
  ZemFeature component = {};
  int type = 0;
  char16_t name[ZEM_MDLNAME_SIZE] = {};
  if (ZemFeatureInit(above, ids[0], &component) != 0 ||
      ZemAsmcompMdlMdlnameGet(&component, &type, name) != 0) {
    return std::nullopt;
  }
  bool isLoaded = false;
  const ZemMdl model = dtarnModelFindOrLoad(name, type, &isLoaded);
  if (!model) return std::nullopt;
  const std::optional<double> unit =
      ids.size() > 1 ? unitOfUnloaded(model, ids.subspan(1)) : unitOf(model);
  if (isLoaded) ZemMdlErase(model);
  return unit;
}

}  // namespace

int dtarnUnitFactorGet(ZemMdl model, ZemUnitType type, double* factor, std::string* name) {
  ZemUnitsystem system = nullptr;
  if (ZemMdlPrincipalunitsystemGet(model, &system) != 0) {
    return dpgError(56284, 1, "call to ZemMdlPrincipalunitsystemGet failed\n");
  }
  return getFactor(model, system, type, factor, name) ? 0 : -1;
}

double dtarnModelTimeFactorGet(ZemMdl model) {
  double factor = 1.0;
  std::string name;
  if (dtarnUnitFactorGet(model, ZEM_UNIT_TIME, &factor, nameWanted(&name)) != 0) return 1.0;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Model time units are: %s - %g secs\n",
             name.c_str(), factor);
  return factor;
}

void dtarnModelMassFactorSet(dtarnModel* model) {
  ZemUnitsystem system = nullptr;
  if (ZemMdlPrincipalunitsystemGet(model->model, &system) != 0) {
    dpgError(56284, 1, "call to ZemMdlPrincipalunitsystemGet failed\n");
    return;
  }
  double mass = 1.0;
  std::string name;
  if (hasUnitOfMass(system)) {
    if (!getFactor(model->model, system, ZEM_UNIT_MASS, &mass, nameWanted(&name))) return;
  } else {
    double force = 1.0, time = 1.0, length = 1.0;
    if (!getFactor(model->model, system, ZEM_UNIT_FORCE, &force, nameWanted(&name)) ||
        !getFactor(model->model, system, ZEM_UNIT_TIME, &time, nullptr) ||
        !getFactor(model->model, system, ZEM_UNIT_LENGTH, &length, nullptr)) {
      return;
    }
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB,
               "Scale factors for mass are : force - %g, timeScale - %g, lengthScale - %g\n", force,
               time, length);
    mass = time * time * force / length;
  }
  model->massScale = mass;
  model->massUnitCode = dvfMassUnitCode(mass);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Model mass units are: %s - %g kg\n",
             name.c_str(), mass);
}

std::optional<double> dtarnComponentUnitGet(const dtarnFile* job, const ZemAsmcomppath& path) {
  ComponentUnits& units = job->model->record<ComponentUnits>();
  ZemMdl model = path.count == 0 ? path.owner : nullptr;
  if (model || ZemAsmcomppathMdlGet(&path, &model) == 0) {
    const auto [entry, isNew] = units.factors.try_emplace(model);
    if (isNew) entry->second = unitOf(model);
    return entry->second;
  }
  const std::vector<int32_t> ids(path.ids, path.ids + path.count);
  const auto [entry, isNew] = units.ofUnloaded.try_emplace(ids);
  if (isNew) {
    // The host looks for the model in its working directory. An empty directory means that the
    // models come from a workspace.
    std::optional<dtarnDirectoryScope> directory;
    if (!job->model->directory.empty()) directory.emplace(job->model->directory);
    entry->second = unitOfUnloaded(path.owner, ids);
  }
  return entry->second;
}
