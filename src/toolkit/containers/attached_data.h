// What other rooms keep with an object, one item of each type.
//
//   static int32_t type = -1;
//   cbdata_register_type_locked(releaseListing, copyListing, nullptr, &type);
//   *cbdata_slot_get(&object->attached, type, true) = listing;
//
// The object has a variable for the array, null at first, and calls cbdata_copy_all and cbdata_free_all.
#pragma once

#include <cstdint>

#include "toolkit/memory/memmgr.h"

struct btkAttached {
  int32_t type;
  void* data;
};

// ---- Types. Any function may be null. They answer 1, or 0 without a variable for the type's number

using btkAttachedRelease = void(void* data);
using btkAttachedCopy = void(void* data, void** copy);
using btkAttachedFixUp = void(void* data, void** copy, void* context);  // after all are copied

int32_t cbdata_register_type(btkAttachedRelease* release, btkAttachedCopy* copy,
                             btkAttachedFixUp* fixUp, int32_t* type);
int32_t cbdata_register_type_locked(btkAttachedRelease* release, btkAttachedCopy* copy,
                                    btkAttachedFixUp* fixUp, int32_t* type);

// ---- Items

int32_t cbdata_find(const btkAttached* array, int32_t type);  // or -1
// Good until the next item is added. Null when there is none, unless `creates`: a new one holds null.
void** cbdata_slot_get(btkAttached** array, int32_t type, bool creates);
void cbdata_remove(btkAttached** array, int32_t type);
void cbdata_free_all(btkAttached** array);
// `to` starts without items, whatever it held. Types without a copy function stay behind.
void cbdata_copy_all(btkAttached** from, btkAttached** to, void* context);
