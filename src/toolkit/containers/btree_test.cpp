/*
 * Tests a red-black tree: random changes checked against a std::map, equal items, neighbours,
 * nodes lent by the caller, building from a sorted table, and printing. The tree holds pointers to
 * the tests' own integers, so the tests can compare addresses as well as values. Two helpers walk
 * a tree: blackHeight checks its structure and itemsOf lists its values. Failures in blackHeight
 * don't end a test by themselves, so the long loops assert HasFailure() to stop at the first
 * broken step.
 */
#include "toolkit/containers/btree.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>
#include <numeric>
#include <random>
#include <string>
#include <vector>

#include "toolkit/files/stream.h"
#include "toolkit/memory/array.h"
#include "toolkit/report/console.h"

namespace {

// Returns the number of black nodes on each path, and fails if the tree isn't balanced.
int blackHeight(const btkTreeNode* node) {
  // A missing child counts as one black node, so a lone black node gives 2 and a lone red one
  // gives 1.
  if (!node) return 1;
  const bool isRed = !node->isBlack;
  for (const btkTreeNode* child : {node->left, node->right}) {
    if (!child) continue;
    EXPECT_EQ(child->parent, node);
    EXPECT_FALSE(isRed && !child->isBlack);
  }
  const int left = blackHeight(node->left);
  EXPECT_EQ(left, blackHeight(node->right));
  return left + !isRed;
}

// Passing null to next_btree_node starts at the first item in the given direction, and a null
// result ends the walk.
std::vector<int> itemsOf(const btkTree* tree, btkTreeWay way) {
  std::vector<int> items;
  for (btkTreeNode* node = nullptr; (node = next_btree_node(tree, node, way));) {
    items.push_back(*static_cast<int*>(node->item));
  }
  return items;
}

// The node must stay the first member, because the test casts the tree's btkTreeNode pointers to
// Note pointers.
struct Note {
  btkTreeNode node;
  int64_t text[4];
};

}  // namespace

TEST(Tree, KeepsOrderAndNodes) {
  // The fixed seed repeats the same steps in each run, so a failure can be reproduced.
  std::mt19937 random(3);
  std::vector<int> items(300);
  std::iota(items.begin(), items.end(), 0);
  btkTree* tree = btree_pool_create(3, 40, sizeof(Note), nullptr);
  std::map<int, btkTreeNode*> expected;
  for (int step = 0; step < 6000; step++) {
    const int item = random() % items.size();
    if (random() % 2) {
      btkTreeNode* node = btree_add_item_sized(tree, &items[item], sizeof(Note), compare_int_ptr);
      ASSERT_EQ(node != nullptr, !expected.contains(item));
      if (node) {
        auto& text = reinterpret_cast<Note*>(node)->text;
        // The extra bytes of a new node must be zero, even if its memory served an earlier item.
        // The mark item + 1 is never 0, so a leftover would show up here.
        ASSERT_THAT(text, testing::Each(0));
        text[3] = item + 1;
        expected[item] = node;
      }
    } else {
      // `item` is a local variable, so the tree has to find the entry by value, not by address.
      // The result must match the number of erased map entries, 0 or 1.
      ASSERT_EQ(btree_remove_item(tree, &item, compare_int_ptr), expected.erase(item));
    }
    // Walks tree and map side by side. Each item must still be in the node it was given when
    // added, with its mark intact, so removals may not move items between nodes.
    const btkTreeNode* node = nullptr;
    for (const auto& [key, kept] : expected) {
      node = next_btree_node(tree, node, BTK_TREE_UP);
      ASSERT_EQ(node, kept);
      ASSERT_EQ(node->item, &items[key]);
      ASSERT_EQ(reinterpret_cast<const Note*>(node)->text[3], key + 1);
    }
    // `node` is now the last one, or null if the tree is empty, and a downward walk must start
    // with the same.
    ASSERT_EQ(node, next_btree_node(tree, nullptr, BTK_TREE_DOWN));
    if (step % 10 == 0) blackHeight(btree_root(tree));
    ASSERT_FALSE(HasFailure());
  }
  EXPECT_EQ(btree_add_item_sized(tree, &items[0], sizeof(Note) + 8, compare_int_ptr), nullptr);
  btree_free(&tree);
  EXPECT_EQ(tree, nullptr);
}

TEST(Tree, PutsEqualItemsOnTheSideThatIsAskedFor) {
  int items[] = {1, 1, 1, 0, 2};
  for (btkTreeEqual equal : {BTK_TREE_BEFORE, BTK_TREE_BEHIND}) {
    btkTree* tree = btree_create(0);
    for (int& item : items) btree_insert_item(tree, &item, compare_int_ptr, equal);
    std::vector<void*> order;
    for (btkTreeNode* node = nullptr; (node = next_btree_node(tree, node, BTK_TREE_UP));) {
      order.push_back(node->item);
    }
    // The three equal items can be told apart only by address. Inserted before its equals, each
    // goes to the front, which gives the indexes 3, 2, 1, 0, 4; inserted behind them, they give 3,
    // 0, 1, 2, 4.
    const int first = equal == BTK_TREE_BEFORE ? 2 : 0;
    EXPECT_THAT(order, testing::ElementsAre(&items[3], &items[first], &items[1], &items[2 - first],
                                            &items[4]));
    btkTreeNode* const there = btree_find_item(tree, &items[4], compare_int_ptr);
    EXPECT_EQ(btree_insert_item(tree, &items[4], compare_int_ptr, BTK_TREE_REFUSE), there);
    btree_free(&tree);
  }
}

TEST(Tree, FindsNeighbours) {
  int items[] = {10, 20, 30};
  btkTree* tree = btree_create(0);
  for (int& item : items) btree_add_item(tree, &item, compare_int_ptr);
  const auto itemOf = [](const btkTreeNode* node) {
    return node ? *static_cast<int*>(node->item) : 0;
  };
  // A 0 stands for a missing neighbour, which is clear because no item is 0. The keys lie below,
  // between and above the items, and none of them is in the tree.
  const struct {
    int key, node, lower, higher;
  } cases[] = {{5, 0, 0, 10}, {25, 0, 20, 30}, {35, 0, 30, 0}};
  for (const auto& c : cases) {
    btkTreeNode *node, *lower, *higher;
    EXPECT_EQ(btree_find_neighbours(tree, &c.key, compare_int_ptr, &node, &lower, &higher), 0);
    EXPECT_EQ(itemOf(lower), c.lower) << c.key;
    EXPECT_EQ(itemOf(higher), c.higher) << c.key;
  }
  btree_free(&tree);
}

// The tree must neither free nor reuse nodes of the caller.
TEST(Tree, TakesNodesThatAreLent) {
  int items[] = {1, 2, 3};
  btkTree* tree = btree_create(1);
  btkTreeNode lent;
  btkTreeNode* node = &lent;
  EXPECT_EQ(insert_into_btree(tree, &node, &items[1], compare_int_ptr, BTK_TREE_REFUSE), 1);
  EXPECT_EQ(btree_find_item(tree, &items[1], compare_int_ptr), &lent);
  btree_delete_node(tree, &lent);
  EXPECT_NE(btree_add_item(tree, &items[0], compare_int_ptr), &lent);
  btree_free(&tree);
}

// The table grows by one item at the end of each pass, so the tree is built from 0 to 299 items
// and every shape of the lowest level occurs.
TEST(Tree, IsBuiltOfSortedItems) {
  std::vector<int> items(300);
  std::iota(items.begin(), items.end(), 0);
  int** table = static_cast<int**>(har_alloc(sizeof(int*), 10));
  for (int count = 0; count < 300; count++) {
    btkTree* tree = btree_threaded_build(&table);
    EXPECT_EQ(itemsOf(tree, BTK_TREE_UP), std::vector(items.begin(), items.begin() + count));
    // The last `count` elements in reverse are the lowest items, highest first: a count of 3 gives
    // 2, 1, 0.
    EXPECT_EQ(itemsOf(tree, BTK_TREE_DOWN), std::vector(items.rend() - count, items.rend()));
    blackHeight(btree_root(tree));
    // Removing every third item shows whether the built tree can also be rebalanced later.
    for (int i = 0; i < count; i += 3) btree_remove_item(tree, &items[i], compare_int_ptr);
    blackHeight(btree_root(tree));
    btree_free(&tree);
    ASSERT_FALSE(HasFailure()) << count;
    int* const next = &items[count];
    har_append(&table, 1, &next);
  }
  har_free(&table);
}

// The highest item comes first and each level is indented by three more spaces, so the tree
// appears turned on its side with the root 2 at the left. Adding 4 makes 1 and 3 black and leaves
// 4 red.
TEST(Tree, IsPrintedLyingDown) {
  int items[] = {1, 2, 3, 4};
  btkTree* tree = btree_create(0);
  for (int& item : items) btree_add_item(tree, &item, compare_int_ptr);
  testing::internal::CaptureStdout();
  btree_print(tree, [](void* item) { msg_printf("%d", *static_cast<int*>(item)); });
  fflush(stdout);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "       [R] 4\n    [B] 3\n [B] 2\n    [B] 1\n\n\n");
  testing::internal::CaptureStdout();
  btree_fprint(pfa_stdout(), tree,
               [](pfa* stream, void* item) { pfa_printf(stream, "%d", *static_cast<int*>(item)); });
  pfa_flush(pfa_stdout());
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "       [R] 4\n    [B] 3\n [B] 2\n    [B] 1\n\n\n");
  btree_free(&tree);
}
