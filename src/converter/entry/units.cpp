#include "converter/entry/units.h"

#include <algorithm>
#include <map>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/entry/component.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/retrieve.h"
#include "converter/entry/work_folder.h"
#include "converter/models/model.h"
#include "foundation/dpg/error.h"
#include "geometry/dmd/matrix.h"
#include "geometry/dmd/vec3.h"
#include "structure/dvf/shapes/coordinates.h"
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

// What is asked of a component whose model isn't loaded.
struct UnloadedComponent {
  std::optional<double> unit;  // its length unit in metres, unless its model can't be loaded
  dmdMatrix toOwner = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
};

// What an assembly says of one of its components, whether or not that is loaded.
struct Place {
  int type = 0;
  std::u16string model;
  dmdMatrix placement = {};
};

// What is kept of a model that is loaded only to be examined.
struct ExaminedModel {
  double unit;                                    // in metres
  std::unordered_map<int32_t, Place> components;  // by their ids
};

struct ComponentUnits {
  std::unordered_map<ZemMdl, double> factors;  // length units in metres
  // By the types and names of the models. There is no value for a model that can't be loaded.
  std::map<std::pair<int, std::u16string>, std::optional<ExaminedModel>> examined;
  // Components that aren't loaded, by the path to them. There is no value if an assembly that
  // contains one can't be loaded.
  std::map<std::vector<int32_t>, std::optional<UnloadedComponent>> unloaded;
};

double unitOf(ZemMdl model) {
  double factor = 0.0254;
  dtarnUnitFactorGet(model, ZEM_UNIT_LENGTH, &factor, nullptr);
  return factor;
}

// The placement of a component that isn't loaded may lack the scale between the units of both
// models. Gives the axes of the placement their lengths in the assembly's unit.
void setScale(double placement[16], double scale) {
  for (int row = 0; row < 3; row++) {
    double* axis = placement + 4 * row;
    const double length = vec3::length(axis);
    if (length > 0) vec3::scale(axis, scale / length);
    axis[3] = 0;
  }
  placement[15] = 1;
}

// Returns nothing if the feature isn't a component.
std::optional<Place> placeOf(const ZemFeature& feature) {
  const ZemAsmcomppath step = {feature.owner, {feature.id}, 1};
  Place place;
  char16_t name[ZEM_MDLNAME_SIZE] = {};
  if (ZemAsmcompMdlMdlnameGet(&feature, &place.type, name) != 0 ||
      ZemAsmcompInternalTrfGet(&step, place.placement) != 0) {
    return std::nullopt;
  }
  place.model = name;
  return place;
}

int addPlace(const ZemFeature* feature, int, void* data) {
  const std::optional<Place> place = dtarnIsComponent(feature) ? placeOf(*feature) : std::nullopt;
  if (place) static_cast<ExaminedModel*>(data)->components.emplace(feature->id, *place);
  return 0;
}

// Examines the model of a component. If it isn't loaded, for example because the job keeps only one
// model in memory, it is loaded for this and then erased again. That can take long for an assembly,
// so all its components are noted at once. Returns nothing if the model can't be loaded.
const std::optional<ExaminedModel>& examine(ComponentUnits* known, const Place& component) {
  const auto [entry, isNew] = known->examined.try_emplace({component.type, component.model});
  std::optional<ExaminedModel>& examined = entry->second;
  bool isLoaded = false;
  const ZemMdl model =
      isNew ? dtarnModelFindOrLoad(component.model.c_str(), component.type, &isLoaded) : nullptr;
  if (!model) return examined;
  examined = {unitOf(model), {}};
  if (dtarnFileTypeIsAssembly(component.type)) {
    ZemSolidFeatVisit(model, dtarnGuarded<addPlace>, nullptr, &*examined);
  }
  if (isLoaded) ZemMdlErase(model);
  return examined;
}

// Examines a component whose model isn't loaded. Returns nothing if an assembly that contains it
// can't be loaded.
std::optional<UnloadedComponent> examineUnloaded(ComponentUnits* known,
                                                 const ZemAsmcomppath& path) {
  ZemFeature first = {};
  if (ZemFeatureInit(path.owner, path.ids[0], &first) != 0) return std::nullopt;
  std::optional<Place> place = placeOf(first);
  UnloadedComponent found;
  double outer = unitOf(path.owner);
  for (int i = 1; place; i++) {
    const std::optional<ExaminedModel>& model = examine(known, *place);
    setScale(place->placement, model ? model->unit / outer : 1);
    dmdMatrixMultiply(found.toOwner, place->placement, found.toOwner);
    if (i == path.count) {
      if (model) found.unit = model->unit;
      return found;
    }
    if (!model) break;
    outer = model->unit;
    const auto next = model->components.find(path.ids[i]);
    place = next != model->components.end() ? std::optional(next->second) : std::nullopt;
  }
  return std::nullopt;
}

const std::optional<UnloadedComponent>& getUnloaded(const dtarnFile* job,
                                                    const ZemAsmcomppath& path) {
  const std::vector<int32_t> ids(path.ids, path.ids + path.count);
  auto& known = job->model->record<ComponentUnits>();
  const auto [entry, isNew] = known.unloaded.try_emplace(ids);
  if (isNew) {
    // The host looks for the model in its working directory. An empty directory means that the
    // models come from a workspace.
    std::optional<dtarnDirectoryScope> directory;
    if (!job->model->directory.empty()) directory.emplace(job->model->directory);
    entry->second = examineUnloaded(&known, path);
  }
  return entry->second;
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

bool dtarnUnitIsMetric(double metres) {
  const int32_t code = dvfLengthUnitCode(metres);
  return code >= DVF_LENGTH_KILOMETRE && code <= DVF_LENGTH_NANOMETRE;
}

std::optional<double> dtarnComponentUnitGet(const dtarnFile* job, const ZemAsmcomppath& path) {
  ZemMdl model = path.count == 0 ? path.owner : nullptr;
  if (model || ZemAsmcomppathMdlGet(&path, &model) == 0) {
    const auto [entry, isNew] = job->model->record<ComponentUnits>().factors.try_emplace(model);
    if (isNew) entry->second = unitOf(model);
    return entry->second;
  }
  const auto& component = getUnloaded(job, path);
  return component ? component->unit : std::nullopt;
}

bool dtarnComponentTransformGet(const dtarnFile* job, const ZemAsmcomppath& path,
                                double toOwner[16]) {
  if (ZemAsmcomppathTrfGet(&path, 1, toOwner) == 0) return true;
  const auto& component = getUnloaded(job, path);
  if (component) std::copy_n(component->toOwner, 16, toOwner);
  return component.has_value();
}

dtarnUnitScope::dtarnUnitScope(dtarnFile* job, ZemMdl model)
    : job_(job), former_(job->model->unitScale), wasMetric_(job->model->metric) {
  double unit = former_;
  if (dtarnUnitFactorGet(model, ZEM_UNIT_LENGTH, &unit, nullptr) != 0) return;
  job->model->unitScale = unit;
  job->model->metric = dtarnUnitIsMetric(unit);
  dvfFileSetUnitScale(job->file, unit);
}

dtarnUnitScope::~dtarnUnitScope() {
  job_->model->unitScale = former_;
  job_->model->metric = wasMetric_;
  dvfFileSetUnitScale(job_->file, former_);
}

double dtarnUnitScope::relative() const { return job_->model->unitScale / former_; }
