// Inside the library: objects that are attached to a file record, which owns them
// (pfa_attached_slot).
#pragma once

#include "toolkit/containers/attached_data.h"
#include "toolkit/files/pfa.h"

template <class Data>
void pfaDelete(void* data) {
  delete static_cast<Data*>(data);
}

// Registers a kind of data that can be attached to file records, and returns its type number. The
// data is freed with `release` and copied with `copy`. If `copy` is null, copies of a record don't
// get the data.
template <btkAttachedRelease* release, btkAttachedCopy* copy>
int32_t pfaAttachedType() {
  static int32_t type = -1;
  static const int32_t isRegistered = cbdata_register_type_locked(release, copy, nullptr, &type);
  return isRegistered ? type : -1;
}

// Returns the data of the type `Data` that is attached to the file record, or null if there is
// none.
template <class Data>
Data* pfaAttached(pfa* file, int32_t type) {
  void** const slot = pfa_attached_slot(file, type, false);
  return slot ? static_cast<Data*>(*slot) : nullptr;
}
