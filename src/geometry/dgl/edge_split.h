// Inside the library: cuts an edge in two. Edges of other faces that use the same model-space curve
// are cut too, so that the faces still share both pieces.
#pragma once

struct dglEdge;
struct dglFace;
struct dglSettings;

// Cuts an edge at the parameter `t` of its curve in the parameter plane of the face, in the
// direction in which that curve runs. `edge` keeps the first part, and a new edge with the second
// part follows it in the loop.
void dglEdgeSplit(const dglFace* face, dglEdge* edge, double t, const dglSettings& limits);

// Cuts an edge at a point in space. The edge must not have a curve in the parameter plane yet.
// False when the edge doesn't pass within `tolerance` of the point, or only at one of its ends.
bool dglEdgeSplitAtPoint(const dglFace* face, dglEdge* edge, const double point[3],
                         double tolerance);
