// Data that other parts of the system attach to an object, one item of each type.
//
//   static int32_t type = -1;
//   cbdata_register_type_locked(releaseListing, copyListing, nullptr, &type);
//   *cbdata_slot_get(&object->attached, type, true) = listing;
//
// The object has a variable for the items, which starts as null, and calls cbdata_copy_all and
// cbdata_free_all when it is copied and destroyed.
#pragma once

#include <cstdint>

#include "toolkit/memory/memmgr.h"

struct btkAttached {
  int32_t type;
  void* data;
};

// ---- Types. Each of the functions may be null. Registering returns 1, or 0 if `type` is null

using btkAttachedRelease = void(void* data);
using btkAttachedCopy = void(void* data, void** copy);
// Objects can have data attached, one item of each type. When an object is copied, this function is
// called for each item, but only after all items were copied. So it can let the copies refer to
// each other. `data` belongs to the original object and `*copy` to its copy; `context` comes from
// the caller of cbdata_copy_all.
using btkAttachedFixUp = void(void* data, void** copy, void* context);

int32_t cbdata_register_type(btkAttachedRelease* release, btkAttachedCopy* copy,
                             btkAttachedFixUp* fixUp, int32_t* type);
int32_t cbdata_register_type_locked(btkAttachedRelease* release, btkAttachedCopy* copy,
                                    btkAttachedFixUp* fixUp, int32_t* type);

// ---- Items

int32_t cbdata_find(const btkAttached* array, int32_t type);  // -1 if not found
// Finds the item of the type `type` among the data that are attached to an object. Returns the
// address of the item's data pointer, which is valid until the next item is added. If there is no
// such item, returns null, or adds one with null data if `creates` is set.
void** cbdata_slot_get(btkAttached** array, int32_t type, bool creates);
void cbdata_remove(btkAttached** array, int32_t type);
void cbdata_free_all(btkAttached** array);
// Copies the data that are attached to one object to another object, whose old data are overwritten
// without being freed. When a type of data is registered, it can get a function that copies an
// item, and one that corrects the copy after all items were copied (a fix-up function). Data of a
// type with neither of them aren't copied. `context` is passed to the fix-up functions.
void cbdata_copy_all(btkAttached** from, btkAttached** to, void* context);
