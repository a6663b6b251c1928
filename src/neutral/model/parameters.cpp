/*
 * Builds parameters, reads their access tables and moves them between the J03 and K01 forms. The
 * K01 makers first build a J03 parameter and convert it, so both forms start from the same
 * definition. Sets are converted one parameter at a time: ndMakeFrom fills a new definition with
 * the attributes that fit, then the code replaces those that need other treatment.
 */
#include "neutral/model/parameters.h"

#include "neutral/model/make_from.h"
#include "neutral/schema/copied.h"

namespace {

constexpr xint kOwnApplication = 1;  // owner code of the library itself

// The name also serves as database name, and each parameter gets a new access table of its own. It
// has neither default nor restriction.
xrchandle<ND_Parameter_J03> makeParameter(const xstring& name, ndValueType type,
                                          const xrchandle<ND_Value_J03>& value) {
  return xnew<ND_Parameter_J03_i>(
      value, makeParameterDefJ03(name, name, kOwnApplication, xnew<ND_ParameAccessTbl>(), type,
                                 nullptr, nullptr, false));
}

}  // namespace

// ---- Making

xrchandle<ND_ParameterDef_J03> makeParameterDefJ03(
    const xstring& name, const xstring& dbName, int application,
    const xrchandle<ND_ParameAccessTbl>& access, int valueType,
    const xrchandle<ND_Value_J03>& defaultValue,
    const xrchandle<ND_ValueRestriction_J03>& restriction, bool isSystemParameter) {
  return xnew<ND_ParameterDef_J03_i>(name, dbName, valueType, defaultValue, restriction, access,
                                     xnew<ND_Application_J03_i>(application), isSystemParameter);
}

// Unlike the later forms, this one takes its name directly and has no separate definition.
xrchandle<ND_Parameter_J01> makeStringParameterJ01(const xstring& name, const xstring& value) {
  const auto text = xnew<ND_ParamValue_J01_i>();
  text->assignStringValue(value);
  return xnew<ND_Parameter_J01_i>(name, text, false, false, false);
}

xrchandle<ND_Parameter_J03> makeStringParameterJ03(const xstring& name, const xstring& value) {
  return makeParameter(
      name, ND_STRING,
      makeValue<ND_Value_J03>(&ND_SimpleValue_J03::setString, value, kTextEpsilon));
}
xrchandle<ND_Parameter_J03> makeRealParameterJ03(const xstring& name, double value) {
  return makeParameter(name, ND_REAL,
                       makeValue<ND_Value_J03>(&ND_SimpleValue_J03::setReal, value, kRealEpsilon));
}

xrchandle<ND_Parameter_K01> makeStringParameterK01(const xstring& name, const xstring& value) {
  return toParameterK01(makeStringParameterJ03(name, value));
}
xrchandle<ND_Parameter_K01> makeLengthToSIParameter(double factor) {
  return toParameterK01(makeRealParameterJ03(kLengthToSI, factor));
}

// ---- What they say

bool getAccessValue(uint32_t level, const xrchandle<ND_ParameAccessTbl>& table, int* value) {
  int found = 0;
  // The order matters: a level of 5 or more, or a missing table, ends the test before the lookup,
  // so `found` stays 0. The key is the level as text, so level 3 looks up "3".
  const bool isThere =
      level < 5 && xisobject(table.get()) && table->get(intToXString(level).c_str(), &found);
  if (value) *value = found;
  return isThere;
}

bool isNotCommonNameParameter(const xstring& name) { return !(name == kCommonName); }

int indexOfName(const xstring& name, const xrchandle<xstringsequence>& names) {
  const int count = xisobject(names.get()) ? names->getarraysize() : 0;
  // With duplicates the lowest index wins. A missing list has count 0 and falls through to -1.
  for (int i = 0; i < count; i++) {
    if (names->get(i) == name) return i;
  }
  return -1;
}

// ---- Other versions

xrchandle<ND_Parameter_K01> toParameterK01(const xrchandle<ND_Parameter_J03>& parameter) {
  if (!xisobject(parameter.get())) return nullptr;
  const auto old = parameter->getDefinition();
  const auto definition = ndMakeFrom<ND_ParameterDef_K01>(old);
  // A parameter without a definition gives null here and is still converted, with its value only.
  // When the new definition exists, `old` can't be null either.
  if (!definition.isNull()) {
    definition->setDefault(convertValueJ03ToK01(old->getDefault()));
    definition->setIsChanged(false);
  }
  return xnew<ND_Parameter_K01_i>(convertValueJ03ToK01(parameter->getValue()), definition);
}

xrchandle<ND_ParamSet_K01> toParamSetK01(const xrchandle<ND_ParamSet_J03>& parameters) {
  const auto result = xnew<ND_ParamSet_K01_i>(nullptr);
  const auto old = xisobject(parameters.get()) ? parameters->getParameters() : nullptr;
  // A set without a list returns here with no list set, while an empty list gives a new empty one.
  if (!xisobject(old.get())) return result;
  const auto list = xnew<ND_ParamArray_K01>();
  for (const auto& parameter : ndElements(old)) list->append(toParameterK01(parameter));
  result->setParameters(list);
  return result;
}

xrchandle<ND_Parameter_J03> convertParameterK01ToJ03(const xrchandle<ND_Parameter_K01>& parameter) {
  if (!xisobject(parameter.get())) return nullptr;
  const auto old = parameter->getDefinition();
  const auto definition = ndMakeFrom<ND_ParameterDef_J03>(old);
  if (!definition.isNull()) {
    definition->setDefault(nullptr);
    definition->setDefinitOwner(ndCopiedDefinitOwner(*old));
  }
  // The value is handed over unconverted, unlike in toParameterK01, so a unit it holds isn't lost.
  return xnew<ND_Parameter_J03_i>(parameter->getValue(), definition);
}

xrchandle<ND_ParamSet_J03> convertParamSetK01ToJ03(const xrchandle<ND_ParamSet_K01>& parameters) {
  const auto list = xnew<ND_ParamArray>();
  for (const auto& parameter : parametersIn(parameters)) {
    list->append(convertParameterK01ToJ03(parameter));
  }
  // Callers must expect null even for a set that exists but is empty. Passing that null to
  // toParamSetK01 gives an empty set again.
  return list->getarraysize() > 0 ? xnew<ND_ParamSet_J03_i>(list) : nullptr;
}
