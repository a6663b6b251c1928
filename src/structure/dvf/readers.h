// The table with the reader of shape files, which is an upper module: readers/load fills it when
// the plug-in starts. Until then everything that has to read back a shape fails with a message.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfFile;

struct dvfReaderTable {
  // dvfAssemblyLoadShape (readers/load/load.h): reads the node's shape from the file that the node
  // names. Returns 1 on success.
  int (*loadShape)(dvfFile* file, dvfAssembly* node, uint32_t options);
};

extern dvfReaderTable dvfReaders;
