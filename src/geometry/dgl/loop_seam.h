// Inside the library: where a closed surface is cut open for a face, and loops that begin there.
#pragma once

#include <vector>

#include "geometry/dgl/loop_info.h"

// A line across `direction` that meets the loops `a` and `b` once each, if possible in a corner,
// and keeps clear of all others. `b` may be null.
double dglLoopInfoFindSeamPosition(const std::vector<dglLoopInfo>& infos, const dglLoopInfo* a,
                                   const dglLoopInfo* b, int direction);

// The middle of the widest part of [low, low + 1] that the loops other than `a` and `b` leave free
// in a closed direction, or NaN.
double dglLoopInfoFindFreePosition(const std::vector<dglLoopInfo>& infos, const dglLoopInfo* a,
                                   const dglLoopInfo* b, int direction, double low);

// For a loop that goes upwards round a closed direction: it begins at `x` then, where an edge is
// cut if need be, and ends at `x` + 1. When it passes there more than once, the place next to
// `line` in the other direction counts.
void dglLoopInfoOpenAtSeam(const dglFace* face, std::vector<dglLoopInfo>* infos, dglLoopInfo* info,
                           int direction, double x, double line);
