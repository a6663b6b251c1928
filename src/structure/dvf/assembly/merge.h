// Merges structure files that describe parts of one product.
#pragma once

struct dvfFile;

// Moves everything that `other` defines into `base` and deletes `other`. If one file only names a
// model that the other file defines, its instances of that model then refer to the definition; for
// those in `base` this happens in dvfFileMergeEnd. The shapes of `other` should be written already,
// because finding them later takes a walk through the whole tree.
void dvfFileMerge(dvfFile* base, dvfFile* other);

// Call it once after the last dvfFileMerge. Instances of models that `file` only named before then
// refer to the merged definitions. A single walk changes them all, since a product may have tens of
// thousands of merged parts.
void dvfFileMergeEnd(dvfFile* file);

// Merges only the tables of appearances. `other` keeps its tree, which then refers to the
// appearances of `base`.
void dvfFileMergeAppearances(dvfFile* base, dvfFile* other);

// Inside the library: sets the `forward` link of each source record in `other` to the record of the
// same model in `base`, which is created if there is none.
void dvfFileForwardSources(dvfFile* base, dvfFile* other);
