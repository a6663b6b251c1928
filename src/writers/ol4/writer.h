// Shape files (.ol) of version 4, for the oldest viewers: bodies with exact faces and edges and
// their triangles in full detail. The layout is described in tokens.h.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Writes the shape of a node to a file, in text form if the job's settings ask for that. Returns 0
// on success. Returns -1 if the node has no shape, or after reporting an error.
int dvfOlWriteV4(dvfFile* file, dvfAssembly* node);
