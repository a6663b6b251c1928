// Inside the library: finding one record among many.
//
// A short list is walked. The first search that passes kWalkedRecords makes a table of the list, and
// whoever changes the list afterwards keeps the table right or drops it. So what has little stays
// small.
#pragma once

#include <cassert>
#include <cstddef>
#include <unordered_map>

constexpr int kWalkedRecords = 16;

// The key of a record is a hash of what it is looked for by.
template <class T>
struct dvfLookup {
  std::unordered_map<size_t, T*> records;  // null for a key that several have
};

template <class T>
void dvfLookupDrop(dvfLookup<T>** table) {
  delete *table;
  *table = nullptr;
}

template <class T>
void dvfLookupEnter(dvfLookup<T>* table, size_t key, T* record) {
  if (!table) return;
  const auto [entry, isNew] = table->records.try_emplace(key, record);
  if (!isNew) entry->second = nullptr;
}

// Before the record leaves the list or gets another key.
template <class T>
void dvfLookupForget(dvfLookup<T>** table, size_t key, const T* record) {
  if (!*table) return;
  const auto entry = (*table)->records.find(key);
  if (entry != (*table)->records.end() && entry->second == record) {
    (*table)->records.erase(entry);
  } else {
    dvfLookupDrop(table);  // the key isn't the record's alone, or has changed unnoticed
  }
}

// The first record that `matches`, or null. `walk` hands its argument one record after the other
// until that answers true; `keyOf` gives the key of a record, which is `key` for all that match.
template <class T, class Walk, class KeyOf, class Matches>
T* dvfLookupFind(dvfLookup<T>** table, size_t key, Walk walk, KeyOf keyOf, Matches matches) {
  T* found = nullptr;
  int seen = 0;
  const auto search = [&](int most) {
    walk([&](T* record) {
      if (matches(record)) found = record;
      return found || ++seen == most;
    });
    return found;
  };
  if (!*table) {
    if (search(kWalkedRecords) || seen < kWalkedRecords) return found;
    *table = new dvfLookup<T>;
    walk([&](T* record) {
      dvfLookupEnter(*table, keyOf(record), record);
      return false;
    });
  }
  const auto entry = (*table)->records.find(key);
  if (entry != (*table)->records.end()) {
    if (!entry->second) return search(-1);
    if (matches(entry->second)) found = entry->second;
  }
  assert(found == search(-1));
  return found;
}
