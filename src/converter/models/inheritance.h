// Models that inheritance features bring into the converted one. Their faces are faces of that
// model; their annotations and datums are converted one inherited model after the other, with
// `dtarnModel::variant` set.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

struct dtarnInheritance {
  const dtarnInheritance* enclosing;  // of the model that holds the feature; null at the top
  ZemFeature feature;                 // in the enclosing model
  ZemMdl model;                       // the inherited one
  double transform[16];               // from there into the converted model
};

// Notes the model behind a feature of the current one, so that the pass dtarnModelConvertInherited
// converts it.
void dtarnFileRememberInheritance(dtarnFile* job, const ZemFeature* feature);
