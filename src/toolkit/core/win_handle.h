// Mutexes, semaphores and events of the system, which a thread can wait for together with processes and pipes.
// A lock that is only a lock costs a tenth: lock.h.
//
// None has a name. Operations answer a status (core/status.h), and all fail when the thing couldn't be made.
#pragma once

#include <cstdint>

#include "platform/win/types.h"
#include "toolkit/core/heap_object.h"
#include "toolkit/core/time.h"

class btkWinHandle : public btkHeapObject {
 public:
  static constexpr btkStatus FAILURE = BTK_E_ERROR;

  explicit btkWinHandle(win::Handle handle) : handle_(handle) {}  // which it closes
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

// For this one and the next, a time that is over is BTK_E_ERROR, as every other failure.
class btkWinMutex : public btkWinHandle {
 public:
  explicit btkWinMutex(bool create = true);  // nobody's yet

  // Around the handle itself, or another one for the same mutex. NO_HANDLE makes one.
  btkWinMutex(win::Handle mutex, bool adopt);

  int32_t Lock() const { return Wait(); }  // its owner can lock it again
  int32_t TryLock() const { return LockTimed(0); }
  int32_t LockTimed(const btkWaitLimit& limit) const {
    return isMet(limit) ? BTK_E_OK : BTK_E_ERROR;
  }
  int32_t Release() const;  // fails for anybody but the owner
};

class btkWinSemaphore : public btkWinHandle {
 public:
  explicit btkWinSemaphore(uint32_t count);
  btkWinSemaphore(win::Handle semaphore, bool adopt);  // as above, with a count of 0

  int32_t TryWait() const { return WaitTimed(0); }
  int32_t WaitTimed(const btkWaitLimit& limit) const {
    return isMet(limit) ? BTK_E_OK : BTK_E_ERROR;
  }
  int32_t Release() const;  // one more; fails at 0x7FFFFFFF
};

// A manual event stays set until it is reset, another lets one wait through.
class btkWinEvent : public btkWinHandle {
 public:
  btkWinEvent(bool isManual, bool isSet);
  bool Set() const;
  bool Reset() const;
};

// ---- By pointer. BTK_E_INVALID_ARG for a null one; `status` may be null

btkWinMutex* btk_mutex_create(int32_t create, int32_t* status);  // 0 makes none: BTK_E_ERROR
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
int32_t btk_sem_get_count(btkWinSemaphore* semaphore, int32_t* status);  // -1: nobody knows

int32_t btk_winevent_create(btkWinEvent** event, int32_t isManual, int32_t isSet);
void btk_winevent_destroy(btkWinEvent** event);
int32_t btk_winevent_wait_timed(btkWinEvent* event, int32_t milliseconds);

// ---- Events by handle, closed with win::CloseHandle

enum btkEventFlags : uint32_t { BTK_EVENT_MANUAL = 0x40000, BTK_EVENT_SET = 0x80000 };

int32_t btk_event_create(win::Handle* event, uint32_t flags);  // 0 or BTK_E_SYSTEM_ERROR
bool btk_event_set(win::Handle event);
bool btk_event_reset(win::Handle event);
int32_t btk_event_wait(win::Handle event);
int32_t btk_event_timedwait(win::Handle event, const btkWaitLimit& limit);  // also BTK_E_TIMEDOUT
