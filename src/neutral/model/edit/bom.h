// Data for the bill of material, which hosts store in parameters of models and their components. It
// can be read, removed from a model, and added to one. In models of the versions J03 and L01, only
// bulk items (such as glue or paint) have quantities. Only programs outside the repository use this
// header.
//
// The given model is never changed. The result is an overlay of it or, if it is a model of version
// K01 with designated items, a new one. It is the model itself when there was nothing to do or its
// family table is endless (an instance is below itself).
#pragma once

#include "neutral/model/edit/j01.h"
#include "neutral/model/edit/models.h"

struct ndBOMData {
  xrchandle<xstringdictionary> commonNames;  // by name of the instance or model
  xstring quantityType;                      // quantity type of the model; null for none
  // In the three dictionaries below, the keys are the ids of the model's components, as texts
  // (componentKey in dependencies.h).
  xrchandle<xstringdictionary> quantityTypes;
  xrchandle<xrealdictionary> quantities;
  xrchandle<xstringdictionary> units;
};

// Removes the data for the bill of material from a model of version J03, L01, L03, L05 or P50, and
// returns the changed model. `data`, unless it is null, receives the data. `lengthToSI` only
// matters for version L01. When it isn't null, it receives the length of the model's unit in
// metres, or 0 when the model doesn't say, and the returned model is converted to metres.
template <class Model>
xrchandle<Model> stripBOMParameters(const xrchandle<Model>& model, ndBOMData* data = nullptr,
                                    double* lengthToSI = nullptr);

// Adds the data for the bill of material to a model, and returns the changed model.
// `componentNames` has the common names of components; the keys are the full names of their models,
// such as "BOLT<FAMILY>.PRT".
//
// `lengthToSI` is the length of the model's unit in metres. A model of version L01 is converted
// from metres to this unit; if `lengthToSI` is 0, its placements are removed instead. In a model of
// a later version, `lengthToSI` is only stored as a parameter, and only if it isn't 0 and other
// data are added, too. For version J03 it is ignored.
template <class Model>
xrchandle<Model> applyBOMParameters(const xrchandle<Model>& model, const ndBOMData& data,
                                    const xrchandle<xstringdictionary>& componentNames,
                                    double lengthToSI);

// stripComponentCommonNamesJ01 removes the common names of components (their names in the bill of
// material) from a model of version J01, and applyComponentCommonNamesJ01 adds them. Such a model
// has no common name of its own.
xrchandle<ND_Model_J01> stripComponentCommonNamesJ01(const xrchandle<ND_Model_J01>& model);
xrchandle<ND_Model_J01> applyComponentCommonNamesJ01(
    const xrchandle<ND_Model_J01>& model, const xrchandle<xstringdictionary>& componentNames);

// ---- The parameters that carry the data, in dictionaries
//
// The functions below return and take dictionaries of parameters. They return null when the model
// has no list of components, or when the given dictionary has never had an entry.

template <class Model>
using ndParameterOf = std::conditional_t<
    std::is_same_v<Model, ND_Model_J01>, ND_Parameter_J01,
    std::conditional_t<ndHasJ03Parameters<Model>, ND_Parameter_J03, ND_Parameter_K01>>;
template <class Parameter>
using ndParameterDict = std::conditional_t<std::is_same_v<Parameter, ND_Parameter_J01>,
                                           ND_ParameterDict, xtcdictionary<xrchandle<Parameter>>>;
using ndParamSetDict = xtcdictionary<xrchandle<ND_ParamSet_K01>>;

// Create a parameter called `name` for each value in a dictionary. The result has the same keys.
xrchandle<ndParameterDict<ND_Parameter_J03>> makeRealParameterDictJ03(
    const xstring& name, const xrchandle<xrealdictionary>& values);
xrchandle<ndParameterDict<ND_Parameter_K01>> makeRealParameterDictK01(
    const xstring& name, const xrchandle<xrealdictionary>& values);
xrchandle<ndParameterDict<ND_Parameter_J03>> makeStringParameterDictJ03(
    const xstring& name, const xrchandle<xstringdictionary>& values);
xrchandle<ndParameterDict<ND_Parameter_K01>> makeStringParameterDictK01(
    const xstring& name, const xrchandle<xstringdictionary>& values);

// Return the values of those parameters in a dictionary that have a real number or a text as value,
// with the same keys. `names` receives the names of these parameters.
template <class Parameters>
xrchandle<xrealdictionary> splitRealParameters(const xrchandle<Parameters>& parameters,
                                               const xrchandle<xstringdictionary>& names);
template <class Parameters>
xrchandle<xstringdictionary> splitStringParameters(const xrchandle<Parameters>& parameters,
                                                   const xrchandle<xstringdictionary>& names);

// Returns the sets of parameters of all components; the keys are the components' ids. For models of
// the versions L03, L05 and P50.
template <class Model>
xrchandle<ndParamSetDict> getComponentParamSets(const xrchandle<Model>& model);
// Creates a parameter for each component of a model, with the component's common name (its name in
// the bill of material) as value. `names` has the common names; its keys are the full names of the
// components' models. In the result, the keys are the components' ids. For models of all versions
// that this file supports.
template <class Model>
xrchandle<ndParameterDict<ndParameterOf<Model>>> makeComponentCommonNames(
    const xrchandle<Model>& model, const xrchandle<xstringdictionary>& names);
// A component's common name is the name that it has in the bill of material, and is stored in a
// parameter. Returns the name of this parameter for each component that has one; the keys are the
// components' ids. Returns null when no component has a common name.
xrchandle<xstringdictionary> getComponentsWithCommonNameJ01(const xrchandle<ND_Model_J01>& model);

// ---- The steps of reading and putting in, for all models but those of J01

template <class Model>
using ndValueDictOf =
    std::conditional_t<ndHasJ03Parameters<Model>, ND_ValueDict_J03, ND_ValueDict_K01>;

// The family table of a model describes its variants, the instances. Returns the cells of one
// column, with the instances' names as keys, or null when there is no such column. An instance that
// declares the column without having a cell has a null value.
//
// The column with the common name is collected from the whole table. For any other column, the tree
// of instances is searched depth-first; after the first instance with this column, further
// instances are read, but not those below them.
template <class Model>
xrchandle<ndValueDictOf<Model>> collectFamTableCellValues(const xrchandle<Model>& model,
                                                          const xstring& column);
// Adds the model's own value of the parameter `parameter` to `values`, under the model's name.
// Returns false when the model has no such value or no name.
template <class Model>
bool addModelParameterValue(const xrchandle<Model>& model, const xstring& parameter,
                            const xrchandle<ndValueDictOf<Model>>& values);
// Returns the common names (names in the bill of material) of the model and of the instances in its
// family table. The keys are the names of the model and the instances. Never returns null.
template <class Model>
xrchandle<xstringdictionary> collectCommonNames(const xrchandle<Model>& model);
// Returns the parameters called `name` of the model's components; the keys are the components' ids.
// In models of the versions J03 and L01, other parameters than the common name are only returned
// for bulk items (such as glue or paint).
template <class Model>
xrchandle<ndParameterDict<ndParameterOf<Model>>> collectComponentParameters(
    const xrchandle<Model>& model, const xstring& name);

struct ndBOMContents {
  ndBOMData data;
  // For each type of parameter that was found in components: a dictionary of the parameters' names,
  // with the components' ids as keys. removeComponentParameters takes these.
  std::vector<xrchandle<xstringdictionary>> components;
  double lengthToSI = 0;  // only for L01
};
// Reads all data for the bill of material from a model. Returns false when there is none.
template <class Model>
bool extractBOMData(const xrchandle<Model>& model, ndBOMContents& found);

// The parameters that applyBOMParameters adds to a model. A parameter that isn't added is null.
template <class Model>
struct ndBOMParameters {
  xrchandle<ND_Item_J03> column;  // column for common names in the family table
  xrchandle<ndValueDictOf<Model>> cells;
  xrchandle<ndParameterOf<Model>> commonName, quantityType, lengthToSI;  // parameters of the model
  xrchandle<ndParameterDict<ndParameterOf<Model>>> quantities, units, quantityTypes,
      componentNames;  // by component
};
xrchandle<ND_Item_J03> makeCommonNameItem();
// Creates the parameters that applyBOMParameters adds to a model. Returns false when there is
// nothing to add.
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
