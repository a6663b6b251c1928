// Triangle-group files (.gbf): the triangles of one node, grouped by appearance, for reviews.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Writes the node's shape. 0 when the file was written, or when there is no triangle and so no file;
// -1 when it failed: then it was reported, unless the node has no shape.
int dvfGbfShapeWrite(dvfFile* file, dvfAssembly* node);
