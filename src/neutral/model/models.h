// Models: their keys, and conversion to other versions of the schema.
//
//   const auto newer = convertModel<ND_Model_L05>(older);
//
// Each version is made from the one before it (J03, L01, L03, then L05 or P50), L05_PX, P50_P,
// L03_P and L03_D from their plain version, and J03 from L01; an older model passes through all
// versions between. Other conversions to older versions don't compile. Attributes that both
// versions have are shared; parameters, family tables and dependencies are converted where their
// types differ. Designated items (parts of a model to which the user gave names) aren't passed from
// L03 to L05, nor dependencies to L05_PX and P50_P: set them on the result. A version key isn't
// passed to another version. Returns null when a family table that has to be converted is endless.
#pragma once

#include "neutral/model/dependencies.h"
#include "neutral/model/family_table.h"

// ---- Keys

// Returns the key of a model, such as "BOLT.PRT", or "BOLT_M8<BOLT>.PRT" for the instance BOLT_M8.
// The last part is the model's type or, unless `name` is null, `name`.
xstring makeModelKey(ND_ModelDescriptor_J03& descriptor, const xstring& name,
                     const xstring& instance);
// Returns the key of a model, such as "BOLT.PRT", or that of one of its instances, such as
// "BOLT_M8<BOLT>.PRT". The model must not be null and must have a descriptor.
template <class Model>
xstring makeModelKey(const named_model_xrchandle<Model>& model, const xstring& instance = {}) {
  return makeModelKey(*model->getDescriptor(), model.name, instance);
}
// Returns the name of the model. For an instance in a family table, returns that of its generic,
// the model from which it is derived.
xstring getModelLibraryName(ND_ModelDescriptor_J03& descriptor);

// ---- Other versions

// Declares from which older version each version of a model is converted: the parameter is the
// newer type, the result the older one. These functions are never called and have no bodies.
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

// True when a model can be converted from one version to the other in a single step.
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

// Converts a model of version J03 or L01 to a new J03 model with the same name.
template <class Model>
NamedModel_J03 copyNamedModelJ03(const named_model_xrchandle<Model>& model) {
  return {convertModel<ND_Model_J03>(model.model), model.name};
}

// Convert a newer model to an older version, so that its parameters and family table can be read
// through the older interface. Dependencies are left out and, from L05, also designated items
// (parts of a model to which the user gave names). In a resulting J03 model the attribute Verified
// is true.
NamedModel_J03 convertNamedModelL03ToJ03(const NamedModel_L03& model);
NamedModel_L03 convertNamedModelL05ToL03(const NamedModel_L05& model);
