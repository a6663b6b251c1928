/*
 * Keeps one table of data types for the whole program, each with its release, copy and fix-up
 * functions, and manages the arrays of items attached to objects. An item stores its type as an
 * index into that table, so a type must be registered before its items are copied or freed. The
 * lock guards the table alone; callers must keep threads from changing the same object's array at
 * once.
 */
#include "toolkit/containers/attached_data.h"

#include <mutex>
#include <vector>

#include "platform/plat/lasting.h"
#include "toolkit/memory/array.h"

namespace {

struct Type {
  btkAttachedRelease* release;
  btkAttachedCopy* copy;
  btkAttachedFixUp* fixUp;
};

std::mutex lock;
plat::Lasting<std::vector<Type>> types;

// Returns a copy of the entry, so the lock is free again before a caller runs one of the
// functions. A function that registers a type itself therefore doesn't deadlock. A number outside
// the table makes at() throw.
Type typeOf(int32_t number) {
  const std::lock_guard guard(lock);
  return types->at(number);
}

void release(const btkAttached& item) {
  if (btkAttachedRelease* function = typeOf(item.type).release) function(item.data);
}

}  // namespace

// Registers a type of data that can be attached to objects, and stores its number in `*type`. If
// `*type` isn't -1, the type is registered already, and nothing happens. Returns 1, or 0 if `type`
// is null. cbdata_register_type_locked does the same, since both functions take the lock.
int32_t cbdata_register_type(btkAttachedRelease* release, btkAttachedCopy* copy,
                             btkAttachedFixUp* fixUp, int32_t* type) {
  if (!type) return 0;
  const std::lock_guard guard(lock);
  // Tested under the lock, so two threads that share a variable can't both register it.
  if (*type != -1) return 1;
  types->push_back({release, copy, fixUp});
  *type = static_cast<int32_t>(types->size()) - 1;
  return 1;
}
int32_t cbdata_register_type_locked(btkAttachedRelease* release, btkAttachedCopy* copy,
                                    btkAttachedFixUp* fixUp, int32_t* type) {
  return cbdata_register_type(release, copy, fixUp, type);
}

int32_t cbdata_find(const btkAttached* array, int32_t type) {
  const int32_t count = xar_count(&array);
  for (int32_t i = 0; i < count; i++) {
    if (array[i].type == type) return i;
  }
  return -1;
}

void** cbdata_slot_get(btkAttached** array, int32_t type, bool creates) {
  const int32_t index = cbdata_find(*array, type);
  if (index >= 0) return &(*array)[index].data;
  btkAttached* added = creates ? xar_append(array, {type, nullptr}) : nullptr;
  return added ? &added->data : nullptr;
}

void cbdata_remove(btkAttached** array, int32_t type) {
  const int32_t index = cbdata_find(*array, type);
  if (index < 0) return;
  // Copied first, because the element is gone from the array by the time its data are released.
  const btkAttached item = (*array)[index];
  xar_remove(array, index, 1);
  release(item);
}

void cbdata_free_all(btkAttached** array) {
  for (const btkAttached& item : xar_elements(*array)) release(item);
  xar_free(array);
}

void cbdata_copy_all(btkAttached** from, btkAttached** to, void* context) {
  if (!from || !to) return;
  *to = nullptr;
  for (const btkAttached& item : xar_elements(*from)) {
    btkAttachedCopy* copy = typeOf(item.type).copy;
    if (copy) copy(item.data, cbdata_slot_get(to, item.type, true));
  }
  // Needs its own pass, since a fix-up may look at copies of later items. A type with only a
  // fix-up function gets its slot here, with null data.
  for (const btkAttached& item : xar_elements(*from)) {
    btkAttachedFixUp* fixUp = typeOf(item.type).fixUp;
    if (fixUp) fixUp(item.data, cbdata_slot_get(to, item.type, true), context);
  }
}
