/*
 * Creates, links and deletes the lines, points and texts of a mesh. A record in use hangs in two
 * structures: the doubly linked list of its group, and the reference list of its vertices, through
 * dmAttribute nodes inside the record itself. Deletion therefore takes it out of both before its
 * memory goes back to the pool, and a change of vertex unlinks the nodes first and links them
 * again afterwards.
 */
#include "mesh/dot/primitive.h"

#include <cassert>
#include <cstdlib>

#include "foundation/dpg/pool.h"
#include "mesh/dot/group.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/vertex.h"

namespace {

// Removes a line, point or text from the doubly linked list of its group.
template <class Record>
void removeFrom(Record* dotGroup::*list, Record* record) {
  // A record without a group is in no list, so dotLineDelete also accepts a line that
  // dotLineRemoveFromGroup has already taken out.
  if (!record->group) return;
  (record->prev ? record->prev->next : record->group->*list) = record->next;
  if (record->next) record->next->prev = record->prev;
  record->prev = record->next = nullptr;
  record->group = nullptr;
}

}  // namespace

dotLine* dotLineCreate(dotOctree* octree, dotGroup* group, dotVertex* a, dotVertex* b) {
  // Compares coords, not vertices, because dotLineLinkVertices asserts that the two ends differ in
  // their coord.
  if (a->coord == b->coord) {
    octree->droppedLines++;
    return nullptr;
  }
  dotLine* line = dpgPoolNew<dotLine>();
  line->group = group;
  line->ends[0] = a;
  line->ends[1] = b;
  line->next = group->lines;
  if (group->lines) group->lines->prev = line;
  group->lines = line;
  dotLineLinkVertices(line);
  return line;
}

void dotLineLinkVertices(dotLine* line) {
  assert(line->ends[0]->coord != line->ends[1]->coord);
  for (int i = 0; i < 2; i++) {
    dmAttributeLink(&line->ends[i]->refs, &line->refs[i], DOT_REF_LINE, line);
  }
}

void dotLineUnlinkVertices(dotLine* line) {
  for (dmAttribute& ref : line->refs) dmAttributeUnlink(&ref);
}

void dotLineRemoveFromGroup(dotLine* line) {
  assert(!line->group || !(line->group->flags & DOT_GROUP_LINES_RECORDED));
  removeFrom(&dotGroup::lines, line);
}

void dotLineDelete(dotLine* line) {
  dotLineRemoveFromGroup(line);
  dotLineUnlinkVertices(line);
  dpgPoolDelete(line);
}

// The comparison serves as the index, 1 or 0, so a vertex that is no end of the line yields
// ends[0].
dotVertex* dotLineOtherVertex(const dotLine* line, const dotVertex* vertex) {
  return line->ends[line->ends[0] == vertex];
}

// `old` must be an end of the line: with another vertex, an end that already has the coord of
// `replacement` would get the line deleted. For ends A and B, replacing A by a vertex at the coord
// of B sets ends[0] and finds the collapse at ends[1]. After a result of 0 the line must not be
// used.
int dotLineReplaceCoord(dotLine* line, dotVertex* old, dotVertex* replacement) {
  dotLineUnlinkVertices(line);
  bool collapsed = false;
  for (dotVertex*& end : line->ends) {
    if (end == old) {
      end = replacement;
    } else if (end->coord == replacement->coord) {
      collapsed = true;
    }
  }
  if (collapsed) {
    dotLineDelete(line);
    return 0;
  }
  dotLineLinkVertices(line);
  return 1;
}

dmAttribute* dotPointLinkVertex(dotPoint* point) {
  dmAttributeLink(&point->vertex->refs, &point->ref, DOT_REF_POINT, point);
  return &point->ref;
}

void dotPointRemoveFromGroup(dotPoint* point) { removeFrom(&dotGroup::points, point); }

void dotPointDelete(dotPoint* point) {
  dotPointRemoveFromGroup(point);
  dmAttributeUnlink(&point->ref);
  dpgPoolDelete(point);
}

int dotPointReplaceCoord(dotPoint* point, dotVertex* old, dotVertex* replacement) {
  dmAttributeUnlink(&point->ref);
  if (point->vertex == old) point->vertex = replacement;
  dotPointLinkVertex(point);
  return 1;
}

void dotTextRegister(dotText* text) {
  dmAttributeLink(&text->vertex->refs, &text->ref, DOT_REF_TEXT, text);
}

void dotTextUnlink(dotText* text) { removeFrom(&dotGroup::texts, text); }

void dotTextDelete(dotText* text) {
  dotTextUnlink(text);
  dmAttributeUnlink(&text->ref);
  // The characters must come from malloc, or be null, as they don't belong to the pool.
  free(text->text);
  dpgPoolDelete(text);
}

int dotTextReplaceCoord(dotText* text, dotVertex* old, dotVertex* replacement) {
  dmAttributeUnlink(&text->ref);
  if (text->vertex == old) text->vertex = replacement;
  dotTextRegister(text);
  return 1;
}
