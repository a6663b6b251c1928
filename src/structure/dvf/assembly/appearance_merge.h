// When the appearances of one structure file were merged into the table of another, nodes and
// shapes still refer to the first table. These functions make them refer to the equal appearances
// in the second one (dappAppearance.forward).
//
// Call them before the first table is freed.
#pragma once

struct dappFile;
struct dotOctree;
struct dvfFile;
struct dvfShape;

// Call it after two structure files were merged. The nodes in `file` and their shapes may still
// refer to appearances in the table of `merged`. Makes them refer to the equal ones in the table of
// the other file (dappAppearance::forward).
void dvfFileRepointAppearances(dvfFile* file, const dvfFile* merged);

void dvfShapeRepointAppearances(dvfShape* shape, const dappFile* merged);
void dotOctreeRepointAppearances(dotOctree* octree, const dappFile* merged);
