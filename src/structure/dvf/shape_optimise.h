// What happens to a shape between its last triangle and its writer.
#pragma once

struct dotLodSet;
struct dvfAssembly;
struct dvfFile;

// Drops what the recipe doesn't want, tessellates and prepares the meshes, and fills the node's
// bounding box. A shape with nothing left is freed: test node->shape afterwards. 0, or -1 when the
// recipe asks for something that can't be done (reported).
int dvfShapeOptimise(dvfFile* file, dvfAssembly* node);

// Makes the levels of detail, or without a profile only builds strips, fans and polylines, without
// which writers would write no mesh. 0 or -1.
int dvfAssemblyGenerateLods(dvfFile* file, dvfAssembly* node);

// Faces and curve arrays back in the order in which they were added. Once for a node.
void dvfAssemblyRestoreOrder(dvfAssembly* node);

// Drops groups without content and levels without groups. A set with nothing left is deleted and
// `set` cleared. True when there is none (any more).
bool dvfLodSetPruneEmpty(dotLodSet** set);
