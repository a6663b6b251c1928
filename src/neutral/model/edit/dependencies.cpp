#include "neutral/model/edit/dependencies.h"

#include "neutral/model/edit/j01.h"
#include "neutral/model/values.h"
#include "neutral/schema/copied.h"

namespace {

template <class Descriptor>
bool isSameModel(const xrchandle<Descriptor>& a, const xrchandle<Descriptor>& b) {
  if (!xisobject(a.get()) || !xisobject(b.get())) return a == b;
  return a->getName() == b->getName() && a->getType() == b->getType() &&
         a->getLibraryName() == b->getLibraryName();
}

}  // namespace

bool sameModelDescriptor(const xrchandle<ND_ModelDescriptor_J03>& a,
                         const xrchandle<ND_ModelDescriptor_J03>& b) {
  return isSameModel(a, b) && (a == b || a->getSubType() == b->getSubType());
}
bool sameModelDescriptor(const xrchandle<ND_ModelDescriptor_J01>& a,
                         const xrchandle<ND_ModelDescriptor_J01>& b) {
  return isSameModel(a, b);
}

bool sameComponentId(xint a, xint b) { return a == b; }
bool sameComponentId(const ndLumoId& a, const ndLumoId& b) {
  return a == b ||
         (lumoIdCompare(a, b) == 0 && !lumoIdToString(a).IsEmpty() && !lumoIdToString(b).IsEmpty());
}

xstring componentKey(xint id) { return intToXString(id); }
xstring componentKey(const ndLumoId& id) { return lumoIdToString(id); }

bool ensureComponent(ND_Dependency_J03_m& dependency) {
  const auto copy = dependency.getModified();
  if (copy.isNull()) return false;
  if (!xisobject(copy->Component->getCurrent().get())) {
    copy->Component = xnew<ND_Component_J03_m>(
        xnew<ND_Component_J03_i>(-1, -1, -1, nullptr, "", nullptr, false, -1));
  }
  return true;
}

// ---- J01

void addParameter(ND_ModelParameters_J01_i& parameters, const xstring& key,
                  const xrchandle<ND_Parameter_J01>& parameter) {
  using Parameters = ND_ModelParameters_J01_i;
  ndFillable(parameters, &Parameters::getParameters, &Parameters::setParameters)
      ->put(key, parameter);
}
void addDependency(ND_ModelDependencies_J01_i& dependencies,
                   const xrchandle<ND_Dependency_J01>& dependency) {
  using Dependencies = ND_ModelDependencies_J01_i;
  ndFillable(dependencies, &Dependencies::getDependencies, &Dependencies::setDependencies)
      ->append(dependency);
}
void addInstanceRel(ND_ModelFamilyTable_J01_i& table,
                    const xrchandle<ND_GenericInstanceRelationship_J01>& instance) {
  using Table = ND_ModelFamilyTable_J01_i;
  ndFillable(table, &Table::getInstanceRels, &Table::setInstanceRels)->append(instance);
}
