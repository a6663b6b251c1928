// Writes triangle-group files (.gbf) for reviews: the triangles of one node, grouped by appearance.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Writes the shape of a node. Returns 0 on success. A shape without triangles gets no file, which
// is no error. Returns -1 if the node has no shape, or after it has reported an error.
int dvfGbfShapeWrite(dvfFile* file, dvfAssembly* node);
