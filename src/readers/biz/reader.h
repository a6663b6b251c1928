// Reads the shapes of scenes (.bgf) and their materials (.bmf), whose layout is told in
// writers/viz2/blocks.h.
#pragma once

struct dvfAssembly;
struct dvfFile;

// A geometry file becomes the node's shape. Its appearances are those of the structure file that have
// the same names, or of the material files that this process has read before. 0, or -1 after a
// report: then the node has no shape. A node that has one is refused.
int dbgfShapeRead(dvfFile* file, dvfAssembly* node, const char* path);
