// Joins structure files that describe parts of one product.
#pragma once

struct dvfFile;

// Moves everything that `other` defines into `base` and deletes it. What either of them only named
// becomes an instance of the definition that the other one has. Shapes of `other` should be written
// already: afterwards it takes a walk through the whole tree to find them.
void dvfFileMerge(dvfFile* base, dvfFile* other);

// After the last of them: until now instances of what `file` only named still name it. They all change
// in one walk, since a product may have tens of thousands of merged parts.
void dvfFileMergeEnd(dvfFile* file);

// The tables of appearances alone. `other` keeps its tree, which refers to those of `base` now.
void dvfFileMergeAppearances(dvfFile* base, dvfFile* other);

// Inside the library: each source record of `other` forwards to that of the same model in `base`,
// made when there is none.
void dvfFileForwardSources(dvfFile* base, dvfFile* other);
