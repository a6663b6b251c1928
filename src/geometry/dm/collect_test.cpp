/*
 * Tests the collecting templates with a minimal set of linked records. `Links` tells the templates
 * how to walk from records to nodes to entries, `Table` gathers the objects, and the indices are
 * then written back into the entries.
 */
#include "geometry/dm/collect.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace {

struct Entry {
  Entry* next;
  const char* object;
  int32_t index = -1;
};

// The template finds this function through the namespace of its argument, so it must stay in the
// same namespace as Entry.
void dvfRecordSetIndex(Entry* entry, int32_t index) { entry->index = index; }

struct Node {
  Node* next;
  Entry* entries;
};

struct Record {
  Record* next;
  Node* tree;
};

struct Links {
  static const Node* tree(const Record* record) { return record->tree; }
  static const Record* next(const Record* record) { return record->next; }
  static const Node* next(const Node* node) { return node->next; }
  static const Entry* entries(const Node* node) { return node->entries; }
  static const char* object(const Entry* entry) { return entry->object; }
};

// Compares addresses, not text, and keeps the order in which objects were first found.
struct Table {
  void add(const char* object) {
    if (std::count(objects.begin(), objects.end(), object) == 0) objects.push_back(object);
  }
  std::vector<const char*> objects;
};

TEST(dmCollect, FindsWhatAllRecordsReferTo) {
  const char red[] = "red", blue[] = "blue";
  Entry second = {nullptr, blue}, none = {&second, nullptr}, first = {&none, red};
  Entry again = {nullptr, red};
  Node last = {nullptr, &again}, empty = {&last, nullptr}, node = {nullptr, &first};
  Record end = {nullptr, &node}, start = {&end, &empty};
  Table table;
  EXPECT_EQ(dmCollectUnique<Links>(&table, &start), 0);
  EXPECT_EQ(table.objects, (std::vector<const char*>{red, blue}));

  // The comparison yields 0 for red and 1 for blue, their places in the table.
  dmRecordListSetIndices<Links>(&first, [&](const char* object) { return object == blue; });
  EXPECT_EQ(first.index, 0);
  EXPECT_EQ(none.index, -1);
  EXPECT_EQ(second.index, 1);
}

}  // namespace
