// Functions for threads, locks and thread-local values, for code that doesn't use the thread
// library (threads/library.h). Only programs outside the repository use this header.
#pragma once

#include <cstdint>

#include "platform/win/thread.h"
#include "toolkit/core/context.h"
#include "toolkit/core/status.h"
#include "toolkit/core/thread_context.h"
#include "toolkit/locks/lock.h"

inline uint32_t btk_get_current_thread_id() { return win::GetCurrentThreadId(); }
inline uint32_t btk_get_thread_id(win::Handle thread) { return win::GetThreadId(thread); }

// Returns true in the thread that loaded the first library with the toolkit in it. Before the
// toolkit has started, returns true in every thread.
inline bool btk_is_owner_thread() {
  const LIBS_CTX* library = btk_get_library_context();
  return !library || library->root->ownerThread == win::GetCurrentThreadId();
}

inline bool btk_thread_has_no_context() { return !btk_thread_context(); }

// Makes the calling thread run only on one processor: 0 to btk_num_processor_cores() - 1. Returns
// BTK_E_OK, BTK_E_INVALID_ARG if there is no such processor, or BTK_E_NOT_ALLOWED if this process
// may not use it.
btkStatus btk_set_thread_affinity(uint32_t processor);

// ---- Locks by pointer. A null pointer locks nothing

inline btkThrMutex* memmgr_lock_create(int32_t* status) { return btkMake<btkThrMutex>(status); }
inline void memmgr_lock(btkThrMutex* lock) {
  if (lock) lock->Lock();
}
inline bool memmgr_try_lock(btkThrMutex* lock) { return lock && lock->TryLock(); }
inline void memmgr_unlock(btkThrMutex* lock) {
  if (lock) lock->Unlock();
}
inline void memmgr_lock_destroy(btkThrMutex** lock) { btkDestroy(lock); }

// ---- Thread-local values. They aren't freed when their thread ends

// A thread-local variable that holds a pointer. The value is its index from win::TlsAlloc. If the
// highest bit is set, somebody else owns the index, and btk_tls_slot_destroy doesn't free it.
enum class btkTlsSlot : uint32_t {};
constexpr btkTlsSlot kNoTlsSlot{win::NO_INDEX};
constexpr uint32_t kForeignTlsIndex = 0x80000000;
inline uint32_t btkTlsIndexOf(btkTlsSlot slot) {
  return static_cast<uint32_t>(slot) & ~kForeignTlsIndex;
}

inline btkTlsSlot btk_tls_slot_create(int32_t* status) {
  const btkTlsSlot slot{win::TlsAlloc()};
  if (status) *status = slot == kNoTlsSlot ? BTK_E_ERROR : BTK_E_OK;
  return slot;
}
// Makes a thread-local variable from an existing index of win::TlsAlloc. `isOwned` says whether
// btk_tls_slot_destroy frees the index. For the index -1, a new one is allocated, which is always
// freed. `status` may be null; otherwise it becomes BTK_E_OK or an error.
inline btkTlsSlot btk_tls_slot_create_with(uint32_t index, bool isOwned, int32_t* status) {
  if (index == win::NO_INDEX) return btk_tls_slot_create(status);
  if (status) *status = BTK_E_OK;
  return btkTlsSlot{isOwned ? index : index | kForeignTlsIndex};
}
inline void* btk_tls_slot_get(btkTlsSlot slot) {
  return slot == kNoTlsSlot ? nullptr : win::TlsGetValue(btkTlsIndexOf(slot));
}
inline int32_t btk_tls_slot_set(btkTlsSlot slot, void* value) {
  if (slot == kNoTlsSlot) return BTK_E_INVALID_ARG;
  return win::TlsSetValue(btkTlsIndexOf(slot), value) ? BTK_E_OK : BTK_E_ERROR;
}
inline void btk_tls_slot_destroy(btkTlsSlot* slot) {
  const auto index = static_cast<uint32_t>(*slot);
  if (!(index & kForeignTlsIndex)) win::TlsFree(index);
  *slot = kNoTlsSlot;
}
