/*
 * Gives each thread its own values for many objects while using one system index per pool. The
 * index leads to the calling thread's vector, in which each object of the pool has a slot. The
 * vector is made at the thread's first SetValue and freed by thrReleaseThreadLocals or together
 * with the pool. Reading needs no lock, because a thread looks only at its own vector; the pool's
 * lock guards the slot numbers and the list of vectors. Objects with an index of their own bypass
 * the pools.
 */
#include "toolkit/threads/local.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "platform/plat/module.h"
#include "platform/win/thread.h"
#include "toolkit/core/cleanup.h"
#include "toolkit/threads/thread.h"

namespace {

struct Value {
  uint64_t object;
  void* value;
};
using Values = std::vector<Value>;  // the values of one thread, by slot number

constinit std::mutex poolsLock;  // must be locked before the lock of a pool
constinit thrTlsPool* newestPool = nullptr;
constinit thrTlsPool* defaultPool = nullptr;

}  // namespace

class thrTlsPool : public btkHeapObject {
 public:
  thrTlsPool() : index_(win::TlsAlloc()), next(newestPool) {}
  ~thrTlsPool() {
    for (Values* values : threads_) delete values;
    win::TlsFree(index_);
  }
  bool isInitialized() const { return index_ != win::NO_INDEX; }

  // Numbers start at 1 and aren't reused, unlike slots. If object 1 gives back slot 0 and object 2
  // takes it, a thread's old entry still carries 1, so object 2 reads null there.
  void takeSlot(int32_t* slot, uint64_t* number) {
    const std::lock_guard lock(lock_);
    *number = ++objects_;
    if (free_.empty()) {
      *slot = slots_++;
    } else {
      *slot = free_.back();
      free_.pop_back();
    }
  }
  void giveSlot(int32_t slot) {
    const std::lock_guard lock(lock_);
    free_.push_back(slot);
  }

  Values* mine() const { return static_cast<Values*>(win::TlsGetValue(index_)); }
  Values* makeMine() {
    auto* values = new Values;
    const std::lock_guard lock(lock_);
    threads_.push_back(values);
    win::TlsSetValue(index_, values);
    return values;
  }
  // Affects only the calling thread. The lock is needed for `threads_`, which other threads may be
  // changing; the entry must go, or the destructor would delete the vector again.
  void freeMine() {
    Values* values = mine();
    if (!values) return;
    const std::lock_guard lock(lock_);
    std::erase(threads_, values);
    win::TlsSetValue(index_, nullptr);
    delete values;
  }

 private:
  const uint32_t index_;
  std::mutex lock_;
  uint64_t objects_ = 0;
  int32_t slots_ = 0;
  std::vector<int32_t> free_;  // free slots; the last one is used next
  std::vector<Values*> threads_;

 public:
  thrTlsPool* next;
};

thrLocalObject::thrLocalObject(thrTlsPool* pool) : pool_(pool ? pool : thrTlsPoolDefault()) {
  if (pool_) pool_->takeSlot(&slot_, &number_);
}

thrLocalObject::thrLocalObject(uint32_t* index) : index_(index) {}

thrLocalObject::~thrLocalObject() {
  // The threads' entries for this slot stay in their vectors; the object number makes them
  // ineffective.
  if (pool_) pool_->giveSlot(slot_);
  thrTlsIndexDelete(index_);
}

void* thrLocalObject::GetValue() const {
  if (index_) return win::TlsGetValue(*index_);
  const Values* values = pool_ ? pool_->mine() : nullptr;
  if (!values || slot_ >= static_cast<int32_t>(values->size())) return nullptr;
  const Value& value = (*values)[slot_];
  return value.object == number_ ? value.value : nullptr;
}

void thrLocalObject::SetValue(void* value) {
  if (index_) {
    win::TlsSetValue(*index_, value);
  } else if (pool_) {
    Values* values = pool_->mine();
    if (!values) values = pool_->makeMine();
    // The added entries are zero, and no object has number 0, so GetValue returns null for them.
    if (slot_ >= static_cast<int32_t>(values->size())) values->resize(slot_ + 1);
    (*values)[slot_] = {number_, value};
  }
}

thrLocalObject* thrLocalObjectNewOwnIndex() {
  uint32_t* const index = thrTlsIndexNew();
  return index ? new thrLocalObject(index) : nullptr;
}

uint32_t* thrTlsIndexNew() {
  const uint32_t index = win::TlsAlloc();
  return index == win::NO_INDEX ? nullptr : new uint32_t(index);
}

void thrTlsIndexDelete(uint32_t* index) {
  if (index) win::TlsFree(*index);
  delete index;
}

// ---- Pools

namespace {

thrTlsPool* newPool() {  // the caller holds the lock
  auto* pool = new thrTlsPool;
  // A pool joins the list only here, so one that got no index can be deleted without being
  // unlinked.
  if (pool && pool->isInitialized()) return newestPool = pool;
  delete pool;
  return nullptr;
}

void freeDefaultPool(void*) {
  // `defaultPool` stores the thread-local values of all threads. While the process exits, running
  // threads may still use these, so the pool isn't deleted then.
  if (!plat::IsProcessExiting()) thrTlsPoolDelete(defaultPool);
}

}  // namespace

thrTlsPool* thrTlsPoolNew() {
  const std::lock_guard lock(poolsLock);
  return newPool();
}

void thrTlsPoolDelete(thrTlsPool*& pool) {
  if (!pool) return;
  const std::lock_guard lock(poolsLock);
  // `place` is the link that leads to the pool, either `newestPool` or another pool's `next`, so
  // the first pool needs no special case. The pool must be in the list.
  thrTlsPool** place = &newestPool;
  while (*place != pool) place = &(*place)->next;
  *place = pool->next;
  delete pool;
  pool = nullptr;
}

thrTlsPool* thrTlsPoolDefault() {
  {
    const std::lock_guard lock(poolsLock);
    if (defaultPool) return defaultPool;
    // If this fails, the pointer stays null and the next call tries again.
    defaultPool = newPool();
  }
  btk_module_register_object(freeDefaultPool, nullptr);
  return defaultPool;
}

void thrReleaseThreadLocals() {
  // Held during the whole walk, so that no pool is deleted or added meanwhile.
  const std::lock_guard lock(poolsLock);
  for (thrTlsPool* pool = newestPool; pool; pool = pool->next) pool->freeMine();
}

int32_t thrAddThreadCleanup(void (*function)(void* argument), void* argument) {
  thrThread* const thread = thrGetCurrentThread();
  return thread && thread->AddOnExitFunc(function, argument);
}
