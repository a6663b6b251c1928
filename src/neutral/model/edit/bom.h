// Data for the bill of material, which hosts store in parameters of models and their components. It
// can be read, removed from a model, and added to one. In J03 and L01, only bulk items have
// quantities.
//
// The given model is never changed. The result is an overlay of it, or the model itself when there
// was nothing to do or its family table is endless.
#pragma once

#include "neutral/model/edit/j01.h"
#include "neutral/model/edit/models.h"

struct ndBOMData {
  xrchandle<xstringdictionary> commonNames;  // by name of the instance or model
  xstring quantityType;                      // quantity type of the model; null for none
  // The following dictionaries are by component (see dependencies.h).
  xrchandle<xstringdictionary> quantityTypes;
  xrchandle<xrealdictionary> quantities;
  xrchandle<xstringdictionary> units;
};

// Removes the data from a model of J03, L01, L03, L05 or P50 and stores it in `data`, which may be
// null. For L01, `lengthToSI` becomes the metres in the model's unit, or 0 when the model doesn't
// say. When it isn't null, the result is converted to metres.
template <class Model>
xrchandle<Model> stripBOMParameters(const xrchandle<Model>& model, ndBOMData* data = nullptr,
                                    double* lengthToSI = nullptr);

// Adds the data to a model. `componentNames` has common names by the full names of the components'
// models, such as "BOLT<FAMILY>.PRT".
//
// `lengthToSI` converts an L01 model from metres to its own unit: 1 changes nothing, 0 removes all
// placements. Later versions store it as a parameter when there is other data; 0 means none. J03
// ignores it.
template <class Model>
xrchandle<Model> applyBOMParameters(const xrchandle<Model>& model, const ndBOMData& data,
                                    const xrchandle<xstringdictionary>& componentNames,
                                    double lengthToSI);

// In J01, only components have common names.
xrchandle<ND_Model_J01> stripComponentCommonNamesJ01(const xrchandle<ND_Model_J01>& model);
xrchandle<ND_Model_J01> applyComponentCommonNamesJ01(
    const xrchandle<ND_Model_J01>& model, const xrchandle<xstringdictionary>& componentNames);

// ---- The parameters that carry the data, in dictionaries
//
// The functions return null when the model has no list of components, or the given dictionary never
// contained anything.

template <class Model>
using ndParameterOf = std::conditional_t<
    std::is_same_v<Model, ND_Model_J01>, ND_Parameter_J01,
    std::conditional_t<ndHasJ03Parameters<Model>, ND_Parameter_J03, ND_Parameter_K01>>;
template <class Parameter>
using ndParameterDict = std::conditional_t<std::is_same_v<Parameter, ND_Parameter_J01>,
                                           ND_ParameterDict, xtcdictionary<xrchandle<Parameter>>>;
using ndParamSetDict = xtcdictionary<xrchandle<ND_ParamSet_K01>>;

// Create a parameter called `name` for each value, with the same keys.
xrchandle<ndParameterDict<ND_Parameter_J03>> makeRealParameterDictJ03(
    const xstring& name, const xrchandle<xrealdictionary>& values);
xrchandle<ndParameterDict<ND_Parameter_K01>> makeRealParameterDictK01(
    const xstring& name, const xrchandle<xrealdictionary>& values);
xrchandle<ndParameterDict<ND_Parameter_J03>> makeStringParameterDictJ03(
    const xstring& name, const xrchandle<xstringdictionary>& values);
xrchandle<ndParameterDict<ND_Parameter_K01>> makeStringParameterDictK01(
    const xstring& name, const xrchandle<xstringdictionary>& values);

// Return the values of those parameters that have a value of this kind, with the same keys. `names`
// gets the names of these parameters.
template <class Parameters>
xrchandle<xrealdictionary> splitRealParameters(const xrchandle<Parameters>& parameters,
                                               const xrchandle<xstringdictionary>& names);
template <class Parameters>
xrchandle<xstringdictionary> splitStringParameters(const xrchandle<Parameters>& parameters,
                                                   const xrchandle<xstringdictionary>& names);

// Returns the parameter sets of the components, by component. For L03, L05 and P50.
template <class Model>
xrchandle<ndParamSetDict> getComponentParamSets(const xrchandle<Model>& model);
// Creates new common names for the components, by component. `names` has them by the full names of
// the components' models. For J01 and all models of stripBOMParameters.
template <class Model>
xrchandle<ndParameterDict<ndParameterOf<Model>>> makeComponentCommonNames(
    const xrchandle<Model>& model, const xrchandle<xstringdictionary>& names);
// Returns the name of the parameter with the common name for each component that has one. Null when
// none has.
xrchandle<xstringdictionary> getComponentsWithCommonNameJ01(const xrchandle<ND_Model_J01>& model);

// ---- The steps of reading and putting in, for all models but those of J01

template <class Model>
using ndValueDictOf =
    std::conditional_t<ndHasJ03Parameters<Model>, ND_ValueDict_J03, ND_ValueDict_K01>;

// Returns the cells of a column by the names of instances, or null when there is no such column. An
// instance that declares the column without having a cell has a null value. The common name is
// collected from the whole table; any other column is not searched below the instances where it was
// found first.
template <class Model>
xrchandle<ndValueDictOf<Model>> collectFamTableCellValues(const xrchandle<Model>& model,
                                                          const xstring& column);
// Adds the model's own value of the parameter to `values`. False when it has none, or the model has
// no name.
template <class Model>
bool addModelParameterValue(const xrchandle<Model>& model, const xstring& parameter,
                            const xrchandle<ndValueDictOf<Model>>& values);
// Returns the common names of the model and its instances, as texts. Never null.
template <class Model>
xrchandle<xstringdictionary> collectCommonNames(const xrchandle<Model>& model);
// Returns the parameters called `name` by component. In J03 and L01, these are common names of all
// components, but any other parameter only of bulk items.
template <class Model>
xrchandle<ndParameterDict<ndParameterOf<Model>>> collectComponentParameters(
    const xrchandle<Model>& model, const xstring& name);

struct ndBOMContents {
  ndBOMData data;
  // For each kind of parameter that was found in components: its name by component, as
  // removeComponentParameters takes it.
  std::vector<xrchandle<xstringdictionary>> components;
  double lengthToSI = 0;  // only for L01
};
// Reads all data of a model. False when there is none.
template <class Model>
bool extractBOMData(const xrchandle<Model>& model, ndBOMContents& found);

// The parameters that applyBOMParameters adds. Those that aren't to be added are null.
template <class Model>
struct ndBOMParameters {
  xrchandle<ND_Item_J03> column;  // column for common names in the family table
  xrchandle<ndValueDictOf<Model>> cells;
  xrchandle<ndParameterOf<Model>> commonName, quantityType, lengthToSI;  // parameters of the model
  xrchandle<ndParameterDict<ndParameterOf<Model>>> quantities, units, quantityTypes,
      componentNames;  // by component
};
xrchandle<ND_Item_J03> makeCommonNameItem();
// Creates the parameters that applyBOMParameters adds. False when there is nothing to add.
template <class Model>
bool prepareBOMParameters(const xrchandle<Model>& model, const ndBOMData& data,
                          const xrchandle<xstringdictionary>& componentNames, double lengthToSI,
                          ndBOMParameters<Model>& made);

// ---- Bulk items

bool isBulkItemDescriptor(const xrchandle<ND_ModelDescriptor_J03>& descriptor);
template <class Model>
bool isBulkItemModel(Model& model) {
  return isBulkItemDescriptor(model.getDescriptor());
}
