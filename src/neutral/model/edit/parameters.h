// Edits the parameters of a model, a dependency or a set (see access.h).
//
// A name may occur more than once: adding a parameter doesn't look for its name, and removing takes
// the first one. A missing set of parameters is created in version J03; in version K01 nothing is
// added then.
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

// Removes the first parameter with each of these names. Returns false when `x` has no set of
// parameters.
template <class X>
bool removeParameters(X& x, const xrchandle<xstringsequence>& names) {
  if (parametersOf(x).isNull()) return false;
  for (const xstring& name : ndElements(names)) {
    if (!name.IsNull()) removeParameter(x, name);
  }
  return true;
}

// ---- Values

// Sets the content of a parameter's value, such as a number or a text. The value's tolerance and
// unit are unchanged.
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
// Replaces the whole value of a parameter, with its tolerance and unit. The new value is shared,
// not copied.
template <class Parameter>
void setValue(Parameter& x, const xrchandle<ND_Value_K01>& value) {
  const auto parameter = modified(x);
  if (!parameter.isNull()) parameter->Value = xnew<ND_Value_K01_m>(value);
}

// Calls `visit(list, place, value)` for every parameter whose name is a key of `values`, until a
// call returns true. `place` is the parameter's index in the editable list. Returns true when a
// call did.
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

// Assigns new values to parameters. The keys of `values` are the parameters' names; a null value
// removes the parameter's value. `values` contains only the contents of the values (numbers, texts
// ...) or, for parameters of version K01, whole values with units. The new value may have another
// type than the old one, which only the editor (editor.h) refuses. Returns true when there was such
// a parameter.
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
