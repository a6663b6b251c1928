// Inside the library: finds a record in a list, even if the list is very long.
//
// Short lists are searched record by record and need no extra memory. When a search has to look at
// more than kWalkedRecords records, it builds an index of the list. Code that changes the list
// afterwards must update the index or drop it.
#pragma once

#include <cassert>
#include <cstddef>
#include <unordered_map>

constexpr int kWalkedRecords = 16;

// Index that finds the records of a list quickly. Each key is a hash, for example of a name.
template <class T>
struct dvfLookup {
  std::unordered_map<size_t, T*> records;  // null for a key that several records have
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

// Removes a record from the index `table`. Call it before the record leaves the list or gets
// another key.
template <class T>
void dvfLookupForget(dvfLookup<T>** table, size_t key, const T* record) {
  if (!*table) return;
  const auto entry = (*table)->records.find(key);
  if (entry != (*table)->records.end() && entry->second == record) {
    (*table)->records.erase(entry);
  } else {
    dvfLookupDrop(table);  // another record has this key, or the key was changed without notice
  }
}

// Returns the first record in a list for which `matches` returns true, or null if there is none.
// Builds the index `table` if the list is long. `walk` is a function that goes through the list: it
// passes each record to its argument and stops when that returns true. `keyOf` returns the key of a
// record, and `key` is the key of the record that is searched.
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
