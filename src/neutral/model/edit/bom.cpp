#include "neutral/model/edit/bom.h"

#include "neutral/model/values.h"
#include "neutral/runtime/ndhooks.h"

namespace {

// ---- What differs between the versions

template <class Model>
using Parameter = std::conditional_t<
    std::is_same_v<Model, ND_Model_J01>, ND_Parameter_J01,
    std::conditional_t<ndHasJ03Parameters<Model>, ND_Parameter_J03, ND_Parameter_K01>>;
template <class Model>
using ParameterDict = xtcdictionary<xrchandle<Parameter<Model>>>;

template <class Model>
xrchandle<Parameter<Model>> makeParameter(const xstring& name, const xstring& value) {
  if constexpr (std::is_same_v<Model, ND_Model_J01>) {
    return makeStringParameterJ01(name, value);
  } else if constexpr (ndHasJ03Parameters<Model>) {
    return makeStringParameterJ03(name, value);
  } else {
    return makeStringParameterK01(name, value);
  }
}
template <class Model>
xrchandle<Parameter<Model>> makeParameter(const xstring& name, double value) {
  if constexpr (ndHasJ03Parameters<Model>) {
    return makeRealParameterJ03(name, value);
  } else {
    return toParameterK01(makeRealParameterJ03(name, value));
  }
}

template <class Dependency>
auto parametersOfComponent(Dependency& dependency) {
  if constexpr (requires { dependency.getParameters_K01(); }) {
    return dependency.getParameters_K01();
  } else {
    return dependency.getParameters();
  }
}

// Null when the model has no list.
template <class Model>
auto dependencyList(Model& model) {
  const auto dependencies = model.getDependencies();
  using List = decltype(dependencies->getDependencies());
  return xisobject(dependencies.get()) ? dependencies->getDependencies() : List();
}

// J01 says so in the type.
template <class Dependency>
bool isComponent(Dependency& dependency) {
  if constexpr (requires { dependency.getComponentId(); }) {
    return dependency.getIsMemberDependency() && dependency.getComponentId() >= 0;
  } else {
    return xisobject(dependency.getComponent().get());
  }
}

template <class Model>
xstring nameOf(Model& model) {
  const auto descriptor = model.getDescriptor();
  return xisobject(descriptor.get()) ? descriptor->getName() : xstring();
}

template <class Model>
bool isUsable(const xrchandle<Model>& model) {
  return xisobject(model.get()) && !isEndless(model->getFamTable());
}

template <class Dictionary>
bool isPresent(const xrchandle<Dictionary>& dictionary) {
  return xisobject(dictionary.get()) && dictionary->capacity() > 0;
}

// ---- Reading

// Of all instances that have a cell for it.
template <class Instance>
void readCommonNames(const xrchandle<Instance>& instance, xstringdictionary& names) {
  const auto cells = instance->getCellValues();
  typename decltype(instance->getCellValues())::element_type::ElemType cell;
  if (xisobject(cells.get()) && cells->get(kCommonName, &cell) && !instance->getName().IsNull()) {
    const auto text = ndSimpleValue(cell, ND_STRING);
    if (!text.isNull()) names.put(instance->getName(), text->getString());
  }
  for (const auto& child : ndElements(instance->getChildren())) readCommonNames(child, names);
}

template <class Model>
xrchandle<xstringdictionary> readCommonNames(Model& model) {
  const auto names = xnew<xstringdictionary>();
  const auto table = model.getFamTable();
  const auto top = xisobject(table.get()) ? table->getTopParent() : nullptr;
  if (xisobject(top.get())) readCommonNames(top, *names);
  const xstring name = nameOf(model);
  const auto text = findSimpleValue(model.getParameters(), kCommonName, ND_STRING);
  if (!name.IsEmpty() && !text.isNull()) names->put(name, text->getString());
  return names;
}

// What a model has, and where.
struct Found {
  Found() { data.commonNames = xnew<xstringdictionary>(); }

  ndBOMData data;
  std::vector<xrchandle<xstringdictionary>> components;  // names of parameters that they lose
  double lengthToSI = 0;                                 // L01

  bool isEmpty() const {
    return components.empty() && data.commonNames->count() == 0 && data.quantityType.IsNull() &&
           lengthToSI == 0;
  }
};

// One parameter of all components that have it; null when none has one of that type.
template <class Dictionary, class Model, class Content>
xrchandle<Dictionary> readComponents(Model& model, const char* name, ndValueType type,
                                     Content (ND_SimpleValue_J03::*content)(), Found& found) {
  const auto values = xnew<Dictionary>();
  const auto names = xnew<xstringdictionary>();
  for (const auto& dependency : ndElements(dependencyList(model))) {
    const xstring key = componentKeyOf(*dependency);
    if (key.IsEmpty()) continue;
    if (ndHasJ03Parameters<Model> && std::string_view(name) != kComponentCommonName &&
        !isBulkItemDescriptor(dependency->getToModelDescriptor())) {
      continue;
    }
    const auto value = findSimpleValue(parametersOfComponent(*dependency), name, type);
    if (value.isNull()) continue;
    values->put(key, (value.get()->*content)());
    names->put(key, name);
  }
  if (values->count() == 0) return nullptr;
  found.components.push_back(names);
  return values;
}

template <class Model>
Found readAll(Model& model) {
  constexpr auto text = &ND_SimpleValue_J03::getString;
  constexpr auto real = &ND_SimpleValue_J03::getReal;
  Found found;
  ndBOMData& data = found.data;
  data.commonNames = readCommonNames(model);
  data.quantityType = getParameterString(model.getParameters(), kBulkItemQuantityType);
  data.quantities = readComponents<xrealdictionary>(model, kReportQuantity, ND_REAL, real, found);
  data.units = readComponents<xstringdictionary>(model, kBulkItemUnit, ND_STRING, text, found);
  data.quantityTypes =
      readComponents<xstringdictionary>(model, kBulkItemQuantityType, ND_STRING, text, found);
  readComponents<xstringdictionary>(model, kComponentCommonName, ND_STRING, text, found);
  if constexpr (std::is_same_v<Model, ND_Model_L01>) {
    const auto factor = findSimpleValue(model.getParameters(), kLengthToSI, ND_REAL);
    if (!factor.isNull()) found.lengthToSI = factor->getReal();
  }
  return found;
}

template <class Overlay>
void removeAll(Overlay& model, const Found& found) {
  if (found.data.commonNames->count() > 0) {
    removeColumn(model, kCommonName);
    removeParameter(model, kCommonName);
  }
  for (const auto& names : found.components) removeComponentParameters(model, names);
  if (!found.data.quantityType.IsNull()) removeParameter(model, kBulkItemQuantityType);
  if (found.lengthToSI > 0) removeParameter(model, kLengthToSI);
}

// ---- Putting in

template <class Model, class Dictionary>
void addToComponents(typename Model::Overlay& model, const char* name,
                     const xrchandle<Dictionary>& values) {
  if (!isPresent(values)) return;
  const auto parameters = xnew<ParameterDict<Model>>();
  for (const auto& [key, value] : ndEntries(values)) {
    parameters->put(key, makeParameter<Model>(name, value));
  }
  addComponentParameters(model, parameters);
}

xstring fullNameOf(const auto& descriptor) {
  std::string name = descriptor->getName().c_str();
  const xstring library = descriptor->getLibraryName(), type = descriptor->getType();
  if (!library.IsEmpty()) name += std::string("<") + library.c_str() + '>';
  if (!type.IsEmpty()) name += std::string(".") + type.c_str();
  return name.c_str();
}

// Common names by component, from those by the full name of a model. Null when the model has no list.
template <class Model>
xrchandle<xstringdictionary> commonNamesOfComponents(Model& model,
                                                     const xrchandle<xstringdictionary>& names) {
  const auto dependencies = dependencyList(model);
  if (!isPresent(names) || !xisobject(dependencies.get())) return nullptr;
  const auto result = xnew<xstringdictionary>();
  for (const auto& dependency : ndElements(dependencies)) {
    const auto target = dependency->getToModelDescriptor();
    xstring name;
    if (isComponent(*dependency) && xisobject(target.get()) &&
        names->get(fullNameOf(target), &name)) {
      result->put(componentKeyOf(*dependency), name);
    }
  }
  return result;
}

// A column of the family table, and the model's own name.
template <class Model>
void addCommonNames(typename Model::Overlay& model, const xrchandle<xstringdictionary>& names) {
  if (!isPresent(names)) return;
  const auto column = xnew<ND_Item_J03_i>(kCommonName, 1, "", 3);
  if constexpr (ndHasJ03Parameters<Model>) {
    insertFamilyItem(model, column, makeValueDictJ03(names));
  } else {
    insertFamilyItem(model, column, makeValueDictK01(names));
  }
  const xstring name = nameOf(model);
  xstring commonName;
  if (!name.IsEmpty() && names->get(name, &commonName)) {
    addParameter(model, makeParameter<Model>(kCommonName, commonName));
  }
}

// Their order in the model's set depends on the version. Only later ones keep the factor.
template <class Model>
void addToModel(typename Model::Overlay& model, const ndBOMData& data, double lengthToSI) {
  if (ndHasJ03Parameters<Model>) addCommonNames<Model>(model, data.commonNames);
  if (!data.quantityType.IsNull()) {
    addParameter(model, makeParameter<Model>(kBulkItemQuantityType, data.quantityType));
  }
  if constexpr (!ndHasJ03Parameters<Model>) {
    if (lengthToSI != 0) addParameter(model, makeLengthToSIParameter(lengthToSI));
    addCommonNames<Model>(model, data.commonNames);
  }
}

}  // namespace

bool isBulkItemDescriptor(const xrchandle<ND_ModelDescriptor_J03>& descriptor) {
  return xisobject(descriptor.get()) && descriptor->getSubType() == "BULK";
}

// ---- All versions

template <class Model>
xrchandle<Model> stripBOMParameters(const xrchandle<Model>& model, ndBOMData* data,
                                    double* lengthToSI) {
  const Found found = isUsable(model) ? readAll(*model) : Found();
  if (data) *data = found.data;
  if (std::is_same_v<Model, ND_Model_L01> && lengthToSI) *lengthToSI = found.lengthToSI;
  if (found.isEmpty()) return model;
  const auto result = xnew<typename Model::Overlay>(model);
  if constexpr (std::is_same_v<Model, ND_Model_L01>) {
    if (found.lengthToSI > 0 && lengthToSI) scaleModelL01(*result, found.lengthToSI, true);
  }
  removeAll(*result, found);
  return result;
}

template <class Model>
xrchandle<Model> applyBOMParameters(const xrchandle<Model>& model, const ndBOMData& data,
                                    const xrchandle<xstringdictionary>& componentNames,
                                    double lengthToSI) {
  constexpr bool isL01 = std::is_same_v<Model, ND_Model_L01>;
  if (ndtracer* tracer = isL01 ? ndGetTracer() : nullptr) {
    tracer->trace(ND_TRACE_LINE, "INSERT: %g", lengthToSI);
  }
  if (!isUsable(model)) return model;
  const auto names = commonNamesOfComponents(*model, componentNames);
  const bool hasData = isPresent(data.commonNames) || isPresent(data.quantities) ||
                       isPresent(data.units) || isPresent(data.quantityTypes) ||
                       !data.quantityType.IsNull();
  const bool hasNames = ndHasJ03Parameters<Model> ? isPresent(componentNames) : !names.isNull();
  if (!hasData && !hasNames && (!isL01 || lengthToSI == 1)) return model;

  const auto result = xnew<typename Model::Overlay>(model);
  if constexpr (isL01) {
    if (lengthToSI != 1) scaleModelL01(*result, lengthToSI > 0 ? 1 / lengthToSI : 0, false);
  }
  addToComponents<Model>(*result, kReportQuantity, data.quantities);
  addToComponents<Model>(*result, kBulkItemUnit, data.units);
  addToComponents<Model>(*result, kBulkItemQuantityType, data.quantityTypes);
  addToComponents<Model>(*result, kComponentCommonName, names);
  addToModel<Model>(*result, data, hasData ? lengthToSI : 0);
  return result;
}

#define FOR_VERSION(Model)                                                                    \
  template xrchandle<Model> stripBOMParameters(const xrchandle<Model>&, ndBOMData*, double*); \
  template xrchandle<Model> applyBOMParameters(const xrchandle<Model>&, const ndBOMData&,     \
                                               const xrchandle<xstringdictionary>&, double);
FOR_VERSION(ND_Model_J03)
FOR_VERSION(ND_Model_L01)
FOR_VERSION(ND_Model_L03)
FOR_VERSION(ND_Model_L05)
FOR_VERSION(ND_Model_P50)

// ---- J01

xrchandle<ND_Model_J01> stripComponentCommonNamesJ01(const xrchandle<ND_Model_J01>& model) {
  const auto names = xnew<xstringdictionary>();
  for (const auto& dependency : ndElements(dependencyList(*model))) {
    const auto parameters = dependency->getParameters();
    if (isComponent(*dependency) && xisobject(parameters.get()) &&
        parameters->get(kComponentCommonName, nullptr)) {
      names->put(componentKeyOf(*dependency), kComponentCommonName);
    }
  }
  if (names->count() == 0) return model;
  const auto result = xnew<ND_Model_J01_m>(model);
  removeComponentParameters(*result, names);
  return result;
}

xrchandle<ND_Model_J01> applyComponentCommonNamesJ01(
    const xrchandle<ND_Model_J01>& model, const xrchandle<xstringdictionary>& componentNames) {
  if (!isPresent(componentNames)) return model;
  const auto result = xnew<ND_Model_J01_m>(model);
  addToComponents<ND_Model_J01>(*result, kComponentCommonName,
                                commonNamesOfComponents(*model, componentNames));
  return result;
}
