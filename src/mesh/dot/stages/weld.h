// Point welding: closes the cracks between faces that were tessellated one by one.
//
// Along a crack two boundaries run side by side, with positions at different places. The stage zips
// them: it walks along both, puts the positions of one into the edges of the other, and moves or
// joins positions until there is one line. The cheapest crack, narrow and long, comes first.
// Nothing moves farther than the weld distance, and no triangle turns over: what can't be closed so
// stays open.
#pragma once

struct dotCoord;
struct dotOctree;
struct dotOctreeNode;
struct dotWeldRun;

// weldDist: the widest gap that is closed. joinDist: positions closer than this become one; below 0
// it is a tenth of weldDist. The cosines say how parallel two edges must be, and how two boundaries
// must go on together. At first 0.001, 0.0001, 0.9659, 0.7071.
void dotGroupSetWeldParameters(float weldDist, float joinDist, float cosAlign, float cosFollow);

void dotGroupWeldTriangles(dotOctree* octree, float distance);

// Its steps, in a run of it (weld_walk.h).
//
// Looks for the best crack at a position and queues the position, or zips the crack if `immediate`
// and it is the cheapest now: then the result is 1.
int dotCoordWeld(dotOctree* octree, float distance, dotCoord* coord, bool immediate,
                 dotWeldRun* run);
int dotCoordWeldOnce(dotOctree* octree, float distance, dotCoord* coord);  // a run of its own
void dotOctreeWeldNode(dotOctree* octree, float distance, const dotOctreeNode* node,
                       dotWeldRun* run);

// Zips the boundary edge p-q with a-b, which runs the same way. 0 when nothing could be done.
int dotWeldZip(dotOctree* octree, float distance, dotCoord* p, dotCoord* a, dotCoord* q,
               dotCoord* b, dotWeldRun* run);
