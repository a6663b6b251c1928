// Inside the library: loops that are closed in space but not in the parameter plane.
//
// A circle round a cylinder bounds the face on one side only; the plane needs an outline. So the
// surface is cut open along a seam: a line in space that the loop follows twice, there and back.
#pragma once

#include <vector>

#include "geometry/dgl/loop_info.h"

// Each looks for loops that need it and mends the first one. False when there is none: nothing has
// changed then.

// Two loops that go round a closed direction become one, along a seam from one to the other. One
// that goes round alone is led along a seam to a pole.
bool dglFaceJoinSeamLoops(dglFace* face, std::vector<dglLoopInfo>* infos, int direction);
bool dglFaceCloseSeamLoop(dglFace* face, std::vector<dglLoopInfo>* infos, int direction);

// On a surface without an end, a loop may surround what doesn't belong to the face. When all do,
// the face gets the rest of the surface: one more loop round the whole parameter plane.
bool dglFaceAddWholeLoop(dglFace* face, std::vector<dglLoopInfo>* infos);

// Adds edges where consecutive ones don't meet.
void dglLoopInfoCloseGaps(const dglFace* face, const dglLoopInfo& info);
