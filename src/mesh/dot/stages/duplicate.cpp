#include "mesh/dot/stages/duplicate.h"

#include <algorithm>

#include "mesh/dot/octree.h"
#include "mesh/dot/primitive.h"
#include "mesh/dot/stages/stage.h"
#include "mesh/dot/walk.h"

namespace {

// Returns the corner of a triangle at which to look for duplicates. They are found at every corner,
// so the one with the fewest triangles is best.
const dotCoord* searchedCorner(const dotTriangle* triangle) {
  return (*std::min_element(triangle->corners, triangle->corners + 3,
                            [](const dotVertex* a, const dotVertex* b) {
                              return a->coord->corners < b->coord->corners;
                            }))
      ->coord;
}

bool isDuplicate(const dotTriangle* triangle, const dotTriangle* other) {
  return other != triangle && dotTriangleHasCoord(other, triangle->corners[0]->coord) &&
         dotTriangleHasCoord(other, triangle->corners[1]->coord) &&
         dotTriangleHasCoord(other, triangle->corners[2]->coord);
}

}  // namespace

dotTriangle* dotTriangleFindDuplicate(float distance, const dotTriangle* triangle, bool anyGroup) {
  for (dotTriangle* other : dotTrianglesAt(searchedCorner(triangle), distance)) {
    if ((anyGroup || other->group == triangle->group) && isDuplicate(triangle, other)) return other;
  }
  return nullptr;
}

namespace {

// Deletes the duplicates that a triangle has in its group, and returns their number. Only LODs with
// this near distance are searched. Sets `isElsewhere` to true if there is a duplicate in another
// group, which isn't deleted.
int32_t deleteDuplicates(float distance, dotTriangle* triangle, bool* isElsewhere) {
  int32_t count = 0;
  for (dotTriangle* other : dotTrianglesAt(searchedCorner(triangle), distance)) {
    if (!isDuplicate(triangle, other)) continue;
    if (other->group != triangle->group) {
      *isElsewhere = true;
      continue;
    }
    dotGroupClearRecords(triangle->group, DOT_RECORDS_TRIANGLES);
    dotTriangleDelete(other);
    count++;
  }
  return count;
}

}  // namespace

int32_t dotTriangleDeleteDuplicates(float distance, dotTriangle* triangle) {
  bool isElsewhere;
  return deleteDuplicates(distance, triangle, &isElsewhere);
}

bool dotOctreeRemoveDuplicateTriangles(dotOctree* octree, float distance) {
  dotStageScope stage(DOT_STAGE_DUPLICATES);
  dotStageReport("dotOctreeRemoveDuplicateTriangles with %d triangles - ",
                 dotOctreeCountTriangles(octree, distance));
  dotStageProgress progress;
  int32_t count = 0;
  bool areElsewhere = false;
  for (dotTriangle* triangle = dotOctreeGetFirstTriangle(octree, distance); triangle;
       triangle = dotOctreeGetNextTriangle(distance, triangle)) {
    progress.step();
    count += deleteDuplicates(distance, triangle, &areElsewhere);
  }
  dotStageReport("%d duplicates found\n", count);
  return areElsewhere;
}

namespace {

// Whether another line of the group has the same ends. Such a line is in the lists of lines at both
// ends. Both lists are searched in parallel, so the search ends with the shorter one.
bool hasDuplicate(const dotLine* line) {
  const auto isDuplicate = [line](const dmAttribute* ref) {
    if (ref->tag != DOT_REF_LINE || ref->value == line) return false;
    const auto* other = static_cast<const dotLine*>(ref->value);
    return other->group == line->group &&
           ((other->ends[0] == line->ends[0] && other->ends[1] == line->ends[1]) ||
            (other->ends[0] == line->ends[1] && other->ends[1] == line->ends[0]));
  };
  const dmAttribute* a = line->ends[0]->refs;
  const dmAttribute* b = line->ends[1]->refs;
  for (; a && b; a = a->next, b = b->next) {
    if (isDuplicate(a) || isDuplicate(b)) return true;
  }
  return false;
}

}  // namespace

int32_t dotGroupDeleteDuplicateLines(dotGroup* group) {
  int32_t count = 0;
  for (dotLine *line = group->lines, *next; line; line = next) {
    next = line->next;
    if (!hasDuplicate(line)) continue;
    dotGroupClearRecords(group, DOT_RECORDS_LINES);
    dotLineDelete(line);
    count++;
  }
  return count;
}

void dotGroupRemoveDuplicateLines(dotOctree* octree, float distance) {
  dotStageScope stage(DOT_STAGE_DUPLICATES);
  if (dotStageIsReported()) {
    dotStageReport("dotGroupRemoveDuplicateLines with %d lines - ",
                   dotOctreeCountLines(octree, distance));
  }
  int32_t count = 0;
  dotForEachGroup(octree, distance,
                  [&](dotGroup* group) { count += dotGroupDeleteDuplicateLines(group); });
  dotStageReport("%d duplicates found\n", count);
}
