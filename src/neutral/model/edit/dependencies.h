// Edits the dependencies of a model (see access.h), and the components for which they stand.
//
// A component is identified by a text: the decimal digits of a number, or the text of a persistent
// id.
#pragma once

#include "neutral/model/edit/parameters.h"
#include "neutral/schema/dependency_kind.h"
#include "neutral/schema/lumo_ids.h"

// Whether two descriptors name the same model. Revisions are ignored.
bool sameModelDescriptor(const xrchandle<ND_ModelDescriptor_J03>& a,
                         const xrchandle<ND_ModelDescriptor_J03>& b);

// Ids without a value are the same only if they are the same object.
bool sameComponentId(xint a, xint b);
bool sameComponentId(const ndLumoId& a, const ndLumoId& b);

xstring componentKey(xint id);
xstring componentKey(const ndLumoId& id);

// Returns null for a dependency without a component.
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

// Adds a dependency. Adding the same one twice gives two entries.
template <class X, class Dependency>
bool addDependency(X& x, const xrchandle<Dependency>& dependency) {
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

// Removes the first dependency with this name for which `matches` returns true. `name` is that of
// the model or of the component.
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

// For J03, where a dependency is found by its model alone.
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

// For L01 and later. A component is found by its id, any other dependency by its model and type. In
// P50, a component has to match in all three.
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

// Calls `edit(view, place, dependency)` for each dependency that may have one of the names; an
// empty name stands for all. `edit` may replace the dependency, or change the overlay that the view
// has at its place. Returns true when one of the calls did.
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

// Replaces each dependency by what `converter` returns for it. Null, or the dependency itself,
// means no change.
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

// Updates dependencies on renamed models. `renamed` has the new descriptor of a model by its old
// name. An instance whose generic was renamed keeps its name and gets the new library. Models of
// another type are unchanged. Returns whether something changed; J01 always returns true.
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

// Calls `edit(overlay, value)` for each dependency whose component is a key of `byComponent`. True
// when there was one.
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

// These functions return whether there was such a component, even if its set refused the parameter
// or didn't have it.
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

// For J03: gives a dependency without a component a placeholder, in which all numbers are -1.
bool ensureComponent(ND_Dependency_J03_m& dependency);

template <class X>
bool addMissingComponents(X& x) {
  return editDependencies(x, {""}, [](auto& view, int place, const auto& dependency) {
    return dependency->getIsMemberDependency() && !xisobject(dependency->getComponent().get()) &&
           ensureComponent(*view.get(place));
  });
}
