// Inside the products: the models of a description while they are made.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "host/interface/zem.h"

struct ddplComponent;
struct ddplParameter;
struct dtarnVariant;

// One component of the description.
struct dtarnVariantUse {
  ddplComponent* component;
  std::string displayName;  // "bolt_m6<bolt>"
  std::string fileName;     // "BOLT_M6.PRT"
  ZemMdl model = nullptr;
  int32_t type = 0;  // ZEM_MDL_...
  dtarnVariant* variant = nullptr;
  bool isDuplicate = false;  // does nothing for itself: the head of its variant does
  std::vector<const ddplParameter*> parameters;  // that the model doesn't have yet, or otherwise
};

// A model with the components that use it, the head first.
struct dtarnVariant {
  std::vector<dtarnVariantUse*> uses;
};

// ---- Parameters (variant_parameters.cpp)

// Finds out which ones have to be set. False when the model doesn't tell its own (reported).
bool dtarnDplComponentParametersList(dtarnVariantUse* use);

// False when one of them can't be set (reported): the product would be another one. The rest is set.
bool dtarnDplComponentParametersSet(const dtarnVariantUse& use);

// Removes "param_dummy", by which authors make a model that has no parameters of its own configurable.
bool dtarnDplDummyParameterRemove(const dtarnVariantUse& use);
