// Inheritance features insert other models into the converted one. The faces of an inherited model
// are ordinary faces of the converted model. Its annotations and datums are converted separately,
// one inherited model after the other, while `dtarnModel::variant` points to the inheritance.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

struct dtarnInheritance {
  // `feature` inserts `model` into another model. If that one was itself inserted into a third
  // model, `enclosing` describes how. It is null if `feature` belongs to the model that is being
  // converted.
  const dtarnInheritance* enclosing;
  ZemFeature feature;    // feature of the enclosing model
  ZemMdl model;          // the inherited model
  double transform[16];  // from the inherited model into the converted one
};

// An inheritance feature inserts another model into the current one. Remembers this model, so that
// dtarnModelConvertInherited can convert it later.
void dtarnFileRememberInheritance(dtarnFile* job, const ZemFeature* feature);
