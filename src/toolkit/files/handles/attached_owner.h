// Inside the library: objects that a file record owns, as attached data (pfa_attached_slot).
#pragma once

#include "toolkit/containers/attached_data.h"
#include "toolkit/files/pfa.h"

template <class Data>
void pfaDelete(void* data) {
  delete static_cast<Data*>(data);
}

// Registers and returns the type number for data that is freed with `release` and copied with
// `copy`. If `copy` is null, copies of the record don't get the data.
template <btkAttachedRelease* release, btkAttachedCopy* copy>
int32_t pfaAttachedType() {
  static int32_t type = -1;
  static const int32_t isRegistered = cbdata_register_type_locked(release, copy, nullptr, &type);
  return isRegistered ? type : -1;
}

// Returns the record's data of this type, or null.
template <class Data>
Data* pfaAttached(pfa* file, int32_t type) {
  void** const slot = pfa_attached_slot(file, type, false);
  return slot ? static_cast<Data*>(*slot) : nullptr;
}
