// Point welding: closes the cracks between faces that were tessellated separately.
//
// At a crack two boundaries run side by side, but their positions don't match. This stage zips them
// together: it walks along both, inserts the positions of one into the edges of the other, and
// moves or merges positions until both boundaries are the same line. The cheapest cracks, which are
// narrow and long, are closed first. Nothing moves farther than the weld distance, and no triangle
// is turned over; cracks that would need it stay open.
#pragma once

struct dotCoord;
struct dotOctree;
struct dotOctreeNode;
struct dotWeldRun;

// Sets the parameters for later calls in this thread. weldDist is the width of the widest gap that
// is closed. Positions closer than joinDist are merged; if it is negative, a tenth of weldDist is
// used. cosAlign and cosFollow are the cosines of the greatest angle between two edges that count
// as parallel, and between the directions of two boundaries that are followed together. The initial
// values are 0.001, 0.0001, 0.9659 and 0.7071.
void dotGroupSetWeldParameters(float weldDist, float joinDist, float cosAlign, float cosFollow);

void dotGroupWeldTriangles(dotOctree* octree, float distance);

// The functions below are the steps of dotGroupWeldTriangles, which closes cracks in the LODs with
// the near distance `distance`. `run` is the state of this work and contains a queue of positions
// with cracks (weld_walk.h).
//
// dotCoordWeld looks for the best crack at a position. It closes the crack and returns 1 if
// `immediate` is set and no queued crack is cheaper; otherwise it queues the position.
int dotCoordWeld(dotOctree* octree, float distance, dotCoord* coord, bool immediate,
                 dotWeldRun* run);
// Closes the best crack that LODs with this near distance have at a position, at once, for callers
// without a dotWeldRun. Returns 1, or 0 if nothing could be closed.
int dotCoordWeldOnce(dotOctree* octree, float distance, dotCoord* coord);
void dotOctreeWeldNode(dotOctree* octree, float distance, const dotOctreeNode* node,
                       dotWeldRun* run);

// In LODs with this near distance, closes the crack between the boundary edges p-q and a-b, which
// have the same direction, and continues along both boundaries. Returns 1, or 0 if nothing could be
// done.
int dotWeldZip(dotOctree* octree, float distance, dotCoord* p, dotCoord* a, dotCoord* q,
               dotCoord* b, dotWeldRun* run);
