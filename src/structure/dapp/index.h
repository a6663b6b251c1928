// Inside the library: how an appearance table finds its entries: materials, textures and image
// references by content, appearances by name. The lists in dappFile keep the order.
#pragma once

#include <algorithm>
#include <cassert>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <vector>

#include "structure/dapp/appearance.h"
#include "structure/dapp/file.h"

// Finds materials, textures, image references or appearances of a table by their key: the name of
// an appearance, else a text made from the content. Those with equal keys stay in the order of
// addition.
template <class T>
class dappEntries {
 public:
  const std::vector<T*>& find(const std::string& key) const {
    static const std::vector<T*> none;
    auto found = entries_.find(key);
    return found == entries_.end() ? none : found->second;
  }

  void add(const std::string& key, T* entry) { entries_[key].push_back(entry); }

  // Removes an entry from the index. dappChange updates the index when it changes an entry. If the
  // entry was changed in another way, it is still listed under its old key, so all keys are
  // searched.
  void remove(const std::string& key, T* entry) {
    auto found = entries_.find(key);
    if (found != entries_.end() && removeFrom(found, entry)) return;
    for (auto at = entries_.begin(); at != entries_.end(); at++) {
      if (removeFrom(at, entry)) return;
    }
  }

 private:
  using Map = std::unordered_map<std::string, std::vector<T*>>;

  bool removeFrom(typename Map::iterator at, T* entry) {
    std::vector<T*>& list = at->second;
    auto position = std::find(list.begin(), list.end(), entry);
    if (position == list.end()) return false;
    list.erase(position);
    if (list.empty()) entries_.erase(at);
    return true;
  }

  Map entries_;
};

struct dappIndex {
  dappEntries<dappMaterial> materials;
  dappEntries<dappImageRef> imageRefs;
  dappEntries<dappTexture> textures;
  dappEntries<dappAppearance> appearances;
};

std::string dappKey(const dappMaterial* material);
std::string dappKey(const dappImageRef* imageRef);
std::string dappKey(const dappTexture* texture);
std::string dappKey(const dappAppearance* appearance);

inline dappList<dappMaterial>& dappListOf(dappFile* table, const dappMaterial*) {
  return table->materials;
}
inline dappList<dappImageRef>& dappListOf(dappFile* table, const dappImageRef*) {
  return table->imageRefs;
}
inline dappList<dappTexture>& dappListOf(dappFile* table, const dappTexture*) {
  return table->textures;
}
inline dappList<dappAppearance>& dappListOf(dappFile* table, const dappAppearance*) {
  return table->appearances;
}

inline dappEntries<dappMaterial>& dappEntriesOf(dappFile* table, const dappMaterial*) {
  return table->index->materials;
}
inline dappEntries<dappImageRef>& dappEntriesOf(dappFile* table, const dappImageRef*) {
  return table->index->imageRefs;
}
inline dappEntries<dappTexture>& dappEntriesOf(dappFile* table, const dappTexture*) {
  return table->index->textures;
}
inline dappEntries<dappAppearance>& dappEntriesOf(dappFile* table, const dappAppearance*) {
  return table->index->appearances;
}

// Returns whether the material, textures and image reference of an appearance all belong to
// `table`. This must be so for every appearance in a table (appearance.h).
inline bool dappPartsBelongTo(const dappFile* table, const dappAppearance* appearance) {
  const auto belongs = [=](const auto* part) { return !part || part->owner == table; };
  return belongs(appearance->material) && belongs(appearance->imageRef) &&
         belongs(appearance->diffuseTexture) && belongs(appearance->opacityTexture) &&
         belongs(appearance->environmentTexture) && belongs(appearance->bumpTexture);
}

// Appends a material, texture, image reference or appearance to a table. It must not belong to a
// table yet.
template <class T>
void dappAppend(dappFile* table, T* entry) {
  assert(!entry->owner);
  dappList<T>& list = dappListOf(table, entry);
  entry->next = nullptr;
  entry->owner = table;
  if constexpr (std::is_same_v<T, dappAppearance>) {
    assert(dappPartsBelongTo(table, entry));
    entry->order = list.last ? list.last->order + 1 : 0;
  }
  (list.last ? list.last->next : list.first) = entry;
  list.last = entry;
  dappEntriesOf(table, entry).add(dappKey(entry), entry);
}

// Removes a material, texture, image reference or appearance from its table. Does nothing if it
// belongs to none.
template <class T>
void dappRemove(T* entry) {
  dappFile* table = entry->owner;
  if (!table) return;
  dappList<T>& list = dappListOf(table, entry);
  T* previous = nullptr;
  for (T** link = &list.first; *link; previous = *link, link = &previous->next) {
    if (*link != entry) continue;
    *link = entry->next;
    if (list.last == entry) list.last = previous;
    break;
  }
  dappEntriesOf(table, entry).remove(dappKey(entry), entry);
  entry->next = nullptr;
  entry->owner = nullptr;
}

// Calls `change`, a function that changes the fields of `entry`, and updates the index in which the
// table of `entry` finds it.
template <class T, class Change>
void dappChange(T* entry, Change change) {
  if (entry->owner) dappEntriesOf(entry->owner, entry).remove(dappKey(entry), entry);
  change();
  if (entry->owner) dappEntriesOf(entry->owner, entry).add(dappKey(entry), entry);
}

// Returns a colour as six hex digits, such as "ff8000".
std::string dappColourHex(const float colour[3]);

// Returns whether two appearances are equal apart from their names.
bool dappHaveSameContent(const dappAppearance* a, const dappAppearance* b);
