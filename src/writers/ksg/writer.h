// Geometry files (.ksg): the triangles and lines of one node in full detail, without exact
// geometry. Their layout is described in records.h.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Writes the shape of a node, as text if the recipe requires it. Returns 0 on success, -1 after it
// has reported an error. A node without a shape gets no file, which is no error.
int dvfKsgShapeWrite(dvfFile* file, dvfAssembly* node);
