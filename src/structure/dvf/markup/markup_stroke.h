// Inside the library: makes meshes of the leaders of markups. Leaders are the lines from an
// annotation to the model.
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

// Turns all leaders (lines from the annotation to the model) into lines in the meshes of the
// markup, and deletes them. The markup then refers itself to the faces and edges at which they
// pointed.
void dvfMarkupStrokeLeaders(dvfMarkup* markup, const dglSettings& limits);

// Makes a mesh for each arrow head of the leaders, and keeps the leaders. Leaves out leaders that
// have their arrow heads already, that are curves or that have no arrow size.
void dvfMarkupStrokeArrows(dvfMarkup* markup);

// Clears the pointers from leaders (lines from an annotation to the model) to the meshes of their
// arrow heads, where these meshes have been deleted.
void dvfMarkupForgetLostHeads(dvfMarkup* markup);

// Adds an arrow head to the meshes of the markup. `points` is the leader line and `end` the place
// of the head: 0 for the first point, 1 for the last. Returns true if this point was moved back to
// the base of the head, so that the line ends there (see mesh/dot/text/leader_arrow.h), else false.
bool dvfMarkupStrokeArrow(dvfMarkup* markup, int32_t end, double width, double length,
                          uint8_t arrowType, dappAppearance* appearance, int32_t pointCount,
                          double (*points)[3]);

// Adds the arrow head of a leader, a line from an annotation to the model, to the mesh group
// `group`. Type and size of the head come from `leader`. `points` is the line and `end` the place
// of the head: 0 for the first point, 1 for the last. Returns true if this point was moved back to
// the base of the head, so that the line ends there, else false.
bool dvfMarkupStrokeLeaderArrow(dvfMarkup* markup, dotOctree* octree, dotGroup* group,
                                const dvfMarkupLeader* leader, int32_t end, int32_t pointCount,
                                double (*points)[3]);
