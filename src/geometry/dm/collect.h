// Collects the objects to which records refer. A file lists each of these objects once, in a table,
// and refers to it by its index there. Each record has a tree of nodes, each node has a list of
// entries, and each entry may refer to an object.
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

// Collects the objects to which the entries in a record's tree refer: calls collector->add(object)
// for each entry that refers to an object. `tree` is the first node of the tree. Several entries
// may refer to the same object, so the collector has to ignore objects that it already has. Returns
// 0.
template <class Links, class Node, class Collector>
int dmCollectUniqueTree(const Node* tree, Collector* collector) {
  for (const Node* node = tree; node; node = Links::next(node)) {
    for (const auto* entry = Links::entries(node); entry; entry = entry->next) {
      if (const auto* object = Links::object(entry)) collector->add(object);
    }
  }
  return 0;
}

// Collects the objects to which any record in a list refers: calls dmCollectUniqueTree for the tree
// of each record. `list` is the first record.
template <class Links, class Record, class Collector>
int dmCollectUnique(Collector* collector, const Record* list) {
  for (const Record* record = list; record; record = Links::next(record)) {
    dmCollectUniqueTree<Links>(Links::tree(record), collector);
  }
  return 0;
}

// Prepares a list of entries for being written to a file, where all objects stand in one table.
// Each entry that refers to an object gets the index of this object in the table, which
// indexOf(object) returns.
template <class Links, class Entry, class IndexOf>
void dmRecordListSetIndices(Entry* list, IndexOf indexOf) {
  for (Entry* entry = list; entry; entry = entry->next) {
    if (const auto* object = Links::object(entry)) {
      dvfRecordSetIndex(entry, static_cast<int32_t>(indexOf(object)));
    }
  }
}
