#include "foundation/dpg/attributes.h"

#include <algorithm>
#include <bit>
#include <cassert>

#include "foundation/dpg/memory.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/text.h"

namespace {

constexpr int32_t kStep = 16;  // smallest capacity of a list, and step by which entries grow

// ---- The search table of a long list
//
// An attribute list with a capacity above kStep has a hash table behind its entries. The table has
// twice as many slots as the list has capacity; each slot holds the number of an entry, counted
// from 1, or 0 when it is free. A slot is computed from the entry's key; when it is taken, the
// entry gets the next free one.

bool hasTable(const dpgAttrList* list) { return list->room > kStep; }

int32_t* tableOf(const dpgAttrList* list) {
  return reinterpret_cast<int32_t*>(list->entries + list->room);
}

// Returns the slot of the hash table that holds the entry with this key, or the free slot that such
// an entry would get.
int32_t* findPlace(const dpgAttrList* list, const dpgAttrKey* key) {
  assert(hasTable(list) && std::has_single_bit(static_cast<uint32_t>(list->room)));
  const uint32_t mask = 2 * list->room - 1;
  // The place of a key in the hash table is computed from its address. The address is multiplied by
  // this number, 2^64 divided by the golden ratio. The upper half of the product then depends on
  // all bits of the address.
  uint32_t at = static_cast<uint32_t>(reinterpret_cast<uint64_t>(key) * 0x9E3779B97F4A7C15u >> 32);
  int32_t* table = tableOf(list);
  while (table[at & mask] && list->entries[table[at & mask] - 1]->key != key) at++;
  return &table[at & mask];
}

void fillTable(dpgAttrList* list) {
  if (!hasTable(list)) return;
  std::fill_n(tableOf(list), 2 * list->room, 0);
  for (int32_t i = 0; i < list->count; i++) *findPlace(list, list->entries[i]->key) = i + 1;
}

void makeRoom(dpgAttrList* list) {
  if (list->count < list->room) return;
  list->room = list->room ? 2 * list->room : kStep;
  const size_t entries = list->room * sizeof(dpgAttrEntry*);
  const size_t table = hasTable(list) ? 2 * list->room * sizeof(int32_t) : 0;
  list->entries = static_cast<dpgAttrEntry**>(dpgRealloc(list->entries, entries + table));
  fillTable(list);
}

// ---- Entries

dpgAttrEntry** findSlot(const dpgAttrList* list, const dpgAttrKey* key) {
  if (!list || !key) return nullptr;
  if (hasTable(list)) {
    const int32_t number = *findPlace(list, key);
    return number ? &list->entries[number - 1] : nullptr;
  }
  for (int32_t i = list->count - 1; i >= 0; i--) {
    if (list->entries[i]->key == key) return &list->entries[i];
  }
  return nullptr;
}

// Makes room for `count` values in an attribute's entry, whose address may change. Returns the new
// address, which is also stored in *slot.
dpgAttrEntry* resize(dpgAttrEntry** slot, int32_t count) {
  size_t room = count <= 1 ? 1 : 1 + (count + kStep - 2) / kStep * kStep;
  size_t size = sizeof(dpgAttrEntry) + room * sizeof(char*);
  return *slot = static_cast<dpgAttrEntry*>(dpgRealloc(*slot, size));
}

dpgAttrEntry** append(dpgAttrList* list, const dpgAttrKey* key) {
  assert(key == dpgAttrKeyFromName(key->name, false));
  makeRoom(list);
  if (hasTable(list)) *findPlace(list, key) = list->count + 1;
  dpgAttrEntry** slot = &list->entries[list->count++];
  *slot = nullptr;
  dpgAttrEntry* entry = resize(slot, 1);
  entry->key = key;
  entry->flags = 0;
  entry->index = -1;
  entry->count = 0;
  return slot;
}

dpgAttrEntry** findOrAppend(dpgAttrList* list, const dpgAttrKey* key) {
  dpgAttrEntry** slot = findSlot(list, key);
  return slot ? slot : append(list, key);
}

dpgAttrEntry* addTo(dpgAttrEntry** slot, const char* value) {
  assert(dpgStringIsShared(value));
  dpgAttrEntry* entry = *slot;
  const char** end = entry->values + entry->count;
  if (std::find(entry->values, end, value) != end) return entry;
  if (entry->count % kStep == 1) entry = resize(slot, entry->count + 1);
  entry->values[entry->count++] = value;
  return entry;
}

dpgAttrEntry* setTo(dpgAttrEntry** slot, int32_t count, const char* const* values) {
  assert(std::all_of(values, values + count, dpgStringIsShared));
  dpgAttrEntry* entry = resize(slot, count);
  std::copy_n(values, count, entry->values);
  entry->count = count;
  return entry;
}

// Calls `add` for each attribute in `source`, together with the entry of the same key in
// `destination`, which is created if it is missing.
template <class Add>
void merge(dpgAttrList* destination, const dpgAttrList* source, Add add) {
  if (destination == source) return;
  for (int32_t i = source ? source->count - 1 : -1; i >= 0; i--) {
    const dpgAttrEntry& from = *source->entries[i];
    dpgAttrEntry** slot = findOrAppend(destination, from.key);
    (*slot)->flags = from.flags;
    add(slot, from);
  }
}

}  // namespace

dpgAttrList* dpgAttrListCreate() {
  return static_cast<dpgAttrList*>(dpgCalloc(1, sizeof(dpgAttrList)));
}

void dpgAttrListFree(dpgAttrList* list) {
  if (!list) return;
  for (int32_t i = 0; i < list->count; i++) free(list->entries[i]);
  free(list->entries);
  *list = {};
}

void dpgAttrListDestroy(dpgAttrList* list) {
  dpgAttrListFree(list);
  free(list);
}

dpgAttrEntry* dpgAttrListGetEntry(dpgAttrList* list, const dpgAttrKey* key, uint32_t mode) {
  dpgAttrEntry** slot = findSlot(list, key);
  if (!slot) return mode && list && key ? *append(list, key) : nullptr;
  if (mode & DPG_ATTR_RESET) {
    (*slot)->flags = 0;
    (*slot)->index = -1;
    (*slot)->count = 0;
  }
  return *slot;
}

dpgAttrEntry* dpgAttrListGetValue(const dpgAttrList* list, const char* name) {
  if (!list || list->count == 0) return nullptr;
  dpgAttrEntry** slot = findSlot(list, dpgAttrKeyFromName(name, false));
  return slot ? *slot : nullptr;
}

dpgAttrEntry* dpgAttrListAddValue(dpgAttrList* list, const dpgAttrKey* key, const char* value) {
  return addTo(findOrAppend(list, key), value);
}

dpgAttrEntry* dpgAttrListAddValueFlagged(dpgAttrList* list, const dpgAttrKey* key,
                                         const char* value) {
  dpgAttrEntry* entry = dpgAttrListAddValue(list, key, value);
  entry->flags |= DPG_ATTR_FLAGGED;
  return entry;
}

dpgAttrEntry* dpgAttrEntryAddValue(dpgAttrList* list, dpgAttrEntry* entry, const char* value) {
  return dpgAttrListAddValue(list, entry->key, value);
}

bool dpgAttrListIsFlagged(const dpgAttrList* list, const dpgAttrKey* key) {
  dpgAttrEntry** slot = findSlot(list, key);
  return slot && ((*slot)->flags & DPG_ATTR_FLAGGED);
}

dpgAttrEntry* dpgAttrListSetValue(dpgAttrList* list, const dpgAttrKey* key, const char* value) {
  return setTo(findOrAppend(list, key), 1, &value);
}

dpgAttrEntry* dpgAttrListSetValues(dpgAttrList* list, const dpgAttrKey* key, int32_t count,
                                   const char* const* values) {
  return setTo(findOrAppend(list, key), count, values);
}

void dpgAttrListRemove(dpgAttrList* list, const dpgAttrKey* key) {
  dpgAttrEntry** slot = findSlot(list, key);
  if (!slot) return;
  free(*slot);
  std::copy(slot + 1, list->entries + list->count, slot);
  list->count--;
  fillTable(list);
}

void dpgAttrListRemoveValue(dpgAttrList* list, const dpgAttrKey* key, const char* text) {
  dpgAttrEntry** slot = findSlot(list, key);
  if (!slot) return;
  dpgAttrEntry* entry = *slot;
  for (int32_t i = entry->count - 1; i >= 0; i--) {
    if (dpgStrcmp(entry->values[i], text) != 0) continue;
    std::copy(entry->values + i + 1, entry->values + entry->count, entry->values + i);
    entry->count--;
    return;
  }
}

void dpgAttrListCopy(dpgAttrList* destination, const dpgAttrList* source) {
  if (destination == source) return;
  dpgAttrListFree(destination);
  for (int32_t i = source ? source->count - 1 : -1; i >= 0; i--) {
    const dpgAttrEntry* from = source->entries[i];
    setTo(append(destination, from->key), from->count, from->values)->flags = from->flags;
  }
}

void dpgAttrListMerge(dpgAttrList* destination, const dpgAttrList* source) {
  merge(destination, source, [](dpgAttrEntry** slot, const dpgAttrEntry& from) {
    if ((*slot)->count == 0) setTo(slot, from.count, from.values);
  });
}

void dpgAttrListMergeValues(dpgAttrList* destination, const dpgAttrList* source) {
  merge(destination, source, [](dpgAttrEntry** slot, const dpgAttrEntry& from) {
    for (int32_t i = from.count - 1; i >= 0; i--) addTo(slot, from.values[i]);
  });
}

int dpgAttrListCompare(const dpgAttrList* a, const dpgAttrList* b) {
  if (a == b) return 0;
  int32_t count = a ? a->count : 0;
  if (count != (b ? b->count : 0)) return 1;
  for (int32_t i = 0; i < count; i++) {
    const dpgAttrEntry* mine = a->entries[i];
    dpgAttrEntry** slot = findSlot(b, mine->key);
    if (!slot || (*slot)->count != mine->count) return 1;
    const char** end = (*slot)->values + mine->count;
    for (int32_t v = 0; v < mine->count; v++) {
      if (std::find((*slot)->values, end, mine->values[v]) == end) return 1;
    }
  }
  return 0;
}
