// Inside the library: cuts closed surfaces open for a face.
//
// A circle round a cylinder doesn't enclose anything in the parameter plane. So the surface is cut
// along a seam, a line across the closed direction. The face's outline follows this line twice,
// there and back.
#pragma once

#include <vector>

#include "geometry/dgl/loops/loop_info.h"

// Whether the loop goes round the surface once in a closed direction.
bool dglLoopInfoGoesRound(const dglLoopInfo& info, int direction);

// Whether the face extends all the way round the surface in a closed direction, so that it needs a
// seam.
bool dglFaceNeedsSeam(const std::vector<dglLoopInfo>& infos, int direction);

// Returns the best position for a seam: at a corner of a loop that goes round, if no other loop is
// there; otherwise between the other loops; otherwise where it crosses them well apart from their
// corners.
double dglLoopInfoFindSeamPosition(const std::vector<dglLoopInfo>& infos, int direction);

// Cuts the face open along a seam at `x`. The loops that cross the seam are joined into one or more
// outlines between x and x + 1. Where no loop bounds the face, the outline goes to the pole at
// which the surface ends. Returns 0, or -1 after it has reported an error, such as a missing pole.
int dglFaceJoinSeamLoops(dglFace* face, std::vector<dglLoopInfo>* infos, int direction, double x);
