// Internal to this folder: the models of a product-link description while they are created.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "host/interface/zem.h"

struct ddplComponent;
struct ddplParameter;
struct dtarnVariant;

// A component of the description and the model that is created for it.
struct dtarnVariantUse {
  ddplComponent* component;
  std::string displayName;  // such as "bolt_m6<bolt>"
  std::string fileName;     // such as "BOLT_M6.PRT"
  ZemMdl model = nullptr;
  int32_t type = 0;  // ZEM_MDL_...
  dtarnVariant* variant = nullptr;
  // Another use of the same model stands for this one: the head of the variant.
  bool isDuplicate = false;
  std::vector<const ddplParameter*> parameters;  // those that must be set
};

// A model and all components that use it. The first one is the head, whose description is applied
// to the model.
struct dtarnVariant {
  std::vector<dtarnVariantUse*> uses;
};

// ---- Parameters (variant_parameters.cpp)

// Fills `use->parameters` with those that the model lacks or that have another value there. Returns
// false after an error when the model's parameters can't be read.
bool dtarnDplComponentParametersList(dtarnVariantUse* use);

// Sets `use.parameters` in the model. Returns false after an error when one of them couldn't be
// set, because the product would be wrong then. The other ones are set nevertheless.
bool dtarnDplComponentParametersSet(const dtarnVariantUse& use);

// Removes the parameter "param_dummy", which authors add to make a model without parameters
// configurable. Returns false after it has reported an error.
bool dtarnDplDummyParameterRemove(const dtarnVariantUse& use);
