// Every vertex has a list of references to the primitives that use it. This class temporarily
// removes the references to primitives of finished levels of detail. Otherwise the stages that make
// the next level would search through them again and again.
//
//   dotReferenceShelf shelf(octree);
//   ... finish a level ...
//   shelf.put();
//   ... make the next one ...
//
// The destructor restores all references. Until then, no vertex that a finished level uses may be
// deleted or replaced. Primitives of finished levels may be deleted.
#pragma once

#include <deque>

#include "geometry/dm/attribute.h"

struct dotOctree;

class dotReferenceShelf {
 public:
  explicit dotReferenceShelf(dotOctree* octree) : octree_(octree) {}
  ~dotReferenceShelf();
  dotReferenceShelf(const dotReferenceShelf&) = delete;

  void put();  // removes all references that exist now

 private:
  // When put() removes the references from a vertex's list, it leaves this single element there.
  // The element keeps the removed references, so that they can be restored.
  struct Entry {
    dmAttribute ref;
    dmAttribute* references;  // newest first
  };
  dotOctree* octree_;
  std::deque<Entry> entries_;
};
