// Inside the library: edits of a mesh at its positions. They join two, move one, or insert one into
// an edge.
//
// They treat the primitives of LODs with one near distance (kLodEvery: all) and leave the others
// where they were, on the old position if need be. Triangles that collapse are deleted. A position
// that loses everything stays in the octree until dotOctreeCompact.
//
// A caller who walks the triangles of a group passes its cursor, the address of its variable: an
// edit that deletes the triangle named there steps it to the next one. Null otherwise.
#pragma once

#include <cstdint>
#include <vector>

struct dotCoord;
struct dotOctree;
struct dotTriangle;
struct dotVertex;

// Moves everything from `source` to `target`. Corners of triangles keep their normal, colour and
// texture coordinates or, with `interpolate`, get those of their triangle's plane at the target.
// Lines, points and texts move only when their vertex has no data.
void dotCoordJoin(dotOctree* octree, float distance, dotCoord* target, dotCoord* source,
                  bool interpolate, dotTriangle** cursor);

// Joins the position into the one that is or will be at `pos`, and returns that one. A place that
// isn't finite changes nothing.
dotCoord* dotCoordMove(dotOctree* octree, float distance, dotCoord* coord, const float pos[3],
                       bool interpolate, dotTriangle** cursor);

// Whether a join into `target` would turn a triangle over. Those that would collapse don't count,
// nor those on `other` (may be null), which is to be joined as well.
bool dotCoordMoveTurnsOver(float distance, const dotCoord* coord, const dotCoord* target,
                           const dotCoord* other);

// Whether a join of two positions would fold the mesh onto itself: both have an edge to a third one,
// but no triangle lies between.
bool dotCoordJoinFolds(float distance, const dotCoord* a, const dotCoord* b);

// Splits every triangle on the edge p-q in two at `middle`, which may lie beside the edge. Where a
// half would turn over, `middle` goes into the edge behind it instead.
void dotCoordInsert(dotOctree* octree, float distance, dotCoord* p, dotCoord* q, dotCoord* middle,
                    dotTriangle** cursor);

// Normal, colour and texture coordinates of the plane a-b-c at `pos`, as far as a's format has
// them; the other outputs aren't written. 0 and zeros when the corners lie on a line, else 1.
int dotVertexInterpolate(const dotVertex* a, const dotVertex* b, const dotVertex* c,
                         const float pos[3], float normal[3], float colour[4], float uv[2]);

// The positions that share a triangle with `coord`, each once.
int dotCoordGetNeighbours(float distance, dotCoord* coord, std::vector<dotCoord*>* neighbours);

// The triangles on an edge: their number, with the last one found in `last` (may be null); the
// first one; and whether there is one with the third corner r.
int dotCoordCountEdgeTriangles(float distance, const dotCoord* p, const dotCoord* q,
                               dotTriangle** last);
dotTriangle* dotCoordFindEdgeTriangle(float distance, const dotCoord* p, const dotCoord* q);
bool dotTriangleExists(float distance, const dotCoord* p, const dotCoord* q, const dotCoord* r);

bool dotVertexHasTriangles(const dotVertex* vertex, float distance);
dotTriangle* dotTriangleGetNeighbour(const dotTriangle* triangle, int edge);  // null at a boundary

// Where p's foot lies on the line from a (0) to b (1).
float dotCoordSegmentParam(const dotCoord* p, const dotCoord* a, const dotCoord* b);
