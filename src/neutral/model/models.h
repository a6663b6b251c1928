// Models: their keys, and conversion to other versions of the schema.
//
//   const auto newer = convertModel<ND_Model_L05>(older);
//
// Each version is made from the one before it (J03, L01, L03, then L05 or P50), L05_PX, P50_P,
// L03_P and L03_D from their plain version, and J03 from L01; an older model passes through all
// versions between. Other conversions to older versions don't compile. Attributes that both
// versions have are shared; parameters, family tables and dependencies are converted where their
// types differ. Designated items aren't passed from L03 to L05, nor dependencies to L05_PX and
// P50_P: set them on the result. A version key isn't passed to another version. Returns null when a
// family table that has to be converted is endless.
#pragma once

#include "neutral/model/dependencies.h"
#include "neutral/model/family_table.h"

// ---- Keys

// Returns a key such as "BOLT.PRT", or "BOLT_M8<BOLT>.PRT" for an instance. Unless `name` is null,
// it replaces the model's type at the end of the key.
xstring makeModelKey(ND_ModelDescriptor_J03& descriptor, const xstring& name,
                     const xstring& instance);
// The model has to exist and have a descriptor.
template <class Model>
xstring makeModelKey(const named_model_xrchandle<Model>& model, const xstring& instance = {}) {
  return makeModelKey(*model->getDescriptor(), model.name, instance);
}
// Returns the name of the model or, for an instance, that of its generic.
xstring getModelLibraryName(ND_ModelDescriptor_J03& descriptor);

// ---- Other versions

// Declares, by pointers to the types, from which version each version is made. The functions have
// no bodies.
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

// Whether a model can be converted in a single step.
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

// `model` is of the version J03 or L01.
template <class Model>
NamedModel_J03 copyNamedModelJ03(const named_model_xrchandle<Model>& model) {
  return {convertModel<ND_Model_J03>(model.model), model.name};
}

// Convert a newer model, so that its parameters and family table can be read through the older
// interface. Dependencies are left out and, from L05, designated items. A J03 model that is made in
// this way is marked as verified.
NamedModel_J03 convertNamedModelL03ToJ03(const NamedModel_L03& model);
NamedModel_L03 convertNamedModelL05ToL03(const NamedModel_L05& model);
