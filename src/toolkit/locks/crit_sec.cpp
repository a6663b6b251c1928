/*
 * Manages critical sections on the heap, and counts entries and exits for the counted kind. Both
 * constructors settle a section, its release function and its ownership, and the destructor acts
 * on these three alone. The pointer functions lead to btkMake, btkDestroy or the method of the
 * same purpose.
 */
#include "toolkit/locks/crit_sec.h"

namespace {

win::CriticalSection* newSection() {
  auto* section = static_cast<win::CriticalSection*>(btk_heap_malloc(sizeof(win::CriticalSection)));
  if (section) win::InitializeCriticalSection(section);
  return section;
}

// Increases a counter of a critical section. Only the thread inside the section does that, so a
// plain load and store suffice.
void countOne(std::atomic<uint32_t>* count) {
  // The release store lets a thread that loads the count with acquire order also see what was
  // written before it.
  count->store(count->load(std::memory_order_relaxed) + 1, std::memory_order_release);
}

}  // namespace

btkCritSec::btkCritSec(uint32_t, bool owns)
    : section_(newSection()), release_(btk_heap_free), owns_(owns) {}

// Without a given section, `owns` and `release` are ignored: the new block comes from
// btk_heap_malloc, so btk_heap_free has to free it.
btkCritSec::btkCritSec(win::CriticalSection* section, bool owns, btkRelease release)
    : section_(section ? section : newSection()),
      release_(section ? release : btk_heap_free),
      owns_(section ? owns : true) {}

btkCritSec::~btkCritSec() {
  if (!section_ || !owns_) return;
  win::DeleteCriticalSection(section_);
  if (release_) release_(section_);
}

btkCountedCritSec::~btkCountedCritSec() {
  // This runs before the base destructor deletes the section.
  entries = GONE;
  exits = GONE;
}

void btkCountedCritSec::Enter() {
  btkCritSec::Enter();
  countOne(&entries);
}

void btkCountedCritSec::Leave() {
  // Counted while still inside, since only the holder may change the counts. After two entries and
  // one exit they are 2 and 1.
  countOne(&exits);
  btkCritSec::Leave();
}

bool btkCountedCritSec::TryEnter() {
  if (!btkCritSec::TryEnter()) return false;
  countOne(&entries);
  return true;
}

// ---- By pointer

btkCritSec* btk_critsec_create(uint32_t spinCount, int32_t* status) {
  return btkMake<btkCritSec>(status, spinCount);
}
btkCritSec* btk_critsec_create_from(win::CriticalSection* section, int32_t owns, btkRelease release,
                                    int32_t* status) {
  return btkMake<btkCritSec>(status, section, owns != 0, release);
}
void btk_critsec_destroy(btkCritSec** section) { btkDestroy(section); }
bool btk_critsec_tryenter(btkCritSec* section) { return section && section->TryEnter(); }

btkCountedCritSec* btk_counted_cs_create(uint32_t spinCount, int32_t* status) {
  return btkMake<btkCountedCritSec>(status, spinCount);
}
void btk_counted_cs_destroy(btkCountedCritSec** section) { btkDestroy(section); }
void btk_counted_cs_enter(btkCountedCritSec* section) { section->Enter(); }
void btk_counted_cs_leave(btkCountedCritSec* section) { section->Leave(); }
bool btk_counted_cs_tryenter(btkCountedCritSec* section) { return section->TryEnter(); }
