// Inside the library: the order in which library nodes and definitions are written. Whatever is
// instantiated comes first.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Circles are reported and cut open.
void dvfFileOrderLibraries(dvfFile* file);

// 1 when something below `node` is an instance of a node that isn't placed yet. With `remove` that
// link is cut.
int dvfFileTestAssemblyDependancy(const dvfAssembly* owner, dvfAssembly* node, bool remove);
