/*
 * Tests the lists by printing them as text, where each node gives its value's letter and its tag,
 * newest first. Both kinds of node are covered: those from the pool, whose live count must return
 * to its start, and those within a caller's array, which must only be unlinked. The last test
 * checks that the module is registered once.
 */
#include "geometry/dm/attribute.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/dpg/monitor.h"
#include "foundation/dpg/pool.h"
#include "geometry/dm/init.h"

namespace {

// Values are the characters of a text, so a list prints as one.
char letters[] = "abcdef";

std::string text(const dmAttribute* node) {
  std::string result;
  for (; node; node = node->next) {
    result += *static_cast<char*>(node->value);
    // Works for tags 0 to 9, which give one digit.
    result += static_cast<char>('0' + node->tag);
  }
  return result;
}

}  // namespace

TEST(dmAttribute, RunsNewestFirstAndFindsByTag) {
  dmAttribute* list = nullptr;
  dmAttributeAdd(&list, 1, &letters[0]);
  dmAttributeAdd(&list, 2, &letters[1]);
  dmAttribute* c = dmAttributeAdd(&list, 1, &letters[2]);
  EXPECT_EQ(text(list), "c1b2a1");

  EXPECT_EQ(dmAttributeGet(c, 1), c);
  EXPECT_EQ(dmAttributeListGet(&list, 1), c);
  EXPECT_EQ(text(dmAttributeListGet(&c->next, 1)), "a1");
  EXPECT_EQ(dmAttributeListGet(&list, 3), nullptr);
  dmAttributeFree(&list);
  EXPECT_EQ(list, nullptr);
}

TEST(dmAttribute, RemovesEveryNodeOfAValueAndKeepsTheOrder) {
  const uint32_t live = dpgPoolLiveCount(dpgPoolWords<dmAttribute>());
  dmAttribute* list = nullptr;
  // Builds b1 d1 b1 c2 b1 a1, so b stands at the head, in the middle and between nodes with
  // different tags.
  for (int i : {0, 1, 2, 1, 3, 1}) dmAttributeAdd(&list, i == 2 ? 2 : 1, &letters[i]);
  dmAttributeRemove(&list, &letters[1]);
  EXPECT_EQ(text(list), "d1c2a1");
  // The letter f isn't in the list, so nothing may change.
  dmAttributeRemove(&list, &letters[5]);
  EXPECT_EQ(text(list), "d1c2a1");
  dmAttributeFree(&list);
  EXPECT_EQ(dpgPoolLiveCount(dpgPoolWords<dmAttribute>()), live);
}

TEST(dmAttribute, NodesWithinRecordsLeaveFromAnyPlaceAndReturn) {
  // The zeros matter: dmAttributeLink asserts that `link` is 0.
  dmAttribute nodes[4] = {};
  dmAttribute* list = nullptr;
  for (int i = 0; i < 4; i++) dmAttributeLink(&list, &nodes[i], 1, &letters[i]);
  // Takes nodes from the middle, the head and the end in turn. The repeated call for nodes[0]
  // finds `link` 0 and does nothing.
  dmAttributeUnlink(&nodes[1]);
  EXPECT_EQ(text(list), "d1c1a1");
  dmAttributeUnlink(&nodes[3]);
  dmAttributeUnlink(&nodes[0]);
  dmAttributeUnlink(&nodes[0]);
  EXPECT_EQ(text(list), "c1");
  dmAttributeLink(&list, &nodes[0], 2, &letters[0]);
  EXPECT_EQ(text(list), "a2c1");
  dmAttributeRemove(&list, &letters[2]);  // must not free what the pool doesn't own
  EXPECT_EQ(text(list), "a2");
}

TEST(dmInit, RegistersTheModuleOnce) {
  dmInit();
  const int32_t count = dpgMonitorModuleCount();
  dmInit();
  EXPECT_EQ(dpgMonitorModuleCount(), count);
  EXPECT_STREQ(dpgMonitorModuleGet(dpgMonitorModuleRegister("dm"))->description,
               "Single precision maths library");
}
