// Objects that hold a critical section, for older code. New code uses btkThrMutex (lock.h). Only
// programs outside the repository use this header.
//
// An object whose section couldn't be created (see IsInitialized) locks nothing. Spin
// counts have no effect.
#pragma once

#include <atomic>
#include <cstdint>

#include "platform/win/sync.h"
#include "toolkit/locks/lock_handle.h"
#include "toolkit/sandbox/locks.h"

class btkCritSec : public btkHeapObject {
 public:
  static constexpr btkStatus FAILURE = BTK_E_ERROR;

  // Makes a new critical section. Without `owns` it is never freed, so a thread that still waits in
  // it when this object is destroyed does no harm.
  explicit btkCritSec(uint32_t spinCount, bool owns = true);

  // Makes an object that uses an existing critical section, or a new one if `section` is null. With
  // `owns`, the section is deleted with this object, which then calls `release` to free the
  // section's memory. `release` may be null.
  btkCritSec(win::CriticalSection* section, bool owns, btkRelease release);
  ~btkCritSec();
  btkCritSec(const btkCritSec&) = delete;
  btkCritSec& operator=(const btkCritSec&) = delete;

  bool IsInitialized() const { return section_; }
  void Enter() {
    const auto enter = [this] { return win::EnterCriticalSection(section_), true; };
    if (section_) btkSbTakeLock(enter, [this] { return win::TryEnterCriticalSection(section_); });
  }
  void Leave() {
    if (section_) win::LeaveCriticalSection(section_);
  }
  bool TryEnter() {
    const auto enter = [this] { return win::TryEnterCriticalSection(section_); };
    return section_ && btkSbTakeLock(enter, enter);
  }

 private:
  win::CriticalSection* section_;
  btkRelease release_;
  bool owns_;
};

// A critical section that counts how often it was entered and left. The counts help to debug a
// program that hangs.
class btkCountedCritSec : public btkCritSec {
 public:
  static constexpr uint32_t GONE = 0xDEADBEEF;  // both counts after the end of the object

  explicit btkCountedCritSec(uint32_t spinCount) : btkCritSec(spinCount) {}
  ~btkCountedCritSec();

  void Enter();
  void Leave();
  bool TryEnter();

  std::atomic<uint32_t> entries{0}, exits{0};
};

// ---- The same operations for pointers; `status` may be null

btkCritSec* btk_critsec_create(uint32_t spinCount, int32_t* status);
btkCritSec* btk_critsec_create_from(win::CriticalSection* section, int32_t owns, btkRelease release,
                                    int32_t* status);
void btk_critsec_destroy(btkCritSec** section);
bool btk_critsec_tryenter(btkCritSec* section);

btkCountedCritSec* btk_counted_cs_create(uint32_t spinCount, int32_t* status);
void btk_counted_cs_destroy(btkCountedCritSec** section);
void btk_counted_cs_enter(btkCountedCritSec* section);
void btk_counted_cs_leave(btkCountedCritSec* section);
bool btk_counted_cs_tryenter(btkCountedCritSec* section);
