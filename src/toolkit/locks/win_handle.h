// Mutexes, semaphores and events of the system. A thread can wait for them together with processes
// and pipes. If you only need a lock, use lock.h, which takes a tenth of the time.
//
// None of these objects has a name. Functions return a status (core/status.h), and all fail when
// the object couldn't be created.
#pragma once

#include <cstdint>

#include "platform/win/types.h"
#include "toolkit/core/heap_object.h"
#include "toolkit/time/time.h"

class btkWinHandle : public btkHeapObject {
 public:
  static constexpr btkStatus FAILURE = BTK_E_ERROR;

  explicit btkWinHandle(win::Handle handle) : handle_(handle) {}  // takes ownership of the handle
  ~btkWinHandle() { Close(); }
  btkWinHandle(const btkWinHandle&) = delete;
  btkWinHandle& operator=(const btkWinHandle&) = delete;

  bool IsInitialized() const { return handle_ != win::NO_HANDLE; }
  win::Handle Handle() const { return handle_; }
  void Close();

  int32_t Wait() const { return isMet(-1) ? BTK_E_OK : BTK_E_ERROR; }
  int32_t WaitTimed(const btkWaitLimit& limit) const {
    return isMet(limit) ? BTK_E_OK : BTK_E_TIMEDOUT;
  }

 protected:
  bool isMet(const btkWaitLimit& limit) const;

 private:
  win::Handle handle_;
};

// A mutex of the system. If it can't be locked in time, the functions return BTK_E_ERROR, as for
// any other failure. btkWinSemaphore does the same.
class btkWinMutex : public btkWinHandle {
 public:
  explicit btkWinMutex(bool create = true);  // no thread owns it at first

  // Makes an object for an existing mutex. With `adopt`, it takes ownership of the handle;
  // otherwise it uses a handle of its own for the same mutex. If `mutex` is NO_HANDLE, a new mutex
  // is created.
  btkWinMutex(win::Handle mutex, bool adopt);

  int32_t Lock() const { return Wait(); }  // recursive
  int32_t TryLock() const { return LockTimed(0); }
  int32_t LockTimed(const btkWaitLimit& limit) const {
    return isMet(limit) ? BTK_E_OK : BTK_E_ERROR;
  }
  int32_t Release() const;  // fails unless this thread owns the mutex
};

class btkWinSemaphore : public btkWinHandle {
 public:
  explicit btkWinSemaphore(uint32_t count);
  btkWinSemaphore(win::Handle semaphore, bool adopt);  // a new one has the count 0

  int32_t TryWait() const { return WaitTimed(0); }
  int32_t WaitTimed(const btkWaitLimit& limit) const {
    return isMet(limit) ? BTK_E_OK : BTK_E_ERROR;
  }
  int32_t Release() const;  // increases the count; fails at 0x7FFFFFFF
};

// An event for which threads wait. A manual event stays set until Reset is called. Any other event
// is reset as soon as one thread has noticed it.
class btkWinEvent : public btkWinHandle {
 public:
  btkWinEvent(bool isManual, bool isSet);
  bool Set() const;
  bool Reset() const;
};

// ---- The same operations for pointers. BTK_E_INVALID_ARG for null; `status` may be null

btkWinMutex* btk_mutex_create(int32_t create, int32_t* status);  // `create` 0 gives BTK_E_ERROR
btkWinMutex* btk_mutex_create_from_handle(win::Handle mutex, int32_t adopt, int32_t* status);
void btk_mutex_destroy(btkWinMutex** mutex);
int32_t btk_mutex_lock(btkWinMutex* mutex);
int32_t btk_mutex_trylock(btkWinMutex* mutex);
int32_t btk_mutex_lock_timed(btkWinMutex* mutex, int32_t milliseconds);
int32_t btk_mutex_unlock(btkWinMutex* mutex);

btkWinSemaphore* btk_sem_create(uint32_t count, int32_t* status);
btkWinSemaphore* btk_sem_create_from_handle(win::Handle semaphore, int32_t adopt, int32_t* status);
void btk_sem_destroy(btkWinSemaphore** semaphore);
int32_t btk_sem_wait(btkWinSemaphore* semaphore);
int32_t btk_sem_trywait(btkWinSemaphore* semaphore);
int32_t btk_sem_wait_timed(btkWinSemaphore* semaphore, int32_t milliseconds);
int32_t btk_sem_post(btkWinSemaphore* semaphore);
int32_t btk_sem_get_count(btkWinSemaphore* semaphore, int32_t* status);  // -1: not supported

int32_t btk_winevent_create(btkWinEvent** event, int32_t isManual, int32_t isSet);
void btk_winevent_destroy(btkWinEvent** event);
int32_t btk_winevent_wait_timed(btkWinEvent* event, int32_t milliseconds);

// ---- Events as plain handles, to be closed with win::CloseHandle

enum btkEventFlags : uint32_t { BTK_EVENT_MANUAL = 0x40000, BTK_EVENT_SET = 0x80000 };

// Creates an event. `flags` are btkEventFlags. Returns BTK_E_OK or BTK_E_SYSTEM_ERROR.
int32_t btk_event_create(win::Handle* event, uint32_t flags);
bool btk_event_set(win::Handle event);
bool btk_event_reset(win::Handle event);
int32_t btk_event_wait(win::Handle event);
// Waits for an event. Returns BTK_E_OK, BTK_E_TIMEDOUT or BTK_E_SYSTEM_ERROR.
int32_t btk_event_timedwait(win::Handle event, const btkWaitLimit& limit);
