/*
 * Keeps one process-wide skip list in which each distinct key has one node, whose bucket chains
 * the items of that key, newest first. Insertion and removal both begin with findBefore, which
 * collects the predecessor on each level in use, and then relink these predecessors. Nodes and
 * items come from pools, and items can only be created after dmSkipListInit has set their size.
 * The list and the random bits share one static without a lock, so calls must not overlap.
 */
#include "geometry/dm/skip_list.h"

#include <cassert>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "foundation/dpg/pool.h"

static_assert(dpgPoolWords<dmSkipListNode>() == 18);

namespace {

constexpr int32_t kDrawsInAWord = 15;  // each draw takes two bits, and rand() has 31

struct {
  uint32_t itemWords = 0;
  int32_t top = -1;  // highest level in use
  uint32_t randomWord = 0;
  int32_t drawsLeft = 0;
  dmSkipListNode head = {};
} list;

// The nodes of the list are linked on several levels; the higher the level, the more nodes a link
// skips. Sets before[level] to the last node on this level whose key is below `key`, for each level
// in use.
void findBefore(float key, dmSkipListNode* before[DM_SKIP_LIST_LEVELS]) {
  dmSkipListNode* node = &list.head;
  // The search can go on from the same node one level down, because a node that is linked on one
  // level is linked on all lower ones too.
  for (int32_t level = list.top; level >= 0; level--) {
    while (node->next[level] && node->next[level]->key < key) node = node->next[level];
    before[level] = node;
  }
}

dmSkipListNode* insertNode(float key, dmSkipListNode* before[DM_SKIP_LIST_LEVELS]) {
  int32_t level = dmSkipListRandomLevel();
  // The list grows by one level at a time: with top 2 and a draw of 7, the node gets level 3.
  // findBefore hasn't set before[3], and the new level is empty, so the head precedes the node
  // there.
  if (level > list.top) {
    level = ++list.top;
    before[level] = &list.head;
  }
  auto* node = static_cast<dmSkipListNode*>(dpgPoolAlloc(dpgPoolWords<dmSkipListNode>(), false));
  node->key = key;
  node->bucket = nullptr;
  for (; level >= 0; level--) {
    node->next[level] = before[level]->next[level];
    before[level]->next[level] = node;
  }
  return node;
}

void removeNode(dmSkipListNode* node) {
  dmSkipListNode* before[DM_SKIP_LIST_LEVELS];
  findBefore(node->key, before);
  // The first level on which the predecessor doesn't lead to this node is above the node's own
  // level, so the loop ends there.
  for (int32_t level = 0; level <= list.top && before[level]->next[level] == node; level++) {
    before[level]->next[level] = node->next[level];
  }
  while (list.top >= 0 && !list.head.next[list.top]) list.top--;
  dpgPoolDelete(node);
}

}  // namespace

void dmSkipListInit(size_t itemSize) {
  list = {};
  list.itemWords = static_cast<uint32_t>((itemSize + 7) / 8);
}

void dmSkipListFree() {
  // Following level 0 is enough, as each node is linked there. The higher links of the head dangle
  // until it is cleared below.
  while (dmSkipListNode* node = list.head.next[0]) {
    list.head.next[0] = node->next[0];
    while (dmSkipListItem* item = node->bucket) {
      node->bucket = item->next;
      dmSkipListItemDelete(item);
    }
    dpgPoolDelete(node);
  }
  list.head = {};
  list.top = -1;
}

dmSkipListItem* dmSkipListItemCreate() {
  assert(list.itemWords);  // call dmSkipListInit first
  return static_cast<dmSkipListItem*>(dpgPoolAlloc(list.itemWords, false));
}

void dmSkipListItemDelete(dmSkipListItem* item) { dpgPoolFree(item, list.itemWords); }

dmSkipListItem* dmSkipListInsert(dmSkipListItem* item, float key) {
  if (std::isnan(key)) key = std::numeric_limits<float>::infinity();
  dmSkipListNode* before[DM_SKIP_LIST_LEVELS];
  findBefore(key, before);
  // In an empty list findBefore sets nothing, so before[0] must not be read.
  dmSkipListNode* node = list.top < 0 ? nullptr : before[0]->next[0];
  if (!node || node->key != key) node = insertNode(key, before);
  dmSkipListItem* first = node->bucket;
  item->node = node;
  item->next = first;
  node->bucket = item;
  return first;
}

void dmSkipListRemove(dmSkipListItem* item) {
  dmSkipListNode* node = item->node;
  assert(node->bucket);
  dmSkipListItem** link = &node->bucket;
  while (*link && *link != item) link = &(*link)->next;
  if (*link) *link = item->next;
  if (!node->bucket) removeNode(node);
}

dmSkipListNode* dmSkipListFirst() { return list.head.next[0]; }

int32_t dmSkipListRandomLevel() {
  for (int32_t level = 0;; level++) {
    if (!list.drawsLeft) {
      list.randomWord = static_cast<uint32_t>(rand());
      list.drawsLeft = kDrawsInAWord;
    }
    // Only a draw of 0, one of four values, raises the level. A word ending in the bits 110000
    // gives the draws 0, 0 and 3, thus level 2.
    const uint32_t draw = list.randomWord & 3;
    list.randomWord >>= 2;
    list.drawsLeft--;
    if (draw || level == DM_SKIP_LIST_LEVELS - 1) return level;
  }
}
