#include "foundation/dpg/hash.h"

#include <cassert>
#include <cstring>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"

namespace {

uint32_t bucketOf(const dpgHash* table, const void* key) {
  const uint32_t bucket = table->hash(key, table->bucketCount);
  assert(bucket < table->bucketCount);
  return bucket;
}

// Returns the node whose key is a certain number or pointer, or null. This avoids calls of the
// table's functions `hash` and `compare`, which would take longer than the search.
inline dpgHashNode* findNumber(const dpgHash* table, const void* key) {
  dpgHashNode* node = table->buckets[dpgHashInt(key, table->bucketCount)];
  while (node && node->key != key) node = node->next;
  return node;
}

inline dpgHashNode* find(const dpgHash* table, const void* key) {
  if (table->hash == dpgHashInt && table->compare == dpgHashCompareInt) {
    return findNumber(table, key);
  }
  dpgHashNode* node = table->buckets[bucketOf(table, key)];
  while (node && table->compare(node->key, key) != 0) node = node->next;
  return node;
}

// Moves the iterator to the first node in `bucket` or, when that is empty, in a later bucket.
// Returns the node's value, or null when there is no further node.
void* firstFrom(dpgHashIter* iter, uint32_t bucket, const void** keyOut) {
  iter->node = iter->previous = nullptr;
  for (; bucket < iter->table->bucketCount; bucket++) {
    if (!iter->table->buckets[bucket]) continue;
    iter->node = iter->table->buckets[bucket];
    break;
  }
  iter->bucket = bucket;
  if (!iter->node) return nullptr;
  if (keyOut) *keyOut = iter->node->key;
  return iter->node->value;
}

void freeTable(dpgHash* table, bool withKeys) {
  if (!table) return;
  for (uint32_t i = 0; i < table->bucketCount; i++) {
    for (dpgHashNode* node = table->buckets[i]; node;) {
      dpgHashNode* next = node->next;
      if (withKeys) free(const_cast<void*>(node->key));
      dpgPoolDelete(node);
      node = next;
    }
  }
  free(table);
}

}  // namespace

dpgHash* dpgHashCreate(uint32_t bucketCount, dpgHashFunction hash, dpgHashCompare compare) {
  assert(bucketCount > 0);
  size_t size = sizeof(dpgHash) + bucketCount * sizeof(dpgHashNode*);
  dpgHash* table = static_cast<dpgHash*>(dpgCalloc(1, size));
  table->hash = hash;
  table->compare = compare;
  table->bucketCount = bucketCount;
  return table;
}

void dpgHashFree(dpgHash* table) { freeTable(table, false); }
void dpgHashFreeWithKeys(dpgHash* table) { freeTable(table, true); }

dpgHashNode* dpgHashAdd(dpgHash* table, const void* key, void* value) {
  dpgHashNode** head = &table->buckets[bucketOf(table, key)];
  dpgHashNode* node = static_cast<dpgHashNode*>(dpgPoolAlloc(dpgPoolWords<dpgHashNode>(), false));
  *node = {*head, key, value};
  return *head = node;
}

dpgHashNode* dpgHashFindEntry(const dpgHash* table, const void* key) { return find(table, key); }

void* dpgHashFind(const dpgHash* table, const void* key) {
  const dpgHashNode* node = find(table, key);
  return node ? node->value : nullptr;
}

void* dpgHashRemove(dpgHash* table, const void* key, const void* value, const void** keyOut) {
  dpgHashNode** link = &table->buckets[bucketOf(table, key)];
  for (; dpgHashNode* node = *link; link = &node->next) {
    if (table->compare(node->key, key) != 0 || (value && node->value != value)) continue;
    void* removed = node->value;
    if (keyOut) *keyOut = node->key;
    *link = node->next;
    dpgPoolDelete(node);
    return removed;
  }
  return nullptr;
}

void* dpgHashIterFirst(dpgHashIter* iter, dpgHash* table, const void** keyOut) {
  iter->table = table;
  return firstFrom(iter, 0, keyOut);
}

void* dpgHashIterNext(dpgHashIter* iter, const void** keyOut) {
  if (!iter->node) return nullptr;
  if (!iter->node->next) return firstFrom(iter, iter->bucket + 1, keyOut);
  iter->previous = iter->node;
  iter->node = iter->node->next;
  if (keyOut) *keyOut = iter->node->key;
  return iter->node->value;
}

void* dpgHashIterRemove(dpgHashIter* iter, const void** keyOut) {
  dpgHashNode* removed = iter->node;
  if (!removed) return nullptr;
  dpgHashNode* next = removed->next;
  (iter->previous ? iter->previous->next : iter->table->buckets[iter->bucket]) = next;
  dpgPoolDelete(removed);
  if (!next) return firstFrom(iter, iter->bucket + 1, keyOut);
  iter->node = next;
  if (keyOut) *keyOut = next->key;
  return next->value;
}

// Returns the bucket of a text. This is the ELF hash over signed characters, by P. J. Weinberger
// (Aho, Sethi, Ullman: "Compilers", 1986). The high four bits are folded down at the next step
// instead of immediately, which saves an operation for each character.
uint32_t dpgHashString(const void* text, uint32_t bucketCount) {
  uint32_t sum = 0;
  for (const signed char* c = static_cast<const signed char*>(text); *c; c++) {
    sum = ((sum << 4) ^ (sum >> 20 & 0xF00)) + static_cast<uint32_t>(*c);
  }
  return ((sum & 0x0FFFFFFF) ^ (sum >> 24 & 0xF0)) % bucketCount;
}

int dpgHashCompareString(const void* a, const void* b) {
  return strcmp(static_cast<const char*>(a), static_cast<const char*>(b));
}

uint32_t dpgHashInt(const void* key, uint32_t bucketCount) {
  return static_cast<uint32_t>(reinterpret_cast<uint64_t>(key) % bucketCount);
}

int dpgHashCompareInt(const void* a, const void* b) { return a != b; }
