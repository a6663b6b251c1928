// Lines, points and texts of a mesh.
//
// The low level, as triangle.h is for triangles: build meshes with group.h.
#pragma once

#include <cstdint>

#include "geometry/dm/attribute.h"

struct dotGroup;
struct dotOctree;
struct dotVertex;

struct dotLine {
  dotLine* prev;  // in the group's list
  dotLine* next;
  dotLine* chainNext;  // in the polyline or single chain that records it
  dotGroup* group;
  dotVertex* ends[2];  // on two different positions
  uint32_t mark;       // scratch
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
  float axis1[3];     // along the line; the lengths of both axes scale the characters
  float axis2[3];     // up
  char* text;         // owned
  uint32_t style;     // 5: drawn 1.3 times as high
  dmAttribute ref;
};

// Null, counted in the octree, when both ends lie on one position.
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
void dotTextRegister(dotText* text);  // at its vertex
void dotTextUnlink(dotText* text);    // from its group

// Put `replacement` in the place of the vertex `old`. A line that collapses is deleted, with the
// result 0; points and texts move. Otherwise 1.
int dotLineReplaceCoord(dotLine* line, dotVertex* old, dotVertex* replacement);
int dotPointReplaceCoord(dotPoint* point, dotVertex* old, dotVertex* replacement);
int dotTextReplaceCoord(dotText* text, dotVertex* old, dotVertex* replacement);
