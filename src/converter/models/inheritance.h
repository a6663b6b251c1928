// Inheritance features insert other models into the converted one. The faces of an inherited model
// are ordinary faces of the converted model. Its annotations and datums are converted separately,
// one inherited model after the other, while `dtarnModel::variant` points to the inheritance.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

struct dtarnInheritance {
  // Inheritance of the model that contains `feature`; null at the top.
  const dtarnInheritance* enclosing;
  ZemFeature feature;    // feature of the enclosing model
  ZemMdl model;          // the inherited model
  double transform[16];  // from the inherited model into the converted one
};

// Remembers the model that an inheritance feature inserts into the current one, so that the pass
// dtarnModelConvertInherited converts it.
void dtarnFileRememberInheritance(dtarnFile* job, const ZemFeature* feature);
