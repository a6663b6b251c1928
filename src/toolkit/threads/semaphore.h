// Counting semaphores with values from 0 to 65,535. They have no effect while threads are switched
// off, like all locks of this library (library.h). Only programs outside the repository use this
// header.
#pragma once

#include "platform/win/types.h"
#include "toolkit/threads/library.h"
#include "toolkit/time/time.h"

class thrSemaphore : public thrBaseObject {
 public:
  thrSemaphore();
  ~thrSemaphore() override;
  operator thrSemaphore*() override { return this; }

  void Increment();
  void Decrement() { TimedDecrement(btkTimeVal::Infinite()); }
  bool TimedDecrement(const btkTimeVal& limit);  // false when the time is over
  uint32_t Waiters() const;

 private:
  const win::Handle handle_;
  std::atomic<uint32_t> waiters_{0};
};

inline thrSemaphore* thrSemaphoreCreate() { return new thrSemaphore; }  // null when out of memory
inline void thrSemIncrement(thrSemaphore* semaphore) { semaphore->Increment(); }
inline void thrSemDecrement(thrSemaphore* semaphore) { semaphore->Decrement(); }
