// Parameters: creating, finding and reading them, and converting between their two versions.
#pragma once

#include "neutral/model/elements.h"
#include "neutral/model/values.h"
#include "neutral/schema/j01.h"
#include "neutral/schema/models.h"
#include "neutral/schema/parameters.h"
#include "neutral/schema/values.h"

// Names of parameters with a special meaning. The first three are for models, the next four for
// components, the last one for both.
inline constexpr char kCommonName[] = "ZOK_COMMON_NAME";
inline constexpr char kLengthToSI[] = "ZOK_LENGTH_TO_SI";
inline constexpr char kQMVerified[] = "QM_VERIFIED";
inline constexpr char kComponentCommonName[] = "ZOK_COMP_COMMON_NAME";
inline constexpr char kReportQuantity[] = "BOM_REPORT_QUANTITY";
inline constexpr char kBulkItemUnit[] = "ZOK_BULKITEM_COMP_UNIT";
inline constexpr char kBulkItemQuantityType[] = "ZOK_BULKITEM_QUANTITY_TYPE";
inline constexpr char kModified[] = "ZOK_MODIFIED";

// ---- Making

// Creates the definition of a parameter. `application` is the code of the program that defines the
// parameter; the definition gets this program as its owner.
xrchandle<ND_ParameterDef_J03> makeParameterDefJ03(
    const xstring& name, const xstring& dbName, int application,
    const xrchandle<ND_ParameAccessTbl>& access, int valueType,
    const xrchandle<ND_Value_J03>& defaultValue,
    const xrchandle<ND_ValueRestriction_J03>& restriction, bool isSystemParameter);

xrchandle<ND_Parameter_J01> makeStringParameterJ01(const xstring& name, const xstring& value);
xrchandle<ND_Parameter_J03> makeStringParameterJ03(const xstring& name, const xstring& value);
xrchandle<ND_Parameter_K01> makeStringParameterK01(const xstring& name, const xstring& value);
xrchandle<ND_Parameter_J03> makeRealParameterJ03(const xstring& name, double value);
xrchandle<ND_Parameter_K01> makeLengthToSIParameter(double factor);

// Appends a parameter to a set. The set's list is created when it is missing.
template <class Parameter>
void addParameter(ND_ParamSet_J03_i& set, const xrchandle<Parameter>& parameter) {
  using Set = ND_ParamSet_J03_i;
  ndFillable(set, &Set::getParameters, &Set::setParameters)->append(parameter);
}

// ---- Finding

// Returns the parameters in a set. A missing set gives an empty list.
template <class ParamSet>
auto parametersIn(const xrchandle<ParamSet>& set) {
  return ndElements(xisobject(set.get()) ? set->getParameters() : nullptr);
}

// Returns the name of a parameter, or null when it has no definition.
template <class Parameter>
xstring nameOfParameter(Parameter& parameter) {
  const auto definition = parameter.getDefinition();
  return xisobject(definition.get()) ? definition->getTarnName() : xstring();
}

// Returns the first parameter with this name in a set, or null.
template <class ParamSet>
auto findParameter(const xrchandle<ParamSet>& set, const xstring& name) {
  using Found = typename decltype(set->getParameters())::element_type::ElemType;
  for (const auto& parameter : parametersIn(set)) {
    const auto definition = parameter->getDefinition();
    if (xisobject(definition.get()) && definition->getTarnName() == name) return parameter;
  }
  return Found();
}

inline xrchandle<ND_Parameter_J03> findParameterJ03(const xrchandle<ND_Model_J03>& model,
                                                    const xstring& name) {
  return findParameter(xisobject(model.get()) ? model->getParameters() : nullptr, name);
}
inline xrchandle<ND_Parameter_K01> findParameterK01(const xrchandle<ND_ParamSet_K01>& set,
                                                    const xstring& name) {
  return findParameter(set, name);
}

// Returns the content of the value that the parameter `name` has, such as a number or a text.
// Returns null when there is no such parameter, or when the content has another type than `type`.
template <class ParamSet>
xrchandle<ND_SimpleValue_J03> findSimpleValue(const xrchandle<ParamSet>& set, const xstring& name,
                                              ndValueType type) {
  const auto parameter = findParameter(set, name);
  return parameter.isNull() ? nullptr : ndSimpleValue(parameter->getValue(), type);
}

// Returns the text of the parameter `name`, or null when it has no text.
template <class ParamSet>
xstring getParameterString(const xrchandle<ParamSet>& set, const xstring& name) {
  const auto text = findSimpleValue(set, name, ND_STRING);
  return text.isNull() ? xstring() : text->getString();
}

// ---- What they say

// An access table says for each level of users (0 to 4) what they may do with a parameter. `value`,
// unless it is null, receives the entry for `level`: above 1, these users may change the parameter.
// Without such an entry, `value` receives 0 and the result is false.
bool getAccessValue(uint32_t level, const xrchandle<ND_ParameAccessTbl>& table, int* value);
bool isNotCommonNameParameter(const xstring& name);
int indexOfName(const xstring& name, const xrchandle<xstringsequence>& names);  // -1: none

// ---- Other versions. Access tables and simple values are shared

// Converts a parameter from its J03 form, which models of the versions J03 and L01 have, to the K01
// form of later models. The restriction of its values is dropped; quantity type and description
// stay unset.
xrchandle<ND_Parameter_K01> toParameterK01(const xrchandle<ND_Parameter_J03>& parameter);
// Converts a set of parameters from its J03 form, which models of the versions J03 and L01 have, to
// the K01 form of later models. Never returns null: a missing set gives an empty one.
xrchandle<ND_ParamSet_K01> toParamSetK01(const xrchandle<ND_ParamSet_J03>& parameters);
// Converts a parameter from its K01 form to the J03 form, which only models of the versions J03 and
// L01 have. Its default value and the restriction of its values are dropped; the value keeps its
// unit.
xrchandle<ND_Parameter_J03> convertParameterK01ToJ03(const xrchandle<ND_Parameter_K01>& parameter);
// Converts a set of parameters from its K01 form to the J03 form, which only models of the versions
// J03 and L01 have. Returns null when there are no parameters.
xrchandle<ND_ParamSet_J03> convertParamSetK01ToJ03(const xrchandle<ND_ParamSet_K01>& parameters);
