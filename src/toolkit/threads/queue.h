// Queues and stacks for passing data between threads. Get waits until there is an element. Only
// programs outside the repository use this header.
//
//   thrQueue<Job> jobs;
//   jobs.Put(job);             // in one thread
//   const Job job = jobs.Get();  // in another one
//
// While threads are switched off, they are plain containers. Get doesn't wait then, and Get with a
// limit always fails.
#pragma once

#include <iterator>

#include "toolkit/containers/queue.h"
#include "toolkit/containers/xarray.h"
#include "toolkit/threads/condition.h"

template <class T, class Container>
class dsThreadSafeAnyQueue : public thrCondition {
 public:
  // Waits for an element, removes it and returns it. Before the program has switched threads on
  // (thrThreadingEnabled), no other thread could add an element. So this function doesn't wait
  // then, and returns T{} if there is no element.
  T Get() {
    Wait();
    const Held held(this);
    T element{};
    take(&element);
    return element;
  }
  // Waits for an element for at most `limit`, and removes it. Returns false, and leaves `element`
  // unchanged, when the time is over. While threads are switched off (thrThreadingEnabled), always
  // returns false at once, even if there is an element. So use TryGet then.
  bool Get(T* element, const btkTimeVal& limit) {
    const bool isThere = TimedWait(limit);
    const Held held(this);
    return isThere && take(element);
  }
  bool TryGet(T* element) {
    const thrLocker lock(this);
    return take(element);
  }

  void Put(T element) {
    const thrLocker lock(this);
    elements_.Push(std::move(element));
    Signal();
  }
  void PutMany(const T* elements, uint32_t count) { putRange(elements, elements + count); }
  template <class Range>
  void PutAll(const Range& elements) {
    putRange(std::begin(elements), std::end(elements));
  }

  T Last() {  // returns a copy of the newest element, or T{} if there is none
    const thrLocker lock(this);
    return elements_.IsEmpty() ? T{} : *std::prev(elements_.end());
  }
  bool IsEmpty() { return Count() == 0; }
  uint32_t Count() {
    const thrLocker lock(this);
    return elements_.Count();
  }

  bool Test(bool /*isSignalled*/) override { return !elements_.IsEmpty(); }

 private:
  struct Held {  // unlocks the mutex that Wait or TimedWait has locked
    explicit Held(thrMutex* mutex) : mutex(mutex) {}
    ~Held() { mutex->Unlock(); }
    Held(const Held&) = delete;
    thrMutex* const mutex;
  };

  bool take(T* element) {
    if (elements_.IsEmpty()) return false;
    *element = std::move(elements_.Front());
    return elements_.Pop();
  }
  template <class Iterator>
  void putRange(Iterator first, Iterator last) {
    const thrLocker lock(this);
    for (; first != last; ++first) elements_.Push(*first);
    Broadcast();
  }

  Container elements_;
};

template <class T>
// A queue for several threads: Get returns the element that was added first.
class thrQueue : public dsThreadSafeAnyQueue<T, btkQueue<T>> {};
template <class T>
// A stack for several threads: Get returns the element that was added last.
class thrStack : public dsThreadSafeAnyQueue<T, btkStack<T>> {};

// ---- Functions that take pointers

inline thrQueue<void*>* thrQueueCreate() { return new thrQueue<void*>; }  // null when out of memory
inline void* thrQueueLast(thrQueue<void*>* queue) { return queue->Last(); }
inline bool thrQueueTryGet(thrQueue<void*>* queue, void** value) { return queue->TryGet(value); }
inline bool thrQueueGetTimed(thrQueue<void*>* queue, void** value, double seconds) {
  return queue->Get(value, btkTimeVal(seconds));
}
inline void thrQueuePut(thrQueue<void*>* queue, void* value) { queue->Put(value); }
inline void thrQueuePutArray(thrQueue<void*>* queue, void* const* values, uint32_t count) {
  for (uint32_t i = 0; i < count; i++) queue->Put(values[i]);
}
inline uint32_t thrQueueCount(thrQueue<void*>* queue) { return queue->Count(); }

inline thrStack<void*>* thrStackCreate() { return new thrStack<void*>; }
inline void* thrStackLast(thrStack<void*>* stack) { return stack->Last(); }
inline bool thrStackIsEmpty(thrStack<void*>* stack) { return stack->IsEmpty(); }
inline bool thrStackTryGet(thrStack<void*>* stack, void** value) { return stack->TryGet(value); }
inline bool thrStackGetTimed(thrStack<void*>* stack, void** value, double seconds) {
  return stack->Get(value, btkTimeVal(seconds));
}
inline void thrStackPush(thrStack<void*>* stack, void* value) { stack->Put(value); }
inline void thrStackPushArray(thrStack<void*>* stack, void* const* values, uint32_t count) {
  for (uint32_t i = 0; i < count; i++) stack->Put(values[i]);
}
inline uint32_t thrStackCount(thrStack<void*>* stack) { return stack->Count(); }
