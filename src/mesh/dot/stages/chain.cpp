// Converts the strips, fans and polylines of a group into sequences of vertices.

#include <cstdlib>
#include <cstring>

#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "mesh/dot/group.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/triangle.h"

namespace {

bool has(const dotLine* line, const dotVertex* vertex) {
  return line->ends[0] == vertex || line->ends[1] == vertex;
}

bool has(const dotTriangle* triangle, const dotVertex* vertex) {
  for (const dotVertex* corner : triangle->corners) {
    if (corner == vertex) return true;
  }
  return false;
}

}  // namespace

int dotLineChainPolyline(const dotPolyline* polyline, dotVertex*** vertices) {
  const dotLine* line = polyline->first;
  const dotLine* next = line->chainNext;
  for (; next && has(next, line->ends[0]) && has(next, line->ends[1]); next = next->chainNext) {
    dpgWarning(3, "Found duplicate line in polyline\n");
    line = next;
  }
  dotVertex* vertex = line->ends[next && has(next, line->ends[0]) ? 1 : 0];

  int lines = 0;
  for (const dotLine* l = line; l; l = l->chainNext) lines++;
  dotVertex** out = static_cast<dotVertex**>(dpgMalloc((lines + 1) * sizeof(dotVertex*)));
  *vertices = out;
  *out++ = vertex;
  for (; line; line = line->chainNext) *out++ = vertex = dotLineOtherVertex(line, vertex);
  return lines + 1;
}

int dotStripGetVertices(const dotStrip* strip, dotVertex*** vertices) {
  if (strip->first) return dotTriangleChainGetVertices(strip->first, false, vertices);
  const size_t size = strip->count * sizeof(dotVertex*);
  *vertices = static_cast<dotVertex**>(dpgMalloc(size));
  if (size) memcpy(*vertices, strip->vertices, size);
  return static_cast<int>(strip->count);
}

namespace {

// Returns the number (0 to 2) of the corner of the first triangle at which the sequence of vertices
// begins, or -1 if the triangles form no sequence.
int startCorner(const dotTriangle* t0, bool isFan) {
  const dotTriangle* t1 = t0->stripNext;
  if (!t1) return 0;
  for (int i = 2; i >= 0; i--) {
    if (!has(t1, t0->corners[i])) return isFan ? (i + 2) % 3 : i;
  }

  // The first two triangles have the same three corners, so they don't tell at which corner the
  // strip or fan begins. Choose one that the third triangle has too.
  const dotTriangle* t2 = t1->stripNext;
  int start = 0, shared = 0;
  for (int i = 0; t2 && i < 3; i++) {
    if (!has(t2, t0->corners[i])) continue;
    start = i;
    shared++;
  }
  if (shared < 2) return start;
  dpgWarning(2, "Found three triangle shareing two vertices in tristrip/fan\n");
  return -1;
}

// Whether the triangle `t2` continues a strip, which turns left and right in alternation. `second`
// and `third` are the second and the third vertex of the strip; the triangle must contain the third
// but not the second.
bool turnsRight(const dotTriangle* t2, const dotVertex* second, const dotVertex* third) {
  const bool hasSecond = has(t2, second), hasThird = has(t2, third);
  if (hasThird && !hasSecond) return true;
  if (hasThird) {
    dpgWarning(3, "Found duplicate turning vertex in tristrip\n");
  } else if (hasSecond) {
    dpgWarning(3, "Found lefthanded tristrip\n");
  } else {
    dpgWarning(3, "Failed to find turning vertex in tristrip\n");
  }
  return false;
}

}  // namespace

int dotTriangleChainGetVertices(const dotTriangle* first, bool isFan, dotVertex*** vertices) {
  *vertices = nullptr;
  const int start = startCorner(first, isFan);
  if (start < 0) return -1;

  int triangles = 0;
  for (const dotTriangle* t = first; t; t = t->stripNext) triangles++;
  dpgOwned<dotVertex*> out(
      static_cast<dotVertex**>(dpgMalloc((triangles + 2) * sizeof(dotVertex*))));
  dotVertex** v = out.get();
  for (int i = 0; i < 3; i++) v[i] = first->corners[(start + i) % 3];
  if (!isFan && triangles >= 3 && !turnsRight(first->stripNext->stripNext, v[1], v[2])) return -1;

  int count = 3;
  for (const dotTriangle* t = first->stripNext; t; t = t->stripNext, count++) {
    v[count] = dotTriangleOtherVertex(t, isFan ? v[0] : v[count - 2], v[count - 1]);
  }
  *vertices = out.release();
  return count;
}
