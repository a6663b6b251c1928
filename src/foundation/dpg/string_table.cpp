#include "foundation/dpg/string_table.h"

#include "foundation/dpg/attributes.h"
#include "foundation/dpg/hash.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/string_table_private.h"

const dpgAttrKey* dpgLayerKey = nullptr;

namespace {

// A hash table that grows with its contents.
struct Table {
  dpgHash* hash = nullptr;
  uint32_t count = 0;

  // Adds a pair of key and value. When there are two pairs for each bucket, the table first grows
  // to about three times its size; the new number of buckets is odd, which distributes addresses
  // well.
  const dpgHashNode* add(const void* key, void* value) {
    if (count++ == 2 * hash->bucketCount) {
      dpgHash* larger = dpgHashCreate(3 * hash->bucketCount + 2, hash->hash, hash->compare);
      dpgHashIter iter;
      const void* old = nullptr;
      void* oldValue = dpgHashIterFirst(&iter, hash, &old);
      while (iter.node) {
        dpgHashAdd(larger, old, oldValue);
        oldValue = dpgHashIterRemove(&iter, &old);
      }
      dpgHashFree(hash);
      hash = larger;
    }
    return dpgHashAdd(hash, key, value);
  }
};

// The initial sizes of the tables are prime numbers. An assembly has tens of thousands of names,
// but few different attributes.
constexpr uint32_t kStringBuckets = 49157;
constexpr uint32_t kKeyBuckets = 1543;

Table strings;  // the keys are the shared texts; the values aren't used
Table keys;     // from the shared text to its dpgAttrKey

}  // namespace

dpgHash* dpgStringTableInit() {
  if (!strings.hash) {
    strings.hash = dpgHashCreate(kStringBuckets, dpgHashString, dpgHashCompareString);
    keys.hash = dpgHashCreate(kKeyBuckets, dpgHashInt, dpgHashCompareInt);
    dpgLayerKey = dpgAttrKeyFromName("Layer", true);
  }
  return strings.hash;
}

void dpgStringTableFree() {
  if (!strings.hash) return;
  dpgHashFree(keys.hash);
  dpgHashFreeWithKeys(strings.hash);
  strings = keys = {};
  dpgLayerKey = nullptr;
}

const char* dpgStringShare(const char* text, bool create) {
  if (!text) return nullptr;
  dpgHash* table = dpgStringTableInit();
  const dpgHashNode* node = dpgHashFindEntry(table, text);
  if (!node && create) node = strings.add(dpgStrdup(text), nullptr);
  return node ? static_cast<const char*>(node->key) : nullptr;
}

const dpgAttrKey* dpgAttrKeyFromName(const char* name, bool create) {
  const char* shared = dpgStringShare(name, create);
  if (!shared) return nullptr;
  dpgAttrKey* key = static_cast<dpgAttrKey*>(dpgHashFind(keys.hash, shared));
  if (!key && create) {
    key = dpgPoolNew<dpgAttrKey>();
    key->name = shared;
    keys.add(shared, key);
  }
  return key;
}
