// Inside the library: edits of a mesh at its positions: merge two positions, move one, or insert
// one into an edge.
//
// The edits change only primitives in LODs with the given near distance (kLodEvery: all LODs).
// Other primitives stay at the old position. Triangles that collapse are deleted. A position that
// no primitive uses any more stays in the octree until dotOctreeCompact.
//
// A caller who loops over the triangles of a group passes the address of its current triangle as
// `cursor`: if an edit deletes that triangle, the cursor moves to the next one. Other callers pass
// null.
#pragma once

#include <cstdint>
#include <vector>

struct dotCoord;
struct dotOctree;
struct dotTriangle;
struct dotVertex;

// Moves all primitives in LODs with this near distance from `source` to `target`. Corners of
// triangles keep their normal, colour and texture coordinates or, with `interpolate`, get the
// values that the plane of their triangle has at the target. If the two positions have an edge in
// common, `interpolate` moves texture coordinates along it instead. Lines, points and texts move
// only if their vertex has no such data.
void dotCoordJoin(dotOctree* octree, float distance, dotCoord* target, dotCoord* source,
                  bool interpolate, dotTriangle** cursor);

// Moves the primitives that LODs with this near distance have at `coord` to the position at `pos`,
// which is created if necessary, and returns that position. If `pos` isn't finite, nothing changes.
dotCoord* dotCoordMove(dotOctree* octree, float distance, dotCoord* coord, const float pos[3],
                       bool interpolate, dotTriangle** cursor);

// Whether moving `coord` to `target` would turn a triangle over, in LODs with this near distance.
// Triangles that would collapse are ignored, and so are triangles at `other` (may be null), a
// position that is to be moved to `target` as well.
bool dotCoordMoveTurnsOver(float distance, const dotCoord* coord, const dotCoord* target,
                           const dotCoord* other);

// Whether merging two positions would fold the mesh onto itself, in LODs with this near distance.
// That happens if both have an edge to a third position, but the three positions aren't the corners
// of a triangle.
bool dotCoordJoinFolds(float distance, const dotCoord* a, const dotCoord* b);

// Splits every triangle at the edge p-q, in LODs with this near distance, in two at `middle`, which
// may lie beside the edge. If one half of a triangle would turn over, `middle` is inserted into
// another edge of that triangle instead.
void dotCoordInsert(dotOctree* octree, float distance, dotCoord* p, dotCoord* q, dotCoord* middle,
                    dotTriangle** cursor);

// Computes normal, colour and texture coordinates of the plane a-b-c at `pos`. Only the data in the
// format of `a` are written. Returns 1, or 0 and zeros if the three corners lie on a line.
int dotVertexInterpolate(const dotVertex* a, const dotVertex* b, const dotVertex* c,
                         const float pos[3], float normal[3], float colour[4], float uv[2]);

// Collects the positions that share a triangle with `coord`, each once, and returns their number.
// Only triangles in LODs with this near distance count.
int dotCoordGetNeighbours(float distance, dotCoord* coord, std::vector<dotCoord*>* neighbours);

// Search the triangles at the edge p-q, in LODs with this near distance. dotCoordCountEdgeTriangles
// returns their number and stores the last one in `last` (may be null), dotCoordFindEdgeTriangle
// returns the first one or null, and dotTriangleExists tells whether there is a triangle p-q-r.
int dotCoordCountEdgeTriangles(float distance, const dotCoord* p, const dotCoord* q,
                               dotTriangle** last);
dotTriangle* dotCoordFindEdgeTriangle(float distance, const dotCoord* p, const dotCoord* q);
bool dotTriangleExists(float distance, const dotCoord* p, const dotCoord* q, const dotCoord* r);

bool dotVertexHasTriangles(const dotVertex* vertex, float distance);
// Returns the triangle on the other side of edge `edge` (0 to 2), or null if this edge is on a
// boundary.
dotTriangle* dotTriangleGetNeighbour(const dotTriangle* triangle, int edge);

// Projects p onto the line through a and b. Returns the parameter of that point: 0 at a, 1 at b.
float dotCoordSegmentParam(const dotCoord* p, const dotCoord* a, const dotCoord* b);
