// Reads the shapes of scenes (.bgf) and their materials (.bmf). writers/viz2/blocks.h explains
// their layout.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Reads a geometry file as the node's shape. Its appearances are those with the same names in the
// structure file, or in material files that this process has read before. Returns 0, or -1 after it
// has reported an error; the node has no shape then. A node that already has a shape is refused.
int dbgfShapeRead(dvfFile* file, dvfAssembly* node, const char* path);
