// When the appearances of one structure file have been merged into the table of another, these
// functions replace all references to the first table by references to the second
// (dappAppearance.forward).
//
// Only pointers change. Call them before the first table is freed.
#pragma once

struct dappFile;
struct dotOctree;
struct dvfFile;
struct dvfShape;

// Updates all trees of `file`: nodes, their overrides and their shapes. `merged` is the file that
// owns the merged table.
void dvfFileRepointAppearances(dvfFile* file, const dvfFile* merged);

void dvfShapeRepointAppearances(dvfShape* shape, const dappFile* merged);
void dotOctreeRepointAppearances(dotOctree* octree, const dappFile* merged);
