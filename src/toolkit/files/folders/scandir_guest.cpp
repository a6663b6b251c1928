// A shared library that lists a folder. listing_test.cpp loads and unloads it.
#include "toolkit/files/listing.h"

extern "C" __attribute__((visibility("default"))) int countEntries(const char* folder) {
  const pfaOwner dir(pfa_alloc_dir(folder));
  int32_t count = 0;
  pfa** entries = nullptr;
  const int32_t status = pfa_scandir(dir.get(), PFA_LIST_FILES, nullptr, &count, &entries);
  return status == 0 ? count : -1;
}
