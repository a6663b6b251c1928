/*
 * Checks the ID path functions and the name search of the tree library on a small assembly tree
 * built by hand. The library reaches the nodes through drcpHooks, which the fixture's constructor
 * points at the fields of the local dvfAssembly. The nodes are members of the fixture and
 * GoogleTest makes a new fixture for each test, so a test may change them without affecting the
 * next.
 */
#include "foundation/drcp/tree.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "foundation/drcp/hooks.h"

// The test's own kind of tree, which the hooks give access to.
struct dvfAssembly {
  // Serves as the name too, because the assemblyName hook returns the same field.
  const char* id;
  dvfAssembly* next;
  dvfAssembly* child;
  dvfAssembly* definition;
  bool isSubstitute = true;
  int32_t refCount = 1;
  dvfStateItem* states = nullptr;
};

// Empty because the tests only compare the address of an item.
struct dvfStateItem {};

namespace {

// The top has the children 5 (a leaf), 7 and 9 (instances of a definition with 1 and 2), and
// another 5 (with 3).
class drcpTree : public testing::Test {
 protected:
  drcpTree() {
    drcpHooks.assemblyNext = [](const dvfAssembly* node) { return node->next; };
    drcpHooks.assemblyFirstChild = [](const dvfAssembly* node) { return node->child; };
    drcpHooks.assemblyInstanceOf = [](const dvfAssembly* node) { return node->definition; };
    drcpHooks.assemblyId = [](const dvfAssembly* node) { return node->id; };
    drcpHooks.assemblyIsSubstitute = [](const dvfAssembly* node) { return node->isSubstitute; };
    drcpHooks.assemblyRefCount = [](const dvfAssembly* node) { return node->refCount; };
    drcpHooks.assemblyName = [](const dvfAssembly* node) { return node->id; };
    drcpHooks.assemblyAddState = [](dvfAssembly* node, dvfStateItem* item) { node->states = item; };
  }

  dvfAssembly* find(std::initializer_list<int32_t> ids) {
    return drcpTreeFindIdPath(&leaf5, ids.size(), ids.begin(), 1);
  }

  // Children and later siblings are declared first, so each initializer points to a member that
  // already exists. The sibling chain below the top runs leaf5, node7, node9, node5.
  dvfAssembly part2 = {"2", nullptr, nullptr, nullptr};
  dvfAssembly part1 = {"1", &part2, nullptr, nullptr, true, 2};
  dvfAssembly definition = {nullptr, nullptr, &part1, nullptr};
  dvfAssembly part3 = {"3", nullptr, nullptr, nullptr, false};
  dvfAssembly node5 = {"5", nullptr, &part3, nullptr};
  dvfAssembly node9 = {"9", &node5, nullptr, &definition};
  dvfAssembly node7 = {"7", &node9, nullptr, &definition};
  dvfAssembly leaf5 = {"5", &node7, nullptr, nullptr};
  dvfAssembly top = {"0", nullptr, &leaf5, nullptr};
};

TEST_F(drcpTree, FindIdPath) {
  EXPECT_EQ(find({5}), &leaf5);
  EXPECT_EQ(find({5, 3}), &part3) << "the leaf of the same id is passed";
  // Node 9 has no child of its own, so 2 is reached through its definition, as the sibling after
  // part 1.
  EXPECT_EQ(find({9, 2}), &part2);
  EXPECT_EQ(find({9, 3}), nullptr);
  EXPECT_EQ(find({}), nullptr);
}

TEST_F(drcpTree, CollectIdPaths) {
  int32_t ids[kIdPathLevels + 1];
  drcpIdPath* list = nullptr;
  EXPECT_EQ(drcpTreeCollectIdPaths(&top, ids, 0, &list), 1);
  std::string text;
  while (list) {
    for (int32_t i = 0; i < list->count; i++)
      text += (i ? ":" : " ") + std::to_string(list->ids[i]);
    drcpIdPath* next = list->next;
    free(list);
    list = next;
  }
  // Read from the end, this is the order of the tree with each node before its children: 5, 7,
  // 7:1, 7:2, 9, 9:1, 9:2, 5.
  EXPECT_EQ(text, " 5 9:2 9:1 9 7:2 7:1 7 5") << "newest first; part 3 is no substitute";
}

TEST_F(drcpTree, OrderByIdPath) {
  drcpIdPathText records[] = {
      {&records[1], "7:1"}, {&records[2], "9"}, {&records[3], "8"},
      {&records[4], "5:3"}, {nullptr, "7"},
  };
  node5.child = &part3;
  part3.child = &part2;
  std::string text;
  for (drcpIdPathText* r = drcpTreeOrderByIdPath(records, &top); r; r = r->next) {
    text += std::string(" ") + r->path;
  }
  // Later siblings come first, 5 then 9 then 7, yet 7 still precedes its own child 7:1. The record
  // 8 matches no node and is left out.
  EXPECT_EQ(text, " 5:3 9 7 7:1");
}

TEST_F(drcpTree, VisitNamedItems) {
  dvfStateItem item;
  part2.id = "Bolt";
  EXPECT_EQ(drcpTreeVisitNamedItems(&top, "3", true, &item), &part3);
  EXPECT_EQ(part3.states, nullptr);
  EXPECT_EQ(drcpTreeVisitNamedItems(&top, "BOLT", false, &item), &part2)
      << "through its definition";
  EXPECT_EQ(part2.states, &item);
  EXPECT_EQ(drcpTreeVisitNamedItems(&top, "nut", false, &item), nullptr);
}

}  // namespace
