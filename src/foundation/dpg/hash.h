// Chained hash table with the caller's hash and compare functions.
//
// Keys and values stay the caller's; only the nodes belong to the table. A new pair goes to the
// front of its bucket, and nothing looks for an equal key. Iteration goes by bucket: that order
// shows in output files, so don't replace the hash functions.
#pragma once

#include <cstdint>

using dpgHashFunction = uint32_t (*)(const void* key, uint32_t bucketCount);  // below the count
using dpgHashCompare = int (*)(const void* nodeKey, const void* key);         // 0: equal

struct dpgHashNode {
  dpgHashNode* next;
  const void* key;
  void* value;
};

struct dpgHash {
  dpgHashFunction hash;
  dpgHashCompare compare;
  uint32_t bucketCount;
  dpgHashNode* buckets[];
};

struct dpgHashIter {
  dpgHash* table;
  uint32_t bucket;
  dpgHashNode* node;
  dpgHashNode* previous;  // in the bucket; null at its head
};

dpgHash* dpgHashCreate(uint32_t bucketCount, dpgHashFunction hash, dpgHashCompare compare);
void dpgHashFree(dpgHash* table);
void dpgHashFreeWithKeys(dpgHash* table);  // the keys with free()

dpgHashNode* dpgHashAdd(dpgHash* table, const void* key, void* value);

// The newest pair with an equal key; null when there is none.
void* dpgHashFind(const dpgHash* table, const void* key);
dpgHashNode* dpgHashFindEntry(const dpgHash* table, const void* key);

// Removes the newest pair with an equal key and, unless `value` is null, that very value. Returns
// its value, and its own key through `keyOut` when given; null when nothing matched.
void* dpgHashRemove(dpgHash* table, const void* key, const void* value, const void** keyOut);

// All values, null at the end: a stored null looks like the end. `keyOut` may be null.
void* dpgHashIterFirst(dpgHashIter* iter, dpgHash* table, const void** keyOut);
void* dpgHashIterNext(dpgHashIter* iter, const void** keyOut);

// Removes the current pair and moves on to the next one, whose value is returned.
void* dpgHashIterRemove(dpgHashIter* iter, const void** keyOut);

// Ready-made functions for text keys and for numbers or pointers held in the key itself.
uint32_t dpgHashString(const void* text, uint32_t bucketCount);
int dpgHashCompareString(const void* a, const void* b);
uint32_t dpgHashInt(const void* key, uint32_t bucketCount);
int dpgHashCompareInt(const void* a, const void* b);

inline const void* dpgHashIntKey(uint64_t number) { return reinterpret_cast<const void*>(number); }
