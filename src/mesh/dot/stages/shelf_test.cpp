/*
 * Builds the same three-level mesh twice, once with a shelf and once without, and requires the
 * same reference lists in the same order at the end. Both runs go through `makeLevels`, where an
 * empty optional stands for the run without a shelf. The fixed random seed makes the two meshes
 * comparable.
 */
#include "mesh/dot/stages/shelf.h"

#include <gtest/gtest.h>

#include <optional>

#include "mesh/dot/test_mesh.h"

namespace {

using Lists = std::vector<std::vector<size_t>>;

// Vertices without references contribute an empty list, so that the lists of two meshes correspond
// by index.
std::vector<std::vector<const void*>> references(const dotOctree* octree) {
  std::vector<std::vector<const void*>> lists;
  forEachCoord(octree->root, [&](const dotOctreeNode*, const dotCoord* coord) {
    for (const dotVertex* vertex = coord->vertices; vertex; vertex = vertex->next) {
      lists.emplace_back();
      for (const dmAttribute* ref = vertex->refs; ref; ref = ref->next) {
        lists.back().push_back(ref->value);
      }
    }
  });
  return lists;
}

// Makes three levels on the same positions. Parts of the first two are deleted while the next one
// is made.
Lists makeLevels(TestMesh* mesh, std::optional<dotReferenceShelf>* shelf) {
  std::mt19937 random(3);
  const auto vertex = [&] { return mesh->normal(random() % 4, random() % 4, 0, random() % 2); };
  dotGroup* last = nullptr;
  for (const int level : {0, 1, 2}) {
    dotGroup* group = mesh->groupAt(level);
    for (int i = 0; i < 60; i++) {
      dotTriangleCreate(mesh->octree, group, vertex(), vertex(), vertex());
      dotLineCreate(mesh->octree, group, vertex(), vertex());
      // The last level is on the shelf by now, so this deletes primitives whose references were
      // removed from the vertices' lists.
      if (last && last->triangles && i % 2) dotTriangleDelete(last->triangles);
    }
    if (*shelf && level < 2) {
      (*shelf)->put();
      // After put() a list holds at most the one element that keeps the removed references.
      for (const auto& list : references(mesh->octree)) EXPECT_LE(list.size(), 1u);
    }
    last = group;
  }
  // Runs the destructor while the mesh still exists. Level 2 was not shelved, so its references
  // are in the lists at this moment and must stay ahead of the restored ones.
  shelf->reset();
  EXPECT_EQ(meshFault(mesh->octree), "");

  // Records are numbered, since their addresses differ between two meshes.
  std::map<const void*, size_t> numbers;
  forEachGroup(mesh->octree, [&](const dotGroup* group) {
    for (const dotTriangle* t = group->triangles; t; t = t->next)
      numbers.emplace(t, numbers.size());
    for (const dotLine* l = group->lines; l; l = l->next) numbers.emplace(l, numbers.size());
  });
  Lists lists;
  for (const auto& list : references(mesh->octree)) {
    lists.emplace_back();
    // at() throws for a reference to a record that is in no group, so a leftover reference to a
    // deleted primitive is noticed.
    for (const void* value : list) lists.back().push_back(numbers.at(value));
  }
  return lists;
}

}  // namespace

TEST(dotReferenceShelf, PutsEverythingBackInItsPlace) {
  TestMesh plain(false), shelved(false);
  std::optional<dotReferenceShelf> none, shelf;
  shelf.emplace(shelved.octree);
  EXPECT_EQ(makeLevels(&shelved, &shelf), makeLevels(&plain, &none));
}
