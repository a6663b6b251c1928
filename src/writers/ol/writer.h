// Shape files (.ol): the geometry of one node of the product structure.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Each writes the node's shape in one version of the format. 0 when the file was written, -1 when
// not: then it was reported, unless the node has no shape, and no file is left.
int dvfOlWriteV6(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV7(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV7a(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV7b(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV8(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV9(dvfFile* file, dvfAssembly* node);
