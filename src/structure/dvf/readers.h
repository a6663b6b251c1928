// Lets the structure library call the reader of shape files, though the reader depends on this
// library. readers/load sets the function when the plug-in starts. Until then, everything that has
// to read back a shape fails with a message.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfFile;

struct dvfReaderTable {
  // Reads the shape of a node from the file `shapeFileName` of the node (dvfAssemblyLoadShape in
  // readers/load/load.h). Returns 1 on success, else 0.
  int (*loadShape)(dvfFile* file, dvfAssembly* node, uint32_t options);
};

extern dvfReaderTable dvfReaders;
