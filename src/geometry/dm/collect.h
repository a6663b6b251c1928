// Collects the objects that the entries of record trees refer to, for the tables of a file.
//
// The class `Links` describes how the records are connected:
//
//   struct Links {
//     static const Node* tree(const Record* record);      // its first node
//     static const Record* next(const Record* record);
//     static const Node* next(const Node* node);          // in the whole tree; null at its end
//     static const Entry* entries(const Node* node);      // chained through `next`
//     static const Object* object(const Entry* entry);    // null for an entry without one
//   };
#pragma once

#include <cstdint>

// Calls collector->add(object) for each entry of the tree, in order. The collector has to drop
// objects that it has already. Returns 0.
template <class Links, class Node, class Collector>
int dmCollectUniqueTree(const Node* tree, Collector* collector) {
  for (const Node* node = tree; node; node = Links::next(node)) {
    for (const auto* entry = Links::entries(node); entry; entry = entry->next) {
      if (const auto* object = Links::object(entry)) collector->add(object);
    }
  }
  return 0;
}

// Does the work of dmCollectUniqueTree for the trees of all records in a list.
template <class Links, class Record, class Collector>
int dmCollectUnique(Collector* collector, const Record* list) {
  for (const Record* record = list; record; record = Links::next(record)) {
    dmCollectUniqueTree<Links>(Links::tree(record), collector);
  }
  return 0;
}

// Stores in each entry of a chain the index that its object has in the table. indexOf(object)
// returns this index.
template <class Links, class Entry, class IndexOf>
void dmRecordListSetIndices(Entry* list, IndexOf indexOf) {
  for (Entry* entry = list; entry; entry = entry->next) {
    if (const auto* object = Links::object(entry)) {
      dvfRecordSetIndex(entry, static_cast<int32_t>(indexOf(object)));
    }
  }
}
