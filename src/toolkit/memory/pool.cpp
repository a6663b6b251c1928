// Pools of the pooled memory manager: memory for many items of one size.
//
// A pool allocates pages and cuts each into slots. A slot has: the number that the memory debugger
// has given to the item (4 bytes), kind (1), 0 (1), place (2), then the item, aligned to 8 bytes. A
// place is an offset in the page divided by 8. A slot in use stores its own place, a free slot that
// of the next free one.
#include "toolkit/memory/pool.h"

#include <sanitizer/asan_interface.h>

#include <algorithm>
#include <mutex>
#include <new>

#include "toolkit/memory/plain.h"
#include "toolkit/memory/pooled.h"
#include "toolkit/memory/report.h"
#include "toolkit/runtime/print.h"

namespace {

// Serves items of one size from pages that are kept in two lists, one for pages with room and one
// for full pages. takeItem uses the first page with room, and pool_freemem finds the page of an
// item through the place stored in its slot. Both move a page to the other list when it fills up
// or gets room again. The pool's lock guards the lists and slots, while the hooks for the memory
// debugger run outside it when single items are taken or freed. The second half walks the same
// pages to check, print or count them.
struct Slot {
  uint32_t record;
  uint8_t kind;
  uint8_t unused;
  uint16_t place;
};
static_assert(sizeof(Slot) == 8);

struct Page {
  btkPool* pool;
  Page* previous;
  Page* next;
  uint32_t carved;  // end of the part of the page that was already cut into slots
  // Place of the first free slot, or 0 if there is none. No slot can have the place 0, because the
  // page begins with this header.
  uint16_t firstFree;
  uint16_t used;
  uint32_t mark;

  Slot* at(uint32_t offset) {
    return reinterpret_cast<Slot*>(reinterpret_cast<char*>(this) + offset);
  }
};

constexpr uint32_t kPageMark = 0x8531;
constexpr uint32_t kUsualPage = 65435;
constexpr uint32_t kLargestPage = 65535 * 8;  // the largest offset that a place can have

}  // namespace

// A page is in `open` exactly when hasRoom is true for it, so takeItem can use the first open page
// without searching.
struct btkPool {
  std::mutex lock;
  Page* open;  // pages with free slots
  Page* full;
  int32_t pages;
  uint32_t itemSize;
  uint32_t pageSize;
  uint32_t flags;

  uint32_t stride() const { return itemSize + sizeof(Slot); }
  // Slots are cut one at a time when they are needed, so a page has room if a slot was freed or if
  // another stride fits behind `carved`.
  bool hasRoom(const Page* page) const {
    return page->firstFree || page->carved + stride() <= pageSize;
  }
};

namespace {

void link(Page** list, Page* page) {
  page->previous = nullptr;
  page->next = *list;
  if (*list) (*list)->previous = page;
  *list = page;
}

void unlink(Page** list, Page* page) {
  (page->previous ? page->previous->next : *list) = page->next;
  if (page->next) page->next->previous = page->previous;
}

// takeBlock returns zeros, so `firstFree` and `used` already have their right initial values. The
// caller holds the pool's lock.
bool addPage(btkPool* pool) {
  auto* page = static_cast<Page*>(pooled::takeBlock(&pooled::shared->master, pool->pageSize));
  if (!page) return false;
  page->pool = pool;
  page->carved = sizeof(Page);
  page->mark = kPageMark;
  link(&pool->open, page);
  pool->pages++;
  return true;
}

// `list` must be the list that contains the page, because unlink changes its head when the page is
// the first one. The links and the pool are read before the block is given back.
void dropPage(Page** list, Page* page) {
  unlink(list, page);
  page->pool->pages--;
  pooled::giveBlock(page);
}

Page* pageOf(const void* item) {
  const Slot* slot = static_cast<const Slot*>(item) - 1;
  const char* page = reinterpret_cast<const char*>(slot) - slot->place * 8;
  auto* result = reinterpret_cast<Page*>(const_cast<char*>(page));
  // The kind is tested first: a free slot stores the place of another slot, so the page computed
  // from it would be wrong and its mark must not be read. This also catches an item that is freed
  // twice.
  if (slot->kind != pooled::ITEM_USED || result->mark != kPageMark) memmgr_break(item);
  return result;
}

}  // namespace

namespace pooled {

btkPool* makePool(uint32_t itemSize, uint32_t pageSize, uint32_t flags) {
  if (itemSize == 0 || itemSize > plain::kLargestItem) {
    memmgr_fatal_error("pool_create", "wrong item size");
  }
  auto* pool = new (std::nothrow) btkPool{};
  if (!pool) return nullptr;
  pool->itemSize = (itemSize + 7) / 8 * 8;
  // The lower limit guarantees that at least one slot fits, the upper one that each offset divided
  // by 8 fits into 16 bits. For example, with 64-bit pointers the page header has 40 bytes. Items
  // of 20 bytes are rounded up to 24 and have a stride of 32. The usual page then gets 65480
  // bytes, which is room for 2045 slots.
  const uint32_t data = std::clamp<uint32_t>(pageSize ? pageSize : kUsualPage, pool->stride(),
                                             kLargestPage - sizeof(Page));
  pool->pageSize = (data + sizeof(Page) + 7) / 8 * 8;
  pool->flags = flags;
  return pool;
}

void* takeItem(btkPool* pool) {
  Slot* slot;
  {
    const std::lock_guard lock(pool->lock);
    if (!pool->open && !addPage(pool)) return nullptr;
    Page* page = pool->open;
    // Freed slots are reused first, the latest one before the others. A new slot is cut only when
    // the list is empty.
    if (page->firstFree) {
      slot = page->at(page->firstFree * 8);
      page->firstFree = slot->place;
    } else {
      slot = page->at(page->carved);
      page->carved += pool->stride();
    }
    const auto offset = reinterpret_cast<char*>(slot) - reinterpret_cast<char*>(page);
    *slot = {0, ITEM_USED, 0, static_cast<uint16_t>(offset / 8)};
    page->used++;
    if (!pool->hasRoom(page)) {
      unlink(&pool->open, page);
      link(&pool->full, page);
    }
  }
  void* item = slot + 1;
  // Must come before memset, since pool_freemem poisons the item for the address sanitizer.
  ASAN_UNPOISON_MEMORY_REGION(item, pool->itemSize);
  if (!(pool->flags & BTK_MEMORY_AS_IT_IS)) memset(item, 0, pool->itemSize);
  tellTaken(&shared->master, item);
  return item;
}

uint32_t itemSizeOf(const void* item) { return pageOf(item)->pool->itemSize; }

btkPool* pool_create(uint32_t itemSize, uint32_t pageSize, uint32_t flags) {
  btkPool* pool = makePool(itemSize, pageSize, flags);
  if (!pool) memmgr_report_out_of_memory(1, 1);
  return pool;
}

void* pool_getmem(btkPool* pool) {
  void* item = takeItem(pool);
  if (!item) {
    memmgr_info("pool_getmem", "memmgr_getmem_internal() failed");
    memmgr_break();
  }
  return item;
}
void* pool_getmem_w_tag(btkPool* pool, uintptr_t) { return pooled::pool_getmem(pool); }

void pool_freemem(void* item) {
  if (!item) return;
  Page* page = pageOf(item);
  btkPool* pool = page->pool;
  // Must come before the slot is rewritten below, which sets the item's record number to 0.
  tellFreed(&shared->master, item);
  if (!(pool->flags & BTK_MEMORY_AS_IT_IS)) overwrite(item, pool->itemSize);
  ASAN_POISON_MEMORY_REGION(item, pool->itemSize);

  const std::lock_guard lock(pool->lock);
  Slot* slot = static_cast<Slot*>(item) - 1;
  const uint16_t place = slot->place;
  // Must be determined before the slot joins the free list, because afterwards the page has room
  // in any case.
  const bool wasFull = !pool->hasRoom(page);
  *slot = {0, ITEM_FREE, 0, page->firstFree};
  page->firstFree = place;
  page->used--;
  if (wasFull) {
    unlink(&pool->full, page);
    link(&pool->open, page);
  }
  // By now the page is in the open list, even if it was full before. Keeping the last open page
  // avoids allocating and returning a page again and again when a single item is taken and freed
  // in turn.
  const bool isOnlyOpen = !page->previous && !page->next;
  if (page->used == 0 && !isOnlyOpen) dropPage(&pool->open, page);  // keep the only open page
}

void pool_reset(btkPool* pool) {
  if (!pool) return;
  // Needs the slots, so it runs before the pages are dropped. It takes the pool's lock itself, and
  // as a std::mutex can't be locked twice by one thread, it must also run before the lock below.
  pool_forget_records(pool);
  const std::lock_guard lock(pool->lock);
  while (pool->full) dropPage(&pool->full, pool->full);
  while (pool->open) dropPage(&pool->open, pool->open);
}

void pool_destroy(btkPool* pool) {
  pooled::pool_reset(pool);
  delete pool;
}

}  // namespace pooled

// ---- Checks and listings

namespace {

// A pool allocates memory in pages, and divides them into slots for one item each. Checks the list
// of free slots in a page and returns their number. If the list is damaged, ends the process.
int32_t checkFreeSlots(const btkPool* pool, Page* page) {
  const int32_t slots = (page->carved - sizeof(Page)) / pool->stride();
  const uint32_t end = page->carved / 8;
  int32_t count = 0;
  for (uint32_t place = page->firstFree; place; place = page->at(place * 8)->place) {
    // The test against `end` comes before the slot is read. A list without a circle can't have
    // more elements than slots were cut: with a header of 40 bytes, a stride of 32 and `carved` at
    // 136, there are 3 slots, with the places 5, 9 and 13.
    if (place >= end || count == slots) {  // the list forms a circle
      memmgr_info("memmgr_pool_visit_slots", "invalid slot id %d found in free slot", place);
      memmgr_break(page);
    }
    if (page->at(place * 8)->kind != pooled::ITEM_FREE) {
      memmgr_info("pool statistics", "slot id %d is on free list with bad password", place);
      memmgr_break(page);
    }
    count++;
  }
  return count;
}

Slot* checkedSlot(Page* page, uint32_t offset) {
  Slot* slot = page->at(offset);
  const uint32_t place = offset / 8;
  if (slot->kind != pooled::ITEM_FREE && slot->kind != pooled::ITEM_USED) {
    memmgr_info("memmgr_pool_visit_slots", "invalid password found in slot %d", place);
    memmgr_break(slot + 1);
  }
  // Free slots are left out here, as their place is that of the next free slot. checkFreeSlots
  // follows those.
  if (slot->kind == pooled::ITEM_USED && slot->place != place) {
    memmgr_info("pool slot_statistics", "invalid slot id %d found in used slot %d", slot->place,
                place);
    memmgr_break(slot + 1);
  }
  return slot;
}

// A pool allocates memory in pages, and divides them into slots for one item each. Checks all slots
// of a page, and calls function(slot) for those that are in use. If a slot is damaged, ends the
// process.
template <class Function>
void visitSlots(const btkPool* pool, Page* page, Function function) {
  // Stops at `carved`, because the memory behind it has no slot headers yet.
  for (uint32_t offset = sizeof(Page); offset < page->carved; offset += pool->stride()) {
    Slot* slot = checkedSlot(page, offset);
    if (slot->kind == pooled::ITEM_USED) function(slot);
  }
}

// The caller must hold the pool's lock. `function` must not drop a page or move it to the other
// list, since `next` is read after the call and both heads are read before the first one.
template <class Function>
void visitPages(btkPool* pool, Function function) {
  for (Page* list : {pool->open, pool->full}) {
    for (Page* page = list; page; page = page->next) function(page);
  }
}

}  // namespace

void pool_statistics(btkPool* pool) {
  if (memmgr_has_plain_set()) return;
  const std::lock_guard lock(pool->lock);
  int32_t pages = 0;
  visitPages(pool, [&](Page* page) {
    checkFreeSlots(pool, page);
    // The empty function is enough, as visitSlots checks each slot on its way.
    visitSlots(pool, page, [](const Slot*) {});
    pages++;
  });
  if (pages != pool->pages && memmgr_strict()) {
    memmgr_info("pool_statistics", "page count mismatch, pool %d vs linked %d", pool->pages, pages);
    memmgr_break(pool);
  }
}

void pool_print(btkPool* pool, int32_t verify) {
  // Has to return before the locks are taken, because pool_statistics locks the pool itself.
  if (verify) return pool_statistics(pool);
  if (memmgr_has_plain_set()) return;
  constexpr int32_t kFewItems = 10;
  // The arena's lock is taken before the pool's, in the same order as in pool_forget_records and
  // memmgr_arena_check_pools. It is held while the hooks are used.
  const pooled::ArenaLock arenaLock;
  const std::lock_guard lock(pool->lock);
  btkArena* arena = &pooled::shared->master;
  btkMemoryHooks* hooks = arena->hooks;
  btk_printf("\n\npool item size %d \n", pool->itemSize);
  btk_printf("pool page size %d; %d pages \n", pool->pageSize, pool->pages);
  int32_t number = 0;
  visitPages(pool, [&](Page* page) {
    btk_printf("   page %d: %d free slots (%d alloc)\n", number++, checkFreeSlots(pool, page),
               page->used);
    // Ends the work for this page only; the remaining pages are still printed.
    if (page->used >= kFewItems || !hooks || !hooks->describe) return;
    visitSlots(pool, page, [&](const Slot* slot) {
      char text[256] = "";
      hooks->describe(arena, hooks, slot->record, text);
      btk_printf("      slot %d: %s\n", slot->place, text);
    });
  });
  btk_printf("\n");
}

void memmgr_print_pools(btkArena* arena) {
  if (arena && arena != &pooled::shared->master) return;  // other arenas have no pools
  pooled::forEachClump([](btkPool* pool) { pool_print(pool, 0); });
}

void pool_forget_records(btkPool* pool) {
  if (memmgr_has_plain_set()) return;
  btkArena* arena = &pooled::shared->master;
  const pooled::ArenaLock arenaLock;
  if (!arena->hooks) return;
  const std::lock_guard lock(pool->lock);
  visitPages(pool, [&](Page* page) {
    visitSlots(pool, page, [&](Slot* slot) { pooled::tellFreed(arena, slot + 1); });
  });
}

void memmgr_pool_visit_slots(btkPool* pool, int32_t used, int32_t free, btkPageVisitor* forPage,
                             btkSlotVisitor* forSlot, void* argument) {
  if (memmgr_has_plain_set()) return;
  const std::lock_guard lock(pool->lock);
  visitPages(pool, [&](Page* page) {
    if (forPage) forPage(pool, page, argument);
    if (!forSlot) return;
    checkFreeSlots(pool, page);
    for (uint32_t offset = sizeof(Page); offset < page->carved; offset += pool->stride()) {
      Slot* slot = checkedSlot(page, offset);
      const bool isUsed = slot->kind == pooled::ITEM_USED;
      // Passes the place computed from the offset, because a free slot stores that of its
      // successor.
      if (isUsed ? used : free) forSlot(pool, slot, static_cast<int32_t>(offset / 8), argument);
    }
  });
}

btkCompactPool* memmgr_cpool_create(btkArena*, uint32_t itemSize, uint32_t pageSize,
                                    uint32_t flags) {
  return cpool_create(itemSize, pageSize, flags);
}

void memmgr_arena_check_pools(btkArena* arena, int32_t, void* argument) {
  const pooled::ArenaLock lock;
  btkMemoryHooks* hooks = arena->hooks;
  if (hooks && hooks->check) hooks->check(arena, hooks, argument);
  if (arena == &pooled::shared->master) pooled::forEachClump(pool_statistics);
}

namespace pooled {

void countItems(uint32_t* blocks, uint32_t* user) {
  forEachClump([&](btkPool* pool) {
    const std::lock_guard lock(pool->lock);
    // The differences may be negative, but unsigned numbers wrap around, so the totals come out
    // right if the pages were counted before. A page of 65480 bytes with 100 items of 24 bytes
    // adds 99 blocks and 2400 - 65480 bytes. An empty page subtracts one block and its whole size.
    visitPages(pool, [&](const Page* page) {
      *blocks += page->used - 1;
      *user += pool->itemSize * page->used - pool->pageSize;
    });
  });
}

}  // namespace pooled
