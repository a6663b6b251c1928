// Inside the library: closed surfaces, cut open for a face.
//
// A circle round a cylinder doesn't surround anything in the parameter plane. So the surface is cut
// along a seam: a line across the closed direction, which the face's outline follows twice, there
// and back.
#pragma once

#include <vector>

#include "geometry/dgl/loops/loop_info.h"

// Whether the loop goes round the surface once in a closed direction.
bool dglLoopInfoGoesRound(const dglLoopInfo& info, int direction);

// Whether the face goes on all round the surface in a closed direction, so that it needs a seam.
bool dglFaceNeedsSeam(const std::vector<dglLoopInfo>& infos, int direction);

// The best place for a seam: a corner of a loop that goes round, where no other loop is; else
// between the other loops; else where it meets them well apart from their corners.
double dglLoopInfoFindSeamPosition(const std::vector<dglLoopInfo>& infos, int direction);

// Cuts the face open there: all loops that the seam meets become one outline, or more, between x
// and x + 1. Where no loop bounds the face, the outline is led to the pole that ends the surface.
// -1 after a report when there is no such pole.
int dglFaceJoinSeamLoops(dglFace* face, std::vector<dglLoopInfo>* infos, int direction, double x);
