/*
 * Walks the octree down to its leaves and evens out similar normals at each position. There it
 * collects the vertices that have a normal and are used by triangles in the selected LODs, splits
 * them into groups linked by small angles, and moves the triangles of each group to vertices with
 * the mean normal. The other vertex data stays as it was. The angle limit belongs to the thread,
 * so it must be set on the thread that welds.
 */
#include "mesh/dot/stages/normal_weld.h"

#include <algorithm>
#include <vector>

#include "mesh/dot/octree.h"
#include "mesh/dot/stages/coord_edit.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/vertex_data.h"

namespace {

constexpr double kNoDirection = 1e-6;  // shorter sums of normals are only rounding errors
constinit thread_local float cosSame = 0.9962f;

struct Candidate {
  dotVertex* vertex;
  dmdVector normal;
};

// Moves vertices with similar normals from `candidates` to `group`: the first one, and then each
// one whose normal is close to that of some vertex in the group. Each is compared only once, with
// the vertices that are in the group by then.
void takeGroup(std::vector<Candidate>* candidates, std::vector<Candidate>* group) {
  group->clear();
  const auto left = std::remove_if(candidates->begin(), candidates->end(), [&](const Candidate& c) {
    const bool joins =
        group->empty() || std::any_of(group->begin(), group->end(), [&](const Candidate& member) {
          return dot(c.normal, member.normal) >= cosSame;
        });
    if (joins) group->push_back(c);
    return joins;
  });
  candidates->erase(left, candidates->end());
}

// Lines, other primitives and triangles in LODs that aren't selected keep `old`, so it can stay in
// use beside its replacement.
void replaceVertex(dotVertex* old, dotVertex* replacement, float distance) {
  // `next` is read first, since replacing the corner can take `ref` off this list.
  for (dmAttribute *ref = old->refs, *next; ref; ref = next) {
    next = ref->next;
    if (ref->tag != DOT_REF_TRIANGLE) continue;
    auto* triangle = static_cast<dotTriangle*>(ref->value);
    if (!dotGroupIsSelected(triangle->group, distance)) continue;
    dotGroupClearRecords(triangle->group, DOT_RECORDS_TRIANGLES);
    dotTriangleReplaceCoord(triangle, old, replacement, nullptr);
  }
}

}  // namespace

void dotGroupSetNormalWeldAngle(float cosine) { cosSame = cosine; }

int32_t dotCoordNormalWeld(dotOctree* octree, float distance, dotCoord* coord) {
  if (!coord->vertices || !coord->vertices->next) return 0;
  std::vector<Candidate> candidates, group;
  for (dotVertex* vertex = coord->vertices; vertex; vertex = vertex->next) {
    // Colour and normal share their storage, so a vertex with a colour has no normal.
    if ((vertex->format & (DOT_VERTEX_NORMAL | DOT_VERTEX_COLOUR)) == DOT_VERTEX_NORMAL &&
        dotVertexHasTriangles(vertex, distance)) {
      const float* n = vertex->normal;
      candidates.push_back({vertex, {n[0], n[1], n[2]}});
    }
  }

  int32_t welds = 0;
  // Each round takes at least the first candidate, so the loop ends. A single one left over has no
  // partner and keeps its normal.
  while (candidates.size() > 1) {
    takeGroup(&candidates, &group);
    if (group.size() == 1) continue;
    welds += static_cast<int32_t>(group.size()) - 1;
    dmdVector sum(0, 0, 0);
    for (const Candidate& member : group) sum = sum + member.normal;
    // Opposite normals cancel out, and scaling up the tiny rest would give a random direction. The
    // negated test also skips a sum that is NaN.
    if (!(length(sum) > kNoDirection)) continue;
    const dmdVector mean = (1 / length(sum)) * sum;
    const float normal[3] = {static_cast<float>(mean.x), static_cast<float>(mean.y),
                             static_cast<float>(mean.z)};
    for (const Candidate& member : group) {
      // Only the normal is shared: `uv` and `extra` come from the member itself, so members that
      // differ in them still get separate vertices.
      dotVertex* old = member.vertex;
      dotVertex* merged =
          dotCoordAddVertex(octree, coord, old->format, normal, nullptr, old->uv, old->extra);
      if (merged == old) continue;
      dotVertexCopyAttributes(merged, old);
      replaceVertex(old, merged, distance);
    }
  }
  // Candidates are bare pointers to vertices of this position, so merging waits until none of them
  // is needed.
  if (welds > 0) dotCoordMergeVertices(octree, coord);
  return welds;
}

int32_t dotOctreeNormalWeldNode(dotOctree* octree, float distance, const dotOctreeNode* node,
                                dotStageProgress* progress) {
  int32_t welds = 0;
  // A negative count marks an inner node, which has eight children instead of a list of positions.
  if (node->count < 0) {
    for (int i = 0; i < 8; i++) {
      welds += dotOctreeNormalWeldNode(octree, distance, &node->children[i], progress);
    }
    return welds;
  }
  progress->step();
  for (dotCoord *coord = node->coords, *next; coord; coord = next) {
    next = coord->next;
    welds += dotCoordNormalWeld(octree, distance, coord);
  }
  return welds;
}

void dotGroupNormalWeldTriangles(dotOctree* octree, float distance) {
  dotStageScope stage(DOT_STAGE_WELD);
  dotStageReport("dotGroupNormalWeldTriangles with %d points - ", octree->coordCount);
  dotStageProgress progress;
  const int32_t welds = dotOctreeNormalWeldNode(octree, distance, octree->root, &progress);
  dotStageReport("%d normal welds made\n", welds);
}
