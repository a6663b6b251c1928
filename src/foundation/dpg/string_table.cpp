#include "foundation/dpg/string_table.h"

#include "foundation/dpg/attributes.h"
#include "foundation/dpg/hash.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/pool.h"
#include "foundation/dpg/string_table_private.h"

const dpgAttrKey* dpgLayerKey = nullptr;

namespace {

// Primes. An assembly has tens of thousands of names, but few attributes.
constexpr uint32_t kStringBuckets = 49157;
constexpr uint32_t kKeyBuckets = 1543;

dpgHash* strings = nullptr;  // shared text, no value
dpgHash* keys = nullptr;     // shared text to dpgAttrKey

}  // namespace

dpgHash* dpgStringTableInit() {
  if (!strings) {
    strings = dpgHashCreate(kStringBuckets, dpgHashString, dpgHashCompareString);
    keys = dpgHashCreate(kKeyBuckets, dpgHashInt, dpgHashCompareInt);
    dpgLayerKey = dpgAttrKeyFromName("Layer", true);
  }
  return strings;
}

void dpgStringTableFree() {
  if (!strings) return;
  dpgHashFree(keys);
  dpgHashFreeWithKeys(strings);
  strings = keys = nullptr;
  dpgLayerKey = nullptr;
}

const char* dpgStringShare(const char* text, bool create) {
  if (!text) return nullptr;
  dpgHash* table = dpgStringTableInit();
  const dpgHashNode* node = dpgHashFindEntry(table, text);
  if (!node && create) node = dpgHashAdd(table, dpgStrdup(text), nullptr);
  return node ? static_cast<const char*>(node->key) : nullptr;
}

const dpgAttrKey* dpgAttrKeyFromName(const char* name, bool create) {
  const char* shared = dpgStringShare(name, create);
  if (!shared) return nullptr;
  dpgAttrKey* key = static_cast<dpgAttrKey*>(dpgHashFind(keys, shared));
  if (!key && create) {
    key = dpgPoolNew<dpgAttrKey>();
    key->name = shared;
    dpgHashAdd(keys, shared, key);
  }
  return key;
}
