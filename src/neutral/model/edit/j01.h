// Edits models of the first version, J01, whose parameters are in a dictionary by name.
//
// Names are unique, so a parameter can't be added when there is one of that name. Dependencies are
// edited as in the other versions (dependencies.h), except that removing a model removes all
// dependencies on it.
#pragma once

#include "neutral/model/edit/dependencies.h"

template <class X>
concept ndJ01Parameters = !std::is_base_of_v<typename X::Data, X> && requires(X & x) {
  parametersOf(x)->keyAt(0, nullptr);
};

template <ndJ01Parameters X, class Parameter>
bool addParameter(X& x, const xstring& key, const xrchandle<Parameter>& parameter) {
  const auto parameters = parametersOf(x, true);
  if (parameters.isNull() || !xisobject(parameter.get()) || parameters->get(key, nullptr)) {
    return false;
  }
  parameters->put(key, xnew<ND_Parameter_J01_m>(parameter));
  return true;
}
template <ndJ01Parameters X, class Parameter>
bool addParameter(X& x, const xrchandle<Parameter>& parameter) {
  return xisobject(parameter.get()) && addParameter(x, parameter->getName(), parameter);
}
template <ndJ01Parameters X, class Parameters>
bool addParameters(X& x, const xrchandle<Parameters>& added) {
  for (const auto& parameter : ndElements(added)) addParameter(x, parameter);
  return true;
}

template <ndJ01Parameters X>
bool removeParameter(X& x, const xstring& name) {
  if (const auto parameters = parametersOf(x); !parameters.isNull()) parameters->remove(name);
  return true;
}
template <ndJ01Parameters X>
bool removeParameters(X& x, const xrchandle<xstringsequence>& names) {
  for (const xstring& name : ndElements(names)) removeParameter(x, name);
  return true;
}

// Sets the value of a parameter. The value is shared, not copied.
template <class Parameter>
void setValue(Parameter& x, const xrchandle<ND_ParamValue_J01>& value) {
  const auto parameter = modified(x);
  if (!parameter.isNull()) parameter->Value = xnew<ND_ParamValue_J01_m>(value);
}

template <ndJ01Parameters X>
bool setParameterValue(X& x, const xstring& name, const xrchandle<ND_ParamValue_J01>& value) {
  const auto parameters = parametersOf(x);
  xrchandle<ND_Parameter_J01_m> parameter;
  if (parameters.isNull() || !parameters->get(name, &parameter) || parameter.isNull()) return false;
  setValue(*parameter, value);
  return true;
}
template <ndJ01Parameters X, class Values>
bool setParameterValues(X& x, const xrchandle<Values>& values) {
  for (const auto& [name, value] : ndEntries(values)) setParameterValue(x, name, value);
  return true;
}

// ---- Dependencies

// Returns true when two descriptors name the same model. Their types are compared, their subtypes
// aren't.
bool sameModelDescriptor(const xrchandle<ND_ModelDescriptor_J01>& a,
                         const xrchandle<ND_ModelDescriptor_J01>& b);

using ndDescriptorSeqJ01 = xtcsequence<xrchandle<ND_ModelDescriptor_J01>>;

template <class X>
bool removeDependencies(X& x, const xrchandle<ndDescriptorSeqJ01>& targets) {
  const auto dependencies = dependenciesOf(x);
  if (dependencies.isNull()) return true;
  const auto removed = ndElements(targets);
  std::vector<xstring> names;
  for (const auto& descriptor : removed) names.push_back(descriptor->getName());
  std::vector<int> places;
  const auto shown = dependencies->getCurrent();
  dependencies->visitNamed(names, [&](int place) {
    const auto dependency = shown->get(place);
    if (!xisobject(dependency.get())) return false;
    const auto isTarget = [target = dependency->getToModelDescriptor()](const auto& descriptor) {
      return sameModelDescriptor(target, descriptor);
    };
    if (std::any_of(removed.begin(), removed.end(), isTarget)) places.push_back(place);
    return false;
  });
  for (; !places.empty(); places.pop_back()) {
    dependencies->removeRange(places.back(), places.back() + 1);
  }
  return true;
}
template <class X>
bool removeDependency(X& x, const xrchandle<ND_ModelDescriptor_J01>& target) {
  const auto targets = xnew<ndDescriptorSeqJ01>();
  targets->append(target);
  return removeDependencies(x, xrchandle<ndDescriptorSeqJ01>(targets));
}

// ---- Instances

// Adds an instance, which is a variant of a model, to that model or to its family table.
template <class X>
bool addInstanceRel(X& x, const xrchandle<ND_GenericInstanceRelationship_J01>& instance) {
  const auto instances = viewIn(
      x, [](auto& copy) -> auto& {
        if constexpr (requires { copy.FamilyTable; }) {
          return copy.FamilyTable;
        } else {
          return copy.InstanceRels;
        }
      },
      true);
  if (instances.isNull() || !xisobject(instance.get())) return false;
  instances->append(xnew<ND_GenericInstanceRelationship_J01_m>(instance));
  return true;
}

// ---- Filling data objects: a collection that is missing is made

void addParameter(ND_ModelParameters_J01_i& parameters, const xstring& key,
                  const xrchandle<ND_Parameter_J01>& parameter);
template <class Parameter>
void addParameter(ND_ModelParameters_J01_i& parameters, const xrchandle<Parameter>& parameter) {
  addParameter(parameters, parameter->getName(), parameter);
}
void addDependency(ND_ModelDependencies_J01_i& dependencies,
                   const xrchandle<ND_Dependency_J01>& dependency);
void addInstanceRel(ND_ModelFamilyTable_J01_i& table,
                    const xrchandle<ND_GenericInstanceRelationship_J01>& instance);
