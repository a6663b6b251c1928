// Inside the library: sorts library nodes and definitions for writing, so that each comes before
// its instances.
#pragma once

struct dvfAssembly;
struct dvfFile;

// Sorts the library nodes of the file, which contain the definitions of models, and the definitions
// in them: each comes after those to which it refers. If two of them refer to each other, reports
// an error and removes such a reference.
void dvfFileOrderLibraries(dvfFile* file);

// Returns 1 if `node`, or a node below it, refers to a definition that isn't sorted in yet
// (DVF_ASSEMBLY_UNPLACED), else 0. If `remove` is true, the first such reference is removed.
// `owner` is the library node or definition that shall be sorted in next; a reference to `owner`
// itself is always removed after an error message.
int dvfFileTestAssemblyDependancy(const dvfAssembly* owner, dvfAssembly* node, bool remove);
