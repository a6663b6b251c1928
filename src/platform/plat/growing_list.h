// A list of distinct texts whose addresses never change. Threads read and add entries without a
// lock, so a forked child can go on using the list, and so can threads that still run while the
// process exits. Entries are freed only when the module is unloaded.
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

// Returns the list's entry for `text`. If there is none, adds a new entry.
template <class Entry, class Text>
Entry* KeepEntry(std::atomic<Entry*>* list, const Text& text) {
  Entry* first = list->load();
  if (Entry* known = FindEntry(first, text)) return known;
  auto* made = new Entry{decltype(Entry::text)(text), first};
  while (!list->compare_exchange_weak(made->next, made)) {
    Entry* known = FindEntry(made->next, text);  // another thread has added an entry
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
