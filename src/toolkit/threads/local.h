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
  // Differs for each object of the pool, so that an object that reuses a slot doesn't see old
  // values.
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

// Registers a function that is called when the calling thread has finished its current work. The
// last one is called first. Returns 0 for threads that this library didn't start.
int32_t thrAddThreadCleanup(void (*function)(void* argument), void* argument);

void thrReleaseThreadLocals();  // inside the library: called when a thread has finished its work
