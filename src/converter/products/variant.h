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

// A component in a product-link description, the file that says what to make of each component, and
// the model that is created for it.
struct dtarnVariantUse {
  ddplComponent* component;
  std::string displayName;  // such as "bolt_m6<bolt>"
  std::string fileName;     // such as "BOLT_M6.PRT"
  ZemMdl model = nullptr;
  int32_t type = 0;  // ZEM_MDL_...
  dtarnVariant* variant = nullptr;
  // Several components can use the same model. Its name and parameters are then taken from one of
  // them, and the others are duplicates. If all of them are left out of the product, all are
  // duplicates, and the model isn't changed.
  bool isDuplicate = false;
  std::vector<const ddplParameter*> parameters;  // those that must be set
};

// A model that is created for a product-link description, as the list of all components that use
// it. The first component is the head: what the description says about it is applied to the model,
// unless it is a duplicate.
struct dtarnVariant {
  std::vector<dtarnVariantUse*> uses;
};

// ---- Parameters (variant_parameters.cpp)

// The product-link description, a file that says how to change models, can give a component other
// parameters. Compares them with those of the model. Lists in `use->parameters` which of them must
// be set, because the model lacks them or has another value for them. Returns false after an error
// when the model's parameters can't be read.
bool dtarnDplComponentParametersList(dtarnVariantUse* use);

// Sets the parameters in `use.parameters` in the model. If one of them can't be set, the others are
// set nevertheless, but the result is false after an error, because the product would be wrong.
bool dtarnDplComponentParametersSet(const dtarnVariantUse& use);

// Removes the parameter "param_dummy", which authors add to make a model without parameters
// configurable. Returns false after it has reported an error.
bool dtarnDplDummyParameterRemove(const dtarnVariantUse& use);
