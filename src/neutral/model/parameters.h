// Parameters: making, finding and reading them, and their two versions.
#pragma once

#include "neutral/model/elements.h"
#include "neutral/model/values.h"
#include "neutral/schema/j01.h"
#include "neutral/schema/models.h"
#include "neutral/schema/parameters.h"
#include "neutral/schema/values.h"

// Names that the library gives a meaning: of models, then of their components, then of both.
inline constexpr char kCommonName[] = "ZOK_COMMON_NAME";
inline constexpr char kLengthToSI[] = "ZOK_LENGTH_TO_SI";
inline constexpr char kQMVerified[] = "QM_VERIFIED";
inline constexpr char kComponentCommonName[] = "ZOK_COMP_COMMON_NAME";
inline constexpr char kReportQuantity[] = "BOM_REPORT_QUANTITY";
inline constexpr char kBulkItemUnit[] = "ZOK_BULKITEM_COMP_UNIT";
inline constexpr char kBulkItemQuantityType[] = "ZOK_BULKITEM_QUANTITY_TYPE";
inline constexpr char kModified[] = "ZOK_MODIFIED";

// ---- Making

// The definition gets an owner of its own, with the code `application`.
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

// Appends to the set's list, which is made when it is missing.
template <class Parameter>
void addParameter(ND_ParamSet_J03_i& set, const xrchandle<Parameter>& parameter) {
  using Set = ND_ParamSet_J03_i;
  ndFillable(set, &Set::getParameters, &Set::setParameters)->append(parameter);
}

// ---- Finding

// Those of a set; none when it is missing.
template <class ParamSet>
auto parametersIn(const xrchandle<ParamSet>& set) {
  return ndElements(xisobject(set.get()) ? set->getParameters() : nullptr);
}

// Null for a parameter without a definition.
template <class Parameter>
xstring nameOfParameter(Parameter& parameter) {
  const auto definition = parameter.getDefinition();
  return xisobject(definition.get()) ? definition->getTarnName() : xstring();
}

// The first one of that name; null when there is none.
template <class ParamSet>
auto findParameter(const xrchandle<ParamSet>& set, const xstring& name) {
  using Found = typename decltype(set->getParameters())::element_type::ElemType;
  for (const auto& parameter : parametersIn(set)) {
    const auto definition = parameter->getDefinition();
    if (xisobject(definition.get()) && definition->getTarnName() == name) return parameter;
  }
  return Found();
}

// The simple value of that parameter when it is of that type, else null.
template <class ParamSet>
xrchandle<ND_SimpleValue_J03> findSimpleValue(const xrchandle<ParamSet>& set, const xstring& name,
                                              ndValueType type) {
  const auto parameter = findParameter(set, name);
  return parameter.isNull() ? nullptr : ndSimpleValue(parameter->getValue(), type);
}

// Its text; null when there is none.
template <class ParamSet>
xstring getParameterString(const xrchandle<ParamSet>& set, const xstring& name) {
  const auto text = findSimpleValue(set, name, ND_STRING);
  return text.isNull() ? xstring() : text->getString();
}

// ---- What they say

// What an access table says about a level below 5. Without an entry `value`, which may be null, gets 0.
bool getAccessValue(uint32_t level, const xrchandle<ND_ParameAccessTbl>& table, int* value);
bool isNotCommonNameParameter(const xstring& name);
int indexOfName(const xstring& name, const xrchandle<xstringsequence>& names);  // -1: none

// ---- Other versions. Access tables and simple values are shared

// Without restriction; quantity type and description stay unset.
xrchandle<ND_Parameter_K01> toParameterK01(const xrchandle<ND_Parameter_J03>& parameter);
// Never null.
xrchandle<ND_ParamSet_K01> toParamSetK01(const xrchandle<ND_ParamSet_J03>& parameters);
// Without default and restriction. The value keeps its unit.
xrchandle<ND_Parameter_J03> convertParameterK01ToJ03(const xrchandle<ND_Parameter_K01>& parameter);
// Null when there are no parameters.
xrchandle<ND_ParamSet_J03> convertParamSetK01ToJ03(const xrchandle<ND_ParamSet_K01>& parameters);
