// Removes the vertices that the lattice (the lines of constant u and v by which a face is cut) has
// left on the edges of the face.
//
// The triangles round such a vertex form a fan that begins and ends on the same edge. The outline
// of the fan has the same shape without the vertex, so it gets new triangles. Where these would
// leave the surface, as along a straight edge of a wavy surface, the vertex moves a little way into
// the face instead.

#include <algorithm>
#include <cmath>
#include <limits>

#include "geometry/dgl/settings.h"
#include "geometry/dgl/surface.h"
#include "geometry/dgl/surface_eval.h"
#include "geometry/dgl/tessellation/facet_mesh.h"
#include "geometry/dgl/tessellation/trim.h"
#include "geometry/dmd/vector.h"

dglFacetMesh::Fan dglFacetMesh::findFan(int32_t vertex) const {
  Fan fan = {};
  std::vector<std::pair<int32_t, int32_t>> steps;  // sides of the outline: from, to
  std::vector<int32_t> ends;
  for (int32_t use = vertices_[vertex].firstUse; use >= 0;) {
    const dglFacet& triangle = triangles_[use / 3];
    const int corner = use % 3;
    if (triangle.corners[0] >= 0) {
      fan.triangles.push_back(use / 3);
      steps.emplace_back(triangle.corners[(corner + 1) % 3], triangle.corners[(corner + 2) % 3]);
      ends.push_back(steps.back().second);
    }
    use = triangle.nextUse[corner];
  }
  if (steps.empty()) return fan;
  std::sort(steps.begin(), steps.end());
  std::sort(ends.begin(), ends.end());
  const auto isStart = [&](const auto& step) {
    return !std::binary_search(ends.begin(), ends.end(), step.first);
  };
  auto step = std::find_if(steps.begin(), steps.end(), isStart);
  fan.isClosed = step == steps.end();
  if (fan.isClosed) step = steps.begin();
  const int32_t start = step->first;
  while (step != steps.end() && fan.outline.size() < steps.size()) {
    fan.outline.push_back(step->first);
    const int32_t next = step->second;
    step = std::lower_bound(steps.begin(), steps.end(), std::pair(next, INT32_MIN));
    if (step != steps.end() && step->first != next) step = steps.end();
    if (step == steps.end()) fan.outline.push_back(next);
  }
  const bool isComplete = fan.isClosed ? step != steps.end() && step->first == start
                                       : fan.outline.size() == steps.size() + 1;
  if (!isComplete) fan.outline.clear();
  return fan;
}

void dglFacetMesh::replace(const std::vector<int32_t>& old, const Triangles& triangles) {
  for (int32_t triangle : old) triangles_[triangle].corners[0] = -1;
  for (const auto& corners : triangles) addTriangle(corners);
}

// Whether a vertex lies on the straight line between the first and the last corner of the outline,
// which is a part of the face's edge, and these corners are different points in space.
bool dglFacetMesh::isOnEdge(int32_t vertex, const Polygon& outline) {
  // The first and the last corner are the same point when their distance is below this share of the
  // largest distance between the first corner and any other. It is a few steps of single precision.
  constexpr double kOnePoint = 1e-6;
  const dglPlace &from = vertices_[outline.front()].place, &to = vertices_[outline.back()].place;
  const dglPlace edge = to - from;
  const dglWide beside = dglTurn(from, to, vertices_[vertex].place);
  const int64_t rounded = 2 * (std::abs(edge[0]) + std::abs(edge[1]));
  if (beside > rounded || beside < -rounded) return false;
  double farthest = 0, last = 0;
  for (int32_t corner : outline) {
    const double *start = position(outline.front()), *point = position(corner);
    if (!start || !point) return false;
    last = length(dmdVector(point) - dmdVector(start));
    farthest = std::max(farthest, last);
  }
  return last > kOnePoint * farthest;
}

// Tries to replace a vertex on an edge of the face by one a little way inside. Lines along u and v
// cut the face into squares, and the old vertex is where the edge crosses such a line. The new one
// lies on the same line, as far towards its next crossing with another line as the surface allows.
// At the call, `triangles` are those that would fill the gap without any vertex there, and `height`
// is their distance from the surface. Triangles with the new vertex take their place only if they
// are closer to the surface. `up` points to the front of the triangles.
void dglFacetMesh::moveInside(int32_t vertex, const Polygon& outline, const double up[3],
                              double height, Triangles* triangles) {
  const dglPlace &first = vertices_[outline.front()].place, &last = vertices_[outline.back()].place;
  const dglPlace from = vertices_[vertex].place;
  int32_t farthest = vertex;
  dglWide distance = 0;
  bool isOnLine = false;
  for (int32_t corner : outline) {
    const dglPlace& place = vertices_[corner].place;
    const dglWide beyond = dglTurn(last, first, place);
    const bool sharesLine = place[0] == from[0] || place[1] == from[1];
    if (beyond <= 0 || sharesLine < isOnLine) continue;
    if (sharesLine == isOnLine && beyond <= distance) continue;
    distance = beyond;
    farthest = corner;
    isOnLine = sharesLine;
  }
  const dglPlace way = vertices_[farthest].place - from;
  Triangles beside;
  for (int divisor = 4; divisor <= 256 && height > context_->limits.maxChordHeight; divisor *= 2) {
    const dglPlace place = {{from[0] + way[0] / divisor, from[1] + way[1] / divisor}};
    beside.clear();
    bool isInside = !byPlace_.count(place);
    for (size_t i = 0; isInside && i < outline.size(); i++) {
      const int32_t a = outline[i], b = outline[(i + 1) % outline.size()];
      isInside = dglTurn(place, vertices_[a].place, vertices_[b].place) > 0;
    }
    if (!isInside) continue;
    const int32_t moved = vertexAt(place, dglFacetRole::LATTICE);
    for (size_t i = 0; i < outline.size(); i++) {
      beside.push_back({moved, outline[i], outline[(i + 1) % outline.size()]});
    }
    const double lower = measureHeight(beside, up, height);
    if (!(lower < height)) continue;
    height = lower;
    triangles->swap(beside);
  }
}

bool dglFacetMesh::removeCrossing(int32_t vertex, double stretch, int32_t round) {
  if (vertices_[vertex].busy == round) return false;
  const Fan fan = findFan(vertex);
  const Polygon& outline = fan.outline;
  if (fan.triangles.empty()) return true;
  if (outline.empty() || fan.isClosed || !isOnEdge(vertex, outline)) return false;

  dmdVector up(0, 0, 0);
  for (int32_t triangle : fan.triangles) {
    const auto& corners = triangles_[triangle].corners;
    const double *a = position(corners[0]), *b = position(corners[1]), *c = position(corners[2]);
    if (a && b && c) up = up + cross(dmdVector(b) - dmdVector(a), dmdVector(c) - dmdVector(a));
  }
  const double upwards[3] = {up.x, up.y, up.z};
  Triangles triangles;
  if (outline.size() > 2) {
    if (!cut(outline, stretch, &triangles)) return false;
    const double height =
        measureHeight(triangles, upwards, std::numeric_limits<double>::infinity());
    moveInside(vertex, outline, upwards, height, &triangles);
  }
  replace(fan.triangles, triangles);
  vertices_[outline.front()].busy = vertices_[outline.back()].busy = round;
  return true;
}

void dglFacetMesh::removeCrossings(double stretch) {
  std::vector<int32_t> crossings;
  for (size_t i = 0; i < vertices_.size(); i++) {
    if (vertices_[i].role == dglFacetRole::CROSSING) crossings.push_back(static_cast<int32_t>(i));
  }
  dglRemoveInRounds(std::move(crossings), [=, this](int32_t vertex, int32_t round) {
    return removeCrossing(vertex, stretch, round);
  });
}
