// Merges structure files that describe parts of one product.
#pragma once

struct dvfFile;

// Moves all nodes of `other` into `base` and deletes `other`. One file may refer to a model that
// only the other file defines. Components in `other` that do this are made instances of the
// definition now, those in `base` by dvfFileMergeEnd. The shapes of `other` should be written
// already, because finding them later takes a walk through the whole product.
void dvfFileMerge(dvfFile* base, dvfFile* other);

// Call it once after the last dvfFileMerge. Components whose models were defined in another file
// become instances of the merged definitions. This is done for all merged files at once, since a
// product may have tens of thousands of them.
void dvfFileMergeEnd(dvfFile* file);

// Merges only the appearances of both files. `other` keeps its nodes, which then refer to the
// appearances of `base`.
void dvfFileMergeAppearances(dvfFile* base, dvfFile* other);

// Only for code in structure/dvf. A structure file has a source record for each model or texture
// that it uses. For each record of `other`, searches `base` for that of the same model and stores
// it in `forward`. Creates the record in `base` if there is none.
void dvfFileForwardSources(dvfFile* base, dvfFile* other);
