// Lines, points and texts of a mesh.
//
// These are low-level operations, like those in triangle.h. To build meshes, use group.h.
#pragma once

#include <cstdint>

#include "geometry/dm/attribute.h"

struct dotGroup;
struct dotOctree;
struct dotVertex;

struct dotLine {
  dotLine* prev;  // in the group's list
  dotLine* next;
  dotLine* chainNext;  // next line of the same polyline, or in the group's singleLines
  dotGroup* group;
  dotVertex* ends[2];  // at two different positions
  uint32_t mark;       // for temporary use by any algorithm
  dmAttribute refs[2];
};

struct dotPoint {
  dotPoint* prev;
  dotPoint* next;
  dotGroup* group;
  dotVertex* vertex;
  dmAttribute ref;
};

struct dotText {
  dotText* prev;
  dotText* next;
  dotGroup* group;
  dotVertex* vertex;  // anchor
  float axis1[3];     // direction of writing; the lengths of both axes scale the characters
  float axis2[3];     // up
  char* text;         // owned
  uint32_t style;     // 5: characters are drawn 1.3 times as high
  dmAttribute ref;
};

// Creates a line in the group. Returns null, and counts the line in octree->droppedLines, if both
// ends are at one position.
dotLine* dotLineCreate(dotOctree* octree, dotGroup* group, dotVertex* a, dotVertex* b);
void dotLineDelete(dotLine* line);
void dotLineLinkVertices(dotLine* line);
void dotLineUnlinkVertices(dotLine* line);
void dotLineRemoveFromGroup(dotLine* line);
dotVertex* dotLineOtherVertex(const dotLine* line, const dotVertex* vertex);

void dotPointDelete(dotPoint* point);
dmAttribute* dotPointLinkVertex(dotPoint* point);
void dotPointRemoveFromGroup(dotPoint* point);

void dotTextDelete(dotText* text);
void dotTextRegister(dotText* text);  // enters it in the reference list of its vertex
void dotTextUnlink(dotText* text);    // removes it from its group

// These functions replace the vertex `old` of a line, point or text by `replacement`. They return
// 1, except that dotLineReplaceCoord deletes a line whose two ends are then at one position and
// returns 0.
int dotLineReplaceCoord(dotLine* line, dotVertex* old, dotVertex* replacement);
int dotPointReplaceCoord(dotPoint* point, dotVertex* old, dotVertex* replacement);
int dotTextReplaceCoord(dotText* text, dotVertex* old, dotVertex* replacement);
