// Edits the parameters of a model, a dependency or a set (see access.h).
//
// A name may occur more than once: adding a parameter doesn't look for its name, and removing takes
// the first one. A missing J03 set is created. When a K01 set is missing, nothing is added.
#pragma once

#include "neutral/model/edit/access.h"
#include "neutral/model/parameters.h"
#include "neutral/model/values.h"

template <class X, class Parameter>
bool addParameter(X& x, const xrchandle<Parameter>& parameter) {
  const auto parameters = parametersOf(x, std::is_base_of_v<ND_Parameter_J03, Parameter>);
  if (parameters.isNull() || !xisobject(parameter.get())) return false;
  parameters->append(xnew<ndOverlayIn<decltype(parametersOf(x))>>(parameter));
  return true;
}

template <class X, class ParamArray>
bool addParameters(X& x, const xrchandle<ParamArray>& added) {
  constexpr bool makeMissing = std::is_same_v<ParamArray, ND_ParamArray>;
  if (parametersOf(x, makeMissing).isNull()) return false;
  for (const auto& parameter : ndElements(added)) addParameter(x, parameter);
  return true;
}

template <class X>
bool removeParameter(X& x, const xstring& name) {
  const auto parameters = parametersOf(x);
  if (parameters.isNull()) return false;
  const auto shown = parameters->getCurrent();
  return parameters->visitNamed(name, [&](int place) {
    const auto parameter = shown->get(place);
    const auto definition = xisobject(parameter.get()) ? parameter->getDefinition() : nullptr;
    if (!xisobject(definition.get()) || !(definition->getTarnName() == name)) return false;
    parameters->removeRange(place, place + 1);
    return true;
  });
}

// False when there is no set of parameters.
template <class X>
bool removeParameters(X& x, const xrchandle<xstringsequence>& names) {
  if (parametersOf(x).isNull()) return false;
  for (const xstring& name : ndElements(names)) {
    if (!name.IsNull()) removeParameter(x, name);
  }
  return true;
}

// ---- Values

// Sets the simple value of a parameter. Its tolerance and unit are unchanged.
template <class Parameter>
void setValue(Parameter& x, const xrchandle<ND_SimpleValue_J03>& value) {
  const auto parameter = modified(x);
  if (parameter.isNull()) return;
  using Overlay = typename decltype(parameter->Value)::element_type;
  if (!xisobject(parameter->Value->getCurrent().get())) {
    parameter->Value = xnew<Overlay>(xnew<typename Overlay::Data>());
  }
  parameter->Value->setValue(value);
}
// Replaces the whole value, with its tolerance and unit. The new value is shared, not copied.
template <class Parameter>
void setValue(Parameter& x, const xrchandle<ND_Value_K01>& value) {
  const auto parameter = modified(x);
  if (!parameter.isNull()) parameter->Value = xnew<ND_Value_K01_m>(value);
}

// Calls `visit(view, place, value)` for every parameter whose name is a key of the dictionary,
// until a call returns true. Returns whether one did.
template <class X, class Dictionary, class Visit>
bool visitParametersIn(X& x, const xrchandle<Dictionary>& values, Visit visit) {
  const auto parameters = parametersOf(x);
  if (parameters.isNull() || !xisobject(values.get())) return false;
  const auto shown = parameters->getCurrent();
  return parameters->visitNamed(ndNamesIn(*values), [&](int place) {
    const auto parameter = shown->get(place);
    const xstring name = xisobject(parameter.get()) ? nameOfParameter(*parameter) : xstring();
    typename Dictionary::ElemType value;
    return !name.IsNull() && values->get(name, &value) && visit(*parameters, place, value);
  });
}

// Gives every parameter whose name is a key of `values` the value with that key, of whatever kind;
// null removes the parameter's value. True when there was such a parameter. `values` contains
// simple values or, for K01 parameters, whole values. The editor (editor.h) refuses a value of
// another kind than the old one.
template <class X, class Dictionary>
bool assignParameterValues(X& x, const xrchandle<Dictionary>& values) {
  bool isChanged = false;
  visitParametersIn(x, values, [&](auto& view, int place, const auto& value) {
    setValue(*view.get(place), xisobject(value.get()) ? value : nullptr);
    isChanged = true;
    return false;
  });
  return isChanged;
}

template <class X, class Value>
bool assignParameterValue(X& x, const xstring& name, const xrchandle<Value>& value) {
  constexpr bool isWhole = std::is_base_of_v<ND_Value_K01, Value>;
  const auto values = xnew<std::conditional_t<isWhole, ND_ValueDict_K01, ND_SimpleValueDict_J03>>();
  values->put(name, value);
  return assignParameterValues(x, values);
}
