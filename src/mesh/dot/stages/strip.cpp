// A greedy algorithm that follows the neighbour links: first it builds fans where many triangles
// share a vertex, then strips, then short fans. Each triangle that remains gets a record (dotStrip)
// of its own. Lines are joined end to end.
//
// While a group is arranged, the mark of a free triangle counts its neighbours that are still free.
// The top byte distinguishes triangles of the strip or fan being built (kMember) and those that
// have a record already (kConsumed).
#include "mesh/dot/stages/strip.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "foundation/dpg/pool.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

namespace {

constexpr uint32_t kMember = 0xA5000000;
constexpr uint32_t kCountMask = 0x00FFFFFF;
constexpr uint32_t kConsumed = 0xFFFFFFFF;
constexpr uint32_t kLineFree = 0x5AFE5AFE;
constexpr uint32_t kLineConsumed = 0xDEADDEAD;
// When a polyline comes near its greatest length, it looks for a vertex at which it can end well
// (see dotPolylineNextLine). This is the length of that last part, relative to the greatest length.
constexpr float kEndFraction = 0.1f;

struct Settings {
  bool fans = true;
  bool strips = true;
  bool polylines = true;
  int32_t stripSize = 60;
  int32_t fanSize = 10;
};
constinit thread_local Settings settings;

struct Candidate {
  std::vector<dotTriangle*> triangles;
  int parity = 0;        // direction of the first turn: 0 or 1
  uint32_t orphans = 0;  // triangles beside the strip that would be left without a free neighbour
};

bool isFree(const dotTriangle* triangle) { return triangle->mark <= kCountMask; }

void unmark(const std::vector<dotTriangle*>& members) {
  for (dotTriangle* t : members) t->mark &= kCountMask;
}

// Returns the neighbour across an edge if it is in the same group, has the same orientation and
// shares both vertices; otherwise null.
dotTriangle* across(const dotTriangle* triangle, int edge) {
  for (const dotNeighbour* n = triangle->neighbours; n; n = n->next) {
    if (n->flags == 0 && n->edge == edge) return n->neighbour;
  }
  return nullptr;
}

// Two triangles share edge `edge` of the triangle `from`. Returns the number that this edge has in
// `triangle`, or -1 if they don't share it.
int backEdge(const dotTriangle* triangle, const dotTriangle* from, int edge) {
  const dotVertex* begin = from->corners[(edge + 1) % 3];
  const dotVertex* end = from->corners[edge];
  for (const dotNeighbour* n = triangle->neighbours; n; n = n->next) {
    if (n->flags == 0 && n->neighbour == from && triangle->corners[n->edge] == begin &&
        triangle->corners[(n->edge + 1) % 3] == end) {
      return n->edge;
    }
  }
  return -1;
}

// Extends a strip beyond its last triangle by turning left and right in alternation. The last
// triangle was entered across edge `edge` of the triangle `from`.
void extend(Candidate* candidate, const dotTriangle* from, int edge) {
  std::vector<dotTriangle*>& triangles = candidate->triangles;
  bool turn = (triangles.size() % 2 == 1) != (candidate->parity == 1);
  while (true) {
    const dotTriangle* current = triangles.back();
    const int entry = backEdge(current, from, edge);
    if (entry < 0) return;
    const int exit = (entry + (turn ? 2 : 1)) % 3;
    dotTriangle* next = across(current, exit);
    if (!next || !isFree(next)) return;
    for (const dotNeighbour* n = current->neighbours; n; n = n->next) {
      if (n->flags == 0 && n->neighbour != from && n->neighbour != next &&
          n->neighbour->mark == 1) {
        candidate->orphans++;
      }
    }
    next->mark |= kMember;
    triangles.push_back(next);
    from = current;
    edge = exit;
    turn = !turn;
  }
}

// Builds the strip through `seed` and its neighbour across one edge, and extends it in both
// directions.
void buildCandidate(Candidate* candidate, dotTriangle* seed, const dotNeighbour* first,
                    int parity) {
  dotTriangle* second = first->neighbour;
  std::vector<dotTriangle*>& triangles = candidate->triangles;
  triangles.assign({seed, second});
  candidate->parity = parity;
  candidate->orphans = 0;
  seed->mark |= kMember;
  second->mark |= kMember;

  extend(candidate, seed, first->edge);
  if (triangles.size() % 2 == 1) candidate->parity ^= 1;
  std::reverse(triangles.begin(), triangles.end());
  extend(candidate, second, backEdge(second, seed, first->edge));
  unmark(triangles);

  // A strip turns left and right in alternation. The direction of its first turn isn't stored, so
  // this must always be the same one (parity 1). Reversing a strip with an odd number of triangles
  // changes the direction. If the number is even, the last triangle is removed first.
  if (candidate->parity == 1) return;
  if (triangles.size() % 2 == 0) triangles.pop_back();
  candidate->parity = 1;
  std::reverse(triangles.begin(), triangles.end());
}

dotStrip* newRecord(dotTriangle* first) {
  dotStrip* strip = dpgPoolNew<dotStrip>();
  strip->first = first;
  return strip;
}

// Cuts a long strip into pieces. Each piece begins at an even index, which preserves the
// orientation. The last triangles are divided into two halves instead of a full piece and a short
// rest.
dotStrip* cutStrip(const std::vector<dotTriangle*>& triangles) {
  enum { FULL, HALVES, REST };
  const int32_t length = static_cast<int32_t>(triangles.size());
  const int32_t most = settings.stripSize - 2;
  int mode = length > 2 * most ? FULL : length > most ? HALVES : REST;
  int32_t limit = mode == HALVES ? length / 2 + 1 : most;

  dotStrip* const first = newRecord(triangles[0]);
  dotStrip* last = first;
  int32_t size = 1;
  dotTriangleConsume(triangles[0]);
  for (int32_t i = 1; i < length; i++) {
    const int32_t left = length - i;
    if (size >= limit && i % 2 == 0) {
      last = last->next = newRecord(triangles[i]);
      size = 1;
      if (mode == FULL && most < left && left < 2 * most) {
        mode = HALVES;
        limit = left / 2 + 1;
      } else if (mode == HALVES && left < limit) {
        mode = REST;
        limit = most;
      }
    } else {
      triangles[i - 1]->stripNext = triangles[i];
      size++;
    }
    triangles[i]->stripNext = nullptr;
    dotTriangleConsume(triangles[i]);
  }
  return first;
}

void pushSingle(dotGroup* group, dotTriangle* triangle) {
  triangle->stripNext = group->singleTriangles;
  group->singleTriangles = triangle;
  dotTriangleConsume(triangle);
}

// Walks round `vertex` from triangle to triangle, starting from `triangle`, and collects those that
// aren't in a strip or fan yet. With `back` 2 the walk crosses the edges that end at the vertex,
// with 0 those that start there, which is the opposite direction.
void collectFan(dotTriangle* triangle, const dotVertex* vertex, int back,
                std::vector<dotTriangle*>* members) {
  while (true) {
    const int corner = static_cast<int>(
        std::find(triangle->corners, triangle->corners + 3, vertex) - triangle->corners);
    if (corner == 3) return;
    triangle = across(triangle, (corner + back) % 3);
    if (!triangle || !isFree(triangle)) return;
    triangle->mark |= kMember;
    members->push_back(triangle);
  }
}

void consumeLine(dotLine* line, int32_t* remaining) {
  line->mark = kLineConsumed;
  for (dotVertex* end : line->ends) end->degree--;
  --*remaining;
}

void buildLineRecords(dotGroup* group) {
  const dotLineEnds ends(group);
  int32_t remaining = 0;
  for (dotLine* line = group->lines; line; line = line->next) {
    line->mark = kLineFree;
    for (dotVertex* end : line->ends) end->degree = 0;
    remaining++;
  }
  for (dotLine* line = group->lines; line; line = line->next) {
    for (dotVertex* end : line->ends) end->degree++;
  }
  for (dotLine* line = group->lines; line; line = line->next) {
    if (line->mark == kLineConsumed) continue;
    dotLine* first = line;
    if (settings.polylines) {
      first = dotGroupBuildPolyline(line, ends, &remaining);
    } else {
      consumeLine(line, &remaining);
      line->chainNext = nullptr;
    }
    if (first->chainNext) {
      dotPolyline* polyline = dpgPoolNew<dotPolyline>();
      polyline->first = first;
      polyline->next = group->polylines;
      group->polylines = polyline;
    } else {
      first->chainNext = group->singleLines;
      group->singleLines = first;
    }
  }
}

}  // namespace

void dotSetOptimiseParameters(uint8_t fans, uint8_t strips, uint8_t polylines, int32_t stripSize,
                              int32_t fanSize) {
  // Greatest length of a strip, in vertices: far beyond any useful value, but small enough that
  // sums don't overflow.
  constexpr int32_t kLongest = 1 << 24;
  settings = {fans != 0, strips != 0, polylines != 0, std::clamp(stripSize, 0, kLongest), fanSize};
}

void dotGroupOptimise(dotOctree* octree, float distance) {
  dotStageReport("dotGroupOptimise triangles and lines - ");
  dotForEachGroup(octree, distance, [octree](dotGroup* group) {
    if (!(group->flags & DOT_GROUP_TRIANGLES_RECORDED) && group->triangleCount != 0) {
      dotGroupClearRecords(group, DOT_RECORDS_TRIANGLES);
      dotOctreeLinkNeighbours(octree);
      dotGroupBuildTriangleRecords(group);
    }
    if (!(group->flags & DOT_GROUP_LINES_RECORDED) && group->lines) {
      dotGroupClearRecords(group, DOT_RECORDS_LINES);
      buildLineRecords(group);
    }
  });
  dotStageReport("Complete\n");
}

void dotGroupBuildTriangleRecords(dotGroup* group) {
  for (dotTriangle* t = group->triangles; t; t = t->next) {
    t->mark = 0;
    for (const dotNeighbour* n = t->neighbours; n; n = n->next) t->mark += n->flags == 0;
    for (dotVertex* corner : t->corners) corner->degree = 0;
  }
  for (dotTriangle* t = group->triangles; t; t = t->next) {
    for (dotVertex* corner : t->corners) corner->degree++;
  }
  if (settings.fans) dotGroupBuildFans(group, settings.fanSize);
  if (settings.strips) dotGroupBuildStrips(group);
  if (settings.fans) dotGroupBuildFans(group, 2);
  for (dotTriangle* t = group->triangles; t; t = t->next) {
    if (isFree(t)) pushSingle(group, t);
  }
}

namespace {

// Records the triangles around `vertex` as a fan and returns the record. Returns null if there are
// fewer than `minimum` triangles. `fan` is a buffer that is reused for all fans.
dotStrip* buildFan(dotTriangle* triangle, dotVertex* vertex, uint32_t minimum,
                   std::vector<dotTriangle*>* fan) {
  fan->clear();
  triangle->mark |= kMember;
  collectFan(triangle, vertex, 0, fan);
  std::reverse(fan->begin(), fan->end());
  fan->push_back(triangle);
  collectFan(triangle, vertex, 2, fan);
  if (fan->size() < minimum) {
    unmark(*fan);
    return nullptr;
  }
  dotTriangle* next = nullptr;
  for (auto t = fan->rbegin(); t != fan->rend(); t++) {
    (*t)->stripNext = std::exchange(next, *t);
    dotTriangleConsume(*t);
  }
  return newRecord(next);
}

}  // namespace

void dotGroupBuildFans(dotGroup* group, uint32_t minimum) {
  std::vector<dotTriangle*> members;
  for (dotTriangle* t = group->triangles; t; t = t->next) {
    if (!isFree(t)) continue;
    for (dotVertex* corner : t->corners) {
      if (static_cast<uint32_t>(corner->degree) < minimum) continue;
      dotStrip* fan = buildFan(t, corner, minimum, &members);
      if (!fan) continue;
      fan->next = group->fans;
      group->fans = fan;
      break;
    }
  }
}

dotStrip* dotTriangleBuildFan(dotTriangle* triangle, dotVertex* vertex, uint32_t minimum) {
  std::vector<dotTriangle*> members;
  return buildFan(triangle, vertex, minimum, &members);
}

namespace {

// Builds the longest strip that contains the triangle `seed`, and cuts it into pieces of the length
// that dotSetOptimiseParameters has set. Returns the list of pieces, or null if the triangle can't
// be joined to any other. `buffers` are reused for all strips.
dotStrip* buildStrip(dotTriangle* seed, Candidate buffers[2]) {
  Candidate* best = &buffers[0];
  Candidate* next = &buffers[1];
  best->triangles.clear();
  for (const dotNeighbour* n = seed->neighbours; n; n = n->next) {
    if (n->flags != 0) continue;
    for (const int parity : {0, 1}) {
      if (!isFree(n->neighbour)) break;
      buildCandidate(next, seed, n, parity);
      const size_t length = next->triangles.size();
      if (length > best->triangles.size() ||
          (length == best->triangles.size() && next->orphans < best->orphans)) {
        std::swap(best, next);
      }
    }
  }
  return best->triangles.size() < 2 ? nullptr : cutStrip(best->triangles);
}

}  // namespace

void dotGroupBuildStrips(dotGroup* group) {
  std::vector<dotTriangle*> seeds;
  for (dotTriangle* t = group->triangles; t; t = t->next) {
    if (isFree(t)) seeds.push_back(t);
  }
  const auto drop = [&](size_t i) {
    seeds[i] = seeds.back();
    seeds.pop_back();
  };
  Candidate buffers[2];
  while (!seeds.empty()) {
    for (size_t i = 0; i < seeds.size(); i++) {
      dotTriangle* seed = seeds[i];
      if (!isFree(seed)) {
        drop(i);
      } else if (seed->mark == 0) {
        pushSingle(group, seed);
        drop(i);
      } else {
        if (dotStrip* first = buildStrip(seed, buffers)) {
          dotStrip* last = first;
          while (last->next) last = last->next;
          last->next = group->strips;
          group->strips = first;
        } else {
          drop(i);
        }
        break;
      }
    }
  }
}

dotStrip* dotTriangleBuildStrip(dotTriangle* seed) {
  Candidate buffers[2];
  return buildStrip(seed, buffers);
}

void dotTriangleConsume(dotTriangle* triangle) {
  for (const dotNeighbour* n = triangle->neighbours; n; n = n->next) {
    if (n->flags == 0 && n->neighbour->mark != kConsumed) n->neighbour->mark--;
  }
  triangle->mark = kConsumed;
  for (dotVertex* corner : triangle->corners) corner->degree--;
}

dotLineEnds::dotLineEnds(const dotGroup* group) {
  std::vector<dotLine*> lines;
  for (dotLine* line = group->lines; line; line = line->next) {
    lines.push_back(line);
    for (const dotVertex* end : line->ends) end->coord->mark = 0;
  }
  for (size_t i = lines.size(); i-- > 0;) {
    for (const dotVertex* end : lines[i]->ends) {
      list.push_back({lines[i], end->coord->mark});
      end->coord->mark = list.size() - 1;
    }
  }
}

dotLine* dotGroupBuildPolyline(dotLine* start, const dotLineEnds& ends, int32_t* remaining) {
  consumeLine(start, remaining);
  uint32_t length = 1;
  dotLine* head = start;
  dotLine* tail = start;
  while (dotLine* line = dotPolylineNextLine(head->ends[0], ends, length, *remaining)) {
    if (line->ends[0] == head->ends[0]) break;  // the line runs in the opposite direction
    line->chainNext = head;
    head = line;
    consumeLine(line, remaining);
    length++;
  }
  while (dotLine* line = dotPolylineNextLine(tail->ends[1], ends, length, *remaining)) {
    if (line->ends[1] == tail->ends[1]) break;
    tail->chainNext = line;
    tail = line;
    consumeLine(line, remaining);
    length++;
  }
  tail->chainNext = nullptr;
  return head;
}

// Returns the next line of a polyline, or null to end it. Chooses the line so that the rest can be
// drawn with few polylines. This depends on how many free lines (lines that aren't in a polyline
// yet) a vertex has: in the middle of a polyline, vertices with an even number are preferred, near
// the end those with an odd number.
dotLine* dotPolylineNextLine(const dotVertex* vertex, const dotLineEnds& ends, uint32_t length,
                             uint32_t remaining) {
  const auto size = static_cast<uint32_t>(settings.stripSize);
  const auto spare = static_cast<uint32_t>(static_cast<float>(size) * kEndFraction);
  if (vertex->degree == 0 || (length + 1 >= size && remaining > spare)) return nullptr;
  const bool middle = length <= static_cast<uint32_t>((1 - double{kEndFraction}) * size);
  if (!middle && vertex->degree % 2 == 0) return nullptr;

  dotLine* even = nullptr;  // line to the vertex with the smallest even degree
  // The best line so far to a vertex with an odd number of free lines, which are lines that aren't
  // in a polyline yet. In the middle of the polyline, the vertex with the greatest number is the
  // best, near the end the one with the smallest.
  dotLine* odd = nullptr;
  int32_t evenDegree = 0;
  int32_t oddDegree = 0;
  for (size_t i = vertex->coord->mark; i != 0; i = ends.list[i].next) {
    dotLine* line = ends.list[i].line;
    const bool isHere = line->ends[0] == vertex || line->ends[1] == vertex;
    if (!isHere || line->mark != kLineFree) continue;
    const int32_t degree = dotLineOtherVertex(line, vertex)->degree;
    if (degree == (middle ? 2 : 1)) return line;
    if (degree % 2 == 0) {
      if (!even || degree < evenDegree) even = line, evenDegree = degree;
    } else if (!odd || (middle ? degree > oddDegree : degree < oddDegree)) {
      odd = line, oddDegree = degree;
    }
  }
  dotLine* preferred = middle ? even : odd;
  return preferred ? preferred : middle ? odd : even;
}
