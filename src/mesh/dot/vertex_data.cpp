/*
 * Keeps named arrays of values at a vertex, in a hash table whose entries own heap copies of the
 * caller's data. dotVertexSetAttribute creates the table when it is first needed, and
 * dotVertexDataAdd checks the arguments and stores an entry. Copying a table duplicates entries
 * and values, so two vertices share neither and can be freed separately. Freeing goes from the
 * values to their entry and at last to the table.
 */
#include <cstdlib>
#include <cstring>
#include <iterator>

#include "foundation/dpg/hash.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/string_table.h"
#include "mesh/dot/vertex.h"
#include "mesh/dot/vertex_data.h"

namespace {

constexpr uint32_t kBuckets = 37;
constexpr uint32_t kMaxComponents = 4;

}  // namespace

uint32_t dotVertexAttributeSize(uint32_t type) {
  constexpr uint32_t sizes[] = {4, 1, 2, 2, 4, 4, 8};
  // Types from 7 up give 0, which dotVertexDataAdd rejects.
  return type < std::size(sizes) ? sizes[type] : 0;
}

namespace {

void* copyValues(const void* data, uint32_t count, uint32_t type) {
  // The size depends on count and type, not on components: 6 values of type 4 take 6 * 4 = 24
  // bytes. Widening count first keeps a large product from wrapping at 32 bits where size_t is
  // wider.
  const size_t size = size_t{count} * dotVertexAttributeSize(type);
  void* copy = dpgMalloc(size);
  if (size) memcpy(copy, data, size);
  return copy;
}

}  // namespace

dpgHash* dotVertexDataTableCreate() {
  return dpgHashCreate(kBuckets, dpgHashString, dpgHashCompareString);
}

// If the name is in the table already, its entry is returned unchanged and the new count, type and
// data are ignored. The entry belongs to the table, so callers mustn't free it.
dotVertexAttribute* dotVertexDataAdd(dpgHash* table, const char* name, uint32_t count,
                                     uint32_t components, uint32_t type, const void* data) {
  if (!table || !name || !data || components > kMaxComponents) return nullptr;
  if (!dotVertexAttributeSize(type)) return nullptr;
  if (dotVertexAttribute* entry = dotVertexDataFind(table, name)) return entry;
  auto* entry = static_cast<dotVertexAttribute*>(dpgMalloc(sizeof(dotVertexAttribute)));
  *entry = {count, components, type, copyValues(data, count, type)};
  dotVertexDataTablePut(table, name, entry);
  return entry;
}

// Doesn't look for an older entry of the same name; that is up to the caller, as in
// dotVertexDataAdd. The entry must come from the heap, since dotVertexDataTableFree calls free on
// it.
void dotVertexDataTablePut(dpgHash* table, const char* name, dotVertexAttribute* entry) {
  dpgHashAdd(table, dpgStringShare(name), entry);
}

dotVertexAttribute* dotVertexDataFind(const dpgHash* table, const char* name) {
  return static_cast<dotVertexAttribute*>(dpgHashFind(table, name));
}

int dotVertexDataCopy(dotVertexAttribute* target, const dotVertexAttribute* source) {
  if (!target || !source) return -1;
  *target = *source;
  // The assignment above has also copied the data pointer. Without a block of its own, the target
  // would later free the source's values.
  target->data = copyValues(source->data, source->count, source->type);
  return 0;
}

int dotVertexDataTableCopy(dpgHash* target, dpgHash* source) {
  if (!target || !source) return -1;
  dpgHashIter iter;
  const void* name;
  for (void* value = dpgHashIterFirst(&iter, source, &name); value;
       value = dpgHashIterNext(&iter, &name)) {
    auto* copy = static_cast<dotVertexAttribute*>(dpgMalloc(sizeof(dotVertexAttribute)));
    dotVertexDataCopy(copy, static_cast<dotVertexAttribute*>(value));
    dotVertexDataTablePut(target, static_cast<const char*>(name), copy);
  }
  return 0;
}

void dotVertexDataFree(dotVertexAttribute* entry) { free(entry->data); }

void dotVertexDataTableFree(dpgHash* table) {
  if (!table) return;
  dpgHashIter iter;
  for (void* value = dpgHashIterFirst(&iter, table, nullptr); value;
       value = dpgHashIterNext(&iter, nullptr)) {
    dotVertexDataFree(static_cast<dotVertexAttribute*>(value));
    free(value);
  }
  dpgHashFree(table);
}

dotVertexAttribute* dotVertexSetAttribute(dotVertex* vertex, const char* name, uint32_t count,
                                          uint32_t components, uint32_t type, const void* data) {
  if (!vertex) return nullptr;
  if (!vertex->attributes) vertex->attributes = dotVertexDataTableCreate();
  return dotVertexDataAdd(vertex->attributes, name, count, components, type, data);
}

void dotVertexCopyAttributes(dotVertex* target, const dotVertex* source) {
  if (!source->attributes || target->attributes) return;
  target->attributes = dotVertexDataTableCreate();
  dotVertexDataTableCopy(target->attributes, source->attributes);
}

dotVertexAttribute* dotVertexGetAttribute(const dotVertex* vertex, const char* name) {
  if (!vertex || !vertex->attributes || !name) return nullptr;
  return dotVertexDataFind(vertex->attributes, name);
}
