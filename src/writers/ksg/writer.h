// Geometry files (.ksg): the triangles and lines of one node in full detail, without exact
// geometry. Their layout is described in records.h.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Writes the shape of a node to a file, in text form if the job's settings ask for that. Returns 0
// on success, or -1 after reporting an error. A node without a shape gets no file, which is a
// success, too.
int dvfKsgShapeWrite(dvfFile* file, dvfAssembly* node);
