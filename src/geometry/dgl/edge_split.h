// Inside the library: cuts an edge in two. Edges of other faces that use the same model-space curve
// are cut too, so that the faces still share both pieces.
#pragma once

struct dglEdge;
struct dglFace;
struct dglSettings;

// Cuts an edge at parameter `t` of its primary curve, in the direction in which that curve runs.
// `edge` keeps the first part, and a new edge with the second part follows it in the loop.
void dglEdgeSplit(const dglFace* face, dglEdge* edge, double t, const dglSettings& limits);

// Cuts an edge that has no parameter-space curve yet at a point in space. False when the edge
// doesn't pass the point between its ends.
bool dglEdgeSplitAtPoint(const dglFace* face, dglEdge* edge, const double point[3],
                         double tolerance);
