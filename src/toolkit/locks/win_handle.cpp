/*
 * Waits for and signals system objects, by class, by pointer and by plain handle. All waits end in
 * waitFor, which runs inside btkSbCall so that a replayed run gets the recorded results;
 * releasing, setting and resetting go through btkSbSignal. The classes turn the outcome into a
 * status. The functions that lock, wait or release by pointer check it for null and call the
 * matching method.
 */
#include "toolkit/locks/win_handle.h"

#include "platform/win/handle.h"
#include "platform/win/thread.h"
#include "platform/win/wait.h"
#include "toolkit/sandbox/controller.h"
#include "toolkit/sandbox/locks.h"

namespace {

constexpr int32_t kMostCount = INT32_MAX;

// Returns a handle that the new object may close in either case: the caller's own with `adopt`,
// otherwise a second one for the same system object. In the second case the caller's handle stays
// open.
win::Handle kept(win::Handle handle, bool adopt) {
  return adopt ? handle : win::DuplicateHandle(handle);
}

int32_t statusOf(bool hasWorked) { return hasWorked ? BTK_E_OK : BTK_E_ERROR; }

uint32_t waitFor(win::Handle handle, uint32_t milliseconds) {
  uint32_t result = win::WAIT_FAILED;
  btkSbCall(
      "wait", [&] { result = win::WaitForSingleObject(handle, milliseconds); },
      [&](btkSbRecord& record) {
        // While replaying, the wait above hasn't set `result`; this line fills it in from the
        // record, so it must come before the test below.
        record.number(result);
        record.errors();
        if (!record.isReading() || result != win::WAIT_DONE) return;
        // When a recorded run of the program is replayed (sandbox/controller.h), the call above
        // doesn't wait. But after waiting for a thread, the caller may free memory that this thread
        // has used. So wait here until the thread has really ended.
        uint32_t code;
        // Succeeds only for a thread, and the code itself isn't needed. Waiting again for a mutex,
        // semaphore or event would take it a second time or might never end.
        if (win::GetExitCodeThread(handle, &code)) win::WaitForSingleObject(handle, win::FOREVER);
      });
  return result;
}

}  // namespace

// Forgets the handle, so that the destructor or a second call closes nothing and later waits fail.
void btkWinHandle::Close() {
  if (IsInitialized()) win::CloseHandle(handle_);
  handle_ = win::NO_HANDLE;
}

// True only if the wait succeeded. Timeout, failure and an abandoned mutex all give false, and the
// callers choose the status for it: btkWinHandle::WaitTimed returns BTK_E_TIMEDOUT, the others
// BTK_E_ERROR.
bool btkWinHandle::isMet(const btkWaitLimit& limit) const {
  if (!IsInitialized()) return false;
  const uint32_t result = waitFor(handle_, limit.milliseconds);
  // The previous owner ended without releasing the mutex, so it now belongs to this thread. The
  // caller is told that locking has failed and won't release it, so release it here.
  if (result == win::WAIT_ABANDONED) win::ReleaseMutex(handle_);
  return result == win::WAIT_DONE;
}

btkWinMutex::btkWinMutex(bool create)
    : btkWinHandle(create ? win::CreateMutex(false) : win::NO_HANDLE) {}
// NO_HANDLE asks for a new mutex, whatever `adopt` says.
btkWinMutex::btkWinMutex(win::Handle mutex, bool adopt)
    : btkWinHandle(mutex == win::NO_HANDLE ? win::CreateMutex(false) : kept(mutex, adopt)) {}
int32_t btkWinMutex::Release() const {
  return statusOf(btkSbSignal("release", [this] { return win::ReleaseMutex(Handle()); }));
}

// A count above 0x7FFFFFFF would turn negative in the cast, so it gives an object without a
// handle.
btkWinSemaphore::btkWinSemaphore(uint32_t count)
    : btkWinHandle(count <= kMostCount
                       ? win::CreateSemaphore(static_cast<int32_t>(count), kMostCount)
                       : win::NO_HANDLE) {}
btkWinSemaphore::btkWinSemaphore(win::Handle semaphore, bool adopt)
    : btkWinHandle(semaphore == win::NO_HANDLE ? win::CreateSemaphore(0, kMostCount)
                                               : kept(semaphore, adopt)) {}
int32_t btkWinSemaphore::Release() const {
  return statusOf(btkSbSignal("release", [this] { return win::ReleaseSemaphore(Handle(), 1); }));
}

btkWinEvent::btkWinEvent(bool isManual, bool isSet)
    : btkWinHandle(win::CreateEvent(isManual, isSet)) {}
bool btkWinEvent::Set() const { return btk_event_set(Handle()); }
bool btkWinEvent::Reset() const { return btk_event_reset(Handle()); }

// ---- By pointer

btkWinMutex* btk_mutex_create(int32_t create, int32_t* status) {
  // With `create` 0 the object has no handle; btkMake then returns null and sets the status to
  // BTK_E_ERROR.
  return btkMake<btkWinMutex>(status, create != 0);
}
btkWinMutex* btk_mutex_create_from_handle(win::Handle mutex, int32_t adopt, int32_t* status) {
  return btkMake<btkWinMutex>(status, mutex, adopt != 0);
}
void btk_mutex_destroy(btkWinMutex** mutex) { btkDestroy(mutex); }
int32_t btk_mutex_lock(btkWinMutex* mutex) { return mutex ? mutex->Lock() : BTK_E_INVALID_ARG; }
int32_t btk_mutex_trylock(btkWinMutex* mutex) {
  return mutex ? mutex->TryLock() : BTK_E_INVALID_ARG;
}
int32_t btk_mutex_lock_timed(btkWinMutex* mutex, int32_t milliseconds) {
  return mutex ? mutex->LockTimed(milliseconds) : BTK_E_INVALID_ARG;
}
int32_t btk_mutex_unlock(btkWinMutex* mutex) {
  return mutex ? mutex->Release() : BTK_E_INVALID_ARG;
}

btkWinSemaphore* btk_sem_create(uint32_t count, int32_t* status) {
  return btkMake<btkWinSemaphore>(status, count);
}
btkWinSemaphore* btk_sem_create_from_handle(win::Handle semaphore, int32_t adopt, int32_t* status) {
  return btkMake<btkWinSemaphore>(status, semaphore, adopt != 0);
}
void btk_sem_destroy(btkWinSemaphore** semaphore) { btkDestroy(semaphore); }
int32_t btk_sem_wait(btkWinSemaphore* semaphore) {
  return semaphore ? semaphore->Wait() : BTK_E_INVALID_ARG;
}
int32_t btk_sem_trywait(btkWinSemaphore* semaphore) {
  return semaphore ? semaphore->TryWait() : BTK_E_INVALID_ARG;
}
int32_t btk_sem_wait_timed(btkWinSemaphore* semaphore, int32_t milliseconds) {
  return semaphore ? semaphore->WaitTimed(milliseconds) : BTK_E_INVALID_ARG;
}
int32_t btk_sem_post(btkWinSemaphore* semaphore) {
  return semaphore ? semaphore->Release() : BTK_E_INVALID_ARG;
}
int32_t btk_sem_get_count(btkWinSemaphore* semaphore, int32_t* status) {
  // The result is -1 in both cases, so only the status tells them apart.
  if (status) *status = semaphore ? BTK_E_NOT_IMPLEMENTED : BTK_E_INVALID_ARG;
  return -1;
}

int32_t btk_winevent_create(btkWinEvent** event, int32_t isManual, int32_t isSet) {
  if (!event) return BTK_E_INVALID_ARG;
  int32_t status = BTK_E_OK;
  *event = btkMake<btkWinEvent>(&status, isManual != 0, isSet != 0);
  return status;
}
void btk_winevent_destroy(btkWinEvent** event) { btkDestroy(event); }
int32_t btk_winevent_wait_timed(btkWinEvent* event, int32_t milliseconds) {
  return event ? event->WaitTimed(milliseconds) : BTK_E_INVALID_ARG;
}

// ---- Events by handle

int32_t btk_event_create(win::Handle* event, uint32_t flags) {
  const win::Handle made = win::CreateEvent(flags & BTK_EVENT_MANUAL, flags & BTK_EVENT_SET);
  // Comes before the assignment, so `*event` keeps its value if no event could be made.
  if (made == win::NO_HANDLE) return BTK_E_SYSTEM_ERROR;
  *event = made;
  return BTK_E_OK;
}
bool btk_event_set(win::Handle event) {
  return btkSbSignal("set", [=] { return win::SetEvent(event); });
}
bool btk_event_reset(win::Handle event) {
  return btkSbSignal("reset", [=] { return win::ResetEvent(event); });
}

int32_t btk_event_wait(win::Handle event) {
  // Without a time limit there is no timeout, so any other result is an error.
  return waitFor(event, win::FOREVER) == win::WAIT_DONE ? BTK_E_OK : BTK_E_SYSTEM_ERROR;
}

int32_t btk_event_timedwait(win::Handle event, const btkWaitLimit& limit) {
  switch (waitFor(event, limit.milliseconds)) {
    case win::WAIT_DONE:
      return BTK_E_OK;
    case win::WAIT_FAILED:
      return BTK_E_SYSTEM_ERROR;
    // Only mutexes can be abandoned, so for an event this is the timeout.
    default:
      return BTK_E_TIMEDOUT;
  }
}
