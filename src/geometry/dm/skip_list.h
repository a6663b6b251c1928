// The one priority queue of the process: records in order of a float key, cheapest first, in a skip
// list (W. Pugh, Skip Lists: A Probabilistic Alternative to Balanced Trees, 1990).
//
//   struct Candidate { dmSkipListItem item; dotEdge* edge; };  // the item comes first
//   dmSkipListInit(sizeof(Candidate));
//   ... dmSkipListInsert(&candidate->item, cost);
//   while (dmSkipListNode* cheapest = dmSkipListFirst()) { ... cheapest->bucket ... }
//   dmSkipListFree();
//
// To change a key, remove the item and insert it again. Records with equal keys share a node. A NaN
// key counts as infinite.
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

// Has to be the first member of the caller's record.
struct dmSkipListItem {
  dmSkipListNode* node;
  dmSkipListItem* next;  // next item with the same key
};

// Begins an empty list for records of `itemSize` bytes. Items of an earlier list aren't freed.
void dmSkipListInit(size_t itemSize);
void dmSkipListFree();  // frees every item that is still in the list

dmSkipListItem* dmSkipListItemCreate();           // pooled; fields not set
void dmSkipListItemDelete(dmSkipListItem* item);  // after dmSkipListRemove; null is ignored

// Inserts an item. Returns the item that was first with this key before, or null when the key is
// new.
dmSkipListItem* dmSkipListInsert(dmSkipListItem* item, float key);
void dmSkipListRemove(dmSkipListItem* item);  // the item itself stays the caller's

dmSkipListNode* dmSkipListFirst();  // null when the list is empty

// Returns a random level from 0 to 15. Each level is a quarter as likely as the one below.
int32_t dmSkipListRandomLevel();
