#include "toolkit/core/statics_in_use.h"

#include <cstdio>
#include <cstdlib>

thrMTSafeStaticsSet thrMTSafeStatics;

thrMTSafeStaticsSet::~thrMTSafeStaticsSet() {
  for (const auto& [name, count] : counts_) {
    printf(
        "thrMTSafeStaticsSet::~thrMTSafeStaticsSet: WARNING:\n"
        "\tstatic variable %s is still in the lock set, count=%i\n",
        name.data(), count);
  }
}

bool thrMTSafeStaticsSet::AddToMTSafeSet(const char* name) {
  counts_[name]++;
  return true;
}

bool thrMTSafeStaticsSet::RemoveFromMTSafeSet(const char* name) {
  const auto entry = counts_.find(name);
  if (entry == counts_.end()) {
    printf("thrMTSafeStaticsSet::RemoveFromMTSafeSet: WARNING: %s is not in Lock Set!\n", name);
    fflush(stdout);
    return false;
  }
  if (--entry->second == 0) counts_.erase(entry);
  return true;
}

bool thrMTSafeStaticsSet::IsInMTSafeSet(const char* name) const { return counts_.contains(name); }

bool thrMTSafeStaticsSet::AbortIfInMTSafeSet(const char* name) const {
  if (!IsInMTSafeSet(name)) return false;
  printf(
      "thrMTSafeStaticsSet::AbortIfInMTSafeSet: ERROR: The program is aborted due to unproper "
      "usage of %s\n",
      name);
  fflush(stdout);
  exit(999);
}
