// Texts that stay where they are, each once. Threads read and add without a lock, so a forked child can go on with
// the list, and so can threads that work while the process exits: only the unloading of its module may free it.
//
// An entry is a record that begins with `text` and `next`.
#pragma once

#include <atomic>

namespace plat {

template <class Entry, class Text>
Entry* FindEntry(Entry* first, const Text& text) {
  while (first && first->text != text) first = first->next;
  return first;
}

// The entry for `text`: a new one when there is none.
template <class Entry, class Text>
Entry* KeepEntry(std::atomic<Entry*>* list, const Text& text) {
  Entry* first = list->load();
  if (Entry* known = FindEntry(first, text)) return known;
  auto* made = new Entry{decltype(Entry::text)(text), first};
  while (!list->compare_exchange_weak(made->next, made)) {
    Entry* known = FindEntry(made->next, text);  // somebody else added something
    if (!known) continue;
    delete made;
    return known;
  }
  return made;
}

template <class Entry>
void FreeEntries(std::atomic<Entry*>* list) {
  for (Entry* entry = list->exchange(nullptr); entry;) {
    Entry* next = entry->next;
    delete entry;
    entry = next;
  }
}

}  // namespace plat
