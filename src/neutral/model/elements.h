// Reads and fills collections that may be missing, or may have empty places.
#pragma once

#include <utility>

#include "objects/xcontainers.h"

// Returns the elements of a sequence, without null objects. A missing sequence gives no elements.
template <class Sequence>
std::vector<typename Sequence::ElemType> ndElements(const xrchandle<Sequence>& sequence) {
  if (!xisobject(sequence.get())) return {};
  auto elements = sequence->copyElements();
  if constexpr (requires { elements[0].get(); }) {
    std::erase_if(elements, [](const auto& element) { return !xisobject(element.get()); });
  }
  return elements;
}

template <class Dictionary>
std::vector<xstring> ndNamesIn(const Dictionary& dictionary) {
  std::vector<xstring> names;
  for (int slot = 0; slot < dictionary.capacity(); slot++) {
    if (xstring name; dictionary.keyAt(slot, &name)) names.push_back(name);
  }
  return names;
}

// Returns the collection that `getter` reads from `owner`. When it is missing, first creates it and
// stores it with `setter`.
template <class Owner, class Collection>
xrchandle<Collection> ndFillable(Owner& owner, xrchandle<Collection> (Owner::*getter)(),
                                 void (Owner::*setter)(xrchandle<Collection>)) {
  if (!xisobject((owner.*getter)().get())) (owner.*setter)(xnew<Collection>());
  return (owner.*getter)();
}

// Returns the keys and values of a dictionary, in the order in which it stores them. Entries with
// an empty key are left out.
template <class Dictionary>
std::vector<std::pair<xstring, typename Dictionary::ElemType>> ndEntries(
    const xrchandle<Dictionary>& dictionary) {
  std::vector<std::pair<xstring, typename Dictionary::ElemType>> entries;
  const int slots = xisobject(dictionary.get()) ? dictionary->capacity() : 0;
  for (int slot = 0; slot < slots; slot++) {
    xstring key;
    typename Dictionary::ElemType value{};
    if (dictionary->keyAt(slot, &key) && !key.IsEmpty() && dictionary->valueAt(slot, &value)) {
      entries.emplace_back(key, value);
    }
  }
  return entries;
}
