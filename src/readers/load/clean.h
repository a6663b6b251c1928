// Inside the library: what a shape that was read doesn't need.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Faces, curves and annotations on hidden layers: those whose layers are all hidden or, with `any`,
// one of them.
void dvfAssemblyRemoveHiddenLayerItems(dvfFile* file, dvfAssembly* node, bool any);

// Datum planes and quilts that the recipe doesn't ask for.
void dvfAssemblyRemoveDatumFaces(dvfFile* file, dvfAssembly* node);
