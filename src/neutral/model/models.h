// Models: their keys, and models in another version of the schema.
//
//   const auto newer = convertModel<ND_Model_L05>(older);
//
// Each version is made from the one before it (J03, L01, L03, then L05 or P50), L05_PX, P50_P,
// L03_P and L03_D from their plain version, and J03 from L01; an older model passes through all
// versions between. Other ways back don't compile. What both versions have is shared; parameters,
// family tables and dependencies are converted where their types differ. Designated items don't
// pass from L03 to L05, nor dependencies to L05_PX and P50_P: set them on the result. A version key
// stays with the version it was given to. Null when a family table that is to be converted has no
// end.
#pragma once

#include "neutral/model/dependencies.h"
#include "neutral/model/family_table.h"

// ---- Keys

// "BOLT.PRT", for an instance "BOLT_M8<BOLT>.PRT". `name` takes the place of the type.
xstring makeModelKey(ND_ModelDescriptor_J03& descriptor, const xstring& name,
                     const xstring& instance);
// The model must be there, with a descriptor.
template <class Model>
xstring makeModelKey(const named_model_xrchandle<Model>& model, const xstring& instance = {}) {
  return makeModelKey(*model->getDescriptor(), model.name, instance);
}
// Of an instance, the name of its generic.
xstring getModelLibraryName(ND_ModelDescriptor_J03& descriptor);

// ---- Other versions

// By a pointer to each version, one to that which it is made from.
void* ndOlderModelOf(void*);
ND_Model_J03* ndOlderModelOf(ND_Model_L01*);
ND_Model_L01* ndOlderModelOf(ND_Model_L03*);
ND_Model_L03* ndOlderModelOf(ND_Model_L03_P*);
ND_Model_L03* ndOlderModelOf(ND_Model_L03_D*);
ND_Model_L03* ndOlderModelOf(ND_Model_L05*);
ND_Model_L03* ndOlderModelOf(ND_Model_P50*);
ND_Model_L05* ndOlderModelOf(ND_Model_L05_PX*);
ND_Model_P50* ndOlderModelOf(ND_Model_P50_P*);
template <class Model>
using ndOlderModel = std::remove_pointer_t<decltype(ndOlderModelOf(static_cast<Model*>(nullptr)))>;

// In one step.
template <class To, class From>
inline constexpr bool ndIsNextModel = std::is_base_of_v<To, From> ||
                                      std::is_base_of_v<ndOlderModel<To>, From> ||
                                      (std::is_same_v<To, ND_Model_J03> &&
                                       std::is_base_of_v<ND_Model_L01, From>);

template <class To, class From>
constexpr bool ndCanConvertModel() {
  if constexpr (ndIsNextModel<To, From> || std::is_void_v<ndOlderModel<To>>) {
    return ndIsNextModel<To, From>;
  } else {
    return ndCanConvertModel<ndOlderModel<To>, From>();
  }
}

template <class To, class From>
requires(ndCanConvertModel<To, From>()) xrchandle<typename To::Data> convertModel(
    const xrchandle<From>& model) {
  if constexpr (!ndIsNextModel<To, From>) {
    return convertModel<To>(convertModel<ndOlderModel<To>>(model));
  } else {
    const auto result = ndMakeFrom<To>(model);
    if (result.isNull()) return nullptr;
    constexpr bool isL01ToL03 =
        std::is_same_v<To, ND_Model_L03> && std::is_base_of_v<ND_Model_L01, From>;
    if constexpr (isL01ToL03) {
      if (isEndless(model->getFamTable())) return nullptr;
      result->setParameters(toParamSetK01(model->getParameters()));
      result->setFamTable(convertFamilyTableJ03ToL03(model->getFamTable()));
    }
    constexpr bool isNextVersion =
        std::is_same_v<To, ND_Model_J03> || std::is_same_v<To, ND_Model_L01> || isL01ToL03 ||
        std::is_same_v<To, ND_Model_L05> || std::is_same_v<To, ND_Model_P50>;
    if constexpr (isNextVersion) {
      using Dependencies = typename decltype(result->getDependencies())::element_type;
      result->setDependencies(convertModelDependencies<Dependencies>(model->getDependencies()));
      constexpr bool isSameVersion = std::is_base_of_v<To, From>;
      if constexpr (!isSameVersion && requires { result->getVerKey(); }) result->setVerKey(nullptr);
    }
    return result;
  }
}

// From J03 or L01.
template <class Model>
NamedModel_J03 copyNamedModelJ03(const named_model_xrchandle<Model>& model) {
  return {convertModel<ND_Model_J03>(model.model), model.name};
}

// For reading parameters and family tables of newer models through the older interface: without
// dependencies and, from L05, designated items. A J03 model made so is verified.
NamedModel_J03 convertNamedModelL03ToJ03(const NamedModel_L03& model);
NamedModel_L03 convertNamedModelL05ToL03(const NamedModel_L05& model);
