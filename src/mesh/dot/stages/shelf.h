// Takes the references of finished levels out of the lists at the vertices, where the stages that
// make the next level would look through them again and again.
//
//   dotReferenceShelf shelf(octree);
//   ... finish a level ...
//   shelf.put();
//   ... make the next one ...
//
// Everything is back in its place when the shelf is gone. Until then nothing may delete or replace
// a vertex that finished levels use; their primitives themselves can be deleted.
#pragma once

#include <deque>

#include "geometry/dm/attribute.h"

struct dotOctree;

class dotReferenceShelf {
 public:
  explicit dotReferenceShelf(dotOctree* octree) : octree_(octree) {}
  ~dotReferenceShelf();
  dotReferenceShelf(const dotReferenceShelf&) = delete;

  void put();  // all references of now

 private:
  // What a vertex has in the place of its references.
  struct Entry {
    dmAttribute ref;
    dmAttribute* references;  // newest first
  };
  dotOctree* octree_;
  std::deque<Entry> entries_;
};
