// Reads the geometry files (.bgf) and material files (.bmf) that belong to scenes, one of the
// output formats. writers/viz2/blocks.h explains their layout.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Reads a geometry file as the shape of `node`. Its appearances are those with the same names in
// the structure file, or in material files that this process has read before. Returns 0, or -1
// after reporting an error; the node has no shape then. A node that already has a shape is refused.
int dbgfShapeRead(dvfFile* file, dvfAssembly* node, const char* path);
