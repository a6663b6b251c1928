// Inside the library: lists and texts of records that live in a zone or, without one, each in a block of its own.
//
// What a zone gives isn't released. A piece that is larger than the zone's pages wants BTK_ZONE_LARGE_PAGES.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <new>
#include <string_view>
#include <type_traits>

#include "toolkit/memory/memmgr.h"

inline uint32_t blockSize(size_t size) {
  if (size > UINT32_MAX) throw std::bad_alloc();
  return static_cast<uint32_t>(size);
}

inline void* zoneBlock(btkZone* zone, size_t size) {
  return zone ? zone_getmem(zone, blockSize(size)) : getmem(blockSize(size));
}

inline char* zoneText(btkZone* zone, std::string_view text) {
  auto* copy = static_cast<char*>(zoneBlock(zone, text.size() + 1));
  std::copy(text.begin(), text.end(), copy);
  copy[text.size()] = '\0';
  return copy;
}

// A list has room for the next power of two, and for 4 at least.
template <class T>
void listAppend(btkZone* zone, T** items, int32_t* count, const T& item) {
  static_assert(std::is_trivially_copyable_v<T>);
  const auto size = static_cast<uint32_t>(*count);
  if (size == 0 || (size >= 4 && std::has_single_bit(size))) {
    const uint32_t room = std::max(4u, 2 * size);
    if (!zone && *items) {
      *items = static_cast<T*>(relocmem(*items, blockSize(room * sizeof(T))));
    } else {
      auto* larger = static_cast<T*>(zoneBlock(zone, room * sizeof(T)));
      std::copy_n(*items, size, larger);
      *items = larger;
    }
  }
  (*items)[(*count)++] = item;
}

template <class T>
void listRemove(T* items, int32_t* count, int32_t index, int32_t removed) {
  std::copy(items + index + removed, items + *count, items + index);
  *count -= removed;
}
