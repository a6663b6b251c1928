#include "toolkit/memory/pages.h"

#include <sanitizer/asan_interface.h>

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "toolkit/memory/pooled.h"

namespace {

constexpr uint32_t kPage = 4096;
constexpr uint32_t kChunk = 65536;
constexpr uint32_t kRegion = 2 << 20;  // size of a region, to which it is also aligned

bool isServed(uint32_t size) { return (size >= 1 && size <= kPage) || size == kChunk; }
uint32_t roomFor(uint32_t size) { return std::bit_ceil(std::max(size, 16U)); }

using Regions = btkList<btkPageRegion>;

// Returns the index of the region (a block of 2 MB) that begins at the address `base`. If there is
// none, returns the index at which it would be inserted.
int32_t placeOf(const Regions& list, const char* base) {
  const auto isBefore = [](const btkPageRegion& region, const char* base) {
    return region.base < base;
  };
  return std::lower_bound(list.begin(), list.end(), base, isBefore) - list.begin();
}

bool hasRoom(const btkPageRegion& region, uint32_t room) {
  return region.room == room && region.used < kRegion / room;
}

// A region is a block of 2 MB that is divided into pieces of one size. Returns a region with a free
// piece of `room` bytes. Tries the region that was used last, then the others; if all are full,
// creates a new one. Returns null when memory is short.
btkPageRegion* regionFor(Regions* list, uint32_t room) {
  int32_t* latest = &pooled::shared->latestRegions[std::countr_zero(room)];
  if (*latest < list->count && hasRoom(list->data[*latest], room)) return &list->data[*latest];
  const auto found = std::find_if(list->begin(), list->end(), [room](const btkPageRegion& region) {
    return hasRoom(region, room);
  });
  if (found != list->end()) {
    *latest = found - list->begin();
    return found;
  }
  auto* base = static_cast<char*>(aligned_alloc(kRegion, kRegion));
  auto* taken = static_cast<uint64_t*>(calloc((kRegion / room + 63) / 64, sizeof(uint64_t)));
  const int32_t place = placeOf(*list, base);
  if (!base || !taken || !list->insert(place, {base, taken, room, 0, 0})) {
    free(base);
    free(taken);
    return nullptr;
  }
  ASAN_POISON_MEMORY_REGION(base, kRegion);
  for (int32_t& each : pooled::shared->latestRegions) each += each >= place;
  *latest = place;
  return &list->data[place];
}

}  // namespace

void btkFreeRegion(const btkPageRegion& region) {
  ASAN_UNPOISON_MEMORY_REGION(region.base, kRegion);
  free(region.base);
  free(region.taken);
}

namespace {

char* takePiece(uint32_t room) {
  const pooled::ArenaLock lock;
  btkPageRegion* region = regionFor(&pooled::shared->regions, room);
  if (!region) return nullptr;
  // The region is a block of 2 MB that is handed out in pieces. `taken` has one bit for each piece,
  // in words of 64 bits, and the bit is set while the piece is in use. All words before the one
  // with the index `firstFree` are full. The region has a free piece, so this loop ends.
  while (region->taken[region->firstFree] == UINT64_MAX) region->firstFree++;
  uint64_t& bits = region->taken[region->firstFree];
  const int bit = std::countr_one(bits);
  bits |= uint64_t{1} << bit;
  region->used++;
  return region->base + (region->firstFree * 64 + bit) * size_t{room};
}

}  // namespace

void* pvtpgm_alloc(uint32_t size) {
  if (!isServed(size)) return nullptr;
  const uint32_t room = roomFor(size);
  char* address = takePiece(room);
  if (!address) return nullptr;
  ASAN_UNPOISON_MEMORY_REGION(address, room);
  return memset(address, 0, room);
}

int32_t pvtpgm_free(void* address, uint32_t size) {
  if (size != 0 && !isServed(size)) return 0;
  const pooled::ArenaLock lock;
  Regions& list = pooled::shared->regions;
  const size_t offset = reinterpret_cast<uintptr_t>(address) % kRegion;
  const char* base = static_cast<char*>(address) - offset;
  const int32_t place = placeOf(list, base);
  if (place == list.count || list.data[place].base != base) return 0;
  btkPageRegion& region = list.data[place];
  if (offset % region.room != 0 || (size != 0 && region.room != roomFor(size))) return 0;
  const uint32_t number = offset / region.room;
  const uint64_t bit = uint64_t{1} << number % 64;
  if (!(region.taken[number / 64] & bit)) return 0;
  region.taken[number / 64] &= ~bit;
  region.firstFree = std::min(region.firstFree, number / 64);
  region.used--;
  ASAN_POISON_MEMORY_REGION(address, region.room);

  // Only the region that was used last is kept when it is empty.
  int32_t* latest = &pooled::shared->latestRegions[std::countr_zero(region.room)];
  const int32_t before = std::exchange(*latest, place);
  if (before == place || before >= list.count) return 1;
  const btkPageRegion& earlier = list.data[before];
  if (earlier.room != region.room || earlier.used > 0) return 1;
  btkFreeRegion(earlier);
  list.remove(before);
  for (int32_t& each : pooled::shared->latestRegions) each -= each > before;
  return 1;
}
