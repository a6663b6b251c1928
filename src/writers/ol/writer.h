// Shape files (.ol): the geometry of one node of the product structure.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Writes the node's shape. 0 when the file was written, -1 when not: then it was reported, unless
// the node has no shape, and no file is left. Modes 1 to 7 are those of the functions below, in
// their order.
int dvfOlWrite(dvfFile* file, dvfAssembly* node, int mode);

int dvfOlWriteV6(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV7(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV7a(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV7b(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV8(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV9(dvfFile* file, dvfAssembly* node);

// Positions only, in a file of its own (.kst) that the recipe's viewer can read.
int dvfOlWriteThumbnail(dvfFile* file, dvfAssembly* node);
