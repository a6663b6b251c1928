// Reads geometry files (.ksg). writers/ksg/records.h explains their layout.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Reads a geometry file as the shape of `node`: triangles and lines with their appearances and
// layers. Returns 0, or -1 after reporting an error; the node has no shape then. A node that
// already has a shape is refused.
int dksgShapeRead(dvfFile* file, dvfAssembly* node, const char* path);
