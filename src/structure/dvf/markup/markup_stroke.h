// Inside the library: leaders of markups as meshes.
//
// Two ways: dvfMarkupStrokeLeaders turns leaders into lines and forgets the records;
// dvfMarkupStrokeArrows keeps them and only makes their heads, for files that hold leaders.
#pragma once

#include <cstdint>

struct dappAppearance;
struct dglSettings;
struct dotGroup;
struct dotOctree;
struct dvfMarkup;
struct dvfMarkupLeader;

// What the leaders point at joins the markup's references.
void dvfMarkupStrokeLeaders(dvfMarkup* markup, const dglSettings& limits);

// Each head gets a group of its own. Leaders that have theirs, that are curves or that have no
// arrow size are left out.
void dvfMarkupStrokeArrows(dvfMarkup* markup);

// Leaders forget heads that aren't in the markup's levels of detail (any more).
void dvfMarkupForgetLostHeads(dvfMarkup* markup);

// One head at `end` (0 first point, 1 last) of a line, among the leader lines. True when the end
// point was moved to the base of the head: see mesh/dot/text/leader_arrow.h.
bool dvfMarkupStrokeArrow(dvfMarkup* markup, int32_t end, double width, double length,
                          uint8_t arrowType, dappAppearance* appearance, int32_t pointCount,
                          double (*points)[3]);

// The same with type and size of a leader, into any group.
bool dvfMarkupStrokeLeaderArrow(dvfMarkup* markup, dotOctree* octree, dotGroup* group,
                                const dvfMarkupLeader* leader, int32_t end, int32_t pointCount,
                                double (*points)[3]);
