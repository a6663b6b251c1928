// Writes triangle-group files (.gbf) for reviews: the triangles of one node, grouped by appearance.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Writes the triangles of a node's shape to a file. Returns 0 on success. A shape without triangles
// gets no file, which is a success, too. Returns -1 if the node has no shape, or after reporting an
// error.
int dvfGbfShapeWrite(dvfFile* file, dvfAssembly* node);
