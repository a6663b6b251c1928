// Inside the library: a shape that was read loses what nobody needs, and its faces get an index.
#pragma once

#include <vector>

struct dvfAssembly;
struct dvfFile;

// The names of the layers that are hidden in the node's shape: those of the file, then the node's own.
// They are shared strings.
std::vector<const char*> dvfAssemblyGetHiddenLayers(const dvfFile* file, const dvfAssembly* node);

// Faces, curves and annotations on hidden layers: those whose layers are all hidden or, with `any`,
// one of them. The structure file's layerRule goes before `any`.
void dvfAssemblyRemoveHiddenLayerItems(dvfFile* file, dvfAssembly* node, bool any);

// Datum planes and quilts that the recipe doesn't ask for.
void dvfAssemblyRemoveDatumFaces(dvfFile* file, dvfAssembly* node);

// Fills dvfAssemblyDetails::faceIds anew when the file's options ask for it. After light loading the
// keys are the numbers in the ids: "12" for "A12".
void dvfAssemblyIndexFaces(const dvfFile* file, dvfAssembly* node);
