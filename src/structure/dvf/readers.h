// The reader of shape files, which lies above the structure model. readers/load fills this table when
// the plug-in starts; until then what needs a shape that was written before fails with a message.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfFile;

struct dvfReaderTable {
  // dvfAssemblyLoadShape (readers/load/load.h): the node's shape out of the file that it names.
  int (*loadShape)(dvfFile* file, dvfAssembly* node, uint32_t options);
};

extern dvfReaderTable dvfReaders;
