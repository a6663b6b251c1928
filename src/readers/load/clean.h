// Inside the library: removes what nobody needs from a shape that was read, and indexes its faces.
#pragma once

#include <vector>

struct dvfAssembly;
struct dvfFile;

// Returns the names of the layers that are hidden in the node's shape: those of the file, then the
// node's own. The names are shared strings.
std::vector<const char*> dvfAssemblyGetHiddenLayers(const dvfFile* file, const dvfAssembly* node);

// Removes faces, curves and annotations on hidden layers: those whose layers are all hidden or,
// with `any`, those with at least one hidden layer. The structure file's layerRule takes precedence
// over `any`.
void dvfAssemblyRemoveHiddenLayerItems(dvfFile* file, dvfAssembly* node, bool any);

// Removes datum planes and quilts that the recipe doesn't ask for.
void dvfAssemblyRemoveDatumFaces(dvfFile* file, dvfAssembly* node);

// Rebuilds dvfAssemblyDetails::faceIds when the file's options ask for it. After light loading, the
// keys are the numbers in the ids: "12" for "A12".
void dvfAssemblyIndexFaces(const dvfFile* file, dvfAssembly* node);
