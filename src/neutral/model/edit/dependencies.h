// Edits the dependencies of a model (see access.h), and the components for which they stand.
//
// A component is identified by a text: the decimal digits of a number, or the text of a persistent
// id.
#pragma once

#include "neutral/model/edit/parameters.h"
#include "neutral/schema/dependency_kind.h"
#include "neutral/schema/lumo_ids.h"

// Returns true when two descriptors name the same model, of whatever revision.
bool sameModelDescriptor(const xrchandle<ND_ModelDescriptor_J03>& a,
                         const xrchandle<ND_ModelDescriptor_J03>& b);

// Return true when two ids mean the same component. An ndLumoId is an object, which may be empty.
// Two different empty objects don't count as the same id.
bool sameComponentId(xint a, xint b);
bool sameComponentId(const ndLumoId& a, const ndLumoId& b);

xstring componentKey(xint id);
xstring componentKey(const ndLumoId& id);

// A dependency is a reference from a model to another one. If it stands for a component of an
// assembly, returns the component's id as a text, else null.
template <class Dependency>
xstring componentKeyOf(Dependency& dependency) {
  if constexpr (requires { dependency.getComponentId(); }) {  // J01
    const xint id = dependency.getComponentId();
    return id == -1 ? xstring() : componentKey(id);
  } else {
    const auto component = dependency.getComponent();
    return xisobject(component.get()) ? componentKey(component->getId()) : xstring();
  }
}

// ---- The list

// Appends a dependency, a reference to another model, to those of `x`, a model or its set of
// dependencies. Adding the same one twice gives two entries. Returns false when `x` has no list for
// it. Data objects of version J01 have a function of their own (j01.h).
template <class X, class Dependency>
requires(!std::is_base_of_v<typename X::Data, X>) bool addDependency(
    X& x, const xrchandle<Dependency>& dependency) {
  const auto dependencies = dependenciesOf(x, true);
  if (dependencies.isNull() || !xisobject(dependency.get())) return false;
  dependencies->append(xnew<ndOverlayIn<decltype(dependenciesOf(x))>>(dependency));
  return true;
}

template <class X, class DependencySet>
bool addDependencies(X& x, const xrchandle<DependencySet>& added) {
  if (dependenciesOf(x, true).isNull()) return false;
  for (const auto& dependency : ndElements(added)) addDependency(x, dependency);
  return true;
}

// Removes from `x`, a model or its set of dependencies, the first dependency with this name for
// which `matches` returns true. `name` is that of the model on which it depends, or the id of its
// component. Returns false when there is none.
template <class X, class Matches>
bool removeFirstDependency(X& x, const xstring& name, Matches matches) {
  const auto dependencies = dependenciesOf(x);
  if (dependencies.isNull()) return false;
  const auto shown = dependencies->getCurrent();
  return dependencies->visitNamed(name, [&](int place) {
    const auto dependency = shown->get(place);
    if (!xisobject(dependency.get()) || !matches(*dependency)) return false;
    dependencies->removeRange(place, place + 1);
    return true;
  });
}

template <class Descriptor>
xstring nameOfTarget(const xrchandle<Descriptor>& target) {
  return xisobject(target.get()) ? target->getName() : xstring();
}

// Removes the dependency, a reference to another model, that refers to `target`. This is for models
// of version J03, where a dependency is found only by the model to which it refers.
template <class X>
bool removeDependency(X& x, const xrchandle<ND_ModelDescriptor_J03>& target) {
  return removeFirstDependency(x, nameOfTarget(target), [&](ND_Dependency_J03& dependency) {
    return sameModelDescriptor(target, dependency.getToModelDescriptor());
  });
}

template <class X>
bool removeDependencies(X& x,
                        const xrchandle<xtcsequence<xrchandle<ND_ModelDescriptor_J03>>>& targets) {
  if (dependenciesOf(x).isNull()) return false;
  for (const auto& target : ndElements(targets)) removeDependency(x, target);
  return true;
}

// Removes a dependency from a model of version L01 or later. A component is found by its id, any
// other dependency by its model and type. In version P50, a component is only removed if its model
// and type agree, too.
template <class X, class Id>
bool removeDependency(X& x, const xrchandle<ND_ModelDescriptor_J03>& target, xint depType,
                      const Id& componentId) {
  const bool isMember = ndIsMemberDependency(ndDependencyCode(depType));
  const xstring name = isMember ? componentKey(componentId) : nameOfTarget(target);
  return removeFirstDependency(x, name, [&](auto& dependency) {
    constexpr bool needsAll =
        std::is_base_of_v<ND_Dependency_P50, std::decay_t<decltype(dependency)>>;
    const auto hasId = [&] {
      const auto component = dependency.getComponent();
      return xisobject(component.get()) && sameComponentId(component->getId(), componentId);
    };
    const auto hasModel = [&] {
      return dependency.getDepType() == depType &&
             sameModelDescriptor(target, dependency.getToModelDescriptor());
    };
    const bool isComponent = dependency.getIsMemberDependency();
    if (needsAll) return hasModel() && (!isComponent || hasId());
    return isMember && isComponent ? hasId() : hasModel();
  });
}

// A dependency is a reference from a model to another one. Its names are the name and the library
// name of that model and, for a component, the component's id. Calls `edit(list, place,
// dependency)` for each dependency that has one of `names`; an empty name stands for all
// dependencies. `edit` may also be called for other dependencies, so it has to check the names
// itself.
//
// `edit` may replace the dependency at index `place` of the list, or change it there, and returns
// true when it did. The result is true when any call returned true.
template <class X, class Edit>
bool editDependencies(X& x, const std::vector<xstring>& names, Edit edit) {
  const auto dependencies = dependenciesOf(x);
  if (dependencies.isNull()) return false;
  bool isChanged = false;
  const auto shown = dependencies->getCurrent();
  dependencies->visitNamed(names, [&](int place) {
    const auto dependency = shown->get(place);
    if (xisobject(dependency.get())) isChanged |= edit(*dependencies, place, dependency);
    return false;
  });
  return isChanged;
}

// Calls `converter` for each dependency of `x`, and replaces the dependency by the result. `x` is a
// model or its set of dependencies, the references to other models. When `converter` returns null
// or the dependency itself, nothing changes.
template <class X, class Converter>
bool convertDependencies(X& x, Converter&& converter) {
  return editDependencies(x, {""}, [&](auto& view, int place, const auto& dependency) {
    const auto converted = converter(dependency);
    if (!xisobject(converted.get()) || converted.get() == dependency.get()) return false;
    view.set(place, xnew<typename std::decay_t<decltype(view)>::Overlay>(converted));
    return true;
  });
}

// ---- Targets

template <class Dependency>
void setTargetModel(Dependency& x, const xstring& name, const xstring& library) {
  const auto dependency = modified(x);
  const auto target = dependency.isNull() ? nullptr : dependency->ToModelDescriptor->getModified();
  if (target.isNull()) return;
  target->setName(name);
  target->setLibraryName(library);
}

// Updates the dependencies of `x` after models were renamed. `renamed` has the new descriptors of
// these models, by their old names. A dependency on an instance (a variant) of a renamed model
// keeps the instance's name; its library name, which names the renamed model, becomes the new one.
// Only models of the same type (part, assembly ...) count as renamed. Returns whether something
// changed; for models of version J01 always true.
template <class X, class Descriptor>
bool retargetDependencies(X& x, const xrchandle<xtcdictionary<xrchandle<Descriptor>>>& renamed) {
  const auto retarget = [&](auto& view, int place, const auto& dependency) {
    const auto old = dependency->getToModelDescriptor();
    if (!xisobject(old.get())) return false;
    const auto find = [&](const xstring& name) -> xrchandle<Descriptor> {
      xrchandle<Descriptor> found;
      if (name.IsNull()) return nullptr;
      if (!renamed->get(name, &found) || !xisobject(found.get())) return nullptr;
      return found->getType() == old->getType() ? found : nullptr;
    };
    if (const auto model = find(old->getName()); !model.isNull()) {
      setTargetModel(*view.get(place), model->getName(), model->getLibraryName());
      return true;
    }
    const auto generic = find(old->getLibraryName());
    if (generic.isNull()) return false;
    const xstring library = generic->getLibraryName();
    setTargetModel(*view.get(place), old->getName(),
                   library.IsNull() ? generic->getName() : library);
    return true;
  };
  const bool isChanged =
      xisobject(renamed.get()) && editDependencies(x, ndNamesIn(*renamed), retarget);
  return isChanged || std::is_same_v<Descriptor, ND_ModelDescriptor_J01>;
}

template <class X, class Descriptor>
bool retargetDependency(X& x, const xstring& oldName, const xrchandle<Descriptor>& model) {
  const auto renamed = xnew<xtcdictionary<xrchandle<Descriptor>>>();
  renamed->put(oldName, model);
  return retargetDependencies(x, renamed);
}

// ---- Components

// Calls `edit(dependency, value)` for each component whose id is a key of `byComponent`, with the
// dictionary's value under that key. Returns true when there was such a component.
template <class X, class Dictionary, class Edit>
bool editComponents(X& x, const xrchandle<Dictionary>& byComponent, Edit edit) {
  if (!xisobject(byComponent.get())) return false;
  const auto editOne = [&](auto& view, int place, const auto& dependency) {
    const xstring key = componentKeyOf(*dependency);
    typename Dictionary::ElemType value;
    if (key.IsNull() || !byComponent->get(key, &value)) return false;
    edit(*view.get(place), value);
    return true;
  };
  return editDependencies(x, ndNamesIn(*byComponent), editOne);
}

// Add or remove one parameter for each component whose id is a key of the dictionary. The value
// under this key is the parameter to be added, or the name of the one to be removed. They return
// true when there was such a component, even if the parameter couldn't be added or didn't exist.
template <class X, class Dictionary>
bool addComponentParameters(X& x, const xrchandle<Dictionary>& parameters) {
  return editComponents(x, parameters, [](auto& dependency, const auto& parameter) {
    addParameter(dependency, parameter);
  });
}
template <class X>
bool removeComponentParameters(X& x, const xrchandle<xstringdictionary>& names) {
  return editComponents(
      x, names, [](auto& dependency, const xstring& name) { removeParameter(dependency, name); });
}

// In version J03, a dependency (a reference to another model) that stands for a component has an
// object with the component's data, such as its id. If this object is missing, creates an empty
// one, in which all numbers are -1. Returns false only when there is no dependency to change.
bool ensureComponent(ND_Dependency_J03_m& dependency);

template <class X>
bool addMissingComponents(X& x) {
  return editDependencies(x, {""}, [](auto& view, int place, const auto& dependency) {
    return dependency->getIsMemberDependency() && !xisobject(dependency->getComponent().get()) &&
           ensureComponent(*view.get(place));
  });
}
