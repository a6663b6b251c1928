/*
 * Supplies the default operations of virtual locks, which work on the record's critical section,
 * and the destructor that hands such a lock to its back end.
 */
#include "toolkit/locks/lock.h"

namespace {

win::CriticalSection* sectionOf(btkLockRecord* record) {
  return static_cast<win::CriticalSection*>(record->object);
}

}  // namespace

void ThrMutexAPI::Destroy(btkLockRecord* record, uint64_t flags) const {
  btkThrMutex::destroyRecord(record, flags);
}
void ThrMutexAPI::Lock(btkLockRecord* record) const {
  win::EnterCriticalSection(sectionOf(record));
}
void ThrMutexAPI::Unlock(btkLockRecord* record) const {
  win::LeaveCriticalSection(sectionOf(record));
}
bool ThrMutexAPI::TryLock(btkLockRecord* record) const {
  return win::TryEnterCriticalSection(sectionOf(record));
}

btkThrMutex::~btkThrMutex() {
  if (!isVirtual()) return;
  record()->backEnd->Destroy(record(), handle_.flags);
  // The base destructor runs next and must not touch the record again.
  handle_ = {};
}
