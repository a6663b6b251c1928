// Functions of higher layers that recipes, the settings of conversions, need. These layers set them
// when they start.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfStateItem;

enum drcpOrientation : int32_t {
  DRCP_ORIENTATION_STANDARD = 0,
  DRCP_ORIENTATION_MOCKUP = 1,
  DRCP_ORIENTATION_COLLABORATION = 2,
};

struct drcpHookTable {
  // Filled in by the driver: returns for which purpose the product is converted
  // (DRCP_ORIENTATION_...). Each purpose can have settings of its own.
  int32_t (*orientationGet)();

  // Functions that read and change a node of the assembly tree, the tree of the product's
  // components. The library that defines the tree fills them in.
  dvfAssembly* (*assemblyNext)(const dvfAssembly* node);  // the next sibling
  dvfAssembly* (*assemblyFirstChild)(const dvfAssembly* node);
  dvfAssembly* (*assemblyInstanceOf)(const dvfAssembly* node);
  const char* (*assemblyId)(const dvfAssembly* node);    // the attribute "!ksId"; may be null
  const char* (*assemblyName)(const dvfAssembly* node);  // may be null
  bool (*assemblyIsSubstitute)(const dvfAssembly* node);
  int32_t (*assemblyRefCount)(const dvfAssembly* node);
  void (*assemblyAddState)(dvfAssembly* node, dvfStateItem* item);
};
extern drcpHookTable drcpHooks;
