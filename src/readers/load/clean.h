// Inside the library: removes what nobody needs from a shape that was read, and indexes its faces.
#pragma once

#include <vector>

struct dvfAssembly;
struct dvfFile;

// Returns the names of the layers that are hidden in the shape of `node`: those that the whole
// structure hides, then the node's own. The names are shared strings (dpgStringShare).
std::vector<const char*> dvfAssemblyGetHiddenLayers(const dvfFile* file, const dvfAssembly* node);

// Removes faces, curves and annotations that lie on hidden layers. An element on several layers is
// removed if all of them are hidden or, with `any`, if at least one is. If file->layerRule isn't 0,
// it decides instead of `any`: 1 means that all layers must be hidden, any other value that one is
// enough.
void dvfAssemblyRemoveHiddenLayerItems(dvfFile* file, dvfAssembly* node, bool any);

// Removes datum planes and surfaces that belong to no solid (quilts), unless the recipe asks for
// them.
void dvfAssemblyRemoveDatumFaces(dvfFile* file, dvfAssembly* node);

// Makes a new index of the node's faces by their ids (dvfAssemblyDetails::faceIds), if the options
// in `file` ask for it. If dvfFileInitSimple has created `file`, the index always exists, and its
// keys are only the numbers in the ids: "12" for "A12".
void dvfAssemblyIndexFaces(const dvfFile* file, dvfAssembly* node);
