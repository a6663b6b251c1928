// Zones: many small pieces of memory that are freed at once (zone.h). They are the same in both
// implementations of the memory manager.
//
// A zone has a list of pages, and each page is a block of the zone's arena. New pieces come from
// the first page of the list. This is the newest one, unless an older one has more free memory.
#include "toolkit/memory/zone.h"

#include <sanitizer/asan_interface.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <mutex>
#include <new>
#include <utility>

#include "toolkit/core/abort.h"
#include "toolkit/core/cleanup.h"
#include "toolkit/memory/plain.h"
#include "toolkit/memory/report.h"

namespace plain {
namespace {

constexpr uint32_t kZoneMark = 2004;
constexpr uint32_t kUsualPage = 65435;

struct Page {
  Page* next;  // the next older page
  uint32_t size;
  uint32_t used;

  char* data() { return reinterpret_cast<char*>(this + 1); }
  uint32_t room() const { return size - used; }
};

struct Zone {
  uint32_t mark;
  uint32_t flags;
  uint32_t pageSize;
  uint32_t retired;  // bytes in use in all pages except the current one
  btkArena* arena;
  Page* current;
  Page* spare;
  std::mutex lock;
};

std::unique_lock<std::mutex> lockOf(Zone* zone) {
  return zone->flags & BTK_ZONE_OWNED ? std::unique_lock<std::mutex>()
                                      : std::unique_lock(zone->lock);
}

Zone* zoneOf(const btkZone* zone) {
  auto* result = reinterpret_cast<Zone*>(const_cast<btkZone*>(zone));
  if (!result || result->mark != kZoneMark) memmgr_break(zone);
  return result;
}

// A zone allocates memory in pages, and hands out pieces of them. Allocates a page whose pieces can
// have `size` bytes together. When memory is short, reports that and returns null.
Page* newPage(const Zone* zone, uint64_t size) {
  const uint64_t bytes = sizeof(Page) + size;
  if (bytes > kLargestBlock) {
    memmgr_error("zone_getmem", "overmax request");
    return nullptr;
  }
  auto* page = static_cast<Page*>(::memmgr_getmem(zone->arena, bytes));
  if (!page) return nullptr;
  *page = {nullptr, static_cast<uint32_t>(size), 0};
  ASAN_POISON_MEMORY_REGION(page->data(), size);
  return page;
}

void freePage(Page* page) {
  if (page) ASAN_UNPOISON_MEMORY_REGION(page->data(), page->size);
  ::freemem(page);
}

// A zone allocates memory in pages, and hands out pieces of them. Frees all pieces of a page that
// begin at the offset `from` or later. Their memory is overwritten, so that wrong uses of it are
// noticed early.
void emptyPage(Page* page, uint32_t from = 0) {
  char* released = page->data() + from;
  memset(released, 0xFF, page->used - from);
  ASAN_POISON_MEMORY_REGION(released, page->used - from);
  page->used = from;
}

void makeCurrent(Zone* zone, Page* page) {
  if (zone->current) zone->retired += zone->current->used;
  page->next = zone->current;
  zone->current = page;
}

// A zone allocates memory in pages, and hands out pieces of them. Adds a page with room for `size`
// bytes to the zone and returns it, or null when memory is short.
Page* addPage(Zone* zone, uint64_t size) {
  if (zone->spare && zone->spare->size >= size) {
    Page* page = std::exchange(zone->spare, nullptr);
    makeCurrent(zone, page);
    return page;
  }
  if (size > zone->pageSize && !(zone->flags & BTK_ZONE_LARGE_PAGES)) memmgr_break(zone);
  Page* page = newPage(zone, std::max<uint64_t>(size, zone->pageSize));
  if (!page) return nullptr;
  // Put the page with more free memory first, since new pieces come from there. But in a zone with
  // BTK_ZONE_MARKS, pages must stay in the order of allocation, because zone_release_to frees a
  // piece together with all later ones.
  Page* current = zone->current;
  if (zone->flags & BTK_ZONE_MARKS || page->size - size > current->room()) {
    makeCurrent(zone, page);
  } else {
    page->next = std::exchange(current->next, page);
    zone->retired += size;
  }
  return page;
}

}  // namespace

btkZone* zone_create(btkArena* arena, uint32_t pageSize, uint32_t flags) {
  auto* zone = new (std::nothrow) Zone{};
  if (!zone) {
    memmgr_error("zone_create", "out of memory");
    return nullptr;
  }
  zone->mark = kZoneMark;
  zone->flags = flags;
  zone->pageSize = pageSize ? pageSize : kUsualPage;
  zone->arena = arena ? arena : ::memmgr_current_arena();
  zone->current = newPage(zone, zone->pageSize);
  if (!zone->current) {
    delete zone;
    return nullptr;
  }
  return reinterpret_cast<btkZone*>(zone);
}
btkZone* zone_create_w_tag(btkArena* arena, uint32_t pageSize, uint32_t flags, uintptr_t) {
  return plain::zone_create(arena, pageSize, flags);
}

void zone_destroy(btkZone* handle) {
  if (!handle) return;
  Zone* zone = zoneOf(handle);
  freePage(zone->spare);
  while (Page* page = zone->current) {
    zone->current = page->next;
    freePage(page);
  }
  zone->mark = 0;
  delete zone;
}

void* zone_getmem(btkZone* handle, uint32_t size) {
  Zone* zone = zoneOf(handle);
  const uint64_t rounded = (uint64_t{size} + 7) / 8 * 8;
  const auto lock = lockOf(zone);
  Page* page = rounded <= zone->current->room() ? zone->current : addPage(zone, rounded);
  if (!page) return nullptr;
  char* block = page->data() + page->used;
  page->used += rounded;
  ASAN_UNPOISON_MEMORY_REGION(block, rounded);
  return memset(block, 0, rounded);
}

void zone_release_to(btkZone* handle, void* mark) {
  Zone* zone = zoneOf(handle);
  if (!(zone->flags & BTK_ZONE_MARKS)) memmgr_break(handle);
  const auto lock = lockOf(zone);
  const auto* at = static_cast<char*>(mark);
  for (;;) {
    Page* page = zone->current;
    if (at >= page->data() && at <= page->data() + page->used) {
      emptyPage(page, at - page->data());
      return;
    }
    if (!page->next) memmgr_break(mark);
    zone->current = page->next;
    zone->retired -= page->next->used;
    emptyPage(page);
    if (zone->spare) {
      freePage(page);
    } else {
      zone->spare = page;
    }
  }
}

void zone_reset(btkZone* handle) {
  Zone* zone = zoneOf(handle);
  const auto lock = lockOf(zone);
  freePage(std::exchange(zone->spare, nullptr));
  while (Page* older = zone->current->next) freePage(std::exchange(zone->current, older));
  emptyPage(zone->current);
  zone->retired = 0;
}

uint32_t zone_used(const btkZone* handle) {
  Zone* zone = zoneOf(handle);
  const auto lock = lockOf(zone);
  return zone->retired + zone->current->used;
}

void zone_report(const btkZone* handle, uint32_t* pages, uint32_t* used, uint32_t* free,
                 int32_t verbose) {
  Zone* zone = zoneOf(handle);
  const auto lock = lockOf(zone);
  uint32_t counts[3] = {};
  for (const Page* page = zone->current; page; page = page->next) {
    if (verbose) printf("block %u: %u / %u\n", counts[0], page->room(), page->size);
    counts[0]++;
    counts[1] += page->used;
    counts[2] += page->room();
  }
  if (pages) *pages = counts[0];
  if (used) *used = counts[1];
  if (free) *free = counts[2];
}

int32_t zone_is_valid(const btkZone* zone) {
  return zone && reinterpret_cast<const Zone*>(zone)->mark == kZoneMark;
}

btkArena* zone_arena(const btkZone* zone) { return zone ? zoneOf(zone)->arena : nullptr; }

// Would set the owner of a zone, from which small pieces of memory are allocated. But that memory
// belongs to the zone's arena, so there is no other owner to set. Returns the arena and changes
// nothing.
btkArena* zone_adopt_owner(btkZone* zone) { return plain::zone_arena(zone); }

}  // namespace plain

// ---- A zone for each thread

namespace {

constinit std::atomic<bool> hasThreadZones{false};
thread_local constinit btkZone* threadZone = nullptr;

// Each thread can have a zone, from which it allocates small pieces of memory. Destroys such a zone
// with all pieces. Called when the thread ends, or by another thread when this library is unloaded.
void releaseThreadZone(void* zone) {
  if (threadZone == zone) threadZone = nullptr;
  zone_destroy(static_cast<btkZone*>(zone));
}

}  // namespace

void init_w_getmem() { hasThreadZones = true; }

void create_w_zone() {
  hasThreadZones = true;
  if (threadZone) return;
  constexpr uint32_t kPage = 32768;
  threadZone = zone_create(nullptr, kPage, BTK_ZONE_OWNED | BTK_ZONE_LARGE_PAGES);
  btk_thread_register_object(releaseThreadZone, threadZone);
}

void* w_getmem(int32_t size) {
  if (size >= 1) return zone_getmem(threadZone, size);
  zone_reset(threadZone);
  return nullptr;
}

void delete_w_zone() {
  btk_thread_unregister_object(releaseThreadZone, nullptr);
  zone_destroy(std::exchange(threadZone, nullptr));
}

void destroy_w_getmem() {
  if (hasThreadZones.exchange(false)) return;
  btk_abort("Attempt to delete w_zone_key twice or to delete uninitialized w_zone_key!",
            "destroy_w_getmem", "coretools/ctmemmgr/wgetmem", 47);
}
