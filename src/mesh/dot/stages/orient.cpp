#include "mesh/dot/stages/orient.h"

#include <cassert>
#include <utility>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/monitor.h"
#include "mesh/dot/module.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/walk.h"

constinit thread_local uint32_t dotLogicFlipMode = 0;

namespace {

// Bits in dotTriangle::mark, which say how each triangle was found to face.
enum : uint32_t {
  SAME = 0x1,      // same orientation as the first triangle of the section
  OPPOSITE = 0x2,  // together with SAME: the opposite orientation
  FINISHED = 0x8,
  UNSEEN = 0x10,
};

bool isOpposite(const dotTriangle* triangle) { return triangle->mark & OPPOSITE; }

// Finds for each edge of a triangle the neighbour there; null if the edge has no neighbour or more
// than one.
void getOnlyNeighbours(const dotTriangle* triangle, const dotNeighbour* only[3]) {
  int count[3] = {};
  for (const dotNeighbour* n = triangle->neighbours; n; n = n->next) {
    only[n->edge] = ++count[n->edge] == 1 ? n : nullptr;
  }
  for (int edge = 0; edge < 3; edge++) {
    if (!count[edge]) only[edge] = nullptr;
  }
}

bool isClosed(const dotTriangle* section) {
  const dotNeighbour* only[3];
  for (const dotTriangle* t = section; t; t = t->stripNext) {
    getOnlyNeighbours(t, only);
    if (!only[0] || !only[1] || !only[2]) return false;
  }
  return true;
}

// Returns six times the volume of a closed section, which is a connected part of the mesh. Positive
// if its first triangle faces outward.
double volumeOf(const dotTriangle* section) {
  const dmdVector origin = dotCoordPosition(section->corners[0]->coord);
  double volume = 0;
  for (const dotTriangle* t = section; t; t = t->stripNext) {
    const dmdVector a = dotCoordPosition(t->corners[0]->coord) - origin;
    const dmdVector b = dotCoordPosition(t->corners[1]->coord) - origin;
    const dmdVector c = dotCoordPosition(t->corners[2]->coord) - origin;
    const double part = dot(a, cross(b, c));
    volume += isOpposite(t) ? -part : part;
  }
  return volume;
}

// Judges an open section (a connected part of the mesh) by its outermost positions along each axis:
// the triangles there that are roughly perpendicular to the axis vote. The result is positive if
// the first triangle faces outward.
int voteAtExtremes(const dotTriangle* section) {
  const dotCoord *low[3], *high[3];
  for (int axis = 0; axis < 3; axis++) low[axis] = high[axis] = section->corners[0]->coord;
  for (const dotTriangle* t = section; t; t = t->stripNext) {
    for (const dotVertex* corner : t->corners) {
      for (int axis = 0; axis < 3; axis++) {
        if (corner->coord->pos[axis] < low[axis]->pos[axis]) low[axis] = corner->coord;
        if (corner->coord->pos[axis] > high[axis]->pos[axis]) high[axis] = corner->coord;
      }
    }
  }

  constexpr float kAcross = 0.4f;  // cosine of 66 degrees
  int votes = 0;
  for (const dotTriangle* t = section; t; t = t->stripNext) {
    for (int axis = 0; axis < 3; axis++) {
      const float slope = dotTriangleNormal(t)[axis];
      if (slope <= kAcross && slope >= -kAcross) continue;
      for (const dotVertex* corner : t->corners) {
        if (corner->coord != low[axis] && corner->coord != high[axis]) continue;
        const float centre = (low[axis]->pos[axis] + high[axis]->pos[axis]) / 2;
        const bool outward = (corner->coord->pos[axis] - centre) * slope > 0;
        votes += outward != isOpposite(t) ? 1 : -1;
      }
    }
  }
  return votes;
}

bool facesInward(const dotTriangle* section) {
  const double volume = isClosed(section) ? volumeOf(section) : 0;
  return volume != 0 ? volume < 0 : voteAtExtremes(section) < 0;
}

}  // namespace

bool dotFlipIsAsked() { return dpgMonitorIsOn(dpgMonitorModuleRegister("dot"), DOT_MONITOR_FLIP); }

void dotGroupSetLogicFlipMode(bool convex) {
  dotLogicFlipMode = DOT_FLIP_PROGRESS;
  if (dotFlipIsAsked()) dotLogicFlipMode |= DOT_FLIP_ASK;
  if (convex) dotLogicFlipMode |= DOT_FLIP_CONVEX;
}

void dotTriangleFlip(dotOctree* octree, dotTriangle* triangle) {
  dotTriangleUnlink(triangle);
  std::swap(triangle->corners[1], triangle->corners[2]);
  for (dotVertex*& corner : triangle->corners) {
    constexpr uint8_t kShade = DOT_VERTEX_NORMAL | DOT_VERTEX_COLOUR;
    if ((corner->format & kShade) != DOT_VERTEX_NORMAL) continue;
    const float* n = corner->normal;
    const float reversed[3] = {-n[0], -n[1], -n[2]};
    corner = dotCoordAddVertex(octree, corner->coord, corner->format, reversed, nullptr, corner->uv,
                               corner->extra);
  }
  dotTriangleCalcNormal(triangle);
}

bool dotTriangleOrientStep(dotTriangle* triangle, dotTriangle** tail) {
  bool fits = true;
  const dotNeighbour* only[3];
  getOnlyNeighbours(triangle, only);
  for (int edge = 2; edge >= 0; edge--) {
    if (!only[edge]) continue;
    dotTriangle* neighbour = only[edge]->neighbour;
    if (neighbour->mark == FINISHED) {
      dpgError(1, 1,
               "Unexpected problem during triangle orientation, please report this issue and "
               "disable\n");
      continue;
    }
    const bool reversed = only[edge]->flags & DOT_NEIGHBOUR_REVERSED;
    const uint32_t mark = reversed ? triangle->mark ^ OPPOSITE : triangle->mark;
    if (neighbour->mark == UNSEEN) {
      neighbour->mark = mark;
      neighbour->stripNext = nullptr;
      (*tail)->stripNext = neighbour;
      *tail = neighbour;
    }
    fits &= neighbour->mark == mark;
  }
  return fits;
}

int dotTriangleOrientSection(dotOctree* octree, dotTriangle* seed, uint32_t mode) {
  assert(seed->mark == UNSEEN);
  dotOctreeLinkNeighbours(octree);
  seed->mark = SAME;
  seed->stripNext = nullptr;
  dotStageProgress progress;
  bool fits = true;
  int same = 0, opposite = 0;
  for (dotTriangle *t = seed, *tail = seed; t; t = t->stripNext) {
    if (mode & DOT_FLIP_PROGRESS) progress.step();
    fits &= dotTriangleOrientStep(t, &tail);
    isOpposite(t) ? opposite++ : same++;
  }

  // Either the triangles that are oriented like the first one (`seed`) are flipped, or all others.
  // This says whether it is the former. Unless the flags in `mode` say otherwise, the smaller
  // number of triangles is flipped.
  bool flipsSame = opposite > same;
  if (mode & DOT_FLIP_SEED) {
    flipsSame = true;
  } else if (fits) {
    if (mode & DOT_FLIP_CONVEX) flipsSame = facesInward(seed);
    if (mode & DOT_FLIP_ASK) {
      while (dpgDriver.flipPrompt(flipsSame ? opposite : same, flipsSame ? same : opposite)) {
        flipsSame = !flipsSame;
      }
      dpgPrint("\nContinuing - ");
    }
  }

  int flipped = 0;
  for (dotTriangle* t = seed; t; t = t->stripNext) {
    if (fits && isOpposite(t) != flipsSame) {
      dotTriangleFlip(octree, t);
      flipped++;
    }
    t->mark = FINISHED;
  }
  return flipped;
}

void dotGroupLogicFlipTriangles(dotOctree* octree, float distance) {
  dotStageScope stage(DOT_STAGE_FLIP);
  dotStageReport("dotGroupLogicFlipTriangles with %d triangles - ",
                 dotOctreeCountTriangles(octree, distance));
  dotOctreeDiscardStrips(octree, distance, DOT_RECORDS_TRIANGLES);
  dotOctreeSetTriangleMarks(octree, distance, UNSEEN);
  int flipped = 0;
  for (dotTriangle* t = dotOctreeGetFirstTriangle(octree, distance); t;
       t = dotOctreeGetNextTriangle(distance, t)) {
    if (t->mark == UNSEEN) flipped += dotTriangleOrientSection(octree, t, dotLogicFlipMode);
  }
  dotStageReport("%d flipped\n", flipped);
}

int dotGroupLogicFlipSeed(dotOctree* octree, dotTriangle* seed) {
  dotStageScope stage(DOT_STAGE_FLIP);
  dotStageReport("dotGroupLogicFlipSeed with seed - ");
  const float distance = seed->group->lod->nearDist;
  dotOctreeDiscardStrips(octree, distance, DOT_RECORDS_TRIANGLES);
  dotOctreeSetTriangleMarks(octree, distance, UNSEEN);
  const int flipped = dotTriangleOrientSection(octree, seed, DOT_FLIP_SEED);
  dotStageReport("%d flipped\n", flipped);
  return flipped;
}
