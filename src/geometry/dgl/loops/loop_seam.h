// Inside the library: cuts closed surfaces open for a face.
//
// A circle round a cylinder doesn't enclose anything in the parameter plane. So the surface is cut
// along a seam, a line across the closed direction. The face's outline follows this line twice,
// there and back.
#pragma once

#include <vector>

#include "geometry/dgl/loops/loop_info.h"

// Whether the loop goes once round the closed surface, along u (`direction` 0) or v (1).
bool dglLoopInfoGoesRound(const dglLoopInfo& info, int direction);

// Whether the face extends all the way round the surface, along u (`direction` 0) or v (1). It then
// needs a seam, a line along which it is cut open.
bool dglFaceNeedsSeam(const std::vector<dglLoopInfo>& infos, int direction);

// Returns the best value of u (`direction` 0) or v (1), with 1 for a whole period, for a seam, the
// line along which a closed surface is cut open: at a corner of a loop that goes round, if no other
// loop is there; otherwise between the other loops; otherwise where it crosses them well apart from
// their corners.
double dglLoopInfoFindSeamPosition(const std::vector<dglLoopInfo>& infos, int direction);

// Cuts a face that goes round a closed surface open along a seam, the line where u (`direction` 0)
// or v (1) equals `x`. Here 1 is a whole period. The loops that cross the seam are joined into one
// or more outlines between x and x + 1. Where no loop bounds the face, the outline goes to the
// pole, the single point at which the surface ends. Returns 0, or -1 after it has reported an
// error, such as a missing pole.
int dglFaceJoinSeamLoops(dglFace* face, std::vector<dglLoopInfo>* infos, int direction, double x);
