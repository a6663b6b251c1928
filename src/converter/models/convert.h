// Parts and assemblies: host model in, structure node and shape out.
//
//   convert.h   one model: units, identity, look, then the passes over it
//   passes.inc  all passes, in their order
//   assembly.h  the components of an assembly
//   face.h      its faces
//   feature.h   which feature and which layers the current geometry belongs to
//   layer.h     layers, and the detail options of annotations
//   model.h     what is known of a model while it is converted
#pragma once

struct dtarnFile;

// Converts the job's current model into its structure node, one level: the walk calls it again for
// the components. 1 on success, also for a model that is left out; 0 on failure.
int dtarnModelConvert(dtarnFile* job);
