// Shape files (.ol) of version 4, for the oldest viewers: bodies with exact faces and edges and
// their triangles in full detail. The layout is described in tokens.h.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Writes the shape of a node, as text if the recipe requires it. Returns 0 on success. Returns -1
// if the node has no shape, or after it has reported an error.
int dvfOlWriteV4(dvfFile* file, dvfAssembly* node);
