// The one priority queue of the process: records in order of a float key, cheapest first, in a skip
// list (W. Pugh, Skip Lists: A Probabilistic Alternative to Balanced Trees, 1990). Only programs
// outside the repository use this header.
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

// The caller's records are linked into the list by this structure, so it has to be the first member
// of each record.
struct dmSkipListItem {
  dmSkipListNode* node;
  dmSkipListItem* next;  // next item with the same key
};

// Empties the list and prepares it for records of `itemSize` bytes. Items that are still in it
// aren't freed.
void dmSkipListInit(size_t itemSize);
void dmSkipListFree();  // frees every item that is still in the list

dmSkipListItem* dmSkipListItemCreate();           // pooled; fields not set
void dmSkipListItemDelete(dmSkipListItem* item);  // after dmSkipListRemove; null is ignored

// Inserts an item in front of all items with the same key. Returns the item that was the first with
// this key before the call, or null when there was none.
dmSkipListItem* dmSkipListInsert(dmSkipListItem* item, float key);
void dmSkipListRemove(dmSkipListItem* item);  // the item itself stays the caller's

dmSkipListNode* dmSkipListFirst();  // null when the list is empty

// Returns a random number from 0 to 15, the highest level of the skip list on which a new node is
// linked. Each number is a quarter as likely as the one below.
int32_t dmSkipListRandomLevel();
