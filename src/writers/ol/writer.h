// Shape files (.ol): each contains the geometry of one node of the product structure.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Writes the shape of a node to a file. Returns 0 on success. Returns -1 if the node has no shape,
// or after reporting an error; no file is left then. `mode` chooses the version of the file: 1 to 6
// stand for the versions 6, 7, 7a, 7b, 8 and 9. With 7, a smaller file is written, as
// dvfOlWriteThumbnail does.
int dvfOlWrite(dvfFile* file, dvfAssembly* node, int mode);

int dvfOlWriteV6(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV7(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV7a(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV7b(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV8(dvfFile* file, dvfAssembly* node);
int dvfOlWriteV9(dvfFile* file, dvfAssembly* node);

// Writes a separate, smaller file (.kst), in which vertices have only positions. Its version is one
// that the user's viewer can read, according to the job's settings. Returns 0 on success, otherwise
// -1, like dvfOlWrite.
int dvfOlWriteThumbnail(dvfFile* file, dvfAssembly* node);
