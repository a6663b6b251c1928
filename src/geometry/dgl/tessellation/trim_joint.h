// Inside the library: finds the common point in space where edges meet.
//
// Each curve ends a little beside the others. Neighbouring faces stay connected only if all of them
// put such a corner at the same point.
#pragma once

struct dglEdge;

// Whether an edge is so short that it counts as a single point: much shorter than the chord height
// (the largest error that the job allows for triangles), while both faces have enough other edges.
// Such edges remain where bodies were cut, and may cross each other.
bool dglTrimIsPoint(const dglEdge* edge, double chordHeight);

// Finds the point for the corner at which an edge of a loop begins. All edges that begin or end at
// this corner give the same point. False when the edges don't meet, or when none has a curve in
// space.
bool dglTrimFindJoint(const dglEdge* edge, double chordHeight, double point[3]);
