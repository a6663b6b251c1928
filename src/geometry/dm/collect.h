// What the entries of record trees refer to, as tables of a file need it.
//
// `Links` tells how the records hang together:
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

// Calls collector->add(object) for each entry of the tree, in its order. The collector keeps an object
// once. Returns 0.
template <class Links, class Node, class Collector>
int dmCollectUniqueTree(const Node* tree, Collector* collector) {
  for (const Node* node = tree; node; node = Links::next(node)) {
    for (const auto* entry = Links::entries(node); entry; entry = entry->next) {
      if (const auto* object = Links::object(entry)) collector->add(object);
    }
  }
  return 0;
}

// The same for the trees of all records of a list.
template <class Links, class Record, class Collector>
int dmCollectUnique(Collector* collector, const Record* list) {
  for (const Record* record = list; record; record = Links::next(record)) {
    dmCollectUniqueTree<Links>(Links::tree(record), collector);
  }
  return 0;
}

// Tells each entry of a chain the index that its object has in the table: `indexOf` takes the object.
template <class Links, class Entry, class IndexOf>
void dmRecordListSetIndices(Entry* list, IndexOf indexOf) {
  for (Entry* entry = list; entry; entry = entry->next) {
    if (const auto* object = Links::object(entry)) {
      dvfRecordSetIndex(entry, static_cast<int32_t>(indexOf(object)));
    }
  }
}
