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
// `lengthToSI` brings an L01 model from metres to its own unit: 1 leaves it, 0 takes all places away. Later
// versions keep it as a parameter, beside other data: 0 for none. J03 has no use for it.
template <class Model>
xrchandle<Model> applyBOMParameters(const xrchandle<Model>& model, const ndBOMData& data,
                                    const xrchandle<xstringdictionary>& componentNames,
                                    double lengthToSI);

// J01 has common names of components only.
xrchandle<ND_Model_J01> stripComponentCommonNamesJ01(const xrchandle<ND_Model_J01>& model);
xrchandle<ND_Model_J01> applyComponentCommonNamesJ01(
    const xrchandle<ND_Model_J01>& model, const xrchandle<xstringdictionary>& componentNames);

bool isBulkItemDescriptor(const xrchandle<ND_ModelDescriptor_J03>& descriptor);
template <class Model>
bool isBulkItemModel(Model& model) {
  return isBulkItemDescriptor(model.getDescriptor());
}
