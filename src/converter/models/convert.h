// Converts parts and assemblies: reads a model of the host and fills a structure node and its
// shape.
//
//   convert.h   converts one model: units, names, appearance, then the passes
//   passes.inc  lists all passes, in their order
//   assembly.h  components of an assembly
//   face.h      faces of a part
//   feature.h   the feature and the layers to which the current geometry belongs
//   layer.h     layers, and the detail options of annotations
//   model.h     the record of a model while it is converted
#pragma once

struct dtarnFile;
struct dtarnModel;

// Converts the job's current model into its structure node. For an assembly, the function is called
// again for each component. Returns 1 on success, also for a model that is left out on purpose, and
// 0 on failure.
int dtarnModelConvert(dtarnFile* job);

// Makes the host show the components of an exploded assembly in their normal places. Does nothing
// for other models. Warns if the host fails and still shows the assembly exploded.
void dtarnModelUnexplode(const dtarnModel* model);
