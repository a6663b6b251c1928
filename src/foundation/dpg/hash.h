// Chained hash table with the caller's hash and compare functions.
//
// The table frees only its nodes; keys and values belong to the caller. A new pair is put at the
// front of its bucket, even if an equal key exists. Iteration goes from bucket to bucket, and this
// order appears in output files, so don't change the hash functions.
#pragma once

#include <cstdint>

// Computes the bucket of a key: a number below `bucketCount`.
using dpgHashFunction = uint32_t (*)(const void* key, uint32_t bucketCount);
using dpgHashCompare = int (*)(const void* nodeKey, const void* key);  // returns 0 for equal keys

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
  dpgHashNode* previous;  // the node before `node` in its bucket, or null
};

dpgHash* dpgHashCreate(uint32_t bucketCount, dpgHashFunction hash, dpgHashCompare compare);
void dpgHashFree(dpgHash* table);
void dpgHashFreeWithKeys(dpgHash* table);  // also frees the keys with free()

dpgHashNode* dpgHashAdd(dpgHash* table, const void* key, void* value);

// Return the value of a key (dpgHashFind) or its node (dpgHashFindEntry), or null when the table
// doesn't have the key. Of several equal keys, the one that was added last is found.
void* dpgHashFind(const dpgHash* table, const void* key);
dpgHashNode* dpgHashFindEntry(const dpgHash* table, const void* key);

// Removes the newest pair whose key is equal to `key`. If `value` isn't null, the pair must also
// have that value. Returns the value of the removed pair, or null when there is none. `keyOut`,
// unless it is null, receives the key with which the pair was added.
void* dpgHashRemove(dpgHash* table, const void* key, const void* value, const void** keyOut);

// Go through all pairs: each call returns the next value, and null at the end. A stored null value
// looks like the end. `keyOut`, unless it is null, receives the key.
void* dpgHashIterFirst(dpgHashIter* iter, dpgHash* table, const void** keyOut);
void* dpgHashIterNext(dpgHashIter* iter, const void** keyOut);

// Removes the pair that the iterator returned last and goes on to the next one. Returns the value
// of that one, or null at the end. `keyOut`, unless it is null, receives its key.
void* dpgHashIterRemove(dpgHashIter* iter, const void** keyOut);

// Hash and compare functions for dpgHashCreate: for keys that point to texts, and for keys that are
// themselves a number or pointer.
uint32_t dpgHashString(const void* text, uint32_t bucketCount);
int dpgHashCompareString(const void* a, const void* b);
uint32_t dpgHashInt(const void* key, uint32_t bucketCount);
int dpgHashCompareInt(const void* a, const void* b);

inline const void* dpgHashIntKey(uint64_t number) { return reinterpret_cast<const void*>(number); }
