// Data for the bill of material, which hosts keep in parameters of models and their components: reading
// it, taking it out of a model, and putting it in. In J03 and L01 only bulk items have quantities.
//
// The model that is given stays as it is. The answer is an overlay of it, or the model itself when there
// was nothing to do or its family table is endless.
#pragma once

#include "neutral/model/edit/j01.h"
#include "neutral/model/edit/models.h"

struct ndBOMData {
  xrchandle<xstringdictionary> commonNames;    // by name of the instance or model
  xstring quantityType;                        // of the model; null for none
  xrchandle<xstringdictionary> quantityTypes;  // these by component (see dependencies.h)
  xrchandle<xrealdictionary> quantities;
  xrchandle<xstringdictionary> units;
};

// Models of J03, L01, L03, L05 and P50. `data` may be null, and so may `lengthToSI`, which only L01
// writes: the metres in the model's unit, 0 when it doesn't say. Whoever asks for them gets the model in
// metres.
template <class Model>
xrchandle<Model> stripBOMParameters(const xrchandle<Model>& model, ndBOMData* data = nullptr,
                                    double* lengthToSI = nullptr);

// `componentNames` has common names by the full names of the components' models: "BOLT<FAMILY>.PRT".
//
// `lengthToSI` brings an L01 model from metres to its own unit: 1 leaves it, 0 takes all places
// away. Later versions keep it as a parameter, beside other data: 0 for none. J03 ignores it.
template <class Model>
xrchandle<Model> applyBOMParameters(const xrchandle<Model>& model, const ndBOMData& data,
                                    const xrchandle<xstringdictionary>& componentNames,
                                    double lengthToSI);

// J01 has common names of components only.
xrchandle<ND_Model_J01> stripComponentCommonNamesJ01(const xrchandle<ND_Model_J01>& model);
xrchandle<ND_Model_J01> applyComponentCommonNamesJ01(
    const xrchandle<ND_Model_J01>& model, const xrchandle<xstringdictionary>& componentNames);

// ---- The parameters that carry the data, in dictionaries
//
// Null when there is nothing to go through: no list of components, or a dictionary that never held
// anything.

template <class Model>
using ndParameterOf = std::conditional_t<
    std::is_same_v<Model, ND_Model_J01>, ND_Parameter_J01,
    std::conditional_t<ndHasJ03Parameters<Model>, ND_Parameter_J03, ND_Parameter_K01>>;
template <class Parameter>
using ndParameterDict = std::conditional_t<std::is_same_v<Parameter, ND_Parameter_J01>,
                                           ND_ParameterDict, xtcdictionary<xrchandle<Parameter>>>;
using ndParamSetDict = xtcdictionary<xrchandle<ND_ParamSet_K01>>;

// A new parameter called `name` for each value, by the same keys.
xrchandle<ndParameterDict<ND_Parameter_J03>> makeRealParameterDictJ03(
    const xstring& name, const xrchandle<xrealdictionary>& values);
xrchandle<ndParameterDict<ND_Parameter_K01>> makeRealParameterDictK01(
    const xstring& name, const xrchandle<xrealdictionary>& values);
xrchandle<ndParameterDict<ND_Parameter_J03>> makeStringParameterDictJ03(
    const xstring& name, const xrchandle<xstringdictionary>& values);
xrchandle<ndParameterDict<ND_Parameter_K01>> makeStringParameterDictK01(
    const xstring& name, const xrchandle<xstringdictionary>& values);

// The way back, for those that have a value of that kind. `names` gets the names of these parameters.
template <class Parameters>
xrchandle<xrealdictionary> splitRealParameters(const xrchandle<Parameters>& parameters,
                                               const xrchandle<xstringdictionary>& names);
template <class Parameters>
xrchandle<xstringdictionary> splitStringParameters(const xrchandle<Parameters>& parameters,
                                                   const xrchandle<xstringdictionary>& names);

// By component, for L03, L05 and P50.
template <class Model>
xrchandle<ndParamSetDict> getComponentParamSets(const xrchandle<Model>& model);
// By component, for J01 and the models above: new common names from those by the full names of models.
template <class Model>
xrchandle<ndParameterDict<ndParameterOf<Model>>> makeComponentCommonNames(
    const xrchandle<Model>& model, const xrchandle<xstringdictionary>& names);
// The name of that parameter for each component that has it; null when none has.
xrchandle<xstringdictionary> getComponentsWithCommonNameJ01(const xrchandle<ND_Model_J01>& model);

// ---- The steps of reading and putting in, for all models but those of J01

template <class Model>
using ndValueDictOf =
    std::conditional_t<ndHasJ03Parameters<Model>, ND_ValueDict_J03, ND_ValueDict_K01>;

// The cells of a column by the names of instances; null when there is no such column. An instance that
// declares it without a cell has a null value. The common name is collected from the whole table, any other
// column only as far down as it was found first.
template <class Model>
xrchandle<ndValueDictOf<Model>> collectFamTableCellValues(const xrchandle<Model>& model,
                                                          const xstring& column);
// Puts the model's own value beside them. False when it has none, or no name.
template <class Model>
bool addModelParameterValue(const xrchandle<Model>& model, const xstring& parameter,
                            const xrchandle<ndValueDictOf<Model>>& values);
// Both for the common name, as texts; never null.
template <class Model>
xrchandle<xstringdictionary> collectCommonNames(const xrchandle<Model>& model);
// By component. J03 and L01: common names of all components, anything else of bulk items.
template <class Model>
xrchandle<ndParameterDict<ndParameterOf<Model>>> collectComponentParameters(
    const xrchandle<Model>& model, const xstring& name);

struct ndBOMContents {
  ndBOMData data;
  // For each kind of parameter that components have: its name by component, for
  // removeComponentParameters.
  std::vector<xrchandle<xstringdictionary>> components;
  double lengthToSI = 0;  // L01
};
// False when there is nothing.
template <class Model>
bool extractBOMData(const xrchandle<Model>& model, ndBOMContents& found);

// What isn't to be added is null.
template <class Model>
struct ndBOMParameters {
  xrchandle<ND_Item_J03> column;  // of the family table, for common names
  xrchandle<ndValueDictOf<Model>> cells;
  xrchandle<ndParameterOf<Model>> commonName, quantityType, lengthToSI;  // of the model
  xrchandle<ndParameterDict<ndParameterOf<Model>>> quantities, units, quantityTypes,
      componentNames;  // by component
};
xrchandle<ND_Item_J03> makeCommonNameItem();
// As applyBOMParameters. False when there is nothing to add.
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
