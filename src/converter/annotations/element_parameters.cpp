#include "converter/annotations/element_parameters.h"

#include <string>

#include "converter/annotations/text_symbols.h"
#include "converter/client/host.h"
#include "converter/client/visit_action.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/models/parameters.h"
#include "converter/models/passes.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/value.h"
#include "structure/dvf/markup/markup.h"

namespace {

constexpr int32_t kParameterError = 56340;

// Returns the value of a parameter with its unit, such as "2.500000 (mm)". Returns "" if the
// parameter has no unit or the host fails. The caller then stores the value as a number.
std::string textWithUnit(const ZemParameter* parameter, const char* name) {
  ZemParamvalue value = {};
  ZemUnit unit = nullptr;
  char16_t unitName[ZEM_NAME_SIZE] = {};
  if (ZemParameterValueWithUnitsGet(parameter, &value, &unit) != 0) {
    dpgError(kParameterError, 1, "Failed to get unit value of parameter [%s]\n", name);
    return "";
  }
  if (!unit || ZemUnitNameGet(unit, unitName) != 0 || !unitName[0]) return "";
  const double number = value.type == ZEM_PARAM_INTEGER ? value.integer : value.number;
  return dtarnNumberToString(number) + " (" + dtarnTextNarrow(unitName) + ")";
}

// Converts a parameter's value to a property of the output. Returns null if values of this type
// can't be converted.
dpgValue* createValue(const ZemParamvalue& value) {
  switch (value.type) {
    case ZEM_PARAM_DOUBLE:
      return dpgValueCreateDouble(value.number);
    case ZEM_PARAM_STRING:
      return dpgValueCreateString(dtarnTextNarrow(value.line).c_str());
    case ZEM_PARAM_INTEGER:
    case ZEM_PARAM_NOTE_ID:
      return dpgValueCreateInteger(value.integer);
    case ZEM_PARAM_BOOLEAN:
      return dpgValueCreateBoolean(value.boolean != 0);
    default:
      return nullptr;
  }
}

// Adds a parameter to the properties of the annotation `markup`. If that isn't possible, reports an
// error.
void addParameter(const ZemParameter* parameter, dvfMarkup* markup) {
  const std::string name = dtarnTextNarrow(parameter->name);
  ZemParamvalue value = {};
  if (ZemParameterValueGet(parameter, &value) != 0) {
    dpgError(kParameterError, 1, "Failed to get value of parameter [%s]\n", name.c_str());
    return;
  }
  const bool isNumber = value.type == ZEM_PARAM_DOUBLE || value.type == ZEM_PARAM_INTEGER;
  const std::string text = isNumber ? textWithUnit(parameter, name.c_str()) : "";
  dpgValue* made = text.empty() ? createValue(value) : dpgValueCreateString(text.c_str());
  if (made) {
    dpgValueListSet(&markup->properties, name.c_str(), made);
  } else if (value.type == ZEM_PARAM_VOID) {
    dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_DETAIL, "Parameter \"%s\" is of type void \n",
               name.c_str());
  } else {
    dpgError(kParameterError, 1, "Parameter \"%s\" is of an unknown type (%d).\n", name.c_str(),
             value.type);
  }
}

int dtarnAnnotationParameterAction(const ZemParameter* parameter, int, void* markup) {
  return dtarnVisitAnswer([=] { addParameter(parameter, static_cast<dvfMarkup*>(markup)); });
}

}  // namespace

void dtarnMarkupAddParameters(dtarnFile* job, dvfMarkup* markup,
                              const ZemAnnotationElement* element) {
  const int status = ZemParameterVisit(element, nullptr, dtarnAnnotationParameterAction, markup);
  if (status == 0 || status == ZEM_TK_E_NOT_FOUND) return;
  dpgWarning(1, "Parameters of annotation element %d are missing (err = %d)\n", element->id,
             status);
  dtarnVisitFailed(job->model, "ZemParameterVisit", status);
}
