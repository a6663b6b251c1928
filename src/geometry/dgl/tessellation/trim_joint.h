// Inside the library: the point in space where edges meet.
//
// Each curve ends a little beside the others. Faces stay joined only if all of them put such a
// corner in the same place.
#pragma once

struct dglEdge;

// Whether an edge counts as a single point: far shorter than a mesh may miss its surface, and both
// faces have others. Such edges are left over where bodies were cut, and pass each other.
bool dglTrimIsPoint(const dglEdge* edge, double chordHeight);

// The place for the corner at which an edge of a loop begins, the same from every edge that begins
// or ends there. False when the edges don't meet, or when none has a curve in space.
bool dglTrimFindJoint(const dglEdge* edge, double chordHeight, double point[3]);
