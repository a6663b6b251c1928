// Tools shared by the clean-up and reduction stages: the name of the current stage, progress
// messages, a loop over the triangles at a position, and a queue of candidates.
//
// A stage takes an octree and a near distance, and changes only the LODs with that distance, or all
// LODs for kLodEvery. Its parameters are set beforehand by its own dotGroupSet... function. They
// apply to the calling thread until they are set again. A stage doesn't change its parameters and
// keeps its state in local objects, so several threads can work at the same time, each on its own
// octree.
//
//   dotStageScope stage(DOT_STAGE_WELD);
//   dotStageReport("dotGroupWeldTriangles with %d points - ", octree->coordCount);
//   dotStageProgress progress;
//   ... progress.step(); ...
//   dotStageReport("%d welds made\n", welds);
//
// Before you change or delete a primitive, call dotGroupClearRecords for its group. This takes no
// time if the records are deleted already.
#pragma once

#include <cassert>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "geometry/dm/attribute.h"
#include "geometry/dmd/vector.h"
#include "mesh/dot/group.h"
#include "mesh/dot/lod.h"
#include "mesh/dot/octree.h"
#include "mesh/dot/triangle.h"
#include "mesh/dot/vertex.h"

enum dotStage : int32_t {
  DOT_STAGE_NONE = 0,
  DOT_STAGE_DUPLICATES = 1,
  DOT_STAGE_WELD = 2,  // points, edges and normals
  DOT_STAGE_SMALL_TRIANGLES = 3,
  DOT_STAGE_FLIP = 4,
  DOT_STAGE_NORMALS = 5,
  DOT_STAGE_DECIMATE = 6,
  DOT_STAGE_BOUNDING_VOLUME = 7,
  DOT_STAGE_REDUCE_EDGES = 8,
};

// The step of cleaning up or reducing a mesh that is running in this thread, or DOT_STAGE_NONE.
extern constinit thread_local dotStage dotOptimiseStage;

class dotStageScope {
 public:
  explicit dotStageScope(dotStage stage) {
    assert(dotOptimiseStage == DOT_STAGE_NONE);
    dotOptimiseStage = stage;
  }
  ~dotStageScope() { dotOptimiseStage = DOT_STAGE_NONE; }
  dotStageScope(const dotStageScope&) = delete;
};

// dotStageReport prints messages about a stage, but only if DOT_MONITOR_STAGES is on.
// dotStageIsReported returns whether it is.
bool dotStageIsReported();
void dotStageReport(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Updates the progress display at the first step and then after every `interval` steps.
class dotStageProgress {
 public:
  explicit dotStageProgress(int32_t interval = 1000) : interval_(interval) {}
  void step() {
    if (--left_ >= 0) return;
    left_ = interval_;
    update();
  }

 private:
  static void update();
  int32_t interval_;
  int32_t left_ = 0;
};

inline bool dotGroupIsSelected(const dotGroup* group, float distance) {
  return distance == kLodEvery || (group->lod && group->lod->nearDist == distance);
}

// Calls `visit` for every group in LODs with this near distance. `visit` may delete the group and
// add others.
template <class Visit>
void dotForEachGroup(const dotOctree* octree, float distance, Visit visit) {
  for (const dotLodSet* set = octree->lodSets; set; set = set->next) {
    for (const dotLod* lod = set->lods; lod; lod = lod->next) {
      for (dotGroup *group = lod->groups, *next; group; group = next) {
        next = group->next;
        if (dotGroupIsSelected(group, distance)) visit(group);
      }
    }
  }
}

// Returns the position in double precision.
inline dmdVector dotCoordPosition(const dotCoord* coord) {
  return {coord->pos[0], coord->pos[1], coord->pos[2]};
}

inline bool dotTriangleHasCoord(const dotTriangle* triangle, const dotCoord* coord) {
  return triangle->corners[0]->coord == coord || triangle->corners[1]->coord == coord ||
         triangle->corners[2]->coord == coord;
}

// Loops over the triangles at a position that belong to LODs with the given near distance, the
// newest vertex first, and for each vertex the newest triangle first.
//
//   for (dotTriangle* triangle : dotTrianglesAt(coord, distance)) { ... }
//
// The loop body may delete the current triangle or change its corners. After any other change of
// the mesh, start a new loop.
class dotTrianglesAt {
 public:
  dotTrianglesAt(const dotCoord* coord, float distance)
      : vertex_(coord->vertices), distance_(distance) {}

  class iterator {
   public:
    iterator(const dotVertex* vertex, float distance)
        : vertex_(vertex), ref_(vertex ? vertex->refs : nullptr), distance_(distance) {
      ++*this;
    }
    dotTriangle* operator*() const { return triangle_; }
    bool operator!=(std::nullptr_t) const { return triangle_ != nullptr; }
    iterator& operator++() {
      for (triangle_ = nullptr; vertex_;) {
        while (ref_) {
          const dmAttribute* ref = ref_;
          ref_ = ref_->next;
          if (ref->tag != DOT_REF_TRIANGLE) continue;
          auto* triangle = static_cast<dotTriangle*>(ref->value);
          if (!dotGroupIsSelected(triangle->group, distance_)) continue;
          triangle_ = triangle;
          return *this;
        }
        vertex_ = vertex_->next;
        ref_ = vertex_ ? vertex_->refs : nullptr;
      }
      return *this;
    }

   private:
    const dotVertex* vertex_;
    const dmAttribute* ref_;  // the reference that ++ examines next
    float distance_;
    dotTriangle* triangle_;
  };
  iterator begin() const { return {vertex_, distance_}; }
  std::nullptr_t end() const { return nullptr; }

 private:
  const dotVertex* vertex_;
  float distance_;
};

struct dotCandidate {
  dotCoord* coord;  // null after drop()
  float cost;
};

// A priority queue of positions: the cheapest comes first, and among equal costs the newest. A
// position may have several entries.
class dotQueue {
 public:
  dotQueue() = default;
  ~dotQueue();
  dotQueue(const dotQueue&) = delete;

  dotCandidate* add(dotCoord* coord, float cost);

  // Removes a candidate (a position with its cost) from anywhere in the queue, in constant time.
  // Don't use the pointer afterwards.
  void drop(dotCandidate* candidate) {
    assert(candidate->coord);
    candidate->coord = nullptr;
  }

  const dotCandidate* first();  // null when the queue is empty
  dotCoord* pop();              // returns the first position and removes it; null when empty

 private:
  // Entries are stored by value in a heap, since a linked structure would take most of the time of
  // a stage.
  struct Entry {
    float cost;
    uint32_t age;  // counts up: newer entries have greater numbers
    dotCandidate* candidate;

    bool operator<(const Entry& other) const {
      return cost != other.cost ? cost > other.cost : age < other.age;
    }
  };
  void removeFirst();

  std::vector<Entry> heap_;
  uint32_t age_ = 0;
};
