/*
 * Creates, wraps, hands on and destroys the system objects behind the light locks. Normally make
 * puts record and object into one block; makeSeparate and wrap leave the object in a block of its
 * own, which Detach can give away. The flags keep the layout and the ownership, and destruction
 * follows them.
 */
#include "toolkit/locks/lock_handle.h"

#include <new>
#include <utility>

#include "platform/win/sync.h"

namespace {

void init(win::CriticalSection* object) { win::InitializeCriticalSection(object); }
void init(win::ConditionVariable* object) { win::InitializeConditionVariable(object); }
void init(win::SRWLock* object) { win::InitializeSRWLock(object); }
void end(win::CriticalSection* object) { win::DeleteCriticalSection(object); }
void end(win::ConditionVariable* object) { win::DeleteConditionVariable(object); }
void end(win::SRWLock* object) { win::DeleteSRWLock(object); }

// The record comes first, so its address is that of the whole block, and freeing the record frees
// the object's memory too.
template <class Object>
struct FullRecord {
  btkLockRecord record;
  Object object;
};

// BTK_LOCK_INITIALIZED is left to the constructor, which adds it if there is a target: flags of 0
// give 0x22 here and 0xA2 in the lock.
uint64_t madeFlags(uint32_t flags) {
  uint64_t result = BTK_LOCK_NATIVE;
  if (!(flags & BTK_LOCK_NOT_OWNED)) result |= BTK_LOCK_OWNED;
  return result;
}

}  // namespace

template <class Object>
btkLockHandle btkLockBase<Object>::make(uint32_t flags) {
  if (flags & BTK_LOCK_SEPARATE) return makeSeparate(flags);
  void* block = btk_heap_malloc(sizeof(FullRecord<Object>));
  if (!block) return {};
  auto* full = new (block) FullRecord<Object>;
  init(&full->object);
  full->record = {nullptr, &full->object, nullptr};
  return {madeFlags(flags), &full->record};
}

template <class Object>
btkLockHandle btkLockBase<Object>::makeSeparate(uint32_t flags) {
  auto* object = static_cast<Object*>(btk_heap_malloc(sizeof(Object)));
  if (!object) return {};
  init(object);
  const btkLockHandle handle = wrap(object, btk_heap_free, flags);
  // Without a record no lock will ever refer to the object, so it has to be undone here.
  if (!handle.target) {
    end(object);
    btk_heap_free(object);
  }
  return handle;
}

template <class Object>
btkLockHandle btkLockBase<Object>::wrap(Object* object, btkRelease release, uint32_t flags) {
  void* block = btk_heap_malloc(sizeof(btkLockRecord));
  if (!block) return {};
  return {madeFlags(flags) | BTK_LOCK_SEPARATE,
          new (block) btkLockRecord{nullptr, object, release}};
}

template <class Object>
btkLockBase<Object>::~btkLockBase() {
  const btkLockHandle old = std::exchange(handle_, {});  // other threads now find an empty lock
  // A target without BTK_LOCK_NATIVE isn't a system object: btkSRWLock has already deleted its own
  // kind by now.
  if (!old.target || !(old.flags & BTK_LOCK_NATIVE)) return;
  if (!(old.flags & BTK_LOCK_RAW)) {
    destroyRecord(static_cast<btkLockRecord*>(old.target), old.flags);
  } else if (old.flags & BTK_LOCK_INITIALIZED && old.flags & BTK_LOCK_OWNED) {
    end(static_cast<Object*>(old.target));
    if (!(old.flags & BTK_LOCK_EMBEDDED)) btk_heap_free(old.target);
  }
}

template <class Object>
void btkLockBase<Object>::destroyRecord(btkLockRecord* record, uint64_t flags) {
  // After Detach the initialized flag is missing, so the object is spared, but its record is still
  // freed below.
  constexpr uint64_t kOurs = BTK_LOCK_INITIALIZED | BTK_LOCK_OWNED;
  if ((flags & kOurs) == kOurs && record->object) {
    end(static_cast<Object*>(record->object));
    if (record->release) record->release(record->object);
  }
  if (!(flags & BTK_LOCK_EMBEDDED)) btk_heap_free(record);
}

template <class Object>
Object* btkLockBase<Object>::Detach(btkRelease* release) {
  Object* object = handle_.flags & BTK_LOCK_SEPARATE ? NativeHandle() : nullptr;
  if (!object) return nullptr;
  // The target stays in the handle, because the destructor still has to free the record.
  handle_.flags &= ~BTK_LOCK_INITIALIZED;
  *release = handle_.flags & BTK_LOCK_RAW ? btk_heap_free : record()->release;
  return object;
}

template <class Object>
bool btkLockBase<Object>::SetOwned(bool owned) {
  if (!IsInitialized()) return false;
  if (owned) {
    handle_.flags |= BTK_LOCK_OWNED;
    return true;
  }
  if (handle_.flags & BTK_LOCK_VIRTUAL || !(handle_.flags & BTK_LOCK_SEPARATE)) return false;
  handle_.flags &= ~BTK_LOCK_OWNED;
  return true;
}

template class btkLockBase<win::CriticalSection>;
template class btkLockBase<win::ConditionVariable>;
template class btkLockBase<win::SRWLock>;
