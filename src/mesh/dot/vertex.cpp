/*
 * Creates, copies, merges and deletes the vertices of a position, together with the primitives
 * that use them. Deleting and merging work from the inside out: first a vertex's reference list is
 * emptied, by deleting each primitive or moving it to another vertex, then the vertex is freed. A
 * merge frees the position last, if none of its vertices is left.
 */
#include "mesh/dot/vertex.h"

#include <cassert>
#include <cmath>
#include <initializer_list>

#include "foundation/dpg/pool.h"
#include "geometry/dm/matrix.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex_data.h"

dotVertex* dotVertexCreate() { return dpgPoolNew<dotVertex>(); }

dotCoord* dotCoordCreate() { return dpgPoolNew<dotCoord>(); }

dotVertex* dotVertexCopy(dotOctree* octree, const dotVertex* vertex, const float matrix[16]) {
  float pos[3], normal[4], extra[3];
  for (int i = 0; i < 3; i++) {
    pos[i] = vertex->coord->pos[i];
    extra[i] = vertex->extra[i];
  }
  // Copies all four floats of the union, so the same buffer serves as normal or as colour.
  for (int i = 0; i < 4; i++) normal[i] = vertex->colour[i];

  if (matrix) {
    dmMatrixTransformPoint(pos, pos, matrix);
    // With both flags the union holds a colour, which must not be rotated.
    if ((vertex->format & (DOT_VERTEX_NORMAL | DOT_VERTEX_COLOUR)) == DOT_VERTEX_NORMAL) {
      dmMatrixTransformDirection(normal, normal, matrix);
      const float length =
          std::sqrt(normal[0] * normal[0] + normal[1] * normal[1] + normal[2] * normal[2]);
      // A matrix that scales by 2 turns (0, 0, 1) into (0, 0, 2); this brings the length back to
      // 1. A zero normal stays as it is.
      if (length > 0) {
        for (int i = 0; i < 3; i++) normal[i] /= length;
      }
    }
    if (vertex->format & DOT_VERTEX_EXTRA) dmMatrixTransformDirection(extra, extra, matrix);
  }

  dotVertex* copy =
      dotOctreeInsertVertex(octree, vertex->format, pos, normal, normal, vertex->uv, extra);
  if (!copy) {  // not finite
    copy = dotOctreeAddLooseVertex(octree, vertex->format, pos, normal, normal, vertex->uv);
  }
  dotVertexCopyAttributes(copy, vertex);
  return copy;
}

void dotVertexUnlink(dotVertex* vertex) {
  if (!vertex->coord) return;
  dotVertex** link = &vertex->coord->vertices;
  while (*link && *link != vertex) link = &(*link)->next;
  if (*link) *link = vertex->next;
  vertex->next = nullptr;
  vertex->coord = nullptr;
}

namespace {

void freeVertex(dotOctree* octree, dotVertex* vertex) {
  // Has to come before dotVertexUnlink, which sets vertex->coord to null.
  dotOctreeForgetVertices(octree, vertex->coord);
  dotVertexUnlink(vertex);
  dotVertexDataTableFree(vertex->attributes);
  dpgPoolDelete(vertex);
  octree->vertexCount--;
}

}  // namespace

void dotVertexDelete(dotOctree* octree, dotVertex* vertex) {
  // Deleting a triangle frees its entry in this list too, so the head is read afresh each time
  // instead of following `next`.
  while (dmAttribute* ref = vertex->refs) {
    assert(ref->tag != DOT_REF_SHELF);
    switch (ref->tag) {
      case DOT_REF_TRIANGLE:
        dotTriangleDelete(static_cast<dotTriangle*>(ref->value));
        break;
      case DOT_REF_LINE:
        dotLineDelete(static_cast<dotLine*>(ref->value));
        break;
      case DOT_REF_POINT:
        dotPointDelete(static_cast<dotPoint*>(ref->value));
        break;
      case DOT_REF_TEXT:
        dotTextDelete(static_cast<dotText*>(ref->value));
        break;
      default:
        dmAttributeRemove(&vertex->refs, ref->value);
    }
  }
  freeVertex(octree, vertex);
}

namespace {

// Makes all primitives that use `from` use `to` instead.
void moveReferences(dotVertex* from, dotVertex* to) {
  // `to` must be another vertex than `from`. Each call takes an entry off the list of `from`; with
  // the same vertex it would come back, and the loop wouldn't end.
  while (dmAttribute* ref = from->refs) {
    assert(ref->tag != DOT_REF_SHELF);
    switch (ref->tag) {
      case DOT_REF_TRIANGLE:
        dotTriangleReplaceCoord(static_cast<dotTriangle*>(ref->value), from, to, nullptr);
        break;
      case DOT_REF_LINE:
        dotLineReplaceCoord(static_cast<dotLine*>(ref->value), from, to);
        break;
      case DOT_REF_POINT:
        dotPointReplaceCoord(static_cast<dotPoint*>(ref->value), from, to);
        break;
      case DOT_REF_TEXT:
        dotTextReplaceCoord(static_cast<dotText*>(ref->value), from, to);
        break;
      default:
        dmAttributeRemove(&from->refs, ref->value);
    }
  }
}

// Removes a position from the octree: from its leaf or, if it isn't in the tree, from
// octree->looseCoords.
void unlinkCoord(dotOctree* octree, dotCoord* coord) {
  dotOctreeNode* leaf = dotOctreeFindLeaf(octree->root, coord->pos);
  for (dotCoord** list : {&leaf->coords, &octree->looseCoords}) {
    dotCoord** link = list;
    while (*link && *link != coord) link = &(*link)->next;
    if (!*link) continue;
    *link = coord->next;
    // octree->coordCount covers only positions in the tree, so removing a loose one leaves both
    // counts alone.
    if (list == &leaf->coords) {
      leaf->count--;
      octree->coordCount--;
    }
    return;
  }
}

}  // namespace

int dotCoordMergeVertices(dotOctree* octree, dotCoord* coord) {
  for (dotVertex *vertex = coord->vertices, *next; vertex; vertex = next) {
    if (vertex->refs) {
      for (dotVertex* other = vertex->next; other; other = other->next) {
        if (dotVertexMatches(other, vertex->format, vertex->normal, vertex->colour, vertex->uv,
                             vertex->extra)) {
          // `other` isn't freed here. It has no references afterwards, so the outer loop deletes
          // it when it gets there. If A and B are equal and C is unused, A takes over B's
          // references, then B and C go.
          dotVertexCopyAttributes(vertex, other);
          moveReferences(other, vertex);
        }
      }
    }
    // Must be read before freeVertex, which clears `next` and frees the vertex.
    next = vertex->next;
    if (!vertex->refs) freeVertex(octree, vertex);
  }
  if (coord->vertices) return 1;
  unlinkCoord(octree, coord);
  dotOctreeForgetRecent(octree);
  dpgPoolDelete(coord);
  return 0;
}

// Each dotVertexDelete takes the head off coord->vertices, which ends the loop. The leaf's count
// and octree->coordCount aren't changed here.
void dotCoordFree(dotOctree* octree, dotCoord* coord) {
  while (coord->vertices) dotVertexDelete(octree, coord->vertices);
  dotOctreeForgetRecent(octree);
  dpgPoolDelete(coord);
}
