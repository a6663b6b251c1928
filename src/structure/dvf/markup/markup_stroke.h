// Inside the library: makes meshes of the leaders of markups.
//
// dvfMarkupStrokeLeaders turns leaders into lines and deletes their records. dvfMarkupStrokeArrows
// keeps the records and makes only the meshes of their arrow heads, for file formats that store
// leaders.
#pragma once

#include <cstdint>

struct dappAppearance;
struct dglSettings;
struct dotGroup;
struct dotOctree;
struct dvfMarkup;
struct dvfMarkupLeader;

// Turns all leaders into lines. What the leaders point at is added to the markup's references.
void dvfMarkupStrokeLeaders(dvfMarkup* markup, const dglSettings& limits);

// Makes a separate group for each arrow head. Leaves out leaders that already have one, that are
// curves or that have no arrow size.
void dvfMarkupStrokeArrows(dvfMarkup* markup);

// Clears the leaders' pointers to arrow heads that aren't in the markup's levels of detail.
void dvfMarkupForgetLostHeads(dvfMarkup* markup);

// Adds one arrow head to the meshes of the leader lines, at `end` of a line (0: first point, 1:
// last point). Returns true if the end point was moved to the base of the head: see
// mesh/dot/text/leader_arrow.h.
bool dvfMarkupStrokeArrow(dvfMarkup* markup, int32_t end, double width, double length,
                          uint8_t arrowType, dappAppearance* appearance, int32_t pointCount,
                          double (*points)[3]);

// Like dvfMarkupStrokeArrow, but takes type and size from a leader and adds the head to any group.
bool dvfMarkupStrokeLeaderArrow(dvfMarkup* markup, dotOctree* octree, dotGroup* group,
                                const dvfMarkupLeader* leader, int32_t end, int32_t pointCount,
                                double (*points)[3]);
