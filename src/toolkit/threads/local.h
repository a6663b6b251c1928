// Values that each thread has for itself.
//
//   thrLocalObject depth;
//   depth.SetValue(&mine);
//
// The system has few indexes for them, so all objects of a pool share one. When a run of a thread of this library ends,
// its values are forgotten; what they point to is the caller's, and thrAddThreadCleanup says when to free it. Objects
// with an index of their own keep the value for the next run on the same thread.
#pragma once

#include "toolkit/threads/library.h"

class thrTlsPool;

class thrLocalObject : public thrBaseObject {
 public:
  explicit thrLocalObject(thrTlsPool* pool = nullptr);  // the default one
  explicit thrLocalObject(uint32_t* index);  // of thrTlsIndexNew: the object's from now on
  ~thrLocalObject() override;
  operator thrLocalObject*() override { return this; }

  void* GetValue() const;  // null until it is set
  void SetValue(void* value);

 private:
  uint32_t* const index_ = nullptr;
  thrTlsPool* const pool_ = nullptr;
  int32_t slot_ = 0;
  uint64_t number_ =
      0;  // of all objects of the pool: a slot's next one doesn't see the values of the last
};

inline thrLocalObject* thrLocalObjectNewInPool(thrTlsPool* pool) {
  return new thrLocalObject(pool);
}
inline thrLocalObject* thrLocalObjectNew() { return thrLocalObjectNewInPool(nullptr); }
thrLocalObject* thrLocalObjectNewOwnIndex();  // null when the system has none left
inline void thrLocalObjectDelete(thrLocalObject* object) { delete object; }

uint32_t* thrTlsIndexNew();  // null as above
void thrTlsIndexDelete(uint32_t* index);

thrTlsPool* thrTlsPoolNew();               // null as above
void thrTlsPoolDelete(thrTlsPool*& pool);  // after its objects
thrTlsPool* thrTlsPoolDefault();

// When the current run of the calling thread ends, the last one first. 0 for threads of others.
int32_t thrAddThreadCleanup(void (*function)(void* argument), void* argument);

void thrReleaseThreadLocals();  // inside the library: at the end of a run
