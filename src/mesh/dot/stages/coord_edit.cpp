#include "mesh/dot/stages/coord_edit.h"

#include <algorithm>
#include <cmath>

#include "foundation/dpg/error.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/stages/stage.h"

namespace {

constexpr uint8_t kInterpolated = DOT_VERTEX_NORMAL | DOT_VERTEX_COLOUR | DOT_VERTEX_UV;
constexpr uint64_t kSeen = 1;  // bit in the mark of a position

float dot(const float a[3], const float b[3]) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

double squaredDistance(const dotCoord* a, const dotCoord* b) {
  return squaredLength(dotCoordPosition(b) - dotCoordPosition(a));
}

// Returns the squared distance of a position from the segment p-q.
double squaredDistance(const dotCoord* coord, const dotCoord* p, const dotCoord* q) {
  const dmdVector toCoord = dotCoordPosition(coord) - dotCoordPosition(p);
  const dmdVector edge = dotCoordPosition(q) - dotCoordPosition(p);
  const double square = squaredLength(edge);
  const double t = square > 0 ? std::clamp(dot(toCoord, edge) / square, 0.0, 1.0) : 0;
  return squaredLength(toCoord - t * edge);
}

// The vertices of a textured triangle at the two ends of an edge.
struct TexturedEdge {
  const dotVertex* from;
  const dotVertex* to;
};

// Returns the edges from `from` to `to` of all textured triangles there, in LODs with this near
// distance.
std::vector<TexturedEdge> texturedEdges(float distance, const dotCoord* from, const dotCoord* to) {
  std::vector<TexturedEdge> edges;
  for (const dotVertex* vertex = from->vertices; vertex; vertex = vertex->next) {
    if (!(vertex->format & DOT_VERTEX_UV)) continue;
    for (const dmAttribute* ref = vertex->refs; ref; ref = ref->next) {
      if (ref->tag != DOT_REF_TRIANGLE) continue;
      const auto* triangle = static_cast<const dotTriangle*>(ref->value);
      const int corner = dotTriangleCornerAt(triangle, to);
      if (corner < 0 || !dotGroupIsSelected(triangle->group, distance)) continue;
      const dotVertex* end = triangle->corners[corner];
      if (end->format & DOT_VERTEX_UV) edges.push_back({vertex, end});
    }
  }
  return edges;
}

// Returns the texture coordinates at the other end of the edges that have the texture coordinates
// `uv` at their start, or null if there are none. Where the texture has a seam there can be
// several, and those nearest to `expected` are returned.
const float* followEdges(const std::vector<TexturedEdge>& edges, const float uv[2],
                         const float expected[2]) {
  const float* nearest = nullptr;
  float least = 0;
  for (const TexturedEdge& edge : edges) {
    if (!std::equal(uv, uv + 2, edge.from->uv)) continue;
    const float* end = edge.to->uv;
    const float gap = std::hypot(end[0] - expected[0], end[1] - expected[1]);
    if (nearest && gap >= least) continue;
    nearest = end;
    least = gap;
  }
  return nearest;
}

// Returns a vertex at `coord` with the normal, colour and texture coordinates of `own`. If `plane`
// isn't null, these data are interpolated at `coord` between the corners of the triangle `plane`
// instead. Texture coordinates that one of the `edges` has at `coord` are preferred to both, since
// they are exact, and interpolated ones aren't on a curved face.
dotVertex* addVertexLike(dotOctree* octree, dotCoord* coord, const dotVertex* own,
                         const dotTriangle* plane, const std::vector<TexturedEdge>& edges,
                         const char* caller) {
  const float* shade = own->colour;  // colour and normal share their storage
  const float* uv = own->uv;
  float normal[3], colour[4], planeUv[2];
  if (plane && (own->format & kInterpolated)) {
    dotVertex* const* c = plane->corners;
    const bool alike =
        c[0]->format == own->format && c[1]->format == own->format && c[2]->format == own->format;
    if (alike && dotVertexInterpolate(c[0], c[1], c[2], coord->pos, normal, colour, planeUv)) {
      uv = planeUv;
      if (own->format & DOT_VERTEX_COLOUR) {
        shade = colour;
      } else if ((own->format & DOT_VERTEX_NORMAL) && dot(normal, own->normal) > 0) {
        shade = normal;  // far from a curved triangle the interpolated normal would point backwards
      }
    } else if (dotOptimiseStage != DOT_STAGE_REDUCE_EDGES) {
      dpgWarning(3, "Internal %s interpolation problem\n", caller);
    }
  }
  if (const float* known = followEdges(edges, own->uv, uv)) uv = known;
  return dotCoordAddVertex(octree, coord, own->format, shade, shade, uv, own->extra);
}

// Returns the end of the edge p-q that has fewer triangles, so that a search there is shorter.
const dotCoord* quieter(const dotCoord* p, const dotCoord* q) {
  return q->corners < p->corners ? q : p;
}

// Whether a triangle still faces the same way when its corner number `corner` moves to `pos`.
bool keepsSide(const dotTriangle* triangle, int corner, const float pos[3]) {
  const float* at[3];
  for (int i = 0; i < 3; i++) at[i] = i == corner ? pos : triangle->corners[i]->coord->pos;
  float normal[3];
  dotCalcNormal(normal, at[0], at[1], at[2]);
  return dot(normal, dotTriangleNormal(triangle)) >= 0;
}

// Inserts a position into an edge: every triangle at the edge is split there. Where a triangle
// can't be split, the position is inserted into another edge.
class Inserter {
 public:
  Inserter(dotOctree* octree, float distance, dotTriangle** cursor)
      : octree_(octree), distance_(distance), cursor_(cursor) {}

  void run(dotCoord* p, dotCoord* q, dotCoord* middle) {
    todo_.push_back({{p, q}, middle});
    for (size_t i = 0; i < todo_.size(); i++) insert(todo_[i].edge, todo_[i].middle);
  }

 private:
  struct Edge {
    dotCoord* p;
    dotCoord* q;
  };
  struct Insertion {
    Edge edge;
    dotCoord* middle;
  };
  static constexpr size_t kMostInsertions = 64;

  // Inserts the position `middle` into an edge, by splitting all triangles there. If `middle` lies
  // beyond another edge of such a triangle, it is inserted into that edge first. The loop ends,
  // since each step leaves fewer triangles without a corner at `middle`.
  void insert(Edge edge, dotCoord* middle) {
    std::vector<Edge> before;  // edges to continue with after the current one
    while (true) {
      if (dotTriangle* triangle = dotCoordFindEdgeTriangle(distance_, edge.p, edge.q)) {
        Edge behind;
        if (split(triangle, edge, middle, &behind)) continue;
        before.push_back(edge);
        edge = behind;
      } else {
        if (before.empty()) return;
        edge = before.back();
        before.pop_back();
      }
    }
  }

  // Splits a triangle at one of its edges by inserting `middle` there. Returns false if `middle`
  // lies beyond another edge of the triangle; `behind` is then that edge, where it must be inserted
  // next.
  bool split(dotTriangle* triangle, Edge edge, dotCoord* middle, Edge* behind) {
    dotGroup* group = triangle->group;
    dotGroupClearRecords(group, DOT_RECORDS_TRIANGLES);
    if (dotTriangleHasCoord(triangle, middle)) {
      remove(triangle);
      return true;
    }

    const int p = dotTriangleCornerAt(triangle, edge.p);
    const int q = dotTriangleCornerAt(triangle, edge.q);
    dotCoord* apex = triangle->corners[3 - p - q]->coord;
    const bool keepP = keepsSide(triangle, q, middle->pos);
    const bool keepQ = keepsSide(triangle, p, middle->pos);
    if (!keepP && !keepQ) {
      remove(triangle);
      return passApex(apex, edge, middle, behind);
    }

    const bool nearP = squaredDistance(middle, edge.p) <= squaredDistance(middle, edge.q);
    dotVertex* vertex = addVertexLike(octree_, middle, triangle->corners[nearP ? p : q], triangle,
                                      {}, "dotCoordInsert");
    dotVertex* other[3];
    std::copy_n(triangle->corners, 3, other);
    other[p] = vertex;

    dotTriangleUnlink(triangle);
    triangle->corners[keepP ? q : p] = vertex;
    dotTriangleCalcNormal(triangle);
    if (keepP && keepQ) {
      dotTriangleCreate(octree_, group, other[0], other[1], other[2]);
      return true;
    }
    *behind = {keepP ? edge.q : edge.p, apex};
    return false;
  }

  // When `middle` was inserted into an edge, a triangle there had to be removed, because neither
  // half of it would have faced the right way. Its third corner, `apex`, lies between the edge and
  // `middle`. If the apex is close to `middle`, the two positions are merged and the result is
  // true.
  //
  // Otherwise both are to be inserted into the edge from p to q, in their order along it. The
  // result is then false, and `behind` is the edge from the apex to the end beyond `middle`, where
  // `middle` must be inserted next.
  bool passApex(dotCoord* apex, Edge edge, dotCoord* middle, Edge* behind) {
    const bool close = squaredDistance(middle, apex) <= squaredDistance(middle, edge.p, edge.q);
    if (close && !dotCoordMoveTurnsOver(distance_, apex, middle, nullptr)) {
      dotCoordJoin(octree_, distance_, middle, apex, true, cursor_);
      return true;
    }
    if (dotCoordSegmentParam(middle, edge.p, edge.q) < dotCoordSegmentParam(apex, edge.p, edge.q)) {
      std::swap(edge.p, edge.q);
    }
    if (todo_.size() < kMostInsertions) todo_.push_back({{edge.p, middle}, apex});
    *behind = {apex, edge.q};
    return false;
  }

  void remove(dotTriangle* triangle) {
    if (cursor_ && *cursor_ == triangle) *cursor_ = triangle->next;
    dotTriangleDelete(triangle);
  }

  dotOctree* octree_;
  float distance_;
  dotTriangle** cursor_;
  std::vector<Insertion> todo_;
};

}  // namespace

int dotVertexInterpolate(const dotVertex* a, const dotVertex* b, const dotVertex* c,
                         const float pos[3], float normal[3], float colour[4], float uv[2]) {
  if (!(a->format & kInterpolated)) return 1;

  double e1[3], e2[3], d[3];
  for (int i = 0; i < 3; i++) {
    e1[i] = double{b->coord->pos[i]} - a->coord->pos[i];
    e2[i] = double{c->coord->pos[i]} - a->coord->pos[i];
    d[i] = double{pos[i]} - a->coord->pos[i];
  }
  // Use the two coordinates in which the projection of the triangle is largest, since this loses
  // the fewest digits.
  double area = 0;
  int i = 0, j = 1;
  for (int k = 0; k < 3; k++) {
    const int l = (k + 1) % 3;
    const double projected = e1[k] * e2[l] - e1[l] * e2[k];
    if (std::fabs(projected) <= std::fabs(area)) continue;
    area = projected;
    i = k;
    j = l;
  }
  const double s = (d[i] * e2[j] - d[j] * e2[i]) / area;
  const double t = (e1[i] * d[j] - e1[j] * d[i]) / area;
  if (area == 0 || !std::isfinite(s) || !std::isfinite(t)) {
    std::fill_n(normal, 3, 0.0f);
    std::fill_n(colour, 4, 0.0f);
    std::fill_n(uv, 2, 0.0f);
    return 0;
  }

  const auto blend = [=](const float* va, const float* vb, const float* vc, float* out, int count) {
    for (int n = 0; n < count; n++) {
      out[n] =
          static_cast<float>(va[n] + s * (double{vb[n]} - va[n]) + t * (double{vc[n]} - va[n]));
    }
  };
  if (a->format & DOT_VERTEX_NORMAL) {
    blend(a->normal, b->normal, c->normal, normal, 3);
    const float length = std::sqrt(dot(normal, normal));
    for (int n = 0; n < 3 && length > 0; n++) normal[n] /= length;
  }
  if (a->format & DOT_VERTEX_COLOUR) blend(a->colour, b->colour, c->colour, colour, 4);
  if (a->format & DOT_VERTEX_UV) blend(a->uv, b->uv, c->uv, uv, 2);
  return 1;
}

void dotCoordJoin(dotOctree* octree, float distance, dotCoord* target, dotCoord* source,
                  bool interpolate, dotTriangle** cursor) {
  if (target == source) return;
  const std::vector<TexturedEdge> edges =
      interpolate ? texturedEdges(distance, source, target) : std::vector<TexturedEdge>();
  for (dotVertex* vertex = source->vertices; vertex; vertex = vertex->next) {
    for (dmAttribute *ref = vertex->refs, *next; ref; ref = next) {
      next = ref->next;
      if (ref->tag == DOT_REF_TRIANGLE) {
        auto* triangle = static_cast<dotTriangle*>(ref->value);
        if (!dotGroupIsSelected(triangle->group, distance)) continue;
        dotGroupClearRecords(triangle->group, DOT_RECORDS_TRIANGLES);
        dotTriangleReplaceCoord(
            triangle, vertex,
            addVertexLike(octree, target, vertex, interpolate ? triangle : nullptr, edges,
                          "dotCoordJoin"),
            cursor);
        continue;
      }
      if (vertex->format != DOT_VERTEX_PLAIN) continue;
      const auto targetVertex = [=] {
        return dotCoordAddVertex(octree, target, DOT_VERTEX_PLAIN, nullptr, nullptr, nullptr,
                                 nullptr);
      };
      if (ref->tag == DOT_REF_LINE) {
        auto* line = static_cast<dotLine*>(ref->value);
        if (!dotGroupIsSelected(line->group, distance)) continue;
        dotGroupClearRecords(line->group, DOT_RECORDS_LINES);
        dotLineReplaceCoord(line, vertex, targetVertex());
      } else if (ref->tag == DOT_REF_POINT) {
        auto* point = static_cast<dotPoint*>(ref->value);
        if (dotGroupIsSelected(point->group, distance)) {
          dotPointReplaceCoord(point, vertex, targetVertex());
        }
      } else if (ref->tag == DOT_REF_TEXT) {
        auto* text = static_cast<dotText*>(ref->value);
        if (dotGroupIsSelected(text->group, distance)) {
          dotTextReplaceCoord(text, vertex, targetVertex());
        }
      }
    }
  }
  for (dotVertex *vertex = source->vertices, *next; vertex; vertex = next) {
    next = vertex->next;
    if (!vertex->refs) dotVertexDelete(octree, vertex);
  }
}

dotCoord* dotCoordMove(dotOctree* octree, float distance, dotCoord* coord, const float pos[3],
                       bool interpolate, dotTriangle** cursor) {
  dotCoord* target = dotOctreeAddCoord(octree, pos);
  if (!target || target == coord) return coord;
  dotCoordJoin(octree, distance, target, coord, interpolate, cursor);
  return target;
}

bool dotCoordMoveTurnsOver(float distance, const dotCoord* coord, const dotCoord* target,
                           const dotCoord* other) {
  for (const dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    if (dotTriangleHasCoord(triangle, target) || dotTriangleHasCoord(triangle, other)) continue;
    const float* corners[3];
    for (int i = 0; i < 3; i++) {
      const dotCoord* corner = triangle->corners[i]->coord;
      corners[i] = corner == coord ? target->pos : corner->pos;
    }
    float normal[3];
    dotCalcNormal(normal, corners[0], corners[1], corners[2]);
    if (dot(normal, dotTriangleNormal(triangle)) < 0) return true;
  }
  return false;
}

void dotCoordInsert(dotOctree* octree, float distance, dotCoord* p, dotCoord* q, dotCoord* middle,
                    dotTriangle** cursor) {
  if (p == q || middle == p || middle == q) return;
  Inserter(octree, distance, cursor).run(p, q, middle);
}

int dotCoordGetNeighbours(float distance, dotCoord* coord, std::vector<dotCoord*>* neighbours) {
  neighbours->clear();
  coord->mark |= kSeen;
  for (const dotTriangle* triangle : dotTrianglesAt(coord, distance)) {
    for (const dotVertex* corner : triangle->corners) {
      if (corner->coord->mark & kSeen) continue;
      corner->coord->mark |= kSeen;
      neighbours->push_back(corner->coord);
    }
  }
  coord->mark &= ~kSeen;
  for (dotCoord* neighbour : *neighbours) neighbour->mark &= ~kSeen;
  return static_cast<int>(neighbours->size());
}

int dotCoordCountEdgeTriangles(float distance, const dotCoord* p, const dotCoord* q,
                               dotTriangle** last) {
  const dotCoord* end = quieter(p, q);
  int count = 0;
  for (dotTriangle* triangle : dotTrianglesAt(end, distance)) {
    if (!dotTriangleHasCoord(triangle, end == p ? q : p)) continue;
    count++;
    if (last) *last = triangle;
  }
  return count;
}

dotTriangle* dotCoordFindEdgeTriangle(float distance, const dotCoord* p, const dotCoord* q) {
  const dotCoord* end = quieter(p, q);
  for (dotTriangle* triangle : dotTrianglesAt(end, distance)) {
    if (dotTriangleHasCoord(triangle, end == p ? q : p)) return triangle;
  }
  return nullptr;
}

bool dotTriangleExists(float distance, const dotCoord* p, const dotCoord* q, const dotCoord* r) {
  for (const dotTriangle* triangle : dotTrianglesAt(quieter(quieter(p, q), r), distance)) {
    if (dotTriangleHasCoord(triangle, p) && dotTriangleHasCoord(triangle, q) &&
        dotTriangleHasCoord(triangle, r)) {
      return true;
    }
  }
  return false;
}

bool dotVertexHasTriangles(const dotVertex* vertex, float distance) {
  for (const dmAttribute* ref = vertex->refs; ref; ref = ref->next) {
    if (ref->tag == DOT_REF_TRIANGLE &&
        dotGroupIsSelected(static_cast<const dotTriangle*>(ref->value)->group, distance)) {
      return true;
    }
  }
  return false;
}

dotTriangle* dotTriangleGetNeighbour(const dotTriangle* triangle, int edge) {
  const dotNeighbour* n = triangle->neighbours;
  while (n && n->edge != edge) n = n->next;
  return n ? n->neighbour : nullptr;
}

float dotCoordSegmentParam(const dotCoord* p, const dotCoord* a, const dotCoord* b) {
  const dmdVector ab = dotCoordPosition(b) - dotCoordPosition(a);
  const dmdVector ap = dotCoordPosition(p) - dotCoordPosition(a);
  return static_cast<float>(dot(ap, ab) / squaredLength(ab));
}

bool dotCoordJoinFolds(float distance, const dotCoord* a, const dotCoord* b) {
  if (b->corners < a->corners) std::swap(a, b);
  for (const dotTriangle* triangle : dotTrianglesAt(a, distance)) {
    for (const dotVertex* corner : triangle->corners) {
      const dotCoord* third = corner->coord;
      if (third == a || third == b || !dotCoordFindEdgeTriangle(distance, b, third)) continue;
      if (!dotTriangleExists(distance, a, b, third)) return true;
    }
  }
  return false;
}
