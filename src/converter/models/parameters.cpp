#include "converter/models/parameters.h"

#include <charconv>
#include <cmath>
#include <utility>

#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/models/attributes.h"
#include "converter/models/passes.h"
#include "driver/dvcon/command.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/shapes/attribute_group.h"

namespace {

constexpr char kParameterGroup[] = "TARN Parameters";

constexpr const char16_t* kMassNames[] = {
    u"ZEM_MP_MASS", u"ZEM_MP_VOLUME", u"ZEM_MP_DENSITY", u"ZEM_MP_AREA", u"ZEM_MP_COGX",
    u"ZEM_MP_COGY", u"ZEM_MP_COGZ",   u"ZEM_MP_IXX",     u"ZEM_MP_IYY",  u"ZEM_MP_IZZ",
    u"ZEM_MP_IXZ",  u"ZEM_MP_IYZ",    u"ZEM_MP_IXY",     u"ZEM_MP_CSYS", u"ZEM_MP_INTERTIA_ORIGIN"};

constexpr const char16_t* kAltMassNames[] = {
    u"ZEM_MP_SOURCE",   u"MP_DENSITY",      u"ZEM_MP_ALT_MASS", u"ZEM_MP_ALT_VOLUME",
    u"ZEM_MP_ALT_AREA", u"ZEM_MP_ALT_COGX", u"ZEM_MP_ALT_COGY", u"ZEM_MP_ALT_COGZ",
    u"ZEM_MP_ALT_IXX",  u"ZEM_MP_ALT_IYY",  u"ZEM_MP_ALT_IZZ",  u"ZEM_MP_ALT_IXZ",
    u"ZEM_MP_ALT_IYZ",  u"ZEM_MP_ALT_IXY",  u"ZEM_MP_ALT_CSYS", u"ZEM_MP_ALT_INTERTIA_ORIGIN"};

// ---- Numbers, with a decimal point in every language

std::string format(double number, std::chars_format form, int precision) {
  char text[400];  // the greatest double has 309 digits
  return {text, std::to_chars(text, std::end(text), number, form, precision).ptr};
}

double read(const std::string& text) {
  double number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

// ---- Parameters

// Reads the name of a parameter's unit, such as "kg", or its expression if it is a composed unit.
// Leaves `name` unchanged if there is no unit. Returns the host's status.
int getUnit(const ZemParameter* parameter, std::string* name) {
  ZemUnit unit = nullptr;
  int status = ZemParameterUnitsGet(parameter, &unit);
  if (status != 0 || !unit) return status;
  char16_t text[ZEM_NAME_SIZE] = {};
  status = ZemUnitNameGet(unit, text);
  if (status == ZEM_TK_NOT_DISPLAYED) status = ZemUnitExpressionGet(unit, text);
  if (status == 0) *name = dtarnNarrow(text);
  return status;
}

// Whether a warning has been printed that the host can't tell the units of this model's parameters.
// One message for each model is enough.
struct MissingUnits {
  bool isReported = false;
};

// Sets the copyright notice of the output. It depends on the value of a parameter: the recipe lists
// possible values and the notice for each of them.
void chooseCopyright(dtarnFile* job, const std::string& value) {
  const dregNode* recipe = job->file->recipe->adapter;
  for (int i = 0;; i++) {
    const char* known =
        drcpFileGetString(recipe, drcpKey("copyrightParamValue#").numbered(i), nullptr);
    if (!known) return;
    if (value != known) continue;
    if (dvconLevelGet() != 1) {
      dpgError(56294, 1,
               "Sub-component \"%s\" requires a copyright notice but top-level component does not "
               "have one\n",
               job->model->displayName.c_str());
      return;
    }
    const char* file =
        drcpFileGetString(recipe, drcpKey("copyrightParamFile#").numbered(i), nullptr);
    if (file) {
      dtarnState.copyrightNotice = file;
      dvfFileSetCopyrightNotice(job->file, file);
    } else {
      dpgWarning(1, "copyrightParamValue%d has no copyrightParamFile%d\n", i, i);
    }
    job->copyrightParamName.clear();
    return;
  }
}

// Stores the name of a parameter in `name` and its value as text in `value`. If `visit.withUnits`
// is true, the name is followed by the unit. Returns false after it has reported that the host
// can't read the parameter or that its type is unknown.
bool dtarnParameterToString(const ZemParameter* parameter, const dtarnParameterVisitData& visit,
                            std::string* name, std::string* value) {
  *name = dtarnNarrow(parameter->name);
  std::string unit;
  const int unitStatus = visit.withUnits ? getUnit(parameter, &unit) : 0;
  if (!unit.empty()) *name += "  (" + unit + ")";
  ZemParamvalue record = {};
  if (ZemParameterValueGet(parameter, &record) != 0) {
    dpgError(56266, 1, "Failed to get value of parameter [%s]\n", name->c_str());
    return false;
  }
  if (!ZemParamvalueTypeIsValid(record.type)) {
    dpgError(56269, 1, "Parameter \"%s\" is of an unknown type (%d).\n", name->c_str(),
             record.type);
    return false;
  }
  const bool lacksUnit =  // only numbers have a unit
      record.type == ZEM_PARAM_DOUBLE && unitStatus != 0 && unitStatus != ZEM_TK_E_NOT_FOUND;
  dtarnModel* model = visit.job->model;
  if (lacksUnit && !std::exchange(model->record<MissingUnits>().isReported, true)) {
    dpgWarning(1, "Units of parameters of %s are missing, such as that of [%s] (err = %d)\n",
               model->fileName.c_str(), name->c_str(), unitStatus);
  }
  return dtarnParamvalueToString(&record, value);
}

void addParameter(const ZemParameter* parameter, const dtarnParameterVisitData& visit) {
  std::string name, value;
  if (!dtarnParameterToString(parameter, visit, &name, &value)) return;
  name = visit.prefix + name;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PARAMETER,
             "Got user parameter [%s] value [%s]\n", name.c_str(), value.c_str());
  dtarnFile* job = visit.job;
  if (!job->copyrightParamName.empty() && name == job->copyrightParamName) {
    chooseCopyright(job, value);
  }
  if (!visit.group) return;
  int designated = 0;
  if (ZemParameterDesignationVerify(parameter, &designated) == 0 && designated == 1) {
    dvfAttributeGroupAddFlaggedValue(job->file, visit.group, name.c_str(), value.c_str());
  } else {
    dvfAttributeGroupAddValue(job->file, visit.group, name.c_str(), value.c_str());
  }
}

// Adds one parameter to an attribute group. Its value may also select the copyright notice. The
// host calls this function for each parameter, with a dtarnParameterVisitData as `data`. Returns 0,
// so that the host continues, or -1 after an exception.
int dtarnParameterVisitAction(const ZemParameter* parameter, int, void* data) {
  if (!parameter) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_PARAMETER, "A NULL parameter.\n");
    return 0;
  }
  return dtarnVisitAnswer(
      [=] { addParameter(parameter, *static_cast<const dtarnParameterVisitData*>(data)); });
}

// Adds parameters for the mass of the model. Every model has them, but the host leaves them out
// when it lists the parameters, so they are read by name.
template <size_t count>
void addMassParameters(dtarnFile* job, const char* function,
                       const char16_t* const (&names)[count]) {
  const dtarnModel* model = job->model;
  if (!model->model) return;
  ZemModelitem item = {};
  if (ZemMdlToModelitem(model->model, &item) != 0) {
    dpgError(56270, 1, "Failed to convert ZemMdl to ZemModelitem in %s\n", function);
    return;
  }
  const bool isWanted = dtarnAttributeIsOn(job, DTARN_ATTR_PARAMETER);
  dtarnParameterVisitData visit = {
      job, isWanted ? dvfAssemblyFindAttributeGroup(model->node, kParameterGroup) : nullptr, true};
  for (const char16_t* name : names) {
    ZemParameter parameter = {};
    if (const int status = ZemParameterInit(&item, name, &parameter)) {
      dpgError(56266, 1, "Failed to init parameter [%s] with Error %d\n", dtarnNarrow(name).c_str(),
               status);
    } else {
      dtarnParameterVisitAction(&parameter, 0, &visit);
    }
  }
  if (visit.group) dtarnAttachGroup(model->node, visit.group, kParameterGroup);
}

}  // namespace

std::string dtarnNumberToString(double number, int decimals) {
  constexpr double kRounding = 1e-12;  // smaller numbers are rounding errors of 0
  const std::string text = format(number, std::chars_format::fixed, decimals);
  if (std::fabs(number) >= 1 || std::fabs(number) < kRounding) return text;
  const std::string digits = format(number, std::chars_format::general, decimals);
  return read(text) == read(digits) ? text : digits;
}

int dtarnFixedPointFormat(std::string* text, double number, int digits) {
  *text = format(std::fabs(number), std::chars_format::fixed, digits);
  return 0;
}

bool dtarnParamvalueToString(const ZemParamvalue* value, std::string* text) {
  switch (value->type) {
    case ZEM_PARAM_DOUBLE:
      *text = dtarnNumberToString(value->number);
      return true;
    case ZEM_PARAM_STRING:
      *text = dtarnNarrow(value->line);
      return true;
    case ZEM_PARAM_BOOLEAN:
      *text = value->boolean ? "true" : "false";
      return true;
    case ZEM_PARAM_INTEGER:
    case ZEM_PARAM_NOTE_ID:
      *text = std::to_string(value->integer);
      return true;
    case ZEM_PARAM_VOID:
      text->clear();
      return true;
    default:
      dpgWarning(1, "Unknown type (%d).\n", value->type);
      return false;
  }
}

void dtarnVisitParameters(const ZemModelitem* owner, dtarnParameterVisitData* visit) {
  const int status = ZemParameterVisit(owner, nullptr, dtarnParameterVisitAction, visit);
  if (status == 0 || status == ZEM_TK_E_NOT_FOUND) return;
  dpgWarning(1, "Parameters of item %d of %s are missing (err = %d)\n", owner->id,
             visit->job->model->fileName.c_str(), status);
  dtarnVisitFailed(visit->job->model, "ZemParameterVisit", status);
}

void dtarnAttachGroup(dvfAssembly* node, dvfAttributeGroup* group, const char* name) {
  if (group->owner == node) return;
  if (group->attributes.count == 0) {
    dvfAttributeGroupDelete(group);
    return;
  }
  dvfAttributeGroupSetName(group, name);
  dvfAssemblyAddAttributeGroup(node, group);
}

void dtarnComponentSetParameters(dtarnFile* job, const ZemFeature* component, dvfAssembly* node) {
  if (!dtarnAttributeIsOn(job, DTARN_ATTR_PARAMETER)) return;
  dtarnParameterVisitData visit = {job, dvfAttributeGroupCreate()};
  dtarnVisitParameters(component, &visit);
  dtarnAttachGroup(node, visit.group, "TARN Component Parameters");
}

// ---- Passes

int dtarnModelSetUserParameters(dtarnFile* job) {
  const dtarnModel* model = job->model;
  const bool isWanted = dtarnAttributeIsOn(job, DTARN_ATTR_PARAMETER);
  if (!model->model || (!isWanted && job->copyrightParamName.empty())) return 0;
  ZemModelitem item = {};
  if (ZemMdlToModelitem(model->model, &item) != 0) {
    dpgError(56270, 1, "Failed to convert ZemMdl to ZemModelitem in dtarnModelSetUserParameters\n");
    return 0;
  }
  dtarnParameterVisitData visit = {job, isWanted ? dvfAttributeGroupCreate() : nullptr};
  dtarnVisitParameters(&item, &visit);
  ZemParameter commonName = {};
  if (ZemParameterInit(&item, u"ZOK_COMMON_NAME", &commonName) == 0) {
    dtarnParameterVisitAction(&commonName, 0, &visit);
  } else {
    dpgError(56266, 1, "Failed to init parameter [ZOK_COMMON_NAME]\n");
  }
  if (visit.group) dtarnAttachGroup(model->node, visit.group, kParameterGroup);
  return 0;
}

int dtarnModelSetMassPropParameters(dtarnFile* job) {
  if (dtarnAttributeIsOn(job, DTARN_ATTR_MASS_PARAMETERS)) {
    addMassParameters(job, "dtarnModelSetMassPropParameters", kMassNames);
  }
  return 0;
}

int dtarnAltModelSetMassPropParameters(dtarnFile* job) {
  if (dtarnAttributeIsOn(job, DTARN_ATTR_ALT_MASS_PARAMETERS)) {
    addMassParameters(job, "dtarnAltModelSetMassPropParameters", kAltMassNames);
  }
  return 0;
}
