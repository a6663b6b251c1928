// Shape files (.ol): each contains the geometry of one node of the product structure.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Writes the shape of a node. Returns 0 on success. Returns -1 if the node has no shape, or after
// it has reported an error; no file is left then. The modes 1 to 7 correspond to the functions
// below, in their order.
int dvfOlWrite(dvfFile* file, dvfAssembly* node, int mode);

int dvfOlWriteV6(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV7(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV7a(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV7b(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV8(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV9(dvfFile* file, dvfAssembly* node);

// Writes a file of its own (.kst) with the positions only, in a version that the recipe's viewer
// can read.
int dvfOlWriteThumbnail(dvfFile* file, dvfAssembly* node);
