/*
 * Tests the skip list through its public functions, once against a sorted map under random
 * insertions and removals, and once with keys that are NaN. Both tests use the list of the
 * process, so each starts with dmSkipListInit and leaves the list empty at its end.
 */
#include "geometry/dm/skip_list.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <map>
#include <random>
#include <vector>

#include "foundation/dpg/pool.h"

namespace {

struct Candidate {
  dmSkipListItem item;
  int32_t id;
};

Candidate* create(int32_t id) {
  // The cast relies on the item being the first member, so that both have the same address.
  auto* candidate = reinterpret_cast<Candidate*>(dmSkipListItemCreate());
  candidate->id = id;
  return candidate;
}

// Compares the list with a sorted map while items are added, moved and removed.
TEST(dmSkipList, KeepsTheOrderOfASortedMap) {
  // The pools may already hold live blocks of these sizes, so the end of the test compares with
  // the counts taken here.
  const uint32_t nodes = dpgPoolLiveCount(dpgPoolWords<dmSkipListNode>());
  const uint32_t items = dpgPoolLiveCount(dpgPoolWords<Candidate>());
  std::mt19937 generator(5);
  std::map<float, std::vector<Candidate*>> expected;  // newest last
  dmSkipListInit(sizeof(Candidate));
  for (int32_t i = 0; i < 5000; i++) {
    // There are only 300 different keys for 5000 insertions, so many items share a node.
    const float key = static_cast<float>(generator() % 300) / 7;
    std::vector<Candidate*>& bucket = expected[key];
    Candidate* candidate = create(i);
    ASSERT_EQ(dmSkipListInsert(&candidate->item, key),
              bucket.empty() ? nullptr : &bucket.back()->item);
    bucket.push_back(candidate);

    if (generator() % 3 == 0) {  // removes any item of a bucket
      // Keys reach up to 299 / 7, about 42.7, but the search starts at 0 to 19, so removals often
      // hit the front of the list.
      auto some = expected.lower_bound(static_cast<float>(generator() % 20));
      if (some == expected.end()) continue;
      const size_t at = generator() % some->second.size();
      Candidate* gone = some->second[at];
      dmSkipListRemove(&gone->item);
      dmSkipListItemDelete(&gone->item);
      some->second.erase(some->second.begin() + static_cast<ptrdiff_t>(at));
      if (some->second.empty()) expected.erase(some);
    }
    ASSERT_EQ(dmSkipListFirst()->key, expected.begin()->first);
  }
  const dmSkipListNode* node = dmSkipListFirst();
  for (const auto& [key, bucket] : expected) {
    ASSERT_EQ(node->key, key);
    const dmSkipListItem* item = node->bucket;
    // The map's buckets have the newest item last and the list has it first, so one is walked
    // backwards.
    for (size_t i = bucket.size(); i-- > 0; item = item->next) ASSERT_EQ(item, &bucket[i]->item);
    ASSERT_EQ(item, nullptr);
    node = node->next[0];
  }
  ASSERT_EQ(node, nullptr);
  dmSkipListFree();
  EXPECT_EQ(dmSkipListFirst(), nullptr);
  EXPECT_EQ(dpgPoolLiveCount(dpgPoolWords<dmSkipListNode>()), nodes);
  EXPECT_EQ(dpgPoolLiveCount(dpgPoolWords<Candidate>()), items);
}

TEST(dmSkipList, ACostThatIsNoNumberComesLast) {
  dmSkipListInit(sizeof(Candidate));
  Candidate* candidates[4];
  const float keys[] = {2, std::nanf(""), 1, std::nanf("")};
  for (int32_t i = 0; i < 4; i++) {
    candidates[i] = create(i);
    dmSkipListInsert(&candidates[i]->item, keys[i]);
  }
  // Key 1 comes first, then 2. Both NaN keys share the infinite one, where item 3 precedes item 1
  // because it was inserted later.
  for (const int32_t id : {2, 0, 3, 1}) {
    auto* cheapest = reinterpret_cast<Candidate*>(dmSkipListFirst()->bucket);
    EXPECT_EQ(cheapest->id, id);
    dmSkipListRemove(&cheapest->item);
    dmSkipListItemDelete(&cheapest->item);
  }
  EXPECT_EQ(dmSkipListFirst(), nullptr);
}

}  // namespace
