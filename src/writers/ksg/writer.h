// Geometry files (.ksg): the triangles and lines of one node in full detail, without exact geometry.
// Their layout: records.h.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Writes the node's shape, as text when the recipe says so. 0, also for a node without a shape, which
// gets no file; -1 after a report.
int dvfKsgShapeWrite(dvfFile* file, dvfAssembly* node);
