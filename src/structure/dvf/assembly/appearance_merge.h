// After the appearances of one structure file went into the table of another: everything that still
// refers to the first table gets what stands for it in the second (dappAppearance.forward).
//
// Only pointers change. Run it before the first table is freed.
#pragma once

struct dappFile;
struct dotOctree;
struct dvfFile;
struct dvfShape;

// All trees of `file`: nodes, their overrides and their shapes.
void dvfFileRepointAppearances(dvfFile* file, const dvfFile* merged);

void dvfShapeRepointAppearances(dvfShape* shape, const dappFile* merged);
void dotOctreeRepointAppearances(dotOctree* octree, const dappFile* merged);
