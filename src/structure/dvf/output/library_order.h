// Inside the library: sorts library nodes and definitions for writing, so that each comes before
// its instances.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Circular references are reported and removed.
void dvfFileOrderLibraries(dvfFile* file);

// Returns 1 if `node`, or a node below it, is an instance of something that isn't placed yet
// (DVF_ASSEMBLY_UNPLACED). With `remove`, that node then stops being an instance. `owner` is the
// library or definition that is to be placed.
int dvfFileTestAssemblyDependancy(const dvfAssembly* owner, dvfAssembly* node, bool remove);
