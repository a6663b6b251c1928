// Reads geometry files (.ksg), whose layout is told in writers/ksg/records.h.
#pragma once

struct dvfAssembly;
struct dvfFile;

// The file's bodies become the node's shape: triangles and lines with their appearances and layers.
// 0, or -1 after a report: then the node has no shape. A node that has one is refused.
int dksgShapeRead(dvfFile* file, dvfAssembly* node, const char* path);
