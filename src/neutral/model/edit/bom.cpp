#include "neutral/model/edit/bom.h"

#include "neutral/model/values.h"
#include "neutral/runtime/ndhooks.h"

namespace {

// ---- What differs between the versions

template <class Model>
using ParameterDict = ndParameterDict<ndParameterOf<Model>>;

template <class Model>
xrchandle<ndParameterOf<Model>> makeParameter(const xstring& name, const xstring& value) {
  if constexpr (std::is_same_v<Model, ND_Model_J01>) {
    return makeStringParameterJ01(name, value);
  } else if constexpr (ndHasJ03Parameters<Model>) {
    return makeStringParameterJ03(name, value);
  } else {
    return makeStringParameterK01(name, value);
  }
}
template <class Model>
xrchandle<ndParameterOf<Model>> makeParameter(const xstring& name, double value) {
  if constexpr (ndHasJ03Parameters<Model>) {
    return makeRealParameterJ03(name, value);
  } else {
    return toParameterK01(makeRealParameterJ03(name, value));
  }
}

// Returns the list of the model's dependencies, which are its references to other models, such as
// components. Returns null when it has none.
template <class Model>
auto dependencyList(const xrchandle<Model>& model) {
  const auto dependencies = xisobject(model.get()) ? model->getDependencies() : nullptr;
  using List = decltype(dependencies->getDependencies());
  const List list = xisobject(dependencies.get()) ? dependencies->getDependencies() : List();
  return xisobject(list.get()) ? list : List();
}

// Returns true when a dependency is a component of the assembly. In J01, its type tells that; in
// later versions, it has an object for the component.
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

// ---- Parameters from values, and back

template <class Model, class Dictionary>
xrchandle<ParameterDict<Model>> makeParameterDict(const xstring& name,
                                                  const xrchandle<Dictionary>& values) {
  if (!isPresent(values)) return nullptr;
  const auto parameters = xnew<ParameterDict<Model>>();
  for (const auto& [key, value] : ndEntries(values)) {
    parameters->put(key, makeParameter<Model>(name, value));
  }
  return parameters;
}

template <class Dictionary, class Parameters, class Content>
xrchandle<Dictionary> splitParameters(const xrchandle<Parameters>& parameters, ndValueType type,
                                      Content (ND_SimpleValue_J03::*content)(),
                                      const xrchandle<xstringdictionary>& names) {
  if (!isPresent(parameters)) return nullptr;
  const auto values = xnew<Dictionary>();
  for (const auto& [key, parameter] : ndEntries(parameters)) {
    if (!xisobject(parameter.get())) continue;
    const auto value = ndSimpleValue(parameter->getValue(), type);
    if (value.isNull()) continue;
    values->put(key, (value.get()->*content)());
    const auto definition = parameter->getDefinition();
    if (xisobject(definition.get()) && xisobject(names.get())) {
      names->put(key, definition->getTarnName());
    }
  }
  return values;
}

// ---- Reading

template <class Dictionary, class Instance>
void collectCells(Dictionary& cells, const xrchandle<Instance>& instance, const xstring& column,
                  bool* isFound) {
  const bool wasFound = *isFound;
  const xstring name = instance->getName();
  const auto own = instance->getCellValues();
  typename Dictionary::ElemType cell;
  if (!name.IsNull() && xisobject(own.get()) && own->get(column, &cell)) {
    cells.put(name, cell);
    *isFound = true;
  } else if (!wasFound && !name.IsNull() && hasItemNamed(column, instance->getItems())) {
    cells.put(name, nullptr);
    *isFound = true;
  }
  if (wasFound && !(column == kCommonName)) return;
  for (const auto& child : ndElements(instance->getChildren())) {
    collectCells(cells, child, column, isFound);
  }
}

template <class Overlay>
void removeAll(Overlay& model, const ndBOMContents& found) {
  if (found.data.commonNames->count() > 0) {
    removeColumn(model, kCommonName);
    removeParameter(model, kCommonName);
  }
  for (const auto& names : found.components) removeComponentParameters(model, names);
  if (!found.data.quantityType.IsNull()) removeParameter(model, kBulkItemQuantityType);
  if (found.lengthToSI > 0) removeParameter(model, kLengthToSI);
}

// ---- Putting in

xstring fullNameOf(const auto& descriptor) {
  std::string name = descriptor->getName().c_str();
  const xstring library = descriptor->getLibraryName(), type = descriptor->getType();
  if (!library.IsEmpty()) name += std::string("<") + library.c_str() + '>';
  if (!type.IsEmpty()) name += std::string(".") + type.c_str();
  return name.c_str();
}

// Adds the parameters for the bill of material to a model. Their order depends on the version.
template <class Model>
void addAll(typename Model::Overlay& model, const ndBOMParameters<Model>& added) {
  if (!added.column.isNull()) insertFamilyItem(model, added.column, added.cells);
  for (const auto& parameters :
       {added.quantities, added.units, added.quantityTypes, added.componentNames}) {
    if (isPresent(parameters)) addComponentParameters(model, parameters);
  }
  const auto add = [&](const auto& parameter) {
    if (!parameter.isNull()) addParameter(model, parameter);
  };
  if (ndHasJ03Parameters<Model>) add(added.commonName);
  add(added.quantityType);
  add(added.lengthToSI);
  if (!ndHasJ03Parameters<Model>) add(added.commonName);
}

}  // namespace

bool isBulkItemDescriptor(const xrchandle<ND_ModelDescriptor_J03>& descriptor) {
  return xisobject(descriptor.get()) && descriptor->getSubType() == "BULK";
}

// ---- Dictionaries

xrchandle<ndParameterDict<ND_Parameter_J03>> makeRealParameterDictJ03(
    const xstring& name, const xrchandle<xrealdictionary>& values) {
  return makeParameterDict<ND_Model_J03>(name, values);
}
xrchandle<ndParameterDict<ND_Parameter_K01>> makeRealParameterDictK01(
    const xstring& name, const xrchandle<xrealdictionary>& values) {
  return makeParameterDict<ND_Model_L03>(name, values);
}
xrchandle<ndParameterDict<ND_Parameter_J03>> makeStringParameterDictJ03(
    const xstring& name, const xrchandle<xstringdictionary>& values) {
  return makeParameterDict<ND_Model_J03>(name, values);
}
xrchandle<ndParameterDict<ND_Parameter_K01>> makeStringParameterDictK01(
    const xstring& name, const xrchandle<xstringdictionary>& values) {
  return makeParameterDict<ND_Model_L03>(name, values);
}

template <class Parameters>
xrchandle<xrealdictionary> splitRealParameters(const xrchandle<Parameters>& parameters,
                                               const xrchandle<xstringdictionary>& names) {
  return splitParameters<xrealdictionary>(parameters, ND_REAL, &ND_SimpleValue_J03::getReal, names);
}
template <class Parameters>
xrchandle<xstringdictionary> splitStringParameters(const xrchandle<Parameters>& parameters,
                                                   const xrchandle<xstringdictionary>& names) {
  return splitParameters<xstringdictionary>(parameters, ND_STRING, &ND_SimpleValue_J03::getString,
                                            names);
}

template <class Model>
xrchandle<ndParamSetDict> getComponentParamSets(const xrchandle<Model>& model) {
  const auto dependencies = dependencyList(model);
  if (dependencies.isNull()) return nullptr;
  const auto sets = xnew<ndParamSetDict>();
  for (const auto& dependency : ndElements(dependencies)) {
    const auto set = dependency->getParameters_K01();
    if (isComponent(*dependency) && xisobject(set.get())) {
      sets->put(componentKeyOf(*dependency), set);
    }
  }
  return sets;
}

template <class Model>
xrchandle<ndParameterDict<ndParameterOf<Model>>> makeComponentCommonNames(
    const xrchandle<Model>& model, const xrchandle<xstringdictionary>& names) {
  const auto dependencies = dependencyList(model);
  if (dependencies.isNull()) return nullptr;
  const auto parameters = xnew<ParameterDict<Model>>();
  for (const auto& dependency : ndElements(dependencies)) {
    const auto target = dependency->getToModelDescriptor();
    xstring name;
    if (isComponent(*dependency) && xisobject(target.get()) && xisobject(names.get()) &&
        names->get(fullNameOf(target), &name)) {
      parameters->put(componentKeyOf(*dependency),
                      makeParameter<Model>(kComponentCommonName, name));
    }
  }
  return parameters;
}

// ---- Reading

template <class Model>
xrchandle<ndValueDictOf<Model>> collectFamTableCellValues(const xrchandle<Model>& model,
                                                          const xstring& column) {
  if (!isUsable(model)) return nullptr;
  const auto table = model->getFamTable();
  const auto top = xisobject(table.get()) ? table->getTopParent() : nullptr;
  const auto cells = xnew<ndValueDictOf<Model>>();
  bool isFound = false;
  if (xisobject(top.get())) collectCells(*cells, top, column, &isFound);
  return isFound ? cells : nullptr;
}

template <class Model>
bool addModelParameterValue(const xrchandle<Model>& model, const xstring& parameter,
                            const xrchandle<ndValueDictOf<Model>>& values) {
  const xstring name = nameOf(*model);
  const auto found = findParameter(model->getParameters(), parameter);
  const auto value = found.isNull() ? nullptr : found->getValue();
  if (name.IsEmpty() || !xisobject(value.get())) return false;
  values->put(name, value);
  return true;
}

template <class Model>
xrchandle<xstringdictionary> collectCommonNames(const xrchandle<Model>& model) {
  auto values = collectFamTableCellValues(model, kCommonName);
  if (values.isNull()) values = xnew<ndValueDictOf<Model>>();
  addModelParameterValue(model, kCommonName, values);
  xrchandle<xstringdictionary> names;
  if constexpr (ndHasJ03Parameters<Model>) {
    names = makeStringDictJ03(values);
  } else {
    names = makeStringDictK01(values);
  }
  return names.isNull() ? xnew<xstringdictionary>() : names;
}

template <class Model>
xrchandle<ndParameterDict<ndParameterOf<Model>>> collectComponentParameters(
    const xrchandle<Model>& model, const xstring& name) {
  if (dependencyList(model).isNull()) return nullptr;
  const auto found = xnew<ParameterDict<Model>>();
  const auto read = [&](const xstring& key, const auto& set) {
    const auto parameter = findParameter(set, name);
    if (!key.IsEmpty() && !parameter.isNull()) found->put(key, parameter);
  };
  if constexpr (ndHasJ03Parameters<Model>) {
    const bool isOfAll = name == kComponentCommonName;
    for (const auto& dependency : ndElements(dependencyList(model))) {
      if (isOfAll || isBulkItemDescriptor(dependency->getToModelDescriptor())) {
        read(componentKeyOf(*dependency), dependency->getParameters());
      }
    }
  } else {
    for (const auto& [key, set] : ndEntries(getComponentParamSets(model))) read(key, set);
  }
  return found;
}

template <class Model>
bool extractBOMData(const xrchandle<Model>& model, ndBOMContents& found) {
  found = {};
  found.data.commonNames = xnew<xstringdictionary>();
  if (!isUsable(model)) return false;
  // Reads the parameters called `name` of all components. `split` picks those of one type, such as
  // texts: it returns their values and stores their names in its second argument. Returns null when
  // no component has such a parameter.
  const auto read = [&](const char* name, auto split) {
    const auto names = xnew<xstringdictionary>();
    const auto values = split(collectComponentParameters(model, name), names);
    if (names->count() == 0) return decltype(values)();
    found.components.push_back(names);
    return values;
  };
  constexpr auto reals = splitRealParameters<ParameterDict<Model>>;
  constexpr auto texts = splitStringParameters<ParameterDict<Model>>;
  ndBOMData& data = found.data;
  data.commonNames = collectCommonNames(model);
  data.quantityType = getParameterString(model->getParameters(), kBulkItemQuantityType);
  data.quantities = read(kReportQuantity, reals);
  data.units = read(kBulkItemUnit, texts);
  data.quantityTypes = read(kBulkItemQuantityType, texts);
  read(kComponentCommonName, texts);
  if constexpr (std::is_same_v<Model, ND_Model_L01>) {
    const auto factor = findSimpleValue(model->getParameters(), kLengthToSI, ND_REAL);
    if (!factor.isNull() && ndIsSet(factor->getReal())) found.lengthToSI = factor->getReal();
  }
  return !found.components.empty() || data.commonNames->count() > 0 ||
         !data.quantityType.IsNull() || found.lengthToSI != 0;
}

// ---- All versions

template <class Model>
xrchandle<Model> stripBOMParameters(const xrchandle<Model>& model, ndBOMData* data,
                                    double* lengthToSI) {
  ndBOMContents found;
  const bool hasData = extractBOMData(model, found);
  if (data) *data = found.data;
  if (std::is_same_v<Model, ND_Model_L01> && lengthToSI) *lengthToSI = found.lengthToSI;
  if (!hasData) return model;
  const auto result = xnew<typename Model::Overlay>(model);
  if constexpr (std::is_same_v<Model, ND_Model_L01>) {
    if (found.lengthToSI > 0 && lengthToSI) scaleModelL01(*result, found.lengthToSI, true);
  }
  removeAll(*result, found);
  return withDesignatedItems(xrchandle<Model>(result), model);
}

xrchandle<ND_Item_J03> makeCommonNameItem() { return xnew<ND_Item_J03_i>(kCommonName, 1, "", 3); }

template <class Model>
bool prepareBOMParameters(const xrchandle<Model>& model, const ndBOMData& data,
                          const xrchandle<xstringdictionary>& componentNames, double lengthToSI,
                          ndBOMParameters<Model>& made) {
  made = {};
  if (isPresent(componentNames)) {
    made.componentNames = makeComponentCommonNames(model, componentNames);
  }
  const bool hasData = isPresent(data.commonNames) || isPresent(data.quantities) ||
                       isPresent(data.units) || isPresent(data.quantityTypes) ||
                       !data.quantityType.IsNull();
  if (!hasData) {
    return ndHasJ03Parameters<Model> ? isPresent(componentNames) : !made.componentNames.isNull();
  }
  if (isPresent(data.commonNames)) {
    if (xisobject(model->getFamTable().get())) {
      made.column = makeCommonNameItem();
      if constexpr (ndHasJ03Parameters<Model>) {
        made.cells = makeValueDictJ03(data.commonNames);
      } else {
        made.cells = makeValueDictK01(data.commonNames);
      }
    }
    const xstring name = nameOf(*model);
    xstring commonName;
    if (!name.IsEmpty() && data.commonNames->get(name, &commonName)) {
      made.commonName = makeParameter<Model>(kCommonName, commonName);
    }
  }
  made.quantities = makeParameterDict<Model>(kReportQuantity, data.quantities);
  made.units = makeParameterDict<Model>(kBulkItemUnit, data.units);
  made.quantityTypes = makeParameterDict<Model>(kBulkItemQuantityType, data.quantityTypes);
  if (!data.quantityType.IsNull()) {
    made.quantityType = makeParameter<Model>(kBulkItemQuantityType, data.quantityType);
  }
  if constexpr (!ndHasJ03Parameters<Model>) {
    if (lengthToSI != 0) made.lengthToSI = makeLengthToSIParameter(lengthToSI);
  }
  return true;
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
  ndBOMParameters<Model> added;
  const bool hasData = prepareBOMParameters(model, data, componentNames, lengthToSI, added);
  if (!hasData && (!isL01 || lengthToSI == 1)) return model;

  const auto result = xnew<typename Model::Overlay>(model);
  if constexpr (isL01) {
    if (lengthToSI != 1) scaleModelL01(*result, lengthToSI > 0 ? 1 / lengthToSI : 0, false);
  }
  addAll(*result, added);
  return withDesignatedItems(xrchandle<Model>(result), model);
}

#define FOR_MODEL(Model)                                                                       \
  template xrchandle<Model> stripBOMParameters(const xrchandle<Model>&, ndBOMData*, double*);  \
  template xrchandle<Model> applyBOMParameters(const xrchandle<Model>&, const ndBOMData&,      \
                                               const xrchandle<xstringdictionary>&, double);   \
  template bool extractBOMData(const xrchandle<Model>&, ndBOMContents&);                       \
  template bool prepareBOMParameters(const xrchandle<Model>&, const ndBOMData&,                \
                                     const xrchandle<xstringdictionary>&, double,              \
                                     ndBOMParameters<Model>&);                                 \
  template xrchandle<ndValueDictOf<Model>> collectFamTableCellValues(const xrchandle<Model>&,  \
                                                                     const xstring&);          \
  template bool addModelParameterValue(const xrchandle<Model>&, const xstring&,                \
                                       const xrchandle<ndValueDictOf<Model>>&);                \
  template xrchandle<xstringdictionary> collectCommonNames(const xrchandle<Model>&);           \
  template xrchandle<ParameterDict<Model>> collectComponentParameters(const xrchandle<Model>&, \
                                                                      const xstring&);         \
  template xrchandle<ParameterDict<Model>> makeComponentCommonNames(                           \
      const xrchandle<Model>&, const xrchandle<xstringdictionary>&);
FOR_MODEL(ND_Model_J03)
FOR_MODEL(ND_Model_L01)
FOR_MODEL(ND_Model_L03)
FOR_MODEL(ND_Model_L05)
FOR_MODEL(ND_Model_P50)
template xrchandle<ParameterDict<ND_Model_J01>> makeComponentCommonNames(
    const xrchandle<ND_Model_J01>&, const xrchandle<xstringdictionary>&);

template xrchandle<ndParamSetDict> getComponentParamSets(const xrchandle<ND_Model_L03>&);
template xrchandle<ndParamSetDict> getComponentParamSets(const xrchandle<ND_Model_L05>&);
template xrchandle<ndParamSetDict> getComponentParamSets(const xrchandle<ND_Model_P50>&);

#define FOR_PARAMETER(Parameter)                                                          \
  template xrchandle<xrealdictionary> splitRealParameters(                                \
      const xrchandle<ndParameterDict<Parameter>>&, const xrchandle<xstringdictionary>&); \
  template xrchandle<xstringdictionary> splitStringParameters(                            \
      const xrchandle<ndParameterDict<Parameter>>&, const xrchandle<xstringdictionary>&);
FOR_PARAMETER(ND_Parameter_J03)
FOR_PARAMETER(ND_Parameter_K01)

// ---- J01

xrchandle<xstringdictionary> getComponentsWithCommonNameJ01(const xrchandle<ND_Model_J01>& model) {
  const auto names = xnew<xstringdictionary>();
  for (const auto& dependency : ndElements(dependencyList(model))) {
    const auto parameters = dependency->getParameters();
    if (isComponent(*dependency) && xisobject(parameters.get()) &&
        parameters->get(kComponentCommonName, nullptr)) {
      names->put(componentKeyOf(*dependency), kComponentCommonName);
    }
  }
  return names->count() > 0 ? names : nullptr;
}

xrchandle<ND_Model_J01> stripComponentCommonNamesJ01(const xrchandle<ND_Model_J01>& model) {
  const auto names = getComponentsWithCommonNameJ01(model);
  if (names.isNull()) return model;
  const auto result = xnew<ND_Model_J01_m>(model);
  removeComponentParameters(*result, names);
  return result;
}

xrchandle<ND_Model_J01> applyComponentCommonNamesJ01(
    const xrchandle<ND_Model_J01>& model, const xrchandle<xstringdictionary>& componentNames) {
  if (!xisobject(model.get()) || !isPresent(componentNames)) return model;
  const auto result = xnew<ND_Model_J01_m>(model);
  addComponentParameters(*result, makeComponentCommonNames(model, componentNames));
  return result;
}
