/*
 * Finds an entry by its id, first by walking the siblings and, for long lists, through a hash
 * index that the list owns. Names, numbers and entries are all turned into a dvfStateNodeKey, so
 * they hash and compare alike. The index holds only entries without a label and allows equal ids,
 * among which the lowest `place` wins.
 */
#include "structure/dvf/states/state_node_index.h"

#include <algorithm>
#include <cassert>
#include <charconv>
#include <cstring>
#include <string_view>
#include <unordered_set>

namespace {

struct Hash {
  using is_transparent = void;
  // Equal keys must give equal hashes. A missing id hashes like the number 0, and Equal then tells
  // them apart by `kind`.
  size_t operator()(const dvfStateNodeKey& key) const noexcept {
    if (key.kind == DVF_STATE_ID_TEXT) return std::hash<std::string_view>()(key.text);
    return static_cast<uint32_t>(key.number);
  }
  size_t operator()(const dvfStateNode* node) const noexcept {
    return (*this)(dvfStateNodeKey(node));
  }
};

struct Equal {
  using is_transparent = void;
  template <class A, class B>
  bool operator()(const A& a, const B& b) const {
    return dvfStateNodeKey(a) == dvfStateNodeKey(b);
  }
};

bool canBeFound(const dvfStateNode* node) { return !dvfStateNodeDetailsGet(node).label; }

}  // namespace

// Finds the entries of an author state (a saved presentation of the model) by the ids of their
// components. Several entries may have the same id; dvfStateNode::place tells which of them comes
// first.
struct dvfStateNodeIndex {
  std::unordered_multiset<dvfStateNode*, Hash, Equal> nodes;
};

dvfStateNodeKey::dvfStateNodeKey(const char* name) {
  if (!name) return;
  const char* end = name + strlen(name);
  char same[DVF_STATE_ID_SIZE];
  const auto [read, error] = std::from_chars(name, end, number);
  // The number counts only if writing it gives back the same text. "007" reads as 7, which is
  // written "7", so it stays a text; "2147483648" is out of range and does too.
  if (error == std::errc() && read == end &&
      std::string_view(same, std::to_chars(same, std::end(same), number).ptr - same) == name) {
    kind = DVF_STATE_ID_NUMBER;
    return;
  }
  kind = DVF_STATE_ID_TEXT;
  number = 0;
  text = name;
}

dvfStateNodeKey::dvfStateNodeKey(const dvfStateNode* node)
    : kind(node->idKind),
      number(node->id),
      text(kind == DVF_STATE_ID_TEXT ? node->details->id : nullptr) {}

bool dvfStateNodeKey::operator==(const dvfStateNodeKey& other) const {
  if (kind != other.kind || number != other.number) return false;
  return kind != DVF_STATE_ID_TEXT || strcmp(text, other.text) == 0;
}

dvfStateNode* dvfStateNodeListFind(dvfStateNodeList* list, const dvfStateNodeKey& key) {
  if (!list->index) {
    int seen = 0;
    dvfStateNode* node = list->first;
    for (; node && seen < kIndexedSiblings; node = node->next, seen++) {
      if (dvfStateNodeKey(node) == key && canBeFound(node)) return node;
    }
    // With 16 siblings or fewer the walk has reached the end, so the answer is final. A 17th
    // sibling makes the index.
    if (!node) return nullptr;
    list->index = new dvfStateNodeIndex();
    for (node = list->first; node; node = node->next) dvfStateNodeListEnter(list, node);
  }
  const auto [first, last] = list->index->nodes.equal_range(key);
  // The set doesn't keep equal ids in sibling order, so the places decide, as the walk above
  // would.
  const auto found = std::min_element(
      first, last, [](const auto* a, const auto* b) { return a->place < b->place; });
  return found == last ? nullptr : *found;
}

void dvfStateNodeListEnter(const dvfStateNodeList* list, dvfStateNode* node) {
  if (list->index && canBeFound(node)) list->index->nodes.insert(node);
}

void dvfStateNodeListForget(const dvfStateNodeList* list, dvfStateNode* node) {
  if (!list->index || !canBeFound(node)) return;
  const auto [first, last] = list->index->nodes.equal_range(node);
  const auto entered = std::find(first, last, node);
  assert(entered != last);
  // Erases this one entry; erasing by key would also remove siblings with the same id.
  list->index->nodes.erase(entered);
}

void dvfStateNodeListDropIndex(dvfStateNodeList* list) {
  delete list->index;
  list->index = nullptr;
}
