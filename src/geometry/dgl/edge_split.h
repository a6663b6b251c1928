// Inside the library: edges cut in two, together with their partners on the neighbouring faces, so
// that the pieces of the curve in space stay shared.
#pragma once

struct dglEdge;
struct dglFace;
struct dglSettings;

// At a parameter of the primary curve, counted in the direction in which it runs. The edge keeps
// the first part, and the new edge with the second part follows it.
void dglEdgeSplit(const dglFace* face, dglEdge* edge, double t, const dglSettings& limits);

// At a point in space, for an edge that has no curve in the parameter plane yet. False when the
// edge doesn't pass the point between its ends.
bool dglEdgeSplitAtPoint(const dglFace* face, dglEdge* edge, const double point[3],
                         double tolerance);
