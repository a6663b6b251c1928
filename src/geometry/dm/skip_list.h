// The one priority queue of the process: records in order of a float key, cheapest first, in a skip
// list (W. Pugh, Skip Lists: A Probabilistic Alternative to Balanced Trees, 1990).
//
//   struct Candidate { dmSkipListItem item; dotEdge* edge; };  // the item comes first
//   dmSkipListInit(sizeof(Candidate));
//   ... dmSkipListInsert(&candidate->item, cost);
//   while (dmSkipListNode* cheapest = dmSkipListFirst()) { ... cheapest->bucket ... }
//   dmSkipListFree();
//
// To change a key, remove the item and insert it again. Records with equal keys share a node; a key
// that is no number counts as infinite.
#pragma once

#include <cstddef>
#include <cstdint>

constexpr int32_t DM_SKIP_LIST_LEVELS = 16;  // for 4^16 keys, more than fit into memory

struct dmSkipListItem;

struct dmSkipListNode {
  float key;
  dmSkipListNode* next[DM_SKIP_LIST_LEVELS];  // set up to the node's own level
  dmSkipListItem* bucket;                     // never null
};

// Head of the caller's record.
struct dmSkipListItem {
  dmSkipListNode* node;
  dmSkipListItem* next;  // with the same key
};

// `itemSize` is the size of the caller's record. Earlier contents are forgotten, not freed.
void dmSkipListInit(size_t itemSize);
void dmSkipListFree();  // frees every item that is still in the list

dmSkipListItem* dmSkipListItemCreate();           // pooled; fields not set
void dmSkipListItemDelete(dmSkipListItem* item);  // after dmSkipListRemove; null is ignored

// The item that was first with this key before, null when the key is new.
dmSkipListItem* dmSkipListInsert(dmSkipListItem* item, float key);
void dmSkipListRemove(dmSkipListItem* item);  // the item itself stays the caller's

dmSkipListNode* dmSkipListFirst();  // null when the list is empty

// 0 to 15, each level a quarter as likely as the one below.
int32_t dmSkipListRandomLevel();
