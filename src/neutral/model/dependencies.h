// Dependencies of a model, that is, the other models that it uses, such as its components: their
// placements, and conversion to other versions of the schema.
//
//   const auto newer = convertDependency<ND_Dependency_L05>(older);
//
// Each version is made from the one before it, so an older dependency passes through all versions
// between. J03 can also be made from all versions that extend it; other conversions to older
// versions don't compile. Attributes that both versions have are shared, except for lists and for
// those that are converted. The attribute CompInstruction isn't passed from L03 to L05. Null gives
// null.
#pragma once

#include "neutral/model/elements.h"
#include "neutral/model/make_from.h"
#include "neutral/model/parameters.h"
#include "neutral/schema/dependencies.h"
#include "neutral/schema/dependency_kind.h"
#include "neutral/schema/lumo_ids.h"
#include "neutral/schema/models.h"

// ---- Placements

// Writes the placement of a component as 12 numbers: three axes, then the origin multiplied by
// `scale`. With `normalise`, the axes are divided by the length of the first one.
void getPlacementArray(const xrchandle<ND_CompMatrix>& matrix, double scale, double result[12],
                       bool normalise);

// Scales the placement of a component. Pass this object to convertDependencies to scale all
// components of a model of version L01. A scale of 0 or less removes the placement. A dependency
// without a placement is returned unchanged.
struct ScaleCompMatrixL01 {
  double scale;
  bool normalise;
  xrchandle<ND_Dependency_L01> operator()(const xrchandle<ND_Dependency_L01>& dependency) const;
};

// ---- Other versions

template <class To>
xrchandle<To> convertComponent(const xrchandle<ND_Component_J03>& component) {
  const auto result = ndMakeFrom<To>(component);
  if (!result.isNull()) result->setId(makeLumoIdMX(component->getId()));
  return result;
}

// Declares from which older version each version of a dependency is converted: the parameter is the
// newer type, the result the older one. These functions are never called and have no bodies.
void* ndOlderDependencyOf(ND_Dependency_J03*);
ND_Dependency_J03* ndOlderDependencyOf(ND_Dependency_L01*);
ND_Dependency_L01* ndOlderDependencyOf(ND_Dependency_L03*);
ND_Dependency_L03* ndOlderDependencyOf(ND_Dependency_L05*);
ND_Dependency_L03* ndOlderDependencyOf(ND_Dependency_P50*);
ND_Dependency_L05* ndOlderDependencyOf(ND_Dependency_L05_P*);
ND_Dependency_P50* ndOlderDependencyOf(ND_Dependency_P50_P*);

template <class To, class From>
xrchandle<typename To::Data> convertDependency(const xrchandle<From>& dependency) {
  using Old = typename From::Interface;
  using Older = std::remove_pointer_t<decltype(ndOlderDependencyOf(static_cast<To*>(nullptr)))>;
  constexpr bool isBack = !std::is_same_v<To, Old> && std::is_base_of_v<To, Old>;
  if constexpr (!std::is_same_v<To, Old> && !std::is_same_v<Older, Old> && !isBack) {
    static_assert(!std::is_void_v<Older>, "there is no way from this version");
    return convertDependency<To>(convertDependency<Older>(dependency));
  } else {
    static_assert(!isBack || std::is_same_v<To, ND_Dependency_J03>);
    const auto result = ndMakeFrom<To>(dependency);
    if (result.isNull()) return nullptr;
    result->setFlags(ndStateFlags(*result));
    if constexpr (std::is_same_v<Old, ND_Dependency_L01> && std::is_same_v<To, ND_Dependency_L03>) {
      const auto parameters = dependency->getParameters();
      result->setParameters(nullptr);
      if (xisobject(parameters.get())) result->setParameters_K01(toParamSetK01(parameters));
    }
    if constexpr (std::is_same_v<Old, ND_Dependency_L03> && !std::is_base_of_v<To, Old>) {
      using Component = typename decltype(result->getComponent())::element_type;
      result->setComponent(convertComponent<Component>(dependency->getComponent()));
      result->setIndirectMember(makeIdPathFromInts(dependency->getIndirectMember()));
    }
    return result;
  }
}

// Converts the dependencies of a model to another version. Returns a new list with new
// dependencies, or null when there are none.
template <class To, class From>
xrchandle<typename To::Data> convertModelDependencies(const xrchandle<From>& dependencies) {
  if (!xisobject(dependencies.get())) return nullptr;
  const auto result = xnew<typename To::Data>();
  using List = typename decltype(result->getDependencies())::element_type;
  using Dependency = typename List::ElemType::element_type;
  const auto list = xnew<List>();
  for (const auto& dependency : ndElements(dependencies->getDependencies())) {
    list->append(convertDependency<Dependency>(dependency));
  }
  result->setDependencies(list);
  return result;
}
