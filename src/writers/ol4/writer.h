// Shape files (.ol) of version 4, for the oldest viewers: bodies with exact faces and edges and their
// triangles in full detail. Their layout: tokens.h.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Writes the node's shape, as text when the recipe says so. 0, or -1 when it failed: then it was
// reported, unless the node has no shape.
int dvfOlWriteV4(dvfFile* file, dvfAssembly* node);
