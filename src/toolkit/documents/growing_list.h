// Inside the library: arrays that grow, trees and texts. Their memory comes from a zone, which is a
// region of memory that is freed as a whole. If `zone` is null, they have separate blocks of
// memory.
//
// If a piece may be larger than a page of the zone, the zone needs BTK_ZONE_LARGE_PAGES.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <new>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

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

// Appends an item to an array that grows. Its size isn't stored: there is always room for a power
// of two, and for at least 4 items.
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

// ---- Trees. No recursion, because trees from files may be too deep for the stack

// Copies a tree. The function `copy` must copy a node without its children; `append` must add a
// child to its parent.
template <class Node, class Copy, class Append>
Node* treeCopy(const Node* source, Copy copy, Append append) {
  if (!source) return nullptr;
  Node* const root = copy(source);
  std::vector<std::pair<const Node*, Node*>> open = {{source, root}};
  while (!open.empty()) {
    const auto [parent, newParent] = open.back();
    open.pop_back();
    for (int32_t i = 0; i < parent->childCount; i++) {
      const Node* const child = parent->children[i];
      Node* const newChild = copy(child);
      append(newParent, newChild);
      if (child->childCount > 0) open.emplace_back(child, newChild);
    }
  }
  return root;
}

// Frees all nodes of a tree, unless they belong to a zone, which is a region of memory that is
// freed as a whole.
template <class Node, class Free>
void treeFree(Node** root, Free freeNode) {
  std::vector<Node*> open;
  if (*root) open.push_back(*root);
  *root = nullptr;
  while (!open.empty()) {
    Node* const next = open.back();
    open.pop_back();
    if (next->zone) continue;
    open.insert(open.end(), next->children, next->children + next->childCount);
    freeNode(next);
  }
}
