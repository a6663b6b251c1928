#include "mesh/dot/stages/hull.h"

#include <libqhull_r/qhull_ra.h>

#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <vector>

#include "foundation/dpg/memory.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/walk.h"

namespace {

using Facet = std::vector<int32_t>;  // indices of its points, clockwise as seen from outside

// Reads the facets of the hull that was just computed. Returns false after an error. The hull
// library reports errors with longjmp, so this function must have no local object with a
// destructor.
bool readFacets(qhT* qh, std::vector<Facet>* facets) {
  if (setjmp(qh->errexit) != 0) return false;
  qh->NOerrexit = False;
  facetT* facet;
  FORALLfacets {
    setT* vertices = qh_facet3vertex(qh, facet);
    facets->emplace_back();
    vertexT *vertex, **vertexp;
    FOREACHvertex_(vertices) facets->back().push_back(qh_pointid(qh, vertex->point));
    qh_settempfree(qh, &vertices);
  }
  qh->NOerrexit = True;
  return true;
}

// Computes the convex hull. Returns false if the points lie in a plane.
bool findFacets(const float* points, int32_t count, std::vector<Facet>* facets) {
  // Move the points to the origin, so that the tolerances of the hull library fit the size of the
  // mesh.
  std::vector<coordT> coordinates(points, points + 3 * size_t(count));
  for (size_t i = 3; i < coordinates.size(); i++) coordinates[i] -= coordinates[i % 3];
  std::fill_n(coordinates.begin(), 3, 0);

  char options[] = "qhull Pp C-0";  // no warnings; merge coplanar facets
  char* text = nullptr;
  size_t size = 0;
  FILE* errors = open_memstream(&text, &size);
  if (!errors) return false;

  qhT qh;
  qh_zero(&qh, errors);
  const bool found =
      qh_new_qhull(&qh, 3, count, coordinates.data(), False, options, nullptr, errors) == 0 &&
      readFacets(&qh, facets);
  qh.NOerrexit = True;
  qh_freeqhull(&qh, !qh_ALL);
  int blocks, bytes;
  qh_memfreeshort(&qh, &blocks, &bytes);
  fclose(errors);
  free(text);
  return found;
}

}  // namespace

void dotGroupAddHullFacets(dotOctree* octree, dotGroup* group, const float* points,
                           const std::vector<std::vector<int32_t>>& facets) {
  for (const Facet& facet : facets) {
    std::vector<dotVertex*> corners;
    for (const int32_t i : facet) {
      corners.push_back(
          dotOctreeAddVertex(octree, DOT_VERTEX_PLAIN, points + 3 * i, nullptr, nullptr, nullptr));
    }
    for (size_t i = 2; i < corners.size(); i++) {
      dotTriangleCreate(octree, group, corners[0], corners[i], corners[i - 1]);
    }
  }
}

int dotGroupBuildHull(dotOctree* octree, dotGroup* group, const float* points, int32_t count) {
  std::vector<Facet> facets;
  if (!findFacets(points, count, &facets)) return -1;
  dotGroupClearRecords(group, DOT_RECORDS_TRIANGLES);
  dotGroupAddHullFacets(octree, group, points, facets);
  return 0;
}

void dotGroupReplaceByHull(dotOctree* octree, dotGroup* group, float* points) {
  int32_t count = 0;
  std::vector<dotTriangle*> old;
  std::vector<dotCoord*> taken;
  for (dotTriangle* triangle = group->triangles; triangle; triangle = triangle->next) {
    old.push_back(triangle);
    for (const dotVertex* corner : triangle->corners) {
      if (corner->coord->mark) continue;
      corner->coord->mark = 1;
      taken.push_back(corner->coord);
      std::copy_n(corner->coord->pos, 3, points + 3 * count++);
    }
  }
  for (dotCoord* coord : taken) coord->mark = 0;
  if (count < 4 || dotGroupBuildHull(octree, group, points, count) != 0) return;
  for (dotTriangle* triangle : old) dotTriangleDelete(triangle);
  group->kind = DOT_VERTEX_PLAIN;
}

void dotOctreeBoundingVolume(dotOctree* octree, float distance) {
  const uint32_t start = dotOctreeCountTriangles(octree, distance);
  if (start == 0) return;
  const dotStageScope stage(DOT_STAGE_BOUNDING_VOLUME);
  dotStageReport("dotOctreeBoundingVolume with %d triangles - ", start);
  dotOctreeClearCoordMarks(octree->root);
  std::vector<float> points(3 * size_t(octree->coordCount));
  dotForEachGroup(octree, distance,
                  [&](dotGroup* group) { dotGroupReplaceByHull(octree, group, points.data()); });
  const double count = dotOctreeCountTriangles(octree, distance);
  dotStageReport("%4.1f%% Reduction\n", (start - count) * 100 / start);
}
