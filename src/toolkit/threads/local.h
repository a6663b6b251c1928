// Values that each thread has for itself.
//
//   thrLocalObject depth;
//   depth.SetValue(&mine);
//
// The system has only a few indexes for thread-local values, so all objects of a pool share one.
// When a thread of this library has finished its work, its values are dropped. What they point to
// belongs to the caller, who can free it with thrAddThreadCleanup. Objects with an index of their
// own keep their value, even if the thread is used again for other work.
#pragma once

#include "toolkit/threads/library.h"

class thrTlsPool;

class thrLocalObject : public thrBaseObject {
 public:
  explicit thrLocalObject(thrTlsPool* pool = nullptr);  // null: the default pool
  explicit thrLocalObject(uint32_t* index);  // takes ownership of an index of thrTlsIndexNew
  ~thrLocalObject() override;
  operator thrLocalObject*() override { return this; }

  void* GetValue() const;  // null until a value is set
  void SetValue(void* value);

 private:
  uint32_t* const index_ = nullptr;
  thrTlsPool* const pool_ = nullptr;
  int32_t slot_ = 0;
  // Identifies this object among all that the pool has ever had. The object's place in the pool,
  // `slot_`, may have belonged to an earlier object, whose values are still there. Each value is
  // stored together with the number of its object, so those of the earlier object are recognised
  // and ignored.
  uint64_t number_ = 0;
};

inline thrLocalObject* thrLocalObjectNewInPool(thrTlsPool* pool) {
  return new thrLocalObject(pool);
}
inline thrLocalObject* thrLocalObjectNew() { return thrLocalObjectNewInPool(nullptr); }
thrLocalObject* thrLocalObjectNewOwnIndex();  // null if the system has no free index
inline void thrLocalObjectDelete(thrLocalObject* object) { delete object; }

uint32_t* thrTlsIndexNew();  // null if the system has no free index
void thrTlsIndexDelete(uint32_t* index);

thrTlsPool* thrTlsPoolNew();               // null if the system has no free index
void thrTlsPoolDelete(thrTlsPool*& pool);  // only after all its objects were deleted
thrTlsPool* thrTlsPoolDefault();

// When the calling thread has finished its current work, function(argument) is called. The function
// that was added last is called first. Returns 1, or 0 if there isn't enough memory or if this
// library didn't start the thread.
int32_t thrAddThreadCleanup(void (*function)(void* argument), void* argument);

void thrReleaseThreadLocals();  // inside the library: called when a thread has finished its work
