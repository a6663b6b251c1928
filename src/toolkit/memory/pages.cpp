#include "toolkit/memory/pages.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>

#include "toolkit/memory/pooled.h"

namespace {

constexpr uint32_t kPage = 4096;
constexpr uint32_t kChunk = 65536;

bool isServed(uint32_t size) { return (size >= 1 && size <= kPage) || size == kChunk; }
uint32_t roomFor(uint32_t size) { return std::bit_ceil(std::max(size, 16U)); }

// Where the list has `address`, or would get it.
int32_t placeOf(const btkList<btkPageBlock>& list, const void* address) {
  const auto isBefore = [](const btkPageBlock& block, const void* address) {
    return block.address < address;
  };
  return std::lower_bound(list.begin(), list.end(), address, isBefore) - list.begin();
}

}  // namespace

void* pvtpgm_alloc(uint32_t size) {
  if (!isServed(size)) return nullptr;
  const uint32_t room = roomFor(size);
  void* made = aligned_alloc(room, room);
  if (!made) return nullptr;
  const pooled::ArenaLock lock;
  btkList<btkPageBlock>& list = pooled::shared->pages;
  if (list.insert(placeOf(list, made), {made, room})) return memset(made, 0, room);
  free(made);
  return nullptr;
}

int32_t pvtpgm_free(void* address, uint32_t size) {
  if (size != 0 && !isServed(size)) return 0;
  const pooled::ArenaLock lock;
  btkList<btkPageBlock>& list = pooled::shared->pages;
  const int32_t place = placeOf(list, address);
  if (place == list.count || list.data[place].address != address) return 0;
  if (size != 0 && list.data[place].size != roomFor(size)) return 0;
  list.remove(place);
  free(address);
  return 1;
}
